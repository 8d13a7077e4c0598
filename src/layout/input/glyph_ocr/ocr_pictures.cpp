/*
 * Puts pictures on white sheets, lifts the contrast of pale ones, and looks for dark ink along the
 * edges. Judgements of colour count opaque pixels only. The contrast step first decides whether
 * the picture is pale, then measures the range of each channel, and writes only after that, so
 * that its own output never enters the measurement.
 */
#include "layout/input/glyph_ocr/ocr_pictures.h"

#include <algorithm>

#include "base/numbers.h"
#include "layout/elements/ink/argb_pixels.h"

namespace layout {
namespace {

bool IsOpaque(Argb pixel) { return pdf::AlphaOf(pixel) == 0xFF; }

double Luma(Argb pixel) {
  return 0.299 * pdf::RedOf(pixel) + 0.587 * pdf::GreenOf(pixel) + 0.114 * pdf::BlueOf(pixel);
}

// White counts for the darkest pixel in any case, but for the mean only on request. Ten pixels of
// luma 190 among ninety white ones have a mean of 190 without the paper, and fail; with it the
// mean is 248.5, and they pass. With no pixel left to count, the answer is false.
bool IsPale(ArgbPixels pixels, bool count_white) {
  constexpr double kLeastLuma = 128, kLeastMeanLuma = 205, kWhiteLuma = 254.9;
  double darkest = 255, sum = 0;
  int64_t count = 0;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    if (!IsOpaque(pixel)) return;
    const double luma = Luma(pixel);
    darkest = std::min(darkest, luma);
    if (!count_white && luma >= kWhiteLuma) return;
    sum += luma;
    ++count;
  });
  return count > 0 && darkest >= kLeastLuma && sum / count >= kLeastMeanLuma;
}

struct ChannelRange {
  void Add(int value) {
    least = std::min(least, value);
    most = std::max(most, value);
  }
  uint32_t Stretched(int value) const {
    // In a range of 200 to 250, 210 becomes 51 and 250 becomes 255. The small term keeps the
    // divisor above zero for a channel of one level, which becomes 0.
    return base::RoundToInt((value - least) * 255 / (most - least + 1e-6));
  }

  int least = 255, most = 0;
};

}  // namespace

std::optional<CJXQ_DIBitmap> PadSourceToBitmap(const CJXQ_DIBSource& source, int width, int height) {
  const int spare_x = width - source.width(), spare_y = height - source.height();
  CJXQ_DIBitmap sheet;
  if (source.width() < 1 || spare_x < 0 || spare_y < 0 || !sheet.Create(width, height, DIB_Argb32)) {
    return std::nullopt;
  }
  sheet.Clear(pdf::kOpaqueWhite);
  if (!sheet.CompositeBitmap(spare_x / 2, spare_y - spare_y / 2, source.width(), source.height(), source, 0,
                             0)) {
    return std::nullopt;
  }
  return sheet;
}

bool StretchLightBitmapContrast(CJXQ_DIBitmap& bitmap, bool count_white) {
  if (bitmap.format() != DIB_Argb32 || !IsPale(bitmap, count_white)) return false;
  const ArgbPixels pixels(bitmap);
  ChannelRange red, green, blue;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    if (!IsOpaque(pixel)) return;
    red.Add(pdf::RedOf(pixel));
    green.Add(pdf::GreenOf(pixel));
    blue.Add(pdf::BlueOf(pixel));
  });
  for (int y = 0; y < pixels.height(); ++y) {
    for (int x = 0; x < pixels.width(); ++x) {
      const Argb pixel = pixels.At(x, y);
      if (!IsOpaque(pixel)) continue;
      bitmap.SetPixel(
          x, y,
          pdf::MakeArgb(0xFF, red.Stretched(pdf::RedOf(pixel)), green.Stretched(pdf::GreenOf(pixel)),
                        blue.Stretched(pdf::BlueOf(pixel))));
    }
  }
  return true;
}

bool GlyphBitmapTouchesBorder(const CJXQ_DIBitmap& bitmap) {
  constexpr int kBorder = 2, kFewPixels = 12;
  constexpr double kDarkLuma = 31.9;
  if (bitmap.format() != DIB_Argb32) return false;
  const ArgbPixels pixels(bitmap);
  const int width = pixels.width(), height = pixels.height();
  const PixelRect borders[] = {{0, 0, width, kBorder},
                               {0, height - kBorder, width, kBorder},
                               {0, 0, kBorder, height},
                               {width - kBorder, 0, kBorder, height}};
  // Each edge is counted alone and needs 13 dark pixels; eight at the top and eight at the left
  // are not enough.
  return std::ranges::any_of(borders, [&](const PixelRect& border) {
    int dark = 0;
    // In a picture smaller than the border a strip would reach past the bounds.
    pixels.ForEach(border.Intersection(pixels.Bounds()),
                   [&](Argb pixel) { dark += IsOpaque(pixel) && Luma(pixel) < kDarkLuma; });
    return dark > kFewPixels;
  });
}

}  // namespace layout
