#pragma once

#include <span>

#include "base/geometry.h"
#include "graphics/raster/fwd.h"
#include "graphics/raster/stroke_style.h"

// Turns polylines into the outlines of their strokes, to be filled by the winding rule.
class CJXQ_Stroker {
 public:
  // The pen is round and `width` wide; `to_device` takes the outline to the converter. Where a thin line was
  // widened to be seen, its caps reach only as far as its `own_width` lets them: dots would grow together.
  CJXQ_Stroker(CJXQ_ScanConverter& converter, const CJXQ_Matrix& to_device, const CJXQ_StrokeStyleData& style,
               float width, float own_width);

  // No point may repeat the one before it.
  void Stroke(std::span<const CJXQ_PointF> points, bool closed);
  // Without length there is no direction, so that only round caps can be drawn (ISO 32000-1, 8.5.3.2).
  void StrokeDot(CJXQ_PointF point);

 private:
  struct Segment {
    CJXQ_PointF direction;  // of length 1
    float length;
  };

  static Segment SegmentBetween(CJXQ_PointF from, CJXQ_PointF to);
  void AddSide(std::span<const CJXQ_PointF> points, bool closed, bool backwards);
  void AddJoin(CJXQ_PointF joint, Segment in, Segment out);
  void AddCap(CJXQ_PointF end, CJXQ_PointF direction);
  void AddArc(CJXQ_PointF center, CJXQ_PointF start, float angle);
  CJXQ_PointF Offset(CJXQ_PointF direction) const { return CJXQ_PointF{direction.y, -direction.x} * radius_; }
  void Emit(CJXQ_PointF point);

  CJXQ_ScanConverter& converter_;
  const CJXQ_Matrix to_device_;
  const CJXQ_StrokeStyleData& style_;
  const float radius_;
  const float cap_reach_;
  // The cosine of the widest angle whose arc may be drawn as one line.
  const float flat_cosine_;
};
