#include "pdf/form/appearance/marks.h"

#include <array>
#include <cmath>
#include <numbers>

#include "pdf/form/appearance/borders.h"

namespace {

constexpr float kCircle = 0.5522848f;  // how far the handles of a quarter circle reach

}  // namespace

CJXQ_PathData BuildCheckPath(const CJXQ_FloatRect& rect) {
  struct Segment {
    CJXQ_PointF start, first_handle, second_handle;  // in shares of the rectangle
  };
  constexpr Segment kSegments[] = {
      {{0.28f, 0.52f}, {0.27f, 0.48f}, {0.29f, 0.40f}}, {{0.30f, 0.33f}, {0.31f, 0.29f}, {0.31f, 0.28f}},
      {{0.39f, 0.28f}, {0.49f, 0.29f}, {0.77f, 0.67f}}, {{0.76f, 0.68f}, {0.78f, 0.69f}, {0.76f, 0.75f}},
      {{0.76f, 0.75f}, {0.73f, 0.80f}, {0.68f, 0.75f}}, {{0.68f, 0.74f}, {0.68f, 0.74f}, {0.44f, 0.47f}},
      {{0.43f, 0.47f}, {0.40f, 0.47f}, {0.41f, 0.58f}}, {{0.40f, 0.60f}, {0.28f, 0.66f}, {0.30f, 0.56f}}};
  const auto place = [&rect](CJXQ_PointF share) {
    return CJXQ_PointF{rect.left + share.x * rect.Width(), rect.bottom + share.y * rect.Height()};
  };
  CJXQ_PathData path;
  const CJXQ_PointF begin = place(kSegments[0].start);
  path.MoveTo(begin.x, begin.y);
  for (size_t i = 0; i < std::size(kSegments); ++i) {
    const CJXQ_PointF start = place(kSegments[i].start);
    const CJXQ_PointF end = place(kSegments[(i + 1) % std::size(kSegments)].start);
    const CJXQ_PointF first = start + (place(kSegments[i].first_handle) - start) * kCircle;
    const CJXQ_PointF second = end + (place(kSegments[i].second_handle) - end) * kCircle;
    path.CurveTo(first.x, first.y, second.x, second.y, end.x, end.y);
  }
  return path;
}

CJXQ_PathData BuildCirclePath(const CJXQ_FloatRect& rect) {
  const auto [l, r, b, t] = rect;
  const auto [x, y] = rect.Center();
  const float dx = (r - x) * kCircle, dy = (t - y) * kCircle;
  CJXQ_PathData path;
  path.MoveTo(l, y);
  path.CurveTo(l, y + dy, x - dx, t, x, t);
  path.CurveTo(x + dx, t, r, y + dy, r, y);
  path.CurveTo(r, y - dy, x + dx, b, x, b);
  path.CurveTo(x - dx, b, l, y - dy, l, y);
  return path;
}

CJXQ_PathData BuildCrossPath(const CJXQ_FloatRect& rect) {
  CJXQ_PathData path;
  path.MoveTo(rect.left, rect.top);
  path.LineTo(rect.right, rect.bottom);
  path.MoveTo(rect.left, rect.bottom);
  path.LineTo(rect.right, rect.top);
  return path;
}

CJXQ_PathData BuildDiamondPath(const CJXQ_FloatRect& rect) {
  const auto [x, y] = rect.Center();
  CJXQ_PathData path;
  path.MoveTo(rect.left, y);
  path.LineTo(x, rect.top);
  path.LineTo(rect.right, y);
  path.LineTo(x, rect.bottom);
  path.LineTo(rect.left, y);
  return path;
}

CJXQ_PathData BuildSquarePath(const CJXQ_FloatRect& rect) {
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  return path;
}

CJXQ_PathData BuildStarPath(const CJXQ_FloatRect& rect) {
  constexpr float kFifthTurn = std::numbers::pi_v<float> * 2 / 5;
  const float radius = rect.Height() / (1 + std::cos(kFifthTurn / 2));
  CJXQ_PathData path;
  for (int i = 0; i <= 5; ++i) {  // each line passes over one point
    const float angle = kFifthTurn / 4 + kFifthTurn * static_cast<float>(2 * i % 5);
    const CJXQ_PointF point = rect.Center() + CJXQ_PointF{radius * std::cos(angle), radius * std::sin(angle)};
    i == 0 ? path.MoveTo(point.x, point.y) : path.LineTo(point.x, point.y);
  }
  return path;
}

CJXQ_PathData BuildHalfCirclePath(const CJXQ_FloatRect& rect, float radians) {
  const float w = rect.Width() / 2, h = rect.Height() / 2;
  CJXQ_PathData path;
  path.MoveTo(-w, 0);
  path.CurveTo(-w, h * kCircle, -w * kCircle, h, 0, h);
  path.CurveTo(w * kCircle, h, w, h * kCircle, w, 0);
  CJXQ_Matrix turn;
  turn.Rotate(radians);
  turn.Translate(rect.Center().x, rect.Center().y);
  path.Transform(turn);
  return path;
}

void pdf::DrawMark(Canvas& canvas, const CJXQ_FloatRect& rect, CPWL_GlyphStyle style, pdf::DeviceColor color,
                   bool is_radio_button) {
  constexpr float kSmallerMark = 2.0f / 3, kDot = 0.5f;
  if (color.type == DAColorType::None) color = GrayColor(0);
  const CJXQ_FloatRect square = FloatRectCenterSquare(rect);
  const CJXQ_FloatRect smaller = FloatRectScaledAboutCenter(square, kSmallerMark);
  switch (style) {
    case CPWL_GlyphStyle::Circle:
      canvas.Fill(BuildCirclePath(is_radio_button ? FloatRectScaledAboutCenter(square, kDot) : smaller),
                  color);
      return;
    case CPWL_GlyphStyle::Cross:
      canvas.Stroke(BuildCrossPath(square), color, {});
      return;
    case CPWL_GlyphStyle::Diamond:
      canvas.Fill(BuildDiamondPath(smaller), color);
      return;
    case CPWL_GlyphStyle::Square:
      canvas.Fill(BuildSquarePath(smaller), color);
      return;
    case CPWL_GlyphStyle::Star:
      canvas.Fill(BuildStarPath(smaller), color);
      return;
    case CPWL_GlyphStyle::Check:
      canvas.Fill(BuildCheckPath(square), color);
      return;
  }
}
