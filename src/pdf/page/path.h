#pragma once

#include <optional>
#include <span>

#include "base/geometry.h"
#include "base/shared_record.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"

// A list of path points that path objects and clips share, and the geometric questions about it.
// A null handle has no points. Where a matrix is given, the question is asked in the space it leads to.
class CJXQPDF_Path : public base::SharedRecord<CJXQ_PathData> {
 public:
  static CJXQPDF_Path FromRect(const CJXQ_FloatRect& rect);

  std::span<const CJXQ_PathPoint> GetPoints() const;
  // Returns (-1, -1) outside the list, whatever the matrix.
  CJXQ_PathPoint GetPoint(int index, const CJXQ_Matrix* matrix = nullptr) const;
  // The rectangle that the path is, normalised; nothing for any other shape.
  std::optional<CJXQ_FloatRect> AsRect() const;

  // Returns how far the stroked path reaches, with miter tips and the true extremes of curves. All zero
  // without a style.
  CJXQ_FloatRect GetStrokeBox(const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData* style) const;
  struct Pen {
    float line_width;
    float miter_limit;
    bool miter_joins;
    bool grow;  // by half the line width on every side
  };
  CJXQ_FloatRect CalcStrokeBox(const CJXQ_Matrix* matrix, const Pen& pen) const;

  bool PointInFill(CJXQ_PointF point, pdf::FillRule rule, const CJXQ_Matrix* matrix = nullptr) const;
  // Returns whether the outline passes through an edge of `rect`. The line width plays no part.
  bool OutlineIntersectsRect(const CJXQ_FloatRect& rect, const CJXQ_Matrix* matrix = nullptr) const;
  // Returns whether the outline or the filled area touches `rect`.
  bool IntersectsRect(const CJXQ_FloatRect& rect, pdf::FillRule rule,
                      const CJXQ_Matrix* matrix = nullptr) const;
};
