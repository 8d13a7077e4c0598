/*
 * Draws single letters at size 35 on small bitmaps and judges the resulting pixels. One test
 * compares the amount and centre of ink of glyph images with those of the drawn outline, for each
 * kind of smoothing. The others look at the channels of a CMYK bitmap and at the set of colours
 * that appears when a device has platform data.
 */
#include <gtest/gtest.h>

#include <set>

#include "base/scope_exit.h"
#include "graphics/device/render_device.h"
#include "graphics/device/render_device_driver.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/render/text/glyph_positions.h"
#include "services/engine_context.h"

namespace {

struct Ink {
  float amount = 0;  // in black pixels
  CJXQ_PointF centre;
  bool is_colored = false;
};

Ink MeasureInk(const CJXQ_DIBitmap& bitmap) {
  Ink ink;
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) {
      const pdf::Argb pixel = bitmap.GetPixel(x, y);
      // Green is the middle stripe of a pixel in either stripe order, so coloured text is measured
      // without a pull to one side.
      const float darkness = 1 - pdf::GreenOf(pixel) / 255.0f;
      ink.amount += darkness;
      ink.centre = ink.centre + CJXQ_PointF{x + 0.5f, y + 0.5f} * darkness;
      ink.is_colored |= pdf::RedOf(pixel) != pdf::BlueOf(pixel);
    }
  }
  // The sum of positions weighted by darkness becomes their mean. Without ink the centre is NaN,
  // which fails every EXPECT_NEAR.
  ink.centre = ink.centre * (1 / ink.amount);
  return ink;
}

// Null smoothing draws the outline.
Ink DrawLetter(const CJXQ_Matrix& matrix, const pdf::TextSmoothing* smoothing) {
  const auto font = GetStockStandardFont("Helvetica");
  const pdf::TextItem letter{'L'};
  const CJXQPDF_GlyphPositions positions({*font, 35, {&letter, 1}});
  CJXQ_GeDevice device;
  device.Create(100, 100, DIB_Rgb32);
  device.GetBitmap().Clear(pdf::kOpaqueWhite);
  if (smoothing) {
    device.DrawNormalText(positions.glyphs(), 35, matrix, pdf::kOpaqueBlack, *smoothing);
  } else {
    device.DrawTextPath(positions.glyphs(), 35, matrix, {}, {.fill = pdf::kOpaqueBlack, .mode = {}});
  }
  return MeasureInk(device.GetBitmap());
}

TEST(DeviceText, GlyphImagesLieWhereTheOutlinesDo) {
  struct Case {
    const char* what;
    pdf::TextSmoothing smoothing;
    float tolerance;  // pixels
  };
  // Rounding to whole pixels may shift a glyph by up to half a pixel, hence the 0.5. On thirds,
  // 50.7 becomes 50 2/3 and 50.4 becomes 50 1/3, well within 0.2.
  const Case cases[] = {{"thirds", {}, 0.2f},
                        {"stripes", {.stripes = true}, 0.2f},
                        {"whole pixels", {.whole_pixels = true}, 0.5f},
                        {"aliased", {.aliased = true}, 0.9f}};
  // An origin on a whole pixel, one between pixels, and a turned letter. The turned one has |a| +
  // |b| = 1.4, which makes 49 at size 35: just within the 50 up to which DrawNormalText uses
  // images, so the test does not compare outlines with outlines.
  const CJXQ_Matrix matrices[] = {
      {1, 0, 0, -1, 50, 50}, {1, 0, 0, -1, 50.7f, 50}, {0.6f, -0.8f, -0.8f, -0.6f, 50.4f, 50}};
  for (const Case& c : cases) {
    for (const CJXQ_Matrix& matrix : matrices) {
      SCOPED_TRACE(testing::Message() << c.what << " at " << matrix.e);
      const Ink outline = DrawLetter(matrix, nullptr);
      const Ink image = DrawLetter(matrix, &c.smoothing);
      EXPECT_NEAR(image.amount / outline.amount, 1, 0.15);
      EXPECT_NEAR(image.centre.x, outline.centre.x, c.tolerance);
      EXPECT_NEAR(image.centre.y, outline.centre.y, c.tolerance);
      // Only stripes give red and blue a coverage of their own; the other kinds must stay grey.
      EXPECT_EQ(image.is_colored, c.smoothing.stripes);
    }
  }
}

TEST(DeviceText, IsDrawnInInksOnInks) {
  const auto font = GetStockStandardFont("Helvetica");
  const pdf::TextItem letter{'L'};
  const CJXQPDF_GlyphPositions positions({*font, 35, {&letter, 1}});
  const auto cyan = pdf::PaintColor::FromCmyk(0xFF000000, 255);
  for (const bool as_outline : {false, true}) {
    CJXQ_GeDevice device;
    device.Create(100, 100, DIB_Cmyk32);
    const CJXQ_Matrix matrix{1, 0, 0, -1, 50, 50};
    EXPECT_TRUE(as_outline
                    ? device.DrawTextPath(positions.glyphs(), 35, matrix, {}, {.fill = cyan, .mode = {}})
                    : device.DrawNormalText(positions.glyphs(), 35, matrix, cyan, {}));
    // The baseline is at y 50 and the letter rises above it, so row 40 cuts through the stem of
    // the L.
    const uint8_t* stem = device.GetBitmap().RowAt(40);
    // 100 pixels of 4 bytes. As the other three inks must be 0 in each pixel, the 255 can only be
    // cyan, at full strength.
    EXPECT_EQ(*std::max_element(stem, stem + 400), 255);
    for (int x = 0; x < 100; ++x) EXPECT_EQ(stem[4 * x + 1] | stem[4 * x + 2] | stem[4 * x + 3], 0);
  }
}

TEST(DeviceText, PlatformDataAsksForPlainBlackWhileTheSwitchIsOn) {
  int data = 0;
  const auto font = GetStockStandardFont("Helvetica");
  const pdf::TextItem letter{'O'};
  const CJXQPDF_GlyphPositions positions({*font, 35, {&letter, 1}});
  for (const bool is_on : {false, true}) {
    // Sets the switch for one pass of the loop and puts the old value back at its end, so other
    // tests are not affected.
    const base::ScopedValue render_switch(host::Context().Options().render_switch, is_on);
    CJXQ_GeDevice device;
    ASSERT_TRUE(device.Create(100, 100, DIB_Rgb32, {.driver_specific = 7, .platform_data = &data}));
    EXPECT_EQ(device.GetDeviceCaps(pdf::DeviceCap::DriverSpecific), 7);
    EXPECT_EQ(device.GetPlatformData(), is_on ? &data : nullptr);
    device.GetBitmap().Clear(pdf::kOpaqueWhite);
    // Red is asked for, so that black in the result shows that the colour was replaced.
    device.DrawNormalText(positions.glyphs(), 35, {1, 0, 0, -1, 50, 50}, 0xFFFF0000, {});
    std::set<pdf::Argb> colors;
    for (int i = 0; i < 100 * 100; ++i) colors.insert(device.GetBitmap().GetPixel(i % 100, i / 100));
    // The sets are equal only if there is no red and no grey from smoothing, and if some text was
    // drawn at all.
    EXPECT_EQ(colors == std::set({pdf::kOpaqueBlack, pdf::kOpaqueWhite}), is_on);
  }
}

}  // namespace
