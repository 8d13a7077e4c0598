/*
 * Replaces the box of a lone underline by one as high as a line of the default font size, and
 * keeps the extent of the rule along the line.
 */
#include "layout/elements/text/lone_underline.h"

namespace layout {

void FitLoneUnderlineBox(CJXQDFLR_StructureElement& underline, const CJXQDFLR_Rect& place,
                         BlockOrientation orientation) {
  constexpr float kLineHeight = 1.1498999822707403f, kLineWidth = 1.178125018165225f;  // in font sizes
  constexpr float kUpperPart = 0.8157113452685494f;
  const WritingDirection direction = orientation.GetWritingDirection();
  const bool is_horizontal = direction == WritingDirection::kLeftToRight;
  if (!is_horizontal && direction != WritingDirection::kVerticalRightToLeft) return;
  const Axis axis = orientation.LineAxis();
  // In font sizes, a horizontal line gets 1.15, with 0.94 above the centre of the rule and 0.21
  // below; a vertical one gets 1.18, with 0.96 and 0.22.
  const float size = kDefaultFontSize * (is_horizontal ? kLineHeight : kLineWidth), upper = kUpperPart * size;
  const float centre = Across(place, axis).Center();
  underline.SetRect(
      CJXQDFLR_Rect::FromRanges(axis, Along(place, axis), {centre - (size - upper), centre + upper}));
}

}  // namespace layout
