/*
 * Shows glyph images with three columns to a pixel in two ways: AverageStripes folds the columns
 * into one grey level for each pixel, and DrawStripedGlyphs mixes each column into a colour
 * channel of its own. The second reads the covered part of the device into a canvas, composes the
 * glyphs there in their order and writes the canvas back. Both shift the columns by a phase and
 * correct the coverage through the same gamma table.
 */
#include "pdf/render/text/lcd_text.h"

#include <algorithm>
#include <cmath>

#include "graphics/device/render_device.h"

namespace pdf {
namespace {

// Darkens partly covered pixels a little, since filtering makes thin strokes pale.
const std::array<uint8_t, 256>& LcdGammaTable() {
  static const std::array<uint8_t, 256> table = [] {
    constexpr float kGamma = 1.1f;
    std::array<uint8_t, 256> levels;
    // 0 and 255 stay as they are, and 128 becomes 136.
    for (int i = 0; i < 256; ++i) levels[i] = base::RoundToInt(255 * std::pow(i / 255.0f, 1 / kGamma));
    return levels;
  }();
  return table;
}

int PixelWidth(const CJXQ_DIBitmap& stripes, int phase) {
  // Nine stripes fill 3 pixels at phase 0, but touch 4 at phase 1.
  return base::DivideRoundingUp(stripes.width() + phase, kStripesPerPixel);
}

CJXQ_IntRect BoxOf(const StripedGlyph& glyph) {
  CJXQ_IntRect box{0, 0, PixelWidth(*glyph.stripes, glyph.phase), glyph.stripes->height()};
  box.Offset(glyph.left, glyph.top);
  return box;
}

// `canvas` is a DIB_Rgb24 that shows `area` of the device.
void Compose(CJXQ_DIBitmap& canvas, const CJXQ_IntRect& area, const StripedGlyph& glyph, Argb color,
             bool blue_on_the_left) {
  const std::array<uint8_t, 256>& gamma = LcdGammaTable();
  const std::array<int, kStripesPerPixel> ink = {BlueOf(color), GreenOf(color), RedOf(color)};
  const CJXQ_IntRect box = BoxOf(glyph).Intersected(area);
  for (int y = box.top; y < box.bottom; ++y) {
    const uint8_t* stripes = glyph.stripes->RowAt(y - glyph.top);
    uint8_t* pixel = canvas.RowAt(y - area.top) + (box.left - area.left) * kStripesPerPixel;
    for (int x = box.left; x < box.right; ++x, pixel += kStripesPerPixel) {
      for (int stripe = 0; stripe < kStripesPerPixel; ++stripe) {
        // At phase 1 the first pixel takes columns -1, 0 and 1; the first of them lies outside the
        // image and leaves its channel alone.
        const int column = (x - glyph.left) * kStripesPerPixel + stripe - glyph.phase;
        if (column < 0 || column >= glyph.stripes->width()) continue;
        const int channel = blue_on_the_left ? stripe : kStripesPerPixel - 1 - stripe;
        // Full coverage at alpha 128 gives a weight of 128, so black ink turns a white channel to
        // 127.
        const int weight = gamma[stripes[column]] * AlphaOf(color) / 255;
        pixel[channel] = ((255 - weight) * pixel[channel] + weight * ink[channel]) / 255;
      }
    }
  }
}

}  // namespace

std::unique_ptr<CJXQ_GlyphBitmap> AverageStripes(const CJXQ_GlyphBitmap& striped, int phase) {
  const CJXQ_DIBitmap& source = striped.bitmap;
  auto grey = std::make_unique<CJXQ_GlyphBitmap>();
  grey->left = striped.left;
  grey->top = striped.top;
  if (!grey->bitmap.Create(PixelWidth(source, phase), source.height(), DIB_Mask8)) return nullptr;

  const std::array<uint8_t, 256>& gamma = LcdGammaTable();
  for (int y = 0; y < source.height(); ++y) {
    const uint8_t* stripes = source.RowAt(y);
    uint8_t* out = grey->bitmap.RowAt(y);
    // Runs as many times as PixelWidth says, so `out` stays within the row.
    for (int first = -phase; first < source.width(); first += kStripesPerPixel) {
      const int end = std::min(first + kStripesPerPixel, source.width());
      int sum = 0;
      // Columns outside the image count as empty: a lone 240 gives 240 / 3 = 80, which gamma
      // raises to 89.
      for (int column = std::max(first, 0); column < end; ++column) sum += stripes[column];
      *out++ = gamma[sum / kStripesPerPixel];
    }
  }
  return grey;
}

bool DrawStripedGlyphs(CJXQ_RenderDevice& device, std::span<const StripedGlyph> glyphs, Argb color,
                       bool blue_on_the_left) {
  if (glyphs.empty()) return true;
  CJXQ_IntRect area = BoxOf(glyphs.front());
  for (const StripedGlyph& glyph : glyphs) area.Union(BoxOf(glyph));
  area.Intersect(device.GetClipBox());
  // Having nothing to show is a success; false means that the canvas could not be made, read or
  // drawn.
  if (area.IsEmpty()) return true;

  CJXQ_DIBitmap canvas;
  if (!canvas.Create(area.Width(), area.Height(), DIB_Rgb24)) return false;
  if (!device.ReadBitmap(canvas, area.left, area.top)) return false;
  for (const StripedGlyph& glyph : glyphs) Compose(canvas, area, glyph, color, blue_on_the_left);
  return device.DrawBitmap(canvas, area.left, area.top);
}

}  // namespace pdf
