// Stages that ask which elements draw a ruling.

#include <gmock/gmock.h>

#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/grid/grid_completion.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/line_matching.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Rows run from the first column to the last and columns from the first row to the last, so the
// outer values of the two lists make the frame. Both lists must hold something, with the outermost
// values at their ends.
void DrawGrid(test::TestPage& page, std::initializer_list<float> columns, std::initializer_list<float> rows,
              float width = 0.5f) {
  for (const float row : rows) {
    page.Line({*columns.begin(), row}, {*std::prev(columns.end()), row}, width);
  }
  for (const float column : columns) {
    page.Line({column, *rows.begin()}, {column, *std::prev(rows.end())}, width);
  }
}

// The first case draws the same rule twice at 203.25, where a width of 6 (200.25 to 206.25) fills
// both pixels. In the others the two rules lie on either side of 203: at 205.25 and 201.25, or at
// 204 and 202.5. So there are two neighbouring rows every time, and the distance on the page
// decides whether both stay.
TEST(GridReview, LeavesOneLineOfAThickRule) {
  struct Case {
    const char* what;
    float distance, width;
    size_t rows;
  };
  // A pixel is 5.25 units high, and two meet at y = 203.
  const Case cases[] = {
      {"a thick rule", 0, 6, 3},
      {"two thin rules well apart", 4, 0.3f, 4},
      {"two thin rules close together", 1.5f, 0.3f, 3},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 400, edition);
      DrawGrid(page, {50, 150, 250, 350}, {50, 350});
      for (const float distance : {0.0f, c.distance}) {
        const float y = 203.25f + c.distance / 2 - distance;
        page.Line({50, y}, {350, y}, c.width);
      }
      test::PageTable table(page);
      ASSERT_TRUE(ExtractRulingLines(table.region));
      EXPECT_THAT(table.region.rulings.rows(), SizeIs(4));
      EXPECT_FALSE(ReviewRulingGrid(table.region, /*check_adjacency=*/true));
      EXPECT_THAT(table.region.rulings.rows(), SizeIs(c.rows));
    }
  }
}

// Photographs in the cells have frames of their own.
TEST(GridReview, TakesFramedPicturesForNoLines) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    DrawGrid(page, {50, 150, 250, 350}, {50, 150, 350});
    page.Line({50, 250.5f}, {350, 250.5f}, 6);  // two pixels high
    // Nine frames, more than the five boxes from which the review derives the grid again without
    // them.
    for (const float x : {75, 175, 275}) {
      for (const float y : {75, 175, 275}) {
        page.Box({x, x + 50, y, y + 50}, {.fill = std::nullopt, .stroke = 0});
      }
    }
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    EXPECT_GT(table.region.rulings.rows().size(), 4u);
    EXPECT_FALSE(ReviewRulingGrid(table.region, /*check_adjacency=*/true));
    // Rows 18 and 19 are the one thick rule, from y = 247.5 to 253.5. Both stay because a grid
    // that was derived anew is not cleaned up afterwards, while the sides of the small frames are
    // gone.
    EXPECT_THAT(table.region.rulings.rows(), ElementsAre(0, 18, 19, 38, 57));
    EXPECT_THAT(table.region.rulings.columns(), ElementsAre(0, 19, 38, 57));
  }
}

// The handles of a selected shape touch a rule; a second line would run along it.
TEST(LineRepair, ErasesSmallSquaresBesideARule) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    DrawGrid(page, {50, 150, 250, 350}, {50, 200, 350});
    // The square reaches from y = 179 to 195, which is rows 32 and 29; the rule at y = 200 is row
    // 28, right above it.
    for (const float side : {195, 179}) page.Line({100, side}, {117, side}, 0.5f);
    for (const float side : {100, 117}) page.Line({side, 179}, {side, 195}, 0.5f);
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    ASSERT_THAT(table.region.rulings.rows(), ElementsAre(0, 28, 29, 32, 57));
    // Taken once and read again after the call, so the test counts on the bitmap sharing its
    // pixels with the region.
    const KeyBitmap picture = table.region.picture();
    EXPECT_TRUE(picture.Any<IsRulePixel>({5, 29, 10, 6}));
    EraseDoubleLineStubs(table.region);
    EXPECT_FALSE(picture.Any<IsRulePixel>({5, 29, 10, 6}));
    EXPECT_TRUE(picture.AllMatch<IsRulePixel>(picture.Line(Axis::X, 28)));
  }
}

