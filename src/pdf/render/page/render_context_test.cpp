/*
 * Draws small generated PDFs and checks pixels and callbacks. One helper takes a page through the
 * incremental renderer and compares it with a rendering in one go; the other tests probe single
 * pixels. Contexts and options only borrow, so page, picture and optional content stay alive until
 * the drawing is over.
 */
#include "pdf/render/page/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "graphics/device/render_device.h"
#include "pdf/page/form_object.h"
#include "pdf/render/page/incremental_render.h"
#include "pdf/render/page/optional_content.h"
#include "testing/pauses.h"
#include "testing/test_rendering.h"

namespace {

// Parses and draws the first page with a pause at every question; returns the number of steps.
int ExpectSameInSteps(CJXQPDF_Document& document) {
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(0));
  // Parsing is only started here, so that the rest of it falls into the steps below and is
  // interrupted too.
  page.StartParse();
  CJXQ_DIBitmap picture = test::WhitePicture(page);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  CJXQPDF_RenderContext context;
  context.Init(page);
  context.AddLayer(page, test::PageToPicture(page));
  CJXQPDF_OCContext optional_content(document);
  const CJXQPDF_RenderOptions options{.OptionalContent = &optional_content};

  CJXQPDF_IncrementalRender render;
  render.Start(&context, &device, &options);
  test::AlwaysPause pause;
  int steps = 0;
  for (; render.state() == IncrementalRenderState::Running; ++steps) render.Continue(&pause);
  EXPECT_EQ(render.state(), IncrementalRenderState::Done);

  CJXQPDF_Page at_once;
  at_once.Load(&document, document.GetPage(0));
  at_once.ParseContent();
  EXPECT_TRUE(std::ranges::equal(picture.GetBuffer(), test::Render(at_once).GetBuffer()));
  return steps;
}

TEST(IncrementalRender, PausesChangeNothing) {
  for (const std::string group : {"", "/Group<</S/Transparency/I true>>"}) {
    SCOPED_TRACE(group);
    std::string samples(1500 * 1500, '\0');
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<char>(i / 700);
    std::string content = "0 0 m 200 20 l 90 200 l W n q 150 20 -20 150 30 0 cm /I Do Q /X Do ";
    // The two scalings cancel out, .4 times 2.5 being 1, so each round only moves the rectangle by
    // (.3, .2); after 500 rounds the origin lies at (150, 100).
    for (int i = 0; i < 500; ++i) content += ".4 0 0 1 .3 .2 cm 2.5 0 0 1 0 0 cm 0 0 30 40 re S ";
    content += "/D gs 1 0 0 rg -200 -200 400 220 re f q 99 0 0 99 -99 0 cm /I Do Q BT /F 9 Tf (Last) Tj ET";

    test::PdfBuilder pdf;
    pdf.AddStream("/Subtype/Image/Width 1500/Height 1500/BitsPerComponent 8/ColorSpace/DeviceGray", samples);
    pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", "0 1 0 rg 50 50 90 90 re f");
    pdf.AddPage(content,
                group + "/Resources<</XObject<</I 3 0 R/X 4 0 R>>/ExtGState<</D<</BM/Difference>>>>>>");
    // More than seven steps show that the rendering really was interrupted; equal pixels alone
    // would not.
    EXPECT_GT(ExpectSameInSteps(*test::TestDocument(pdf.Build())), 7);
  }
}

TEST(RenderContext, AnIsolatedPageDoesNotBlendWithThePaper) {
  test::PdfBuilder pdf;
  pdf.AddPage("/D gs 1 0 0 rg 0 0 9 9 re f",
              "/Group<</S/Transparency/I true>>/Resources<</ExtGState<</D<</BM/Difference>>>>>>");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  page.Load(document.get(), document->GetPage(0));
  page.ParseContent();
  // Difference with white paper would turn the red into cyan, 0x00FFFF; inside the isolated group
  // there is nothing below to differ from, so it stays red.
  EXPECT_TRUE(test::Shows(test::Render(page), {5, 5, 0xFF0000}));
}

TEST(RenderContext, StopsAtAnObjectInsideAForm) {
  test::PdfBuilder pdf;
  pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", "0 0 9 9 re f 10 0 9 9 re f");
  const test::TestContent page("/X Do 20 0 9 9 re f", "/XObject<</X 3 0 R>>", pdf);
  std::string reported;
  CJXQPDF_RenderContext context;
  context.Init(*page);
  context.AddCallbackLayer([&] { reported += "before "; });
  context.AddLayer(*page, test::PageToPicture(*page), [&] { reported += "page"; });
  context.AddCallbackLayer([&] { reported += " after"; });

  CJXQ_DIBitmap picture = test::WhitePicture(*page);
  // The stop object is the form's second rectangle: the first is drawn black, while the second and
  // the page's own one after the form stay white.
  context.RenderIntoBitmap(picture, page.Form(0).form->GetObjectAtIndex(1));
  // The layer that was cut short still reports itself, but the layer after it is not reached.
  EXPECT_EQ(reported, "before page");
  constexpr uint32_t kWhite = 0xFFFFFF;
  for (const test::Probe probe : {test::Probe{5, 5, 0}, {15, 5, kWhite}, {25, 5, kWhite}}) {
    EXPECT_TRUE(test::Shows(picture, probe));
  }
}

}  // namespace
