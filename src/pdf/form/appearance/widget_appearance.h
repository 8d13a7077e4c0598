#pragma once

// The stored appearances of form fields.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "pdf/core/objects/fwd.h"
#include "pdf/form/appearance/widget_look.h"
#include "pdf/form/fonts/field_font_map.h"

namespace pdf {

// ---- What to draw, by type ----

// `value` stands for the field's own, such as its formatted text.
using ShownValue = std::optional<std::u16string_view>;

void DrawTextField(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                   ShownValue value = {}, const TextPlacement& placement = {});
void DrawComboBox(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                  ShownValue value = {});
// Returns the first option that it shows: where the list was scrolled to, else so that the choice is seen.
int DrawListBox(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts);

enum class ButtonState { Up, Rollover, Down };
void DrawPushButton(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                    ButtonState state);
// Check boxes and radio buttons.
void DrawCheckable(ContentCanvas& canvas, const CJXQPDF_FormControl& control, bool is_checked, bool is_down);

// ---- Storing it ----

// Makes all appearances of the widget new, with its field's value as it is stored or the value given here.
// All others come here in the end:
//
//   CPDFSDK_Widget::ResetAppearance            runs the format script, and shows what it returns
//   CPDFSDK_InterForm::ResetFieldAppearances   every widget of a field, with one text
//   CJXQPDF_InterForm::GetRenewAppearance      after a change of the model; without a script
//
// Fonts that were added for them are only whole after
// CPWL_FontMap::RefreshEmbeddedFonts, to be called once before the document is saved.
void RegenerateAppearance(CJXQPDF_FormControl& control, ShownValue value = {},
                          const TextPlacement& placement = {});

// Returns the number of the appearance stream that the file came with; 0 if the present one was made here.
uint32_t GetOriginalAppearance(const CJXQPDF_FormControl& control);
void RestoreOriginalAppearance(CJXQPDF_FormControl& control, uint32_t number);

// Makes the reference for the resources of an appearance. Fonts that are no numbered objects get a numbered
// copy: in the document, or beside it if it must stay as it is.
std::unique_ptr<CJXQPDF_Reference> ReferenceToFont(CJXQPDF_Document& document, const CJXQPDF_Dictionary& font,
                                                   FontAccess access);

// The appearance that a widget would get now, of which only the dictionary is known. The document stays as it
// is, so characters that its fonts lack are left out. Null for a signature, and for what is no widget.
std::unique_ptr<CJXQPDF_Stream> BuildFieldAppearance(CJXQPDF_Document& document, CJXQPDF_Dictionary& widget);

}  // namespace pdf
