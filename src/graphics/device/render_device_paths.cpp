// How a device draws a path: the cases that want more than plain filling and stroking.

#include <algorithm>

#include "graphics/device/bitmap_device_driver.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"

namespace {

// A hairline for a sliver has this fraction of the fill's alpha.
constexpr int kThinLineFading = 4;

// The pixels for one side of a rectangle: at least one, and no more than its length needs, so that
// the rules of a table are equally thick wherever they fall.
std::pair<int, int> SnapRange(float low, float high, int outer_low, int outer_high) {
  // Clamped before any arithmetic, so that the sums and differences below stay within 1 << 25 and
  // can't overflow.
  constexpr int kFar = 1 << 24;  // floats hold no fractions out here
  int begin = std::clamp(outer_low, -kFar, kFar), end = std::clamp(outer_high, -kFar, kFar);
  // A side without length still gets a pixel: 2 to 2 becomes 2 to 3.
  if (end == begin) ++end;
  // The outer range can be one pixel longer than the length needs; the end that is covered less
  // then goes. From 1.5 to 4.4 it is 1 to 5, but three pixels suffice, and as 5.9 is below 6 the
  // last one is dropped, leaving 1 to 4.
  if (end - begin > std::max(base::CeilToInt(high - low), 1)) {
    low + high > static_cast<float>(begin + end) ? ++begin : --end;
  }
  return {begin, end};
}

// A float rectangle has its smaller y in `bottom`, an integer one in `top`, hence the crossed
// names.
CJXQ_IntRect SnapToPixels(const CJXQ_FloatRect& rect) {
  const CJXQ_IntRect outer = rect.GetOuterRect();
  const auto [left, right] = SnapRange(rect.left, rect.right, outer.left, outer.right);
  const auto [top, bottom] = SnapRange(rect.bottom, rect.top, outer.top, outer.bottom);
  return {left, top, right, bottom};
}

void StrokeWhereFillIsEmpty(CJXQ_BitmapDeviceDriver& driver, const CJXQ_PathData& path,
                            const CJXQ_Matrix* matrix, pdf::PaintColor color, bool aliased, BlendType blend) {
  const std::optional<pdf::ZeroAreaPath> hairlines = path.GetZeroAreaPath(matrix, driver.GetZeroAreaAdjust());
  if (!hairlines) return;
  // Integer division: 255 becomes 63, and an alpha below 4 becomes 0.
  if (hairlines->thin) color.alpha /= kThinLineFading;
  CJXQ_StrokeStyleData thinnest;
  thinnest.line_width = 0;
  // Lines already in device space must not pass through the matrix a second time.
  driver.StrokePath(hairlines->lines, hairlines->in_device_space ? nullptr : matrix, thinnest, color,
                    {.device_space_stroke = true, .aliased = aliased}, blend);
}

}  // namespace

// A generous bound, not a tight one: a pen of width 4 with a miter limit of 10, under a matrix
// whose units are 1, inflates the box by 8 * 5 + 1 = 41 pixels.
CJXQ_IntRect pdf::StrokeReach(const CJXQ_PathData& path, const CJXQ_Matrix& matrix,
                              const CJXQ_StrokeStyleData& style) {
  const float spike = style.line_join == pdf::LineJoin::Miter ? std::max(1.0f, style.miter_limit / 2) : 1;
  const float width = std::max(1.0f, style.line_width * (matrix.GetXUnit() + matrix.GetYUnit()));
  CJXQ_FloatRect box = matrix.TransformRect(path.GetBoundingBox());
  box.Inflate(width * spike + 1, width * spike + 1);
  return box.GetOuterRect();
}

CJXQ_PathData pdf::PathOfLine(CJXQ_PointF from, CJXQ_PointF to) {
  CJXQ_PathData line;
  line.MoveTo(from.x, from.y);
  line.LineTo(to.x, to.y);
  return line;
}

bool CJXQ_RenderDevice::DrawPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                 const CJXQ_StrokeStyleData* style, pdf::PaintColor fill_color,
                                 pdf::PaintColor stroke_color, pdf::FillMode mode, BlendType blend) {
  const bool fills = mode.rule != pdf::FillRule::None && fill_color.alpha != 0;
  const bool strokes = style && stroke_color.alpha != 0;
  // Having nothing to paint counts as success. Past this line, no stroke means that there is a
  // fill.
  if (GetClipBox().IsEmpty() || (!fills && !strokes) || !MayDraw()) return true;
  const CJXQ_Matrix to_device = matrix ? *matrix : CJXQ_Matrix{};

  if (!strokes) {
    // Two points enclose no area, so the line between them is shown in the fill colour, unless the
    // second point merely moves.
    if (path.size() == 2) {
      return path.GetPoint(1).kind == pdf::PointKind::Move ||
             DrawHairline(to_device.Transform(path.GetPoint(0).position()),
                          to_device.Transform(path.GetPoint(1).position()), fill_color, mode, blend);
    }
    const auto rect = mode.no_rect_shortcut ? std::nullopt : path.IsRectTransformed(matrix);
    if (rect) return FillRect(SnapToPixels(*rect), fill_color, blend);
    // Adds to the fill and doesn't replace it: parts that have area are still filled below.
    if (!mode.group && !mode.text)
      StrokeWhereFillIsEmpty(*driver_, path, matrix, fill_color, mode.aliased, blend);
  }
  // Drawn one after the other, the fill would show through the transparent stroke.
  if (fills && strokes && mode.group && stroke_color.alpha != 255 && bits_per_pixel() > 1) {
    return driver_->FillAndStroke(path, to_device, *style, fill_color, stroke_color, mode, blend);
  }
  return (!fills || driver_->FillPath(path, matrix, fill_color, mode, blend)) &&
         (!strokes || driver_->StrokePath(path, matrix, *style, stroke_color, mode, blend));
}

bool CJXQ_RenderDevice::DrawHairline(CJXQ_PointF from, CJXQ_PointF to, pdf::PaintColor color,
                                     pdf::FillMode mode, BlendType blend) {
  return driver_->DrawHairline(from, to, color, mode, blend);
}
