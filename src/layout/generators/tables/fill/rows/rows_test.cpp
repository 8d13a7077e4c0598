/*
 * Draws small tables, has their missing row lines found, and compares the number of rows or row
 * lines with what a reader would count. Most tables are given as text drawings, which FillTable
 * turns into a region and a fill; the others are set on a page point by point, where exact
 * positions matter. The tests run either FillRows on one area, or CompleteRulings or
 * FillRuledTable on a whole ruled table. Each test goes through all of `kEditions` and expects the
 * same result from each. Filling changes the table, so every run builds its own.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/read_fill.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;
using Drawing = std::vector<std::string_view>;

struct FillTable {
  // The default kind matters: BuildStripRowSeparators tries BuildRowsFromNumbers only for tables
  // that are not `kRuled`.
  explicit FillTable(const Drawing& drawing, Edition edition, TableKind kind = TableKind::kHalfRuled)
      : table(drawing, {.edition = edition}, kind), fill(table.region) {
    // All three boxes cover the whole table. The row rules compare a strip with them:
    // SeparateHeaderRow works only on a strip equal to `fill_box`, and a thin header is sought at
    // the top of `pass_box`.
    fill.table_box = fill.fill_box = fill.pass_box = fill.lines.TableBox();
  }
  Area All() { return fill.All(); }
  // How many lines of the drawing each row takes.
  std::vector<int> RowHeights() {
    // Two units of height make one line of the drawing, and an odd height is rounded up: 3 and 4
    // both give 2, 5 gives 3.
    std::vector<int> heights;
    for (const Area& row : All().Rows()) heights.push_back((row.Height() + 1) / 2);
    return heights;
  }

  // Must stay before `fill`, which is built from its region: members are initialised in the order
  // of their declaration.
  test::TestTable table;
  test::ReadFill fill;
};

// `what` is printed with a failure, and `rows` is the number expected after filling.
struct RowCase {
  const char* what;
  Drawing drawing;
  size_t rows;
};

// The cases pull against each other, so a rule loosened for one is likely to break another.
// "wrapped text, and no room" has 6 lines of text but 4 rows, as only 4 lines have an entry in
// every column. The year alone in its line is a row, though, which makes 5, while the 3 lines of
// the address remain one row because the label stands beside the first only.
TEST(FillRows, ARowIsARecordAndNotALineOfText) {
  const RowCase cases[] = {
      {"a line each",
       {"+----------+-------+------+",  //
        "| Bolt     |  12   |  M8  |",  //
        "|          |       |      |",  //
        "| Nut      |   7   |  M9  |",  //
        "|          |       |      |",  //
        "| Washer   |  31   |  M8  |",  //
        "+----------+-------+------+"},
       3},
      {"wrapped text, and room between the rows",
       {"+----------+-------+------+",  //
        "| Bolt in  |  12   |  M8  |",  //
        "| steel    |       |      |",  //
        "|          |       |      |",  //
        "| Nut      |   7   |  M9  |",  //
        "|          |       |      |",  //
        "| Washer   |  31   |  M8  |",  //
        "| of brass |       |      |",  //
        "|          |       |      |",  //
        "| Screw    |  14   |  M4  |",  //
        "+----------+-------+------+"},
       4},
      {"wrapped text, and no room",
       {"+----------+-------+------+",  //
        "| Bolt in  |  12   |  M8  |",  //
        "| steel    |       |      |",  //
        "| Nut      |   7   |  M9  |",  //
        "| Washer   |  31   |  M8  |",  //
        "| of tin   |       |      |",  //
        "| Screw    |  14   |  M4  |",  //
        "+----------+-------+------+"},
       4},
      {"labels of some lines, wide apart",
       {"+----------+----------+----------+",  //
        "| Bolts,   | Leeds    | green    |",  //
        "| nuts     |          |          |",  //
        "| & pins   |          |          |",  //
        "|          |          |          |",  //
        "|          |          |          |",  //
        "| Large    | Derby    | purple   |",  //
        "| rings    |          |          |",  //
        "+----------+----------+----------+"},
       2},
      {"numbers between a title and a rule",
       {"+----------+--------+--------+",  //
        "|          |        |        |",  //
        "| Harbour  | Fresh  | Sold   |",  //
        "| All      |  1921  |  7867  |",  //
        "| Mean     |  1951  |  2063  |",  //
        "|          |        |        |",  //
        "+----------+--------+--------+",  //
        "| North    |  1925  |  7442  |",  //
        "|          |        |        |",  //
        "| South    |  1924  |  6204  |",  //
        "|          |        |        |",  //
        "| West     |  1903  |  5426  |",  //
        "+----------+--------+--------+"},
       6},
      {"numbers in front",
       {"+---+------------+-------+",  //
        "| 1 | Bolt in    |  12   |",  //
        "|   | steel      |       |",  //
        "| 2 | Nut        |   7   |",  //
        "| 3 | Washer     |  31   |",  //
        "|   | of brass   |       |",  //
        "+---+------------+-------+"},
       3},
      {"texts that run on, with much room between their lines",
       {"+------------------+-----------------------+",  //
        "| Names and other  | The name of a person, |",  //
        "|                  |                       |",  //
        "| data             | and their address     |",  //
        "+------------------+-----------------------+"},
       1},
      {"a year in the middle, above the rows that it goes for",
       {"+---------+---------------+-----+",  //
        "| Chair   |          57 % |  18 |",  //
        "|         |               |     |",  //
        "| Desk    |          41 % |  12 |",  //
        "|         |               |     |",  //
        "|         |   2023        |     |",  //
        "|         |               |     |",  //
        "| Clock   |          86 % |  10 |",  //
        "|         |               |     |",  //
        "| Lamp    |          14 % |  27 |",  //
        "+---------+---------------+-----+"},
       5},
      {"a label beside a block of text",
       {"+-----------+--------------+",  //
        "| Address   | 14 Mill Lane |",  //
        "|           | Leeds        |",  //
        "|           | England      |",  //
        "+-----------+--------------+"},
       1},
  };
  for (const Edition edition : kEditions) {
    for (const RowCase& c : cases) {
      SCOPED_TRACE(c.what);
      FillTable table(c.drawing, edition);
      FillRows(table.fill, table.All());
      // The area is asked for again, so that the rows are counted after the filling.
      EXPECT_EQ(table.All().Rows().size(), c.rows);
    }
  }
}

// The last text touches the rule below it, and shares its row of pixels.
TEST(FillRows, TextAtTheLastRuleHasARowOfItsOwn) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    // The lowest text has its baseline at 99.7, only 0.7 above the bottom rule at 99.
    constexpr float kTop = 250.5f, kBottom = 99;
    for (const float y : {kTop, kBottom}) page.Line({50, y}, {351, y});
    for (const float x : {50.5f, 150.5f, 250.5f, 350.5f}) page.Line({x, kBottom}, {x, kTop});
    // Baselines at 99.7, 139.7, 179.7 and 219.7 give four rows, with no rule drawn between them.
    for (int row = 0; row < 4; ++row) {
      for (const float x : {70.0f, 170.0f, 270.0f})
        page.Text("cell", {.x = x, .y = 99.7f + 40 * static_cast<float>(row), .size = 6});
    }
    test::PageTable table(page, TableKind::kHalfRuled);
    // Without FillTable the steps are taken by hand, and their order counts: the fill is made from
    // the region once its lines are extracted, and the boxes are set from the lines of the fill.
    // ASSERT stops the test at a failed step, as the count would then say nothing.
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    fill.fill_box = fill.pass_box = fill.lines.TableBox();
    FillRows(fill, fill.At(fill.fill_box));
    EXPECT_EQ(fill.At(fill.fill_box).Rows().size(), 4u);
  }
}

// A ruled table in which some lines between rows are missing.
TEST(CompleteRulings, TextsSideBySideShowTheRowsOfARuledTable) {
  // Both drawings have four ruled strips and differ only in the second. There "Nut" has entries
  // beside it and makes a fifth row, while "of tin" stands alone and continues the text above it.
  const RowCase cases[] = {
      {"two rows in one strip",
       {"+--------+-------+------+",  //
        "| Name   | Price | Size |",  //
        "+--------+-------+------+",  //
        "| Bolt   |  12   |  M8  |",  //
        "|        |       |      |",  //
        "| Nut    |   7   |  M9  |",  //
        "+--------+-------+------+",  //
        "| Screw  |  14   |  M4  |",  //
        "+--------+-------+------+",  //
        "| Washer |  31   |  M8  |",  //
        "+--------+-------+------+"},
       5},
      {"wrapped text",
       {"+--------+-------+------+",  //
        "| Name   | Price | Size |",  //
        "+--------+-------+------+",  //
        "| Bolt   |  12   |  M8  |",  //
        "| of tin |       |      |",  //
        "+--------+-------+------+",  //
        "| Screw  |  14   |  M4  |",  //
        "+--------+-------+------+",  //
        "| Washer |  31   |  M8  |",  //
        "+--------+-------+------+"},
       4},
  };
  for (const Edition edition : kEditions) {
    for (const RowCase& c : cases) {
      SCOPED_TRACE(c.what);
      // The kind is given here, since the default would make it a half-ruled table.
      FillTable table(c.drawing, edition, TableKind::kRuled);
      CompleteRulings(table.fill);
      EXPECT_EQ(table.All().Rows().size(), c.rows);
    }
  }
}

// The lines of both cells stand side by side, but those of a list are no rows.
TEST(CompleteRulings, AListStaysInItsCell) {
  const char* const skills[] = {"• Planning", "• Thinking", "• Writing", "• Talking"};
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    // Four rules make three strips: the head from 220 to 250, and two of 90 points for the lists.
    for (const float y : {40.0f, 130.0f, 220.0f, 250.0f}) page.Line({50, y}, {350, y});
    for (const float x : {50.0f, 200.0f, 350.0f}) page.Line({x, 40}, {x, 250});
    page.Text("Role", {.x = 60, .y = 231, .size = 10});
    page.Text("Skills", {.x = 210, .y = 231, .size = 10});
    for (const float top : {205.0f, 115.0f}) {
      for (int i = 0; i < 4; ++i) {
        // The baselines are 205, 185, 165 and 145 in the upper strip, and 115, 95, 75 and 55 in
        // the lower one. Both columns use the same ones, so by position alone they look like four
        // rows each.
        const float y = top - 20 * static_cast<float>(i);
        page.Text("Identify needs", {.x = 60, .y = y, .size = 10});
        page.Text(skills[i], {.x = 210, .y = y, .size = 10});
      }
    }
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    // This runs on the region itself, so the result is read from its rulings and not from a fill.
    FillRuledTable(table.region);
    // These are lines, not rows: the four drawn ones and no more. Any line between the items would
    // raise the number.
    EXPECT_EQ(table.region.rulings.rows().size(), 4u);
  }
}

// A tax invoice: buyer, items, sum, seller. The items have no lines between them.
TEST(CompleteRulings, ItemsOfAnInvoiceGetRows) {
  constexpr std::array<float, 5> kRows{250, 210, 110, 80, 40};
  // The number of cells in each row, from the top; a row of n cells gets n + 1 column lines.
  constexpr std::array<int, 4> kColumns{4, 8, 2, 4};
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    for (const float y : kRows) page.Line({39.5f, y}, {360.5f, y});
    for (size_t row = 0; row < kColumns.size(); ++row) {
      for (int i = 0; i <= kColumns[row]; ++i) {
        // Column lines do not go on from row to row.
        const float inner = i > 0 && i < kColumns[row] ? 7.0f * static_cast<float>(row % 2) : 0;
        const float x = 40 + 320 * static_cast<float>(i) / static_cast<float>(kColumns[row]) + inner;
        page.Line({x, kRows[row + 1]}, {x, kRows[row]});
      }
    }
    page.Ideographs(u"纳税人识别号", {.x = 45, .y = 230, .size = 8});
    // The items stand at 114, 143, 172 and 201, all within the strip from 110 to 210.
    for (int item = 0; item < 4; ++item) {
      for (int i = 0; i < 8; ++i) {
        // Lines of the first row would run through them.
        const float x = std::min(62 + 40 * static_cast<float>(i), 335.0f);
        page.Text("1234", {.x = x, .y = 114 + 29 * static_cast<float>(item), .size = 9});
      }
    }
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    // Taken before the call, so that the test counts only what is added to the drawn lines.
    const size_t drawn = fill.lines.Separators(kRowLines).size();
    EXPECT_FALSE(CompleteRulings(fill));
    // Four items need three lines between them. They are added although the call returns false, so
    // its result doesn't tell whether lines were found.
    EXPECT_EQ(fill.lines.Separators(kRowLines).size(), drawn + 3);
  }
}

}  // namespace
}  // namespace layout
