/*
 * Finds the prevailing colour of a line or of the diagonals, the patches that stand out from a
 * reference colour, and the counts of visible colours. Lines and diagonals feed their pixels into
 * a TolerantHistogram, which merges like colours, and then ask whether the winner or the paint
 * covers enough. Patches are found by flood fill from given seeds.
 */
#include "layout/elements/ink/color_sampling.h"

#include <algorithm>

#include "layout/elements/ink/color_distance.h"

namespace layout {
namespace {

// Counts colours that look alike as one, under the first of them that was met.
class TolerantHistogram {
 public:
  struct Entry {
    Argb color;
    int count;
  };

  // Likeness is no order, so a search by halving may miss a like colour. Thresholds are tuned to that.
  Entry Add(Argb color) {
    size_t low = 0;
    for (size_t high = entries_.size(); low < high;) {
      const size_t middle = (low + high) / 2;
      if (ComesBefore(entries_[middle].color, color)) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    // Here the entry at `low` is like the colour, or the colour belongs just before it. Inserting
    // there keeps the entries in ascending order, on which the search rests.
    if (low == entries_.size() || ComesBefore(color, entries_[low].color)) {
      entries_.insert(entries_.begin() + low, {color, 0});
    }
    ++entries_[low].count;
    return entries_[low];
  }

  // There is at least one.
  Argb Commonest() const { return std::ranges::max(entries_, {}, &Entry::count).color; }

 private:
  static bool ComesBefore(Argb a, Argb b) { return a < b && ColorsDiffer(a, b); }

  std::vector<Entry> entries_;
};

class Diagonal {
 public:
  // Reads the pixels above and below the line; the lower one gives the colour.
  void Sample(ArgbPixels pixels, int x, float y) {
    Argb color = 0;
    // On a whole number both rows are the same and its pixel counts twice, so a column always adds
    // up to 2 to `painted_`.
    for (const int row : {base::FloorToInt(y), base::CeilToInt(y)}) {
      // Rounding in the slope may carry the line just past the picture.
      if (row < 0 || row >= pixels.height()) continue;
      color = pixels.At(x, row);
      painted_ += pdf::AlphaOf(color) != 0;
    }
    histogram_.Add(color);
  }

  int painted() const { return painted_; }
  // Of equally common colours the one with the lowest value wins, as it comes first in the
  // entries.
  Argb Color() const { return histogram_.Commonest(); }

 private:
  TolerantHistogram histogram_;
  int painted_ = 0;
};

Argb VisibleColor(Argb pixel) {
  // White needs more opacity than other colours to be seen: at alpha 10, black stays and white
  // becomes 0.
  constexpr int kVisibleAlpha = 3, kVisibleWhiteAlpha = 15;
  const int alpha = pdf::AlphaOf(pixel);
  return alpha >= kVisibleWhiteAlpha || (alpha >= kVisibleAlpha && !IsWhite(pixel)) ? pixel : 0;
}

}  // namespace

std::optional<DiagonalColors> DiagonalLineColors(ArgbPixels pixels) {
  // A width of 1 would make the slope divide by zero.
  if (pixels.width() < 2 || pixels.height() < 2) return std::nullopt;
  const float last_row = pixels.height() - 1;
  const float slope = last_row / (pixels.width() - 1);
  Diagonal falling, rising;
  for (int x = 0; x < pixels.width(); ++x) {
    falling.Sample(pixels, x, slope * x);
    rising.Sample(pixels, x, last_row - slope * x);
  }
  // Full paint counts twice the width, so this asks for half. In a picture 10 wide, 4 painted
  // pixels on a true diagonal count 8, which is too few.
  if (std::max(falling.painted(), rising.painted()) < pixels.width()) return std::nullopt;
  return DiagonalColors{.rising = rising.Color(), .falling = falling.Color()};
}

Argb DominantColorOnLine(ArgbPixels pixels, Axis axis, int position, CJXQDFLR_IntRange range) {
  constexpr int kLeastPixels = 3;
  const PixelRect line = PixelRect::FromRanges(axis, range, CJXQDFLR_IntRange::At(position));
  TolerantHistogram histogram;
  TolerantHistogram::Entry leader{0, 0};
  pixels.ForEach(line.Intersection(pixels.Bounds()), [&](Argb pixel) {
    // Unpainted pixels are counted together whatever colour they carry, and if they lead, the
    // result is 0.
    const TolerantHistogram::Entry entry = histogram.Add(pdf::AlphaOf(pixel) == 0 ? 0 : pixel);
    if (entry.count > leader.count) leader = entry;
  });
  // The share is taken of the range that was asked for, so parts of it outside the picture count
  // against the leader.
  return leader.count >= kLeastPixels && 2 * leader.count >= range.Length() ? leader.color : 0;
}

std::vector<ColorRegion> CollectRegionsUnlikeColor(ArgbPixels pixels, std::span<const PixelPoint> seeds,
                                                   Argb reference) {
  std::vector<bool> seen(pixels.Bounds().Area());
  std::vector<PixelPoint> waiting;
  const auto visit = [&](PixelPoint point) {
    if (!pixels.Bounds().Contains(point)) return;
    // With vector<bool> this is a proxy for the bit and no copy, so setting `mark` below writes to
    // `seen`.
    auto mark = seen[static_cast<size_t>(point.y) * pixels.width() + point.x];
    if (!mark && ColorsDiffer(pixels.At(point.x, point.y), reference)) waiting.push_back(point);
    // Marked when first met and not when taken out, so no pixel waits twice and a later seed in
    // the same patch opens no new region.
    mark = true;
  };

  std::vector<ColorRegion> regions;
  for (const PixelPoint seed : seeds) {
    visit(seed);
    if (!waiting.empty()) regions.emplace_back();
    while (!waiting.empty()) {
      const PixelPoint point = waiting.back();
      waiting.pop_back();
      ++regions.back().count;
      regions.back().box.Union({point.x, point.y, 1, 1});
      for (const int dy : {-1, 0, 1}) {
        for (const int dx : {-1, 0, 1}) visit(point + PixelPoint{dx, dy});
      }
    }
  }
  return regions;
}

void BuildVisibleColorHistogram(ArgbPixels pixels, ColorCounts& counts) {
  Argb last = 0;
  int* count = nullptr;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    // A run of equal pixels needs one lookup. The pointer stays valid because a map does not move
    // its elements when it grows.
    if (!count || pixel != last) count = &counts[VisibleColor(pixel)];
    last = pixel;
    ++*count;
  });
}

}  // namespace layout
