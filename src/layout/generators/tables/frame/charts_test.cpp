/*
 * Draws pages whose paths look like charts or like tables, and checks which of them count as
 * plotted data. Most shapes lie in a frame of 360 by 360, so the shares set for a region become
 * lengths here: a single curve must be wider than 144, upright bars must reach higher than 108.
 * Beside the charts stand look-alikes that miss a condition. One test runs the whole recognition
 * instead, and the last one relies on a plot that an earlier call has stored for the job.
 */
#include "layout/generators/tables/frame/charts.h"

#include <gmock/gmock.h>

#include <sstream>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

constexpr test::PathStyle kLine{.fill = std::nullopt, .stroke = 0};

// A frame with a line at each of these places.
void DrawGrid(TestPage& page, std::initializer_list<float> rows, std::initializer_list<float> columns) {
  page.Box({20, 380, 20, 380}, kLine);
  for (const float y : rows) page.Line({20, y}, {380, y});
  for (const float x : columns) page.Line({x, 20}, {x, 380});
}

// Both curves have five pieces, the fewest that count, whether one path draws them or five that
// meet end to end. The diagonals share no ends, so each remains a curve of one piece. The drawing
// in one cell has five pieces too, but is only 110 wide. Steps have no slanted piece and never
// become a curve.
TEST(Charts, CurvesAcrossTheGridArePlotted) {
  const struct {
    const char* what;
    std::vector<const char*> paths;
    bool is_chart;
  } cases[] = {
      {"one path", {"20 120 m 90 200 l 160 90 l 230 310 l 300 150 l 380 240 l"}, true},
      {"a path for each piece",
       {"20 120 m 90 200 l", "90 200 m 160 90 l", "160 90 m 230 310 l", "230 310 m 300 150 l",
        "300 150 m 380 240 l"},
       true},
      {"diagonals of cells", {"20 20 m 140 140 l", "140 20 m 260 140 l", "260 20 m 380 140 l"}, false},
      {"a drawing in one cell", {"145 25 m 160 90 l 180 40 l 200 120 l 220 60 l 255 130 l"}, false},
      {"steps", {"20 50 m 90 50 l 90 150 l 200 150 l 200 300 l 380 300 l"}, false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      DrawGrid(page, {140, 260}, {140, 260});
      for (const char* path : c.paths) page.Path(path, kLine);
      EXPECT_EQ(ShowsPlottedData(PageTable(page).region), c.is_chart);
    }
  }
}

