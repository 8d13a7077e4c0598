// Boxes to tick in the cells of a table: a stage of mark_pass.h.

#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/generators/tables/marks/mark_pass.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

bool IsDrawnSquare(const CJXQDFLR_ContentElement& element) {
  constexpr float kUneven = 0.2f;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || !path->IsStrokedPath() || !path->GetPathObject().path.AsRect()) return false;
  const CJXQDFLR_Rect box = GetPageObjectCalcBox(*path->link());
  return box.HasArea() && box.LongSide() - box.ShortSide() <= kUneven * box.LongSide();
}

// Level with the square, and a little beside it.
bool IsAnswerAt(const CJXQDFLR_Rect& square, const CJXQDFLR_ContentElement& text) {
  constexpr float kSmallest = 0.55f, kLargest = 2;  // font sizes
  constexpr float kFarthest = 1.5f;                 // sides of the square
  const CJXQDFLR_Rect box = BoxOf(text);
  const float gap = std::max(box.left - square.right, square.left - box.right);
  const float size = GetElementFontSize(text).value_or(0);
  return gap >= 0 && gap <= kFarthest * square.Width() && square.Height() >= kSmallest * size &&
         square.Height() <= kLargest * size && square.Vertical().ContainsValue(box.Vertical().Center());
}

}  // namespace

void DemoteTickBoxes(TableRegion& region) {
  constexpr size_t kMost = 10000;
  constexpr float kTouching = 0.5f;  // points
  ElementList squares;
  std::ranges::copy_if(region.elements, std::back_inserter(squares),
                       [](const auto* element) { return IsDrawnSquare(*element); });
  if (squares.empty() || region.elements.size() > kMost) return;

  const BoxGrid boxes(BoxesOf(region.elements));
  std::erase_if(squares, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect square = GetPageObjectCalcBox(*element->link());
    const CJXQDFLR_Rect around = square.Inflated(2 * square.Width(), kTouching);
    bool has_answer = false;
    for (const int index : boxes.Meeting(around)) {
      const CJXQDFLR_ContentElement& other = *region.elements[index];
      if (other.GetPageObjectIndex() == element->GetPageObjectIndex()) continue;
      const CJXQDFLR_Rect reach = square.Inflated(kTouching, kTouching);
      // Cells touch each other, and hold text.
      if (reach.Intersects(boxes[index]) && !boxes[index].Contains(reach)) return true;
      has_answer |= other.IsText() && IsAnswerAt(square, other);
    }
    return !has_answer;
  });
  // As text: a side that stands close to a line of the grid would be taken for a part of that again.
  for (const CJXQDFLR_ContentElement* square : squares) {
    for (ElementMark& mark : region.marks.Of(*square)) {
      if (mark.IsRule()) region.DemoteToText(mark);
    }
  }
}

}  // namespace layout
