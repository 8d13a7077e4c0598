/*
 * Checks when lines are enough for a table and that they are scanned only once. Small pictures
 * made of characters stand for the region, with '#' as a rule pixel, and go straight into
 * ExtractRulingLines without a page.
 */
#include "layout/generators/tables/grid/ruling_positions.h"

#include <gmock/gmock.h>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(RulingPositions, TellHowManyLinesMakeATable) {
  struct Case {
    const char* what;
    PictureRows picture;
    bool is_table, is_table_with_single_lines;
    size_t rows, columns;  // with single lines
  };
  // The accepted cross has its row at 2 of 6, inside the middle third, and the rejected one at 1.
  // In the picture of dots, three of four rows are dotted and dropped as a screen, while the nine
  // columns remain.
  const Case cases[] = {
      {"two lines each way", {"#####", "#...#", "#...#", "#####"}, true, true, 2, 2},
      {"rows alone", {"#####", ".....", "#####"}, false, true, 2, 0},
      {"a cross through the middle",
       {"...#....", "...#....", "########", "...#....", "...#....", "...#...."},
       false,
       true,
       1,
       1},
      {"a cross near the edge",
       {"...#....", "########", "...#....", "...#....", "...#....", "...#...."},
       false,
       false,
       1,
       1},
      {"a rule below a shaded head",
       {"+GGGGGGG", "........", "........", "........", "........", "########"},
       false,
       false,
       1,
       0},
      {"dots all over are no rulings",
       {"#.#.#.#.#.#.#.#.#", "#.#.#.#.#.#.#.#.#", "#.#.#.#.#.#.#.#.#", "................."},
       false,
       true,
       0,
       9},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      // Each request gets marks of its own. On shared ones, the second call would reuse the lines
      // of the first, without columns where the strict request had skipped them.
      test::TestMarks strict(c.picture, {.edition = edition}), lenient(c.picture, {.edition = edition});
      EXPECT_EQ(ExtractRulingLines(strict.region), c.is_table);
      EXPECT_EQ(ExtractRulingLines(lenient.region, {.accept_single_lines = true}),
                c.is_table_with_single_lines);
      EXPECT_EQ(lenient.region.rulings.rows().size(), c.rows);
      EXPECT_EQ(lenient.region.rulings.columns().size(), c.columns);
    }
  }
}

// Stages that changed the picture go on with the lines that were found, until they ask for new ones.
TEST(RulingPositions, AreFoundOnce) {
  test::TestMarks marks({"#####", "#...#", "#...#", "#####"});
  ASSERT_TRUE(ExtractRulingLines(marks.region));
  // Draws a rule across the whole third row. The next call must still report rows 0 and 3, and
  // only clearing the flag brings row 2 to light.
  marks.region.picture().Mark({0, 2, 5, 1}, kKeyRule);
  ExtractRulingLines(marks.region);
  EXPECT_THAT(marks.region.rulings.rows(), ElementsAre(0, 3));
  marks.region.rulings_extracted = false;
  ExtractRulingLines(marks.region);
  EXPECT_THAT(marks.region.rulings.rows(), ElementsAre(0, 2, 3));
}

}  // namespace
}  // namespace layout
