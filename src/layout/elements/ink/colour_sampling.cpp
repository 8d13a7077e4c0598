/*
 * Reads colours off a rendered picture: the prevailing one on a line or on each diagonal, the
 * patches unlike a reference, and a count of what is visible. A TolerantHistogram groups the
 * samples of lines and diagonals by likeness, and a winner or a diagonal with too little support
 * gives no answer. The patches come from a flood fill that shares its marks among the seeds.
 */
#include "layout/elements/ink/colour_sampling.h"

#include <algorithm>

#include "layout/elements/ink/colour_distance.h"

namespace layout {
namespace {

// Counts colours that look alike as one, under the first of them that was met.
class TolerantHistogram {
 public:
  struct Entry {
    Argb colour;
    int count;
  };

  // Likeness is no order, so a search by halving may miss a like colour. Thresholds are tuned to that.
  Entry Add(Argb colour) {
    // The search ends at the first entry that its probes did not place before the colour.
    size_t low = 0;
    for (size_t high = entries_.size(); low < high;) {
      const size_t middle = (low + high) / 2;
      if (ComesBefore(entries_[middle].colour, colour)) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    // If neither comes before the other, the two are equal or alike, and the existing entry takes
    // the count under its own colour.
    if (low == entries_.size() || ComesBefore(colour, entries_[low].colour)) {
      entries_.insert(entries_.begin() + low, {colour, 0});
    }
    ++entries_[low].count;
    return entries_[low];
  }

  // There is at least one.
  Argb Commonest() const { return std::ranges::max(entries_, {}, &Entry::count).colour; }

 private:
  static bool ComesBefore(Argb a, Argb b) { return a < b && ColoursDiffer(a, b); }

  std::vector<Entry> entries_;
};

class Diagonal {
 public:
  // Reads the pixels above and below the line; the lower one gives the colour.
  void Sample(ArgbPixels pixels, int x, float y) {
    Argb colour = 0;
    // In a picture 5 wide and 3 high the slope is 0.5, so column 1 reads rows 0 and 1, while
    // column 2 reads row 1 twice.
    for (const int row : {base::FloorToInt(y), base::CeilToInt(y)}) {
      if (row < 0 || row >= pixels.height()) continue;
      colour = pixels.At(x, row);
      painted_ += pdf::AlphaOf(colour) != 0;
    }
    histogram_.Add(colour);
  }

  int painted() const { return painted_; }
  // Needs at least one Sample before it, since an empty histogram has no commonest colour.
  Argb Colour() const { return histogram_.Commonest(); }

 private:
  TolerantHistogram histogram_;
  int painted_ = 0;
};

Argb VisibleColour(Argb pixel) {
  // Faint white is dropped sooner than faint colours: from alpha 3 to 14 a pixel stays only if it
  // is not white.
  constexpr int kVisibleAlpha = 3, kVisibleWhiteAlpha = 15;
  const int alpha = pdf::AlphaOf(pixel);
  return alpha >= kVisibleWhiteAlpha || (alpha >= kVisibleAlpha && !IsWhite(pixel)) ? pixel : 0;
}

}  // namespace

std::optional<DiagonalColours> DiagonalLineColours(ArgbPixels pixels) {
  // Keeps the divisor of the slope at 1 or more.
  if (pixels.width() < 2 || pixels.height() < 2) return std::nullopt;
  const float last_row = pixels.height() - 1;
  const float slope = last_row / (pixels.width() - 1);
  Diagonal falling, rising;
  for (int x = 0; x < pixels.width(); ++x) {
    falling.Sample(pixels, x, slope * x);
    rising.Sample(pixels, x, last_row - slope * x);
  }
  // `painted` can reach twice the width, so one of the diagonals must be at least half painted.
  if (std::max(falling.painted(), rising.painted()) < pixels.width()) return std::nullopt;
  return DiagonalColours{.rising = rising.Colour(), .falling = falling.Colour()};
}

Argb DominantColourOnLine(ArgbPixels pixels, Axis axis, int position, CJXQDFLR_IntRange range) {
  constexpr int kLeastPixels = 3;
  const PixelRect line = PixelRect::FromRanges(axis, range, CJXQDFLR_IntRange::At(position));
  TolerantHistogram histogram;
  // A count of 0 makes an empty line, or one wholly outside the picture, end as 0.
  TolerantHistogram::Entry leader{0, 0};
  pixels.ForEach(line.Intersection(pixels.Bounds()), [&](Argb pixel) {
    const TolerantHistogram::Entry entry = histogram.Add(pdf::AlphaOf(pixel) == 0 ? 0 : pixel);
    // On a tie the colour that reached the count first keeps the lead.
    if (entry.count > leader.count) leader = entry;
  });
  // In a range of 10 five like pixels are enough; in one of 4 it takes three, not two.
  return leader.count >= kLeastPixels && 2 * leader.count >= range.Length() ? leader.colour : 0;
}

std::vector<ColourRegion> CollectRegionsUnlikeColour(ArgbPixels pixels, std::span<const PixelPoint> seeds,
                                                     Argb reference) {
  std::vector<bool> seen(pixels.Bounds().Area());
  std::vector<PixelPoint> waiting;
  const auto visit = [&](PixelPoint point) {
    if (!pixels.Bounds().Contains(point)) return;
    // `mark` refers to the bit in `seen`, as vector<bool> hands out proxies; a plain bool would
    // lose the mark.
    auto mark = seen[static_cast<size_t>(point.y) * pixels.width() + point.x];
    if (!mark && ColoursDiffer(pixels.At(point.x, point.y), reference)) waiting.push_back(point);
    mark = true;
  };

  std::vector<ColourRegion> regions;
  for (const PixelPoint seed : seeds) {
    visit(seed);
    // Only the seed can be waiting here, and only if it differs from the reference and was not met
    // before, so no region stays empty.
    if (!waiting.empty()) regions.emplace_back();
    while (!waiting.empty()) {
      const PixelPoint point = waiting.back();
      waiting.pop_back();
      ++regions.back().count;
      regions.back().box.Union({point.x, point.y, 1, 1});
      for (const int dy : {-1, 0, 1}) {
        // The point itself is visited again too, but is already marked.
        for (const int dx : {-1, 0, 1}) visit(point + PixelPoint{dx, dy});
      }
    }
  }
  return regions;
}

void BuildVisibleColourHistogram(ArgbPixels pixels, ColourCounts& counts) {
  Argb last = 0;
  int* count = nullptr;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    // `count` is null only before the first pixel, so a first pixel equal to `last` is looked up
    // as well. Counts add to those already in the map.
    if (!count || pixel != last) count = &counts[VisibleColour(pixel)];
    last = pixel;
    ++*count;
  });
}

}  // namespace layout
