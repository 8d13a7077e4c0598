/*
 * Draws the frames of controls on a Canvas, as rectangles or as circles, and does the rectangle
 * arithmetic for them. The style of a WidgetBorder picks the way: rings and bevels are filled
 * shapes, while dashes, underlines and circles are stroked lines. A stroke lies half on either
 * side of its path, which is why paths are often moved inwards by half the width. For a control
 * that is held down, callers pass the result of Pressed() and draw it in the same way.
 */
#include "pdf/form/appearance/borders.h"

#include <algorithm>
#include <numbers>

#include "pdf/form/appearance/marks.h"

namespace pdf {
namespace {

// Under the even-odd rule the inner rectangle cuts a hole in the outer one, so just the ring
// between them is painted. The winding rule would fill the middle as well.
void DrawFrame(Canvas& canvas, const CJXQ_FloatRect& rect, float width, const DeviceColor& color) {
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  path.AppendRect(rect.left + width, rect.bottom + width, rect.right - width, rect.top - width);
  canvas.Fill(path, color, FillRule::EvenOdd);
}

// Other styles keep the zero dash, which means a solid line.
LineStyle LineOf(const WidgetBorder& border) {
  LineStyle line{.width = border.width};
  if (border.style == CPWL_BorderStyle::Dashed) {
    line.dash = {static_cast<float>(border.dash.dash), static_cast<float>(border.dash.gap)};
    line.phase = static_cast<float>(border.dash.phase);
  }
  return line;
}

}  // namespace

WidgetBorder WidgetBorder::Pressed() const {
  WidgetBorder pressed = *this;
  // Swapping the two bevel colours makes a raised border look sunken. Inset gets black and white
  // instead, and the remaining styles stay as they are.
  if (style == CPWL_BorderStyle::Beveled) std::swap(pressed.left_top, pressed.right_bottom);
  if (style == CPWL_BorderStyle::Inset) {
    pressed.left_top = GrayColor(0);
    pressed.right_bottom = GrayColor(1);
  }
  return pressed;
}

void DrawBorder(Canvas& canvas, const CJXQ_FloatRect& rect, const WidgetBorder& border) {
  if (border.width <= 0) return;
  const float half = border.width / 2;
  const auto [l, r, b, t] = rect;
  switch (border.style) {
    case CPWL_BorderStyle::Dashed:
      // With a width of 2 the line runs 1 inside the edge and covers the band from 0 to 2.
      canvas.Stroke(PolygonPath({{l + half, b + half},
                                 {l + half, t - half},
                                 {r - half, t - half},
                                 {r - half, b + half},
                                 {l + half, b + half}}),
                    border.color, LineOf(border));
      return;
    case CPWL_BorderStyle::Beveled:
    case CPWL_BorderStyle::Inset: {
      const float full = border.width;
      // The bevel is the inner half of the width: with a width of 4, the frame below takes 0 to 2
      // and the bevel 2 to 4. Two L shapes share it and meet at the bottom left and top right
      // corners.
      canvas.Fill(PolygonPath({{l + half, b + half},
                               {l + half, t - half},
                               {r - half, t - half},
                               {r - full, t - full},
                               {l + full, t - full},
                               {l + full, b + full}}),
                  border.left_top);
      canvas.Fill(PolygonPath({{r - half, t - half},
                               {r - half, b + half},
                               {l + half, b + half},
                               {l + full, b + full},
                               {r - full, b + full},
                               {r - full, t - full}}),
                  border.right_bottom);
      DrawFrame(canvas, rect, half, border.color);
      return;
    }
    case CPWL_BorderStyle::Underline:
      canvas.Stroke(PolygonPath({{l, b + half}, {r, b + half}}), border.color, LineOf(border));
      return;
    case CPWL_BorderStyle::Solid:
      DrawFrame(canvas, rect, border.width, border.color);
      return;
  }
}

void DrawCircleBorder(Canvas& canvas, const CJXQ_FloatRect& rect, const WidgetBorder& border) {
  if (border.width <= 0) return;
  if (!border.HasBevel()) {
    canvas.Stroke(BuildCirclePath(FloatRectDeflatedCopy(rect, border.width / 2)), border.color,
                  LineOf(border));
    return;
  }
  // The two halves start at 45 and 225 degrees, so they lie opposite each other.
  constexpr float kTopLeft = std::numbers::pi_v<float> / 4;
  constexpr float kBottomRight = kTopLeft + std::numbers::pi_v<float>;
  const LineStyle line{.width = border.width / 2};
  // With a border of 4 both lines are 2 wide. The outer one covers 1 on either side of the circle,
  // the inner one 0.5 to 2.5 inside it, so they overlap and leave no gap.
  const CJXQ_FloatRect inner = FloatRectDeflatedCopy(rect, line.width * 0.75f);
  canvas.Stroke(BuildCirclePath(rect), border.color, line);
  canvas.Stroke(BuildHalfCirclePath(inner, kTopLeft), border.left_top, line);
  canvas.Stroke(BuildHalfCirclePath(inner, kBottomRight), border.right_bottom, line);
}

}  // namespace pdf

CJXQ_FloatRect FloatRectDeflatedCopy(const CJXQ_FloatRect& rect, float by) {
  if (rect.IsEmpty()) return rect;
  CJXQ_FloatRect copy = rect;
  // Taking more than half the width from both sides makes the edges cross; Normalize puts them
  // back in order.
  copy.Inflate(-by, -by);
  copy.Normalize();
  return copy;
}

CJXQ_FloatRect FloatRectScaledAboutCenter(const CJXQ_FloatRect& rect, float scale) {
  const CJXQ_PointF centre = rect.Center();
  const float half_width = rect.Width() / 2 * scale, half_height = rect.Height() / 2 * scale;
  return {centre.x - half_width, centre.x + half_width, centre.y - half_height, centre.y + half_height};
}

CJXQ_FloatRect FloatRectCenterSquare(const CJXQ_FloatRect& rect) {
  const CJXQ_PointF centre = rect.Center();
  // A rectangle of 30 by 10 at the origin gives a square from 10 to 20 across and 0 to 10 up.
  const float half = std::min(rect.Width(), rect.Height()) / 2;
  return {centre.x - half, centre.x + half, centre.y - half, centre.y + half};
}
