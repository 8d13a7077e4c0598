/*
 * Checks that text drawn straight onto a device equals, byte for byte, the same text rendered as
 * page content, for a Type 1 and a Type 3 font.
 */
#include "pdf/render/page/text_renderer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "graphics/device/render_device.h"
#include "testing/test_rendering.h"

namespace {

TEST(TextWithoutAPage, LooksAsItDoesOnOne) {
  test::PdfBuilder pdf;
  pdf.AddStream("", "20 0 0 0 10 10 d1 0 0 m 10 0 l 0 10 l f");
  const test::TestContent page(
      "1 .2 0 rg BT /F 16 Tf 10 20 Td (Will) Tj /T 16 Tf 0 50 Td (aa) Tj ET",
      "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>/T<</Type/Font/Subtype/Type3/FontMatrix[.1 "
      "0 0 .1 0 0]"
      "/FirstChar 97/Widths[20]/Encoding<</Differences[97/a]>>/CharProcs<</a 3 0 R>>>>>>",
      pdf);
  // Matches "1 .2 0 rg" in the content, as .2 * 255 = 51 = 0x33.
  constexpr pdf::Argb kOrange = 0xFFFF3300;

  CJXQ_DIBitmap picture = test::WhitePicture(*page);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  // The matrix turns the y axis over. The baselines at 20 and 20 + 50 = 70 from the bottom become
  // 180 and 130 from the top, so the page has to be 200 high.
  DrawTextString(device, *page.Text(0).GetFont(), 16, "Will", {1, 0, 0, -1, 10, 180},
                 {.fill = kOrange, .mode = {}});
  const CJXQPDF_TextObject& type3 = page.Text(1);
  EXPECT_TRUE(DrawType3GlyphRun(device, type3.text_state->font, 16, type3.GetItems(), {1, 0, 0, -1, 10, 130},
                                kOrange));

  // The second triangle starts 20 * .1 * 16 = 32 after the first, at x = 42. Without this test two
  // blank pictures would pass as equal.
  EXPECT_TRUE(test::Shows(picture, {44, 72, 0xFF3300}));
  EXPECT_TRUE(std::ranges::equal(picture.GetBuffer(), test::Render(*page).GetBuffer()));
}

}  // namespace
