/*
 * Draws three abutting rows of shaded cells inside a frame and counts the boxes that
 * MergeFillElementRects makes of them.
 */
#include "layout/generators/tables/fill/shading/fill_boxes.h"

#include <gtest/gtest.h>

#include "testing/test_table.h"

namespace layout {
namespace {

// Three rows of four cells, in the middle of a frame.
TEST(FillBoxes, PartATitleFromTheHeadBelow) {
  constexpr int kBlue = 0x99BBFF, kGray = 0xD8D8D8, kRed = 0xFF0000;
  const struct {
    const char* what;
    int colors[3], first_columns[3];
    size_t boxes;
  } cases[] = {{"one color", {kBlue, kBlue, kBlue}, {0, 0, 0}, 1},
               {"a title above a head", {kBlue, kGray, kGray}, {0, 0, 0}, 2},
               {"a head above narrower rows", {kBlue, kGray, kRed}, {0, 1, 2}, 1}};
  // In the last case the grey row starts one column further right than the blue one. Their rows
  // then differ, so they are not title and head, and all three join despite their colors.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(400, 400);
    page.Box({20, 380, 20, 380}, {.fill = std::nullopt, .stroke = 0});
    for (int row = 0; row < 3; ++row) {
      // Tops are 300, 280 and 260, and each cell is 20 high, so the rows touch without
      // overlapping.
      const float top = 300 - 20 * static_cast<float>(row);
      for (int column = c.first_columns[row]; column < 4; ++column) {
        const float left = 100 + 50 * static_cast<float>(column);
        page.Box({left, left + 50, top - 20, top}, {.fill = c.colors[row]});
      }
    }
    const test::PageTable drawn(page);
    EXPECT_EQ(MergeFillElementRects(drawn.region, /*only_boxes=*/true).pixels.size(), c.boxes);
  }
}

}  // namespace
}  // namespace layout
