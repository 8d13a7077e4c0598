/*
 * Recognises several layouts of table rulings in a key-colour picture, from the maps of the
 * rulings' runs and from the pixels themselves. The functions outside the anonymous namespace are
 * separate questions that keep no state and don't call one another. Tests on the run maps mostly
 * come first, and the picture is scanned once these have passed. Line numbers from the maps index
 * straight into the picture, so both must describe the same one. Code that takes an axis treats
 * rows and columns alike: lines run along the axis and are numbered across it.
 */
#include "layout/elements/scans/ruling_patterns.h"

#include "base/numbers.h"
#include "layout/elements/order/text_bands.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_edges.h"

namespace layout {
namespace {

// Shares of a line.
constexpr float kAlmostAll = 0.98f;
constexpr float kThird = 0.33f;

// Those lines of the picture.
KeyBitmap BandOf(const KeyBitmap& bitmap, Axis axis, CJXQDFLR_IntRange lines) {
  // `lines` leaves out its end, so {0, 24} and {24, 30} divide 30 rows without overlap.
  return bitmap.Part(PixelRect::FromRanges(axis, Along(bitmap.Bounds(), axis), lines));
}

std::array<int, 2> RunsAtEdges(const KeyBitmap& bitmap, const RunMaps& runs, Axis axis) {
  return {RunOf(runs[axis], 0), RunOf(runs[axis], LastLine(bitmap, axis))};
}

// ---- LayerIsRegularRuledGrid

bool RulingsAreRegular(const KeyBitmap& bitmap, const RunMaps& runs, Axis axis) {
  constexpr int kLeastRulings = 4;
  constexpr float kLeastLongOnes = 0.75f;
  const int length = LineLength(bitmap, axis);
  // Both outermost lines need a run of about a third of the length or more, so a grid that is open
  // at an edge ends here.
  if (std::ranges::min(RunsAtEdges(bitmap, runs, axis)) < kThird * length) return false;

  CJXQDFLR_IntRangeSet long_ones;
  bool one_is_whole = false;
  for (const auto& [line, run] : runs[axis]) {
    // Neighbouring lines join into one range. Count() therefore takes a thick ruling once, while
    // TotalLength() takes each of its lines.
    if (run > kThird * length) long_ones.Insert(CJXQDFLR_IntRange::At(line));
    one_is_whole |= run >= length;
  }
  // The count comes first because four separate rulings guarantee gaps to divide by. The average
  // gap must be at least the spread of the gaps: 10, 12 and 20 average 14 with a spread of 10 and
  // pass, but 4, 4 and 25 average 11 with a spread of 21 and fail.
  return one_is_whole && long_ones.Count() >= kLeastRulings &&
         long_ones.TotalLength() >= kLeastLongOnes * runs[axis].size() &&
         long_ones.TotalGap() / long_ones.GapCount() >=
             long_ones.ExtremeGap(Extreme::kLargest) - long_ones.ExtremeGap(Extreme::kSmallest);
}

// ---- LayerIsRuledTextTable

struct TableAndAnnex {
  KeyBitmap table, annex;
};

// One edge along `axis` is a whole rule, and both side rules stop equally far short of the other.
std::optional<TableAndAnnex> SplitOffAnnex(const KeyBitmap& bitmap, const RunMaps& runs, Axis axis) {
  const int length = LineLength(bitmap, axis), lines = LineCount(bitmap, axis);
  const auto [first, last] = RunsAtEdges(bitmap, runs, axis);
  const auto [side, other_side] = RunsAtEdges(bitmap, runs, Other(axis));
  // The two comparisons with `length` must differ, so exactly one of the edges is whole. With 30
  // lines the side rules may be 21 to 29 long.
  if (side != other_side || side >= lines || side <= 2 * lines / 3 || (first == length) == (last == length)) {
    return std::nullopt;
  }
  // The cut falls where the side rules stop, measured from the whole edge. With 30 rows and side
  // rules of 24, a whole top puts the table in rows 0 to 23 and the annex in 24 to 29; a whole
  // bottom puts the annex in 0 to 5 and the table in 6 to 29.
  const int cut = first == length ? side : lines - side;
  const KeyBitmap before = BandOf(bitmap, axis, {0, cut}), behind = BandOf(bitmap, axis, {cut, lines});
  return first == length ? TableAndAnnex{before, behind} : TableAndAnnex{behind, before};
}

bool IsTableWithRuledAnnex(const TableAndAnnex& parts, Axis axis) {
  constexpr float kMostThick = 0.2f;
  // A narrower annex has blank margins in its band. Without trimming, its first and last lines
  // would be background and the test of its sides would fail.
  const KeyBitmap annex = parts.annex.Part(parts.annex.BoxAround<IsPaintedPixel>(parts.annex.Bounds()));
  if (!FindRuledOppositeEdges(parts.table, /*lenient=*/true) || !IsLineAllRuled(annex, Other(axis), 0) ||
      !IsLineAllRuled(annex, Other(axis), LastLine(annex, Other(axis)))) {
    return false;
  }
  // Having no ratios counts as passing; otherwise neither direction may exceed a fifth.
  const auto thick = AdjacentLineOverlapRatios(parts.table, FindBitmapLines(parts.table));
  return !thick || std::max(thick->x, thick->y) <= kMostThick;
}

bool HasTextBetweenWholeRulings(const KeyBitmap& bitmap, const RunMaps& runs, Axis axis) {
  constexpr int kSmallPicture = 30;  // pixels
  const int length = LineLength(bitmap, axis), long_side = std::max(bitmap.width(), bitmap.height());
  // Up to this many text pixels still count as none: 2 for a long side of 29, 20 for one of 200,
  // where a band thus needs 21.
  const int too_little_text = long_side < kSmallPicture ? 2 : long_side / 10;
  // The comparison below is strict, so a run may miss the full length by one pixel at most, and
  // that from a length of 51 on. At 50 the tolerance is about 1 and the run must be exact.
  const float tolerance = std::min(2.0f, 0.02f * length);

  const std::vector<int> whole =
      LinesWhere(runs[axis], [&](int run) { return std::abs(run - length) < tolerance; });
  const auto lacks_text = [&](int line, int next) {
    // Two whole lines side by side have nothing between them and so lack text, which rejects
    // rulings thicker than a pixel.
    const KeyBitmap band = BandOf(bitmap, axis, {line + 1, next});
    return band.Count<IsTextPixel>(band.Bounds()) <= too_little_text;
  };
  // adjacent_find also returns end() for fewer than two rulings, hence the check of the size.
  return whole.size() >= 2 && std::ranges::adjacent_find(whole, lacks_text) == whole.end();
}

// ---- LayerHasSeparatedOuterBands

bool HasText(const KeyBitmap& band) { return band.Any<IsTextPixel>(band.Bounds()); }

bool IsFramed(const KeyBitmap& band) {
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_IntRange span = Along(band.Bounds(), axis);
    return FindBitmapRunsInRange(band, axis, 0, span).length == span.Length() &&
           FindBitmapRunsInRange(band, axis, LastLine(band, axis), span).length == span.Length();
  });
}

