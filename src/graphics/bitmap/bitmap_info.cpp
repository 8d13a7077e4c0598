/*
 * Writes a 40-byte header and, for up to 8 bits per pixel, the palette behind it, as 32-bit
 * numbers with the low byte first.
 */
#include "graphics/bitmap/bitmap_info.h"

#include "graphics/bitmap/bitmap.h"

base::Bytes BuildBitmapInfo(const CJXQ_DIBSource& bitmap) {
  constexpr uint32_t kHeaderSize = 40;
  constexpr uint32_t kOnePlane = 1;

  base::Bytes info;
  const auto append = [&info](uint32_t number) {
    for (int shift = 0; shift < 32; shift += 8) info.push_back(static_cast<uint8_t>(number >> shift));
  };
  append(kHeaderSize);
  append(bitmap.width());
  append(-bitmap.height());  // from top to bottom
  // Two 16-bit fields in one number, planes below and depth above: 24 bits per pixel give
  // 0x00180001.
  append(kOnePlane | bitmap.bits_per_pixel() << 16);
  info.resize(kHeaderSize);  // not compressed, no resolution, the whole palette
  const int colors = bitmap.bits_per_pixel() > 8 ? 0 : 1 << bitmap.bits_per_pixel();
  // The top byte of an entry is reserved in this layout, so the alpha is cleared.
  for (int i = 0; i < colors; ++i) append(bitmap.GetPaletteArgb(i) & 0xFFFFFF);
  return info;
}
