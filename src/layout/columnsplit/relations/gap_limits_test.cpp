/*
 * Checks the limits at three depths. The functions of a font size and TestSpanAgainstProfile get
 * plain numbers, and the thresholds of a region get a bare context with two fields set. The limit
 * between two columns gets a drawn region, from which LimitOf takes the two strips and the gap
 * between them.
 */
#include "layout/columnsplit/relations/gap_limits.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "testing/column_region.h"
#include "testing/test_region.h"
#include "testing/test_tree.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;

TEST(GapLimits, GrowMoreSlowlyThanTheFont) {
  struct Case {
    float size, limit, tolerance, capped;
  };
  // The last column is two fifths of the size at 10 and 12, but only a fifth from 40 on: 4 for
  // size 10, 16 for size 80.
  constexpr Case kCases[] = {
      {10, 12, 4.5f, 4}, {12, 12.6f, 5.4f, 4.8f}, {20, 15, 8, 6},
      {40, 36, 16, 8},   {80, 45, 32, 16},        {100, 50, 40, 20},
  };
  for (const Case& c : kCases) {
    SCOPED_TRACE(c.size);
    EXPECT_NEAR(GetSizeScaledGapLimit(c.size), c.limit, 1e-4);
    EXPECT_NEAR(GetScaledGapTolerance(c.size, GapTolerance::kWide), c.tolerance, 1e-4);
    EXPECT_NEAR(GetCappedSizeTolerance(c.size, 0), c.capped, 1e-4);
  }
}

TEST(GapLimits, OfARegionFollowItsLines) {
  test::TestTree tree;
  ColumnContext region(tree.Leaf(StructureType::kGroup), WritingDirection::kLeftToRight);
  region.base_unit = 10;
  struct Case {
    float line_gap, wide, large;
  };
  // The two thresholds cross: at a line gap of 3 the large one is far below the wide one, 8.5
  // against 20, and at 30 it lies above, 42 against 40.
  for (const Case& c : {Case{3, 20, 8.5f}, {15, 30, 21}, {30, 40, 42}}) {
    region.line_gap = c.line_gap;
    EXPECT_EQ(GetWideGapThreshold(region), c.wide) << c.line_gap;
    EXPECT_EQ(GetLargeGapThreshold(region), c.large) << c.line_gap;
  }
}

TEST(GapLimits, AGapIsHeldAgainstThoseBesideIt) {
  // The gaps are 4, 20 and 8 wide. Three times the 8 is 24, which 20 does not reach, while three
  // times the 4 is 12, so kEither passes where kBoth fails.
  const CJXQDFLR_RangeList profile({{0, 10}, {14, 20}, {40, 50}, {58, 60}});
  const CJXQDFLR_FloatRange gap{20, 40};
  EXPECT_TRUE(TestSpanAgainstProfile(profile, gap, GapSides::kBoth, 1.5f, false));
  EXPECT_FALSE(TestSpanAgainstProfile(profile, gap, GapSides::kBoth, 3, false))
      << "8 units are nearly a third";
  EXPECT_TRUE(TestSpanAgainstProfile(profile, gap, GapSides::kEither, 3, false));
  // The gap from 10 to 14 is the first one, so nothing lies before it and the fallback comes back
  // unchanged.
  for (const bool fallback : {true, false}) {
    EXPECT_EQ(TestSpanAgainstProfile(profile, {10, 14}, GapSides::kBefore, 1, fallback), fallback);
  }
}

// The gap that a column needs beside its neighbour.
float LimitOf(const std::vector<std::string_view>& drawing, Edition edition) {
  test::TestRegion drawn(drawing, {.edition = edition, .order = test::PaintingOrder::kColumnByColumn});
  ColumnContext& region = Prepared(drawn.section());
  const ColumnStrips& columns = GapContextStrips(region, Axis::X);
  // NaN compares false with everything, so a drawing that does not yield two columns fails the
  // expectations below.
  if (columns.Count() != 2) return kNaN;
  return GetBlockPairGapLimit(region, columns.items[0], columns.items[1], columns.ranges.GapAt(0),
                              region.box.Width(), GapTolerance::kWide, kDefaultFontSize);
}

TEST(GapLimits, ShortTextsNeedMoreThanLongColumns) {
  for (const Edition edition : kEditions) {
    const std::vector<std::string_view> row{"several words   several words"};
    const float short_texts = LimitOf(row, edition);
    // The same row twelve times over: the words and the gap stay alike, and only the height of the
    // columns grows.
    const float long_columns = LimitOf(std::vector<std::string_view>(12, row[0]), edition);
    EXPECT_GT(short_texts, 2 * long_columns);
    EXPECT_LT(long_columns, 6);
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