// Three pieces are too few for a single curve, but enough for a small open one. In four cells the
// curves cover four separate columns, 300 of 360 in width, and reach from 50 to 330 in height. One
// column is too few, and the triangles are left out because they end where they begin.
TEST(Charts, SmallOnesSideBySideAreNoTable) {
  const struct {
    const char* what;
    const char* path;
    std::vector<int> cells;
    bool are_charts;
  } cases[] = {
      {"a curve in each", "0 0 m 25 80 l 50 40 l 75 70 l", {0, 1, 2, 3}, true},
      {"a column of curves", "0 0 m 25 80 l 50 40 l 75 70 l", {3}, false},
      {"triangles", "0 0 m 40 80 l 75 10 l h", {0, 1, 2, 3}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    DrawGrid(page, {200}, {110, 200, 290});
    for (const int cell : c.cells) {
      for (const int y : {50, 250}) {
        std::ostringstream placed;
        placed << "q 1 0 0 1 " << 25 + 90 * cell << " " << y << " cm " << c.path << " S Q";
        page.Draw(placed.str());
      }
    }
    EXPECT_EQ(ShowsPlottedData(PageTable(page).region), c.are_charts);
  }
}

// Each stroke is compared only with the one before it, so both strokes of a cross are drawn in a
// row. That gives at least 250 overlaps, where more than 200 are needed. The dashes are 0.6 long
// with gaps of 0.6 and never meet.
TEST(Charts, CrowdedCrossesArePlottedAndDottedRulesAreNot) {
  for (const bool are_crosses : {false, true}) {
    SCOPED_TRACE(are_crosses);
    TestPage page(400, 400);
    DrawGrid(page, {}, {});
    for (int i = 0; i < 250; ++i) {
      const float x = 40 + 1.2f * static_cast<float>(i), y = 100 + 50 * static_cast<float>(i % 4);
      page.Line({x, 200}, {x + 0.6f, 200});
      if (!are_crosses) continue;
      page.Line({x - 2, y}, {x + 2, y});
      page.Line({x, y - 2}, {x, y + 2});
    }
    EXPECT_EQ(ShowsPlottedData(PageTable(page).region), are_crosses);
  }
}

// At 170 the drawing is wide enough for a plot, so here the cell has to decide: it takes about a
// quarter of the region, less than the half from which a drawing counts.
TEST(Charts, ALargeDrawingInACellLeavesTheTable) {
  TestPage page(400, 400);
  DrawGrid(page, {200}, {200});
  page.Path("205 30 m 230 190 l 260 50 l 300 180 l 340 40 l 375 190 l", kLine);
  EXPECT_FALSE(ShowsPlottedData(PageTable(page).region));
}

// Four different lengths are needed. The shaded cells have one, the merged cell makes it two. The
// low ones do have four, but the highest reaches only 50.
TEST(Charts, BarsRiseFromOneLineToDifferentHeights) {
  const struct {
    const char* what;
    std::vector<float> heights;
    bool is_chart;
  } cases[] = {
      {"bars", {180, 70, 220, 130}, true},
      {"shaded cells", {120, 120, 120, 120}, false},
      {"a merged cell among them", {120, 240, 120, 120}, false},
      {"low ones", {20, 50, 30, 40}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    DrawGrid(page, {140, 260}, {});
    float x = 30;
    for (const float height : c.heights) {
      page.Box({x, x + 60, 20, 20 + height}, {.fill = 0x336699});
      x += 85;
    }
    EXPECT_EQ(ShowsPlottedData(PageTable(page).region), c.is_chart);
  }
}

// The left boxes alone pass as bars that lie on their side: four widths, the longest 310 of 360. A
// box of the same height further right on the same line is what turns them into fields.
TEST(Charts, FieldsBesideEachOtherAreNoBars) {
  for (const bool are_fields : {false, true}) {
    SCOPED_TRACE(are_fields);
    TestPage page(400, 400);
    DrawGrid(page, {}, {});
    float y = 40;
    for (const float width : {200.0f, 310.0f, 120.0f, 260.0f}) {
      page.Box({20, 20 + width, y, y + 20}, {.fill = 0xCCDDFF});
      if (are_fields) page.Box({25 + width, 380, y, y + 20}, {.fill = 0xCCDDFF});
      y += 80;
    }
    EXPECT_EQ(ShowsPlottedData(PageTable(page).region), !are_fields);
  }
}

// Their lines are as thin as rulings, but they are what the page shows.
TEST(Charts, CurvesBehindAKeyAreAFigure) {
  for (const Edition edition : kEditions) {
    TestPage page(595, 842, edition);
    page.Box({100, 460, 300, 600}, kLine);
    for (const float y : {360.0f, 420.0f, 480.0f, 540.0f}) page.Line({100, y}, {108, y});
    page.Path("110 320 m 170 500 l 240 390 l 310 570 l 380 450 l 450 540 l", kLine);
    page.Line({250, 340}, {280, 340});
    page.Text("Household income", {.x = 290, .y = 336, .size = 9, .font = "Helvetica"});
    const CJXQDFLR_StructureElement& root = *page.Recognize().root;
    // Adds up over all figures, so the total does not tell one figure from several side by side.
    // Besides the frame it takes in four ticks, the curve and the line of the key.
    size_t drawn = 0;
    for (const CJXQDFLR_StructureElement* figure : CollectDescendants(root, StructureType::kFigure))
      drawn += GetContentElementsDeep(*figure).size();
    EXPECT_EQ(drawn, 10u);  // the frame has four sides
    EXPECT_TRUE(CollectDescendants(root, StructureType::kTable).empty());
  }
}

// A chart comes apart into columns, in which bars with labels look like cells.
TEST(Charts, PartsOfAChartAreNoTablesEither) {
  TestPage page(400, 400);
  DrawGrid(page, {140, 260}, {});
  for (int i = 0; i < 4; ++i) {
    const float x = 30 + 85 * static_cast<float>(i), height = 150 + 30 * static_cast<float>(i);
    page.Box({x, x + 60, 20, 20 + height}, {.fill = 0x336699});
    // As wide as the bar and touching its top, the label is added to the plot, which then reaches
    // up to 300 instead of 260.
    page.Box({x, x + 60, 20 + height, 60 + height}, kLine);
  }
  PageTable chart(page);
  // Has to come first, since it stores the plot that the part is compared with.
  ASSERT_TRUE(ShowsPlottedData(chart.region));
  TableRegion bar(chart.region.attempt, TableKind::kRuled);
  ElementList parts{chart.region.elements[3], chart.region.elements[4]};
  ASSERT_TRUE(bar.PreCheck({.elements = parts}));
  // Two elements cannot show four lengths, so the answer comes from the stored plot, which covers
  // more than half of the part.
  EXPECT_TRUE(ShowsPlottedData(bar));
}

}  // namespace
}  // namespace layout