bool IsCombAlong(const KeyBitmap& band, Axis axis) {
  constexpr size_t kLeastTeeth = 10;
  const BitmapLineSet lines = FindBitmapLines(band);
  // The teeth stand across `axis`. One line along it, such as a closing rule, spoils the comb.
  return lines[axis].empty() && lines[Other(axis)].size() >= kLeastTeeth && !AdjacentIndexRatios(lines);
}

}  // namespace

bool LayerHasStripedRows(const KeyBitmap& bitmap, const RunMap& rows) {
  constexpr float kShortestRule = 0.8f, kLeastShaded = 0.2f, kMostShaded = 0.8f;
  const int width = bitmap.width(), height = bitmap.height();
  // Wide pictures may miss two pixels, narrow ones less: 200 gives 198, 40 gives 39. The stripes
  // below must exceed this, so they need 199 of 200 or all 40.
  const int full = std::max(width - 2, base::ToIntClamped(kAlmostAll * width));
  const int top = RunOf(rows, 0), bottom = RunOf(rows, height - 1);
  if (rows.size() < 2 || std::min(top, bottom) < kShortestRule * width || std::max(top, bottom) < full) {
    return false;
  }

  CJXQDFLR_IntRangeSet stripes;
  for (int y = 0; y < height; ++y) {
    // Shaded rows that touch grow into one stripe, whose thickness is tested below.
    if (CountOnLine<IsGraphicPixel>(bitmap, Axis::X, y) > full) stripes.Insert(CJXQDFLR_IntRange::At(y));
  }
  const float shaded = stripes.CoverageRatio();
  // Neither shading nor blank space may dominate. In 60 rows a stripe or gap of 31 is too thick,
  // and one of a single row too thin.
  return shaded >= kLeastShaded && shaded <= kMostShaded &&
         std::max(stripes.ExtremeLength(Extreme::kLargest), stripes.ExtremeGap(Extreme::kLargest)) <=
             height / 2 &&
         std::min(stripes.ExtremeLength(Extreme::kSmallest), stripes.ExtremeGap(Extreme::kSmallest)) >= 2;
}

bool LayerHasHeadAndShadedColumn(const KeyBitmap& bitmap, const RunMaps& runs) {
  constexpr float kHighestHead = 0.3f;
  if (RowLines(runs).size() < 2) return false;
  // The map is ordered by line, so this is the lowest ruling. Holding it to the top 30% also
  // proves that no ruled row follows further down.
  const int head_end = RowLines(runs).rbegin()->first;
  if (std::min(RunOf(RowLines(runs), 0), RunOf(RowLines(runs), head_end)) < bitmap.width() ||
      head_end > kHighestHead * bitmap.height()) {
    return false;
  }
  // The column must be ruled without a break from the top to just above `head_end`; its longest
  // run alone wouldn't tell where it lies.
  const auto crosses_head = [&](const auto& column) {
    return bitmap.AllMatch<IsRulePixel>({column.first, 0, 1, head_end});
  };
  return std::ranges::any_of(ColumnLines(runs), crosses_head) &&
         CountUnbrokenLines<IsGraphicPixel>(bitmap, bitmap.Bounds().Moved({0, 1}), Axis::Y) > 0;
}

