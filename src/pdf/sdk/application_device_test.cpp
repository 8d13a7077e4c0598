// Pages, notes and fields on a device that the application brings.

#include <gtest/gtest.h>

#include "pdf/render/page/device_colors.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/text/device_text.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/plain_driver.h"
#include "testing/test_rendering.h"

namespace {

using namespace pdf::render_cap;

// Everything that a plain device can't do: shining through, blending, soft masks, clips to curves and to
// text, shadings, patterns, images with masks. And a highlight over text, a field and a button.
std::string RichPage() {
  test::PdfBuilder pdf;
  // Two overlapping squares in a group. At half opacity the group has to fade as a whole: blue
  // covers red first, so no red may show through where they overlap.
  const std::string group = pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]/Group<</S/Transparency>>",
                                          "1 0 0 rg 10 10 60 60 re f 0 0 1 rg 40 40 60 60 re f");
  const std::string mask =
      pdf.AddStream("/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "\x40\xC0");
  // The mask had to be added first, since its reference goes into this dictionary. It makes the
  // left pixel about a quarter opaque and the right one three quarters.
  const std::string image = pdf.AddStream(
      "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/SMask " + mask, "\x10\x80");
  const std::string photo = pdf.AddStream(
      "/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray", "\x20\x60\xA0\xE0");
  const std::string shading = pdf.Add(
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 200 0]/Extend[true true]"
      "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 1 0]>>>>");
  // With Multiply, black text under the yellow stays black and white paper turns yellow.
  const std::string look =
      pdf.AddStream("/Subtype/Form/BBox[0 0 60 20]/Resources<</ExtGState<</M<</BM/Multiply>>>>>>",
                    "/M gs 1 1 0 rg 0 0 60 20 re f");
  const std::string highlight =
      pdf.Add("<</Type/Annot/Subtype/Highlight/Rect[10 150 70 170]/F 4/AP<</N " + look + ">>>>");
  // The field brings no appearance stream, so its look has to be made from its value, /DA and /MK;
  // NeedAppearances below asks for that.
  const std::string field = pdf.Add(
      "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/V(Ada)/Rect[80 150 140 170]/F 4/DA(/Helv 12 Tf 0 0 1 rg)"
      "/MK<</BC[0 .5 0]/BG[.9 .9 1]>>>>");
  pdf.AddToCatalog(
      "/AcroForm<</Fields[" + field +
      "]/NeedAppearances true/DR<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>");
  // The clips to the curve and to the text stand between q and Q, so each ends before the next
  // drawing. /Half is undone by /Full, while /Diff comes last and stays in force to the end of the
  // page.
  pdf.AddPage(
      "BT /F 14 Tf 12 154 Td (Marked) Tj ET .5 w 5 5 190 190 re S"
      " /Half gs /G Do /Full gs q 30 0 0 30 110 20 cm /I Do Q q 30 0 0 30 150 20 cm /P Do Q"
      " q 20 10 -10 20 130 60 cm /P Do Q"
      " q 150 120 m 190 120 190 80 150 80 c f 150 120 m 110 120 110 80 150 80 c W n /S sh Q"
      " q BT 7 Tr /F 30 Tf 20 110 Td (Sky) Tj ET /S sh Q"
      " /Diff gs 1 1 0 rg 20 90 m 90 95 l 90 135 l f",
      "/Annots[" + highlight + " " + field + "]/Resources<</XObject<</G " + group + "/I " + image + "/P " +
          photo + ">>/Shading<</S " + shading +
          ">>/ExtGState<</Half<</ca .5>>/Full<</ca 1>>/Diff<</BM/Difference>>>>"
          "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>>>>>");
  return pdf.Build();
}

void DrawAll(CJXQ_RenderDevice& device) {
  test::FormSession session(RichPage());
  CPDFSDK_ViewPage& view = session.Open(0);
  CJXQPDF_Page& page = *view.PageViewGetPDFPage();
  page.ParseContent();
  const CJXQPDF_RenderOptions options{.flags = 0};
  // The device keeps a pointer to these options, which end with this function, so the pointer is
  // cleared again below.
  device.set_render_options(&options);
  CJXQPDF_RenderContext(page).AppendLayerAndRender(device, page, test::PageToPicture(page), &options);
  // Comes after the page content, since the highlight has to multiply with the text beneath it.
  view.PageViewDraw(device, test::PageToPicture(page), options);
  device.set_render_options(nullptr);
}

