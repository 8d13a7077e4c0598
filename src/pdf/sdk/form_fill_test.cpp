#include "pdf/sdk/form_fill.h"

#include <gtest/gtest.h>

#include "graphics/device/render_device.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/test_rendering.h"

namespace {

// Fields and notes over a page that is all white, or all dark at night.
CJXQ_DIBitmap DrawForm(test::FormSession& session, const CPDFSDK_ViewPage& view,
                       const pdf::FormDrawing& drawing) {
  const CJXQPDF_Page& page = *view.PageViewGetPDFPage();
  CJXQ_DIBitmap picture = test::WhitePicture(page);
  if (drawing.in_night_colors) picture.Clear(0xFF313131);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  FormFillDraw(session.environment, device, view.page, nullptr, {0, 0, 200, 200}, test::PageToPicture(page),
               drawing);
  EXPECT_EQ(device.render_options(), nullptr);
  return picture;
}

TEST(FormFillDraw, FieldsAreDarkAtNightWhileTheyAreFilledIn) {
  test::PdfBuilder pdf;
  const std::string field =
      pdf.Add("<</Subtype/Widget/T(field)/FT/Tx/F 4/Rect[20 140 120 160]/DA(/F 9 Tf)>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  test::FormSession session(pdf.Build());
  const CPDFSDK_ViewPage& view = session.Open(0);
  session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"field"));
  const CJXQ_DIBitmap picture = DrawForm(session, view, {.in_night_colors = true});
  EXPECT_LT(picture.GetPixel(100, 200 - 150) & 0xFF, 0x80);
}

// Another program has drawn the list in red, maybe with rows of another height.
TEST(FormFillDraw, AListShowsTheRowsThatAClickGoesBy) {
  test::PdfBuilder pdf;
  const std::string look = pdf.AddStream("/Subtype/Form/BBox[0 0 100 40]", "1 0 0 rg 0 0 100 40 re f");
  const std::string field =
      pdf.Add("<</Subtype/Widget/T(list)/FT/Ch/Opt[(a)(b)]/F 4/Rect[20 140 120 180]/DA(/F 9 Tf)/AP<</N " +
              look + ">>>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  for (const auto& [pointer, color] :
       {std::pair(CJXQ_PointF{60, 170}, 0xFFFFFFu), {CJXQ_PointF{60, 20}, 0xFF0000u}}) {
    view.OnMouseMove(pointer, 0);
    EXPECT_TRUE(test::Shows(DrawForm(session, view, {}), {100, 145, color}));
  }
}

// The one below it is blue.
TEST(FormFillDraw, ATextThatGrowsHidesWhatIsBelow) {
  test::PdfBuilder pdf;
  const std::string look = pdf.AddStream("/Subtype/Form/BBox[0 0 100 60]", "0 0 1 rg 0 0 100 60 re f");
  const std::string field =
      pdf.Add("<</Subtype/Widget/T(note)/FT/Tx/Ff 4096/F 4/Rect[20 140 120 160]/DA(/F 9 Tf)>>");
  const std::string below =
      pdf.Add("<</Subtype/Widget/T(below)/FT/Tx/F 4/Rect[20 80 120 140]/AP<</N " + look + ">>>>");
  pdf.AddPage("", "/Annots[" + field + " " + below + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + " " + below + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"note"));
  for (const char32_t character : {U'a', U'\r', U'b', U'\r', U'c', U'\r', U'd'}) view.OnChar(character, 0);
  const CJXQ_DIBitmap picture = DrawForm(session, view, {});
  EXPECT_TRUE(test::Shows(picture, {100, 130, 0xFFFFFF}));
  EXPECT_TRUE(test::Shows(picture, {100, 90, 0x0000FF}));
}

TEST(FormFillDraw, OnlyATickThatDrawsNothingIsABlackSquare) {
  const struct {
    const char* look;
    uint32_t color;
  } cases[] = {{"1 0 0 rg 8 8 3 3 re f", 0xFFFFFF}, {"q Q", 0x000000}};
  for (const auto& [look, color] : cases) {
    test::PdfBuilder pdf;
    const std::string field =
        pdf.Add("<</Subtype/Widget/T(box)/FT/Btn/V/On/AS/On/F 4/Rect[20 140 40 160]/AP<</N<</On " +
                pdf.AddStream("/Subtype/Form/BBox[0 0 20 20]", look) + ">>>>>>");
    pdf.AddPage("", "/Annots[" + field + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
    test::FormSession session(pdf.Build());
    EXPECT_TRUE(test::Shows(DrawForm(session, session.Open(0), {}), {24, 144, color})) << look;
  }
}

// A field that only paper shows, one that is in use, a picture in a layer to be printed, and a note.
TEST(FormFillDraw, ShowsWhatIsMeantForScreenOrPaper) {
  test::PdfBuilder pdf;
  const std::string look =
      "/AP<</N " + pdf.AddStream("/Subtype/Form/BBox[0 0 20 20]", "1 0 0 rg 0 0 20 20 re f") + ">>>>";
  const std::string layer =
      pdf.Add("<</Type/OCG/Name(a)/Usage<</Print<</PrintState/ON>>/View<</ViewState/OFF>>>>>>");
  const std::string fields =
      pdf.Add("<</Subtype/Widget/FT/Tx/DA(/F 9 Tf)/T(unseen)/F 36/Rect[10 10 30 30]" + look) + " " +
      pdf.Add("<</Subtype/Widget/FT/Tx/DA(/F 9 Tf)/T(used)/F 4/Rect[50 10 70 30]" + look);
  pdf.AddPage("", "/Annots[" + fields + "<</Subtype/Square/F 4/Rect[90 10 110 30]/OC " + layer + look +
                      "<</Subtype/Text/F 4/Rect[130 10 150 30]" + look + "]");
  const std::string layers = "/OCGs[" + layer + "]";
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]>>/OCProperties<<" + layers +
                   "/D<</AS[<</Event/Print/Category[/Print]" + layers + ">><</Event/View/Category[/View]" +
                   layers + ">>]>>>>");
  test::FormSession session(pdf.Build());
  const CPDFSDK_ViewPage& view = session.Open(0);
  session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"used"));
  const struct {
    pdf::FormDrawing drawing;
    std::array<bool, 4> is_red;
  } cases[] = {
      {{}, {false, false, false, true}},
      {{.hides_text_notes = true}, {false, false, false, false}},
      {{.option_flags = pdf::render_flag::kPrinting}, {true, true, true, true}},
  };
  for (const auto& c : cases) {
    const CJXQ_DIBitmap picture = DrawForm(session, view, c.drawing);
    for (int i = 0; i < 4; ++i)
      EXPECT_TRUE(test::Shows(picture, {20 + 40 * i, 20, c.is_red[i] ? 0xFF0000u : 0xFFFFFFu})) << i;
  }
}

}  // namespace
