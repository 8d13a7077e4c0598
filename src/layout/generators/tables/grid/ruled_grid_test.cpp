#include "layout/generators/tables/grid/ruled_grid.h"

#include <gmock/gmock.h>

#include "testing/test_table.h"

namespace layout {
namespace {

// The grid with '+' for crossings, and the rulings that are drawn between them.
std::vector<std::string> DrawingOf(const SegmentGrid& segments) {
  if (segments.IsEmpty()) return {};
  std::vector<std::string> drawing(2 * segments.rows() - 1, std::string(2 * segments.columns() - 1, ' '));
  for (int row = 0; row < segments.rows(); ++row) {
    for (int column = 0; column < segments.columns(); ++column) {
      drawing[2 * row][2 * column] = '+';
      if (segments.IsDrawn(Axis::X, row, column)) drawing[2 * row][2 * column + 1] = '-';
      if (segments.IsDrawn(Axis::Y, row, column)) drawing[2 * row + 1][2 * column] = '|';
    }
  }
  return drawing;
}

TEST(RuledGrid, HasTheSegmentsThatAreDrawn) {
  const std::vector<std::string_view> drawing = {"+------+--------------+",  //
                                                 "|      | heading      |",  //
                                                 "| name +------+-------+",  //
                                                 "|      | 2021 | 2022  |",  //
                                                 "+------+------+-------+",  //
                                                 "| one  |  12  |  13   |",  //
                                                 "+------+------+-------+"};
  for (const Edition edition : kEditions) {
    test::TestTable table(drawing, {.edition = edition});
    ASSERT_TRUE(BuildRuledGrid(table.region));
    EXPECT_THAT(DrawingOf(table.region.segments), testing::ElementsAre("+-+-+-+",  //
                                                                       "| |   |",  //
                                                                       "+ +-+-+",  //
                                                                       "| | | |",  //
                                                                       "+-+-+-+",  //
                                                                       "| | | |",  //
                                                                       "+-+-+-+"));
  }
}

}  // namespace
}  // namespace layout
