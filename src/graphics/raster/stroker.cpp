/*
 * Walks a polyline there and back, emitting the stroke's edge on one side each time, with a join
 * at each corner and a cap at each open end. Stroke runs AddSide once for each direction, and
 * every point, also those of dots and arcs, leaves through Emit, which applies the matrix and
 * feeds the converter at once. The order of calls is therefore the order of the outline. Joins and
 * caps rest on directions of length 1, which exist only where neighbouring points differ.
 */
#include "graphics/raster/stroker.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "graphics/raster/scan_converter.h"

namespace {

constexpr float kArcTolerance = 0.08f;        // pixels
constexpr float kFlatCosineAtMost = 0.9999f;  // some 440 lines to a circle

float Dot(CJXQ_PointF a, CJXQ_PointF b) { return a.x * b.x + a.y * b.y; }
float Cross(CJXQ_PointF a, CJXQ_PointF b) { return a.x * b.y - a.y * b.x; }

// A line across an arc strays from it by radius * (1 - cosine of half its angle), here just under
// the tolerance. Radius 1 gives 0.926 for the half angle and 0.715 for the whole, about 44
// degrees, so a half circle takes 5 lines. The upper bound also keeps the angle above 0, by which
// AddArc divides.
float FlatCosine(float radius) {
  const float of_half_angle = radius / (radius + kArcTolerance);
  return std::clamp(2 * of_half_angle * of_half_angle - 1, 0.0f, kFlatCosineAtMost);
}

}  // namespace

CJXQ_Stroker::CJXQ_Stroker(CJXQ_ScanConverter& converter, const CJXQ_Matrix& to_device,
                           const CJXQ_StrokeStyleData& style, float width, float own_width)
    : converter_(converter),
      to_device_(to_device),
      style_(style),
      radius_(width / 2),
      cap_reach_(std::min(width, own_width) / 2),
      flat_cosine_(FlatCosine(radius_)) {}

void CJXQ_Stroker::Stroke(std::span<const CJXQ_PointF> points, bool closed) {
  if (points.size() < 2) return;
  closed = closed && points.size() > 2;
  // The sides of a closed path become two rings that run opposite ways, so the winding rule leaves
  // the middle empty. An open path is one ring: its first side stays unclosed until the second has
  // been added.
  for (const bool backwards : {false, true}) {
    AddSide(points, closed, backwards);
    if (closed || backwards) converter_.ClosePolygon();
  }
}

void CJXQ_Stroker::StrokeDot(CJXQ_PointF point) {
  if (style_.line_cap != pdf::LineCap::Round) return;
  for (const CJXQ_PointF start : {Offset({1, 0}), Offset({-1, 0})}) {
    Emit(point + start);
    AddArc(point, start, std::numbers::pi_v<float>);
  }
  converter_.ClosePolygon();
}

CJXQ_Stroker::Segment CJXQ_Stroker::SegmentBetween(CJXQ_PointF from, CJXQ_PointF to) {
  const double dx = to.x - from.x, dy = to.y - from.y;  // the squares of tiny floats would vanish
  const double length = std::sqrt(dx * dx + dy * dy);
  return {{static_cast<float>(dx / length), static_cast<float>(dy / length)}, static_cast<float>(length)};
}

// One side of the stroke; of an open one with the cap at its end, which leads over to the other side.
void CJXQ_Stroker::AddSide(std::span<const CJXQ_PointF> points, bool closed, bool backwards) {
  const size_t last = points.size() - 1;
  const auto at = [&](size_t index) { return points[backwards ? last - index : index]; };
  Segment in = closed ? SegmentBetween(at(last), at(0)) : SegmentBetween(at(0), at(1));
  for (size_t i = closed ? 0 : 1; i < (closed ? last + 1 : last) && !converter_.IsFull(); ++i) {
    const Segment out = SegmentBetween(at(i), at(i == last ? 0 : i + 1));
    AddJoin(at(i), in, out);
    in = out;
  }
  if (!closed) AddCap(at(last), in.direction);
}

void CJXQ_Stroker::AddJoin(CJXQ_PointF joint, Segment in, Segment out) {
  const CJXQ_PointF first = Offset(in.direction), second = Offset(out.direction);
  const float cosine = Dot(in.direction, out.direction), sine = Cross(in.direction, out.direction);
  const bool inner = sine < 0;
  bool mitered;
  if (inner) {
    // The two edges cross only if both are long enough; that is radius * tan(angle / 2) from their ends.
    mitered = radius_ * -sine < std::min(in.length, out.length) * (1 + cosine);
  } else if (style_.line_join == pdf::LineJoin::Miter) {
    // The tip is 1 / cos(turn / 2) line widths long, and the square of that cosine is (1 + cosine)
    // / 2. A limit of 2 thus allows turns of up to 120 degrees, where the cosine is -0.5.
    mitered = (1 + cosine) * style_.miter_limit * style_.miter_limit >= 2;
  } else {
    mitered = cosine > flat_cosine_;  // so slight a turn that all joins look alike
  }
  if (mitered) return Emit(joint + (first + second) * (1 / (1 + cosine)));

  Emit(joint + first);
  if (inner) {
    Emit(joint);
  } else if (style_.line_join == pdf::LineJoin::Round) {
    // For an exact reversal the sine may be -0, which without abs would turn the arc by -pi, round
    // the wrong side.
    AddArc(joint, first, std::atan2(std::abs(sine), cosine));
  }
  Emit(joint + second);
}

void CJXQ_Stroker::AddCap(CJXQ_PointF end, CJXQ_PointF direction) {
  const CJXQ_PointF side = Offset(direction);
  const bool is_round = style_.line_cap == pdf::LineCap::Round && cap_reach_ >= radius_;
  // A round cap that may not reach a full radius is drawn as a square one of the shorter reach.
  if (style_.line_cap != pdf::LineCap::Butt && !is_round) end = end + direction * cap_reach_;
  Emit(end + side);
  if (is_round) AddArc(end, side, std::numbers::pi_v<float>);
  Emit(end - side);
}

// The points between the ends of an arc that starts at center + start.
void CJXQ_Stroker::AddArc(CJXQ_PointF center, CJXQ_PointF start, float angle) {
  const int lines = base::CeilToInt(angle / std::acos(flat_cosine_));
  if (lines < 2) return;
  const float step = angle / static_cast<float>(lines);
  const float cosine = std::cos(step), sine = std::sin(step);
  for (int i = 1; i < lines; ++i) {
    start = {start.x * cosine - start.y * sine, start.x * sine + start.y * cosine};
    Emit(center + start);
  }
}

void CJXQ_Stroker::Emit(CJXQ_PointF point) { converter_.AddVertex(to_device_.Transform(point)); }
