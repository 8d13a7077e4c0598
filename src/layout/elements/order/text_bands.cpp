/*
 * Cuts a bitmap of text into bands of pixel lines by their ink, and closes the gaps between bands
 * that belong together. Lines run along `axis`, and a band is a range of positions across it.
 * Splitting yields the set of bands that MergeSimilarBands then changes in place, judging
 * neighbours by thickness, densest stretch and greatest ink. TextSplitIntoBlocks stands apart and
 * looks for wide gaps along either axis.
 */
#include "layout/elements/order/text_bands.h"

#include "layout/basics/typical_size.h"

namespace layout {
namespace {

// Shares of a full line's ink.
constexpr float kNearlyEmpty = 0.2f;
constexpr float kWellFilled = 0.33f;

std::vector<RowFacts> LinesOf(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Axis axis) {
  return bitmap.FactsOfLines(PixelRect::FromRanges(axis, Along(bitmap.Bounds(), axis), band), axis);
}

// Each maximum is kept for itself, so the count and the run may stem from different lines.
BandInk With(BandInk ink, const RowFacts& line) {
  return {std::max(ink.count, line.painted.count), std::max(ink.longest_run, line.painted.longest_run)};
}

struct Band {
  int thickness;
  int dense_thickness;
  BandInk ink;
};

// One has next to no ink beside the other's.
bool IsLopsided(BandInk a, BandInk b) {
  const auto [less_ink, more_ink] = std::minmax(a.count, b.count);
  const auto [shorter_run, longer_run] = std::minmax(a.longest_run, b.longest_run);
  // With 2 pixels against 21 and runs of 1 against 7, both limits are just passed: 21 > 20 and 7 >
  // 6.
  return less_ink == 0 || (less_ink < 3 && more_ink > 10 * less_ink && longer_run > 6 * shorter_run);
}

bool DifferInThickness(const Band& a, const Band& b, bool are_the_only_bands) {
  // How many times thicker one of them is.
  constexpr float kDistinct = 2.5f;
  constexpr float kDistinctWhenAlone = 2.3f;
  constexpr float kDistinctFromOnePixel = 5;
  constexpr float kSuspicious = 3.5f;

  const auto [thinner, thicker] = std::minmax(a.dense_thickness, b.dense_thickness);
  // Without a dense line in the thinner band the ratio is 0, and the two do not count as
  // different.
  const float ratio = thinner > 0 ? static_cast<float>(thicker) / thinner : 0;
  if (a.thickness < 2 || b.thickness < 2)
    return ratio >= kDistinctFromOnePixel || (ratio > kSuspicious && IsLopsided(a.ink, b.ink));
  // Bands of 3 and 7 differ when there are no others, as 7 / 3 = 2.33 reaches 2.3; among several
  // they do not, as 2.5 is asked there.
  return ratio >= (are_the_only_bands && thicker > 6 && thinner >= 3 ? kDistinctWhenAlone : kDistinct);
}

int CountWideGaps(const CJXQDFLR_IntRangeSet& stretches) {
  constexpr int kWidestWithinBlock = 2;  // pixels
  int wide = 0;
  for (int gap = 0; gap < stretches.GapCount(); ++gap)
    wide += stretches.GapAt(gap).Length() > kWidestWithinBlock;
  return wide;
}

}  // namespace

BandInk MaxInkAcrossLines(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Axis axis) {
  BandInk most;
  for (const RowFacts& line : LinesOf(bitmap, band, axis)) most = With(most, line);
  return most;
}

int LongestDenseBand(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Axis axis) {
  std::vector<float> counts;
  for (const RowFacts& line : LinesOf(bitmap, band, axis)) counts.push_back(line.painted.count);
  // Lines below a fifth of the typical ink interrupt the band. If the trimmed mean is 35, the
  // limit is 7, and counts of 40, 40, 5, 40 give a longest stretch of 2.
  const float least = kNearlyEmpty * TrimmedMeanOfValues(counts);

  int longest = 0, length = 0;
  for (const float count : counts) {
    length = count < least ? 0 : length + 1;
    longest = std::max(longest, length);
  }
  return longest;
}

// Cuts only at lines without a painted pixel, so a single speck can hold two bands together; the
// overload with a breadth cuts at faint lines too.
CJXQDFLR_IntRangeSet SplitBitmapIntoBands(const KeyBitmap& bitmap, Axis axis) {
  return bitmap.Project<IsPaintedPixel>(bitmap.Bounds(), Other(axis));
}

CJXQDFLR_IntRangeSet SplitBitmapIntoBands(const KeyBitmap& bitmap, Axis axis, int breadth) {
  CJXQDFLR_IntRangeSet bands;
  BandInk open_band;
  int position = 0;
  for (const RowFacts& line : bitmap.FactsOfLines(axis)) {
    // Judged before this line is added. With a breadth of 100, a band that has reached 33 pixels
    // and a run of 3 ends at a line of 20 or fewer. That line joins no band, but the next one may
    // open a new band however faint it is.
    const bool follows_text = open_band.count >= kWellFilled * breadth && open_band.longest_run >= 3;
    if (line.painted.count == 0 || (follows_text && line.painted.count <= kNearlyEmpty * breadth)) {
      open_band = {};
    } else {
      open_band = With(open_band, line);
      bands.Insert(CJXQDFLR_IntRange::At(position));
    }
    ++position;
  }
  return bands;
}

void MergeSimilarBands(const KeyBitmap& bitmap, CJXQDFLR_IntRangeSet& bands, int line_thickness, Axis axis,
                       int breadth, BandPairs merged) {
  constexpr int kWidestLineGap = 3;  // pixels
  if (bands.GapCount() == 0) return;
  std::vector<Band> facts;
  for (const CJXQDFLR_IntRange band : bands)
    facts.push_back(
        {band.Length(), LongestDenseBand(bitmap, band, axis), MaxInkAcrossLines(bitmap, band, axis)});

  const auto is_well_filled = [&](const Band& band) {
    return band.ink.count >= kWellFilled * breadth && band.ink.longest_run > line_thickness;
  };
  // From the back, so that the bands still to be judged keep their indices.
  for (int gap = bands.GapCount() - 1; gap >= 0; --gap) {
    // The facts stay those of the bands as they came in. After bands 1 and 2 have merged, band 0
    // is still compared with band 1 alone.
    const Band &a = facts[gap], &b = facts[gap + 1];
    const bool similar =
        std::min(a.thickness, b.thickness) <= line_thickness && bands.GapAt(gap).Length() <= kWidestLineGap &&
        !DifferInThickness(a, b, facts.size() == 2) && (is_well_filled(a) || is_well_filled(b));
    // With kSimilar the similar pairs merge; otherwise the same test picks out the pairs that are
    // not similar, and those merge.
    if (similar == (merged == BandPairs::kSimilar)) bands.MergeWithNext(gap);
  }
}

bool TextSplitIntoBlocks(const KeyBitmap& bitmap) {
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    // One wide gap is not enough: it takes two of at least 3 pixels on the same axis, and the gaps
    // of both axes are not added up.
    return CountWideGaps(bitmap.Project<IsTextPixel>(bitmap.Bounds(), axis)) > 1;
  });
}

}  // namespace layout
