#pragma once

#include "base/geometry.h"
#include "graphics/raster/fwd.h"
#include "graphics/raster/scan_converter.h"
#include "graphics/raster/vertex_store.h"

namespace pdf {

// What is done about strokes that are thinner than a pixel.
enum class ThinLines {
  Widen,
  Keep,        // unless they have no width at all
  KeepVisible  // unless they would be too faint to see
};

// Takes paths to a scan converter, keeping its memory from one to the next. A null matrix is the identity.
// The converter that is answered holds the path until the next one is given.
class PathRasterizer {
 public:
  CJXQ_ScanConverter& RasterizeFill(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                    const CJXQ_IntRect& clip);
  // Returns outlines to be swept by the winding rule. With `width_in_pixels` the matrix moves the path but
  // not the pen.
  CJXQ_ScanConverter& RasterizeStroke(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                      const CJXQ_StrokeStyleData& style, const CJXQ_IntRect& clip,
                                      ThinLines thin_lines = ThinLines::Widen, bool width_in_pixels = false);
  // These two tell of the last path: its vertices, and whether there were more than can be had.
  size_t vertex_count() const { return polylines_.vertex_count() + dashes_.vertex_count(); }
  bool HasLostPoints() const { return polylines_.HasLostPoints(); }

 private:
  CJXQ_VertexStore polylines_;
  CJXQ_VertexStore dashes_;
  CJXQ_ScanConverter converter_;
};

}  // namespace pdf
