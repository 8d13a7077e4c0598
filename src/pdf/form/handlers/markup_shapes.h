#pragma once

#include <optional>
#include <string_view>

#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

// How an annotation is drawn, in page space, that has neither a stored appearance nor one that
// annot/appearance/ has made when its page was opened. A colour of 0 is none.
struct MarkupShape {
  CJXQ_PathData path;
  std::optional<CJXQ_StrokeStyleData> line;  // nothing: not stroked
  uint32_t fill = 0, stroke = 0;             // ARGB
};

// Returns nothing for a kind that is not drawn so, and for an annotation without a colour or a place. Lines
// that leave `visible`, the part of the page that is shown, may end there.
std::optional<MarkupShape> MarkupShapeOf(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect& visible);

// The groups of eight numbers of "QuadPoints": as a box around each.
std::vector<CJXQ_FloatRect> QuadBoxesOf(const CJXQPDF_Array& quad_points);

}  // namespace pdf
