/*
 * Tests the comparisons of gaps between lines on small tables typed as text, where the position of
 * a character gives its place, and on lists of plain numbers. Most tests walk through a table of
 * named cases, and SCOPED_TRACE adds the name to a failure.
 */
#include <gtest/gtest.h>

#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_agreement.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "testing/typed_rows.h"

namespace layout {
namespace {

using test::TypedRow;
using test::TypedRows;

TEST(Divisions, TextAcrossAGapDividesOtherwise) {
  struct Case {
    const char* what;
    std::string_view a, b;
    bool a_keeps_b, b_keeps_a;  // nothing in the second runs across a gap of the first
  };
  const Case cases[] = {
      {"the same columns", "Name      Price", "Miller       12", true, true},
      {"text runs on", "Name      Price", "sold out today ", false, true},
      {"more columns", "Name      Price", "12  ab   7    9", true, false},
      {"half of the line", "Name      Price", "Miller         ", true, true},
      {"it sticks out on one side", "     Total     ", "Subtotal       ", false, false},
      {"nearly on it", " Subtotal      ", "Subtotal       ", true, true},
      {"beside it", "Name           ", "          Price", true, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const CJXQDFLR_RangeList a = TypedRow(c.a).cross_extents, b = TypedRow(c.b).cross_extents;
    // Checked in both directions because the relation is not symmetric: a line with more columns
    // keeps the gaps of the title, while the title runs across some of its gaps.
    EXPECT_EQ(IsDivisionCompatible(a, b), c.a_keeps_b);
    EXPECT_EQ(IsDivisionCompatible(b, a), c.b_keeps_a);
  }
}

TEST(Divisions, AlignedPiecesStandBelowEachOther) {
  struct Case {
    const char* what;
    std::string_view a, b;
    bool aligned, misaligned;
  };
  const Case cases[] = {
      {"inside each other", "Name   Price  Sum", "No     12     7  ", true, false},
      {"centred", "  a    Price  Sum", "Name    12     7 ", true, false},
      {"shifted", "Name   Price  Sum", "  Name   12     x", false, true},
      {"one runs across", "Name   Price  Sum", "Name of it    12 ", false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const CJXQDFLR_RangeList a = TypedRow(c.a).cross_extents, b = TypedRow(c.b).cross_extents;
    // Opposites in these cases, but separate functions, so both are checked.
    EXPECT_EQ(AreRangeListsAligned(a, b, 5), c.aligned);
    EXPECT_EQ(AreRangeListsMisaligned(a, b, 5), c.misaligned);
  }
  // The pieces together span 40..60, whose centre 50 is that of 0..100. Below, 30..50 has its
  // centre at 40.
  EXPECT_TRUE(AreExtentsCentred({{0, 100}}, {{40, 45}, {55, 60}}));
  EXPECT_FALSE(AreExtentsCentred({{0, 100}}, {{30, 35}, {45, 50}}));
}

TEST(SharedGaps, OnlyAChannelThroughAllLinesIsClear) {
  struct Case {
    const char* what;
    std::vector<std::string_view> lines;
    bool has_none;
  };
  // The last two cases share the same channel, two characters wide behind the names. It is too
  // narrow for two lines but enough once a third leaves it free.
  const Case cases[] = {
      {"columns", {"Name    Price", "Bolt       12", "Nut         7"}, false},
      {"running text", {"some of the  words", "here  leave gaps  ", "but not  in common"}, true},
      {"one line across", {"Name    Price", "sold out today", "Nut         7"}, true},
      {"two lines need twice the gap", {"Name  Price", "Bolt     12"}, true},
      {"three do not", {"Name  Price", "Bolt     12", "Nut       7"}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(HasNoCommonClearGap(TypedRows(c.lines)), c.has_none);
  }
  const CJXQDFLR_RangeList wide{{0, 10}, {40, 50}};
  // The gap 10..40 meets 12..38 here, which is narrower on both sides; in the next call, 9..41
  // encloses it.
  EXPECT_TRUE(LacksSharedWideGaps(wide, {{0, 12}, {38, 50}}, 5));
  EXPECT_FALSE(LacksSharedWideGaps(wide, {{0, 9}, {41, 50}}, 5));
  // The gaps are 9.5, 9.6 and 3 wide, and the threshold comes down from 10 to 9.6. Gaps of 6 and 7
  // leave it at 10.
  EXPECT_NEAR(RelaxGapThreshold({{0, 1}, {10.5f, 11}, {20.6f, 30}, {33, 40}}, 10), 9.6f, 0.001f);
  EXPECT_EQ(RelaxGapThreshold({{0, 1}, {7, 8}, {15, 16}}, 10), 10);
}

TEST(EdgeAlignment, MostLinesBeginAtTheEdge) {
  const std::vector<TableGridBand> rows =
      TypedRows({"Name    Price", "Bolt       12", "Nut         7", "Washer    120", "Nail        9"});
  EXPECT_TRUE(AreBandsAlignedAtTableEdge(rows, TextEnd::kStart, InnerGaps::kAllowed));
  // The same lines fail here because they leave a common gap between the names and the prices.
  EXPECT_FALSE(AreBandsAlignedAtTableEdge(rows, TextEnd::kStart, InnerGaps::kRefused));
  const CJXQDFLR_FloatRange prices = rows[0].cross_extents.Back();
  // The prices differ in length, so they share their right end but not their left one.
  EXPECT_TRUE(AreBandsAlignedInColumn(rows, prices, 10, TextEnd::kEnd));
  EXPECT_FALSE(AreBandsAlignedInColumn(rows, prices, 10, TextEnd::kStart));

  struct Case {
    std::vector<bool> flags;
    int count;
    bool mostly;
  };
  // `count` is the number of flags that should be set, not the size: seven flags with clear ends
  // pass for 5. A hole inside the run fails, as do four flags for 5.
  const Case cases[] = {
      {{1, 1, 1, 1, 1}, 5, true}, {{0, 1, 1, 1, 1, 1, 0}, 5, true}, {{1, 1, 0, 1, 1}, 5, false},
      {{1, 1, 1, 1}, 5, false},   {{0, 1, 1, 1, 0}, 3, true},
  };
  for (const Case& c : cases) EXPECT_EQ(IsFlagRunMostlySet(c.flags, c.count), c.mostly) << &c - cases;
}

TEST(RowAgreement, AQuarterMayDiffer) {
  const auto rows = [](int count) {
    CJXQDFLR_RangeList list;
    for (int i = 0; i < count; ++i) list.InsertRange({20.0f * i, 20.0f * i + 10});
    return list;
  };
  // A quarter of the first list's 8 is 2, so 6 and 10 pass, and the union of 10 as well. Below, 5
  // differs by 3.
  EXPECT_TRUE(AreRowListsConsistent(std::vector{rows(8), rows(6), rows(10)}));
  EXPECT_FALSE(AreRowListsConsistent(std::vector{rows(8), rows(5)}));
  EXPECT_FALSE(AreRowListsConsistent(std::vector{rows(8)}));
  // Seven pieces would be enough, but 0..30 runs across the first list's gap at 10..20.
  EXPECT_FALSE(AreRowListsConsistent(
      std::vector{rows(8), {{0, 30}, {40, 50}, {60, 70}, {80, 90}, {100, 110}, {120, 130}, {140, 150}}}));
}

}  // namespace
}  // namespace layout
