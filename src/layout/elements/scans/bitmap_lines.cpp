/*
 * Answers questions about a picture by running pixel tests over single lines or boxes and
 * comparing the counts or ranges that result. Pixels outside the picture have no mark, and the
 * line counts lean on that instead of checking line numbers.
 */
#include "layout/elements/scans/bitmap_lines.h"

namespace layout {
namespace {

CJXQDFLR_IntRange ContentAlong(const KeyBitmap& bitmap, Axis axis) {
  if (bitmap.IsEmpty()) return {};
  return Along(TrimmedBox(bitmap.Bounds(), bitmap.BoxAround<IsPaintedPixel>(bitmap.Bounds())), axis);
}

}  // namespace

bool IsLineAllRuled(const KeyBitmap& bitmap, Axis axis, int line) {
  // Without the first test an empty picture would pass, as 0 ruled pixels equal a length of 0.
  return !bitmap.IsEmpty() && CountOnLine<IsRulePixel>(bitmap, axis, line) == LineLength(bitmap, axis);
}

bool BitmapLineMostlyDarkRgb(const KeyBitmap& bitmap, Axis axis, int line) {
  constexpr float kMostly = 0.8f;
  const int length = LineLength(bitmap, axis);
  // Of 100 pixels at most 19 may be marked; with 20, the other 80 are not more than four fifths.
  return length - CountOnLine<IsMarkedPixel>(bitmap, axis, line) > kMostly * length;
}

int CountGapsWiderThan(const CJXQDFLR_IntRangeSet& ranges, int width) {
  int count = 0;
  for (int gap = 0; gap < ranges.GapCount(); ++gap) count += ranges.GapAt(gap).Length() > width;
  return count;
}

CJXQDFLR_IntRangeSet CollectOpaqueLines(const KeyBitmap& bitmap, const PixelRect& box, Axis axis, int level) {
  CJXQDFLR_IntRangeSet lines;
  // A run lies in one row, so along X it adds that row, and along Y all the columns it covers.
  bitmap.ForEachRun(
      box, [level](Argb pixel) { return static_cast<int>(pixel >> 24) > level; },
      [&](const PixelRect& run) { lines.Insert(Across(run, axis)); });
  return lines;
}

CJXQDFLR_IntRange GetBitmapContentColumns(const KeyBitmap& bitmap) { return ContentAlong(bitmap, Axis::X); }
CJXQDFLR_IntRange GetBitmapContentRows(const KeyBitmap& bitmap) { return ContentAlong(bitmap, Axis::Y); }

bool IsAllGraphics(const KeyBitmap& bitmap, const PixelRect& box) {
  return !box.IsEmpty() && box.Intersection(bitmap.Bounds()) == box && bitmap.AllMatch<IsGraphicPixel>(box);
}

std::optional<PixelRect> FindShadedHeadBand(const KeyBitmap& bitmap, Edition edition) {
  constexpr float kAcross = 0.95f, kMostOfHeight = 0.8f;
  constexpr int kMaxRows = 20;
  constexpr PerEdition<bool> kNeedsText{.full = true, .lite = false};

  PixelRect band{0, 0, bitmap.width(), 0};
  // The height is also the number of the next row to test. Below the last row the count is 0,
  // which ends the loop.
  while (CountOnLine<IsGraphicPixel>(bitmap, Axis::X, band.height) > kAcross * band.width) {
    if (++band.height > kMaxRows) return std::nullopt;
  }
  // A picture shaded nearly all the way down has no head: of 20 rows 16 may be shaded, but not 17.
  if (band.IsEmpty() || band.height > kMostOfHeight * bitmap.height()) return std::nullopt;
  if (kNeedsText[edition] && !bitmap.Any<IsTextPixel>(band)) return std::nullopt;
  return band;
}

std::optional<CJXQDFLR_PickoutConnectedRegionDiff::Region> FloodFillRegion(
    const KeyBitmap& source, const KeyBitmap& marks, PixelPoint seed, PixelPairTest* same_region, int level) {
  if (source.Bounds() != marks.Bounds() || IsBlankPixel(source.At(seed.x, seed.y))) return std::nullopt;
  return CJXQDFLR_PickoutConnectedRegionDiff::Run(source, marks, source.Bounds(), seed, same_region,
                                                  Connectivity::kByCornersToo, level);
}

}  // namespace layout
