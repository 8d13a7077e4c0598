#pragma once

// Lines of text pictured for a model that compares type: 32 pixels high and black on white, with text that
// runs up or down turned level.

#include <vector>

#include "graphics/bitmap/bitmap.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {

std::optional<CJXQ_DIBitmap> RenderLineImage(const CJXQDFLR_StructureElement& line);

struct FontPicture {
  CJXQ_DIBitmap bitmap;
  int characters;
};
// One for each font of a line; none where there are more than three.
std::vector<FontPicture> BuildGlyphGroupImages(const HeadingCandidate& candidate);
// Returns the picture of the font with the most characters, the widest of equal ones.
std::optional<CJXQ_DIBitmap> PickRepresentativeImage(const HeadingCandidate& candidate);
// Draws, of a numbered line, what stands behind the number.
std::optional<CJXQ_DIBitmap> BuildUnlabelledLineImage(const HeadingCandidate& candidate);

}  // namespace layout
