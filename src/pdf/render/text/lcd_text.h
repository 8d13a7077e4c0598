#pragma once

// Glyph images with a column for each of a pixel's three colour stripes.

#include <memory>
#include <span>

#include "graphics/device/fwd.h"
#include "pdf/render/text/glyph_cache.h"

namespace pdf {

struct StripedGlyph {
  const CJXQ_DIBitmap* stripes;
  int left;  // in pixels of the device
  int top;
  int phase;  // by how many stripes the image lies further right
};

// The image moved right by `phase` stripes, with one grey level for each pixel.
std::unique_ptr<CJXQ_GlyphBitmap> AverageStripes(const CJXQ_GlyphBitmap& striped, int phase);

// Covers each colour channel by its own stripe. For opaque RGB devices.
bool DrawStripedGlyphs(CJXQ_RenderDevice& device, std::span<const StripedGlyph> glyphs, Argb color,
                       bool blue_on_the_left);

}  // namespace pdf
