#pragma once

// Where FreeType draws: glyph images, and CJXQ_Font::LoadGlyphPath. Both give a substitute face the
// slant, weight and width of the font that it stands in for.

#include <memory>

#include "pdf/render/text/glyph_cache.h"

namespace pdf {

// Returns null for a glyph without ink, and for an oversized one. The caller holds the face's lock.
std::unique_ptr<CJXQ_GlyphBitmap> RenderGlyph(const CJXQ_Font& font, int glyph, int width,
                                              const CJXQ_Matrix& matrix, GlyphMode mode);

}  // namespace pdf