// Long rules cross without a frame; shorter ones are part of a drawing.
TEST(GridCompletion, TakesOnlyLongRulesOfAnOpenGrid) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    for (const float at : {125, 200, 275}) {
      page.Line({50, at}, {350, at}, 0.5f);
      page.Line({at, 50}, {at, 350}, 0.5f);
    }
    // It is 40 units long against 300 and lies between the columns at 125 and 200, so it meets no
    // long rule. Its row is (350 - 160) / 5.25 = 36.
    page.Line({140, 160}, {180, 160}, 0.5f);
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    EXPECT_THAT(table.region.rulings.rows(), ElementsAre(14, 28, 36, 42));
    CompleteGrid(table.region, Rulings::kPartial);
    EXPECT_THAT(table.region.rulings.rows(), ElementsAre(14, 28, 42));
    EXPECT_THAT(table.region.rulings.columns(), ElementsAre(14, 28, 42));
  }
}

TEST(GridLineMatcher, FindsTheLinesAroundABox) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Box({150, 250, 170, 250}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.5f});
    page.Box({170, 230, 190, 230}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.5f});
    DrawGrid(page, {50, 150, 250, 350}, {50, 170, 250, 350});
    test::PageTable table(page);
    TableRegion& region = table.region;
    ASSERT_TRUE(ExtractRulingLines(region));
    // Set by hand, rows first, so that the sides of the inner box are no lines. The outer box has
    // its top at (350 - 250) / 5.25 = 19 and its bottom at (350 - 170) / 5.25 = 34.
    region.rulings.positions = {{0, 19, 34, 57}, {0, 19, 38, 57}};

    const PathNeighbours paths(region.elements);
    const GridLineMatcher matcher(region, &paths);
    std::vector<GridLine> lines;
    // The boxes were drawn before the grid, so they are the first two elements.
    const CJXQDFLR_ContentElement &cell = *region.elements[0], &inside = *region.elements[1];
    EXPECT_TRUE(matcher.MatchBoxSidesToGridLines(cell, BoxOf(cell), lines));
    // In the order left, bottom, right, top.
    EXPECT_THAT(lines, ElementsAre(GridLine{Axis::Y, 19}, GridLine{Axis::X, 34}, GridLine{Axis::Y, 38},
                                   GridLine{Axis::X, 19}));
    EXPECT_FALSE(matcher.MatchBoxSidesToGridLines(inside, BoxOf(inside), lines));
  }
}

TEST(AreaGroups, JoinWhatTouches) {
  test::TestPage page(400, 400);
  const CJXQDFLR_Rect areas[] = {
      {50, 100, 300, 350},  {102, 150, 300, 350},  // with less than a pixel between
      {250, 350, 300, 350}, {50, 350, 50, 80},    {50, 350, 220, 250}, {50, 80, 80, 220}};
  for (const CJXQDFLR_Rect& area : areas) page.Box(area, {.fill = 0xDDDDDD});
  test::PageTable table(page);
  const std::vector<GridPlace> groups = GroupAreaElements(table.region, /*only_boxes=*/true);
  // The last area touches the bar at the bottom and the one at 220, which do not touch each other,
  // so those three become one group. The area at the top right is 100 units from its neighbour and
  // stays alone.
  ASSERT_THAT(groups, SizeIs(3));
  EXPECT_EQ(groups[0].rect, (CJXQDFLR_Rect{50, 150, 300, 350}));
  EXPECT_EQ(groups[1].rect, areas[2]);
  EXPECT_EQ(groups[2].rect, (CJXQDFLR_Rect{50, 350, 50, 250}));
}

TEST(RuledGrid, IsNotMadeOfAFramedPicture) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Image({52, 348, 52, 348}, {"#.#.", ".#.#", "##..", "..##"});
    // Two rectangles filled by the even-odd rule leave a band one unit wide between them, so the
    // frame is a filled path and no stroke.
    page.Path("50 50 300 300 re 51 51 298 298 re f*");
    test::PageTable table(page);
    EXPECT_FALSE(BuildRuledGrid(table.region));
  }
}

}  // namespace
}  // namespace layout
