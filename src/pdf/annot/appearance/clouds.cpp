/*
 * Writes outlines made of circular scallops, as path operators without a painting one. Rectangles
 * and polygons become lists of corners that CloudPen walks edge by edge; an ellipse has no edges,
 * so its circles are placed by angle instead. The pen draws on from the current point, so its
 * callers first move to the rear of the first scallop, and they give the corners clockwise, which
 * puts the scallops outside. In a cloudy annotation the left margin also sets the radius, less
 * half the border, so that the stroke stays within the margins.
 */
#include "pdf/annot/appearance/clouds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "base/limits.h"
#include "pdf/annot/appearance/appearance.h"
#include "pdf/annot/appearance/arcs.h"
#include "pdf/annot/appearance/line_frame.h"

using pdf::ContentText;
using pdf::LineFrame;

namespace {

constexpr float kOverlapAngle = 30;  // between the line of the centres and where two circles cross
// The cosine of kOverlapAngle; the two must change together. Centres stand twice this times the
// radius apart: 3.464 for a radius of 2.
constexpr float kCosOverlap = 0.8660254f;
constexpr float kLeastCloudRadius = 1;

CJXQ_FloatRect BoxAround(CJXQ_PointF centre, float radius) {
  return {centre.x - radius, centre.x + radius, centre.y - radius, centre.y + radius};
}

// Each curve starts where the one before it ended, so the caller must have set the current point.
void WriteCurves(ContentText& content, std::span<const CJXQ_PointF> points, CJXQ_PointF offset = {}) {
  for (size_t i = 0; i + 2 < points.size(); i += 3)
    content.Curve(points[i] + offset, points[i + 1] + offset, points[i + 2] + offset);
}

// Draws closed outlines edge by edge, with the scallops on the left.
class CloudPen {
 public:
  CloudPen(ContentText& content, float radius) : content_(content), radius_(radius) {}

  void Outline(std::span<const CJXQ_PointF> corners) {
    for (size_t i = 0; i < corners.size(); ++i) Edge(corners[i], corners[(i + 1) % corners.size()]);
    content_.Operator("h");
  }

 private:
  // An edge without a frame adds nothing. The others get a circle at every step from `from` on,
  // the last one less than a step before `to`: 20 units with a radius of 2 make 5.77 steps, so 6
  // scallops, the last at 17.32.
  void Edge(CJXQ_PointF from, CJXQ_PointF to) {
    const std::optional<LineFrame> edge = LineFrame::Between(from, to);
    if (!edge) return;
    const double step = 2.0 * radius_ * kCosOverlap;
    // Kept as a double until it is known to be within the limit, as a huge edge could overflow an
    // int.
    const double count = std::ceil(edge->length() / step);
    // The limit is shared by the whole outline. A plain edge uses none of it, so a shorter edge
    // after it can still have scallops.
    if (count > scallops_left_) {
      content_.Line(to);
      return;
    }
    scallops_left_ -= static_cast<int>(count);

    // Arcs take clockwise angles, hence the subtraction. For an edge that runs to the right this
    // is 180, the left end of the circle, and the arc passes over the top.
    const float backwards = 360 - VectorAngleDegrees(from - to);  // clockwise
    const CJXQ_FloatRect box = BoxAround({}, radius_);
    const auto first = ArcToBezierPoints(box, backwards, 180).points;
    const auto other = ArcToBezierPoints(box, backwards + kOverlapAngle, 180 - kOverlapAngle).points;
    // A scallop runs on to the line of the centres and then 30 degrees back, to where the next
    // circle crosses it. With a radius of 2 that is 1.732 along and 1 out, just where `other`
    // begins, so no move is needed between them.
    const auto back = ArcToBezierPoints(box, backwards + 180, -kOverlapAngle).points;
    for (int i = 0; i < static_cast<int>(count); ++i) {
      const CJXQ_PointF centre = edge->At(static_cast<float>(i * step));
      WriteCurves(content_, i == 0 ? first : other, centre);
      WriteCurves(content_, back, centre);
    }
  }

  ContentText& content_;
  const float radius_;
  int scallops_left_ = base::limits::kMaxBorderWaves;
};

struct Margins {
  float left = 0, top = 0, right = 0, bottom = 0;
};

Margins MarginsOf(const CJXQPDF_Dictionary& annotation) {
  const CJXQPDF_Array* const margins = annotation.GetArrayFor("RD");
  if (!margins) return {};
  return {margins->GetNumberAt(0), margins->GetNumberAt(1), margins->GetNumberAt(2), margins->GetNumberAt(3)};
}

// The rectangle is put in order first, since the margins count from its true left, right, bottom
// and top.
CJXQ_FloatRect InnerBox(const CJXQPDF_Dictionary& annotation, const Margins& margins) {
  const CJXQ_FloatRect rect = annotation.GetRectFor("Rect").Normalized();
  return {rect.left + margins.left, rect.right - margins.right, rect.bottom + margins.bottom,
          rect.top - margins.top};
}

bool IsCloudy(const CJXQPDF_Dictionary& annotation) {
  const CJXQPDF_Dictionary* const effect = annotation.GetDictFor("BE");
  return effect && effect->GetConstStringFor("S") == "C";
}

}  // namespace

