#pragma once

// The text of an edit engine, with its selection, on a canvas.

#include <functional>
#include <optional>

#include "pdf/edit/edit.h"
#include "pdf/form/appearance/canvas.h"

namespace pdf {

struct EditTextLook {
  DeviceColor color;
  CJXQ_FloatRect clip{};  // empty: all of the text shows
  CJXQ_PointF offset{};   // is added to where the engine has set it
  // Lets somebody else mark a selected area. False if nobody does.
  std::function<bool(const CJXQ_FloatRect&)> mark_selection = nullptr;
};

// Draws the text of a form field. The colour is that of plain text; rich text has its own. The selection
// shows on the screen only.
void DrawEditText(Canvas& canvas, CJXQ_Edit& edit, const EditTextLook& look);

// Rich text: what lies behind the words and through them. With a selection colour, selected words get that as
// background. The letters are drawn in between by who knows how they will be saved.
void DrawRichEdit(Canvas& canvas, CJXQ_Edit& edit, const CJXQ_FloatRect& clip, const DeviceColor& selection,
                  const std::function<void()>& draw_letters);

// Returns where words of rich text are marked. `thickness` counts in font sizes.
CJXQ_FloatRect GetHighlightRect(const CJXQPVT_Word& word);
CJXQ_FloatRect GetUnderlineRect(const CJXQPVT_Word& word, float thickness);
CJXQ_FloatRect GetStrikeOutRect(const CJXQPVT_Word& word);

}  // namespace pdf