int CountDifferences(const CJXQ_DIBitmap& a, const CJXQ_DIBitmap& b) {
  int count = 0;
  for (int y = 0; y < a.height(); ++y) {
    // Leaves out the top byte, which holds no colour in a 32-bit RGB pixel, and counts a pixel
    // once however many channels differ.
    for (int x = 0; x < a.width(); ++x) count += ((a.GetPixel(x, y) ^ b.GetPixel(x, y)) & 0xFFFFFF) != 0;
  }
  return count;
}

std::unique_ptr<CJXQ_DIBitmap> WhiteSheet() {
  auto sheet = CJXQ_DIBitmap::Make(200, 200, DIB_Rgb32);
  sheet->Clear(pdf::kOpaqueWhite);
  return sheet;
}

// Draws text by a way of its own, and has two pixels of a bitmap for each unit: one that is not stretched
// comes out at half the size.
class FineDriver final : public test::PlainDriver {
 public:
  using PlainDriver::PlainDriver;

  CJXQ_Matrix GetDeviceMatrix() const override { return {2, 0, 0, 2, 0, 0}; }
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color,
                  BlendType blend) override {
    return DrawStretchedBitmap(bitmap, left, top, bitmap.width() / 2, bitmap.height() / 2, mask_color, {},
                               blend);
  }
  bool DrawDeviceText(std::span<const pdf::PositionedGlyph> glyphs, float font_size,
                      const CJXQ_Matrix& text_to_device, pdf::PaintColor color) override {
    ++calls_.texts;
    // Draws on the driver's own surface through the class that also makes the expected picture, so
    // the text can match it pixel for pixel. This new device knows nothing of the driver's clip,
    // so the box is set on it.
    CJXQ_GeDevice sheet;
    sheet.Attach(&surface_.GetBitmap());
    sheet.SetClipRect(surface_.clip().box());
    return sheet.DrawNormalText(glyphs, font_size, text_to_device, color, {});
  }
};

