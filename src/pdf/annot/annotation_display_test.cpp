/*
 * Builds small documents in memory, draws their annotations into a white picture and probes single
 * pixels for the expected colour. DrawnPage holds the document, page, list, picture and device of
 * one run, and its Draw goes either straight to the device or through a render context, so that
 * both ways can be held to the same results. Other tests count driver calls, record callbacks, or
 * ask for the text, poster and icon matrix directly.
 */
#include "pdf/annot/annotation_display.h"

#include <gmock/gmock.h>

#include "base/scope_exit.h"
#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_border.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance_queries.h"
#include "pdf/annot/icon_placement.h"
#include "pdf/page/form.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "services/engine_context.h"
#include "testing/plain_driver.h"
#include "testing/test_rendering.h"

namespace {

using pdf::AppearanceMode;

constexpr uint32_t kWhite = 0xFFFFFF, kRed = 0xFF0000, kBlue = 0x0000FF;

// Objects 3 and 4 are a red and a blue appearance, 5 a layer that is off, 6 and 7 `extra_streams`.
struct DrawnPage {
  explicit DrawnPage(const std::string& annotations, const std::string& page_entries = "",
                     std::vector<std::string> extra_streams = {})
      : document(Build(annotations, page_entries, extra_streams)) {
    page.Load(document.get(), document->GetPage(0));
    // 7 is the display context that the reports have to carry.
    list.emplace(page, 7);
    picture = test::WhitePicture(page);
    device.Attach(&picture);
  }

  static std::string Build(const std::string& annotations, const std::string& page_entries,
                           const std::vector<std::string>& extra_streams) {
    test::PdfBuilder pdf;
    // The fill is far larger than BBox, so the white probes beside the rectangle also check that
    // the form is clipped.
    pdf.AddStream("/BBox[5 5 15 15]/Matrix[0 2 -2 0 9 9]", "1 0 0 rg 0 0 99 99 re f");
    pdf.AddStream("/BBox[0 0 1 1]", "0 0 1 rg 0 0 1 1 re f");
    pdf.Add("<</Type/OCG/Name(a)>>");
    for (const std::string& content : extra_streams) pdf.AddStream("/BBox[0 0 40 40]", content);
    pdf.AddToCatalog("/OCProperties<</OCGs[5 0 R]/D<</OFF[5 0 R]>>>>");
    pdf.AddPage("", "/Annots[" + annotations + "]" + page_entries);
    return pdf.Build();
  }

  void Draw(bool through_context, pdf::AnnotDisplay display) {
    CJXQPDF_OCContext layers(*document);
    CJXQPDF_RenderOptions options;
    options.OptionalContent = &layers;
    display.options = &options;
    display.user_matrix.Concat(test::PageToPicture(page));
    if (!through_context) return AnnotListDisplay(*list, device, display);
    CJXQPDF_RenderContext context;
    context.Init(page);
    AnnotListDisplay(*list, context, display);
    // Emptying the caches between queueing and rendering proves that a layer holds on to its form.
    for (const auto& annot : list->GetAnnots()) AnnotClearAppearanceCache(*annot);
    context.Render(device);
  }

