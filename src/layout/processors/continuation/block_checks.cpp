/*
 * Answers yes-or-no and lookup questions about one element, its siblings or its lines, from types,
 * attributes, boxes and paint order. The functions keep no state and change nothing, but several
 * call one another: the sibling lookup first asks whether the parent's children form a plain row,
 * and the bibliography test goes through the decoration check. Boxes are compared in the reading
 * direction of the element where lines matter, so that turned text is measured like upright text.
 * Unsuitable input such as a leaf, a missing parent or too few children gives false, null or the
 * caller's fallback.
 */
#include "layout/processors/continuation/block_checks.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/continuation/para_line.h"

namespace layout {

using Element = CJXQDFLR_StructureElement;

// Decorations and figures are passed over, so they neither prove nor spoil the arrangement. A
// child without the span attribute fails the whole test, and so does a valid range on the asked
// axis. An element with no children, or with only skipped ones, gives false, because nothing has
// shown how the children stand.
bool ChildrenHaveNoSpan(const CJXQDFLR_StructureElement& element, SpanAxis axis) {
  bool has_passed = false;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(StructureType::kDecoration) || child->Is(StructureType::kFigure)) continue;
    const CellSpan* span = child->FindAttr(attr::kRowColSpan);
    if (!span || (axis == SpanAxis::kColumns ? span->columns : span->rows).IsValid()) return false;
    has_passed = true;
  }
  return has_passed;
}

// Two things count: a box that meets the child's own, or the child's place alone. As the last of
// three or more children it counts when the one before it is no table, even if no boxes meet. With
// children A, B, C and C asked about, a paragraph at B is enough; a table at B leaves it to the
// boxes.
bool HasOverlappingSibling(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& child) {
  const CJXQDFLR_Rect box = BoxOf(child);
  const StructureSpan siblings = Children(parent);
  if (parent.IsLeaf() || box.IsInvalid()) return false;
  for (size_t i = 0; i < siblings.size(); ++i) {
    if (siblings[i] != &child) {
      if (box.Meets(BoxOf(*siblings[i]))) return true;
    } else if (i >= 2 && i + 1 == siblings.size() && !siblings[i - 1]->Is(StructureType::kTable)) {
      return true;
    }
  }
  return false;
}

bool IsDetected(const CJXQDFLR_StructureElement& element, Decoration kind) {
  return element.Is(StructureType::kDecoration) && HasCode(element, attr::kDecoration, kind);
}

// Besides a parent whose children pass the span test, the element must be found among those
// children by address. At either end of the row the missing neighbour is null, so callers must
// check both pointers even when a value is returned.
std::optional<Neighbours> GetNeighbourSiblings(const Element& element, SpanAxis axis) {
  const Element* parent = element.GetOwner();
  if (!parent || !ChildrenHaveNoSpan(*parent, axis)) return std::nullopt;
  const StructureSpan siblings = Children(*parent);
  const auto place = static_cast<size_t>(std::ranges::find(siblings, &element) - siblings.begin());
  if (place == siblings.size()) return std::nullopt;
  return Neighbours{place > 0 ? siblings[place - 1] : nullptr,
                    place + 1 < siblings.size() ? siblings[place + 1] : nullptr};
}

// A section is returned at once, without a look at what is inside it. Only groups are searched;
// other types give null, as does a group with no section or with several.
Element* FindSingleSect(Element& element) {
  if (element.Is(StructureType::kSection)) return &element;
  if (!element.Is(StructureType::kGroup)) return nullptr;
  const StructureList sections = CollectDescendants(element, StructureType::kSection, Nested::kToo);
  return sections.size() == 1 ? sections[0] : nullptr;
}

// Only direct children are counted, and types other than section, group and frame have no say. In
// a group with an area of 1000 the section must cover at least 950, and a single further group or
// frame may cover at most 500 and must not be empty.
bool IsDominantSingleSect(const Element& element) {
  if (element.IsLeaf()) return false;
  if (element.Is(StructureType::kSection)) return true;
  if (!element.Is(StructureType::kGroup)) return false;
  const Element *section = nullptr, *other = nullptr;
  int sections = 0, others = 0;
  for (const Element* child : Children(element)) {
    if (child->Is(StructureType::kSection)) {
      section = child;
      ++sections;
    } else if (child->Is(StructureType::kGroup) || child->Is(StructureType::kFrame)) {
      other = child;
      ++others;
    }
  }
  const float area = BoxOf(element).Area();
  // The count is tested first because `section` is null when there is none, and it is read right
  // after.
  return sections == 1 && others <= 1 && BoxOf(*section).Area() >= 0.95f * area &&
         (!other || (!BoxOf(*other).IsEmpty() && BoxOf(*other).Area() <= 0.5f * area));
}

bool IsOnlyChild(const Element& element) {
  return element.GetOwner() && Children(*element.GetOwner()).size() == 1;
}

