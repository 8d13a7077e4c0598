/*
 * Draws controls on a device. ScreenCanvas takes paths, text runs and clips in a control's own
 * space, maps them by one matrix and passes their colours through the device's render options. The
 * free functions build shapes as paths and hand them to whichever Canvas they are given.
 * PaintShadow needs a ScreenCanvas, since it reads pixels of the device, blurs a bitmap of its own
 * and draws both back.
 */
#include "pdf/form/controls/painter.h"

#include <cmath>
#include <numbers>

#include "graphics/device/render_device.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/borders.h"
#include "pdf/render/page/render_options.h"
#include "pdf/render/page/text_renderer.h"

namespace pdf {

bool ScreenCanvas::IsMirrored() const {
  const CJXQPDF_RenderOptions* const options = device_.render_options();
  return options && options->ColorScheme == CJXQPDF_ColorScheme::MirroredLightness;
}

uint32_t ScreenCanvas::ToArgb(const DeviceColor& color) const {
  // An ARGB of 0 stays 0 under each colour scheme; Text relies on that to skip runs that can't be
  // seen.
  const uint32_t argb = ColorToArgb(color, alpha);
  const CJXQPDF_RenderOptions* const options = device_.render_options();
  return options && argb != 0 ? options->TranslateColor(argb) : argb;
}

void ScreenCanvas::Fill(const CJXQ_PathData& path, const DeviceColor& color, FillRule rule) {
  if (path.empty() || color.type == DAColorType::None) return;
  device_.DrawPath(path, &matrix_, nullptr, ToArgb(color), 0, {.rule = rule});
}

void ScreenCanvas::Stroke(const CJXQ_PathData& path, const DeviceColor& color, const LineStyle& line) {
  if (path.empty() || color.type == DAColorType::None) return;
  CJXQ_StrokeStyleData style;
  style.line_width = line.width;
  // A dash of two zeros stands for a solid line and leaves the style's dashes as they are by
  // default.
  if (line.dash != std::array<float, 2>{}) {
    style.dashes.assign(line.dash.begin(), line.dash.end());
    style.dash_phase = line.phase;
  }
  if (line.is_round) {
    style.line_cap = LineCap::Round;
    style.line_join = LineJoin::Round;
  }
  device_.DrawPath(path, &matrix_, &style, 0, ToArgb(color), {});
}

void ScreenCanvas::Text(std::span<const TextRun> runs, IJXQ_Edit_FontMap& fonts, const DeviceColor& color) {
  for (const TextRun& run : runs) {
    // A run's own colour goes before the one that is given for all.
    const Argb fill = ToArgb(run.color ? ColorFromRgb(*run.color) : color);
    const FontPtr font = fonts.GetFontByIndex(run.font_index);
    if (!font || fill == 0) continue;
    std::vector<TextItem> items;
    float position = 0;
    for (const uint32_t code : run.codes) {
      items.push_back({code, position});
      // Positions are measured from the run's origin, before the stretch. A glyph half an em wide,
      // at size 10 with a char_space of 1, puts the next one 6 further on.
      position += font->GetCharAdvance(code) * run.font_size / kGlyphUnitsPerEm + run.char_space;
    }
    // The scale is a percentage. As part of the matrix it stretches glyphs and gaps alike: at 50,
    // a glyph at position 6 lies 3 from the origin.
    const float stretch = static_cast<float>(run.horz_scale) / 100;
    const CJXQ_Matrix to_device = CJXQ_Matrix{stretch, 0, 0, 1, run.origin.x, run.origin.y} * matrix_;
    // Glyphs of Type 3 fonts are small pieces of PDF content rather than outlines, so they take
    // another way to the device.
    if (font->AsType3Font()) {
      DrawType3GlyphRun(device_, font, run.font_size, items, to_device, fill);
    } else {
      DrawGlyphRunOnDevice(device_, {*font, run.font_size, items}, to_device, fill, device_.render_options());
    }
  }
}

// Saves the device's state first, so that PopClip can bring the former clip back; the two must
// come in pairs. Under a matrix that turns, the clip is the box around the turned rectangle.
void ScreenCanvas::PushClip(const CJXQ_FloatRect& rect) {
  device_.SaveState();
  device_.SetClipRect(matrix_.TransformRect(rect).GetOuterRect());
}

void ScreenCanvas::PopClip() { device_.RestoreState(); }

std::unique_ptr<ScreenCanvas> PlaceOnScreen(const Canvas& canvas, const CJXQ_Matrix& child_to_parent) {
  if (!canvas.IsScreen() || child_to_parent.IsIdentity()) return nullptr;
  // The cast relies on IsScreen being true for a ScreenCanvas only. In the product below, a point
  // goes through the child's matrix first and then through the parent's.
  const auto& screen = static_cast<const ScreenCanvas&>(canvas);
  return std::make_unique<ScreenCanvas>(screen.device(), child_to_parent * screen.matrix());
}

// ---- Shapes ----

CJXQ_PathData BuildRoundedRectPath(const CJXQ_FloatRect& rect, float radius) {
  // The path starts on the bottom edge and runs by way of the right side, the top and the left
  // side. A radius of 0 or less gives plain corners. The radius should be at most half the shorter
  // side, or the straight edges would run backwards.
  const auto [l, r, b, t] = rect;
  const float q = std::max(radius, 0.0f);
  const float k = q * 0.5522848f;  // where the handles of a quarter circle lie
  CJXQ_PathData path;
  path.MoveTo(l + q, b);
  path.LineTo(r - q, b);
  if (q > 0) path.CurveTo(r - q + k, b, r, b + q - k, r, b + q);
  path.LineTo(r, t - q);
  if (q > 0) path.CurveTo(r, t - q + k, r - q + k, t, r - q, t);
  path.LineTo(l + q, t);
  if (q > 0) path.CurveTo(l + q - k, t, l, t - q + k, l, t - q);
  path.LineTo(l, b + q);
  if (q > 0) path.CurveTo(l, b + q - k, l + q - k, b, l + q, b);
  path.CloseFigure();
  return path;
}

namespace {

CJXQ_PathData RoundedPath(const CJXQ_FloatRect& rect, Corners corners) {
  constexpr float kUsualRadius = 3;
  const float radius = corners.radius == 0 ? kUsualRadius : corners.radius;
  // Scaling both keeps the shape similar: at a scale of 0.5, a box 20 wide becomes 10 wide and the
  // usual radius becomes 1.5.
  return BuildRoundedRectPath(FloatRectScaledAboutCenter(rect, corners.scale), radius * corners.scale);
}

}  // namespace

void FillRoundedRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, Corners corners) {
  canvas.Fill(RoundedPath(rect, corners), color);
}

void StrokeRoundedRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, Corners corners,
                       float line_width) {
  canvas.Stroke(RoundedPath(rect, corners), color, {.width = line_width});
}

void StrokeRect(Canvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color, float line_width) {
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  canvas.Stroke(path, color, {.width = line_width});
}

void StrokeLine(Canvas& canvas, CJXQ_PointF from, CJXQ_PointF to, const DeviceColor& color,
                float line_width) {
  canvas.Stroke(PolygonPath({from, to}), color, {.width = line_width});
}

void FillPolygon(Canvas& canvas, std::span<const CJXQ_PointF> corners, const DeviceColor& color) {
  // With the even-odd rule, parts that the outline goes round twice stay empty.
  canvas.Fill(PolygonPath(corners), color, FillRule::EvenOdd);
}

void DrawChevron(Canvas& canvas, CJXQ_PointF centre, const DeviceColor& color, bool points_left,
                 float scale) {
  // Only x is mirrored. At a scale of 1, pointing right, the corners lie at (-4, -4.75), (0.75, 0)
  // and (-4, 4.75) from the centre.
  const float forward = points_left ? -scale : scale;
  const std::array corners{centre + CJXQ_PointF{-4 * forward, -4.75f * scale},
                           centre + CJXQ_PointF{0.75f * forward, 0},
                           centre + CJXQ_PointF{-4 * forward, 4.75f * scale}};
  canvas.Stroke(PolygonPath(corners), color, {.width = 1.5f * scale, .is_round = true});
}

void StrokeCirclePolygon(Canvas& canvas, CJXQ_PointF centre, const DeviceColor& color, float radius,
                         float scale) {
  constexpr int kSides = 24;
  // One corner more than there are sides: the last falls on the first again and closes the ring.
  std::array<CJXQ_PointF, kSides + 1> corners;
  for (int i = 0; i <= kSides; ++i) {
    const float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / kSides;
    corners[i] = centre + CJXQ_PointF{std::cos(angle), std::sin(angle)} * (radius * scale);
  }
  canvas.Stroke(PolygonPath(corners), color, {.width = 1.5f * scale});
}

void PaintGradientLines(Canvas& canvas, const CJXQ_FloatRect& rect, int first, int last, bool upright) {
  constexpr float kMaxLines = 10'000;
  const float start = upright ? rect.left : rect.bottom, end = upright ? rect.right : rect.top;
  const float range = static_cast<float>(last - first) / (end - start);
  // This bounds the number of lines, and in this form the test also turns away a length that is
  // NaN. An empty rectangle passes, but the loop then ends before its first line.
  if (!(end - start < kMaxLines)) return;
  // Each line runs through the middle of a strip one unit wide, and its width of 1.5 overlaps the
  // neighbours so that no gaps show. From 0 to 255 over 40 units, the line at 20.5 gets the grey
  // 130.
  for (float at = start + 0.5f; at <= end - 0.5f; ++at) {
    const float gray = static_cast<float>(first) + std::trunc(range * (at - start));
    const CJXQ_PointF from = upright ? CJXQ_PointF{at, rect.bottom} : CJXQ_PointF{rect.left, at};
    const CJXQ_PointF to = upright ? CJXQ_PointF{at, rect.top} : CJXQ_PointF{rect.right, at};
    StrokeLine(canvas, from, to, GrayColor(gray / 255), 1.5f);
  }
}

