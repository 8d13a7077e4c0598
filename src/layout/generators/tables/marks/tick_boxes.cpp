// Small boxes in the cells of a table, which are none of its rulings: stages of mark_pass.h.

#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"
#include "layout/generators/tables/marks/mark_pass.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Holds for a stroked rectangle whose sides differ by at most a fifth of the longer one: 10 by 9
// passes, 10 by 7 does not.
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
  // Positive on whichever side the text stands, and negative where it overlaps the square from
  // side to side, which rules it out.
  const float gap = std::max(box.left - square.right, square.left - box.right);
  // Without a known size the text is no answer, since the height of a square exceeds 2 * 0. At
  // size 10 the square may be 5.5 to 20 high.
  const float size = GetElementFontSize(text).value_or(0);
  return gap >= 0 && gap <= kFarthest * square.Width() && square.Height() >= kSmallest * size &&
         square.Height() <= kLargest * size && square.Vertical().ContainsValue(box.Vertical().Center());
}

}  // namespace

// Two things decide: a text beside the square must answer to it, and nothing may touch it. Squares
// that fail either test are struck from the list, and the rule marks of the rest are demoted.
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
    // Wider than the 1.5 sides that IsAnswerAt accepts, so the search reaches every possible
    // answer; the height grows only enough to find what touches.
    const CJXQDFLR_Rect around = square.Inflated(2 * square.Width(), kTouching);
    bool has_answer = false;
    for (const int index : boxes.Meeting(around)) {
      const CJXQDFLR_ContentElement& other = *region.elements[index];
      if (other.GetPageObjectIndex() == element->GetPageObjectIndex()) continue;
      // What encloses the square with room, such as a background, does not count as touching. A
      // touch found late still strikes out a square that has an answer, so the loop must not stop
      // at the first answer.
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

// A frame is demoted if it is small, stands free between two rules that span nearly the whole
// table, and shares that row with text outside of frames.
void DemoteFramesInRows(TableRegion& region) {
  constexpr float kHighest = 20, kTouching = 0.5f;  // points
  constexpr float kWidest = 0.3f, kAcross = 0.9f;   // of the table
  const float width = region.content_rect.Width();
  ElementList frames;
  std::vector<CJXQDFLR_Rect> frame_boxes;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path || !path->IsStrokedPath() || !path->GetPathObject().path.AsRect()) continue;
    const CJXQDFLR_Rect box = GetPageObjectCalcBox(*path->link());
    if (!box.HasArea() || box.Height() > kHighest || box.Width() > kWidest * width) continue;
    frames.push_back(element);
    frame_boxes.push_back(box);
  }
  if (frames.empty()) return;
  std::vector<CJXQDFLR_Rect> rules = FindLongRules(region.elements);
  std::erase_if(rules, [&](const CJXQDFLR_Rect& rule) { return rule.Width() < kAcross * width; });

  const BoxGrid boxes(BoxesOf(region.elements)), framed(frame_boxes);
  for (size_t i = 0; i < frames.size(); ++i) {
    const CJXQDFLR_Rect& box = frame_boxes[i];
    // This relies on rules sorted from the top. With rules at 700, 680 and 660 and a frame from
    // 665 to 675, `below` is 660 and the one before it 680. A frame above the first rule, below
    // the last or crossed by one is passed over.
    const auto below = std::ranges::find_if(rules, [&](const auto& rule) { return rule.top < box.bottom; });
    if (below == rules.begin() || below == rules.end() || std::prev(below)->bottom < box.top) continue;
    const CJXQDFLR_Rect around = box.Inflated(kTouching, kTouching);
    const bool touches = std::ranges::any_of(boxes.Meeting(around), [&](int index) {
      return region.elements[index]->GetPageObjectIndex() != frames[i]->GetPageObjectIndex() &&
             !around.Contains(boxes[index]) && !boxes[index].Contains(around);
    });
    if (touches) continue;
    const CJXQDFLR_Rect row{region.content_rect.left, region.content_rect.right, below->top,
                            std::prev(below)->bottom};
    // If all text of the row is framed, the frames may be its cells, and they stay.
    const bool has_plain_text = std::ranges::any_of(boxes.Meeting(row), [&](int index) {
      const CJXQDFLR_Rect& text = boxes[index];
      return region.elements[index]->IsText() && row.Contains(text) &&
             std::ranges::none_of(framed.Meeting(text),
                                  [&](int frame) { return framed[frame].Contains(text); });
    });
    if (!has_plain_text) continue;
    for (ElementMark& mark : region.marks.Of(*frames[i])) {
      if (mark.IsRule()) region.DemoteToText(mark);
    }
  }
}

}  // namespace layout
