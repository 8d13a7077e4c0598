/*
 * Draws small regions as lines of text, searches them for tables without rules and compares what
 * is found with the lines expected. Each case makes its own region, which has to be prepared
 * before the search reads its rows. A case expects either one table, given by its first and last
 * line, or none.
 */
#include "layout/columnsplit/tables/table_search.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/preparation.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

TEST(TableSearch, FindsLinesThatLeaveTheSameBlanks) {
  const std::vector<std::string_view> table = {
      "Some words about the harvest, which was rather poor last year,",
      "since it had rained all summer.",
      "Fruit        Price       Left       Sold",  // line 2
      "Apples       3.20        12         90",
      "Pears, also  2.80        5          12",
      "dried ones",
      "Plums        4.10        8          31",  // line 6
      "All prices are those of the first of May, and may have changed."};
  // The blanks line up through all five lines as they do in a table, so they alone cannot settle
  // this case.
  const std::vector<std::string_view> articles = {
      "The first of these     was seen again in     and nobody has ever",
      "ships left harbour     the same waters a     found out where all",
      "in May and did not     year later by men     of those people had",
      "return for a long,     who fished there,     gone. The ship lies",
      "long time until it     but it was empty,     there to this day.."};
  struct Case {
    const char* what;
    std::vector<std::string_view> drawing;
    test::RegionOptions options;
    int first, last;  // -1 for no table
  };
  // The last case has just two lines with three phrases or more, and ArePaintedAsRows asks for
  // three.
  const Case cases[] = {
      {"between two texts", table, {}, 2, 6},
      {"the lite edition", table, {.edition = Edition::Lite}, -1, -1},
      {"written in columns", table, {.order = test::PaintingOrder::kColumnByColumn}, -1, -1},
      {"articles side by side", articles, {}, -1, -1},
      {"two lines", {table[2], table[3], table[7]}, {}, -1, -1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestRegion drawing(c.drawing, c.options);
    ColumnContext& region = GetOrCreateColumnContext(drawing.section());
    ColumnContextPrepare(region);
    const std::vector<TableBox> found = SearchTextForTables(region);
    ASSERT_EQ(found.size(), c.first >= 0 ? 1u : 0u);
    if (found.empty()) continue;
    const CJXQDFLR_FloatRange extent = Along(found[0].box, Axis::Y);
    EXPECT_EQ(extent, region.lines[c.first].extent.United(region.lines[c.last].extent));
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
