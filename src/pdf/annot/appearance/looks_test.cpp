// What annotations look like on a page, whether their appearances are stored or only shown.

#include <gmock/gmock.h>

#include <regex>

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/render/page/optional_content.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/test_rendering.h"

namespace {

using pdf::StandardAppearances;

// Colours are 0xRRGGBB without alpha, which is why pixels are masked with 0xFFFFFF before they are
// compared.
constexpr uint32_t kWhite = 0xFFFFFF, kRed = 0xFF0000, kBlue = 0x0000FF, kYellow = 0xFFFF00, kGrey = 0x6F6F6F;

// Object 3 is a picture of one green pixel, 4 a blue appearance and 5 a note.
struct AnnotatedSheet {
  // The list is made last, from the loaded page. It can be made anew with emplace when a test has
  // changed the annotations and wants them without the looks they were given before.
  explicit AnnotatedSheet(const std::string& annotations) : document(Build(annotations)) {
    page.Load(document.get(), document->GetPage(0));
    list.emplace(page);
  }

  static std::string Build(const std::string& annotations) {
    test::PdfBuilder pdf;
    // The length is passed along because the data starts with a zero byte, at which a plain string
    // literal would end. The pixel is 00 FF 00, pure green.
    pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB", {"\0\xFF\0", 3});
    pdf.AddStream("/BBox[0 0 9 9]", "0 0 1 rg 0 0 9 9 re f");
    pdf.Add("<</Subtype/Text/Rect[0 0 26 26]/C[1 1 0]>>");
    // The calls above give the objects their numbers in this order. Tests write 3 0 R, 4 0 R and 5
    // 0 R into their annotations, so a new object belongs after them.
    pdf.AddPage("", "/Annots[" + annotations + "]");
    return pdf.Build();
  }

  // Each call starts from a white picture of the page, so a test may draw, change something and
  // draw again. It only draws: looks that are missing must have been stored or shown before.
  CJXQ_DIBitmap Draw() {
    CJXQ_DIBitmap picture = test::WhitePicture(page);
    CJXQPDF_OCContext layers(*document);
    CJXQPDF_RenderOptions options;
    options.OptionalContent = &layers;
    CJXQ_GeDevice device;
    device.Attach(&picture);
    AnnotListDisplay(*list, device, {.user_matrix = test::PageToPicture(page), .options = &options});
    return picture;
  }
  void Store() {
    // Goes by the returned value, so it also passes for an annotation that already had an
    // appearance and got no new one.
    for (const auto& annot : list->GetAnnots()) EXPECT_TRUE(StandardAppearances().GenerateAppearance(*annot));
  }

