/*
 * Pins down the rules for ranges and range lists in two ways. Cases worked by hand fix the edges,
 * while random lists are checked against answers got by other means: a bitset with one bit per
 * unit of length, or the same question put to the mirrored list. RandomList gives its ranges
 * whole-number ends that stay below kCells, so CellsOf shows exactly which lengths they cover. The
 * generators have fixed seeds, so a failing round comes back on the next run as long as the order
 * of the random draws is kept.
 */
#include <gmock/gmock.h>

#include <bitset>
#include <random>

#include "base/numbers.h"
#include "layout/basics/cell_grid.h"
#include "layout/basics/range_algebra.h"
#include "layout/basics/value_clusters.h"

namespace layout {
namespace {

using Range = CJXQDFLR_FloatRange;
using List = CJXQDFLR_RangeList;
using testing::ElementsAre;

TEST(RangeTests, DecideAtTheirEdges) {
  EXPECT_TRUE(RangesOverlap({0, 5}, {5, 9}, Touching::Counts));
  EXPECT_FALSE(RangesOverlap({0, 5}, {5, 9}, Touching::DoesNotCount));
  // A point has no length to share, yet inside another range it overlaps even where touching does
  // not count.
  EXPECT_TRUE(RangesOverlap({5, 5}, {0, 9}, Touching::DoesNotCount));
  EXPECT_FALSE(RangesApart({0, 5}, {5, 9}));
  // The limit is exclusive here: starts 2 apart fail for 2, and 1.9 passes. GapAtLeast includes
  // its limit, as margins of exactly 2 satisfy 2.
  EXPECT_FALSE(RangesWithinDistance({0, 9}, {2, 20}, 2, Align::Starts));
  EXPECT_TRUE(RangesWithinDistance({0, 9}, {1.9f, 20}, 2, Align::Starts));
  EXPECT_TRUE(GapAtLeast({2, 8}, {0, 10}, 2, Margin::Both));
  EXPECT_FALSE(GapAtLeast({2, 8}, {0, 10}, 2.5f, Margin::Either));
  EXPECT_TRUE(GapWithinRange({3, 8}, {0, 8}, {2, 4}, Margin::Lower));
  EXPECT_FALSE(GapWithinRange({3, 8}, {0, 8}, {2, 4}, Margin::Upper));

  // Numbers that name no mode.
  EXPECT_TRUE(RangesOverlap({0, 5}, {5, 9}, Touching{0}));
  // The starts are 5 apart and the centres 2.5, so only the ends, both 9, are within 1.
  EXPECT_TRUE(RangesWithinDistance({0, 9}, {5, 9}, 1, Align{22}));
  // This range leaves 0 below and 2 above, the next one 2 below and 0 above: the lower margin
  // decides.
  EXPECT_FALSE(GapAtLeast({0, 8}, {0, 10}, 2, Margin{0}));
  EXPECT_TRUE(GapAtLeast({2, 10}, {0, 10}, 2, Margin{0}));

  // One end in line; neither; and both, of ranges too short for that to tell.
  EXPECT_TRUE(RangesMergeableWithGap({0, 100}, {3, 40}, 10, 0.5f));
  EXPECT_FALSE(RangesMergeableWithGap({0, 100}, {8, 40}, 10, 0.5f));
  EXPECT_FALSE(RangesMergeableWithGap({0, 10}, {0, 5}, 10, 0.5f));
}

// ---- Random projections, whose ends are whole numbers, against a plain picture of them

constexpr int kCells = 30;
using Cells = std::bitset<kCells>;

// Ranges are 1 to 5 long with gaps of 1 to 6, so they never touch and no operation can confuse two
// neighbours with one range. The first start is at most 5, so no list is empty; the last start is
// at most 23, so no end passes 28 and CellsOf stays inside its bitset.
List RandomList(std::mt19937& random, bool forward) {
  List list(forward);
  for (float at = static_cast<float>(random() % 6); at < kCells - 6;) {
    const auto length = static_cast<float>(1 + random() % 5);
    list.InsertRange({at, at + length});
    at += length + static_cast<float>(1 + random() % 6);
  }
  return list;
}

// Cell k stands for the stretch from k to k + 1, so {2, 5} sets 2, 3 and 4. Ranges that only touch
// share no cell, and the picture does not tell them from a single joined range.
Cells CellsOf(const List& list) {
  Cells cells;
  for (const Range& range : list) {
    for (int cell = base::FloorToInt(range.lo); cell < base::FloorToInt(range.hi); ++cell) cells.set(cell);
  }
  return cells;
}

// The ends swap places to stay in order: {2, 5} becomes {-5, -2}. A null range stays null, as a
// negated NaN is still NaN.
Range Mirrored(const Range& range) { return {-range.hi, -range.lo}; }

// The direction flips along with the coordinates, so each range keeps its index in reading order.
// The tests below rely on this when they compare indices without converting them.
List Mirrored(const List& list) {
  List mirrored(!list.forward);
  for (const Range& range : list) mirrored.InsertRange(Mirrored(range));
  return mirrored;
}

// Starts are low ends whatever the direction of the list, so mirroring turns them into ends. Other
// modes are taken as their own mirror images.
Align Mirrored(Align align) {
  return align == Align::Starts ? Align::Ends : align == Align::Ends ? Align::Starts : align;
}

TEST(RangeAlgebra, AgreesWithAPictureOfTheRanges) {
  std::mt19937 random(7);
  for (int round = 0; round < 3000; ++round) {
    const bool forward = round % 2 == 0;
    const List a = RandomList(random, forward), b = RandomList(random, forward);
    const Cells in_a = CellsOf(a), in_b = CellsOf(b);
    ASSERT_EQ(CellsOf(UniteRangeLists(a, b)), in_a | in_b);
    ASSERT_EQ(CellsOf(IntersectRangeLists(a, b)), in_a & in_b);
    ASSERT_EQ(CellsOf(RangeListSplitByGaps(a, b)), in_a & ~in_b);

    // The two results must split `a` between them: the counts rule out a range that is in both or
    // lost, and the cells show that ranges are kept whole.
    const List overlapping = RangeListKeepOverlapping(a, b), lone = RangeListKeepUnmatched(a, b);
    ASSERT_EQ(overlapping.Count() + lone.Count(), a.Count());
    ASSERT_EQ(CellsOf(overlapping) | CellsOf(lone), in_a);
    ASSERT_TRUE((CellsOf(lone) & in_b).none());
    for (const Range& range : overlapping) {
      ASSERT_TRUE((CellsOf({range}) & in_b).any());
    }

    // The subtraction of whole numbers is checked against the float result, less the slivers it
    // drops. With {3, 8} minus {4, 6} the pieces are {3, 4} and {6, 8}, and only {6, 8} is
    // expected.
    CJXQDFLR_IntRangeSet whole_a, whole_b, whole_rest;
    for (const Range& r : a) whole_a.Insert({base::FloorToInt(r.lo), base::FloorToInt(r.hi)});
    for (const Range& r : b) whole_b.Insert({base::FloorToInt(r.lo), base::FloorToInt(r.hi)});
    for (const Range& r : RangeListSplitByGaps(a, b)) {
      // A piece of length 1 is kept if it is a range of `a` that nothing was cut from.
      // ContainsRange has to come first, as the index is used without a check.
      const bool is_whole = a.ContainsRange(r) && a.Stored()[a.FindContainingRange(r)] == r;
      if (is_whole || r.Length() > 1) whole_rest.Insert({base::FloorToInt(r.lo), base::FloorToInt(r.hi)});
    }
    ASSERT_TRUE(IntRangeListSubtract(whole_a, whole_b).Equals(whole_rest)) << round;
  }
}

// A rule for text that runs from right to left is the same rule.
TEST(RangeQuestions, GiveTheMirroredAnswerForMirroredLists) {
  std::mt19937 random(11);
  for (int round = 0; round < 3000; ++round) {
    const List a = RandomList(random, true), b = RandomList(random, true);
    const List mirrored_a = Mirrored(a), mirrored_b = Mirrored(b);
    // The probe may be a point, may lie in a gap and may reach past the last range, so the answers
    // for no match are compared too.
    const auto low = static_cast<float>(random() % kCells);
    const Range probe{low, low + static_cast<float>(random() % 8)}, mirrored_probe = Mirrored(probe);
    const auto align = static_cast<Align>(static_cast<int>(Align::Starts) + random() % 6);

    // The side is passed on unchanged, unlike the alignment: before and after follow the reading
    // direction, which the mirrored list has already reversed.
    for (const Beside side : {Beside::kBefore, Beside::kAfter}) {
      ASSERT_EQ(RangeListFindAdjacent(a, probe, side),
                RangeListFindAdjacent(mirrored_a, mirrored_probe, side));
    }
    for (const bool first : {true, false}) {
      ASSERT_EQ(RangeListFindOverlapping(a, probe, first),
                RangeListFindOverlapping(mirrored_a, mirrored_probe, first));
      ASSERT_EQ(RangeListFindOverlappingGap(a, probe, first),
                RangeListFindOverlappingGap(mirrored_a, mirrored_probe, first));
    }
    // A null range equals nothing, not even another null one, so two missing answers need a test
    // of their own.
    const auto equals_mirrored = [](const Range& x, const Range& y) {
      return (x.IsNull() && y.IsNull()) || x == Mirrored(y);
    };
    ASSERT_TRUE(equals_mirrored(RangeListGapOverlapping(a, probe, Extreme::kLargest),
                                RangeListGapOverlapping(mirrored_a, mirrored_probe, Extreme::kLargest)));
    ASSERT_TRUE(equals_mirrored(RangeListSpanOverlapping(a, probe),
                                RangeListSpanOverlapping(mirrored_a, mirrored_probe)));

    ASSERT_EQ(RangeListCoversAll(a, b, 2), RangeListCoversAll(mirrored_a, mirrored_b, 2));
    ASSERT_EQ(RangeListMatchRatio(a, b, 1.5f, align),
              RangeListMatchRatio(mirrored_a, mirrored_b, 1.5f, Mirrored(align)));
    for (const Unmatched unmatched : {Unmatched::kRefused, Unmatched::kAllowed}) {
      ASSERT_EQ(RangeListsMatchAll(a, b, 1.5f, align, unmatched),
                RangeListsMatchAll(mirrored_a, mirrored_b, 1.5f, Mirrored(align), unmatched));
      ASSERT_EQ(RangeListsCorrespond(a, b, Counts::kMayDiffer, 0.3f, unmatched),
                RangeListsCorrespond(mirrored_a, mirrored_b, Counts::kMayDiffer, 0.3f, unmatched));
    }
    ASSERT_EQ(RangeListsAlignAt(a, b, probe, 1.5f),
              RangeListsAlignAt(mirrored_a, mirrored_b, mirrored_probe, 1.5f));
  }
}

TEST(RangeQuestions, AnswerForColumnsAndTheirGaps) {
  const List columns{{0, 2}, {5, 7}, {10, 12}};
  EXPECT_EQ(RangeListLocate(columns, {3, 4}, Beside::kBefore), (Range{0, 2}));
  EXPECT_EQ(RangeListFindAdjacent(columns, {13, 14}, Beside::kBefore), 2);
  EXPECT_EQ(RangeListFindAdjacent(columns, {13, 14}, Beside::kAfter), -1);
  EXPECT_EQ(RangeListFindAdjacent(columns, {-3, -1}, Beside::kAfter), 0);
  // The neighbour after {5, 6} is the gap {7, 10}, not the column {10, 12}.
  EXPECT_EQ(RangeListNeighbours(columns, {5, 6})->after, (Range{7, 10}));
  EXPECT_TRUE(RangeListNeighbourValues(columns, {0, 1})->before.IsNull());
  // Touching is enough here: {2, 5} meets the first two columns only at their edges, and the
  // half-open result {0, 2} names both.
  EXPECT_EQ(RangeListIndexRangeOverlapping(columns, {2, 5}), (CJXQDFLR_IntRange{0, 2}));
  EXPECT_EQ(RangeListGapEnvelope(columns), (Range{2, 10}));
  // Here touching is not enough: {0, 2} only meets the probe at 2 and stays out of the span.
  EXPECT_EQ(RangeListSpanOverlapping(columns, {2, 6}), (Range{5, 7}));
  EXPECT_EQ(RangeListGrowByOverlapping(columns, {2, 6}, Touching::Counts), (Range{0, 7}));
  EXPECT_EQ(RangeListGrowByOverlapping(columns, {2, 6}, Touching::DoesNotCount), (Range{2, 7}));

  // The blank beyond the last column is a gap only if asked for.
  EXPECT_TRUE(RangeFitsInGap(columns, {12, 20}, 2, BeyondEnds::kIsGap));
  EXPECT_FALSE(RangeFitsInGap(columns, {12, 20}, 2, BeyondEnds::kIsNoGap));
  // {2, 6} passes although it runs 1 into the second column, so a fit does not mean lying wholly
  // inside the gap.
  EXPECT_TRUE(RangeFitsInGap(columns, {2, 6}, 2, BeyondEnds::kIsNoGap));

  // The gaps are {1, 5} and {6, 14}. They count at full width although the probe cuts both, so the
  // average is (4 + 8) / 2 = 6; clipped to the probe it would be 3.5.
  const List uneven{{0, 1}, {5, 6}, {14, 15}};
  EXPECT_EQ(RangeListAverageGap(uneven, {2, 10}).width, 6);
  EXPECT_EQ(RangeListSmoothedGap(uneven, {2, 10}).width, 4.625f);
  EXPECT_EQ(RangeListAverageGap(uneven, {2, 5}).count, 1);
}

TEST(RangeAlgebra, ComparesProjections) {
  const List wide{{0, 10}, {20, 30}};
  const auto correspond = [&](const List& other, Unmatched unmatched) {
    return RangeListsCorrespond(wide, other, Counts::kMayDiffer, 0.5f, unmatched);
  };
  EXPECT_TRUE(correspond({{1, 9}, {18, 31}}, Unmatched::kRefused));
  EXPECT_FALSE(correspond({{0, 4}, {6, 10}, {20, 30}}, Unmatched::kAllowed));  // two for the first
  EXPECT_FALSE(correspond({{0, 30}}, Unmatched::kAllowed));                    // one for both
  EXPECT_FALSE(correspond({{0, 10}}, Unmatched::kRefused));
  EXPECT_TRUE(correspond({{0, 10}}, Unmatched::kAllowed));

  // The gap of 0.5 inside {5, 15} is overlooked at a tolerance of 1 but not at 0.4.
  EXPECT_TRUE(RangeListCoversAll({{0, 10}, {10.5f, 20}}, {{5, 15}}, 1));
  EXPECT_FALSE(RangeListCoversAll({{0, 10}, {10.5f, 20}}, {{5, 15}}, 0.4f));
  // Only {0, 4} shares the start 0. When ends count as well, {5, 10} joins it through the end 10,
  // and the result rises to 2.
  EXPECT_EQ(RangeListMatchRatio({{0, 10}}, {{0, 4}, {5, 10}}, 1, Align::Starts), 1);
  EXPECT_EQ(RangeListMatchRatio({{0, 10}}, {{0, 4}, {5, 10}}, 1, Align::StartsOrEnds), 2);
  // Before the probe both lists end at 10; after it the starts are 4 apart and the ends 5. One
  // side in line is enough, until `alike` is set.
  EXPECT_TRUE(RangeListsAlignAt({{0, 10}, {20, 25}}, {{2, 10}, {24, 30}}, {12, 13}, 1));
  EXPECT_FALSE(RangeListsAlignAt({{0, 10}, {20, 25}}, {{2, 10}, {24, 30}}, {12, 13}, 1, /*alike=*/true));
}

TEST(RangeAlgebra, ClosesGaps) {
  List list{{0, 1}, {2, 3}, {10, 11}, {14, 15}, {16, 17}};
  List bridged;
  CopyRangesBridgingGaps(list, 1, bridged);
  EXPECT_THAT(bridged.Stored(), ElementsAre(Range{0, 3}, Range{10, 11}, Range{14, 17}));
  // The remaining gaps are 7 and 3 wide; the one below 4 is closed, and the result counts it.
  EXPECT_EQ(RangeListCloseGapsBelow(bridged, 4), 1);

  // The repeated 1 must merge only once. A second merge there would join {2, 11} with {14, 17}.
  RangeListMergeAtGaps(list, {3, 1, 1});
  EXPECT_THAT(list.Stored(), ElementsAre(Range{0, 1}, Range{2, 11}, Range{14, 17}));
  // Gaps are now counted from the high end, so gap 0 is the one from 11 to 14. Its width of 3 is
  // refused for 2.5 and accepted for 3, and a gap 9 that does not exist is refused without harm.
  list.forward = false;
  EXPECT_FALSE(RangeListMergeNarrowGap(list, 0, 2.5f) || RangeListMergeNarrowGap(list, 9, 3));
  EXPECT_TRUE(RangeListMergeNarrowGap(list, 0, 3));
  EXPECT_THAT(list.Stored(), ElementsAre(Range{0, 1}, Range{2, 17}));

  std::vector<Range> ranges{{0, 10}};
  // {5, 20} overlaps the last range and cuts it to {5, 10}, losing its own part beyond 10. {20,
  // 30} is apart from that and is appended.
  EXPECT_TRUE(RangeListNarrowOrAppend(ranges, {5, 20}) && RangeListNarrowOrAppend(ranges, {20, 30}));
  EXPECT_THAT(ranges, ElementsAre(Range{5, 10}, Range{20, 30}));
}

// A lone "1" does not fill its column: the gap beside it looks wider than it is.
TEST(RangeGaps, CountAsClearOnlyBesideWideEnoughRanges) {
  const List words{{0, 10}, {20, 22}, {30, 40}};
  // The middle range is 2 wide and lacks 3 of the 5 asked for, which are taken off the gap: 10 - 3
  // = 7.
  EXPECT_EQ(Gaps(words).At(0).Padded(5), 7);
  // The second gap shrinks from 8 to exactly 5, which is not enough. Asked for 6, the first
  // shrinks to 6 and fails likewise.
  EXPECT_EQ(CountClearGaps(words, 5), 1);
  EXPECT_EQ(CountClearGaps(words, 6), 0);
  EXPECT_EQ(RangeListIndexAt(List({{0, 10}, {20, 22}, {30, 40}}, false), 15), 1);
}

TEST(ValueClusters, ChainValuesBySmallSteps) {
  // 3 and 1 are 2 apart but share a cluster through the 2 between them. The missing value gets 0,
  // which is no cluster.
  const std::vector<int> clusters = ValueClusterAssign({{3, 10, 2, 11, kNaN, 1}}, 1);
  EXPECT_THAT(clusters, ElementsAre(1, 2, 1, 2, 0, 1));
  // Cluster 1 holds three of the six entries, which will do for a share of 0.5 but not for 0.6.
  EXPECT_EQ(ValueClusterDominant(clusters, 0.5f), 1);
  EXPECT_EQ(ValueClusterDominant(clusters, 0.6f), std::nullopt);

  // The gaps are 10, 10.5 and 30 wide, so the first two form a cluster and the last stays out.
  const List columns{{0, 1}, {11, 12}, {22.5f, 23}, {53, 54}};
  EXPECT_EQ(RangeListDominantGapRange(columns, 1), (Range{10, 10.5f}));
  EXPECT_THAT(RangeListGapsInSameCluster(columns, 1, 1), ElementsAre(0, 1));
}

TEST(CellGrid, FillsTheUncoveredPlaces) {
  // Three separators each way bound two columns and two rows. Rows run downwards, so row 0 lies
  // between 41 and 50 and row 1 between 31 and 40.
  CellGrid grid{.rows = {{}, {}},
                .column_separators = {{0, 2}, {10, 11}, {20, 21}},
                .row_separators = {{50, 51}, {40, 41}, {30, 31}}};
  // This cell fills column 0 of both rows but is stored in row 0 alone. Filling must therefore add
  // just one cell to each row, both in column 1.
  const GridCellRecord tall{.rows = {0, 2}, .columns = {0, 1}};
  ASSERT_TRUE(GridRowInsertCell(grid.rows[0], tall));
  ASSERT_TRUE(CellGridFillUncovered(grid));
  ASSERT_EQ(grid.rows[0].size(), 2);
  ASSERT_EQ(grid.rows[1].size(), 1);
  EXPECT_EQ(grid.rows[1][0].across_columns, (Range{11, 20}));
  EXPECT_EQ(grid.rows[1][0].across_rows, (Range{31, 40}));

  // Pushed in directly, this cell claims column 1, already filled above, and column 2, which the
  // grid does not have.
  grid.rows[0].push_back({.rows = {0, 1}, .columns = {1, 3}});
  EXPECT_FALSE(CellGridFillUncovered(grid));
  EXPECT_FALSE(GridRowInsertCell(grid.rows[0], tall));
}

}  // namespace
}  // namespace layout
