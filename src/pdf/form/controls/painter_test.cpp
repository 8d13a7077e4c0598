/*
 * Draws shadows, gradients and borders into small bitmaps and reads single pixels back; struck-out
 * words are checked by their rectangle alone. The canvas matrices turn y over, since controls
 * count upwards and bitmaps downwards: at a height of 60, y 40 becomes row 20.
 */
#include "pdf/form/controls/painter.h"

#include <gmock/gmock.h>

#include "graphics/device/render_device.h"
#include "pdf/form/controls/text_painting.h"

namespace {

TEST(Painter, AShadowLiesAroundItsBoxOnly) {
  constexpr pdf::Argb kWhite = 0xFFFFFFFF, kRed = 0xFFFF0000;
  CJXQ_DIBitmap picture;
  ASSERT_TRUE(picture.Create(60, 60, DIB_Rgb32));
  picture.Clear(kWhite);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  device.FillRect({20, 20, 40, 40}, kRed);
  pdf::ScreenCanvas canvas(device, {1, 0, 0, -1, 0, 60});
  // The box covers the red square, pixels 20 to 39 both ways. With a radius of 5 the shadow starts
  // at pixel 15, so pixel 12 must stay white.
  PaintShadow(canvas, {20, 40, 20, 40}, pdf::GrayColor(0), 5);
  EXPECT_EQ(picture.GetPixel(20, 39) | 0xFF000000, kRed);
  const auto level = [&](int x, int y) { return static_cast<int>(picture.GetPixel(x, y) & 0xFF); };
  EXPECT_LT(level(18, 30), 200);
  EXPECT_LT(level(18, 30), level(16, 30));
  EXPECT_LT(level(30, 41), 220);
  EXPECT_EQ(level(12, 30), 255);
}

TEST(Painter, GreysChangeUpwardsOrToTheRight) {
  for (const bool upright : {false, true}) {
    CJXQ_DIBitmap picture;
    ASSERT_TRUE(picture.Create(40, 40, DIB_Rgb32));
    CJXQ_GeDevice device;
    device.Attach(&picture);
    pdf::ScreenCanvas canvas(device, {1, 0, 0, -1, 0, 40});
    PaintGradientLines(canvas, {0, 40, 0, 40}, 0, 255, upright);
    const auto level = [&](int along, int across) {
      // Here along follows the gradient. When it goes upwards, 39 - along finds the row, as row 39
      // is the lowest.
      return static_cast<int>(picture.GetPixel(upright ? along : across, upright ? across : 39 - along) &
                              0xFF);
    };
    EXPECT_LT(level(3, 20), 40);
    // The line at 20.5 has the grey 255 / 40 * 20.5, cut to 130.
    EXPECT_NEAR(level(20, 5), 130, 10);
    EXPECT_EQ(level(20, 5), level(20, 35));
    EXPECT_GT(level(36, 20), 220);
  }
}

TEST(Painter, BordersLieInsideTheirRectangleAndClip) {
  CJXQ_DIBitmap picture;
  ASSERT_TRUE(picture.Create(40, 40, DIB_Rgb32));
  picture.Clear(0xFFFFFFFF);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  pdf::ScreenCanvas canvas(device, {1, 0, 0, -1, 0, 40});
  {
    const auto clip = canvas.Clip({0, 20, 0, 40});
    pdf::WidgetBorder border;
    border.width = 2;
    border.color = pdf::ColorFromRgb(0x0000FF);
    DrawBorder(canvas, {10, 30, 10, 30}, border);
  }
  const auto is_blue = [&](int x, int y) { return (picture.GetPixel(x, y) & 0xFFFFFF) == 0xFF; };
  // A border 2 wide fills pixels 10 and 11 on the left, and rows 28 and 29 at the bottom. The
  // right side would fill 28 and 29, beyond the clip at 20.
  EXPECT_TRUE(is_blue(10, 20) && is_blue(11, 20) && is_blue(15, 29));
  EXPECT_FALSE(is_blue(9, 20) || is_blue(12, 20) || is_blue(29, 20));  // the last one is clipped
}

// Some fonts reach far below their letters.
TEST(Painter, StruckOutWordsDoNotLookUnderlined) {
  for (const float descent : {-2.0f, -3.2f, -5.0f}) {
    CJXQPVT_Word word;
    word.y = 100;
    word.font_size = 10;
    word.ascent = 7;
    word.descent = descent;
    EXPECT_GT(pdf::GetStrikeOutRect(word).bottom, 101) << descent;
  }
}

}  // namespace
