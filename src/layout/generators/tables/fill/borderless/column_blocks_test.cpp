/*
 * Draws strokes on a made-up page and follows them from entries to blocks to a possible header;
 * row separators and blank gaps are checked with hand-written ranges. The strokes share one region
 * and one scale, so a pixel position can be turned into a page position by head.
 */
#include "layout/generators/tables/fill/borderless/column_blocks.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/fill/borderless/row_gaps.h"

namespace layout {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

constexpr PixelRect kRegion{0, 0, 100, 50};

// Ten pixels are 100 units on the page, whose top is at 500.
GridPlace Stroke(int x, int width, int y, float shift = 0) {
  // Pixel rows count downwards and the page upwards: row 5 lies from 440 to 450. `shift` moves the
  // left edge only and leaves the pixel box alone.
  const auto unit = [](int pixel) { return 10 * static_cast<float>(pixel); };
  return {.rect = {unit(x) + shift, unit(x + width), 500 - unit(y + 1), 500 - unit(y)},
          .box = {x, y, width, 1}};
}

TEST(BorderEntries, StrokesThatTouchOnlyInThePictureStayApart) {
  // Both pairs meet at pixel 40, but on the page the first stroke ends at 400 and the second
  // begins at 400.5 or 402.
  const std::vector<GridPlace> close{Stroke(10, 30, 5), Stroke(40, 40, 5, 0.5f)};
  const std::vector<GridPlace> apart{Stroke(10, 30, 5), Stroke(40, 40, 5, 2)};
  EXPECT_EQ(CollectBorderEntries(close, kRegion)->spans.begin()->second.Count(), 1);
  EXPECT_EQ(CollectBorderEntries(apart, kRegion)->spans.begin()->second.Count(), 2);
  EXPECT_FALSE(CollectBorderEntries(std::vector{Stroke(10, 30, 0)}, kRegion)) << "the top of the region";
}

TEST(BorderBlocks, AHeaderIsDividedByThoseBelow) {
  struct Case {
    const char* what;
    std::vector<GridPlace> strokes;
    size_t blocks;
    bool has_header;
  };
  // In the first case the left ends differ by one pixel, 10 and 11, and still make one layout. The
  // title covers 10 to 50, which the strokes below divide between 25 and 30.
  const Case cases[] = {
      {"one layout",
       {Stroke(10, 30, 5), Stroke(50, 30, 5), Stroke(11, 29, 20), Stroke(50, 30, 20)},
       1,
       false},
      {"a title over two", {Stroke(10, 40, 5), Stroke(10, 15, 20), Stroke(30, 20, 20)}, 2, true},
      {"beside each other", {Stroke(10, 30, 5), Stroke(60, 30, 20)}, 2, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const BorderlessBlocks blocks =
        BuildBorderBlocks(kRegion, CollectBorderEntries(c.strokes, kRegion)->spans);
    EXPECT_THAT(blocks, SizeIs(c.blocks));
    EXPECT_EQ(FindStackedHeader(kRegion, blocks).has_value(), c.has_header);
  }
}

TEST(BorderBlocks, StrokesBetweenLinesOfTextEndRows) {
  const CJXQDFLR_RangeList lines{{400, 412}, {420, 432}, {440, 452}};
  const auto rows = [&](CJXQDFLR_FloatRange stroke) {
    return CollectBlockRowSeparators({{{5, 6}, stroke}}, lines, {{5, 6}});
  };
  EXPECT_THAT(*rows({415, 416}), SizeIs(1)) << "in a gap";
  EXPECT_THAT(*rows({431, 433}), SizeIs(1)) << "grazes a line";
  EXPECT_FALSE(rows({425, 427})) << "runs through one";
  // An empty map is not the same as nothing: the stroke is left out without rejecting the block.
  EXPECT_THAT(*CollectBlockRowSeparators({{{5, 8}, {415, 416}}}, lines, {{5, 8}}), IsEmpty()) << "too thick";
}

// The first column has its title low, or none beside the others; a wide blank ends the header.
TEST(RowGaps, TheHeaderEndsWhereBothPartsAreBlank) {
  const CJXQDFLR_RangeList first{{0, 10}, {15, 25}, {60, 70}}, others{{0, 10}, {15, 25}, {60, 70}, {75, 85}};
  CJXQDFLR_RangeList all = first;
  all.AddAll(others);
  const CJXQDFLR_FloatRange gap = FindWideUpperGap(all, first, 10);
  EXPECT_EQ(gap, (CJXQDFLR_FloatRange{25, 60}));
  // `all` is unchanged, so it is the first column's piece from 30 to 40, inside the blank, that
  // makes the difference.
  EXPECT_TRUE(FindWideUpperGap(all, CJXQDFLR_RangeList{{0, 10}, {15, 25}, {30, 40}}, 10).IsNull());
}

}  // namespace
}  // namespace layout
