// Elements on the pages of a document that somebody may have open.

#include <gmock/gmock.h>

#include <random>

#include "editors/page_elements/background_editor.h"
#include "editors/page_elements/content_survey.h"
#include "editors/page_elements/header_footer_editor.h"
#include "editors/page_elements/text_look.h"
#include "editors/page_elements/watermark_editor.h"
#include "graphics/bitmap/bitmap.h"
#include "host/session/undo_stack.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/form_object.h"
#include "pdf/writing/content_generator.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using editors::WatermarkSettings;

// An open document with the three editors on one shared page source. It keeps the undo stack and
// knows which pages are open, so tests can compare an open page with what the document now says.
class Office : public test::FormSession {
 public:
  explicit Office(const std::string& pdf)
      : FormSession(pdf),
        source_(std::make_shared<editors::PageSource>(*environment)),
        watermarks(source_),
        backgrounds(source_),
        headers(source_) {}

  // Opens a page once and returns the same one from then on. Contents are parsed at every call, so
  // that the objects are there after an edit, too.
  CJXQPDF_Page& Show(int index) {
    CJXQPDF_Page*& page = shown_[index];
    if (!page) page = Open(index).PageViewGetPDFPage();
    page->ParseContent();
    return *page;
  }
  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  // Asks with contains first, because the index operator would add a null entry for a page that
  // was never opened.
  IJXQ_Page* GetShownPage(int index) override { return shown_.contains(index) ? shown_[index] : nullptr; }

  // What the page paints, as the file would have it.
  std::string Describe(int index) {
    // A page object of its own, so that nothing the open page remembers can hide a difference.
    CJXQPDF_Page page;
    page.Load(&document(), document().GetPage(index));
    page.ParseContent();
    return Describe(page);
  }
  // Gives one line per object: its type, the rounded centre of its painted box and the number of
  // its source stream, if it has one. Rounding keeps tiny differences in coordinates from failing
  // a comparison.
  static std::string Describe(const CJXQPDF_Page& page) {
    std::string text;
    for (const auto& object : page.GetObjects()) {
      const CJXQ_FloatRect& box = object->GetPaintedBox();
      text +=
          std::to_string(static_cast<int>(object->GetType())) + ":" +
          std::to_string(std::lround(box.Center().x)) + "," + std::to_string(std::lround(box.Center().y)) +
          (object->GetSourceStream() ? " " + std::to_string(object->GetSourceStream()->GetObjNum()) : "") +
          "\n";
    }
    return text;
  }
  // The Contents entry in PDF syntax. Unlike Describe it shows whether undoing gave back the entry
  // itself and not just the same look.
  std::string Contents(int index) {
    std::string text;
    WritePdfObject(text, document().GetPage(index)->GetObjectFor("Contents"));
    return text;
  }

  host::UndoStack undo;

 private:
  std::map<int, CJXQPDF_Page*> shown_;
  // Must stay above the editors: members are initialised in the order of their declaration, and
  // the editors' constructors take this source.
  std::shared_ptr<editors::PageSource> source_;

 public:
  CVQZ_PdfPageWatermarkEditor watermarks;
  CVQZ_PdfPageBackgroundEditor backgrounds;
  CVQZ_PdfPageHeaderFooterEditor headers;
};

constexpr std::string_view kSquare = "0 0 10 10 re f";

WatermarkSettings Draft() { return {.text = u"DRAFT", .style = {.font_name = u"Helvetica", .size = 20}}; }