bool IsFigureLikeElement(const Element& element) {
  if (element.Is(StructureType::kDecoration)) {
    const Decoration kind = element.GetAttr(attr::kDecoration);
    return kind == Decoration::kAxisChart || kind == Decoration::kFigure || kind == Decoration::kFlowChart ||
           kind == Decoration::kPieChart;
  }
  return element.Is(StructureType::kTable) || element.Is(StructureType::kFrame) ||
         element.Is(StructureType::kFigure);
}

// Two to four children must all be detected bibliographies, and none may share a stretch of the
// line axis with those before it, as with reference lists set in columns side by side.
bool AreDisjointBibliographies(const Element& element) {
  const StructureSpan children = Children(element);
  if (children.size() < 2 || children.size() > 4) return false;
  const Axis axis = element.GetOrientation().LineAxis();
  CJXQDFLR_FloatRange covered;
  for (const Element* child : children) {
    const CJXQDFLR_FloatRange own = Along(BoxOf(*child), axis);
    if (!IsDetected(*child, Decoration::kBibliography) || covered.Intersects(own)) return false;
    covered.Union(own);
  }
  return covered.IsValid();
}

// Three lines are the least because the last one is free at its end: that leaves two lines to
// prove a common right edge. The tolerance is an absolute distance and holds for lines that fall
// short as well as for lines that stick out.
bool IsJustifiedBlock(const Element& element, float tolerance) {
  const StructureList lines = ChildLines(element);
  if (lines.size() < 3) return false;
  const ReadingFrame frame(element.GetOrientation());
  const CJXQDFLR_Rect block = BoxOf(element);
  return std::ranges::all_of(lines, [&](const Element* line) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    return std::fabs(frame.Inset(box, block, kLineStart)) <= tolerance &&
           (line == lines.back() || std::fabs(frame.Inset(box, block, kLineEnd)) <= tolerance);
  });
}

// Each piece of text weighs as much as it is long: size 10 over a length of 90 and size 20 over 10
// give (900 + 200) / 100 = 11. The fallback is returned when nothing measurable was added, which
// also avoids a division by zero.
float GetLineMeanFontSize(const Element& line, float fallback) {
  const ReadingFrame frame(line.GetOrientation());
  float sum = 0, length = 0;
  for (const Element* child : Children(line)) {
    if (!BoxOf(*child).HasArea()) continue;
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_Rect box = BoxOf(element);
      // Under an actual-text child every content element counts, not just text, and its size is
      // taken from the height of its box. The same height stands in for text whose font size is
      // unknown.
      const bool is_read = child->Is(StructureType::kActualText);
      if (!is_read && !element.IsText()) return;
      float size = is_read ? 0 : GetElementFontSize(element).value_or(0);
      if (size < kEpsilon) size = frame.Across(box).Length();
      if (!(size >= kEpsilon)) return;
      const float own = frame.Along(box).Length();
      sum += size * own;
      length += own;
    });
  }
  return length > 0 ? sum / length : fallback;
}

// The result is one range over all text of the line, so it may also span objects that belong
// elsewhere if they were painted in the middle of it.
CJXQDFLR_IntRange GetLineCharIndexRange(const Element& line) {
  CJXQDFLR_IntRange range;
  for (const Element* child : Children(line)) {
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      if (element.IsText()) range.Union(CJXQDFLR_IntRange::At(element.GetPageObjectIndex()));
    });
  }
  return range;
}

// The order of a and b does not matter. For [3, 6) and [8, 10) the set is asked about [6, 8), the
// objects in between. [3, 6) and [6, 9) touch and [3, 6) and [5, 9) share one object, so both
// pairs are linked; [3, 6) and [4, 9) share two and are not. A line without text is linked to
// nothing.
bool AreIntRangesLinked(const CJXQDFLR_IntRangeSet& texts, CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  if (!a.HasLength() || !b.HasLength()) return false;
  const int from = std::min(a.end, b.end), to = std::max(a.begin, b.begin);
  if (from >= to) {  // they meet, at most in the object in which one ends and the other begins
    return a.end == b.begin + 1 || a.end == b.begin || b.end == a.begin + 1 || a.begin == b.end;
  }
  return texts.FindIntGap({from, to}) >= 0;
}

// Works with its own stack instead of recursion. The root is visited too, a parent comes before
// what is inside it, and an element taken with kOnly hides its whole subtree from `visit`.
StructureList CollectStructureElementsDepthFirst(Element& root,
                                                 base::FunctionRef<Taken(const Element&)> visit) {
  StructureList taken, waiting{&root};
  while (!waiting.empty()) {
    Element* element = waiting.back();
    waiting.pop_back();
    const Taken answer = visit(*element);
    if (answer == Taken::kOnly || answer == Taken::kAndInside) taken.push_back(element);
    if (answer == Taken::kOnly || answer == Taken::kNot) continue;
    const StructureSpan children = Children(*element);
    // Pushed last child first, so that the first child is popped next and the result keeps the
    // document's order.
    waiting.insert(waiting.end(), children.rbegin(), children.rend());
  }
  return taken;
}

}  // namespace layout
