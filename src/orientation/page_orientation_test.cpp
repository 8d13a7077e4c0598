/*
 * Checks how the turn of a page is decided and the steps that feed the decision: telling scans
 * from pages of text, rendering the picture for the model, and noticing pages whose images are
 * missing. The decision gets canned classifier answers, so it needs no model and can be tried
 * right at its limits. The other tests build small PDF pages in memory and run the real code on
 * them.
 */
#include "orientation/page_orientation.h"

#include <gmock/gmock.h>

#include "base/work_limits.h"
#include "graphics/bitmap/bitmap.h"
#include "orientation/page_image.h"
#include "orientation/page_statistics.h"
#include "testing/test_content.h"

namespace orientation {
namespace {

// Several cases sit on both sides of a limit: a score of 0.98 leaves the layout engine's turn
// alone and 0.985 overrules it, while 0.9 does not confirm an upside-down page and 0.91 does. An
// answer of 1 leads to 3 turns, since 1 + 3 makes a full circle.
TEST(DecideTurns, WeighsLayoutAgainstClassifier) {
  using Answer = std::optional<Classification>;
  struct Case {
    const char* what;
    PageEvidence evidence;  // mode, scanned, rotation, layout turns
    // The answers for the page as it is and for the other view. They agree when they differ by two
    // quarter turns, as 1 and then 3 do; an empty one means that the page could not be classified.
    Answer first, half_turned;
    // The number of questions is checked as well as the turns, because a needless question costs a
    // rendering even where the result is right.
    int turns, questions;
  };
  using enum Mode;
  using C = Classification;
  // clang-format off
  const Case cases[] = {
      {"level text costs no picture",         {Both, false, 0, 0}, C{2, 1}, {}, 0, 0},
      {"nor does text that undoes Rotate",    {Both, false, 1, 3}, C{2, 1}, {}, 3, 0},
      {"sideways text, picture unsure",       {Both, false, 0, 1}, C{0, 0.98f}, {}, 1, 1},
      {"sideways text overruled",             {Both, false, 0, 1}, C{0, 0.985f}, {}, 0, 1},
      {"no picture",                          {Both, true, 0, 1}, {}, {}, 1, 1},
      {"certain scan",                        {Both, true, 0, 0}, C{1, 0.995f}, {}, 3, 1},
      {"neither rechecked nor believed",      {Both, true, 0, 0}, C{1, 0.99f}, C{3, 1}, 0, 1},
      {"doubtful scan, confirmed",            {Both, true, 0, 0}, C{1, 0.6f}, C{3, 0.6f}, 3, 2},
      {"doubtful scan, weakly confirmed",     {Both, true, 0, 0}, C{1, 0.6f}, C{3, 0.5f}, 0, 2},
      {"upside down needs more",              {Both, true, 0, 0}, C{2, 0.6f}, C{0, 0.9f}, 0, 2},
      {"and gets it",                         {Both, true, 0, 0}, C{2, 0.6f}, C{0, 0.91f}, 2, 2},
      {"the second look is certain",          {Both, true, 0, 0}, C{1, 0.6f}, C{0, 0.995f}, 2, 2},
      {"a hint undoes Rotate",                {Both, true, 1, 0}, C{1, 0.31f}, {}, 3, 2},
      {"too faint a hint",                    {Both, true, 1, 0}, C{1, 0.3f}, {}, 0, 2},
      {"classifier only, no recheck of text", {ClassifierOnly, false, 1, 0}, C{1, 0.31f}, {}, 3, 1},
      {"either: text",                        {Either, false, 0, 1}, C{0, 1}, {}, 1, 0},
      {"layout only",                         {LayoutOnly, true, 0, 1}, C{0, 1}, {}, 1, 0},
  };
  // clang-format on
  for (const Case& c : cases) {
    int questions = 0;
    const auto classify = [&](View view) {
      ++questions;
      return view == View::AsItIs ? c.first : c.half_turned;
    };
    EXPECT_EQ(DecideTurns(c.evidence, classify), c.turns) << c.what;
    EXPECT_EQ(questions, c.questions) << c.what;
  }
}

TEST(ScannedPage, IsToldFromTextWithoutMeasuringIt) {
  const std::string content = "0 0 200 200 re W n BT /F 9 Tf (level) Tj ET";
  const test::TestContent page(content, "", {}, {.measure_texts = false});
  EXPECT_FALSE(IsScannedImagePage(*page));
  // Without an image, and with no cover asked for, the function returns before it needs the box of
  // any text.
  EXPECT_FALSE(page[0].IsMeasured());
  // A box that is measured late must equal one from a page built with the default settings.
  EXPECT_EQ(page[0].GetPaintedBox(), test::TestContent(content)[0].GetPaintedBox());
}

// The limits under test are the default ones: an image cover above 80 per cent and fewer than 200
// characters allow text up to 20 per cent of the page, anything else only up to 1 per cent.
TEST(ScannedPage, IsMostlyPictureOrHasNoVisibleText) {
  const auto image = [](const char* placement) {
    return std::string("q ") + placement + " cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q ";
  };
  // Text cover grows with the number of characters and the square of the size. Five at size 40
  // cover about 6 per cent, so 200 at size 4 cover about 2.4 and five at size 90 about 30.
  const auto text = [](size_t characters, const char* size) {
    return std::string("BT /M ") + size + " Tf (" + std::string(characters, 'X') + ") Tj ET ";
  };
  const std::string whole = image("200 0 0 200 0 0");
  // The far apart pictures count by the box around both, from 0 to 199 each way, which is 99 per
  // cent of the page. A picture of exactly 80 per cent is not above the limit, so its text has to
  // stay below 1 per cent.
  const std::tuple<const char*, std::string, bool> cases[] = {
      {"empty", "", false},
      {"drawing", "0 0 9 9 re f", true},
      {"picture under invisible text", whole + "3 Tr " + text(300, "10"), true},
      {"picture with a few words", whole + text(199, "4"), true},
      {"picture with more", whole + text(200, "4"), false},
      {"picture with large words", whole + text(5, "90"), false},
      {"80 per cent picture", image("160 0 0 200 0 0") + text(100, "5"), false},
      {"two pictures far apart", image("9 0 0 9 0 0") + image("9 0 0 9 190 190") + text(100, "5"), true},
      {"small picture, a speck of text", image("30 0 0 30 0 0") + text(2, "4"), true},
      {"only a speck of text", text(2, "4"), false},
      {"text in a form that enlarges it", whole + "10 0 0 10 0 0 cm /X Do", false},
      {"the same form as it is", whole + "/X Do", true},
  };
  for (const auto& [what, content, scanned] : cases) {
    test::PdfBuilder pdf;
    // Only the last two cases draw this form. Its text covers about 0.3 per cent as it is;
    // enlarged ten times each way it covers a hundred times as much, about 30, and passes the
    // limit of 20.
    const std::string form = pdf.AddStream("/Subtype/Form", text(5, "9"));
    EXPECT_EQ(IsScannedImagePage(*test::TestContent(content, "/XObject<</X " + form + ">>", pdf)), scanned)
        << what;
  }
}

TEST(ScannedPage, TellsWhatItWasFoundToHold) {
  const std::string text = "BT /M 40 Tf (XXXXX) Tj ET ",
                    picture = "100 0 0 200 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI";
  // A picture of 100 by 200 units is half of a page of 40,000 square units. Without visible
  // characters the function returns early, so the image cover stays at -1 even where there is a
  // picture, and the text cover is 0 only if the page holds something.
  const std::tuple<std::string, int, int, int> cases[] = {
      {text + picture, 5, 50, 6}, {text, 5, 0, 6}, {picture, 0, -1, 0}, {"", 0, -1, -1}};
  for (const auto& [content, characters, image_cover, text_cover] : cases) {
    orientation::PageCover cover;
    IsScannedImagePage(*test::TestContent(content), {}, &cover);
    EXPECT_EQ(std::tuple(cover.characters, cover.image_cover, cover.text_cover),
              std::tuple(characters, image_cover, text_cover));
  }
}

TEST(PageImage, ShowsThePageAsItIsRotatedAndRefusesOddShapes) {
  struct Case {
    const char* entries;
    int width, height;  // 0: refused
    int ink_row = 0;    // of the mark in the lower left corner of the unrotated page
  };
  // At half scale 595 by 842 becomes 298 by 421, as 297.5 is rounded up. A page 15 times as long
  // as it is wide is still accepted, a slightly longer one is not, and 0.9 units would leave no
  // whole pixel.
  const Case cases[] = {
      {"/MediaBox[0 0 595 842]", 298, 421, 419}, {"/MediaBox[0 0 595 842]/Rotate 90", 421, 298, 1},
      {"/MediaBox[0 0 20 300]", 10, 150, 148},   {"/MediaBox[0 0 20 301]", 0, 0},
      {"/MediaBox[0 0 0.9 0.9]", 0, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.entries);
    test::PdfBuilder pdf;
    pdf.AddPage("0 0 10 10 re f", c.entries);
    const test::TestDocument document(pdf.Build());
    CJXQPDF_Page page;
    page.Load(document.get(), document->GetPage(0));
    page.ParseContent();

    const std::unique_ptr<CJXQ_DIBitmap> picture = RenderPageForModel(page, 0.5f);
    ASSERT_EQ(picture != nullptr, c.width > 0);
    if (!picture) continue;
    const ModelImage image = BitmapToModelImage(*picture);
    EXPECT_EQ(std::pair(image.width(), image.height()), std::pair(c.width, c.height));
    // The mark is 5 pixels wide and high at this scale, so column 1 lies inside it. Turning the
    // page clockwise by 90 degrees moves it from the lower left to the upper left, hence row 1
    // instead of 419.
    EXPECT_EQ(image.GetPixel(1, c.ink_row), 0xFF000000);
    EXPECT_EQ(image.GetPixel(c.width / 2, c.height / 2), 0u);
  }
}

TEST(PageImage, LacksImagesOnlyAsFarAsTheBudgetLetsItLook) {
  test::PdfBuilder pdf;
  const std::string entries = "/Subtype/Image/Width 9/Height 9/BitsPerComponent 8/ColorSpace/DeviceGray";
  // Nine by nine grey pixels of 8 bits need 81 bytes; the torn image has one.
  const std::string whole = pdf.AddStream(entries, std::string(81, 'x')), torn = pdf.AddStream(entries, "x");
  // The second scaling multiplies the first, so the torn image is 81 units wide against 9 for the
  // whole one, and nearly all of the image area is lacking.
  const test::TestContent page("9 0 0 9 0 0 cm /Whole Do 9 0 0 9 0 0 cm /Torn Do",
                               "/XObject<</Whole " + whole + "/Torn " + torn + ">>", pdf);
  EXPECT_TRUE(LacksMostOfItsImages(*page));
  base::WorkBudget spent(0);
  // The empty budget holds from here to the end of the test; the check above has to come before
  // it.
  const base::BudgetScope scope(spent);
  EXPECT_FALSE(LacksMostOfItsImages(*page));
}

}  // namespace
}  // namespace orientation
