/*
 * Sorts a rule into underline, overline or strikeout by its place across the text as it is read,
 * whatever the rotation.
 */
#include "layout/textrun/decorations/rule_position.h"

namespace layout {

Decoration ClassifyRulePosition(const CJXQDFLR_Rect& rule, const CJXQDFLR_Rect& text,
                                BlockOrientation orientation) {
  const ReadingFrame frame(orientation);
  const float sign = frame.Sign(kHead), height = frame.Across(text).Length();
  // Distances grow upwards, seen as the text is read.
  const float above_foot = (frame.Edge(text, kFoot) - frame.Edge(rule, kHead)) * sign;
  const float above_head = (frame.Edge(text, kHead) - frame.Edge(rule, kFoot)) * sign;
  // The rule's upper edge counts here and its lower edge below: on text 12 high, an upper edge at
  // 3.9 underlines, one at 4 does not.
  if (height / 3 > above_foot) return Decoration::kUnderline;
  return above_head > -height / 4 ? Decoration::kOverline : Decoration::kLineThrough;
}

}  // namespace layout
