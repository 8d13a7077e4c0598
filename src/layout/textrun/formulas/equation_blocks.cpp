// Joins the rows of a line that are a system of equations or an equation by itself.

#include <map>

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kMargin = 0.1f;  // of the height, by which rows may touch the middle of the line

bool IsPair(const Element& stack) {
  return stack.GetContentsKind() == ContentsKind::kStacked && Children(stack).size() == 2;
}

// Which rows stand on which side of the line's middle.
struct Sides {
  int high = 0, low = 0;
};

// False for an element that crosses the middle.
bool SortIntoSides(const LineEdit& line, const Element& child, float middle, Sides& sides) {
  // A stack counts as one row on each side, but only if it is a pair with its first child wholly
  // above the middle and its second wholly below. Both are shrunk first, so that a slight touch of
  // the middle is forgiven.
  if (child.GetContentsKind() == ContentsKind::kStacked) {
    if (!IsPair(child)) return false;
    const CJXQDFLR_FloatRange first = Shrunk(line.Across(*Children(child)[0]), kMargin);
    const CJXQDFLR_FloatRange second = Shrunk(line.Across(*Children(child)[1]), kMargin);
    if (!(first.lo > middle && second.hi < middle)) return false;
    ++sides.high;
    ++sides.low;
    return true;
  }
  const CJXQDFLR_FloatRange own = Shrunk(line.Across(child), kMargin);
  if (own.ContainsValue(middle)) return false;
  // The range doesn't contain the middle, so it lies wholly on one side.
  ++(own.lo > middle ? sides.high : sides.low);
  return true;
}

// "a = b + c"
bool LooksLikeEquationText(const ElementList& elements) {
  // The hyphen and the minus sign both count, as either may be used for subtraction.
  constexpr std::u32string_view kOperators = U"+-−*×/<=>";
  int characters = 0, operators = 0, foreign = 0;
  bool has_equals = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const auto* text = ElementCast<CJXQDFLR_TextElement>(element);
    if (!text) continue;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      // Characters that show nothing, such as spaces without area, would thin out the share of
      // operators.
      if (!text->GetCharFontClippedBBox(i).HasArea()) continue;
      const char32_t c = text->GetCharCodePoint(i);
      ++characters;
      operators += kOperators.find(c) != kOperators.npos;
      foreign += c > 0xFF;
      has_equals = has_equals || c == '=';
    }
  }
  // "a = b + c" passes with two operators among five visible characters; "a = b" has only one and
  // fails. A row of 100 characters needs three, as two are below 2.5. An empty row has no equals
  // sign and fails.
  return has_equals && operators > 1 &&
         static_cast<float>(operators) > 0.025f * static_cast<float>(characters) &&
         static_cast<float>(foreign) < 0.67f * static_cast<float>(characters);
}

bool BlockSidesLookLikeEquations(const LineEdit& line, const StructureList& members, float middle) {
  ElementList high, low;
  for (const Element* member : members) {
    // Measures each content element by itself, which is stricter than SortIntoSides: one element
    // across the middle rules out the whole block.
    for (CJXQDFLR_ContentElement* element : CollectChildContentElementsFrom(*member)) {
      const CJXQDFLR_FloatRange own = Shrunk(line.Across(*element), kMargin);
      if (!(own.lo > middle || own.hi < middle)) return false;
      (own.lo > middle ? high : low).push_back(element);
    }
  }
  return LooksLikeEquationText(high) && LooksLikeEquationText(low);
}

