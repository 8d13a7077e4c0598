/*
 * Tests the colour distance, the sampling of lines, diagonals and patches, and the estimate of a
 * background colour. Each picture is painted in memory by Picture, from a ground and a few
 * rectangles, small enough to work out the expected counts by hand. Both editions run through the
 * same table of cases, and differ where their limits for small blobs do.
 */
#include <gtest/gtest.h>

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/ink/dominant_color.h"

namespace layout {
namespace {

constexpr Argb kBlack = 0xFF000000, kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

struct Patch {
  PixelRect box;
  Argb color;
};

// Patches are painted in order, so a later one covers those before it.
CJXQ_DIBitmap Picture(int width, int height, Argb ground, const std::vector<Patch>& patches = {}) {
  CJXQ_DIBitmap picture;
  picture.Create(width, height, DIB_Argb32);
  picture.Clear(ground);
  for (const auto& [box, color] : patches) {
    // `i` runs through the patch row by row: in one 6 wide, 7 is the second pixel of the second
    // row.
    for (int i = 0; i < box.Area(); ++i)
      picture.SetPixel(box.x + i % box.width, box.y + i / box.width, color);
  }
  return picture;
}

TEST(ColorDistance, WeighsChannelsAndOpacity) {
  // Red against black is the root of 3 * 255 * 255. The last pair gives 3 * 49 + 4 * 9 + 2 * 49 =
  // 281, whose root is 16.76.
  const std::tuple<Argb, Argb, float> cases[] = {
      {kBlack, kWhite, 765},       {kRed, kBlack, 441.67f}, {0xFF00FF00, kBlack, 510},    {0, kBlack, 765},
      {0xFF808080, 0xF0808080, 0}, {kNoInk, 0, 0},          {0xFF070307, kBlack, 16.76f},
  };
  for (const auto& [a, b, distance] : cases) {
    EXPECT_NEAR(ArgbColorDistance(a, b), distance, 0.01) << std::hex << a;
    EXPECT_EQ(ArgbColorDistance(a, b), ArgbColorDistance(b, a));
  }
}

TEST(ColorDistance, TheQuickTestAgreesWithIt) {
  for (uint32_t alpha = 0; alpha < 256; alpha += 5) {
    for (uint32_t other = 0; other < 256; ++other) {
      // Equal colours, and two pairs that are 30 and 45 apart when opaque, so that both the
      // shortcuts and the full comparison are reached.
      for (const auto& [a, b] : {std::pair{0x808080u, 0x808080u}, {0, 0x0A0A0A}, {0xFFFFFF, 0xF0F0F0}}) {
        const Argb one = alpha << 24 | a, two = other << 24 | b;
        ASSERT_EQ(ColorsDiffer(one, two), ArgbColorDistance(one, two) > 25) << std::hex << one << " " << two;
      }
    }
  }
}

TEST(ColorSampling, ReadsLinesDiagonalsAndPatches) {
  const CJXQ_DIBitmap picture = Picture(
      10, 10, kWhite,
      {{{0, 0, 6, 6}, kRed}, {{3, 0, 3, 1}, 0xFFFA0000}, {{6, 6, 2, 2}, kBlue}, {{0, 9, 1, 1}, kBlue}});
  // Three red pixels and three of a red only 8.7 away count as one colour, which makes 6 of 10.
  EXPECT_EQ(DominantColorOnLine(picture, Axis::X, 0, {0, 10}), kRed);
  EXPECT_EQ(DominantColorOnLine(picture, Axis::Y, 9, {0, 10}), kWhite);
  EXPECT_EQ(DominantColorOnLine(picture, Axis::Y, 0, {3, 10}), 0u);  // 3, 3 and 1 of 7
  // Both pixels are red, but fewer than three are no evidence.
  EXPECT_EQ(DominantColorOnLine(picture, Axis::X, 0, {0, 2}), 0u);

  // The falling diagonal meets 6 red, 2 blue and 2 white pixels.
  EXPECT_EQ(DiagonalLineColors(picture).value().falling, kRed);
  EXPECT_EQ(DiagonalLineColors(picture).value().rising, kWhite);
  // Four painted pixels count twice each, and 8 is less than the width of 10.
  EXPECT_FALSE(DiagonalLineColors(Picture(10, 10, 0, {{{0, 0, 4, 4}, kRed}})));

  const PixelPoint seeds[] = {{9, 0}, {7, 7}, {1, 1}, {-1, 3}, {0, 9}};
  const std::vector<ColorRegion> regions = CollectRegionsUnlikeColor(picture, seeds, kWhite);
  // The first seed is on white, the third in a patch already found and the fourth outside. The
  // blue square touches the red one by a corner, which makes 36 + 4 pixels; the last seed is a
  // patch of its own.
  ASSERT_EQ(regions.size(), 2u);
  EXPECT_EQ(regions[0].count, 40);
  EXPECT_EQ(regions[0].box, (PixelRect{0, 0, 8, 8}));
}

TEST(DominantColor, ToleratesOnlyWhatCatchesNoEye) {
  constexpr Argb kPale = 0xFFE0E0E0;
  const Patch speck{{50, 20, 1, 1}, kBlack};
  struct Case {
    const char* what;
    std::vector<Patch> patches;
    float scale;
    bool test_edges;
    Editions is_white;
  };
  constexpr Editions kNeither{false, false};
  // At scale 1 the window has 90 by 90 pixels and tolerates a weight of 405. The 81 black pixels
  // weigh 3.5 each, 283 in all; 100 of them are also compact and weigh 4.55 each, about 455.
  const Case cases[] = {
      {"a small mark", {{{40, 20, 9, 9}, kBlack}}, 1, false, kBothEditions},
      {"a larger, compact one", {{{40, 20, 10, 10}, kBlack}}, 1, false, kNeither},
      {"the same, pale", {{{40, 20, 10, 10}, kPale}}, 1, false, kBothEditions},
      {"the pale one in a coarse picture", {{{40, 20, 10, 10}, kPale}}, 0.14f, false, kNeither},
      {"much of the same colour, fainter", {{{10, 10, 30, 30}, 0x80FFFFFF}}, 1, false, kBothEditions},
      {"a frame in the margin", {{{0, 0, 4, 100}, kBlack}}, 1, true, kBothEditions},
      {"that and a speck", {{{0, 0, 4, 100}, kBlack}, speck}, 1, false, kBothEditions},
      {"and the edges count", {{{0, 0, 4, 100}, kBlack}, speck}, 1, true, kNeither},
      {"a blob of 1.5 %", {{{40, 20, 6, 7}, kBlack}}, 0.1f, false, kLiteOnly},
      {"a blob of 2.3 %", {{{40, 20, 8, 8}, kBlack}}, 0.1f, false, kNeither},
      {"a hairline of 2.3 %",
       {{{10, 20, 29, 1}, kBlack}, {{10, 30, 29, 1}, kBlack}},
       0.1f,
       false,
       kBothEditions},
      {"bars of 2.3 %", {{{10, 20, 14, 2}, kBlack}, {{10, 30, 14, 2}, kBlack}}, 0.1f, false, kLiteOnly},
  };
  // At scale 0.1 the window is 98 by 98, and a blob needs 30 pixels. The hairlines have 29 each
  // and are too thin for bars; the bars have 28, but are 2 thick, which only the full edition
  // minds.
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      const ColorQuestion question{.scale = c.scale, .test_edges = c.test_edges};
      EXPECT_EQ(EstimateBackgroundColor(Picture(100, 100, kWhite, c.patches), question, edition),
                c.is_white[edition] ? std::optional(kWhite) : std::nullopt)
          << c.what << ", edition " << static_cast<int>(edition);
    }
  }
}

