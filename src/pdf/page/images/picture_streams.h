#pragma once

// JPEG and PNG files become image streams through CJXQPDF_Image; here is what that needs besides.

#include "base/bytes.h"
#include "pdf/page/images/fwd.h"

namespace pdf {

enum class PngColorType : uint8_t { Grey = 0, Rgb = 2, Palette = 3, GreyAlpha = 4, RgbAlpha = 6 };

struct EncodedPicture {
  int width = 0;
  int height = 0;
  PngColorType color_type = PngColorType::Rgb;
  int bits = 8;  // per component
  // These are compressed rows as a PNG file has them; with alpha, the plain colour samples.
  base::Bytes data = {};
  base::Bytes soft_mask = {};  // one byte per pixel, or empty
  base::Bytes palette = {};    // red, green and blue for every index
};

}  // namespace pdf

// Fills an empty resource with RGB samples and a soft mask, from pixels of blue, green, red and alpha.
bool SplitBgraPixels(int width, int height, base::ByteSpan pixels, CJXQPDF_Image& image);
