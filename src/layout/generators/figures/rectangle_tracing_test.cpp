/*
 * Compares the boxes traced from small pictures, spelled out in rows of characters, with the
 * expected ones, and then checks that a very long rule with a turn at each step can be followed to
 * its end without making a box.
 */
#include "layout/generators/figures/rectangle_tracing.h"

#include <gtest/gtest.h>

#include "testing/test_picture.h"

namespace layout {
namespace {

TEST(RectangleTracing, FindsTheBoxesThatRulesDraw) {
  struct Case {
    const char* what;
    test::PictureRows picture;
    std::vector<PixelRect> boxes;
  };
  const Case cases[] = {
      {"a box apart from the edges",
       {"........", "..#####.", "..#...#.", "..#...#.", "..#...#.", "..#####."},
       {{2, 1, 5, 5}}},
      {"a grid is its outline",
       {"#########", "#...#...#", "#...#...#", "#########", "#...#...#", "#...#...#", "#########"},
       {{0, 0, 9, 7}}},
      {"of two boxes, the first",
       {"#####.#####", "#...#.#...#", "#...#.#...#", "#...#.#...#", "#####.#####"},
       {{0, 0, 5, 5}}},
      {"two sides", {"#######", "#......", "#......", "#......", "#......"}, {}},
      {"a frame of graphics has no rules", {"GGGGG", "G...G", "G...G", "G...G", "GGGGG"}, {}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    const LayerBitmap picture = test::KeyPicture(each.picture);
    EXPECT_EQ(TraceRectangles(*picture), each.boxes);
  }
}

// A stair turns at every pixel.
TEST(RectangleTracing, FollowsALongStair) {
  constexpr int kSide = 3000;
  const LayerBitmap bitmap = CreateLayerBitmap(kSide, kSide);
  const KeyBitmap picture = *bitmap;
  // Row i paints x = i and i + 1, and the next row begins at i + 1, right below, so the rows hang
  // together as one rule without a straight piece of three pixels.
  for (int i = 0; i < kSide; ++i) picture.Mark({i, i, 2, 1}, kKeyRule);
  EXPECT_TRUE(TraceRectangles(picture).empty());
}

}  // namespace
}  // namespace layout
