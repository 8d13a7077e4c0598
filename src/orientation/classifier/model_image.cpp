/*
 * Accepts a borrowed pixel buffer only if all rows fit into it, and leaves the image empty
 * otherwise.
 */
#include "orientation/classifier/model_image.h"

#include "base/numbers.h"

bool ModelImage::Set(int width, int height, Format format, base::ByteSpan pixels, size_t stride) {
  Clear();
  if (width <= 0 || height <= 0) return false;
  const size_t bits = format == Format::OneBit ? 1 : format == Format::Grey ? 8 : 32;
  const size_t row_size = base::DivideRoundingUp(width * bits, 8);
  // The last row need not be filled up to the stride: 3 grey rows of 10 with stride 12 take 12 * 2
  // + 10 = 34 bytes.
  const std::optional<size_t> size = (base::Checked<size_t>(stride) * (height - 1) + row_size).Value();
  if (stride < row_size || !size || *size > pixels.size()) return false;

  width_ = width;
  height_ = height;
  format_ = format;
  pixels_ = pixels;
  stride_ = stride;
  return true;
}