// ---- Shadows ----

namespace {

constexpr int kArgbBytes = 4;

// Each pixel becomes the mean of those around it. It sees those before it already blurred.
void BlurLine(uint8_t* first, size_t stride, int count, std::span<const float> weights) {
  // The number of weights is odd, with the pixel's own in the middle. The stride is the distance
  // in bytes from one pixel to the next, so the same code blurs rows and columns.
  const int radius = static_cast<int>(weights.size()) / 2;
  for (int i = 0; i < count; ++i) {
    std::array<float, kArgbBytes> sums{};
    float total = 0;
    // The window is cut off at the ends of the line. With a radius of 5, pixel 2 takes in pixels 0
    // to 7 with the weights 3 to 10; dividing by the sum of just these keeps the ends from fading.
    for (int k = std::max(i - radius, 0); k <= std::min(i + radius, count - 1); ++k) {
      const float weight = weights[k - i + radius];
      total += weight;
      for (int c = 0; c < kArgbBytes; ++c) sums[c] += weight * static_cast<float>(first[k * stride + c]);
    }
    for (int c = 0; c < kArgbBytes; ++c) first[i * stride + c] = static_cast<uint8_t>(sums[c] / total);
  }
}

std::vector<float> GaussianWeights(int radius) {
  // The outermost weights are then about 0.037 of the middle one. The radius must not be 0, which
  // would divide by zero; PaintShadow returns before that. The weights don't add up to 1, as
  // BlurLine divides by their sum.
  const float sigma = static_cast<float>(radius) / 2.57f;
  std::vector<float> weights;
  for (int i = -radius; i <= radius; ++i)
    weights.push_back(std::exp(-static_cast<float>(i * i) / (2 * sigma * sigma)));
  return weights;
}

}  // namespace

void PaintShadow(ScreenCanvas& canvas, const CJXQ_FloatRect& rect, const DeviceColor& color,
                 float blur_radius) {
  constexpr Argb kWhite = 0xFFFFFFFF;
  constexpr float kWidestBlur = 100;
  // The limit keeps the window to 201 weights at most. A blur below half a pixel rounds to 0 and
  // paints nothing.
  const int radius = static_cast<int>(std::lround(std::min(blur_radius, kWidestBlur)));
  if (radius <= 0) return;
  CJXQ_RenderDevice& device = canvas.device();
  const CJXQ_IntRect screen{0, 0, device.width(), device.height()};
  CJXQ_FloatRect area = canvas.matrix().TransformRect(rect);
  const CJXQ_IntRect inside = area.GetOuterRect().Intersected(screen);
  area.Inflate(static_cast<float>(radius), static_cast<float>(radius));
  const CJXQ_IntRect around = area.GetOuterRect().Intersected(screen);

  CJXQ_DIBitmap covered, shadow;
  if (!covered.Create(inside.Width(), inside.Height(), DIB_Argb32)) return;
  covered.Clear(kWhite);
  // Has to happen before the shadow is drawn, which also covers the box itself.
  device.ReadBitmap(covered, inside.left, inside.top);
  if (!shadow.Create(around.Width(), around.Height(), DIB_Argb32)) return;
  // Clear pixels keep the shadow's red, green and blue with an alpha of 0. The blur then changes
  // the alpha and hardly the colour; clear black would darken the fringe of a light shadow.
  shadow.Clear(canvas.ToArgb(color) & 0xFFFFFF);  // what lies around shows through
  CJXQ_IntRect core = inside;
  // From the screen to the shadow's bitmap: a box that begins at 20, with a radius of 5, begins at
  // 5 there.
  core.Offset(-around.left, -around.top);
  for (int y = core.top; y < core.bottom; ++y) {
    for (int x = core.left; x < core.right; ++x) shadow.SetPixel(x, y, canvas.ToArgb(color));
  }
  const std::vector<float> weights = GaussianWeights(radius);
  // Rows first, then columns over the result. This comes close to a blur in both directions at a
  // far lower cost than a square window for each pixel.
  for (int y = 0; y < shadow.height(); ++y) BlurLine(shadow.RowAt(y), kArgbBytes, shadow.width(), weights);
  for (int x = 0; x < shadow.width(); ++x)
    BlurLine(shadow.RowAt(0) + x * kArgbBytes, shadow.pitch(), shadow.height(), weights);
  device.DrawBitmap(shadow, around.left, around.top);
  // Comes last, to put the box's own pixels back over the shadow.
  device.DrawBitmap(covered, inside.left, inside.top);
}

}  // namespace pdf
