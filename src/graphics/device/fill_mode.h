#pragma once

#include "graphics/raster/fwd.h"

namespace pdf {

// How a path is filled, stroked or clipped to.
struct FillMode {
  FillRule rule = FillRule::None;
  bool full_cover = false;           // every pixel that the path touches counts as covered
  bool no_rect_shortcut = false;     // rectangles are anti-aliased, not snapped to pixels
  bool group = false;                // a transparent stroke replaces the fill beneath it
  bool thin_lines = false;           // strokes may be thinner than a pixel
  bool text = false;                 // a glyph: thin lines, and no hairlines where the fill encloses nothing
  bool device_space_stroke = false;  // the line width counts in pixels
  bool aliased = false;
};

}  // namespace pdf