bool LayerHasTopBandAndBottomRule(const KeyBitmap& bitmap, const RunMap& rows, Edition edition) {
  if (rows.size() != 1) return false;
  const auto [row, run] = *rows.begin();
  const int last = LastLine(bitmap, Axis::X);
  // The rule may sit one row higher if the last row is mostly dark, as when the rule's lower edge
  // is blurred.
  const bool at_bottom = row == last || (row == last - 1 && BitmapLineMostlyDarkRgb(bitmap, Axis::X, last));
  if (!at_bottom || run < kAlmostAll * bitmap.width()) return false;
  const std::optional<PixelRect> band = FindShadedHeadBand(bitmap, edition);
  // In 120 rows the limit is 39.6, so a band of 39 passes and one of 40 doesn't.
  return band && band->height < kThird * bitmap.height();
}

bool LayerIsRegularRuledGrid(const KeyBitmap& bitmap, const RunMaps& runs) {
  constexpr int kLeastSide = 20;  // pixels
  return bitmap.width() >= kLeastSide && bitmap.height() >= kLeastSide &&
         RulingsAreRegular(bitmap, runs, Axis::X) && RulingsAreRegular(bitmap, runs, Axis::Y);
}

bool LayerIsRuledTextTable(const KeyBitmap& bitmap, const RunMaps& runs) {
  if (!BothHaveAtLeast(runs, 2)) return false;
  for (const Axis axis : base::kAxes) {
    // The first axis that yields a split decides alone: if its annex fails, the test for text
    // between rulings isn't tried.
    if (const auto parts = SplitOffAnnex(bitmap, runs, axis)) return IsTableWithRuledAnnex(*parts, axis);
  }
  return HasTextBetweenWholeRulings(bitmap, runs, Axis::X) &&
         HasTextBetweenWholeRulings(bitmap, runs, Axis::Y) && TextSplitIntoBlocks(bitmap) &&
         !AdjacentLineOverlapRatios(bitmap, FindBitmapLines(bitmap));
}

bool LayerHasSeparatedOuterBands(const KeyBitmap& bitmap, const RunMaps& runs) {
  if (!BothHaveAtLeast(runs, 2)) return false;
  BitmapLineSet whole;
  for (const Axis axis : base::kAxes) {
    whole[axis] =
        LinesWhere(runs[axis], [&](int run) { return run > kAlmostAll * LineLength(bitmap, axis); });
  }
  // Rows are preferred. Should both directions have whole rulings, the next test rejects the
  // picture, since the sides of the frame must stop short of the outer bands.
  const Axis axis = RowLines(whole).empty() ? Axis::Y : Axis::X;
  if (whole[axis].size() < 2 || !whole[Other(axis)].empty()) return false;

  // The outer bands are about as deep as each other, and at most half as deep as the frame.
  const int lines = LineCount(bitmap, axis);
  const CJXQDFLR_IntRange middle{whole[axis].front(), whole[axis].back() + 1};
  const auto [shallow, deep] = std::minmax({middle.begin, lines - middle.end});
  // With 60 rows and whole rulings at 12 and 45, the frame covers rows 12 to 45, 34 in all, and
  // the bands are 12 and 14 deep. That passes: 14 is within 17, and the difference of 2 within 4.
  // A ruling on the very edge leaves no band and fails.
  if (shallow <= 0 || deep > middle.Length() / 2 || deep - shallow > shallow / 3) return false;

  const KeyBitmap frame = BandOf(bitmap, axis, middle);
  const std::array combs{BandOf(bitmap, axis, {0, middle.begin}), BandOf(bitmap, axis, {middle.end, lines})};
  return IsFramed(frame) && HasText(frame) && std::ranges::all_of(combs, [&](const KeyBitmap& band) {
           return HasText(band) && IsCombAlong(band, axis);
         });
}

bool LayerRulesConnected(const KeyBitmap& bitmap, const RunMaps& runs) {
  const auto [top, bottom] = RunsAtEdges(bitmap, runs, Axis::X);
  if (!BothHaveAtLeast(runs, 3) || std::min(top, bottom) == 0 || std::max(top, bottom) != bitmap.width() ||
      !AreRulingsThin(bitmap, runs)) {
    return false;
  }
  // The full rule starts in this corner. In 50 rows with a full bottom rule it is {0, 49}; if both
  // edges are full, the bottom one is taken.
  const PixelPoint corner{0, bottom == bitmap.width() ? bitmap.height() - 1 : 0};
  return std::ranges::any_of(bitmap.Regions<IsRulePixel>(), [&](const PixelRegion& region) {
    // A box equal to the picture's means that the region touches all four edges, and holding the
    // corner ties it to the full rule.
    return region.box == bitmap.Bounds() &&
           std::ranges::any_of(region.runs, [&](const PixelRect& run) { return run.Contains(corner); });
  });
}

}  // namespace layout
