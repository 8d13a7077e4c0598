/*
 * Draws small pages of Courier text at fixed coordinates and checks how many bands are left once
 * gaps have been closed. One test takes the whole way through ColumnContextBuildGaps, the other
 * runs the strict filter alone on strips of the region. Both draw a fresh page per edition,
 * because the edition is set when the page is made.
 */
#include <gtest/gtest.h>

#include <functional>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/filters/filters.h"
#include "testing/column_region.h"
#include "testing/test_page.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestPage;

constexpr std::string_view kText = "words that fill one line";  // 144 wide in 10 point Courier

void DrawColumn(TestPage& page, float x, float top, int lines, float size = 10) {
  for (int i = 0; i < lines; ++i) page.Text(kText, {.x = x, .y = top - 12 * i, .size = size});
}

TEST(ColumnsGoOn, JoinsBandsThatShareTheirGutters) {
  struct Case {
    const char* what;
    int bands;  // that remain
    std::function<void(TestPage&)> draw;
  };
  const Case cases[] = {
      {"two columns, one with a heading", 1,
       [](TestPage& page) {
         // The gutter runs from 164 to 200. Baselines on the right pass 272 and 260 while the left
         // text resumes at 270 and 258, so rows below the heading are 2 points out of step.
         DrawColumn(page, 20, 380, 5);
         page.Text("Heading", {.x = 20, .y = 300, .size = 14});
         DrawColumn(page, 20, 270, 10);
         DrawColumn(page, 200, 380, 20);
       }},
      {"a title over them", 2,
       [](TestPage& page) {
         page.Text("A title that runs across both columns", {.x = 20, .y = 450, .size = 14});
         DrawColumn(page, 20, 380, 10);
         DrawColumn(page, 200, 380, 10);
       }},
      {"a line over the gutter", 2,
       [](TestPage& page) {
         DrawColumn(page, 20, 480, 6);
         DrawColumn(page, 200, 480, 6);
         // Spans 100 to 244 and so fills the gutter from 164 to 200.
         DrawColumn(page, 100, 380, 1);
       }},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(std::string(c.what) + (edition == Edition::Lite ? ", lite" : ""));
      TestPage page(420, 500, edition);
      c.draw(page);
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(ColumnContextBuildGaps(region).Count(), c.bands);
    }
  }
}

// Rows of words, written row by row. The full edition goes by the narrowest gutter of each
// line, the lite one by the widest.
TEST(ColumnsGoOn, GoesByOneGutter) {
  struct Case {
    const char* what;
    std::vector<float> columns;
    PerEdition<int> bands;
  };
  const Case cases[] = {
      {"one gutter", {20, 120}, {.full = 1, .lite = 1}},
      {"a wide one beside a narrow one", {20, 80, 240}, {.full = 2, .lite = 1}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(std::string(c.what) + (edition == Edition::Lite ? ", lite" : ""));
      TestPage page(420, 500, edition);
      for (const float y : {400, 388}) {
        // Each word is 30 wide, so three columns leave gutters at 50 to 80 and 110 to 240. The
        // narrow one cannot contain the widest, which keeps the full edition at two bands.
        for (const float x : c.columns) page.Text("words", {.x = x, .y = y, .size = 10});
      }
      ColumnContext& region = Prepared(page);
      ColumnStrips bands = GapContextStrips(region, Axis::Y);
      // Starting from two bands shows that a later count of one is the filter's doing.
      ASSERT_EQ(bands.Count(), 2);
      GapRun run(region, bands.ranges, bands.items, 10);
      CJXQDFLR_StrictFOGap_SOFilter(run);
      EXPECT_EQ(bands.Count(), c.bands[edition]);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
