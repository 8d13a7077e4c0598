// Joins what stands over and under a bar into a fraction.

#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// A mark with another kind of decoration, such as an underline, is ruled out even if its shape
// fits. Dot-like boxes are let in beside rules because a very short bar is hardly longer than it
// is thick.
bool IsFractionBarCandidate(const Element& mark) {
  const Decoration kind = mark.GetAttr(attr::kDecoration);
  const CJXQDFLR_Rect box = BoxOf(mark);
  return (mark.Is(StructureType::kDecoration) || mark.Is(StructureType::kFigure)) &&
         (kind == Decoration::kNone || kind == Decoration::kLineThrough || kind == Decoration::kSolid) &&
         !Content(mark).empty() && (box.IsRuleLike() || box.IsDotLike());
}

// Between brackets a bar is no decoration, but stands among the text.
StructureList FractionBarCandidates(const LineEdit& line) {
  // The result is a list of its own, so callers can change the decorations and children of the
  // line while they go through it.
  StructureList marks = line.decorations;
  marks.insert(marks.end(), line.children.begin(), line.children.end());
  std::erase_if(marks, [](const Element* mark) { return !IsFractionBarCandidate(*mark); });
  return marks;
}

// What stands over or under the bar with most of its length.
StructureList CoveredBy(const LineEdit& line, const Element& bar) {
  constexpr float kMostOfIt = 0.6f;
  const CJXQDFLR_FloatRange extent = line.Along(bar);
  return line.Gather([&](const Element& child) {
    if (&child == &bar) return false;
    const CJXQDFLR_FloatRange own = line.Along(child), common = own.Intersection(extent);
    // The share is taken of the child, not of the bar. Over a bar from 58 to 80 a child from 70 to
    // 90 shares 10 of its 20, which is 0.5 and too little. Asking for a length first keeps out
    // children of no extent, for which 0 >= 0 would hold.
    return common.HasLength() && common.Length() >= kMostOfIt * own.Length();
  });
}

// The minus signs above and below a bar may be one run: only their own boxes tell the rows.
bool BarSeparatesBands(const LineEdit& line, const Element& bar, const StructureList& covered) {
  CJXQDFLR_RangeList bands;
  for (const Element* child : covered) {
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      // Shrinking the boxes a little keeps a gap open for the bar where the rows nearly touch it.
      bands.InsertRange(Shrunk(line.Across(element), 0.15f));
    });
  }
  // The bar must fit into a gap between bands, so text on one side alone, as with an underline,
  // does not pass.
  return bands.FindContainingGap(line.Across(bar)) >= 0;
}

// Whether it joins what stands over the bar and what stands under it.
bool IsFraction(const LineEdit& line, const Element& bar, const StructureList& covered) {
  return !covered.empty() && HasNoVisibleCjk(covered) && BarSeparatesBands(line, bar, covered);
}

bool IsStackOfTwoRuns(const Element& element) {
  return element.GetContentsKind() == ContentsKind::kStacked && Children(element).size() == 2 &&
         std::ranges::all_of(Children(element), &Element::IsLeaf);
}

// The readings and notes that parts of a fraction were taken for.
void MakePlainRuns(const Element& formula) {
  for (Element* part : Children(formula)) {
    const StructureType type = part->GetType();
    // The types are compared as a range, so this depends on their order in the enumeration.
    if (part->IsLeaf() && type >= StructureType::kRubyBase && type <= StructureType::kWarichuPunctuation)
      part->SetType(StructureType::kSpan);
  }
}

}  // namespace

void BuildBarFractions(LineEdit& line) {
  for (Element* bar : FractionBarCandidates(line)) {
    const StructureList covered = CoveredBy(line, *bar);
    if (!IsFraction(line, *bar, covered)) continue;
    // The bar may come from either list. It is taken out of both and added to the children once,
    // so that it can be a member of the formula like the rest.
    std::erase(line.decorations, bar);
    std::erase(line.children, bar);
    bar->RemoveAttr(attr::kDecoration);
    line.children.push_back(bar);
    StructureList members = covered;
    members.push_back(bar);
    MakePlainRuns(MakeFormula(line, members, ContentsKind::kComposed));
    line.Sort();
  }
}

void StackBarFractions(LineEdit& line) {
  for (const Element* bar : FractionBarCandidates(line)) {
    const StructureList covered = CoveredBy(line, *bar);
    const auto is_run = [](const Element* child) { return child->Is(StructureType::kSpan); };
    if (!std::ranges::all_of(covered, is_run) || !IsFraction(line, *bar, covered) ||
        (covered.size() == 1 && IsStackOfTwoRuns(*covered[0]))) {
      continue;
    }
    // The factor turns the comparison the right way for the direction of the axis. With the middle
    // at 99.5 and down at -1, a centre at 107 gives -7.5 and goes above, one at 91 gives 8.5 and
    // goes below.
    const float middle = line.Across(*bar).Center(), down = line.frame.Sign(kHead);
    ElementList above, below;
    for (Element* child : covered) {
      // Elements are sorted one by one, not by child, since a single run may hold parts of both
      // rows.
      for (CJXQDFLR_ContentElement* element : DetachContentElementsDeep(*child)) {
        ((line.Across(*element).Center() - middle) * down < 0 ? above : below).push_back(element);
      }
      for (Element* part : TakeChildren(*child)) Retire(*part);
    }
    // The place is kept as an index, because the erasing below would invalidate an iterator.
    const auto place = std::ranges::find(line.children, covered.front()) - line.children.begin();
    for (Element* child : covered) {
      std::erase(line.children, child);
      Retire(*child);
    }
    StructureList rows;
    for (ElementList* row : {&above, &below}) {
      SortElementsByOrientation(*row, line.frame, kLineStart);
      // The upper row is added first, which makes it the first child of the stack. The bar is not
      // part of it and stays where it was.
      rows.push_back(&NewLeaf(line.context(), StructureType::kSpan, std::move(*row)));
    }
    line.children.insert(line.children.begin() + place,
                         &NewGroup(line.context(), StructureType::kSpan, rows, ContentsKind::kStacked,
                                   line.element.GetOrientation()));
  }
}

}  // namespace layout