// What stands before the block in one column with it: the brace and the name of a system of equations.
void ExtendBlockBackwards(const LineEdit& line, size_t from, size_t start, StructureList& members) {
  const CJXQDFLR_Rect block = BoxOf(members, line.frame);
  const CJXQDFLR_FloatRange height = line.frame.Across(block);
  StructureList found;
  // Runs from the child just before the block down to `from`, and not at all if the two are equal.
  for (size_t i = start; i-- > from;) {
    Element* child = line.children[i];
    const StructureList one{child};
    // The gap is measured to the block itself, not to the child found last, so the whole column
    // must stand within half the block's height of it.
    if (!HasNoVisibleCjk(one) ||
        std::fabs(line.frame.GapAlong(BoxOf(*child, line.frame), block)) > 0.5f * height.Length()) {
      break;
    }
    if (!found.empty()) {
      const CJXQDFLR_FloatRange first = line.Along(*found[0]), own = line.Along(*child);
      const float common = first.Intersection(own).Length();
      // Each further child must lie above or below the first one found: the common length has to
      // be over 80% of both.
      if (!(common > 0.8f * first.Length() && common > 0.8f * own.Length())) break;
    }
    found.push_back(child);
  }
  if (found.empty()) return;
  const CJXQDFLR_FloatRange own = line.frame.Across(BoxOf(found, line.frame));
  const float common = own.Intersection(height).Length();
  // The column must stand beside nearly the whole block without being much higher. For a block 40
  // high, a brace of 60 around it passes with a share of 0.67, while one of 70 fails with 0.57.
  if (common > 0.9f * height.Length() && common > 0.6f * own.Length())
    members.insert(members.end(), found.begin(), found.end());
}

}  // namespace

void BuildEquationBlocks(LineEdit& line) {
  // Without a pair there is nothing to join, and the measuring is saved.
  if (std::ranges::none_of(line.children, [](const Element* child) { return IsPair(*child); })) return;
  const float middle = line.Across(line.AsItWas()).Center();
  std::vector<StructureList> blocks;
  size_t last_end = 0;
  for (size_t start = 0; start < line.children.size();) {
    Sides sides;
    StructureList members;
    size_t end = start;
    // Gathers a run of children as far as each has a side. The child that ends the run can't
    // belong to a block, so the next run starts behind it.
    for (; end < line.children.size(); ++end) {
      Element* child = line.children[end];
      const StructureList one{child};
      if (!HasNoVisibleCjk(one) || !SortIntoSides(line, *child, middle, sides)) break;
      members.push_back(child);
    }
    // Two pairs alone are only two members and don't suffice. A pair with one row above and one
    // below does: three members and two rows on each side.
    if (members.size() >= 3 && std::min(sides.high, sides.low) >= 2 &&
        BlockSidesLookLikeEquations(line, members, middle)) {
      // last_end keeps the walk backwards out of the members of the block before.
      ExtendBlockBackwards(line, last_end, start, members);
      last_end = end;
      blocks.push_back(std::move(members));
    }
    start = end + 1;
  }
  // Formulas are made only after the search, so that its indexes refer to an unchanged list of
  // children.
  for (const StructureList& members : blocks) MakeFormula(line, members, ContentsKind::kStacked);
  if (!blocks.empty()) line.Sort();
}

// Reorders the content so that the upper equation is read to its end before the lower one. The
// list stays as it is unless both rows look like equations.
void ReadEquationsOneByOne(ElementList& content, const ReadingFrame& frame) {
  enum Place { kBefore, kUpper, kLower, kBehind };
  const float middle = frame.Across(BoxOf(content, frame)).Center();
  ElementList upper, lower;
  const auto row_of = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_FloatRange own = Shrunk(frame.Across(BoxOf(*element, frame)), kMargin);
    // Null for an element that crosses the middle, such as a tall brace.
    return own.lo > middle ? &upper : own.hi < middle ? &lower : nullptr;
  };
  for (CJXQDFLR_ContentElement* element : content) {
    if (ElementList* row = row_of(element)) row->push_back(element);
  }
  if (!LooksLikeEquationText(upper) || !LooksLikeEquationText(lower)) return;
  const CJXQDFLR_Rect first = BoxOf(upper, frame);
  // The sort must be stable, since elements of one row get the same key and keep their order.
  std::ranges::stable_sort(content, {}, [&](const CJXQDFLR_ContentElement* element) {
    if (const ElementList* row = row_of(element)) return row == &upper ? kUpper : kLower;
    // An element that crosses the middle goes by where it starts: a brace ahead of the upper row
    // is read first, a number behind the rows last.
    return frame.Inset(BoxOf(*element, frame), first, kLineStart) < 0 ? kBefore : kBehind;
  });
}

}  // namespace layout
