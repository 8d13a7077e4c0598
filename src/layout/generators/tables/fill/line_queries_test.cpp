/*
 * Reads tables drawn as characters, where a row or column number is the index of a character. The
 * rulings go from the picture into the region, and the border info read from it answers the
 * queries. Some tests then add lines and ask again, to see that the answers follow and what the
 * region holds after the write-back. The last test works on bare ranges of text.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/clear_gaps.h"
#include "layout/generators/tables/fill/gap_pairs.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

// The first row has a column line that the others lack; the rule below the second is only begun.
const test::PictureRows kTable = {
    "#########################",  //
    "#.......#.......#.......#",  //
    "#.......#.......#.......#",  //
    "#.......#.......#.......#",  //
    "#########################",  //
    "#.......#...............#",  //
    "#.......#...............#",  //
    "#.......#...............#",  //
    "#########...............#",  //
    "#.......#...............#",  //
    "#.......#...............#",  //
    "#.......#...............#",  //
    "#########################",
};

// Members are initialised in the order of their declaration, so the rulings are extracted before
// `lines` reads the region. Swapping the two fields would read it too early.
struct Ruled : test::TestMarks {
  explicit Ruled(const test::PictureRows& rows, Edition edition = Edition::Full)
      : TestMarks(rows, {.edition = edition}), is_ruled(ExtractRulingLines(region)), lines(region) {}
  bool is_ruled;
  CJXQDFLR_BorderInfoData lines;
};

TEST(LineQueries, TellWhichLinesRunThroughABox) {
  Ruled table(kTable);
  ASSERT_TRUE(table.is_ruled);
  struct Case {
    const char* what;
    PixelRect box;
    std::vector<int> rows, columns;
  };
  // A box is left, top, width, height: {8, 4, 16, 8} spans columns 8 to 24 and rows 4 to 12. The
  // rule at row 8 ends at column 8, so it counts on the left but not there.
  const Case cases[] = {
      {"all", {0, 0, 24, 12}, {0, 4, 12}, {0, 8, 24}},
      {"first row", {0, 0, 24, 4}, {0, 4}, {0, 8, 16, 24}},
      {"below it, on the left", {0, 4, 8, 8}, {4, 8, 12}, {0, 8}},
      {"on the right", {8, 4, 16, 8}, {4, 12}, {8, 24}},
      {"nothing", {8, 4, 0, 0}, {}, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(CollectLinesInRect(table.lines, kRowLines, c.box), c.rows);
    EXPECT_EQ(CollectLinesInRect(table.lines, kColumnLines, c.box), c.columns);
  }
  EXPECT_FALSE(HasRuleInsideRect(table.lines, {9, 4, 15, 8}, false));
  EXPECT_TRUE(HasRuleInsideRect(table.lines, {0, 4, 24, 8}, false));
}

TEST(LineQueries, SeeALineThatHasGrown) {
  Ruled table(kTable);
  const PixelRect right{8, 4, 16, 8};
  EXPECT_THAT(CollectLinesInRect(table.lines, kRowLines, right), ElementsAre(4, 12));
  table.lines.AddRulingSegment(kRowLines, 8, std::nullopt, right.Columns());
  EXPECT_THAT(CollectLinesInRect(table.lines, kRowLines, right), ElementsAre(4, 8, 12));
}

// An added line divides what was measured before, goes back to the region, and one outside the picture does
// not.
TEST(Area, MeasuresAnewWhenALineIsAdded) {
  Ruled table(kTable);
  const Area right(table.lines, {}, {8, 4, 16, 8});
  EXPECT_EQ(right.Rows().size(), 1u);
  // Held as a reference across the change, so the check below fails if the area rewrites its list
  // in place.
  const std::vector<int>& before = right.Lines(kRowLines);
  EXPECT_TRUE(table.lines.AddRulingSegment(kRowLines, 6, 7.5f, {8, 24}));
  EXPECT_EQ(right.Rows().size(), 2u);
  EXPECT_THAT(before, ElementsAre(4, 12)) << "what was handed out stays";
  EXPECT_FLOAT_EQ(right.Rows()[0].PageBox()->bottom, 7.5f);

  // The picture ends at row 12 and column 24. Row 99 and a column line that goes down to 99 both
  // leave it, so neither may reach the region.
  table.lines.AddRulingSegment(kRowLines, 99, std::nullopt, {0, 24});
  table.lines.AddRulingSegment(kColumnLines, 12, std::nullopt, {0, 99});
  table.lines.WriteBack();
  EXPECT_THAT(table.region.rulings.rows(), ElementsAre(0, 4, 6, 8, 12));
  EXPECT_THAT(table.region.rulings.columns(), ElementsAre(0, 8, 16, 24));
}

TEST(GapPairs, FindWhatHeaderAndBodyShare) {
  // Region        2021        2022
  // South and West   9          11
  const CJXQDFLR_RangeList header{{0, 6}, {14, 18}, {26, 30}}, body{{0, 14}, {17, 18}, {28, 30}};
  // The blanks are 6 to 14 and 18 to 26 above, 14 to 17 and 18 to 28 below. The first ones merely
  // touch at 14, which leaves 18 to 26, a length of 8.
  const GapPairs pairs(header, body);
  ASSERT_EQ(pairs.pairs().size(), 1u);
  EXPECT_FLOAT_EQ(pairs.pairs()[0].shared.Length(), 8);
  // Next to a lone digit the blank is not as wide as it looks.
  EXPECT_EQ(ClearGaps(body, 2).Count(), 1);
}

}  // namespace
}  // namespace layout
