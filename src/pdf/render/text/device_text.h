#pragma once

// What CJXQ_RenderDevice::DrawNormalText and DrawTextPath are called with.

#include <memory>
#include <optional>

#include "base/geometry.h"
#include "graphics/bitmap/pixel_format.h"
#include "graphics/device/fill_mode.h"

class CJXQ_Font;

namespace pdf {

struct PositionedGlyph {
  // The matrix leads from the em square to text space.
  CJXQ_Matrix Placement(float font_size) const;
  // The outline is in units of the em; null for a glyph without ink.
  std::shared_ptr<const CJXQ_PathData> Outline() const;

  const CJXQ_Font* face = nullptr;  // never null
  int index = 0;
  int width = 0;       // the advance that a substitute's glyph is fitted to, in 1/1000 em; 0 for its own
  CJXQ_PointF origin;  // in text space
  std::optional<CJXQ_Matrix> adjust;  // turns or mirrors the glyph about its origin
};

// Without any of these, glyphs are grey and placed on thirds of a pixel.
struct TextSmoothing {
  bool stripes = false;  // each colour channel has a coverage of its own, where the device allows it
  bool blue_on_the_left = false;
  bool aliased = false;
  bool whole_pixels = false;  // wins over the above
  bool thirds = false;        // the default, whatever the others and the device say

  // For devices of the application that have a way of their own for text, or else get outlines on paper.
  bool no_own_way_on_display = false;
  bool no_own_way_on_paper = false;
  bool no_outlines_on_paper = false;
};

// How outlines are painted. A colour without alpha paints nothing.
struct GlyphPaint {
  PaintColor fill = {};
  PaintColor stroke = {};
  const CJXQ_StrokeStyleData* stroke_style = nullptr;
  FillMode mode;  // its rule is not read
};

}  // namespace pdf
