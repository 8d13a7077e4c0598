#pragma once

// Small pictures of a region in which a pixel's colour says what kind of content lies there. Each kind has
// its channel, so kinds that lie over each other all stay visible.

#include <cstddef>
#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

class CJXQ_DIBitmap;

namespace layout {

inline constexpr Argb kKeyBlank = 0xFF000000;
inline constexpr Argb kKeyText = 0xFF7F0000;     // red
inline constexpr Argb kKeyGraphic = 0xFF007F00;  // green: drawings and images
inline constexpr Argb kKeyRule = 0xFF00007F;     // blue: rules and leaders
inline constexpr Argb kKeyTint = 0xFF000040;     // dark blue, laid over a whole layer: too faint for a rule

// A key colour that is painted twice is brighter: 127, 191, 223 and so on.
inline constexpr Argb kTextChannel = 0x00FF0000;
inline constexpr Argb kGraphicChannel = 0x0000FF00;
inline constexpr Argb kRuleChannel = 0x000000FF;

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

enum class Connectivity : uint8_t { kBySides = 4, kByCornersToo = 8 };

// Pixels that hang together.
struct PixelRegion {
  PixelRect box;
  int count = 0;
  std::vector<PixelRect> runs;  // each within one row; in reading order
};

// What one line of pixels holds, be it a row or a column.
struct RowFacts {
  struct OfMark {
    int count = 0;
    int longest_run = 0;
    CJXQDFLR_IntRange extent;  // null when there is none
  };

  OfMark text, graphic, rule, painted;
};

// A view of such a picture, cheap to copy. Every operation clips its box; positions are those of the whole
// picture.
class KeyBitmap {
 public:
  KeyBitmap() = default;
  // `stride` counts pixels.
  KeyBitmap(Argb* pixels, int width, int height, ptrdiff_t stride)
      : pixels_(pixels), width_(width), height_(height), stride_(stride) {}
  // The view of a bitmap that is not DIB_Argb32 is empty.
  KeyBitmap(CJXQ_DIBitmap& bitmap);

  int width() const { return width_; }
  int height() const { return height_; }
  PixelRect Bounds() const { return {0, 0, width_, height_}; }
  bool IsEmpty() const { return Bounds().IsEmpty(); }

  // Returns 0 outside the picture.
  Argb At(int x, int y) const { return x >= 0 && x < width_ && y >= 0 && y < height_ ? Row(y)[x] : 0; }
  // Serves inner loops: `y` is not checked.
  std::span<Argb> Row(int y) const { return {pixels_ + y * stride_, static_cast<size_t>(width_)}; }
  // Returns what lies in the box, as a picture that counts from the box's corner. Nothing is copied.
  KeyBitmap Part(const PixelRect& box) const;

  // The line of pixels that runs along `axis`: for X, the row `position`.
  PixelRect Line(Axis axis, int position) const {
    return PixelRect::FromRanges(axis, Along(Bounds(), axis), CJXQDFLR_IntRange::At(position));
  }

  // ---- Questions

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

  // The smallest box around the marks in `box`; empty when there are none.
  template <PixelTest kMark>
  PixelRect BoxAround(const PixelRect& box) const {
    PixelRect around;
    ForEachRun(box, Marked<kMark>{}, [&](const PixelRect& run) { around.Union(run); });
    return around;
  }

  // The stretches of `axis` in which the box has the mark somewhere.
  template <PixelTest kMark>
  CJXQDFLR_IntRangeSet Project(const PixelRect& box, Axis axis) const {
    const PixelRect inside = box.Intersection(Bounds());
    std::vector<uint8_t> marked(Along(inside, axis).Length());
    for (int row = 0; row < inside.height; ++row) {
      const std::span<const Argb> pixels = Row(inside.y + row).subspan(inside.x, inside.width);
      if (axis == Axis::Y) {
        marked[row] = std::ranges::any_of(pixels, Marked<kMark>{});
      } else {
        for (size_t column = 0; column < pixels.size(); ++column) marked[column] |= kMark(pixels[column]);
      }
    }
    return StretchesOf(marked, Along(inside, axis).begin);
  }
  template <PixelTest kMark>
  CJXQDFLR_IntRangeSet Runs(Axis axis, int position) const {
    return Project<kMark>(Line(axis, position), axis);
  }

  // All regions, in the reading order of their first pixels.
  template <PixelTest kMark>
  std::vector<PixelRegion> Regions(const PixelRect& box,
                                   Connectivity connectivity = Connectivity::kByCornersToo) const {
    std::vector<PixelRect> runs;
    ForEachRun(box, Marked<kMark>{}, [&](const PixelRect& run) { runs.push_back(run); });
    return JoinRuns(runs, connectivity);
  }
  template <PixelTest kMark>
  std::vector<PixelRegion> Regions() const {
    return Regions<kMark>(Bounds());
  }

  // One for each line of the box that runs along `axis`, from its first line in the picture on.
  std::vector<RowFacts> FactsOfLines(const PixelRect& box, Axis axis) const;
  std::vector<RowFacts> FactsOfLines(Axis axis) const { return FactsOfLines(Bounds(), axis); }
  RowFacts FactsOfLine(Axis axis, int position) const;

  // ---- Changes

  // Sets the channel of a key colour and leaves the others.
  void Mark(const PixelRect& box, Argb key) const {
    ForEach(box, [key](Argb& pixel) { pixel |= key; });
  }
  void Set(const PixelRect& box, Argb color) const {
    ForEach(box, [color](Argb& pixel) { pixel = color; });
  }
  // Copies another picture, with its corner at `place`.
  void Paste(const KeyBitmap& source, PixelPoint place) const;

  // ---- Walks, row by row

  template <class Visit>
  void ForEach(const PixelRect& box, Visit visit) const {
    WhileTrue(box, [&](Argb& pixel) {
      visit(pixel);
      return true;
    });
  }
  // Visits each run of pixels that pass `test`, as a box one pixel high.
  template <class Test, class Visit>
  void ForEachRun(const PixelRect& box, Test test, Visit visit) const {
    const PixelRect inside = box.Intersection(Bounds());
    for (int y = inside.y; y < inside.Rows().end; ++y) {
      const Argb* const row = Row(y).data();
      const Argb* const end = row + inside.Columns().end;
      for (const Argb* first = row + inside.x; (first = std::find_if(first, end, test)) != end;) {
        const Argb* const behind = std::find_if_not(first, end, test);
        visit(PixelRect{static_cast<int>(first - row), y, static_cast<int>(behind - first), 1});
        first = behind;
      }
    }
  }

 private:
  // Unlike a pointer to the function, this is always inlined.
  template <PixelTest kMark>
  struct Marked {
    bool operator()(Argb pixel) const { return kMark(pixel); }
  };

  template <class Visit>
  bool WhileTrue(const PixelRect& box, Visit visit) const {
    const PixelRect inside = box.Intersection(Bounds());
    for (int y = inside.y; y < inside.Rows().end; ++y) {
      for (Argb& pixel : Row(y).subspan(inside.x, inside.width)) {
        if (!visit(pixel)) return false;
      }
    }
    return true;
  }

  static CJXQDFLR_IntRangeSet StretchesOf(std::span<const uint8_t> marked, int first_position);
  static std::vector<PixelRegion> JoinRuns(std::span<const PixelRect> runs, Connectivity connectivity);

  Argb* pixels_ = nullptr;
  int width_ = 0, height_ = 0;
  ptrdiff_t stride_ = 0;
};

}  // namespace layout
