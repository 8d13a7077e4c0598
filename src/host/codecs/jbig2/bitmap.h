#pragma once

#include "host/codecs/jbig2/input.h"

namespace host::jbig2 {

enum class Combination { Or, And, Xor, Xnor, Replace };

Combination ToCombination(unsigned code);

// One bit per pixel, the first on top; 1 is black. Behind each row's pixels come zeros, at least a
// whole byte of them, so that inner loops may look ahead.
class Bitmap {
 public:
  // Makes a white bitmap. Pays for its memory, and for setting each pixel once.
  Bitmap(int64_t width, int64_t height, Budget& budget);

  int Width() const { return width_; }
  int Height() const { return height_; }
  size_t RowSize() const { return stride_ - 1; }

  // Rows above the first one are white and must stay so.
  const uint8_t* Row(int y) const { return &bytes_[(y < 0 ? 0 : y + 1) * stride_]; }
  uint8_t* Row(int y) { return &bytes_[(y + 1) * stride_]; }

  // Pixels outside are white.
  unsigned Pixel(int64_t x, int64_t y) const {
    return x >= 0 && x < width_ && y >= 0 && y < height_ ? Row(y)[x >> 3] >> (~x & 7) & 1 : 0;
  }
  void SetBlack(int x, int y) { Row(y)[x >> 3] |= 0x80 >> (x & 7); }

  // Reads a row from RowSize() bytes, of which what lies behind the last pixel is ignored.
  void SetRow(int y, base::ByteSpan bytes, bool invert);
  void FillBlack();

  // Puts the source's top left corner at (x, y); what falls outside is cut off.
  void Draw(const Bitmap& source, int64_t x, int64_t y, Combination combination, Budget& budget);
  Bitmap Cut(int64_t x, int64_t y, int64_t width, int64_t height, Budget& budget) const;

 private:
  template <class Combine>
  void DrawWith(const Bitmap& source, int x, int y, Combine combine);

  int width_;
  int height_;
  size_t stride_;
  base::Bytes bytes_;
};

}  // namespace host::jbig2
