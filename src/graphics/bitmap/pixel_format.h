#pragma once

// Pixel formats and colour words.

#include <cstddef>
#include <cstdint>

#include "graphics/bitmap/fwd.h"

// Bits per pixel in the low byte, flags above. Rows run from top to bottom, bits from the most
// significant, and a pixel's bytes are blue, green, red (, alpha) or cyan, magenta, yellow, black.
enum DIBFormat : uint16_t {
  DIB_Invalid = 0,
  DIB_Pal1 = 0x001,  // black and white without a palette
  DIB_Pal8 = 0x008,  // grey without a palette
  DIB_Rgb24 = 0x018,
  DIB_Rgb32 = 0x020,  // the fourth byte means nothing
  DIB_Mask1 = 0x101,
  DIB_Mask8 = 0x108,
  DIB_Pal8A = 0x208,  // formats that end in A keep their alpha in a mask of its own
  DIB_Rgb24A = 0x218,
  DIB_Argb32 = 0x220,
  DIB_CmykPal1 = 0x401,  // the palette holds CMYK words
  DIB_CmykPal8 = 0x408,
  DIB_Cmyk32 = 0x420,
  DIB_Cmyk32A = 0x620,
  DIB_Mono1 = 0x1001,  // made by thresholding
};

enum class DIBChannel : uint8_t { Red = 1, Green, Blue, Cyan, Magenta, Yellow, Black, Alpha };

namespace pdf {

inline constexpr int kMaskFormatFlag = 0x100;
inline constexpr int kAlphaFormatFlag = 0x200;
inline constexpr int kCmykFormatFlag = 0x400;

constexpr int BitsPerPixel(DIBFormat format) { return format & 0xFF; }
constexpr int BytesPerPixel(DIBFormat format) { return BitsPerPixel(format) / 8; }
constexpr bool IsMask(DIBFormat format) { return (format & kMaskFormatFlag) != 0; }
constexpr bool HasAlpha(DIBFormat format) { return (format & kAlphaFormatFlag) != 0; }
constexpr bool HasAlphaPlane(DIBFormat format) { return HasAlpha(format) && format != DIB_Argb32; }
constexpr bool IsCmyk(DIBFormat format) { return (format & kCmykFormatFlag) != 0; }

// The bytes that `width` pixels take, and the same rounded up to whole words.
constexpr size_t RowBytes(DIBFormat format, int width) {
  return (static_cast<size_t>(width) * BitsPerPixel(format) + 7) / 8;
}
constexpr size_t RowPitch(DIBFormat format, int width) { return (RowBytes(format, width) + 3) / 4 * 4; }

constexpr bool BitAt(const uint8_t* row, size_t x) { return (row[x / 8] & 0x80 >> x % 8) != 0; }
constexpr void SetBitAt(uint8_t* row, size_t x, bool set) {
  const int bit = 0x80 >> x % 8;
  row[x / 8] = set ? row[x / 8] | bit : row[x / 8] & ~bit;
}

inline constexpr Argb kOpaqueBlack = 0xFF000000;
inline constexpr Argb kOpaqueWhite = 0xFFFFFFFF;

// Channels are 0 to 255.
constexpr Argb MakeArgb(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
  return alpha << 24 | red << 16 | green << 8 | blue;
}
constexpr uint8_t AlphaOf(Argb color) { return color >> 24; }
constexpr uint8_t RedOf(Argb color) { return color >> 16 & 0xFF; }
constexpr uint8_t GreenOf(Argb color) { return color >> 8 & 0xFF; }
constexpr uint8_t BlueOf(Argb color) { return color & 0xFF; }
constexpr Argb WithAlpha(Argb color, uint32_t alpha) { return alpha << 24 | (color & 0xFFFFFF); }
constexpr Argb SwapRedAndBlue(Argb color) {
  return (color & 0xFF00FF00) | (color >> 16 & 0xFF) | (color & 0xFF) << 16;
}

constexpr int GrayOf(int red, int green, int blue) { return (red * 30 + green * 59 + blue * 11) / 100; }
constexpr int GrayOf(Argb color) { return GrayOf(RedOf(color), GreenOf(color), BlueOf(color)); }

// A colour to paint with: an ARGB word, which converts by itself, or inks with an alpha.
struct PaintColor {
  constexpr PaintColor(Argb argb = 0) : word(argb), alpha(AlphaOf(argb)) {}
  // Cyan is in the top byte, black in the lowest.
  static constexpr PaintColor FromCmyk(uint32_t inks, uint8_t alpha) {
    PaintColor color(inks);
    color.alpha = alpha;
    color.is_cmyk = true;
    return color;
  }

  uint32_t word;
  uint8_t alpha;  // this counts, not the word's top byte
  bool is_cmyk = false;
};

// Colour management between a source and a target.
class ColorTransform {
 public:
  virtual ~ColorTransform() = default;
  // Reads packed blue-green-red or CMYK pixels. Writes one grey byte for each if the target has
  // 8 bits, four inks if it is CMYK, else blue, green, red.
  virtual void TransformPixels(uint8_t* out, const uint8_t* in, int count) const = 0;
};

struct ArgbChannels {
  int alpha, red, green, blue;
};

}  // namespace pdf

constexpr pdf::ArgbChannels ArgbDecode(pdf::Argb color) {
  return {pdf::AlphaOf(color), pdf::RedOf(color), pdf::GreenOf(color), pdf::BlueOf(color)};
}

// `color_ref` is 0x00BBGGRR.
constexpr pdf::Argb ArgbFromColorRef(int alpha, uint32_t color_ref) {
  return pdf::WithAlpha(pdf::SwapRedAndBlue(color_ref), alpha);
}
