#pragma once

#include <cassert>
#include <span>

#include "graphics/bitmap/bitmap.h"
#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// A view for reading the pixels of a 32-bit bitmap, cheap to copy. Positions must lie inside it.
//
// It shows real colours. In a KeyBitmap colours stand for kinds of content, and a PathPicture, which is read
// through this view, shows one path alone.
class ArgbPixels {
 public:
  ArgbPixels(const CJXQ_DIBitmap& bitmap)
      : ArgbPixels(reinterpret_cast<const Argb*>(bitmap.GetBuffer().data()), bitmap.width(), bitmap.height(),
                   bitmap.pitch() / sizeof(Argb)) {
    assert(!bitmap.HasBuffer() || bitmap.format() == DIB_Argb32);
  }
  // `stride` counts pixels.
  ArgbPixels(const Argb* pixels, int width, int height, size_t stride)
      : pixels_(pixels), width_(width), height_(height), stride_(stride) {}

  int width() const { return width_; }
  int height() const { return height_; }
  PixelRect Bounds() const { return {0, 0, width_, height_}; }

  std::span<const Argb> Row(int y) const { return {pixels_ + y * stride_, static_cast<size_t>(width_)}; }
  Argb At(int x, int y) const { return Row(y)[x]; }
  ArgbPixels Part(const PixelRect& box) const { return {&Row(box.y)[box.x], box.width, box.height, stride_}; }

  template <class Visit>
  void ForEach(const PixelRect& box, Visit visit) const {
    for (int y = box.y; y < box.Rows().end; ++y) {
      for (const Argb pixel : Row(y).subspan(box.x, box.width)) visit(pixel);
    }
  }

 private:
  const Argb* pixels_;
  int width_, height_;
  size_t stride_;
};

// The pixels of a side without a margin at both ends, of one pixel at least; all, if that leaves none.
inline CJXQDFLR_IntRange InnerPixels(int length, double begin_share, double end_share) {
  const int begin = std::max(1, static_cast<int>(begin_share * length));
  const int end = std::min(static_cast<int>(end_share * length), length - 1);
  return begin < end ? CJXQDFLR_IntRange{begin, end} : CJXQDFLR_IntRange{0, length};
}

}  // namespace layout
