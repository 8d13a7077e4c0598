#pragma once

// Controls on the screen, and the shapes that they are drawn with.

#include <memory>

#include "graphics/device/fwd.h"
#include "pdf/form/appearance/canvas.h"

namespace pdf {

class ScreenCanvas final : public Canvas {
 public:
  // Colours are shown as the device's options say.
  ScreenCanvas(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) : device_(device), matrix_(matrix) {}

  CJXQ_RenderDevice& device() const { return device_; }
  const CJXQ_Matrix& matrix() const { return matrix_; }
  bool IsMirrored() const;  // light and dark have changed places
  uint32_t ToArgb(const DeviceColor& color) const;

  bool IsScreen() const override { return true; }
  void Fill(const CJXQ_PathData& path, const DeviceColor& color, FillRule rule = FillRule::Winding) override;
  void Stroke(const CJXQ_PathData& path, const DeviceColor& color, const LineStyle& line) override;
  void Text(std::span<const TextRun> runs, IJXQ_Edit_FontMap& fonts, const DeviceColor& color) override;

 private:
  void PushClip(const CJXQ_FloatRect& rect) override;
  void PopClip() override;

  CJXQ_RenderDevice& device_;
  const CJXQ_Matrix matrix_;
};

// The same screen for a child with a space of its own; null where none is needed.
std::unique_ptr<ScreenCanvas> PlaceOnScreen(const Canvas& canvas, const CJXQ_Matrix& child_to_parent);

inline constexpr DeviceColor kHoverColor = ColorFromRgb(0x3B7CEB);
inline constexpr DeviceColor kPressedColor = RgbColor(0.8f, 0.8f, 0.8f);

// A radius of 0 stands for 3. A scale applies about the rectangle's centre, and to the radius.
struct Corners {
  float radius = 0;
  float scale = 1;
};
CJXQ_PathData BuildRoundedRectPath(const CJXQ_FloatRect& rect, float radius);
void FillRoundedRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, Corners corners);
void StrokeRoundedRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, Corners corners,
                       float line_width = 1);

void StrokeRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, float line_width);
void StrokeLine(Canvas& canvas, CJXQ_PointF from, CJXQ_PointF to, const DeviceColor& color, float line_width);
void FillPolygon(Canvas& canvas, std::span<const CJXQ_PointF> corners, const DeviceColor& color);
void DrawChevron(Canvas& canvas, CJXQ_PointF centre, const DeviceColor& color, bool points_left, float scale);
void StrokeCirclePolygon(Canvas& canvas, CJXQ_PointF centre, const DeviceColor& color, float radius,
                         float scale);
// Draws lines from one grey, 0 to 255, to another: horizontal ones from the bottom up, or upright ones from
// the left.
void PaintGradientLines(Canvas& canvas, const CJXQ_FloatRect& rect, int first, int last,
                        bool upright = false);
// The shadow lies around the rectangle only; what it covers stays as it is. The radius counts in pixels.
void PaintShadow(ScreenCanvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color,
                 float blur_radius);

}  // namespace pdf
