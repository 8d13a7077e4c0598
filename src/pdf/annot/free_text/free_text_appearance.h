#pragma once

// What a free text draws: the box, the line of a callout, and the text in its default look.

#include <vector>

#include "pdf/annot/appearance/generators.h"
#include "pdf/form/fonts/widget_font_map.h"

namespace pdf {

// The colour that "DA" gives the text, with one, three or four components. None for no colour.
std::vector<float> FreeTextColorOf(const CJXQPDF_Annot& annot);

// How far text stands within the edges of its box, so that it does not touch the frame.
float FreeTextInset(const CJXQPDF_Annot& annot);

// The plain text: "Contents", else that of "RC". Its lines end with a line feed.
std::u16string FreeTextContentsOf(const CJXQPDF_Annot& annot);

// What surrounds the text, with three components each; none for what is not there.
struct FreeTextColors {
  std::vector<float> ground, border;  // of the box
  std::vector<float> line;            // of a callout

  bool HasBox() const { return !ground.empty() || !border.empty(); }
};

// Draws the box and the line. They leave the graphics state as it was. Without colours they are drawn as the
// annotation's entries say, which is more than some programs had drawn. Returns nothing for text that was
// typed on the bare page.
MaybeAppearance BuildFreeTextFrame(const CJXQPDF_Annot& annot, const FreeTextColors* colors = nullptr);

// With words as the annotation's entries say. One that has an appearance keeps its fonts and the distance of
// its lines. A page that is only looked at gives the document no fonts.
MaybeAppearance BuildFreeTextAppearance(const CJXQPDF_Annot& annot, CJXQPDF_Document& document,
                                        FontAccess access = FontAccess::Read,
                                        const FreeTextColors* colors = nullptr);

}  // namespace pdf
