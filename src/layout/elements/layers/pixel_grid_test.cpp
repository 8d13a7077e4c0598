/*
 * Checks that rectangles clipped to a pixel grid land on whole pixels, and that pixels turn back
 * into the right area. Rows count down from the top edge, so y from 11 to 29 becomes rows 2 and 3
 * of five.
 */
#include "layout/elements/layers/pixel_grid.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(PixelGrid, EdgesSnapToTheNearestBoundary) {
  const CJXQDFLR_PixelGrid grid{{0, 95, 0, 50}, 10};  // the last column is half a cell wide
  const struct {
    const char* what;
    CJXQDFLR_Rect rect;
    std::optional<PixelRect> pixels;
  } cases[] = {
      {"inside", {12, 38, 11, 29}, PixelRect{1, 2, 3, 2}},
      {"a line", {15, 15, 0, 50}, PixelRect{1, 0, 1, 5}},
      {"a sliver over a boundary", {18, 21, 0, 50}, PixelRect{1, 0, 1, 5}},
      {"most of the last column", {12, 93, 0, 50}, PixelRect{1, 0, 9, 5}},
      {"little of it", {12, 91.5, 0, 50}, PixelRect{1, 0, 8, 5}},
      {"the far corner", {95, 99, -9, 0}, PixelRect{9, 4, 1, 1}},
      {"outside", {96, 99, 0, 50}, std::nullopt},
      {"null", {}, std::nullopt},
  };
  for (const auto& c : cases) EXPECT_EQ(ClipRectToGrid(grid, c.rect), c.pixels) << c.what;
  // 95 / 1e-30 is far more columns than an int can count.
  EXPECT_EQ(ClipRectToGrid({grid.rect, 1e-30f}, grid.rect), std::nullopt);
  // Nine columns from column 1 would end at 100, but the result stops at the grid's edge, 95.
  EXPECT_EQ(PixelRectToRect(grid, {1, 2, 9, 2}), (CJXQDFLR_Rect{10, 95, 10, 30}));
}

}  // namespace
}  // namespace layout