TEST(PageElements, StandWhereTheReaderSeesThem) {
  // Each of these leaves something behind that would move, hide or swallow whatever is simply
  // appended to it. The elements have to come out right all the same.
  const std::string_view contents[] = {
      kSquare,
      "2 0 0 2 30 30 cm q 3 0 0 3 0 0 cm 0 0 9 9 re f",  // a state that nobody takes back
      "Q Q 0.5 0 0 0.5 0 0 cm 0 0 9 9 re f",             // too many
      "/OC /None BDC BT 1 0 0 1 50 50 Tm 0 0 5 5 re f",  // a layer and a text that never end
      "0 0 5 5 re f [(never closed",
      "BI /W 4 /H 1 /BPC 8 /CS /G ID q Q \nEI q 9 0 0 9 0 0 cm",
  };
  for (const std::string_view content : contents) {
    for (int turns = 0; turns < 4; ++turns) {
      SCOPED_TRACE(std::string(content) + " turned " + std::to_string(turns));
      test::PdfBuilder pdf;
      // The crop box is 300 by 400 and starts at 100, 200, so mixing it up with the media box, or
      // width with height after a turn, shows in the results.
      pdf.AddPage(content,
                  "/MediaBox[0 0 700 900]/CropBox[100 200 400 600]/Rotate " + std::to_string(90 * turns));
      Office office(pdf.Build());
      WatermarkSettings settings = Draft();
      settings.horizontal = editors::Horizontal::Left;
      settings.vertical = editors::Vertical::Top;
      ASSERT_TRUE(office.watermarks.AddPageElements(settings));
      ASSERT_TRUE(office.backgrounds.AddPageElements({.color = {1, 0, 0}}));

      const CJXQPDF_Page& page = office.Show(0);
      // The background is painted before everything else and the watermark after it, so they are
      // the first and the last object.
      const CJXQPDF_PageObject& background = *page.GetObjects().front();
      EXPECT_TRUE(background.IsBackgroundArtifact());
      // Measured in the page's own coordinates, where the upper left corner of the crop box is
      // 100, 600 at every turn.
      EXPECT_NEAR(background.GetPaintedBox().left, 100, 0.1);
      EXPECT_NEAR(background.GetPaintedBox().top, 600, 0.1);
      const CJXQPDF_PageObject& watermark = *page.GetObjects().back();
      ASSERT_TRUE(watermark.IsWatermarkArtifact());
      // Measured as the reader sees it, so the same corner is expected however the page is turned.
      const CJXQ_FloatRect seen = page.GetPageMatrix().TransformRect(watermark.GetPaintedBox());
      EXPECT_NEAR(seen.left, 0, 3);
      EXPECT_NEAR(seen.top, page.GetPageHeight(), 12);
      // Only text that runs across the view is this wide; had the turn been ignored, it would
      // stand upright at 90 and 270 degrees.
      EXPECT_GT(seen.Width(), 2 * seen.Height());
    }
  }
}

// Whatever happens, an open page shows what the file says, and undoing all of it gives the old file back.
TEST(PageElements, UndoAndRedoKeepOpenPagesInStep) {
  test::PdfBuilder pdf;
  // All pages use the same resource dictionary, so what an editor adds for one page must not show
  // up on, or vanish from, the others.
  const std::string shared =
      pdf.Add("<</XObject<</A " + pdf.AddStream("/Subtype/Form/BBox[0 0 9 9]", kSquare) + ">>>>");
  for (int i = 0; i < 4; ++i)
    pdf.AddPage("q 1 0 0 1 50 50 cm /A Do Q 20 20 5 5 re f", "/Resources " + shared);
  Office office(pdf.Build());
  std::vector<std::string> before;
  for (int i = 0; i < 4; ++i) before.push_back(office.Describe(i) + office.Contents(i));
  // The fixed seed repeats the same 300 steps in every run, so the step number in a failure is
  // enough to find it again.
  std::mt19937 random(7);
  for (int step = 0; step < 300; ++step) {
    SCOPED_TRACE(step);
    const editors::PageRange range{.first_number = 1 + static_cast<int>(random() % 4)};
    WatermarkSettings watermark = Draft();
    watermark.pages = range;
    switch (random() % 9) {
      case 0:
        office.watermarks.AddPageElements(watermark);
        break;
      case 1:
        office.watermarks.ReplacePageElements(watermark);
        break;
      case 2:
        office.watermarks.RemoveAllPageElements();
        break;
      case 3:
        office.backgrounds.ReplacePageElements({.pages = range});
        break;
      case 4:
        office.backgrounds.RemoveAllPageElements();
        break;
      case 5:
        office.Show(static_cast<int>(random() % 4));
        break;
      case 6:
        office.undo.Redo();
        break;
      // Takes 7 and 8, which makes undoing twice as likely as any other step.
      default:
        office.undo.Undo();
    }
    for (int i = 0; i < 4; ++i) {
      // Only open pages can fall out of step. Asking first keeps the check from opening the rest,
      // which would leave closed pages untested.
      if (office.GetShownPage(i)) {
        ASSERT_EQ(Office::Describe(office.Show(i)), office.Describe(i));
      }
    }
  }
  while (office.undo.Undo()) continue;
  // Compares the entries as well as the look, so leftovers that paint nothing would be found, too.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(office.Describe(i) + office.Contents(i), before[i]);
}