TEST(DominantColor, CountsClustersAlwaysAndPixelsOnSuccess) {
  ColorCounts clusters, pixels;
  const ColorQuestion question{.statistics = {&clusters, &pixels}};
  EXPECT_FALSE(
      EstimateBackgroundColor(Picture(3, 3, kRed, {{{0, 0, 1, 3}, kBlue}}), question, Edition::Full));
  // The margins would leave one pixel of three in each direction, so the whole picture is read.
  EXPECT_EQ(clusters, (ColorCounts{{kRed, 6}, {kBlue, 3}}));
  EXPECT_TRUE(pixels.empty());

  const std::vector<Patch> margin = {{{0, 0, 5, 1}, 0x0AFFFFFF}, {{5, 0, 5, 1}, 0x0A000000}};
  EXPECT_EQ(EstimateBackgroundColor(Picture(20, 20, 0, margin), question, Edition::Full), kNoInk);
  // Row 0 lies in the margin and does not affect the verdict, but the pixel counts cover it: the
  // faint white goes to 0, the faint black is still visible.
  EXPECT_EQ(pixels, (ColorCounts{{0, 395}, {0x0A000000, 5}}));
}

TEST(DominantColor, ClustersAtAChosenDistance) {
  const auto picture = Picture(4, 4, 0xFF000000, {{{3, 0, 1, 4}, 0xFF000F00}});  // they are 30 apart
  // The distance itself is excluded, so 31 merges the two colours and 30 does not. A side of 4 is
  // read without margins.
  EXPECT_EQ(ClusterBitmapColors(picture, 1, 31), (ColorCounts{{0xFF000000, 16}}));
  EXPECT_EQ(ClusterBitmapColors(picture, 1, 30), (ColorCounts{{0xFF000000, 12}, {0xFF000F00, 4}}));
}

}  // namespace
}  // namespace layout