  test::TestDocument document;
  CJXQPDF_Page page;
  std::optional<CJXQPDF_AnnotList> list;
  CJXQ_DIBitmap picture;
  CJXQ_GeDevice device;
};

std::string Annot(const std::string& entries) { return "<</Rect[20 20 60 60]" + entries + ">>"; }
std::string Red(const std::string& entries) { return Annot("/AP<</N 3 0 R>>" + entries); }

TEST(AnnotationDisplay, DrawsWhatTheEntriesAskFor) {
  struct Case {
    std::string annotations;
    std::vector<test::Probe> probes;
    pdf::AnnotDisplay display = {};
  };
  // `no_border` looks at the left edge. Borders lie inside the rectangle: a width of 3 colours
  // pixels 20 to 22 there, and a dash of 10 along the lower edge covers 20 to 30 and leaves a gap
  // up to 40.
  const test::Probe shown{40, 40, kRed}, absent{40, 40, kWhite}, no_border{20, 40, kWhite};
  // Flags add up: 6 is hidden (2) with print (4), 36 is no view (32) with print, 8 is no zoom.
  // Without the print flag nothing goes on paper. The clips that start at 60 and 59 stand on
  // either side of the rectangle's edge. A lone C value is a grey and four are CMYK, so 0 1 0 0
  // gives magenta, while an empty C draws no border.
  const Case cases[] = {
      {Red(""), {{20, 20, kRed}, {59, 59, kRed}, {19, 40, kWhite}, {40, 60, kWhite}}},
      {Red("/F 6"), {absent}},
      {Red("/F 6"), {absent}, {.printing = true}},
      {Red("/F 36"), {absent}},
      {Red("/F 36"), {shown}, {.printing = true}},
      {Red(""), {absent}, {.printing = true}},
      {Red("/OC 5 0 R"), {absent}},
      {Red("/Subtype/Text/IRT<<>>"), {absent}},
      {Red("/Subtype/FreeText/IRT<<>>"), {shown}},
      {Red(""), {absent}, {.clip = CJXQ_IntRect{60, 0, 200, 200}}},
      {Red(""), {shown}, {.clip = CJXQ_IntRect{59, 0, 200, 200}}},
      {Red("/Subtype/Widget") + Annot("/AP<</N 4 0 R>>"), {shown}},
      {Red("/Subtype/Widget") + Annot("/AP<</N 4 0 R>>"), {{40, 40, kBlue}}, {.widgets = false}},
      {Red("/F 8"),
       {{40, 119, kRed}, {79, 80, kRed}, {81, 100, kWhite}, {60, 78, kWhite}},
       {.user_matrix = {2, 0, 0, 2, 0, 0}}},
      {Annot(""), {{20, 40, 0}, {21, 40, kWhite}, {19, 40, kWhite}}},
      {Annot("/Border[0 0 3]/C[1 0 0]"), {{22, 40, kRed}, {23, 40, kWhite}}},
      {Annot("/C[.5]"), {{20, 40, 0x7F7F7F}}},
      {Annot("/C[0 1 0 0]"), {{20, 40, 0xFF00FF}}},
      {Annot("/C[]"), {no_border}},
      {Annot("/Border[0 0 2[10]]"), {{25, 20, 0}, {35, 20, kWhite}}},
      {Annot("/BS<</S/U/W 2>>/Border[0 0 0]"), {{40, 21, 0}, no_border}},
      {Annot("/Border[0 0 0]"), {no_border}},
      {Annot("/Border[0 0 1 7]"), {no_border}},
      {Annot("/BS<</S/S>>"), {no_border}},
      {Annot("/Subtype/Popup"), {no_border}},
      {Annot("/Subtype/Screen"), {no_border}},
      {Annot("/Subtype/Screen/Border[0 0 1]"), {{20, 40, 0}}},
  };
  for (const Case& c : cases) {
    for (const bool through_context : {false, true}) {
      SCOPED_TRACE(c.annotations + (through_context ? " as layers" : " at once"));
      DrawnPage page(c.annotations);
      page.Draw(through_context, c.display);
      for (const test::Probe& probe : c.probes) EXPECT_TRUE(test::Shows(page.picture, probe));
    }
  }
}

TEST(AnnotationDisplay, UnderlineOfALinkStaysBelowOnATurnedPage) {
  for (const char* rotation : {"/Rotate 90", "/Rotate 180", "/Rotate 270"}) {
    DrawnPage page("<</Subtype/Link/Rect[80 80 120 120]/BS<</S/U/W 2>>>>", rotation);
    page.Draw(false, {});
    // One probe serves for all three turns: the line has to follow the lower edge as the reader
    // sees it, not the page's own axes.
    EXPECT_TRUE(test::Shows(page.picture, {100, 80, 0})) << rotation;
  }
}

TEST(AnnotationDisplay, PrintersGetTheBordersThatAreToBePrinted) {
  DrawnPage page(Annot("/Subtype/Link"));
  for (const int device_class : {pdf::kDisplayDevice, pdf::kPrinterDevice}) {
    test::PlainDriver::Calls calls;
    CJXQ_RenderDevice device;
    ASSERT_TRUE(
        device.SetDeviceDriver(std::make_unique<test::PlainDriver>(page.picture, 0, calls, device_class)));
    // Printing is not asked for here, so only the device's class can hold back a link without the
    // print flag.
    AnnotDrawBorder(*page.list->GetAnnots()[0], device, {}, nullptr);
    EXPECT_EQ(calls.paths, device_class == pdf::kDisplayDevice);
  }
}

TEST(AnnotationDisplay, ContextReportsAlsoWhatShowsNothing) {
  DrawnPage page(Annot("/Subtype/Widget") + Red("/Subtype/Stamp") + Red("/F 2"));
  std::string told;
  page.Draw(true, {.on_drawn = [&](int context, CJXQPDF_Annot& annot, const CJXQ_Matrix&) {
              told += AnnotGetSubtype(annot) + std::to_string(context);
            }});
  // The widget comes first in the list but is told last, though it has neither an appearance nor a
  // border. The third annotation is hidden and not told at all.
  EXPECT_EQ(told, "Stamp7Widget7");
}

TEST(AnnotationDisplay, InkMarkupIsOfferedOnlyForTheAppearanceMadeFromIt) {
  struct Recorder : pdf::InkMarkupRenderer {
    void Render(std::string_view xml, const CJXQ_FloatRect&) override { seen += xml; }
    std::string seen;
  } recorder;
  // The digest is taken from the argument while the appearance is always stream 6, so only the
  // annotation made with "q Q" matches.
  const auto ink = [](std::string_view content) {
    return Annot("/AP<</N 6 0 R>>/MK<<>>/InkML<</DefXML 7 0 R/Md5(" + AnnotInkMLDigest(content) + ")>>");
  };
  DrawnPage page(ink("q Q") + ink("other"), "", {"q Q", "<ink/>"});
  CJXQPDF_RenderOptions options;
  options.InkMarkup = &recorder;
  // The ink renderer is looked for in the device's options; those in AnnotDisplay are replaced by
  // Draw.
  page.device.set_render_options(&options);
  page.Draw(false, {});
  EXPECT_EQ(recorder.seen, "<ink/>");
}

TEST(AppearanceQueries, TextOutlivesDrawingWithoutIt) {
  DrawnPage page(Annot("/AP<</N 6 0 R/D 7 0 R>>"), "",
                 {"1 0 0 rg 0 0 40 40 re f 0 g BT 3 Tr /F 9 Tf (a) Tj 0 Tr /F 99 Tf (I) Tj ET",
                  "BT 3 Tr /F 9 Tf [(a) 5 (b)] TJ /F 8 Tf (c) Tj ET"});
  CJXQPDF_Annot& annot = *page.list->GetAnnots()[0];
  ASSERT_TRUE(AnnotRenderShapesOnly(annot, page.page, page.device, AppearanceMode::Normal,
                                    {.user_matrix = test::PageToPicture(page.page)}));
  EXPECT_TRUE(test::Shows(page.picture, {39, 40, kRed}));
  // The cached form is drawn again here. Its black letter would be missing if the call above had
  // removed objects from that form and not from a clone.
  page.Draw(false, {});
  EXPECT_TRUE(test::Shows(page.picture, {39, 40, 0}));

  EXPECT_EQ(AnnotGetAppearanceFontSize(annot, page.page), 99);
  EXPECT_FALSE(AnnotGetAppearanceText(annot, page.page));
  EXPECT_EQ(AnnotGetAppearanceFontSize(annot, page.page, AppearanceMode::Down), 9);
  EXPECT_EQ(AnnotGetAppearanceText(annot, page.page, AppearanceMode::Down).value().text, u"abc");
}

TEST(AppearanceQueries, PosterFillsTheMoviesBox) {
  DrawnPage page(Annot("/Subtype/Movie/Movie<</Poster 4 0 R>>"));
  CJXQPDF_Form owner(page.document.get(), nullptr);
  ASSERT_TRUE(AnnotInsertMoviePoster(*page.list->GetAnnots()[0], owner, {0, 40, 0, 30}, {2, 0, 0, 2, 0, 0},
                                     {4, 0, 0, 4, 9, 9}));
  // The box is divided by the scale of 2, so 40 by 30 becomes 20 by 15. The other matrix leaves no
  // trace in it.
  EXPECT_EQ(owner.GetObjectAtIndex(0)->GetPaintedBox(), (CJXQ_FloatRect{0, 20, 0, 15}));
}

TEST(IconPlacement, TheHostTurnsIconsAboutTheirCentre) {
  const auto box = CJXQ_FloatRect::FromCorners(0, 0, 20, 10);
  EXPECT_EQ(BuildIconMatrixPrefix(box, {1, 0, 0, 1, 2.5f, 3}), "q 1 0 0 1 2.5 3 cm\n");

  auto& turn = host::Context().Options().appearance_transform;
  // The transform belongs to the shared host options, so it has to be put back for the tests that
  // follow.
  const base::ScopeExit restore([&, before = turn] { turn = before; });
  turn = {0, 1, -1, 0};
  // The icon's origin sits at (10, 5), the centre of the box, and a quarter turn about that point
  // leaves it there. A turn about the corner (0, 0) would shift it to -5 10.
  EXPECT_EQ(BuildIconMatrixPrefix(box, {1, 0, 0, 1, 10, 5}), "q 0 1 -1 0 10 5 cm\n");
}

TEST(AnnotationDisplay, AllAppearancesShareOneBudget) {
  std::string fills, annotations;
  for (int i = 0; i < 1000; ++i) fills += "0 0 40 40 re f ";
  for (int i = 0; i < 250; ++i) annotations += "<</Subtype/Stamp/Rect[0 0 200 200]/AP<</N 6 0 R>>>>";
  annotations += "<</Subtype/Stamp/Rect[0 0 200 200]/AP<</N 4 0 R>>>>";
  for (const bool through_context : {false, true}) {
    DrawnPage page(annotations, "", {"1 0 0 rg " + fills});
    page.Draw(through_context, {});
    // 250 stamps of 1000 fills each use up the budget before the blue one on top is reached. Were
    // the budget counted for each annotation, blue would cover the red.
    EXPECT_TRUE(test::Shows(page.picture, {100, 100, kRed}));
  }
}

}  // namespace