TEST(PageElements, SurviveAnotherEditorsRewriting) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  Office office(pdf.Build());
  CJXQPDF_Page& page = office.Show(0);
  const std::string bare = Office::Describe(page);
  office.watermarks.AddPageElements(Draft());
  const std::string stamped = Office::Describe(page);
  // Writes the contents of the page anew from its objects. The watermark must survive that, and
  // the undo recorded before it must still find what to take out.
  ASSERT_TRUE(CJXQPDF_ContentGenerator(&page).GenerateContent());
  EXPECT_EQ(office.Describe(0), stamped);
  office.undo.Undo();
  EXPECT_EQ(office.Describe(0), bare);
  // The document and the open page are checked separately, because undoing has to change both.
  EXPECT_EQ(Office::Describe(page), bare);
  office.undo.Redo();
  EXPECT_EQ(office.Describe(0), stamped);
}

TEST(PageElements, TellTheirWidthAndWhenTheyWereMade) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  Office office(pdf.Build());
  WatermarkSettings settings = Draft();
  const float width = office.watermarks.MeasureText(settings);
  settings.text += u"\nDRAFTDRAFT";
  // The widest line counts, and the second one holds the word twice.
  EXPECT_NEAR(office.watermarks.MeasureText(settings), 2 * width, 0.1);
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  const CJXQPDF_Dictionary& form = *office.Show(0).GetObjects().back()->AsForm()->form->GetDict();
  EXPECT_NEAR(form.GetRectFor("BBox").Width(), 2 * width, 0.1);
  EXPECT_TRUE(form.KeyExist("PieceInfo"));
  EXPECT_THAT(form.GetStringFor("LastModified"), testing::StartsWith("D:20"));
}

TEST(PageElements, OnlyWhatShowsThemIsCutOut) {
  // W says of itself that it is a watermark. F is a plain form that only the marks around it can
  // make one, and M and H are property lists that such marks refer to by name.
  const std::unique_ptr<CJXQPDF_Dictionary> resources = test::ParseDictionary(
      "<</XObject<</W<</Subtype/Form/PieceInfo<</ADBE_CompoundType<</Private/Watermark>>>>>>/F<</Subtype/"
      "Form>>>>"
      "/Properties<</M<</Subtype/Watermark>>/H<</Subtype/Header>>>>>>");
  struct Case {
    std::string content, rest;
  };
  // The second text is what remains after cutting. If a mark holds nothing but the form, it goes
  // along with it; if it holds anything else, only the form does.
  const Case cases[] = {
      {"f /Artifact<</Subtype/Watermark>>BDC q 2 0 0 2 0 0 cm /F Do Q EMC S", "f  S"},
      {"f /Artifact /M BDC /F Do EMC S", "f  S"},
      {"f q 2 0 0 2 0 0 cm /W Do Q S", "f  S"},
      {"/Artifact /H BDC /W Do EMC", "/Artifact /H BDC /W Do EMC"},          // another kind
      {"/Artifact /M BDC (text) Tj EMC", "/Artifact /M BDC (text) Tj EMC"},  // no form
      {"/Artifact /M BDC /F Do f EMC", "/Artifact /M BDC  f EMC"},           // shows more
      {"/Artifact /M BDC 2 w /F Do EMC f", "/Artifact /M BDC 2 w  EMC f"},   // sets what follows
      {"q /Artifact /M BDC /F Do Q EMC f", "q /Artifact /M BDC  Q EMC f"},   // overlapping
      {"(/W Do) Tj [(/W Do)] TJ /W Do", "(/W Do) Tj [(/W Do)] TJ "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.content);
    std::string rest = c.content;
    const auto cuts = SurveyContent(c.content, resources.get(), editors::kWatermarks).elements;
    // Goes from the last cut to the first, so that erasing does not shift the places of those
    // still to come.
    for (auto cut = cuts.rbegin(); cut != cuts.rend(); ++cut) rest.erase(cut->start, cut->end - cut->start);
    EXPECT_EQ(rest, c.rest);
  }
}

