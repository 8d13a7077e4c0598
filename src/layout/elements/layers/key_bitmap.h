#pragma once

// Small pictures of a region in which a pixel's colour says what kind of content lies there. Each kind has
// its channel, so kinds that lie over each other all stay visible.

#include <cstddef>

#include "layout/elements/fwd.h"
#include "layout/framework/geometry.h"
#include "layout/framework/range_list.h"

namespace layout {

inline constexpr Argb kKeyBlank = 0xFF000000;
inline constexpr Argb kKeyText = 0xFF7F0000;     // red
inline constexpr Argb kKeyGraphic = 0xFF007F00;  // green: drawings and images
inline constexpr Argb kKeyRule = 0xFF00007F;     // blue: rules and leaders

// Marks: what a scan looks for.
using PixelTest = bool(Argb);
constexpr bool IsBlankPixel(Argb pixel) { return pixel == kKeyBlank; }
constexpr bool IsPaintedPixel(Argb pixel) { return pixel != kKeyBlank; }
constexpr bool IsTextPixel(Argb pixel) { return (pixel >> 16 & 0xFF) >= 0x7F; }
constexpr bool IsGraphicPixel(Argb pixel) { return (pixel >> 8 & 0xFF) >= 0x7F; }
constexpr bool IsRulePixel(Argb pixel) { return (pixel & 0xFF) >= 0x7F; }
constexpr bool IsMarkedPixel(Argb pixel) {
  return IsTextPixel(pixel) || IsGraphicPixel(pixel) || IsRulePixel(pixel);
}

// A view of such a picture, cheap to copy. Every operation clips its box; positions are those of the whole
// picture.
class KeyBitmap {
 public:
  KeyBitmap() = default;
  // `stride` counts pixels.
  KeyBitmap(Argb* pixels, int width, int height, ptrdiff_t stride)
      : pixels_(pixels), width_(width), height_(height), stride_(stride) {}

  int width() const { return width_; }
  int height() const { return height_; }
  PixelRect Bounds() const { return {0, 0, width_, height_}; }
  Argb At(int x, int y) const { return Bounds().Contains(PixelPoint{x, y}) ? pixels_[y * stride_ + x] : 0; }

  // The line of pixels that runs along `axis`: for X, the row `position`.
  PixelRect Line(Axis axis, int position) const {
    return PixelRect::FromRanges(axis, Along(Bounds(), axis), CJXQDFLR_IntRange::At(position));
  }

  template <PixelTest kMark>
  bool Any(const PixelRect& box) const {
    return !WhileTrue(box, [](Argb pixel) { return !kMark(pixel); });
  }
  template <PixelTest kMark>
  bool AllMatch(const PixelRect& box) const {
    return WhileTrue(box, [](Argb pixel) { return kMark(pixel); });
  }
  template <PixelTest kMark>
  int Count(const PixelRect& box) const {
    int count = 0;
    ForEach(box, [&](Argb pixel) { count += kMark(pixel); });
    return count;
  }

  // The stretches of `axis` in which the box has the mark somewhere.
  template <PixelTest kMark>
  CJXQDFLR_IntRangeSet Project(const PixelRect& box, Axis axis) const {
    const PixelRect inside = box.Intersection(Bounds());
    CJXQDFLR_IntRangeSet stretches;
    for (int position = Along(inside, axis).begin; position < Along(inside, axis).end; ++position) {
      const CJXQDFLR_IntRange here = CJXQDFLR_IntRange::At(position);
      if (Any<kMark>(PixelRect::FromRanges(axis, here, Across(inside, axis)))) stretches.Insert(here);
    }
    return stretches;
  }
  template <PixelTest kMark>
  CJXQDFLR_IntRangeSet Runs(Axis axis, int position) const {
    return Project<kMark>(Line(axis, position), axis);
  }

  // Sets, or clears, the channel of a key colour and leaves the others.
  void Mark(const PixelRect& box, Argb key) const {
    ForEach(box, [key](Argb& pixel) { pixel |= key; });
  }
  void Unmark(const PixelRect& box, Argb key) const {
    const Argb channel = (key | key << 1) & 0x00FFFFFF;
    ForEach(box, [channel](Argb& pixel) { pixel &= ~channel; });
  }

 private:
  template <class Visit>
  bool WhileTrue(const PixelRect& box, Visit visit) const {
    const PixelRect inside = box.Intersection(Bounds());
    for (int y = inside.y; y < inside.Rows().end; ++y) {
      for (Argb& pixel : std::span(pixels_ + y * stride_ + inside.x, inside.width)) {
        if (!visit(pixel)) return false;
      }
    }
    return true;
  }
  template <class Visit>
  void ForEach(const PixelRect& box, Visit visit) const {
    WhileTrue(box, [&](Argb& pixel) {
      visit(pixel);
      return true;
    });
  }

  Argb* pixels_ = nullptr;
  int width_ = 0, height_ = 0;
  ptrdiff_t stride_ = 0;
};

}  // namespace layout