TEST(ApplicationDevice, ShowsTheSameWhateverItsDriverCanDo) {
  const auto expected = WhiteSheet();
  CJXQ_GeDevice memory;
  memory.Attach(expected.get());
  DrawAll(memory);
  // Checks the expected picture itself, or two equally wrong ones would pass. Yellow multiplied
  // with white is yellow, and the field's background of .9 .9 1 comes out as E5 E5 FF, since 0.9 *
  // 255 is 229.5.
  EXPECT_TRUE(test::Shows(*expected, {60, 165, 0xFFFF00}));
  EXPECT_TRUE(test::Shows(*expected, {130, 160, 0xE5E5FF}));

  const struct {
    const char* what;
    int render_caps;
    bool has_own_ways = false;
  } cases[] = {
      {"opaque paths and bitmaps only", 0},
      {"can be read", kReadsBack},
      {"shines through", kAlphaPaths | kAlphaBitmaps},
      {"everything", kReadsBack | kAlphaPaths | kAlphaBitmaps | kBlendModes | kSoftClips},
      {"draws text, can't be read", 0, true},
      {"draws text, can be read", kReadsBack, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto sheet = WhiteSheet();
    // Fresh for each case, so that the counts start at zero, and declared before the device, so
    // that it outlives the driver that counts into it.
    test::PlainDriver::Calls calls;
    std::unique_ptr<IJXQ_RenderDeviceDriver> driver;
    if (c.has_own_ways) {
      driver = std::make_unique<FineDriver>(*sheet, c.render_caps, calls);
    } else {
      driver = std::make_unique<test::PlainDriver>(*sheet, c.render_caps, calls);
    }
    CJXQ_RenderDevice device;
    ASSERT_TRUE(device.SetDeviceDriver(std::move(driver)));
    DrawAll(device);
    EXPECT_EQ(CountDifferences(*sheet, *expected), 0);
    // Equal pictures don't tell how they came about. The counts show that paths reached the
    // driver, and text calls just where it draws text itself.
    EXPECT_GT(calls.paths, 0);
    EXPECT_EQ(calls.texts > 0, c.has_own_ways);
  }
}

// Has a call of its own for lines.
class Plotter final : public test::PlainDriver {
 public:
  using PlainDriver::PlainDriver;

  bool DrawHairline(CJXQ_PointF from, CJXQ_PointF to, pdf::PaintColor color, BlendType blend) override {
    ++calls_.hairlines;
    // The test below also draws a line with alpha 0x80, but expects one call here, with an opaque
    // colour; the transparent line has to arrive in another way.
    EXPECT_EQ(color.alpha, 255);
    return surface_.DrawHairline(from, to, color, {}, blend);
  }
};

TEST(ApplicationDevice, GetsTransparentStrokesAndLinesWholeIfItCanDrawThem) {
  CJXQ_StrokeStyleData pen;
  pen.line_width = 8;
  CJXQ_PathData box;
  box.AppendRect(40, 40, 160, 160);
  const CJXQ_PathData line = pdf::PathOfLine({10, 10}, {190, 30});
  const auto draw = [&](CJXQ_RenderDevice& device) {
    device.DrawPath(box, nullptr, &pen, 0xFFFF0000, 0x800000FF,
                    {.rule = pdf::FillRule::Winding, .group = true});
    device.DrawPath(line, nullptr, nullptr, 0xFF008000, {}, {.rule = pdf::FillRule::Winding});
    device.DrawHairline({10, 180}, {190, 190}, 0x80008000);
  };
  const auto expected = WhiteSheet();
  CJXQ_GeDevice memory;
  memory.Attach(expected.get());
  draw(memory);
  for (const int more : {0, kGroups, kGroups | kReadsBack}) {
    SCOPED_TRACE(more);
    const auto sheet = WhiteSheet();
    test::PlainDriver::Calls calls;
    CJXQ_RenderDevice device;
    ASSERT_TRUE(device.SetDeviceDriver(std::make_unique<Plotter>(*sheet, kAlphaPaths | more, calls)));
    draw(device);
    EXPECT_EQ(CountDifferences(*sheet, *expected), 0);
    // Without kGroups the box with its half-transparent stroke is put together beforehand and
    // arrives as one bitmap; with it, no bitmap may be needed.
    EXPECT_EQ(calls.bitmaps, more ? 0 : 1);
    EXPECT_EQ(calls.hairlines, 1);

    // A driver that can't be read is remembered by what it was asked for.
    const auto shown = WhiteSheet();
    EXPECT_TRUE(device.ReadBitmap(*shown, 0, 0));
    EXPECT_EQ(CountDifferences(*shown, *expected), 0);
  }
}

TEST(ApplicationDevice, MixesInksAsSuchOnAPress) {
  const auto inks = [](uint32_t cmyk, int alpha) { return pdf::PaintColor::FromCmyk(cmyk, alpha); };
  const auto picture = CJXQ_DIBitmap::Make(40, 40, DIB_Cmyk32);
  ASSERT_TRUE(picture->CompositeRect(0, 0, 40, 40, inks(0x00FF8000, 255)));
  CJXQ_StrokeStyleData pen;
  pen.line_width = 8;
  CJXQ_PathData box;
  box.AppendRect(100, 20, 180, 100);
  const auto draw = [&](CJXQ_RenderDevice& device) {
    device.FillRect({0, 0, 150, 150}, inks(0xC0000000, 255));
    device.FillRect({0, 0, 50, 100}, inks(0x00FF0000, 128));
    device.DrawPath(box, nullptr, &pen, inks(0x0000FF00, 255), inks(0x000000FF, 128),
                    {.rule = pdf::FillRule::Winding, .group = true});
    device.DrawBitmap(*picture, 20, 120, {}, BlendType::Multiply);
    const auto job = device.StartTransformedBitmap(*picture, 128, {}, {60, 20, -20, 60, 100, 110}, {});
    // The picture is transformed in steps: the loop goes on until no work is left, and is skipped
    // if there is no job.
    while (job && device.ContinueTransformedBitmap(*job, nullptr)) {
    }
  };
  const auto expected = CJXQ_DIBitmap::Make(200, 200, DIB_Cmyk32), sheet = expected->Clone();
  CJXQ_GeDevice memory;
  memory.Attach(expected.get());
  draw(memory);

  test::PlainDriver::Calls calls;
  CJXQ_RenderDevice device;
  ASSERT_TRUE(
      device.SetDeviceDriver(std::make_unique<test::PlainDriver>(*sheet, kReadsBack | kCmykTarget, calls)));
  draw(device);
  // Compares whole buffers, because CountDifferences ignores the top byte of a pixel, and here
  // each of the four bytes holds an ink.
  EXPECT_TRUE(std::ranges::equal(sheet->GetBuffer(), expected->GetBuffer()));
  // The first rectangle is opaque and needs no mixing. The other four drawings use an alpha of 128
  // or Multiply, for which this driver states no capability, so each is mixed with what lies
  // beneath and arrives as one bitmap.
  EXPECT_EQ(calls.bitmaps, 4);
}

TEST(ApplicationDevice, StaysTransparentBesideText) {
  const test::TestContent page("BT /F 14 Tf 10 10 Td (Word) Tj ET");
  const auto sheet = CJXQ_DIBitmap::Make(200, 200, DIB_Argb32);
  test::PlainDriver::Calls calls;
  CJXQ_RenderDevice device;
  ASSERT_TRUE(device.SetDeviceDriver(std::make_unique<test::PlainDriver>(
      *sheet, kReadsBack | kAlphaPaths | kAlphaBitmaps | kAlphaTarget, calls)));
  const CJXQPDF_RenderOptions options{.flags = pdf::render_flag::kSubpixelText};
  CJXQPDF_RenderContext(*page).AppendLayerAndRender(device, *page, test::PageToPicture(*page), &options);
  int inked = 0;
  for (int y = 0; y < sheet->height(); ++y) {
    for (int x = 0; x < sheet->width(); ++x) inked += sheet->GetPixel(x, y) != 0;
  }
  // More than 50 pixels show that the word was drawn. Fewer than 300 out of 40000 show that the
  // sheet around it stayed at 0, although subpixel text was asked for, which is meant for opaque
  // devices.
  EXPECT_GT(inked, 50);
  EXPECT_LT(inked, 300);
}

// 200 pixels on 8 millimetres.
class FinePrinter final : public test::PlainDriver {
 public:
  using PlainDriver::PlainDriver;

  int GetDeviceCaps(pdf::DeviceCap cap) const override {
    // 8 millimetres for 200 pixels make 25 pixels to the millimetre, or 635 to the inch.
    const bool asks_for_paper = cap == pdf::DeviceCap::PhysicalWidth || cap == pdf::DeviceCap::PhysicalHeight;
    return asks_for_paper ? 8 : PlainDriver::GetDeviceCaps(cap);
  }
};

TEST(ApplicationDevice, FinePrintersShowCoarselyWhatShinesThrough) {
  const auto expected = WhiteSheet(), sheet = WhiteSheet();
  CJXQ_GeDevice memory;
  memory.Attach(expected.get());
  DrawAll(memory);

  test::PlainDriver::Calls calls;
  CJXQ_RenderDevice device;
  ASSERT_TRUE(device.SetDeviceDriver(std::make_unique<FinePrinter>(*sheet, 0, calls, pdf::kPrinterDevice)));
  DrawAll(device);
  int far_off = 0;
  for (int y = 0; y < sheet->height(); ++y) {
    for (int x = 0; x < sheet->width(); ++x) {
      for (const int shift : {0, 8, 16}) {
        const int a = sheet->GetPixel(x, y) >> shift & 0xFF, b = expected->GetPixel(x, y) >> shift & 0xFF;
        // Counts channels, not pixels: there are 200 * 200 * 3 = 120000, so the limit of 500 below
        // lets fewer than one in 200 be far off.
        far_off += std::abs(a - b) > 64;
      }
    }
  }
  // Some difference is required as well, since an exact match would mean that nothing was shown
  // coarsely.
  EXPECT_GT(CountDifferences(*sheet, *expected), 0);
  EXPECT_LT(far_off, 500);

  // The veil hides nothing that was drawn before.
  device.FillRect({0, 0, 200, 200}, 0x40FF0000);
  expected->CompositeRect(0, 0, 200, 200, 0x40FF0000);
  // Shows counts heights from the bottom and GetPixel counts rows from the top, so height 165 is
  // row 35. The point lies in the highlight, whose yellow must still be there under the veil.
  EXPECT_TRUE(test::Shows(*sheet, {60, 165, expected->GetPixel(60, 200 - 165)}));
}

TEST(ApplicationDevice, GetsTextInTheWayThatTheFlagsLeave) {
  using namespace pdf::render_flag;
  // The first case sets the paper flags on a display and the third sets the display flag on a
  // printer, and text must still arrive as text. Otherwise a display falls back to images, and a
  // printer to outlines or, if those are ruled out too, to images.
  enum Way { kAsText, kAsOutlines, kAsImages };
  const struct {
    const char* what;
    int device_class;
    uint32_t flags;
    Way way;
  } cases[] = {
      {"display", pdf::kDisplayDevice, kNoOwnTextOnPaper | kNoOutlinesOnPaper, kAsText},
      {"display without a way of its own", pdf::kDisplayDevice, kNoOwnTextOnDisplay, kAsImages},
      {"printer", pdf::kPrinterDevice, kNoOwnTextOnDisplay | kNoOutlinesOnPaper, kAsText},
      {"printer without a way of its own", pdf::kPrinterDevice, kNoOwnTextOnPaper, kAsOutlines},
      {"printer without outlines", pdf::kPrinterDevice, kNoOwnTextOnPaper | kNoOutlinesOnPaper, kAsImages},
  };
  const test::TestContent page("BT /F 14 Tf 10 10 Td (Word) Tj ET");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto sheet = WhiteSheet();
    test::PlainDriver::Calls calls;
    CJXQ_RenderDevice device;
    ASSERT_TRUE(device.SetDeviceDriver(std::make_unique<FineDriver>(*sheet, 0, calls, c.device_class)));
    const CJXQPDF_RenderOptions options{.flags = c.flags};
    CJXQPDF_RenderContext(*page).AppendLayerAndRender(device, *page, test::PageToPicture(*page), &options);
    EXPECT_EQ(calls.texts > 0, c.way == kAsText);
    EXPECT_EQ(calls.paths > 0, c.way == kAsOutlines);
    EXPECT_EQ(calls.bitmaps > 0, c.way == kAsImages);

    // The driver can't let anything shine through: it gets a picture of the veil with the text beneath.
    device.FillRect({0, 0, 200, 200}, 0x40FF0000);
    const auto veil = WhiteSheet();
    veil->CompositeRect(0, 0, 200, 200, 0x40FF0000);
    // A veil on a bare sheet is the yardstick, so what differs is the text that still shows
    // beneath. Fewer than 2000 pixels out of 40000 also means that the veil has the right colour
    // nearly everywhere else.
    const int ink = CountDifferences(*sheet, *veil);
    EXPECT_GT(ink, 50);
    EXPECT_LT(ink, 2000);
  }
}

TEST(ApplicationDevice, ColorsOfItsOwnMarksAreMirroredWithThePage) {
  CJXQ_GeDevice device;
  device.Create(1, 1, DIB_Rgb32);
  EXPECT_EQ(TranslateDarkColor(device, 0xFFFFFFFF), 0xFFFFFFFF);
  CJXQPDF_RenderOptions options{.ColorScheme = CJXQPDF_ColorScheme::Gray};
  device.set_render_options(&options);
  EXPECT_EQ(TranslateDarkColor(device, 0xFFFF0000), 0xFFFF0000);
  // The device reads the options through its pointer, so the change takes effect without setting
  // them again.
  options.ColorScheme = CJXQPDF_ColorScheme::MirroredLightness;
  EXPECT_EQ(TranslateDarkColor(device, 0xFFFFFFFF), 0xFF000000);
}

}  // namespace