TEST(PageElements, HebrewAndArabicRunToTheLeft) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  test::TestDocument document(pdf.Build());
  CPWL_FontMap fonts(*document);
  // Collects the letters in the order of the glyphs, from left to right, whatever the order of
  // reading.
  const auto shown = [&](std::u16string_view text) {
    std::u16string letters;
    const editors::TextLook look(text, {}, fonts);
    for (const editors::TextLine::Glyph& glyph : look.GetLines().at(0).glyphs)
      letters += fonts.GetFontByIndex(glyph.font)->UnicodeFromCharCode(glyph.code);
    return letters;
  };
  // The Hebrew word is reversed and goes to the right end, but the number keeps the order of its
  // digits.
  EXPECT_EQ(shown(u"שלום (12) Zebu"), u"Zebu (12) םולש");
  EXPECT_EQ(shown(u"Zebu (12)"), u"Zebu (12)");
  EXPECT_EQ(shown(u"\u0633\u0631 \u0645"), u"\u0645 \u0631\u0633");

  const auto codes = [&](std::u16string_view text) {
    std::vector<uint32_t> all;
    const editors::TextLook look(text, {}, fonts);
    for (const editors::TextLine::Glyph& glyph : look.GetLines().at(0).glyphs) all.push_back(glyph.code);
    return all;
  };
  // Glyphs run from left to right, so the last one is the first letter read, U+0633. It joins its
  // neighbour in one text and stands before a space in the other.
  const std::vector<uint32_t> joined = codes(u"\u0633\u0631"), apart = codes(u"\u0633 \u0631");
  EXPECT_NE(joined.back(), apart.back()) << "a letter that joins the next one has another shape";
}

// Office programs mark the logo of a letterhead as a header, too.
TEST(PageElements, ALogoIsNoHeader) {
  test::PdfBuilder pdf;
  const std::string logo = pdf.AddStream("/Subtype/Form/BBox[0 0 9 9]", kSquare);
  pdf.AddPage("/Artifact<</Type/Pagination/Subtype/Header>>BDC /Logo Do EMC",
              "/MediaBox[0 0 400 600]/Resources<</XObject<</Logo " + logo + ">>>>");
  // Runs with the page closed and open, as an open page has to be brought up to date as well.
  for (const bool is_shown : {false, true}) {
    Office office(pdf.Build());
    if (is_shown) office.Show(0);
    const std::string before = office.Describe(0);
    editors::HeaderFooterSettings settings{.style = {.font_name = u"Helvetica"}};
    settings.slots[0] = {{.text = u"Zebus"}};
    ASSERT_TRUE(office.headers.AddPageElements(settings));
    const std::string with_header = office.Describe(0);
    EXPECT_NE(with_header, before);
    ASSERT_TRUE(office.headers.ReplacePageElements(settings));
    // One line stands for one object, so equal counts mean that the old header went and the logo
    // stayed. The texts may differ, as the new form may have another number.
    EXPECT_EQ(std::ranges::count(office.Describe(0), u'\n'), std::ranges::count(with_header, u'\n'));
    office.headers.RemoveAllPageElements();
    EXPECT_EQ(office.Describe(0), before);
  }
}

TEST(PageElements, ManyPagesShareOneForm) {
  test::PdfBuilder pdf;
  for (int i = 0; i < 30; ++i) pdf.AddPage(kSquare);
  Office office(pdf.Build());
  const std::string bare = office.Contents(29);
  const uint32_t before = office.document().GetLastObjNum();
  office.watermarks.AddPageElements(Draft());
  // Form, settings, layer, its group, font, content, and the resources that each page had of its own.
  EXPECT_LT(office.document().GetLastObjNum(), before + 3 * 30 + 10);
  const auto last_stream = [&](int page) {
    const CJXQPDF_Array& streams = *office.document().GetPage(page)->GetArrayFor("Contents");
    return streams.GetStreamAt(streams.size() - 1);
  };
  // The same pointer means that both pages paint the watermark through one content stream, not
  // through equal copies.
  EXPECT_EQ(last_stream(0), last_stream(29));
  office.watermarks.RemoveAllPageElements();
  EXPECT_EQ(office.Contents(29), bare);
}

TEST(PageElements, FixedPrintIsAnAnnotation) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  // This page has an annotation already, and the first has no list at all, so both adding to a
  // list and making one are covered.
  pdf.AddPage(kSquare, "/Annots[<</Subtype/Square/Rect[0 0 9 9]>>]");
  Office office(pdf.Build());
  office.Show(1);
  WatermarkSettings settings = Draft();
  settings.fixed_print = true;
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  const auto count = [&](int page) {
    const CJXQPDF_Array* const list = office.document().GetPage(page)->GetArrayFor("Annots");
    // A page without a list counts as having none, so the test does not mind whether an emptied
    // list is left behind.
    return list ? list->size() : 0;
  };
  EXPECT_EQ(count(0), 1u);
  EXPECT_EQ(count(1), 2u);
  office.watermarks.RemoveAllPageElements();
  EXPECT_EQ(count(0), 0u);
  EXPECT_EQ(count(1), 1u);
  // Takes back the removal: the watermark returns to its place after the square.
  office.undo.Undo();
  EXPECT_EQ(office.document().GetPage(1)->GetArrayFor("Annots")->GetDictAt(1)->GetConstStringFor("Subtype"),
            "Watermark");
  // Takes back the adding, too.
  office.undo.Undo();
  EXPECT_EQ(count(0), 0u);
}