void AnnotWriteRectangleCloud(ContentText& content, const CJXQPDF_Dictionary& annotation, float border_width,
                              float radius) {
  // The margins of a callout say where its text box is, and are given from the bottom.
  const bool is_callout = annotation.GetConstStringFor("IT") == "FreeTextCallout";
  Margins margins = MarginsOf(annotation);
  if (is_callout) std::swap(margins.top, margins.bottom);
  if (!is_callout && IsCloudy(annotation)) radius = margins.left;
  radius -= border_width / 2;
  // Written as a negation so that a NaN is replaced too.
  if (!(radius >= 0.1f)) radius = kLeastCloudRadius;

  const auto [left, right, bottom, top] = InnerBox(annotation, margins);
  // The first edge runs to the right along the top, so its first scallop begins one radius left of
  // the corner.
  content.Move({left - radius, top});
  CloudPen(content, radius)
      .Outline(std::array<CJXQ_PointF, 4>{{{left, top}, {right, top}, {right, bottom}, {left, bottom}}});
}

void AnnotWriteEllipseCloud(ContentText& content, const CJXQPDF_Dictionary& annotation, float border_width) {
  const Margins margins = IsCloudy(annotation) ? MarginsOf(annotation) : Margins();
  float radius = (IsCloudy(annotation) ? margins.left : pdf::kSmallCloudRadius) - border_width / 2;
  if (!(radius >= kLeastCloudRadius)) radius = pdf::kSmallCloudRadius;

  const CJXQ_FloatRect box = InnerBox(annotation, margins);
  const CJXQ_PointF centre = box.Center();
  const float half_width = box.Width() / 2, half_height = box.Height() / 2;
  const float step = 2 * radius * kCosOverlap;
  // No two centres on the ellipse are further apart than its longer axis, so a second circle would
  // find no room.
  if (step > box.Width() && step > box.Height()) {
    AnnotWriteEllipse(content, box);
    return;
  }

  constexpr int kStepsPerDegree = 10;
  const auto centre_at = [&](float degrees) {
    const float angle = base::DegreesToRadians(degrees);
    return CJXQ_PointF{centre.x + half_width * std::cos(angle), centre.y + half_height * std::sin(angle)};
  };
  // Clockwise from the right end; each circle is the first whose centre is far enough from the last.
  std::vector<float> places;
  // Counts whole tenths of a degree, so that rounding errors do not add up. On a circle of radius
  // 10 with scallops of radius 2, centres must be more than 3.464 apart and stand at 360, 340 and
  // so on down to 20.
  for (int i = 360 * kStepsPerDegree; i > 0; --i) {
    const float degrees = static_cast<float>(i) / kStepsPerDegree;
    const CJXQ_PointF way = places.empty() ? CJXQ_PointF() : centre_at(degrees) - centre_at(places.back());
    if (places.empty() || std::hypot(way.x, way.y) > step) places.push_back(degrees);
  }

  // The last circle may stand closer to the first than others do to theirs. Both end where they cross.
  const CJXQ_PointF back = centre_at(places.back()) - centre_at(places.front());
  const float to_last = -VectorAngleDegrees(back), half = std::hypot(back.x, back.y) / 2;
  // The angle between the line of both centres and the crossing, from a right triangle with the
  // radius as its long side. The lower bound of 0 keeps the root real if the circles do not reach
  // each other.
  const float crossing = VectorAngleDegrees({half, std::sqrt(std::max(radius * radius - half * half, 0.0f))});
  content.Move(EllipsePointAtAngle(BoxAround(centre_at(places.front()), radius), to_last + crossing));
  for (const float degrees : places) {
    const CJXQ_FloatRect circle = BoxAround(centre_at(degrees), radius);
    const bool is_last = degrees == places.back();
    // 630 less the place is the clockwise angle of the tangent back towards the circle before: the
    // one at 340 starts at 290.
    const float start = degrees == places.front() ? to_last + crossing : 630 - degrees;
    const float end = is_last ? to_last + 180 - crossing : 630 - degrees + 180 - kOverlapAngle;
    // Brings the sweep into one clockwise turn. In the example above the last circle goes from 610
    // to about 50, which becomes a sweep of about 160.
    WriteCurves(content, ArcToBezierPoints(circle, start, std::fmod(end - start + 1080, 360.0f)).points);
    if (!is_last) WriteCurves(content, ArcToBezierPoints(circle, 450 - degrees, -kOverlapAngle).points);
  }
  content.Operator("h");
}

void AnnotWriteEllipse(ContentText& content, const CJXQ_FloatRect& box) {
  const pdf::ArcCurves ellipse = ArcToBezierPoints(box, 0, 360);
  content.Move(ellipse.start);
  WriteCurves(content, ellipse.points);
  content.Operator("h");
}

void AnnotWritePolygonCloud(ContentText& content, const CJXQPDF_Dictionary& annotation, float border_width) {
  std::vector<CJXQ_PointF> corners = pdf::PointsOf(annotation.GetArrayFor("Vertices"));
  if (corners.size() < 3) return;
  double area = 0;
  for (size_t i = 1; i + 1 < corners.size(); ++i) area += SignedArea(corners[0], corners[i], corners[i + 1]);
  // The sum over a fan of triangles is positive for a counter-clockwise polygon. The first corner
  // keeps its place, so the cloud starts there whichever way round the corners came.
  if (area > 0) std::reverse(corners.begin() + 1, corners.end());

  const float radius = AnnotPolygonCloudRadius(annotation, border_width);
  const std::optional<LineFrame> first_edge = LineFrame::Between(corners[0], corners[1]);
  content.Move(first_edge ? first_edge->At(-radius) : corners[0]);
  CloudPen(content, radius).Outline(corners);
}

float AnnotPolygonCloudRadius(const CJXQPDF_Dictionary& annotation, float border_width) {
  const float reach = IsCloudy(annotation) ? std::abs(MarginsOf(annotation).left) : pdf::kSmallCloudRadius;
  return std::max(std::abs(reach - border_width / 2), kLeastCloudRadius);
}
