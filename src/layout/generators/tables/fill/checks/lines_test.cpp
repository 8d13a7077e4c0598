/*
 * Tests the checks that judge lines of text by their place: in a cell, against one another, and
 * against the position of a column line. Bands typed as strings give most of the input, so the
 * spaces in a string decide where its gaps lie. The number test lays out real text elements on a
 * page and builds its bands from them.
 */
#include <gtest/gtest.h>

#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "testing/test_page.h"
#include "testing/typed_rows.h"

namespace layout {
namespace {

using test::TypedRows;

TEST(LineChecks, LinesStandAtTheTopOrInTheMiddle) {
  // The lines are 20 apart, from 1000 down.
  struct Case {
    const char* what;
    std::vector<std::string_view> lines;
    CJXQDFLR_FloatRange cell;
    LinePlacement placement;
  };
  const Case cases[] = {
      {"none", {}, {900, 1010}, LinePlacement::kNoLine},
      {"one in the middle", {"a"}, {984, 1006}, LinePlacement::kMiddle},
      {"two at the top", {"a", "b"}, {900, 1010}, LinePlacement::kTop},
      {"two in the middle", {"a", "b"}, {930, 1040}, LinePlacement::kMiddle},
      {"two at the bottom", {"a", "b"}, {960, 1100}, LinePlacement::kUnclear},
      {"too many", {"a", "b", "c", "d"}, {900, 1040}, LinePlacement::kUnclear},
  };
  for (const Case& c : cases) {
    // The y axis goes up, so lo is the bottom of the cell. Lines at 1000 and 980 are near the top
    // of a cell from 900 to 1010.
    EXPECT_EQ(ClassifyBandsVerticalPlacement(TypedRows(c.lines), {0, 100, c.cell.lo, c.cell.hi}), c.placement)
        << c.what;
  }
}

// Lines of all content are given without the size of their characters.
TEST(LineChecks, ALongNumberOnTwoLinesIsOne) {
  struct Case {
    std::string_view first, second;
    bool is_number;
  };
  const Case cases[] = {
      {"1234567", "890", true}, {"12345", "6789", false}, {"1234567", "Sum", false}, {"123", "456", false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.first);
    test::TestPage page(200, 200);
    const auto right_aligned = [&](std::string_view text, float y) {
      // Five units further left per character gives both lines the same right end: seven digits
      // start at 65, three at 85.
      page.Text(text, {.x = 100 - 5 * static_cast<float>(text.size()), .y = y, .size = 10});
    };
    right_aligned(c.first, 100);
    right_aligned(c.second, 84);
    std::vector<TableGridBand> lines = BuildRowBandsFromElements(page.Elements());
    ASSERT_EQ(lines.size(), 2u);
    for (TableGridBand& line : lines) line.char_width = line.char_height = 10;
    // The first line starts 25 from the left side of the cell with seven digits, and 35 with five.
    EXPECT_EQ(IsNumberWrappedAcrossBands(lines, {40, 102}), c.is_number);
  }
}

TEST(LineChecks, ARowLineNeedsRoom) {
  const std::vector<TableGridBand> lines = TypedRows({"Name  12", "", "Nut    7", "a"});
  EXPECT_TRUE(AreBandsSimilarSeparateLines(lines[0], lines[2]));
  EXPECT_FALSE(AreBandsSimilarSeparateLines(lines[2], lines[0])) << "upper one first";
  // An empty string keeps its place in the list, so here the lines are neighbours, while above a
  // blank line lies between them.
  EXPECT_FALSE(AreBandsSimilarSeparateLines(lines[0], TypedRows({"", "Nut    7"})[1])) << "no room";
  EXPECT_FALSE(AreBandsSimilarSeparateLines(lines[0], lines[3])) << "much shorter";
}

TEST(LineChecks, AColumnLineMustNotCrossText) {
  std::vector<TableGridBand> lines = TypedRows({"  12", "   7", "  50"});
  for (TableGridBand& line : lines) line.char_height = 14;
  // The first row of two_in_one, from 1004 to 964, holds two lines of text.
  const std::vector<float> rows{1004, 984, 964, 940}, two_in_one{1004, 964, 950, 940};
  EXPECT_TRUE(RowBandsClearOfPosition(lines, rows, 15));
  EXPECT_FALSE(RowBandsClearOfPosition(lines, rows, 25));
  EXPECT_FALSE(RowBandsClearOfPosition(lines, two_in_one, 15));

  const std::vector<TableGridBand> text =
      TypedRows({"some words", "go on here", "one   gaps", "then no   ", "more words"});
  EXPECT_FALSE(HasNoLoneGapInLineRun(text, {800, 1100}, 45));
  EXPECT_TRUE(HasNoLoneGapInLineRun(std::span(text).subspan(2, 1), {800, 1100}, 45));
}

}  // namespace
}  // namespace layout
