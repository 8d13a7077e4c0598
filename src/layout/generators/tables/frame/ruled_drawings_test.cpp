/*
 * Draws small pages, has PageTable make a region of each, and asks one detector per test. The
 * tests for boxes and notices use the rulings as PageTable finds them. Those for curves and bars
 * write ruling positions by hand before the call, so that the detector gets past its first checks
 * to the shapes themselves.
 */
#include "layout/generators/tables/frame/ruled_drawings.h"

#include <gmock/gmock.h>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

constexpr test::PathStyle kOutline{.fill = std::nullopt, .stroke = 0};

TEST(RuledDrawings, FramesHereAndThereAreNoTable) {
  // Five boxes are the fewest that count. At a size of 30 they cover about 0.45 of the area around
  // them, at 75 nearly all of it, against a limit of 0.6.
  const struct {
    const char* what;
    int boxes;
    float size;
    int rules;
    bool are_scattered;
  } cases[] = {
      {"five boxes", 5, 30, 0, true},
      {"four", 4, 30, 0, false},
      {"close together", 5, 75, 0, false},
      {"between many rules", 5, 30, 10, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    for (int i = 0; i < c.boxes; ++i) {
      const float x = 10 + 76 * static_cast<float>(i);
      page.Box({x, x + c.size, 100, 100 + c.size}, kOutline);
    }
    for (int i = 0; i < c.rules; ++i) {
      // The rules run above the boxes without touching them. Ten are exactly twice the five boxes,
      // just enough for a table.
      const float y = 200 + 15 * static_cast<float>(i);
      page.Line({10, y}, {390, y});
    }
    EXPECT_EQ(DetectScatteredBoxes(PageTable(page).region), c.are_scattered);
  }
}

TEST(RuledDrawings, NoticesInFramesAreNoTable) {
  // A notice needs three lines of text. The last case has three words of different heights on one
  // baseline: if each were read as a line of its own, the cells would pass for notices.
  const struct {
    const char* what;
    float apart;
    int lines;
    bool are_notices;
    std::vector<const char*> words = {"The hall is closed"};
  } cases[] = {
      {"notices", 6, 4, true},
      {"cells with common borders", 0, 4, false},
      {"cells with a frame each", 6, 1, false},
      {"the same with words of all heights", 6, 1, false, {"any", "or", "The"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    for (const float left : {20.0f, 200.0f}) {
      for (const float bottom : {20.0f, 120.0f, 220.0f}) {
        // With nothing between them, neighbouring frames share their borders, which is what tells
        // cells from notices.
        page.Box({left, left + 180 - c.apart, bottom, bottom + 100 - c.apart}, kOutline);
        for (int line = 0; line < c.lines; ++line) {
          float x = left + 8;
          for (const char* word : c.words) {
            const float y = bottom + 72 - 14 * static_cast<float>(line);
            page.Text(word, {.x = x, .y = y, .font = "Helvetica"});
            x += 30;
          }
        }
      }
    }
    EXPECT_EQ(DetectFramedNotices(PageTable(page).region), c.are_notices);
  }
}

TEST(RuledDrawings, CurvesOverTheWholeRegionAreADiagram) {
  // Each path has six points, the fewest that are examined. In the first all five steps slant; in
  // the last none does. The second spans 160 of 360 points, far from nine tenths.
  const struct {
    const char* what;
    const char* path;
    bool is_figure;
  } cases[] = {
      {"a curve", "20 20 m 100 200 l 150 60 l 200 300 l 260 100 l 380 380 l", true},
      {"over a part of it", "20 20 m 50 100 l 70 60 l 100 150 l 120 100 l 180 180 l", false},
      {"a closed shape", "20 20 m 100 200 l 150 60 l 200 300 l 260 100 l 380 380 l h", false},
      {"steps", "20 20 m 20 200 l 150 200 l 150 300 l 380 300 l 380 380 l", false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Box({20, 380, 20, 380}, kOutline);
      page.Line({20, 25.5f}, {380, 25.5f});  // beside the frame, so that its line is doubled
      page.Path(c.path, kOutline);
      PageTable drawn(page);
      const int last = drawn.region.height() - 1;
      // The last two rows are neighbours, as the detector gives up when
      // AdjacentLineOverlapRatios() yields nothing.
      drawn.region.rulings.positions = {{0, last - 1, last}, {0, drawn.region.width() - 1}};
      EXPECT_EQ(DetectSlantedPathFigure(drawn.region), c.is_figure);
    }
  }
}

TEST(RuledDrawings, BarsOfDifferentHeightsAreAChart) {
  for (const bool differ : {true, false}) {
    SCOPED_TRACE(differ);
    TestPage page(400, 400);
    page.Line({20, 380}, {380, 380});
    for (int i = 0; i < 12; ++i) {
      const float x = 20 + 30 * static_cast<float>(i);
      // As 7 and 12 have no common factor, the twelve tops all differ, from 100 to 320, and no two
      // neighbours are alike. The even bars nearly reach the line at 380, so they do not count as
      // low.
      const float top = differ ? 100 + 20 * static_cast<float>(i * 7 % 12) : 370;
      page.Box({x, x + 20, 20, top}, {.fill = 0x336699});
    }
    PageTable drawn(page);
    // Ten lines each way are the least that the detector accepts. Their equal lengths add just one
    // value to the set of column lengths, which leaves the decision to the bars.
    for (int line = 0; line < 10; ++line) {
      for (const Axis axis : base::kAxes) {
        drawn.region.rulings.positions[axis].push_back(5 * line);
        drawn.region.rulings.lengths[axis][5 * line] = 70;
      }
    }
    EXPECT_EQ(DetectBarChartGrid(drawn.region), differ);
  }
}

}  // namespace
}  // namespace layout
