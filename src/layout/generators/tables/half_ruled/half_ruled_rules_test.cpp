/*
 * Checks single gates, line repairs and frame tests of half-ruled tables on small pictures drawn
 * as text, where a '#' is a rule pixel, 'T' text and 'G' shading. RuledMarks turns such rows into
 * a region and extracts its rulings, and each test then calls one function directly instead of
 * running the generator. Many tests pair two inputs that differ by a pixel or so, one on each side
 * of a limit, so changing a threshold shows up here first.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/half_ruled/entry_gates.h"
#include "layout/generators/tables/half_ruled/frame_shapes.h"
#include "layout/generators/tables/half_ruled/outer_frame.h"
#include "layout/generators/tables/half_ruled/ruling_quality.h"
#include "layout/generators/tables/half_ruled/surroundings.h"
#include "layout/generators/tables/region_queries.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;
using test::RowsOf;
using testing::ElementsAre;

// A picture with its rulings found.
struct RuledMarks : test::TestMarks {
  // Uses the same option as the generator's own step, so single lines are kept. The result is not
  // looked at; a picture without rulings would show up in the expectations.
  explicit RuledMarks(const PictureRows& rows, Edition edition = Edition::Full)
      : TestMarks(rows, {.edition = edition}, TableKind::kHalfRuled) {
    ExtractRulingLines(region, {.accept_single_lines = true});
  }
  PixelRect Lines() const { return MeasureGridExtent(region.picture(), region.rulings.positions); }
};

// Rule(3, 5) gives "###..". The length must not exceed the width, as the count of dots would be
// negative.
std::string Rule(int length, int width) {
  return std::string(length, '#') + std::string(width - length, '.');
}

TEST(HalfRuledGates, ThinStripNeedsRulesAtItsEdgesOrBetweenTexts) {
  // Only the lower edge differs: two pixels may be missing.
  for (const auto& [bottom, passes] : {std::pair{58, true}, std::pair{57, false}}) {
    // The upper rule lacks one pixel in both cases. The lower one lacks two of 60, which is still
    // accepted, or three, which is not.
    PictureRows rows{Rule(59, 60), std::string(60, '.'), std::string(60, '.'), Rule(bottom, 60)};
    for (const int column : {0, 20, 40}) {
      for (std::string& row : rows) row[column] = '#';
    }
    RuledMarks strip(rows);
    // Two texts with no rule between them.
    strip.region.elements = {};
    test::TestTable words({"one    two"}, {}, TableKind::kHalfRuled);
    EXPECT_EQ(CheckThinStrip(strip.region), true);  // without texts there is no gap
    strip.region.elements = words.region.elements;
    EXPECT_EQ(CheckThinStrip(strip.region), passes);
  }
}

TEST(HalfRuledGates, ARuleBesideTheTextIsNoSide) {
  // The upright rule is in column 29. Rows of 27 pixels end at column 26 and leave two blank ones
  // before it, so it stands alone; rows of 30 reach it.
  for (const int length : {27, 30}) {  // of the rows
    PictureRows rows(12, Rule(0, 30));
    for (const int row : {2, 5, 9}) rows[row] = Rule(length, 30);
    for (std::string& row : rows) row[29] = '#';
    EXPECT_EQ(HasRuleInMargin(RuledMarks(rows).region), length < 30);
  }
}

TEST(HalfRuledLines, ShortBreaksCloseButCellsThatSpanStayOpen) {
  RuledMarks broken({
      "##########",
      "..#.......",
      "..........",
      "..#.......",
      "..#.......",
      "..#.......",
      "##########",
      "..#.......",
      "..#.......",
      "..........",
      "..........",
      "..........",
      "..#.......",
      "..#.......",
      "..#.......",
      "##########",
  });
  CloseRulingBreaks(broken.region);
  // Row 10 is the middle of the blank rows 9 to 11 in column 2.
  const PictureRows rows = RowsOf(broken.region.picture());
  EXPECT_EQ(rows[2], "..#.......");   // one pixel was missing
  EXPECT_EQ(rows[10], "..........");  // three blank ones are a gap
}

TEST(HalfRuledLines, ThreeLinesAreNoTableAroundAWideBlank) {
  // The last rule is at row 11 or 12, after 8 or 9 blank rows. The numbers passed on are the solid
  // lines per direction: with three rows and no column the blank decides, with one solid column it
  // no longer does.
  for (const auto& [blank, passes] : {std::pair{8, true}, std::pair{9, false}}) {
    PictureRows rows{"######", "TT..TT", "######"};
    rows.insert(rows.end(), blank, "......");
    rows.push_back("######");
    RuledMarks marks(rows);
    EXPECT_EQ(CheckThreeLineGrid(marks.region, {3, 0}), passes);
    EXPECT_TRUE(CheckThreeLineGrid(marks.region, {3, 1}));
  }
}

TEST(HalfRuledFrame, MissingSidesAreAdded) {
  RuledMarks open({"########", "..#..#..", "########", "..#..#..", "########"});
  // The rows already lie on the upper and lower edge. Only the sides are open, so columns 0 and 7
  // are new while 2 and 5 stay.
  ASSERT_TRUE(CompleteOuterFrame(open.region));
  EXPECT_THAT(open.region.rulings.rows(), ElementsAre(0, 2, 4));
  EXPECT_THAT(open.region.rulings.columns(), ElementsAre(0, 2, 5, 7));
}

TEST(HalfRuledFrame, LinesBesideTheEdgeMoveThere) {
  RuledMarks inset({"........", ".######.", ".#....#.", ".#....#.", ".######.", "........"});
  // The frame is one pixel inside a picture of 8 by 6, and each call moves the lines of one
  // direction.
  for (const Axis axis : base::kAxes) SnapEdgeRulingsToBorder(inset.region, axis);
  EXPECT_THAT(inset.region.rulings.rows(), ElementsAre(0, 5));
  EXPECT_THAT(inset.region.rulings.columns(), ElementsAre(0, 7));
}

// A column beyond the rulings may be shaded in the full edition.
TEST(HalfRuledFrame, ThinMarginsWithoutTextAreFilled) {
  for (const Edition edition : kEditions) {
    for (const auto& [margin, passes] :
         {std::pair{'.', true}, std::pair{'G', edition == Edition::Full}, std::pair{'T', false}}) {
      // The rulings fill columns 0 to 39 of 41, which leaves column 40 as a margin one pixel wide,
      // filled from top to bottom with the character under test.
      PictureRows rows(12, Rule(40, 40) + margin);
      for (int row = 1; row < 11; ++row) rows[row] = "#" + std::string(38, '.') + "#" + margin;
      RuledMarks marks(rows, edition);
      EXPECT_EQ(LineBoxFillsRegion(marks.region, {0, 0, 40, 12}), passes) << margin;
    }
  }
}

TEST(HalfRuledShapes, TilesAlternateBetweenTheEdgesOfAStrip) {
  const std::string long_run = "########", gap = "........";
  PictureRows tiles{long_run + gap + long_run, long_run + gap + long_run, gap + long_run + gap};
  RuledMarks strip(tiles);
  // The strip test wants a line on each of the four edges, so the positions are set by hand
  // instead of relying on what was extracted.
  strip.region.rulings.positions = {{0, 2}, {0, 23}};
  EXPECT_TRUE(IsAlternatingStripPattern(strip.region));
  // The last row now has a second piece at column 0, for which the first row has no gap.
  strip.region.picture().Mark({0, 2, 1, 1}, kKeyRule);
  EXPECT_FALSE(IsAlternatingStripPattern(strip.region));
}

TEST(HalfRuledSurroundings, TextInAMarginCountsBesideARuledEdge) {
  struct Case {
    const char* what;
    PictureRows rows;
    PixelRect lines;
    bool is_free;
  };
  // The box of the lines is three rows high in a picture of five, so the two rows below it are the
  // margin. The third case has the text of the first, but the rule above it is broken off after
  // two pixels.
  const Case cases[] = {
      {"text below a rule",
       {"########", "#......#", "########", "TTTT....", "........"},
       {0, 0, 8, 3},
       false},
      {"little text", {"########", "#......#", "########", "T.......", "........"}, {0, 0, 8, 3}, true},
      {"below an open edge",
       {"########", "#......#", "##......", "TTTT....", "........"},
       {0, 0, 8, 3},
       true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(CheckMarginStrips(RuledMarks(c.rows).region.picture(), c.lines), c.is_free);
  }
}

TEST(HalfRuledSurroundings, ABlockThatFillsTheWidthIsDetached) {
  // The frame starts at row 2, below a row with text and a blank one, and reaches the last row,
  // 40. The expected box is therefore 39 rows high.
  PictureRows rows(41, "#........#");
  rows[2] = rows[20] = rows.back() = "##########";
  rows[0] = "....T.....";
  rows[1] = "..........";
  RuledMarks marks(rows);
  EXPECT_EQ(FindDetachedBlock(marks.region), (PixelRect{0, 2, 10, 39}));
  marks.region.picture().Mark({0, 0, 1, 2}, kKeyRule);  // now the frame reaches the top
  EXPECT_EQ(FindDetachedBlock(marks.region), std::nullopt);
}

}  // namespace
}  // namespace layout
