// Joins what stands over and under a bar into a fraction.

#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsFractionBarCandidate(const Element& mark) {
  const Decoration kind = mark.GetAttr(attr::kDecoration);
  const CJXQDFLR_Rect box = BoxOf(mark);
  return (mark.Is(StructureType::kDecoration) || mark.Is(StructureType::kFigure)) &&
         (kind == Decoration::kNone || kind == Decoration::kLineThrough || kind == Decoration::kSolid) &&
         !Content(mark).empty() && (box.IsRuleLike() || box.IsDotLike());
}

// What stands over or under the bar with most of its length.
StructureList CoveredBy(const LineEdit& line, const Element& bar) {
  constexpr float kMostOfIt = 0.6f;
  const CJXQDFLR_FloatRange extent = line.Along(bar);
  return line.Gather([&](const Element& child) {
    if (&child == &bar) return false;
    const CJXQDFLR_FloatRange own = line.Along(child), common = own.Intersection(extent);
    return common.HasLength() && common.Length() >= kMostOfIt * own.Length();
  });
}

StructureList RowsOf(const StructureList& covered) {
  StructureList rows;
  for (Element* child : covered) {
    if (child->GetContentsKind() == ContentsKind::kStacked) {
      rows.insert(rows.end(), Children(*child).begin(), Children(*child).end());
    } else {
      rows.push_back(child);
    }
  }
  return rows;
}

bool BarSeparatesBands(const LineEdit& line, const Element& bar, const StructureList& rows) {
  CJXQDFLR_RangeList bands;
  for (const Element* row : rows) bands.InsertRange(Shrunk(line.Across(*row), 0.15f));
  return rows.size() >= 2 && bands.FindContainingGap(line.Across(bar)) >= 0;
}

// The readings and notes that parts of a fraction were taken for.
void MakePlainRuns(const Element& formula) {
  for (Element* part : Children(formula)) {
    const StructureType type = part->GetType();
    if (part->IsLeaf() && type >= StructureType::kRubyBase && type <= StructureType::kWarichuPunctuation)
      part->SetType(StructureType::kSpan);
  }
}

}  // namespace

void BuildBarFractions(LineEdit& line) {
  // Between brackets a bar is no decoration, but stands among the text.
  StructureList marks = line.decorations;
  marks.insert(marks.end(), line.children.begin(), line.children.end());
  for (Element* bar : marks) {
    if (!IsFractionBarCandidate(*bar)) continue;
    const StructureList covered = CoveredBy(line, *bar), rows = RowsOf(covered);
    if (rows.empty() || !HasNoVisibleCjk(rows) || !BarSeparatesBands(line, *bar, rows)) continue;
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

}  // namespace layout
