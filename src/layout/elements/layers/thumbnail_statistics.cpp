/*
 * Measures and classifies a region by counting the key colours in its thumbnail. The share of a
 * colour is taken from a picture rendered here, while the other two functions judge a picture that
 * the caller has already drawn.
 */
#include "layout/elements/layers/thumbnail_statistics.h"

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/section_pretests.h"

namespace layout {
namespace {

float Share(int part, int64_t whole) { return static_cast<float>(part) / static_cast<float>(whole); }

// The lowest such row.
std::optional<int> FindFullGreenRow(const KeyBitmap& picture) {
  constexpr double kFull = 0.95;
  for (int y = picture.height() - 1; y >= 0; --y) {
    // More than 95 percent has to be green: at a width of 50, that takes 48 pixels.
    if (picture.Count<IsGraphicPixel>(picture.Line(Axis::X, y)) > kFull * picture.width()) return y;
  }
  return std::nullopt;
}

constexpr bool HasAnyRed(Argb pixel) { return (pixel & kTextChannel) != 0; }

int CountColumnGaps(const CJXQDFLR_IntRangeSet& columns) {
  int gaps = 0;
  // A gap of one pixel does not count as space between columns.
  for (int index = 0; index < columns.GapCount(); ++index) gaps += columns.GapAt(index).Length() > 1;
  return gaps;
}

}  // namespace

std::optional<float> ComputeLayerColorProfile(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                              Argb bits) {
  if (elements.size() == 1) return 1.0f;
  const TrimmedBitmap thumbnail = RenderElementsToTrimmedBitmap(grid, elements);
  if (!thumbnail) return std::nullopt;
  // The share is of the whole grid, not of the trimmed picture: 9 green pixels on a grid of 14 by
  // 5 give 9/70.
  return Share(BuildColorHistogram(*thumbnail.bitmap).CountWithAny(bits), PixelsOfGrid(grid)->Area());
}

ThumbnailClass ClassifyThumbnailHistogram(const ColorHistogram& histogram, const KeyBitmap& picture,
                                          Edition edition) {
  // The first test that applies decides, so a picture that passes several gets the earliest class.
  if (histogram.colored == 0) return ThumbnailClass::kUndecided;
  if (IsAllRuledOrTinted(histogram)) return ThumbnailClass::kRules;
  if (BackgroundPreTest(histogram, edition)) return ThumbnailClass::kGraphics;
  if (TextHeavyNonGrid(histogram, picture)) return ThumbnailClass::kText;
  return FigurePreTest(histogram, /*lenient=*/false) ? ThumbnailClass::kGraphics : ThumbnailClass::kUndecided;
}

bool TextColumnsBelowFullRule(const KeyBitmap& picture) {
  const std::optional<int> bar = FindFullGreenRow(picture);
  if (!bar || *bar < picture.height() / 2) return false;
  const CJXQDFLR_IntRangeSet below =
      picture.Project<IsTextPixel>({0, *bar, picture.width(), picture.height() - *bar}, Axis::X);
  if (CountColumnGaps(below) == 0) return false;

  CJXQDFLR_IntRangeSet columns = picture.Project<HasAnyRed>({0, 0, picture.width(), *bar}, Axis::X);
  const int gaps_above = CountColumnGaps(columns);
  // Text below the bar can fill gaps: with columns at 0-10, 20-30 and 40-50 above, and 0-30 and
  // 40-50 below, one gap of two is left and the result is false.
  columns.AddAll(below);
  return CountColumnGaps(columns) >= gaps_above;
}

}  // namespace layout
