#include "layout/elements/layers/key_bitmap.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(KeyBitmap, KindsLieOverEachOtherAndBoxesAreClipped) {
  constexpr int kStride = 8;
  std::vector<Argb> pixels(kStride * 4, kKeyBlank);
  const KeyBitmap picture(pixels.data(), 6, 4, kStride);
  picture.Mark({-3, 1, 99, 1}, kKeyRule);
  picture.Mark({1, 0, 2, 3}, kKeyText);
  pixels[kStride + 2] |= 0xC0;  // two rules over each other are brighter
  picture.Unmark({2, -1, 2, 99}, kKeyRule);

  EXPECT_TRUE(picture.Runs<IsRulePixel>(Axis::X, 1).Equals({{0, 2}, {4, 6}}));
  EXPECT_TRUE(picture.Project<IsTextPixel>({2, -5, 99, 99}, Axis::Y).Equals({{0, 3}}));
  EXPECT_EQ(picture.At(2, 1), kKeyText);
  EXPECT_EQ(picture.Count<IsPaintedPixel>({-9, -9, 99, 99}), 9);
  EXPECT_EQ(std::ranges::count_if(pixels, IsPaintedPixel), 9);
}

}  // namespace
}  // namespace layout
