#pragma once

// One line of text in an annotation's appearance.

#include <optional>
#include <string>
#include <string_view>

#include "graphics/raster/path_data.h"
#include "pdf/annot/fwd.h"
#include "pdf/edit/font_map.h"
#include "pdf/form/appearance/text_runs.h"

// The family that the host wants in annotations.
std::u16string GetDefaultAnnotFontName();

namespace pdf {

struct Caption {
  TextSize size;
  FontPtr font;
  std::string codes;
  // These stand for the text of an annotation outside a list, which has no document that a font could be
  // added to. They begin at the start of the baseline.
  CJXQ_PathData outlines;
};

// Returns nothing if no font has any of the characters. A font that was added to the annotation's document is
// whole once the document's AddedFonts are refreshed.
std::optional<Caption> SetCaption(const CJXQPDF_Annot& annot, std::u16string_view text, float font_size);

}  // namespace pdf