// Two pixels wide, one high: red and half transparent blue.
TEST(PageElements, PicturesAndHiddenLayers) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare, "/MediaBox[0 0 300 100]");
  Office office(pdf.Build());
  auto picture = std::make_shared<CJXQ_DIBitmap>();
  ASSERT_TRUE(picture->Create(2, 1, DIB_Argb32));
  picture->SetPixel(0, 0, 0xFFFF0000);
  picture->SetPixel(1, 0, 0x800000FF);
  // The scale is relative to the page: half the height of 100 is 50, and a picture twice as wide
  // as high is then 100 wide.
  WatermarkSettings settings{.picture = picture, .scale = 0.5f, .is_relative = true, .on_screen = false};
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  const CJXQPDF_PageObject& watermark = *office.Show(0).GetObjects().back();
  EXPECT_NEAR(watermark.GetPaintedBox().Width(), 100, 0.1) << "half the height of the page counts";
  EXPECT_NEAR(watermark.GetPaintedBox().Center().x, 150, 0.1);
  const CJXQPDF_Dictionary& root = *office.document().GetRoot();
  ASSERT_TRUE(root.GetDictFor("OCProperties"));
  // The watermark is not for the screen, so its group has to start hidden.
  EXPECT_EQ(root.GetDictFor("OCProperties")->GetDictFor("D")->GetArrayFor("OFF")->size(), 1u);
  office.undo.Undo();
  // The document had no layers before, so the whole entry must go and not just the group.
  EXPECT_FALSE(root.KeyExist("OCProperties"));

  settings.tiling = editors::Tiling::Grid;
  settings.is_relative = false;
  settings.scale = 10;
  settings.interval = {30, 40};
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  // A copy is 20 by 10, and with the gaps it repeats every 50 in both directions: 7 columns over a
  // width of 300 and 3 rows over a height of 100, besides the square.
  EXPECT_EQ(office.Show(0).CountObjects(), 1 + 7 * 3);
  // Gaps this far below zero would make the step from copy to copy negative.
  settings.interval = {-1000, -1000};
  ASSERT_TRUE(office.watermarks.ReplacePageElements(settings))
      << "copies on top of each other come to an end";

  settings.tiling = editors::Tiling::Rows;
  settings.vertical = editors::Vertical::Bottom;
  ASSERT_TRUE(office.watermarks.ReplacePageElements(settings));
  EXPECT_NEAR(office.Show(0).GetObjects().back()->GetPaintedBox().bottom, settings.style.size / 2, 0.1);
}

TEST(PageElements, APhotoStaysAJpegInTheBackground) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  Office office(pdf.Build());
  constexpr int kSide = 64;
  const auto picture = std::make_shared<CJXQ_DIBitmap>();
  ASSERT_TRUE(picture->Create(kSide, kSide, DIB_Rgb24));
  std::minstd_rand grain;
  // Grey noise between 0x80 and 0x8F. Noise shrinks badly without loss, so a JPEG comes out
  // clearly smaller.
  for (int i = 0; i < kSide * kSide; ++i)
    picture->SetPixel(i % kSide, i / kSide, 0xFF808080 | grain() % 16 * 0x010101);
  const auto stored_size = [&](std::u16string_view file) {
    office.backgrounds.AddPageElements({.picture = picture, .source_file = std::u16string(file)});
    const CJXQPDF_PageObject& background = *office.Show(0).GetObjects().front();
    const CJXQPDF_Dictionary& resources = *background.GetSourceStream()->GetDict()->GetDictFor("Resources");
    const size_t size = resources.GetDictFor("XObject")->GetStreamFor("JXQX1")->GetRawSize();
    // The next picture has to start from the bare page again.
    office.undo.Undo();
    return size;
  };
  // The ending in capitals must be recognised as well.
  EXPECT_LT(stored_size(u"Beach.JPG"), stored_size(u"Beach.png"));
}