  // The order of the members matters: the page refers to the document and the list to the page, so
  // they are destroyed in reverse.
  test::TestDocument document;
  CJXQPDF_Page page;
  std::optional<CJXQPDF_AnnotList> list;
};

// Counts the pixels of `a` that `b` does not show within a tolerance of 16. The loop runs over the
// size of `a`, so both pictures should come from pages of one size.
int CountDifferences(const CJXQ_DIBitmap& a, const CJXQ_DIBitmap& b) {
  int count = 0;
  for (int y = 0; y < a.height(); ++y) {
    for (int x = 0; x < a.width(); ++x) {
      // Bitmap rows count from the top, probes from the bottom as on the page. In a picture 100
      // high, y = 0 becomes row 99.
      const int row = a.height() - 1 - y;
      count += !test::Shows(b, {x, row, a.GetPixel(x, y) & 0xFFFFFF, 16});
    }
  }
  return count;
}

// Adds a rectangle of 100 by 60 and the colour red where the entries name none. The search is for
// "/C[" with its bracket, so that "/Contents", "/CheckBoxesColor", "/IC[" and the "/S/C" of a
// cloudy border are not taken for a colour.
std::string Annot(const std::string& entries) {
  const char* const rect = entries.find("/Rect") == entries.npos ? "/Rect[20 20 120 80]" : "";
  const char* const color = entries.find("/C[") == entries.npos ? "/C[1 0 0]" : "";
  return "<<" + entries + rect + color + ">>";
}

// Entries as Annot() takes them, and places on the page with the colour that must be there.
struct Look {
  std::string entries;
  std::vector<test::Probe> probes;
};

// White probes matter as much as coloured ones. The polyline is white at (70, 21), where the
// closing side of the same polygon would run. The dimension line starts at y = 20 and "LL" lifts
// it by 30, so it is red at y = 50, its leader still at 53 because "LLE" adds 5, and the gap at
// (70, 50) belongs to the caption. Some entries have a "Rect" far from their points and must still
// show at the points.
const Look kLooks[] = {
    {"/Subtype/Highlight/C[1 1 0]/QuadPoints[20 40 60 40 20 20 60 20 80 40 90 40 80 20 90 20]",
     {{40, 30, kYellow}, {85, 30, kYellow}, {70, 30, kWhite}}},
    {"/Subtype/Highlight/C[1 1 0]", {{70, 50, kYellow}}},
    {"/Subtype/Highlight/C[1 1 0]/Rect[50 20 50 80]", {{50, 50, kYellow}}},
    {"/Subtype/Underline/QuadPoints[20 60 100 60 20 34.3125 100 34.3125]",
     {{60, 33, kRed}, {60, 36, kWhite}}},
    {"/Subtype/Underline", {{70, 24, kRed}, {70, 28, kWhite}, {70, 79, kWhite}}},
    // Around the box, from the baseline on.
    {"/Subtype/Underline/QuadPoints[20 34.3125 100 34.3125 100 60 20 60]",
     {{60, 33, kRed}, {60, 36, kWhite}, {60, 60, kWhite}}},
    // In rows, once the lower corners first, once as Hebrew text runs.
    {"/Subtype/Underline/QuadPoints[20 34.3125 100 34.3125 20 60 100 60]",
     {{60, 33, kRed}, {60, 36, kWhite}, {60, 60, kWhite}}},
    {"/Subtype/Underline/QuadPoints[100 60 20 60 100 34.3125 20 34.3125]",
     {{60, 33, kRed}, {60, 36, kWhite}, {60, 60, kWhite}}},
    {"/Subtype/Highlight/C[1 1 0]/QuadPoints[20 20 60 20 60 40 20 40]",
     {{22, 30, kYellow}, {40, 30, kYellow}, {58, 30, kYellow}}},
    {"/Subtype/StrikeOut/QuadPoints[20 60 100 60 20 34 100 34]", {{60, 47, kRed}, {60, 35, kWhite}}},
    {"/Subtype/Squiggly/QuadPoints[20 120 180 120 20 20 180 20]/Rect[0 0 200 200]",
     {{33, 38, kRed}, {45, 26, kRed}, {45, 38, kWhite}}},
    {"/Subtype/Caret/Rect[20 20 60 110]", {{40, 95, kRed}, {40, 30, kWhite}}},
    {"/Subtype/Line/L[20 50 120 50]/BS<</W 4>>", {{70, 50, kRed}, {70, 55, kWhite}}},
    {"/Subtype/Line/L[20 50 120 50]/BS<</W 4>>/LE[/None/RClosedArrow]/IC[1 1 0]", {{133, 50, kYellow}}},
    {"/Subtype/Line/IT/LineDimension/L[20 20 120 20]/LL 30/LLE 5/C[1 0 0]/BS<</W 2>>/Contents( . )",
     {{20, 53, kRed}, {40, 50, kRed}, {70, 50, kWhite}, {100, 50, kRed}}},
    {"/Subtype/PolyLine/Vertices[20 20 70 70 120 20]/BS<</W 4>>", {{45, 45, kRed}, {70, 21, kWhite}}},
    {"/Subtype/Polygon/Vertices[20 20 70 70 120 20]/BS<</W 4>>/IC[1 1 0]",
     {{45, 45, kRed}, {70, 40, kYellow}}},
    {"/Subtype/Polygon/Vertices[40 40 160 40 160 160 40 160]/BE<</S/C/I 2>>/IC[1 1 0]",
     {{50, 33, kYellow}, {100, 100, kYellow}}},
    {"/Subtype/Square/BS<</W 4>>/IC[1 1 0]", {{21, 50, kRed}, {25, 50, kYellow}, {19, 50, kWhite}}},
    {"/Subtype/Square/BE<</S/C/I 1>>/IC[1 1 0]", {{70, 50, kYellow}, {70, 79, kYellow}, {70, 86, kWhite}}},
    {"/Subtype/Circle/BS<</W 4>>", {{24, 50, kRed}, {21, 50, kWhite}, {70, 50, kWhite}, {25, 75, kWhite}}},
    {"/Subtype/Circle/BS<</W 0>>/IC[1 1 0]", {{70, 20, kYellow}, {70, 50, kYellow}}},
    {"/Subtype/Circle/BE<</S/C/I 2>>/IC[1 1 0]", {{70, 50, kYellow}, {70, 79, kYellow}, {70, 91, kWhite}}},
    {"/Subtype/Circle/BE<</S/C/I 2>>/IC[1 1 0]/Rect[20 20 140 120]/RD[15 15 15 15]", {{133, 70, kYellow}}},
    {"/Subtype/Ink/InkList[[30 30 60 60 90 30 110 60][40 70]]/BS<</W 8>>",
     {{30, 30, kRed}, {60, 60, kRed}, {90, 30, kRed}, {110, 60, kRed}, {40, 70, kRed}}},
    {"/Subtype/Ink/InkList[[30 30 60 60]]/BS<</W 8>>/Rect[150 150 180 180]", {{45, 45, kRed}}},
    {"/Subtype/Highlight/QuadPoints[20 40 60 40 20 20 60 20]/Rect[150 150 180 180]", {{40, 30, kRed}}},
    {"/Subtype/Ink/InkList[[0]]/InkListBrush[[30 50 4 70 50 8 110 50 1]]",
     {{70, 54, kRed}, {70, 46, kRed}, {105, 54, kWhite}, {50, 50, kRed}}},
    {"/Subtype/Text/C[1 1 0]/Rect[20 20 46 46]", {{22, 22, kYellow}, {20, 30, kGrey}, {33, 39, kWhite}}},
    {"/Subtype/Text/C[1 1 0]/Rect[20 20 68 68]/Name/Help/HighDpi true",
     {{24, 24, kYellow}, {32, 44, kWhite}}},
    {"/Subtype/FileAttachment/C[1 1 0]/Rect[20 20 60 60]/Name/Graph", {{22, 30, kYellow}}},
    {"/Subtype/FileAttachment/C[1 1 0]/Rect[20 20 60 60]", {{30, 35, kYellow}}},
    {"/Subtype/Text/C[]/Rect[20 20 46 46]", {{22, 22, kWhite}, {20, 30, kGrey}}},
    {"/Subtype/FileAttachment/C[]/Rect[20 20 60 60]", {{30, 35, 0}}},
    {"/Subtype/Stamp/Name/Cross/Rect[0 0 132 132]", {{66, 66, kRed}, {66, 20, kWhite}}},
    {"/Subtype/Stamp/Name/NotAgreed/Rect[0 0 132 132]", {{66, 127, 0xF5484C}, {66, 105, kWhite}}},
    {"/Subtype/Stamp/Name/Draft/Rect[0 0 132 132]", {{3, 65, 0x1DA3FF}}},
    {"/Subtype/Screen/IT/Image/MK<</I 3 0 R>>", {{70, 50, 0x00FF00}, {21, 21, 0x00FF00}, {121, 50, kWhite}}},
};

// Runs each look through both ways of the code: made for display only, and stored in the
// annotation. The pictures must agree, and only storing may leave traces in the document.
TEST(Looks, AreTheSameShownAndStored) {
  for (const auto& [entries, probes] : kLooks) {
    SCOPED_TRACE(entries);
    AnnotatedSheet shown(Annot(entries));
    // A copy and the highest object number are taken before anything is shown. Builders adjust
    // entries such as "Rect" and "RD", so this notices when one of them works on the real
    // annotation instead of a copy.
    const auto annotation = shown.list->GetAnnots()[0]->GetDict().Clone();
    const uint32_t last_number = shown.document->GetLastObjNum();
    StandardAppearances().ShowMissingAppearances(*shown.list);
    const CJXQ_DIBitmap picture = shown.Draw();
    for (const test::Probe& probe : probes) EXPECT_TRUE(test::Shows(picture, probe));
    EXPECT_TRUE(shown.list->GetAnnots()[0]->GetDict().Equals(annotation.get()));
    EXPECT_EQ(shown.document->GetLastObjNum(), last_number) << "looking changes the document";

    AnnotatedSheet stored(Annot(entries));
    // The second round starts from what the first has written. A cloudy square, for example,
    // already has its larger "Rect" and its "RD" by then, and must not grow once more.
    for (const char* const round : {"first", "second"}) {
      stored.Store();
      constexpr int kSmoothedDots = 4;  // text is smoothed differently from its outlines
      EXPECT_LE(CountDifferences(stored.Draw(), picture), kSmoothedDots) << round;
    }
  }
}

// Who has no colour, no picture or no points shows nothing, and is told so.
TEST(Looks, AreNotStoredWhereThereIsNothingToShow) {
  // Each entry lacks what its builder needs, or has no builder. The square has a width of 0 and no
  // "IC", so neither border nor interior is left to paint.
  for (const char* const entries :
       {"/Subtype/Line", "/Subtype/PolyLine/Vertices[]", "/Subtype/Ink", "/Subtype/Square/BS<</W 0>>",
        "/Subtype/Stamp/Name/Sold", "/Subtype/Screen/IT/Image", "/Subtype/FreeText", "/Subtype/Widget/FT/Btn",
        "/Subtype/Link"}) {
    AnnotatedSheet sheet(Annot(entries));
    const pdf::AnnotPtr annot = sheet.list->GetAnnots()[0];
    // The result tells whether the annotation has a normal appearance in the end. None of these
    // came with one, so false means that nothing was stored.
    EXPECT_FALSE(StandardAppearances().GenerateAppearance(*annot)) << entries;
    EXPECT_FALSE(annot->GetDict().KeyExist("AP")) << entries;
    StandardAppearances().ShowMissingAppearances(*sheet.list);
    const std::string_view subtype = annot->GetDict().GetConstStringFor("Subtype");
    // The probe lies on the left edge of the default rectangle. Links and free texts show a red
    // border there even though nothing was stored, the others leave the page white.
    const bool has_border = subtype == "Link" || subtype == "FreeText";
    EXPECT_TRUE(test::Shows(sheet.Draw(), {20, 50, has_border ? kRed : kWhite})) << entries;
  }
}

// The stored look is blue, a new one red.
TEST(Looks, OfFieldsAreNewIfTheirFormAsksForThem) {
  // The background in "MK" is red, the stored appearance is blue, so the colour tells which of
  // them is shown. The last value is the surrogate pair D83F DFFD, which is the one character
  // U+1FFFD. It counts as missing only if both halves are read together.
  const struct {
    const char *needs, *value;
    uint32_t color;
  } cases[] = {{"true", "(new)", kRed},
               {"false", "(new)", kBlue},
               {"true", "<FEFF6771>", kRed},        // no font of the document shows it
               {"true", "<FEFFD83FDFFD>", kBlue}};  // none at all does
  for (const auto& [needs, value, color] : cases) {
    SCOPED_TRACE(std::string(needs) + value);
    AnnotatedSheet sheet(
        "<</Subtype/Widget/FT/Tx/DA(/Helv 9 Tf)/MK<</BG[1 0 0]>>/Rect[20 20 120 80]/AP<</N 4 0 R>>/V" +
        std::string(value) + ">>");
    // The form is added to the finished document, but before the looks are made, since that is
    // when its flag is read.
    sheet.document->GetRoot()->SetFor(
        "AcroForm", test::ParseDictionary("<</NeedAppearances " + std::string(needs) + ">>"));
    StandardAppearances().ShowMissingAppearances(*sheet.list);
    // Near the upper right corner of the field, where its background shows.
    EXPECT_TRUE(test::Shows(sheet.Draw(), {110, 70, color}));
    // Dropping the look that was only shown brings back the stored one, which is blue in each of
    // the cases.
    AnnotClearAppearanceCache(*sheet.list->GetAnnots()[0]);  // somebody has stored a new one
    EXPECT_TRUE(test::Shows(sheet.Draw(), {110, 70, kBlue}));
  }
}

// The appearance that was there is turned by a quarter.
TEST(Looks, OfTurnedCaretsFitTheirRect) {
  // The sides are in the order left, right, bottom, top. The caret is 20 wide and 60 high around
  // (30, 50). Turned about that centre it is 60 wide and 20 high, from (0, 40) to (60, 60).
  const CJXQ_FloatRect upright{20, 40, 20, 80}, lying{0, 60, 40, 60};
  for (const auto& [caret, wanted] :
       {std::pair(pdf::CaretRect::Kept, upright), {pdf::CaretRect::Turned, lying}}) {
    AnnotatedSheet sheet("<</Subtype/Caret/C[1 0 0]/Rect[20 20 40 80]/AP<</N 4 0 R>>>>");
    const pdf::AnnotPtr annot = sheet.list->GetAnnots()[0];
    const CJXQPDF_Dictionary& look = *AnnotGetAppearanceStream(annot->GetDict())->GetDict();
    // The matrix maps (x, y) to (-y, x), a quarter turn counterclockwise. It is put on the old
    // appearance so that the new one has something to replace.
    const_cast<CJXQPDF_Dictionary&>(look).SetMatrixFor("Matrix", {0, 1, -1, 0, 0, 0});
    ASSERT_TRUE(StandardAppearances().GenerateAppearance(*annot, caret));
    EXPECT_EQ(AnnotGetRectFromDict(*annot), wanted);
    const CJXQPDF_Dictionary& turned = *AnnotGetAppearanceStream(annot->GetDict())->GetDict();
    // The box as the matrix places it must coincide with the rectangle. A matrix left over from
    // the old appearance would turn it away from there.
    const CJXQ_FloatRect shown = turned.GetMatrixFor("Matrix").TransformRect(turned.GetRectFor("BBox"));
    EXPECT_NEAR(shown.left, wanted.left, 0.01);
    EXPECT_NEAR(shown.top, wanted.top, 0.01);
  }
}

// In the list, 0 is a note, 1 a reply to it, 2 a stamp without an appearance, 3 a stamp that looks
// alike and has a blue one, and 4 the same name with a language.
TEST(Looks, OfRepliesAndStampsDependOnOthers) {
  const std::string annotations = "5 0 R <</Subtype/Text/Rect[50 0 76 26]/C[1 0 0]/IRT 5 0 R>>" +
                                  Annot("/Subtype/Stamp/Name/Own") +
                                  "<</Subtype/Stamp/Name/Own/Rect[150 150 160 160]/AP<</N 4 0 R>>>>" +
                                  Annot("/Subtype/Stamp/Name/Own/Lang(en)/Rect[0 100 132 200]");
  // The note is yellow, the reply leaves the page white, the stamp at (70, 50) takes the blue of
  // its sibling, and the one with a language does not.
  const test::Probe probes[] = {{2, 2, kYellow}, {52, 2, kWhite}, {70, 50, kBlue}, {66, 190, kWhite}};
  AnnotatedSheet shown(annotations), stored(annotations);
  StandardAppearances().ShowMissingAppearances(*shown.list);
  const auto& annots = stored.list->GetAnnots();
  // Annotation 3 is left out because it brings its appearance along. Annotation 2 finds it
  // although it comes later in the list.
  EXPECT_TRUE(StandardAppearances().GenerateAppearance(*annots[0]));
  EXPECT_FALSE(StandardAppearances().GenerateAppearance(*annots[1]));
  EXPECT_TRUE(StandardAppearances().GenerateAppearance(*annots[2]));
  EXPECT_TRUE(StandardAppearances().GenerateAppearance(*annots[4]));
  for (const test::Probe& probe : probes) {
    EXPECT_TRUE(test::Shows(shown.Draw(), probe));
    EXPECT_TRUE(test::Shows(stored.Draw(), probe));
  }
}

// The font of a caption is shared by all pages, and learns new characters with each.
TEST(Looks, OfCaptionsHaveAllTheirCharacters) {
  const auto line = [](const char* text) {
    return Annot("/Subtype/Line/IT/LineDimension/L[20 20 180 20]/Contents(" + std::string(text) + ")");
  };
  // A document that has shown no other caption gives the picture to compare with.
  AnnotatedSheet expected(line("MMM 42"));
  StandardAppearances().ShowMissingAppearances(*expected.list);
  // The dash comes first, so the shared font exists before M, 4 and 2 are needed.
  AnnotatedSheet sheet(line("-"));
  StandardAppearances().ShowMissingAppearances(*sheet.list);
  const CJXQ_DIBitmap dash = sheet.Draw();
  sheet.list->GetAnnots()[0]->GetDict().SetStringFor("Contents", "MMM 42");
  // A look that was made once is kept with its annotation and is not made again. Only a new list,
  // whose annotations have none yet, takes up the new "Contents".
  sheet.list.emplace(sheet.page);
  StandardAppearances().ShowMissingAppearances(*sheet.list);
  // Without this, two pictures that both lack the caption would pass the comparison below.
  EXPECT_GT(CountDifferences(sheet.Draw(), dash), 100);
  EXPECT_EQ(CountDifferences(sheet.Draw(), expected.Draw()), 0);
}

TEST(Looks, OfFramedStampsFillTheirBox) {
  // The boxes are in the coordinates of the appearance, not of the page. An unknown name is
  // expected to fill the same box as "NotApproved" in English.
  const struct {
    const char* entries;
    float left, bottom, right, top;
  } cases[] = {
      {"/Name/Approved", -4.37f, -2.91f, 135.18f, 133.32f},
      {"/Name/Approved/Lang(en)", 0.51f, 36.79f, 132.03f, 95.08f},
      {"/Name/Completed/Lang(xx)", 0.51f, 36.79f, 132.03f, 95.08f},  // the only one there is
      {"/Name/NotApproved/Lang(en)", 0.51f, 22.79f, 132.03f, 106.08f},
      {"/Name/Void", 0.51f, 23.79f, 132.03f, 107.08f},
      {"/Name/Unheard", 0.51f, 22.79f, 132.03f, 106.08f},
  };
  for (const auto& c : cases) {
    AnnotatedSheet sheet(Annot(std::string("/Subtype/Stamp") + c.entries));
    StandardAppearances().ShowMissingAppearances(*sheet.list);
    const auto form = AnnotGetAppearanceForm(*sheet.list->GetAnnots()[0], sheet.page);
    // The whole stamp has to be a single object, since the box of that object is what gets
    // measured.
    ASSERT_EQ(form->CountObjects(), 1) << c.entries;
    // The box lists its sides as left, right, bottom, top. They are put in the order of the table
    // before they are compared.
    const auto [left, right, bottom, top] = form->GetObjectAtIndex(0)->GetBBox();
    EXPECT_THAT((std::array{left, bottom, right, top}),
                testing::Pointwise(testing::FloatNear(0.02f), std::array{c.left, c.bottom, c.right, c.top}))
        << c.entries;
  }
}

TEST(Looks, ACheckBoxGetsItsMarkOnce) {
  // A char becomes its number in to_string, so 'n' is written as 110 and ')' as 41. The colour
  // 16711680 is 0xFF0000, which has to turn into "1 0 0 rg".
  for (const char mark : {'n', ')'}) {
    AnnotatedSheet sheet(
        Annot("/Subtype/Widget/FT/Btn/Rect[0 0 18 18]/CheckBoxesColor 16711680/CheckBoxesType " +
              std::to_string(mark)));
    const CJXQPDF_Dictionary& widget = sheet.list->GetAnnots()[0]->GetDict();
    // The second call must leave "DA" and "MK" as the first has written them, and still report an
    // appearance.
    sheet.Store();
    sheet.Store();  // nobody asks for a mark any more
    EXPECT_EQ(widget.GetStringFor("DA"), "/Zadb 0 Tf 1 0 0 rg");
    EXPECT_EQ(widget.GetDictFor("MK")->GetStringFor("CA"), std::string(1, mark));
    // (9, 9) is the centre of the box of 18 by 18. The square covers it, the other mark does not,
    // so the two marks are told apart without comparing shapes.
    EXPECT_EQ(test::Shows(sheet.Draw(), {9, 9, kRed}), mark == 'n');  // a square, and an envelope
  }
}

// None of these may take long or make a file of its own size.
TEST(Looks, OfHostileAnnotationsAreBounded) {
  // Sizes and distances are so large that work done per cloud, per wave or per unit of length
  // would never end. The test passes if both making and drawing the looks finish, with few bytes
  // in total.
  std::string annotations;
  for (const char* const entries :
       {"/Subtype/Square/BE<</S/C/I 1>>/RD[1 1 1 1]/BS<</W 2>>/Rect[0 0 1000000000 1000000000]",
        "/Subtype/Circle/BE<</S/C/I 1>>/RD[1 1 1 1]/BS<</W 2>>/Rect[0 0 1000000000 1000000000]",
        "/Subtype/Polygon/BE<</S/C/I 1>>/Vertices[0 0 # 0 "
        "# # "
        "-# #]",
        "/Subtype/Squiggly/QuadPoints[0 0 1000000000 0 0 0 1000000000 0]",
        "/Subtype/Squiggly/QuadPoints[0 0 # "
        "# 0 0 # "
        "-#]",
        "/Subtype/Line/L[# # "
        "-# "
        "-#]/LE[/Circle/OpenArrow]/BS<</W "
        "#>>",
        "/Subtype/Line/IT/LineDimension/L[0 0 # 0]/LL "
        "#/LLE #/Contents(x)"}) {
    // Each # becomes 38 nines, nearly 1e38. That still fits a float, whose largest value is about
    // 3.4e38, and so does the distance of 2e38 between two opposite points, but a square of either
    // does not.
    const std::string annotation = std::regex_replace(Annot(entries), std::regex("#"), std::string(38, '9'));
    // A hundred of each make 700 annotations, so a look that is merely large adds up as well.
    for (int i = 0; i < 100; ++i) annotations += annotation;
  }
  AnnotatedSheet sheet(annotations);
  StandardAppearances().ShowMissingAppearances(*sheet.list);
  size_t bytes = 0;
  for (const auto& annot : sheet.list->GetAnnots()) {
    const auto& unstored = annot->appearances.unstored;
    // Some annotations may have no stream, because there was nothing to show or because the budget
    // for the list was used up before their turn.
    if (unstored && unstored->stream) bytes += unstored->stream->GetRawSize();
  }
  // On average this leaves less than 36 kilobytes for each of the 700.
  EXPECT_LT(bytes, 25'000'000);
  // Nothing is compared here. Drawing such coordinates has to come to an end, too.
  sheet.Draw();
}

}  // namespace
