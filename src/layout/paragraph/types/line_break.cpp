/*
 * Measures how much blank a text leaves between its letters and the line end of its box.
 */
#include "layout/paragraph/types/line_break.h"

#include "layout/elements/element_access.h"

namespace layout {

float LineBreak::BlankBehind(const CJXQDFLR_StatisticLine& text) const {
  CJXQDFLR_Rect letters;
  for (const CJXQDFLR_TextWalkItem& item : text.text_runs) {
    if (item.kind == WalkItemKind::kCharRun) letters.Union(BoxOf(*item.element));
  }
  // Without letters there is nothing to measure from.
  return letters.IsInvalid() ? 0 : block.frame.Inset(letters, text.bbox, kLineEnd);
}

}  // namespace layout