TEST(PageElements, TheOutlineOfBoldLettersIsNotCutOff) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  Office office(pdf.Build());
  WatermarkSettings settings = Draft();
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  const CJXQ_FloatRect plain = office.Show(0).GetObjects().back()->GetPaintedBox();
  settings.style.bold = true;
  ASSERT_TRUE(office.watermarks.ReplacePageElements(settings));
  const CJXQ_FloatRect bold = office.Show(0).GetObjects().back()->GetPaintedBox();
  // The outline is 2 wide and half of it lies outside the letter, so the box grows by 1 on each
  // side.
  EXPECT_NEAR(bold.left, plain.left - 1, 0.01);
  EXPECT_NEAR(bold.bottom, plain.bottom - 1, 0.01);
}

TEST(PageElements, AllCopiesOfUnderlinedBoldLettersAreEquallyBold) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  Office office(pdf.Build());
  WatermarkSettings settings = Draft();
  settings.tiling = editors::Tiling::Grid;
  settings.style.bold = settings.style.underline = true;
  ASSERT_TRUE(office.watermarks.AddPageElements(settings));
  int copies = 0;
  for (const auto& object : office.Show(0).GetObjects().back()->AsForm()->form->GetObjects()) {
    // Underlines are objects of the form as well, but have no outline to compare.
    if (!object->IsText()) continue;
    ++copies;
    EXPECT_EQ(object->stroke_style->line_width, 2);
  }
  // Makes sure that the loop above has compared several copies.
  EXPECT_GT(copies, 1);
}

TEST(PageElements, PagesBeyondTheLimitsOfReadingAreRefused) {
  test::PdfBuilder pdf;
  // Stored once but named 99 times below, so a small file unfolds to 396 MiB of contents.
  const std::string large = pdf.AddStream("", std::string(4 << 20, ' '));
  std::string many;
  for (int i = 0; i < 99; ++i) many += large + " ";
  std::string nested;
  // Saves the graphics state 99,999 times and never restores it.
  for (int i = 0; i < 99'999; ++i) nested += "q ";
  for (const std::string& contents : {"[" + many + "]", pdf.AddStream("", nested)}) {
    // A copy for each round. The list above is complete before the first one, so both copies hold
    // the large and the nested stream, and the references to them stay valid.
    test::PdfBuilder file = pdf;
    file.AddPage(kSquare);
    Office office(file.Build());
    CJXQPDF_Dictionary& page = *office.document().GetPage(0);
    page.SetFor("Contents", test::ParseObject(contents, &office.document()));
    EXPECT_FALSE(office.watermarks.AddPageElements(Draft()));
    // Shows that the contents were the reason for the refusal: without them the same page is
    // accepted.
    page.RemoveFor("Contents");
    EXPECT_TRUE(office.watermarks.AddPageElements(Draft()));
  }
}

TEST(PageElements, SettingsTravelAsXml) {
  test::PdfBuilder pdf;
  pdf.AddPage(kSquare);
  Office office(pdf.Build());
  WatermarkSettings settings = Draft();
  // The less-than sign here and the quotation mark below must come out escaped, one in text and
  // one in an attribute.
  settings.text = u"A<B";
  settings.style.color = {255, 0, 128};
  // A relative scale is written as a negative number, hence the -0.5 below.
  settings.is_relative = true;
  settings.scale = 0.5f;
  settings.custom_info = "\"";
  EXPECT_EQ(
      office.watermarks.WriteSettingsXml(settings),
      R"(<?xml version="1.0" encoding="UTF-8" ?><WatermarkSettings version = "8.0">)"
      R"(<Font name="" type="TrueType" size="20" underline="false" bold="0" italic="0"/>A&lt;B)"
      R"(<Scale value="-0.5"/><Rotation value="0" relative="1"/><Opacity value="1"/><Location ontop="1"/>)"
      R"(<Color r="1" g="0" b="0.501961"/>)"
      R"(<Alignment unit="0" horizvalue="0" vertvalue="0" horizalign="1" vertalign="1"/>)"
      R"(<Appearance onscreen="1" onprint="1" fixedprint="0" tilemode="0" xinterval="0" yinterval="0" lines="1"/>)"
      R"(<PageRange end="-1" start="-1" even="1" odd="1"/><CustomInfo record="&quot;"/></WatermarkSettings>)");
}

}  // namespace
