#pragma once

// One line of text in an annotation's appearance.

#include <optional>
#include <string>
#include <string_view>

#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/edit/font_map.h"
#include "pdf/form/appearance/text_runs.h"

// The family that the host wants in annotations.
std::u16string GetDefaultAnnotFontName();

namespace pdf {

struct Caption {
  std::string codes;
  FontPtr font;
  TextSize size;
  CJXQPDF_Document* font_owner = nullptr;  // references to the font resolve through it
};

// Nothing if no font has any of the characters. A font that has to be added becomes part of the annotation's
// document; for an annotation outside a list, of one that is never saved.
std::optional<Caption> SetCaption(const CJXQPDF_Annot& annot, std::u16string_view text, float font_size);
// Owns the fonts of a document's unstored appearances, and is never saved.
CJXQPDF_Document& UnstoredFontsOf(CJXQPDF_Document& document);
// To be called when captions have been set, before they are drawn or saved.
void FinishCaptionFonts(CJXQPDF_Document& document);

}  // namespace pdf
