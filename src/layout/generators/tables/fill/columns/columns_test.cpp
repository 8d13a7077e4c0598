/*
 * Runs the search for missing columns on tables drawn in characters and compares how many cells
 * each row has afterwards. Building a SearchedTable does all the work: it reads the lines,
 * completes the frame, sets the boxes that the search goes by and starts it, so that a test only
 * has to count. The cases of both tests are run in each edition.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/half_ruled/outer_frame.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAreArray;

// A table as it is when its columns are sought.
struct SearchedTable {
  explicit SearchedTable(const std::vector<std::string_view>& drawing, Edition edition = Edition::Full)
      : table(drawing, {.edition = edition}, TableKind::kHalfRuled), fill(Prepared(table.region)) {
    // The fatal assertions of the test library return from the function they stand in, which a
    // constructor does not allow. An exception fails the test instead.
    if (!BuildElementRowMap(fill)) throw std::runtime_error("nothing is drawn");
    // The boxes must be set before the search: its rules compare rows and strips with fill_box,
    // for instance to tell which row is the last.
    fill.table_box = fill.fill_box = fill.pass_box = fill.lines.TableBox();
    fill.pass_top_row = fill.table_box.y;
    TallyFillEdges(fill);
    DetectColumnSeparators(fill, fill.At(fill.table_box));
  }
  // Called while `fill` is being initialised, so that the lines and the completed frame are in the
  // region before the Fill is built from it. It hands back the same region, not a copy.
  static TableRegion& Prepared(TableRegion& region) {
    ExtractRulingLines(region);
    CompleteOuterFrame(region);
    return region;
  }

  // The number of cells in each row between drawn lines.
  std::vector<size_t> Cells() const {
    std::vector<size_t> cells;
    // The two sides of the table are among the lines of a row, so five lines make four cells.
    for (const Area& row : fill.At(fill.table_box).Rows())
      cells.push_back(row.Lines(kColumnLines).size() - 1);
    return cells;
  }

  // Must stay above `fill`, whose initialiser uses the region of this table.
  test::TestTable table;
  Fill fill;
};

struct SearchCase {
  const char* what;
  std::vector<std::string_view> drawing;
  // One number for each row, from the top. The length is compared too, so a row line too many or
  // too few fails the case just as a wrong count does.
  std::vector<size_t> cells;
};

void ExpectCells(std::span<const SearchCase> cases) {
  for (const Edition edition : kEditions) {
    for (const SearchCase& c : cases) {
      SCOPED_TRACE(c.what);
      EXPECT_THAT(SearchedTable(c.drawing, edition).Cells(), ElementsAreArray(c.cells));
    }
  }
}

TEST(ColumnSearch, FindsColumnsThatNobodyDrew) {
  // Rows lie between rules and not between lines of text: the first drawing has four lines of text
  // but three rules, hence two numbers. A title left out must not cost the header its cell. In the
  // numbered list all rows share the gap behind the number, and still it makes no column.
  const SearchCase cases[] = {
      {"three rules",
       {"------------------------------------", "  Region          2021        2022  ",
        "------------------------------------", "  North             12          15  ",
        "  South              9          11  ", "  West             110          42  ",
        "------------------------------------"},
       {3, 3}},
      {"no title over the first column",
       {"------------------------------------", "                  2021        2022  ",
        "------------------------------------", "  North             12          15  ",
        "  South              9          11  ", "  West             110          42  ",
        "------------------------------------"},
       {3, 3}},
      {"nor over the last",
       {"----------------------------------------", "  Region      2021     2022             ",
        "----------------------------------------", "  North         12       15    see below",
        "  South          9       11    good     ", "  West         110     1420    fair     ",
        "----------------------------------------"},
       {4, 4}},
      {"a line of text across the gap",
       {"+----------------------------------+", "| North             12             |",
        "+----------------------------------+", "| not reported in either year      |",
        "+----------------------------------+", "| South of the river and the hills |",
        "+----------------------------------+"},
       {1, 1, 1}},
      {"values behind colons",
       {"+------------------------+", "| Name:   Miller, George |", "+------------------------+",
        "| Town:   Leeds          |", "+------------------------+", "| Born:   1 May 1950     |",
        "+------------------------+"},
       {2, 2, 2}},
      {"a numbered list",
       {"+--------------------------------+", "| 1   Bolt, galvanised steel     |",
        "+--------------------------------+", "| 2   Nut for the bolt           |",
        "+--------------------------------+", "| 3   Washer, two of them needed |",
        "+--------------------------------+"},
       {1, 1, 1}},
  };
  ExpectCells(cases);
}

TEST(ColumnSearch, HeadersOnTwoLevelsSpanTheirColumns) {
  // In the first drawing the short rules do not part the header into two rows. It counts as one
  // with three cells, and the two lines between "Jan" and "Jul" add to the count only in the body,
  // which makes five. Among the merged cells, "shut" ends before the place of the line between
  // 2021 and 2022, yet both rows stay at two: room alone does not carry a line through. The last
  // drawing has two rows between its rules but three numbers, as the search must also part the
  // title from the column titles.
  const SearchCase cases[] = {
      {"a rule under each group title",
       {"+---------------------------------------+", "|                2021            2022   |",
        "|            -----------     -----------|", "| Region     Jan     Jul     Jan    Jul |",
        "+---------------------------------------+", "| North       12      15       9     11 |",
        "| South        9      11      40     42 |", "| West       110      42       7      8 |",
        "+---------------------------------------+"},
       {3, 5}},
      {"levels parted by rules that stop at the first column",
       {"+--------+---------------------------+", "|        |       Sales in 2021       |",
        "|        +---------------------------+", "| Region |  North    South    West   |",
        "+--------+---------------------------+", "| Bolts  |    12        9       40   |",
        "+--------+---------------------------+", "| Nuts   |   110       11       42   |",
        "+--------+---------------------------+"},
       {2, 4, 4}},
      {"column lines end below the header",
       {"+----------+---------+---------+", "| Region   | 2021    | 2022    |",
        "+----------+---------+---------+", "| North        12         15   |",
        "| South         9         11   |", "| West        110         42   |",
        "+------------------------------+"},
       {3, 3}},
      {"merged cells between whole rows",
       {"+--------+------+------+", "| Region | 2021 | 2022 |", "+--------+------+------+",
        "| North  | shut        |", "+--------+-------------+", "| South  | shut        |",
        "+--------+------+------+", "| West   | 110  | 42   |", "+--------+------+------+"},
       {3, 2, 2, 3}},
      {"no rule under the title",
       {"+------------------------------+", "|         Sales in 2021        |",
        "|  North     South     West    |", "+------------------------------+",
        "|    12         9        40    |", "|   110        11        42    |",
        "+------------------------------+"},
       {1, 3, 3}},
  };
  ExpectCells(cases);
}

}  // namespace
}  // namespace layout
