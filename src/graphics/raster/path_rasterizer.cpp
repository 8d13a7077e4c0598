/*
 * Turns paths into edges in one scan converter. A fill is laid out as polylines under the whole
 * matrix and fed in directly. A stroke splits the matrix in two: its polylines are made in pen
 * space, cut into dashes if the style has any, and outlined by a stroker that is given the rest of
 * the matrix. Each call clears the two vertex stores and resets the converter, so the answer of
 * the call before is gone.
 */
#include "graphics/raster/path_rasterizer.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/limits.h"
#include "graphics/raster/dasher.h"
#include "graphics/raster/stroke_style.h"
#include "graphics/raster/stroker.h"

namespace pdf {
namespace {

// A matrix that stretches one axis so much more than the other would make a needle of the pen.
constexpr float kExtremeStretch = 100;

// Line widths, in pixels unless they say otherwise.
constexpr float kNoWidth = 0.0001f;
constexpr float kInvisibleWidth = 0.01f;
constexpr float kDeliberateUserWidth = 0.1f;  // thinner ones mean "as thin as can be seen"

// Dashes, in user units; the period in pixels.
constexpr float kNoDashLength = 1e-6f;
constexpr float kDotLength = 0.1f;
constexpr float kShortestPeriod = 0.1f;

// Strokes are made where the pen is round and a unit is about a pixel, and distorted afterwards.
struct PenSpace {
  // Applied one after the other, the two matrices amount to the whole matrix.
  CJXQ_Matrix from_user;
  CJXQ_Matrix to_device;
  float scale = 1;  // of lengths, from user space
};

PenSpace PenSpaceOf(const CJXQ_Matrix& matrix, bool width_in_pixels) {
  const PenSpace device_space = {matrix, {}, 1};
  const float x_unit = matrix.GetXUnit(), y_unit = matrix.GetYUnit();
  // Here the path goes to pixels at once and the pen stays undistorted, with its width taken as
  // pixels. Stretches of 200 and 1 are enough for that, since 200 is more than 100 times 1.
  if (width_in_pixels || std::max(x_unit, y_unit) > kExtremeStretch * std::min(x_unit, y_unit))
    return device_space;
  const float scale = (x_unit + y_unit) / 2;
  const CJXQ_Matrix distortion = {
      matrix.a / scale, matrix.b / scale, matrix.c / scale, matrix.d / scale, 0, 0};
  const std::optional<CJXQ_Matrix> inverse = std::isnormal(scale) ? distortion.Inverse() : std::nullopt;
  // A matrix that flattens everything cannot be split. The scale of 0 makes PenWidth answer 1 and
  // the dash period 0, so the stroke comes out solid and one pixel wide.
  if (!inverse) return {matrix, {}, 0};
  // The distortion is applied last and would move the origin too, so the origin is first taken
  // back through it.
  const CJXQ_PointF origin = inverse->Transform({matrix.e, matrix.f});
  return {{scale, 0, 0, scale, origin.x, origin.y}, distortion, scale};
}

// Widths from 1 up are only capped. A user width of 0.5 at scale 0.1 gives 0.05, which stays under
// Keep and KeepVisible but becomes 1 under Widen. A user width of 0.05 at scale 2 becomes 1 under
// KeepVisible too, since it is below kDeliberateUserWidth.
float PenWidth(float user_width, float scale, ThinLines thin_lines) {
  const float width = user_width * scale;
  if (width >= 1) return std::min(width, base::limits::kMaxPathCoordinate);
  if (thin_lines == ThinLines::Keep && width >= kNoWidth) return width;
  const bool visible = width >= kInvisibleWidth && user_width >= kDeliberateUserWidth;
  return thin_lines == ThinLines::KeepVisible && visible ? width : 1;
}

std::optional<CJXQ_Dasher> MakeDasher(const CJXQ_StrokeStyleData& style, const PenSpace& space, float width,
                                      const CJXQ_IntRect& clip) {
  if (style.dashes.empty()) return std::nullopt;
  CJXQ_FloatRect visible =
      space.to_device.InverseOrIdentity().TransformRect(CJXQ_FloatRect::FromIntRect(clip));
  // A dash just outside the clip can still reach into it with its width or a miter, so the box
  // grows before the dasher leaves anything out. Width 4 and miter limit 10 give 4 * 5 + 1 = 21.
  const float reach = width * std::max(1.0f, style.miter_limit / 2) + 1;
  visible.Inflate(reach, reach);

  CJXQ_Dasher dasher(visible);
  for (size_t i = 0; i < style.dashes.size(); i += 2) {
    const double dash = style.dashes[i] > kNoDashLength ? style.dashes[i] : kDotLength;
    // A last dash without a gap is followed by one of its own length, so 1, 2, 3 becomes 1, 2, 3,
    // 3. Negative gaps count as 0.
    const double gap = i + 1 < style.dashes.size() ? std::max(0.0f, style.dashes[i + 1]) : dash;
    dasher.AddDash(dash * space.scale, gap * space.scale);
  }
  dasher.SetDashStart(double{style.dash_phase} * space.scale);
  // Such a pattern is drawn as a solid line. This also keeps the dasher's rule that the period is
  // positive and finite.
  if (!std::isfinite(dasher.period()) || dasher.period() < kShortestPeriod) return std::nullopt;
  return dasher;
}

}  // namespace

CJXQ_ScanConverter& PathRasterizer::RasterizeFill(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                                  const CJXQ_IntRect& clip) {
  polylines_.Clear();
  dashes_.Clear();
  polylines_.AddPath(path, matrix);
  // The box has to be set before the edges are fed in, because setting it throws away the cells
  // and vertices are measured from its corner.
  converter_.SetClipBox(clip);
  FeedScanConverter(converter_, polylines_);
  return converter_;
}

CJXQ_ScanConverter& PathRasterizer::RasterizeStroke(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                                    const CJXQ_StrokeStyleData& style,
                                                    const CJXQ_IntRect& clip, ThinLines thin_lines,
                                                    bool width_in_pixels) {
  const PenSpace space = matrix ? PenSpaceOf(*matrix, width_in_pixels) : PenSpace{};
  const float width = PenWidth(style.line_width, space.scale, thin_lines);
  polylines_.Clear();
  dashes_.Clear();
  polylines_.AddPath(path, &space.from_user);

  const CJXQ_VertexStore* lines = &polylines_;
  if (std::optional<CJXQ_Dasher> dasher = MakeDasher(style, space, width, clip)) {
    for (size_t i = 0; i < polylines_.polyline_count(); ++i) {
      const CJXQ_VertexStore::Polyline line = polylines_.polyline(i);
      dasher->Dash(line.points, line.closed, dashes_);
      if (dashes_.polyline_count() >= base::limits::kMaxPathDashes) break;
    }
    lines = &dashes_;
  }

  converter_.SetClipBox(clip);
  const bool lacks_dashes = lines == &dashes_ && dashes_.polyline_count() >= base::limits::kMaxPathDashes;
  CJXQ_Stroker stroker(converter_, space.to_device, style, width, style.line_width * space.scale);
  for (size_t i = 0; i < lines->polyline_count() && !converter_.IsFull(); ++i) {
    const CJXQ_VertexStore::Polyline line = lines->polyline(i);
    line.is_dot ? stroker.StrokeDot(line.points.front()) : stroker.Stroke(line.points, line.closed);
  }
  // This waits until the strokes are in, since a full converter would have stopped the loop above
  // before its first line.
  if (lacks_dashes) converter_.MarkFull();
  return converter_;
}

}  // namespace pdf
