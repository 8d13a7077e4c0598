#include "host/session/text_tool.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <map>
#include <random>
#include <sstream>

#include "base/utf8.h"
#include "editors/manager/edit_manager.h"
#include "editors/manager/format_state.h"
#include "editors/text/text_command.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/placed_objects.h"
#include "pdf/writing/content_generator.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/random_seeds.h"
#include "testing/test_document.h"

namespace {

struct ShownGlyph {
  char16_t letter;
  CJXQ_PointF at;
  float size;
};

// From top to bottom, blanks left out.
std::vector<ShownGlyph> GlyphsOf(const CJXQPDF_Page& page) {
  std::vector<ShownGlyph> glyphs;
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    for (int i = 0; text && i < text->CountItems(); ++i) {
      const pdf::TextItemInfo item = text->GetItemInfo(i);
      if (item.code == pdf::kKerningCode) continue;
      const CJXQ_WideString letter = text->GetFont()->UnicodeFromCharCode(item.code);
      if (letter != u" ") {
        const CJXQ_Matrix matrix = text->GetTextMatrix();
        glyphs.push_back({letter[0], matrix.Transform(item.origin), matrix.d * text->GetFontSize()});
      }
    }
  }
  std::ranges::stable_sort(glyphs, [](const ShownGlyph& a, const ShownGlyph& b) {
    return std::abs(a.at.y - b.at.y) > 1 ? a.at.y > b.at.y : a.at.x < b.at.x;
  });
  return glyphs;
}

// What a page shows when it is opened anew.
class ReopenedPage {
 public:
  explicit ReopenedPage(CJXQPDF_Document& document) {
    page.Load(&document, document.GetPage(0));
    page.ParseContent();
  }

  std::vector<ShownGlyph> Glyphs() const { return GlyphsOf(page); }
  std::u16string Text() const {
    std::u16string text;
    for (const ShownGlyph& glyph : Glyphs()) text += glyph.letter;
    return text;
  }

  CJXQPDF_Page page;
};

struct PageOfText {
  explicit PageOfText(const std::string& content, const std::string& properties = "", int rotate = 0,
                      const std::string& font_entries = "", const std::string& name_of_dot = "002E") {
    test::PdfBuilder pdf;
    const std::string to_unicode =
        pdf.AddStream("", "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <2E> <" +
                              name_of_dot + "> endbfchar endcmap");
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding" + font_entries +
                "/ToUnicode " + to_unicode + ">>");
    pdf.AddPage(content, "/MediaBox[0 0 400 600]/Rotate " + std::to_string(rotate) +
                             "/Resources<</Font<</F " + font + ">>" + properties + ">>");
    bytes = pdf.Build();
  }
  std::string bytes;
};

std::string ContentOf(CJXQPDF_Document& document) {
  return std::string(CJXQPDF_StreamReader(document.GetPage(0)->GetStreamFor("Contents")).GetText());
}

constexpr char kTwoLines[] =
    "BT /F 12 Tf 50 500 Td (Over the hills and far away the) Tj 0 -14 Td (zebus graze in the sun all day.) "
    "Tj ET";

TEST(TextTool, TextThatWasOnlyLookedAtLeavesNoTrace) {
  test::TestDocument document(PageOfText(kTwoLines).bytes);
  const std::string before = ContentOf(*document);
  {
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {100, 503});
    host.Click(0, {300, 100});
    host.Click(0, {100, 503}, 0, /*times=*/2);
    host.Commit();
  }
  EXPECT_EQ(ContentOf(*document), before);
}

TEST(TextTool, ChangedTextIsSavedWhileItsPageStaysOpen) {
  const test::TestDocument document(PageOfText(kTwoLines).bytes);
  const test::ScratchFolder folder;
  const std::string file = folder.Path("saved.pdf");
  const auto saved_text = [&](host::ScriptedHost& host) {
    EXPECT_TRUE(host.Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    return ReopenedPage(*saved).Text();
  };
  host::ScriptedHost host(*document);
  const std::u16string first = saved_text(host);
  host.ChooseTextTool();
  host.Click(0, {100, 503});
  host.Type(u"Zebu ");
  const std::u16string typed = saved_text(host);
  EXPECT_NE(typed.find(u"Zebu"), typed.npos);
  EXPECT_EQ(typed.size(), first.size() + 4);
  while (host.Undo()) continue;
  EXPECT_EQ(saved_text(host), first);
}

TEST(TextTool, TypedWordsStandInTheirLineAndCanBeUndone) {
  const struct {
    const char* what;
    std::u16string typed;
    std::u16string text;
  } cases[] = {
      {"a word", u"Zebu ", u"OverthehillsZebuandfarawaythezebusgrazeinthesunallday."},
      {"letters that the font lacks", u"Жук ", u"OverthehillsЖукandfarawaythezebusgrazeinthesunallday."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document(PageOfText(kTwoLines).bytes);
    const std::string before = ContentOf(*document);
    const std::vector<ShownGlyph> old_glyphs = ReopenedPage(*document).Glyphs();
    const CJXQ_PointF and_there = old_glyphs[12].at;
    {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {and_there.x + 0.3f, and_there.y + 3});
      host.Type(c.typed);
      host.Commit();
      host.ClosePage(0);
      const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
      EXPECT_EQ(ReopenedPage(*document).Text(), c.text);
      EXPECT_NEAR(glyphs[12].at.x, and_there.x, 0.05);
      EXPECT_NEAR(glyphs[12].at.y, 500, 0.05);
      EXPECT_NEAR(glyphs[0].at.x, 50, 0.05);
    }

    test::TestDocument undone(PageOfText(kTwoLines).bytes);
    {
      host::ScriptedHost host(*undone);
      host.ChooseTextTool();
      host.Click(0, {and_there.x + 0.3f, and_there.y + 3});
      host.Type(c.typed);
      host.Press(pdf::key::kBackSpace);
      host.Commit();
      while (host.Undo()) continue;
    }
    EXPECT_EQ(ContentOf(*undone), before);
  }
}

// Slides have such grounds for all their texts.
TEST(TextTool, ShapesWithoutColourAreNotInTheWay) {
  for (const bool is_shown : {false, true}) {
    SCOPED_TRACE(is_shown);
    test::TestDocument document(
        PageOfText("q /G gs 130 490 200 25 re f Q BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
                   is_shown ? "/ExtGState<</G<</ca .1>>>>" : "/ExtGState<</G<</ca 0>>>>")
            .bytes);
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {100, 503});
    host.Press(pdf::key::kEnd);
    host.Type(u" and far away Zebus");
    host.Commit();
    host.ClosePage(0);
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto typed = std::ranges::find(glyphs, u'Z', &ShownGlyph::letter);
    ASSERT_NE(typed, glyphs.end());
    EXPECT_EQ(typed->at.y > 499, !is_shown);
  }
}

class GrowingText : public testing::TestWithParam<bool> {
 protected:
  // With the text tool, or with the one that edits all that pages show. The content can draw a form, /X.
  void Open(const std::string& content, const std::string& annotations = "", const std::string& form = "") {
    host.reset();  // before its document
    test::PdfBuilder pdf;
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
        "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/uni00A0/uni0009]>>>>");
    const std::string drawn = pdf.AddStream("/Subtype/Form/BBox[0 0 400 600]", form);
    pdf.AddPage(content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>/XObject<</X " + drawn +
                             ">>>>" + annotations);
    document.emplace(pdf.Build());
    host.emplace(**document,
                 [&](const host::HostCall& call) { times_without_room += call.what == "text lacks room"; });
    GetParam() ? host::SetContentEditing(*host, true) : host->ChooseTextTool();
  }

  // Of the first such letter on the saved page.
  CJXQ_PointF PlaceOf(char16_t letter) {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
    const auto glyph = std::ranges::find(glyphs, letter, &ShownGlyph::letter);
    return glyph == glyphs.end() ? CJXQ_PointF{} : glyph->at;
  }
  float HeightOf(char16_t letter) { return PlaceOf(letter).y; }
  // Of all shapes on the saved page, from the top.
  std::vector<float> HeightsOfShapes() {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    const ReopenedPage page(*saved);
    std::vector<float> heights;
    for (const auto& object : page.page.GetObjects())
      if (object->IsPath()) heights.push_back(object->GetPaintedBox().bottom);
    std::ranges::sort(heights, std::greater());
    return heights;
  }

  const test::ScratchFolder folder;
  const std::string file = folder.Path("saved.pdf");
  std::optional<test::TestDocument> document;
  std::optional<host::ScriptedHost> host;
  int times_without_room = 0;
};

INSTANTIATE_TEST_SUITE_P(BothTools, GrowingText, testing::Bool());

TEST_P(GrowingText, LoweredFiguresStayInTheirLine) {
  for (const char* const size : {"5", "6", "8"}) {
    SCOPED_TRACE(size);
    host.reset();
    Open("BT /F 12 Tf 50 514 Td (Some water) Tj 0 -14 Td (H) Tj /F " + std::string(size) +
         " Tf 8.7 -2 Td (2) Tj /F 12 Tf 4.5 2 Td (O is wet) Tj 0 -14 Td (everywhere) Tj ET");
    host->Click(0, {80, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Z");
    EXPECT_NEAR(PlaceOf(u'Z').y, 500, 0.05);
    EXPECT_NEAR(PlaceOf(u'2').x, 66, 0.1);
    EXPECT_NEAR(PlaceOf(u'2').y, 498, 0.05);
    EXPECT_NEAR(PlaceOf(u'O').x, 70.5, 0.1);
  }
}

TEST_P(GrowingText, LettersThatOutgrowTheirLineAreShownWhole) {
  Open("BT /F 12 Tf 50 500 Td (HHHH) Tj ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kLeft, pdf::kShiftKey);
  ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 40}));
  const CJXQ_DIBitmap picture = host->Draw(0, 1);
  int ink = 0;
  for (int x = 50; x < 150; ++x) ink += (picture.GetPixel(x, 600 - 525) & 0xFF) < 0x40;
  EXPECT_GT(ink, 3);
}

TEST_P(GrowingText, PastedWordsStandOnItsBaseline) {
  Open("BT /F 12 Tf 50 500 Td (Zebu) Tj ET BT /F 20 Tf 50 400 Td (Big) Tj ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  host->Press('X', pdf::kCtrlKey);
  host->Click(0, {60, 405});
  host->Press(pdf::key::kEnd);
  host->Press('V', pdf::kCtrlKey);
  EXPECT_NEAR(HeightOf(u'Z'), HeightOf(u'B'), 0.01);
}

TEST_P(GrowingText, TakesHtmlThatComesWithoutPlainText) {
  Open("BT /F 12 Tf 50 500 Td (One line) Tj ET");
  host->clipboard_formats["HTML Format"] = "<html><body><p>Zebus <b>graze</b></p></body></html>";
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Press('V', pdf::kCtrlKey);
  EXPECT_NEAR(HeightOf(u'Z'), 500, 0.01);
  EXPECT_NEAR(HeightOf(u'g'), 500, 0.01);
}

TEST_P(GrowingText, TallerLettersLeaveLinesWhereTheyAre) {
  Open("BT /F 12 Tf 50 500 Td (One line) Tj 0 -14 Td (Two lines) Tj 0 -14 Td (Last of all) Tj ET");
  for (const float y : {500.0f, 486.0f, 472.0f}) {
    host->Click(0, {60, y + 3});
    host->Type(u"\u6F22");
    EXPECT_NEAR(HeightOf(u'O'), 500, 0.01);
    EXPECT_NEAR(HeightOf(u'T'), 486, 0.01);
    EXPECT_NEAR(HeightOf(u'L'), 472, 0.01);
  }
}

TEST_P(GrowingText, MovesDownForLettersThatWouldTouchWhatStandsAbove) {
  for (const auto& [heading, moves] : {std::pair("518", true), {"560", false}}) {
    SCOPED_TRACE(heading);
    host.reset();
    Open("BT /F 20 Tf 50 " + std::string(heading) +
         " Td (Heading) Tj ET BT /F 12 Tf 50 500 Td (One line) Tj 0 -14 Td (Two lines) Tj ET");
    const float above = HeightOf(u'H');
    host->Click(0, {80, 503});
    host->Type(u"M");
    host->Press(pdf::key::kLeft, pdf::kShiftKey);
    host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 36});
    EXPECT_EQ(HeightOf(u'O') < 499, moves);
    EXPECT_NEAR(HeightOf(u'O') - HeightOf(u'T'), 14, 0.1);
    EXPECT_LT(HeightOf(u'M') + 25, above);
    EXPECT_NEAR(HeightOf(u'H'), above, 0.01);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightOf(u'O'), 500, 0.01);
  }
}

// Other programs put watermarks, page numbers and the like on a page, here a turned one into an empty cell.
TEST_P(GrowingText, MayStandInAStamp) {
  std::string table;
  for (const char* const cell : {"50 100", "150 100", "50 160", "150 160", "50 220", "150 220"})
    table += std::string(cell) + " 100 60 re S ";
  Open("q " + table +
           "Q /Artifact<</Subtype/Watermark/Type/Pagination>>BDC q 0 .5 -.5 0 200 100 cm /X Do Q EMC "
           "BT /F 12 Tf 60 240 Td (Over) Tj 100 0 Td (the) Tj -100 -60 Td (hills) Tj 100 0 Td (and) Tj ET",
       "", "BT /F 24 Tf 40 20 Td (Paid) Tj ET");
  host->Click(0, {186, 133}, 0, /*times=*/2);
  host->Type(u"Zum");
  const auto expect_at = [&](char16_t letter, CJXQ_PointF place) {
    EXPECT_NEAR(PlaceOf(letter).x, place.x, 0.1) << static_cast<char>(letter);
    EXPECT_NEAR(PlaceOf(letter).y, place.y, 0.1) << static_cast<char>(letter);
  };
  expect_at(u'P', {});
  expect_at(u'Z', {190, 120});
  expect_at(u'm', {190, 134});
  expect_at(u'h', {163.34f, 240});
  while (host->Undo()) continue;
  expect_at(u'Z', {});
  expect_at(u'P', {190, 120});
}

// To make it bolder, or in strips with a clip each.
TEST_P(GrowingText, ThatIsPrintedSeveralTimesChangesAsOne) {
  const std::string text = "BT /F 12 Tf 1 0 0 1 50 500 Tm (Over the hills) Tj ET ";
  const struct {
    const char* what;
    std::string content;
    int times;  // that it is printed in the end
  } cases[] = {
      {"bolder", text + "BT /F 12 Tf 1 0 0 1 50.3 500 Tm (Over the hills) Tj ET", 2},
      {"in strips", "q 0 503 400 99 re W n " + text + "Q q 0 480 400 23 re W n " + text + "Q", 1},
      {"bolder, by one text", "BT /F 12 Tf 50 500 Td [(Over the hills) 5810 (Over the hills)] TJ ET", 2},
      {"below a ground and above it", text + "0.6 g 0 480 400 40 re f 0 g " + text, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, {52, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Zebu ");
    host->Commit();
    EXPECT_NEAR(PlaceOf(u'Z').x, 50, 0.5);
    const test::TestDocument saved(test::ReadFile(file));
    const ReopenedPage page(*saved);
    const std::vector<ShownGlyph> glyphs = page.Glyphs();
    for (const char16_t letter : {u'Z', u'O', u's'})
      EXPECT_EQ(std::ranges::count(glyphs, letter, &ShownGlyph::letter), c.times);
    EXPECT_GT(PlaceOf(u'O').x, 70);
    for (const auto& object : page.page.GetObjects())
      EXPECT_TRUE(object->clip_path.IsNull() ||
                  object->clip_path.GetClipBox().ContainsRect(object->GetPaintedBox()));
    EXPECT_TRUE(page.page.GetObjects().back()->IsText());
    while (host->Undo()) continue;
    EXPECT_NEAR(PlaceOf(u'O').x, 50, 0.01);
  }
}

TEST_P(GrowingText, IsAsLargeAsTheTextThatItJoins) {
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF click;
    int times;
    float size;
  } cases[] = {
      {"a word before a raised sign",
       "BT /F 16 Tf 50 500 Td (ACME) Tj /F 8 Tf 47 6 Td (R) Tj /F 16 Tf 11 -6 Td (tools) Tj ET",
       {60, 504},
       2,
       16},
      {"a number before the mark of a note",
       "BT /F 11 Tf 50 500 Td (83.190) Tj /F 6.6 Tf 34 4.5 Td (1) Tj ET",
       {60, 503},
       2,
       11},
      {"a value behind its caption",
       "BT /F 14 Tf 50 500 Td (Date) Tj /F 10 Tf 60 0 Td (Friday) Tj ET",
       {110.5f, 503},
       1,
       10},
      {"a word before the first",
       "BT /F 14 Tf 50 500 Td (Dates) Tj /F 10 Tf 42 0 Td (and names) Tj ET",
       {50.5f, 503},
       1,
       14},
      {"a word before the first of another line",
       "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj /F 13 Tf 150 0 Td (well-) Tj "
       "/F 12 Tf -150 -14 Td (known zebus graze in the sun all day.) Tj ET",
       {50.5f, 489},
       1,
       12},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, c.click, 0, c.times);
    host->Type(u"Zebu ");
    host->Commit();
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    for (const ShownGlyph& glyph : ReopenedPage(*saved).Glyphs()) {
      if (glyph.letter == u'Z' || glyph.letter == u'b') {
        EXPECT_NEAR(glyph.size, c.size, 0.01);
      }
    }
  }
}

TEST_P(GrowingText, MovesWhatFollowsInItsColumn) {
  Open(
      "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) Tj ET "
      "50 470 150 1 re f BT /F 12 Tf 50 455 Td (They sleep at night,) Tj 0 -14 Td (but not for long.) Tj ET "
      "BT /F 12 Tf 250 486 Td (Another) Tj 0 -14 Td (column) Tj ET BT /F 12 Tf 50 100 Td (7) Tj ET");
  host->Click(0, {51, 503});
  host->Type(u"Far, far away from here, ");
  EXPECT_NEAR(HeightOf(u'T'), 441, 0.1);
  EXPECT_NEAR(HeightOf(u'A'), 486, 0.1) << "the other column";
  EXPECT_NEAR(HeightOf(u'7'), 100, 0.1) << "there is room above it";

  // What was moved can be edited where it stands now.
  host->Click(0, {51, 444});
  host->Type(u"Q");
  EXPECT_NEAR(HeightOf(u'Q'), 441, 0.1);
  host->Click(0, {51, 503});
  host->Type(u"And once more, far away, ");
  EXPECT_NEAR(HeightOf(u'Q'), 427, 0.1);
  EXPECT_EQ(times_without_room, 0);

  host->Click(0, {51, 503});
  for (int i = 0; i < 50; ++i) host->Type(u"And on and on it goes. ");
  EXPECT_GT(times_without_room, 0);
  while (host->Undo()) continue;
  EXPECT_NEAR(HeightOf(u'T'), 455, 0.01);
}

TEST_P(GrowingText, TakesTheRulesOfItsTableAlong) {
  const struct {
    const char* what;
    const char* drawing;
    const char* form = "";
  } cases[] = {
      {"rules for all rows",
       "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S "
       "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S"},
      {"thin rectangles",
       "50 520 200 1 re f 50 500 200 1 re f 50 480 200 1 re f 50 460 200 1 re f "
       "50 460 1 60 re f 150 460 1 60 re f 249 460 1 60 re f"},
      {"one path",
       "50 520 m 250 520 l 50 500 m 250 500 l 50 480 m 250 480 l 50 460 m 250 460 l "
       "50 460 m 50 520 l 150 460 m 150 520 l 250 460 m 250 520 l S"},
      {"shaded cells in a frame",
       ".9 g 50 500 100 20 re f 150 500 100 20 re f .8 g 50 480 100 20 re f 150 480 100 20 re f .9 g "
       "50 460 100 20 re f 150 460 100 20 re f 0 g 48 458 204 64 re S"},
      {"rules of single cells in a form as large as the page", "/X Do",
       "50 520 m 100 520 l S 100 520 m 250 520 l S 50 500 m 100 500 l S 100 500 m 250 500 l S "
       "50 480 m 100 480 l S 100 480 m 250 480 l S 50 460 m 100 460 l S 100 460 m 250 460 l S "
       "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    // Across all lies a word that no rule belongs to.
    Open(std::string(c.drawing) +
             " BT /F 10 Tf 54 507 Td (Ab) Tj 100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj -100 -20 "
             "Td (Ij) Tj 100 0 Td (Kl) Tj ET BT /F 10 Tf 50 440 Td (Next) Tj ET "
             "BT /F 99 Tf .7 .7 -.7 .7 80 400 Tm (void) Tj ET",
         "", c.form);
    // The lower and upper end of the table, and how many paths reach down to it.
    const auto measure = [&] {
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      const ReopenedPage reopened(*saved);
      std::vector<CJXQ_FloatRect> boxes;
      const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
        if (object.IsPath()) boxes.push_back(object.GetPaintedBox());
      };
      pdf::VisitObjects(reopened.page, add);
      const float bottom = std::ranges::min(boxes, {}, &CJXQ_FloatRect::bottom).bottom;
      return std::tuple(
          bottom, std::ranges::max(boxes, {}, &CJXQ_FloatRect::top).top,
          std::ranges::count_if(boxes, [&](const CJXQ_FloatRect& box) { return box.bottom < bottom + 3; }));
    };
    const auto [bottom, top, reaching] = measure();
    host->Click(0, {60, 490});
    host->Press(pdf::key::kEnd);
    host->Type(u" which is a long story of Quebec");
    const float row = 467 - HeightOf(u'K');
    EXPECT_GT(row, 9);
    EXPECT_NEAR(HeightOf(u'G'), 487, 0.5);
    EXPECT_LT(PlaceOf(u'Q').x, 150);
    EXPECT_NEAR(467 - HeightOf(u'I'), row, 0.01);
    EXPECT_LT(HeightOf(u'N'), 440);
    const auto [new_bottom, new_top, now_reaching] = measure();
    EXPECT_NEAR(bottom - new_bottom, row, 1);
    EXPECT_NEAR(new_top, top, 1);
    EXPECT_GE(now_reaching, std::min<ptrdiff_t>(reaching, 3));
    while (host->Undo()) continue;
    EXPECT_EQ(measure(), std::tuple(bottom, top, reaching));
    EXPECT_NEAR(HeightOf(u'N'), 440, 0.01);
  }
}

// Four pages on a sheet, each in a form.
TEST_P(GrowingText, TakesOnlyTheRulesOfItsOwnPageOnASheetAlong) {
  Open(
      "q .5 0 0 .5 0 300 cm /X Do Q q .5 0 0 .5 200 300 cm /X Do Q q .5 0 0 .5 0 0 cm /X Do Q "
      "q .5 0 0 .5 200 0 cm /X Do Q",
      "",
      "40 500 150 40 re S 190 500 150 40 re S 40 460 150 40 re S 190 460 150 40 re S "
      "BT /F 20 Tf 48 512 Td (Ab) Tj 150 0 Td (Cd) Tj -150 -40 Td (Ef) Tj 150 0 Td (Gh) Tj ET");
  // The lower ends of the tables: at the left, then at the right.
  const auto measure = [&] {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    std::array<float, 4> ends = {600, 300, 600, 300};
    const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix& to_page) {
      const CJXQ_FloatRect box = to_page.TransformRect(object.GetPaintedBox());
      float& end = ends[(box.left > 200 ? 2 : 0) + (box.top < 300 ? 1 : 0)];
      if (object.IsPath()) end = std::min(end, std::round(box.bottom));
    };
    pdf::VisitObjects(ReopenedPage(*saved).page, add);
    return ends;
  };
  const std::array<float, 4> at_first = {530, 230, 530, 230};
  EXPECT_EQ(measure(), at_first);
  host->Click(0, {104, 559});
  host->Press(pdf::key::kEnd);
  host->Type(u" and some more words");
  const std::array<float, 4> now = measure();
  EXPECT_LT(now[0], 522);
  EXPECT_EQ(now, (std::array{now[0], 230.f, 530.f, 230.f}));
  while (host->Undo()) continue;
  EXPECT_EQ(measure(), at_first);
}

TEST_P(GrowingText, TakesItsFrameOrGroundAlong) {
  const struct {
    const char* what;
    const char* drawing;
    bool grows = true;
  } cases[] = {
      {"a ground", ".9 g 50 460 200 54 re f 0 g"},
      {"a frame of rules",
       "50 514 m 250 514 l S 50 460 m 250 460 l S 50 460 m 50 514 l S 250 460 m 250 514 l S"},
      {"sides with a piece for each line",
       "50 514 200 .5 re f 50 460 200 .5 re f 50 496 .5 18 re f 50 482 .5 14 re f 50 460 .5 22 re f 249.5 "
       "496 .5 "
       "18 re f 249.5 482 .5 14 re f 249.5 460 .5 22 re f"},
      {"round corners",
       "60 460 m 240 460 l 245 460 250 465 250 470 c 250 504 l 250 509 245 514 240 514 c 60 514 l 55 514 50 "
       "509 "
       "50 504 c 50 470 l 50 465 55 460 60 460 c h S"},
      {"dashes with corners of their own",
       "[8 8] 0 d 62 460 m 238 460 l S 62 514 m 238 514 l S 50 472 m 50 502 l S 250 472 m 250 502 l S [] 0 d "
       "50 466 m 50 460 l 56 460 l 244 460 m 250 460 l 250 466 l 250 508 m 250 514 l 244 514 l 56 514 m 50 "
       "514 l "
       "50 508 l S"},
      {"a chart", "50 460 200 54 re S 60 470 m 90 490 l 150 475 l 200 505 l 230 480 l S", false},
      {"the frame of the page", "20 20 360 560 re S", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(std::string(c.drawing) +
         " BT /F 11 Tf 14 TL 60 500 Td (Note that the harbour is closed) Tj (when there is a storm, and all) "
         "' "
         "(who sleep there) ' ET BT /F 11 Tf 50 430 Td (Xylophones) Tj ET");
    const std::vector<float> shapes = HeightsOfShapes();
    host->Click(0, {65, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Over the hills and far away it is known, and so we say: ");
    const std::vector<float> now = HeightsOfShapes();
    EXPECT_NEAR(shapes.back() - now.back(), c.grows ? 28 : 0, 6);
    EXPECT_NEAR(shapes.front(), now.front(), shapes.size() > 1 ? 0.1 : 40);
    EXPECT_LT(HeightOf(u'X'), 425);
    while (host->Undo()) continue;
    EXPECT_EQ(HeightsOfShapes(), shapes);
    EXPECT_NEAR(HeightOf(u'X'), 430, 0.01);
  }
}

TEST_P(GrowingText, MovesShapesAndTheirTextsTogether) {
  std::string table = ".8 g 50 540 200 20 re f 0 g ";
  for (const std::string y : {"560", "540", "520", "500"}) table += "50 " + y + " m 250 " + y + " l S ";
  for (const std::string x : {"50 ", "150 ", "250 "}) table += x + "500 m " + x + "560 l S ";
  for (const std::string y : {"546", "526", "506"})
    table += "BT /F 10 Tf 54 " + y + " Td (Ab) Tj 100 0 Td (" + (y == "506" ? "Xy" : "Cd") + ") Tj ET ";
  const std::string line = "BT /F 10 Tf 50 480 Td (Note that there is a storm at sea) Tj ET";
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF click = {65, 483};
  } cases[] = {{"boxes to tick",
                "50 507 10 10 re S 50 457 10 10 re S 50 432 10 10 re S 50 407 10 10 re S BT /F 10 Tf 70 508 "
                "Td (Apples) "
                "Tj ET BT /F 10 Tf 70 458 Td (Cherries) Tj ET BT /F 10 Tf 70 433 Td (Damsons) Tj ET BT /F 10 "
                "Tf 70 408 "
                "Td (Xigua) Tj ET " +
                    line},
               {"a row on a ground that reaches to the end of the page",
                "1 g 50 0 200 580 re f 0 g " + table,
                {160, 549}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(c.content);
    const float shape = HeightsOfShapes().back(), text = HeightOf(u'X');
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Press(pdf::key::kEnter);
    host->Type(u"Quite so");
    const float moved = text - HeightOf(u'X');
    EXPECT_GT(moved, 3);
    if (shape > 0) {
      EXPECT_NEAR(shape - HeightsOfShapes().back(), moved, 0.1);
    }
  }
}

// As word processors shade paragraphs. They look like the rows of a table, of which the last one grows.
TEST_P(GrowingText, OnAGroundForEachLineMovesTheNextByALine) {
  Open(
      "1 g 50 496 200 14 re f 50 482 200 14 re f 50 468 200 14 re f 50 454 200 14 re f 0 g "
      "BT /F 11 Tf 14 TL 60 499 Td (Note that the harbour is closed) Tj (when there is a storm, and all) ' "
      "(who sleep there have to leave) ' (at once.) ' ET BT /F 11 Tf 50 434 Td (Xylophones) Tj ET");
  host->Click(0, {65, 502});
  host->Press(pdf::key::kHome);
  host->Type(u"Over the hills it is known: ");
  EXPECT_NEAR(HeightOf(u'X'), 420, 7);
}

// The second line of a cell is as near to the text below the rule as to its first line.
TEST_P(GrowingText, MovesWholeRowsBelowCellsWithTwoLines) {
  const std::pair<const char*, const char*> cases[] = {
      {"one path for the rows and one for the columns",
       "50 520 m 250 520 l 50 496 m 250 496 l 50 472 m 250 472 l 50 448 m 250 448 l S "
       "50 448 m 50 520 l 150 448 m 150 520 l 250 448 m 250 520 l S"},
      {"rows only", "50 520 m 250 520 l 50 496 m 250 496 l 50 472 m 250 472 l 50 448 m 250 448 l S"},
      {"frames with thick lines",
       "2 w 50 496 100 24 re S 150 496 100 24 re S 50 472 100 24 re S 150 472 100 24 re S 50 448 100 24 re S "
       "150 448 100 24 re S"},
  };
  for (const auto& [what, drawing] : cases) {
    SCOPED_TRACE(what);
    Open(std::string(drawing) +
         " BT /F 10 Tf 54 511 Td (Ab) Tj 100 0 Td (Cd) Tj 0 -12 Td (Xy) Tj -100 -12 Td (Ij) Tj 100 0 Td (Kl) "
         "Tj -100 -24 Td (Mn) Tj 100 0 Td (Op) Tj ET");
    host->Click(0, {60, 514});
    host->Press(pdf::key::kEnd);
    host->Type(u" which is a long story of Quebec that nobody has heard");
    const float row = 487 - HeightOf(u'I');
    EXPECT_GT(row, 5);
    EXPECT_NEAR(HeightOf(u'X'), 499, 1);
    EXPECT_NEAR(487 - HeightOf(u'K'), row, 0.1);
    EXPECT_NEAR(463 - HeightOf(u'O'), row, 0.1);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightOf(u'K'), 487, 0.01);
  }
}

// Without a rule at its side, a cell ends where the rules between the rows do.
TEST_P(GrowingText, EndsWithTheRowsOfItsTable) {
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S BT /F 10 Tf "
      "54 507 Td (Ab) Tj 100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj ET");
  host->Click(0, {160, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u" which is a story of Xylo");
  EXPECT_LT(PlaceOf(u'X').x, 230);
  EXPECT_LT(PlaceOf(u'X').y, 480);
}

TEST_P(GrowingText, FillsTheWidthOfItsCellWhereLinesAreAligned) {
  if (GetParam()) GTEST_SKIP() << "That tool has cells of its own.";
  const std::string table =
      "50 520 m 250 520 l 50 480 m 250 480 l 50 460 m 250 460 l 50 460 m 50 520 l 150 460 m 150 520 l 250 "
      "460 m "
      "250 520 l S BT /F 10 Tf 54 509 Td (Ab) Tj 0 -42 Td (Cd) Tj ET BT /F 10 Tf ";
  constexpr float kHalfWidth = 17.51f;  // of the last word that is typed
  const struct {
    const char* lines;
    CJXQ_PointF click;  // on the last line
    float middle;
  } cases[] = {
      {"194.44 509 Td (11) Tj -5.56 -11 Td (2222) Tj 8.34 -11 Td (3) Tj ET", {200, 487}, 200},
      {"194.44 509 Td (11) Tj 2.78 -11 Td (3) Tj -8.34 -11 Td (2222) Tj ET", {200, 487}, 200},
      {"234.88 509 Td (11) Tj -11.12 -11 Td (2222) Tj 16.68 -11 Td (3) Tj ET", {243, 487}, 246 - kHalfWidth},
      {"234.88 509 Td (11) Tj 5.56 -11 Td (3) Tj -16.68 -11 Td (2222) Tj ET", {243, 487}, 246 - kHalfWidth},
      {"188.88 509 Td (2222) Tj 0 -11 Td (4444) Tj 8.34 -31 Td (3) Tj ET", {200, 498}, 200},
      {"194.44 509 Td (11) Tj ET", {200, 509}, 200},
      {"234.88 509 Td (11) Tj ET", {243, 509}, 246 - kHalfWidth},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines);
    host.reset();
    Open(table + c.lines);
    host->Click(0, {c.click.x, c.click.y + 3});
    host->Press(pdf::key::kEnd);
    host->Type(u" is on the way to Quebec");
    EXPECT_NEAR(PlaceOf(u'Q').x, c.middle - kHalfWidth, 0.5);
    EXPECT_NEAR(PlaceOf(u'Q').y, c.click.y - 11, 1.1);
  }
}

TEST_P(GrowingText, StandsInItsCellAsTheOthersOfItsColumn) {
  if (GetParam()) GTEST_SKIP() << "That tool has cells of its own.";
  const struct {
    const char *what, *content;
    CJXQ_PointF click;
    float left;  // of the first letter, once another one is typed
  } cases[] = {
      {"a long line that is in the middle by chance",
       "150 440 100 20 re 150 460 100 20 re 150 480 100 40 re S BT /F 10 Tf 172.2 509 Td (Z222222222) Tj 0 "
       "-42 Td (11) Tj 0 -20 Td (333) Tj ET",
       {220, 512},
       172.2f},
      {"a number in a narrow cell",
       "150 440 24 20 re 150 460 24 20 re 150 480 24 40 re S BT /F 10 Tf 158.95 509 Td (Z) Tj -2.51 -42 Td "
       "(11) Tj 0 -20 Td (33) Tj ET",
       {163, 512},
       156.17f},
      {"one among others that are as short",
       "150 440 24 20 re 150 460 24 20 re 150 480 24 40 re S BT /F 10 Tf 158.95 509 Td (Z) Tj 0.27 -42 Td "
       "(1) Tj 0 -20 Td (3) Tj ET",
       {163, 512},
       156.17f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u"1");
    EXPECT_NEAR(PlaceOf(u'Z').x, c.left, 0.3);
  }
}

TEST_P(GrowingText, OfNumbersKeepsTheirEnd) {
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S 50 460 m 50 520 l "
      "S 150 460 m 150 520 l S 250 460 m 250 520 l S BT /F 10 Tf 54 507 Td (Ab) Tj 0 -20 Td (Cd) Tj 0 -20 Td "
      "(Ef) Tj ET BT /F 10 Tf 228.76 507 Td (111) Tj 5.56 -20 Td (22) Tj -11.12 -20 Td (3333) Tj ET");
  host->Click(0, {241, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u"45");
  EXPECT_NEAR(PlaceOf(u'5').x, 239.88, 0.3);
  EXPECT_NEAR(PlaceOf(u'5').y, 487, 0.3);
}

TEST_P(GrowingText, TakesLinksAndNotesAlong) {
  Open(
      "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze.) Tj ET "
      "BT /F 12 Tf 50 455 Td (They sleep at night,) Tj 0 -14 Td (but not for long.) Tj ET",
      "/Annots[<</Subtype/Link/Rect[50 452 90 466]>>"
      "<</Subtype/Highlight/Rect[50 438 90 452]/QuadPoints[50 452 90 452 50 438 90 438]>>"
      "<</Subtype/Text/Rect[20 440 38 458]>><</Subtype/Link/Rect[50 497 90 510]>>]");
  const auto bottoms = [&] {
    std::vector<float> all;
    const CJXQPDF_Array& annotations = *(**document).GetPage(0)->GetArrayFor("Annots");
    for (size_t i = 0; i < annotations.size(); ++i)
      all.push_back(annotations.GetDictAt(i)->GetRectFor("Rect").bottom);
    const CJXQPDF_Array& marked = *annotations.GetDictAt(1)->GetArrayFor("QuadPoints");
    all.push_back(marked.GetNumberAt(5));
    return all;
  };
  host->Click(0, {51, 503});
  host->Type(u"Far away from here, and far ");
  const float moved = 455 - HeightOf(u'T');
  EXPECT_GT(moved, 5);
  EXPECT_THAT(bottoms(), testing::Pointwise(testing::FloatNear(0.1f),
                                            {452 - moved, 438 - moved, 440 - moved, 483.f, 438 - moved}));
  while (host->Undo()) continue;
  EXPECT_THAT(bottoms(), testing::Pointwise(testing::FloatNear(0.01f), {452.f, 438.f, 440.f, 497.f, 438.f}));
}

TEST_P(GrowingText, LeavesTheFieldsOfATableInTheirRows) {
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S "
      "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S BT /F 10 Tf 54 507 Td (Ab) Tj "
      "100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj -100 -20 Td (Ij) Tj ET",
      "/Annots[<</Subtype/Widget/FT/Tx/T(a)/Rect[160 463 240 477]>>"
      "<</Subtype/Widget/FT/Tx/T(b)/Rect[190 503 240 517]>>]");
  const auto bottom_of = [&](size_t field) {
    return (**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(field)->GetRectFor("Rect").bottom;
  };
  host->Click(0, {60, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u" which is a long story of Quebec");
  const float moved = 467 - HeightOf(u'I');
  EXPECT_GT(moved, 9);
  EXPECT_NEAR(bottom_of(0), 463 - moved, 0.1);
  EXPECT_EQ(bottom_of(1), 503);
  while (host->Undo()) continue;
  EXPECT_NEAR(bottom_of(0), 463, 0.01);
}

TEST_P(GrowingText, WordsTakeTheirLinksAndMarksAlong) {
  // On "hills", on "far away / the zebus" in two lines, and a note on "graze".
  Open("BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) Tj ET",
       "/Annots[<</Subtype/Link/Rect[91.1 497 110 509]>>"
       "<</Subtype/Highlight/Rect[50 483 172 509]"
       "/QuadPoints[131 509 172 509 131 497 172 497 50 495 94 495 50 483 94 483]>>"
       "<</Subtype/Text/Rect[97 483 109 495]>>]");
  const auto places = [&](const char* key) {
    std::vector<std::vector<int>> all;
    const CJXQPDF_Array& annotations = *(**document).GetPage(0)->GetArrayFor("Annots");
    for (size_t i = 0; i < annotations.size(); ++i) {
      const CJXQPDF_Array* const numbers = annotations.GetDictAt(i)->GetArrayFor(key);
      all.emplace_back();
      for (size_t k = 0; numbers && k < numbers->size(); ++k)
        all.back().push_back(static_cast<int>(std::lround(numbers->GetNumberAt(k))));
    }
    return all;
  };
  const auto rects = places("Rect"), quads = places("QuadPoints");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  using Places = std::vector<std::vector<int>>;
  EXPECT_EQ(places("Rect"), Places({{107, 497, 126, 509}, {50, 483, 158, 509}, {123, 483, 135, 495}}));
  EXPECT_EQ(places("QuadPoints")[1], std::vector({147, 509, 158, 509, 147, 497, 158, 497,  //
                                                  50, 495, 120, 495, 50, 483, 120, 483}));
  while (host->Undo()) continue;
  EXPECT_EQ(places("Rect"), rects);
  EXPECT_EQ(places("QuadPoints"), quads);
}

// Web pages draw grey lines under their links: here under "hills" and under "far away".
TEST_P(GrowingText, WordsTakeTheLinesUnderThemAlong) {
  const std::string lines = ".6 g 91.1 497.5 17.3 .5 re f 130.6 497.5 37.8 .5 re f 0 g ";
  for (const bool in_form : {false, true}) {
    SCOPED_TRACE(in_form);
    host.reset();
    Open((in_form ? "/X Do " : lines) +
             "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) "
             "Tj ET",
         "", in_form ? lines : "");
    // Left, right and bottom of all pieces.
    const auto pieces = [&] {
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      std::vector<std::array<int, 3>> all;
      const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
        if (!object.IsPath()) return;
        CJXQ_PathData piece;
        const auto end = [&] {
          const CJXQ_FloatRect box = object.AsPath()->matrix.TransformRect(piece.GetBoundingBox());
          if (!piece.empty())
            all.push_back(
                {base::RoundToInt(box.left), base::RoundToInt(box.right), base::RoundToInt(box.top)});
          piece.Clear();
        };
        for (const CJXQ_PathPoint& point : object.AsPath()->path.GetPoints()) {
          if (point.kind == pdf::PointKind::Move) end();
          piece.AppendPoint(point);
        }
        end();
      };
      pdf::VisitObjects(ReopenedPage(*saved).page, add);
      return all;
    };
    using Pieces = std::vector<std::array<int, 3>>;
    const Pieces at_first = {{91, 108, 498}, {131, 168, 498}};
    EXPECT_EQ(pieces(), at_first);
    host->Click(0, {50.5f, 503});
    host->Type(u"Up ");
    EXPECT_EQ(pieces(), Pieces({{107, 124, 498}, {146, 158, 498}, {50, 73, 484}}));
    host->Click(0, {115, 503}, 0, /*times=*/2);
    host->Type(u"Kilns");
    EXPECT_EQ(pieces()[0], (std::array{107, 128, 498})) << "what is typed in place of the word has its line";
    while (host->Undo()) continue;
    EXPECT_EQ(pieces(), at_first);
  }
}

TEST_P(GrowingText, FractionsMoveWithTheirLine) {
  Open(
      "BT /F 10 Tf 50 500 Td (The rate of the cows is r =) Tj 150 0 Td (, and that of the kids is low) Tj "
      "-150 -13 Td (on all the hills that we have seen so far this year and last) Tj "
      "/F 7 Tf 124 16.9 Td (2X) Tj -3 -7.4 Td (Y+Z) Tj ET 170 502.4 m 184 502.4 l S");
  const CJXQ_PointF above = PlaceOf(u'X'), below = PlaceOf(u'Y'), base = PlaceOf(u'=');
  const float bar = HeightsOfShapes()[0];
  for (const std::u16string_view typed : {u"Now ", u"and many other animals know "}) {
    host->Click(0, {50.5f, 503});
    host->Type(typed);
    const CJXQ_PointF way = PlaceOf(u'=') - base;
    const auto moved = [&](char16_t letter, CJXQ_PointF from) {
      const CJXQ_PointF apart = PlaceOf(letter) - from - way;
      return std::hypot(apart.x, apart.y);
    };
    EXPECT_LT(moved(u'X', above), 0.5f);
    EXPECT_LT(moved(u'Y', below), 0.5f);
    EXPECT_NEAR(HeightsOfShapes()[0], bar + way.y, 0.2);
  }
  EXPECT_LT(PlaceOf(u'=').y, 490) << "in the next line";
  while (host->Undo()) continue;
  EXPECT_NEAR(PlaceOf(u'X').x, above.x, 0.01);
  EXPECT_NEAR(HeightsOfShapes()[0], bar, 0.01);
}

TEST_P(GrowingText, WordsTypedBehindARaisedSignStandOnTheLine) {
  Open(
      "BT /F 11 Tf 50 500 Td (due on the 30) Tj /F 7 Tf 67.4 4 Td (th) Tj /F 11 Tf 5.8 -4 Td ( ) Tj "
      "3.1 0 Td (of June each year) Tj ET");
  host->Click(0, {126.6f, 503});
  host->Type(u"Zebu ");
  EXPECT_NEAR(PlaceOf(u'Z').y, PlaceOf(u'J').y, 0.1);
}

TEST_P(GrowingText, WordsTypedBehindAnUnderlinedTitleAreUnderlined) {
  Open(".6 g 66.7 497.5 92.2 .5 re f 0 g BT /F 10 Tf 50 500 Td (2.1 Over the hills and far) Tj ET");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" away");
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const ReopenedPage page(*saved);
  const auto line =
      std::ranges::find_if(page.page.GetObjects(), [](const auto& object) { return object->IsPath(); });
  ASSERT_NE(line, page.page.GetObjects().end());
  EXPECT_GT((*line)->GetPaintedBox().right, PlaceOf(u'y').x);
}

// One comes to lie where another was before.
TEST_P(GrowingText, LinesThroughMovedWordsKeepTheirShape) {
  Open(
      "BT /F 10 Tf 14 TL 50 500 Td (Over the hills and far away the) Tj (zebus graze in the sun) ' (but "
      "never "
      "at night) ' ET 50 488 105.1 1.2 re f 50 474 79.5 1.2 re f");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kEnter);
  host->Type(u"Q");
  host->Press(pdf::key::kEnter);
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const ReopenedPage reopened(*saved);
  for (const auto& object : reopened.page.GetObjects()) {
    if (!object->IsPath()) continue;
    const CJXQ_FloatRect& line = object->GetPaintedBox();
    EXPECT_NEAR(line.Height(), 1.2f, 0.01);
    EXPECT_NEAR(line.bottom, line.Width() > 90 ? 474 : 460, 0.1);
  }
}

// Letters that another font has to show may be a little smaller, too.
TEST_P(GrowingText, NewLinesUnderWordsLookLikeThoseOfTheText) {
  Open("50 497.2 58.4 1.2 re f BT /F 10 Tf 50 500 Td (Over the hills) Tj 0 -14 Td (the zebus graze) Tj ET");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kEnter);
  host->Type(u"and ");
  host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 9});
  host->Type(u"far away");
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const ReopenedPage reopened(*saved);
  float end = 0;
  for (const auto& object : reopened.page.GetObjects()) {
    if (!object->IsPath()) continue;
    const CJXQ_FloatRect& line = object->GetPaintedBox();
    EXPECT_NEAR(line.Height(), 1.2f, 0.01);
    if (line.top < 497) end = std::max(end, line.right);
  }
  EXPECT_GT(end, 90) << "all new words have a line";
}

// The second of three pieces begins and ends where a word does.
TEST_P(GrowingText, WordsLeaveTheRulesOfTheirPageInPlace) {
  Open(
      ".6 g 30 497.5 61.1 .5 re f 91.1 497.5 17.3 .5 re f 108.4 497.5 200 .5 re f 0 g "
      "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj ET");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const ReopenedPage reopened(*saved);
  std::vector<float> begins;
  for (const auto& object : reopened.page.GetObjects())
    if (object->IsPath()) begins.push_back(object->GetPaintedBox().left);
  EXPECT_THAT(begins, testing::UnorderedPointwise(testing::FloatNear(0.1f), {30.f, 91.1f, 108.4f}));
}

// The lines are one text, or one each.
TEST_P(GrowingText, DrawnBulletsStayBesideTheirLines) {
  for (const int distance : {14, 40}) {
    SCOPED_TRACE(distance);
    host.reset();
    const std::string second = std::to_string(500 - distance);
    Open("50 501 5 5 re f 50 " + std::to_string(501 - distance) +
         " 5 5 re f BT /F 10 Tf 65 500 Td (Over the hills and far away) Tj ET BT /F 10 Tf 65 " + second +
         " Td (Zebus graze in the sun) Tj ET");
    host->Click(0, {100, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nwhere it is warm\nand dry\nall year");
    EXPECT_LT(HeightOf(u'Z'), 480);
    EXPECT_NEAR(HeightsOfShapes().front(), 501, 0.1);
    EXPECT_NEAR(HeightsOfShapes().back() - HeightOf(u'Z'), 1, 0.1);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightsOfShapes().back(), 501 - distance, 0.01);
  }
}

TEST_P(GrowingText, NewItemsGetADrawnBulletAndDeletedOnesLoseTheirs) {
  const auto near = [](std::vector<float> heights) {
    return testing::Pointwise(testing::FloatNear(0.1f), std::move(heights));
  };
  const auto add_item = [&] {
    host->Click(0, {75, 489});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebus");
  };
  const std::string text =
      " 5 re f BT /F 10 Tf 65 500 Td (Cows) Tj 0 -14 Td (Goats) Tj 0 -14 Td (Oxen) Tj ET";
  Open("50 501 5 5 re f 50 487 5 5 re f 50 473 5" + text);
  add_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473, 459}));
  while (host->Undo()) continue;
  add_item();
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kBackSpace);
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 459})) << "the first BackSpace takes the bullet";
  EXPECT_NEAR(HeightOf(u'Z'), 472, 0.1);
  while (host->Undo()) continue;
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473}));

  const auto delete_item = [&] {
    host->Click(0, {75, 489});
    host->Press(pdf::key::kHome);
    host->Press(pdf::key::kEnd, pdf::kShiftKey);
    host->Press(pdf::key::kDelete);
    host->Press(pdf::key::kBackSpace);
  };
  add_item();
  add_item();
  delete_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473, 459})) << "new items keep theirs";
  delete_item();
  delete_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487}));
  while (host->Undo()) continue;
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473}));

  host.reset();
  Open("50 501 5 5 re f 50 487 6 4 re f 50 473 4" + text);
  add_item();
  EXPECT_EQ(HeightsOfShapes().size(), 3) << "each line has a sign of its own";
}

// White numbers on balls, as slides have them, above the number of the page.
TEST_P(GrowingText, NumbersOnDrawnBulletsAreCountedOn) {
  std::string content;
  for (const auto& [y, number, text] : {std::tuple{500, "1", "Cows"}, {484, "2", "Goats"}}) {
    const std::string height = std::to_string(y);
    content += "0 0 .6 rg 50 " + std::to_string(y - 2) + " 9 9 re f BT 1 g /F 6 Tf 53 " + height + " Td (" +
               number + ") Tj 0 g /F 10 Tf 12 0 Td (" + text + ") Tj ET ";
  }
  Open(content + "BT /F 6 Tf 300 20 Td (3/12) Tj ET");
  const auto glyphs = [&] {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    return ReopenedPage(*saved).Glyphs();
  };
  const auto text_of_page = [&] {
    std::u16string text;
    for (const ShownGlyph& glyph : glyphs()) text += glyph.letter;
    return text;
  };
  host->Click(0, {75, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebus");
  EXPECT_EQ(text_of_page(), u"1Cows2Zebus3Goats3/12");
  EXPECT_THAT(HeightsOfShapes(), testing::Pointwise(testing::FloatNear(0.1f), {498.f, 482.f, 466.f}));
  host->Click(0, {75, 487});
  host->Press(pdf::key::kEnd);
  host->Type(u"\n\nIbex");
  EXPECT_EQ(text_of_page(), u"1Cows2ZebusIbex3Goats3/12");
  EXPECT_EQ(HeightsOfShapes().size(), 3u) << "no number, no bullet";
  const std::vector<ShownGlyph> shown = glyphs();
  const auto typed = std::ranges::find(shown, u'I', &ShownGlyph::letter);
  ASSERT_NE(typed, shown.end());
  EXPECT_NEAR(typed->size, 10, 0.1) << "not as small as a number";
  while (host->Undo()) continue;
  EXPECT_EQ(text_of_page(), u"1Cows2Goats3/12");
}

TEST_P(GrowingText, TurnsWithItsLinks) {
  Open("BT /F 12 Tf 150 400 Td (Over the Kilns) Tj ET", "/Annots[<</Subtype/Link/Rect[199.3 397 226 410]>>]");
  const auto link = [&] {
    return (**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(0)->GetRectFor("Rect");
  };
  host->Click(0, {150.5f, 403});
  host->Drag(0, {188, 428}, {120, 404});  // the grip above its middle
  host->Press(pdf::key::kHome);
  host->Type(u"Up ");
  const CJXQ_PointF up = PlaceOf(u'U'), kilns = PlaceOf(u'K');
  EXPECT_NEAR(kilns.x, up.x, 2);
  EXPECT_GT(kilns.y, up.y + 60);
  EXPECT_NEAR(link().right, kilns.x + 3, 2);
  EXPECT_NEAR(link().bottom, kilns.y, 2);
  EXPECT_GT(link().Height(), link().Width());
  while (host->Undo()) continue;
  EXPECT_NEAR(link().bottom, 397, 0.01);
}

TEST_P(GrowingText, AMarkOverTwoTextsStaysWhole) {
  Open(
      "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze.) Tj ET "
      "BT /F 10 Tf 50 440 Td (They sleep) Tj ET",
      "/Annots[<</Subtype/Highlight/Rect[50 437 172 509]/QuadPoints[50 509 172 509 50 497 172 497 "
      "50 495 118 495 50 483 118 483 50 449 95 449 50 437 95 437]>>]");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  EXPECT_EQ((**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(0)->GetArrayFor("QuadPoints")->size(),
            24u);
}

TEST_P(GrowingText, DeleteBehindATextOfARowLeavesTheNextOneInPlace) {
  Open("BT /F 10 Tf 50 500 Td [(Single) -6000 (Head)] TJ ET");
  const float place = PlaceOf(u'H').x;
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kDelete);
  host->Type(u"Z");
  EXPECT_NEAR(PlaceOf(u'H').x, place, 0.1);
}

// In narrow columns, a justified line may have a single blank.
TEST_P(GrowingText, TheEndKeyPassesBlanksThatFillTheLine) {
  Open("BT /F 10 Tf 50 500 Td [(Knows) -2000 (about)] TJ 0 -12 Td (electrical tools) Tj ET");
  host->Click(0, {52, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"Z");
  EXPECT_GT(PlaceOf(u'Z').x, PlaceOf(u'b').x);
}

TEST_P(GrowingText, LeadersGetShorterBeforeTheirLineWraps) {
  Open(
      "BT /F 12 Tf 50 500 Td (Kids . . . . . . . . . . . .) Tj 0 -14 Td (Lambs . . . . . . . . . . .) Tj ET");
  host->Click(0, {50.5f, 503});
  host->Type(u"Old ");
  EXPECT_NEAR(HeightOf(u'L'), 486, 0.1);
  EXPECT_NEAR(HeightOf(u'.'), 500, 0.1);
}

TEST_P(GrowingText, NumbersBehindLeadersStayInTheirColumn) {
  Open("BT /F 12 Tf 50 500 Td (Kids.....................7) Tj ET");
  const float column = PlaceOf(u'7').x;
  host->Click(0, {50.5f, 503});
  host->Type(u"Old ");
  EXPECT_NEAR(HeightOf(u'K'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'7'), 500, 0.1);
  EXPECT_NEAR(PlaceOf(u'7').x, column, 3.4) << "less than a dot";
}

// All lines of the contents end at one place, and few begin where the next one does.
TEST_P(GrowingText, EntriesOfContentsBeginWhereTheyDid) {
  Open(
      "BT /F 12 Tf 50 500 Td (Cows) Tj 90 0 Td (. . . . . . . . . . . . 1) Tj -75 -14 Td (Kids) Tj 75 0 Td "
      "(. . . . . . . . . . . . 2) Tj -60 -14 Td (Lambs) Tj 60 0 Td (. . . . . . . . . . . . 3) Tj ET");
  const float column = PlaceOf(u'2').x;
  host->Click(0, {65.5f, 489});
  host->Type(u"Zebus and other ");
  EXPECT_NEAR(PlaceOf(u'Z').x, 65, 0.1);
  EXPECT_NEAR(HeightOf(u'K'), 486, 0.1);
  EXPECT_NEAR(PlaceOf(u'2').x, column, 6.7) << "less than a dot and its blank";
}

TEST_P(GrowingText, EntriesWithoutLeadersBeginWhereTheyDidWhenTheyWrap) {
  Open(
      "BT /F 12 Tf 50 500 Td (Cows) Tj 200 0 Td (1) Tj -185 -14 Td (Kids) Tj 185 0 Td (2) Tj -170 -14 Td "
      "(Lambs) Tj 170 0 Td (3) Tj ET");
  host->Click(0, {65.5f, 489});
  host->Type(u"Zebus and other animals of the old farm ");
  EXPECT_NEAR(PlaceOf(u'Z').x, 65, 0.1);
}

TEST_P(GrowingText, TextBehindAWideGapWrapsInItsColumn) {
  Open("BT /F 12 Tf 50 500 Td [(Kind) -6000 (Old)] TJ 0 -80 Td [(Size) -6000 (12)] TJ ET");
  const float column = PlaceOf(u'O').x;
  host->Click(0, {PlaceOf(u'O').x + 10, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" hills where the cows graze with the Zebus");
  EXPECT_NEAR(PlaceOf(u'O').x, column, 0.1);
  EXPECT_GE(PlaceOf(u'Z').x, column - 0.1f);
  EXPECT_LT(HeightOf(u'Z'), 490);
}

// Forms print several choices in a line.
TEST_P(GrowingText, TheEndKeyGoesFromTextToTextInARow) {
  Open("BT /F 10 Tf 50 500 Td [(Single) -6000 (Head of house) -6000 (Other)] TJ ET");
  host->Click(0, {60, 503});
  for (const char16_t* const typed : {u"1", u"2", u"3"}) {
    host->Press(pdf::key::kEnd);
    host->Type(typed);
  }
  ASSERT_TRUE(host->Save(file));
  EXPECT_EQ(ReopenedPage(*test::TestDocument(test::ReadFile(file))).Text(), u"Single1Headofhouse2Other3");
}

// The sign of a formula may be a text or drawing of its own.
TEST_P(GrowingText, TheEndKeyPassesGapsInWhichSomethingStands) {
  const std::string line = "BT /F 10 Tf 50 500 Td [(Cows) -3000 (Kids)] TJ ET ";
  const struct {
    std::string in_gap;
    bool passes;
  } cases[] = {
      {"BT /F 24 Tf 82 496 Td (S) Tj ET", true},
      {"82 500 m 86 512 90 512 94 500 c 90 504 86 504 82 500 c f", true},
      {"80 498 m 100 498 l S", false},
      {"88 490 m 88 515 l S", false},
      {"40 500 m 70 530 100 530 140 500 c S", false},
      {"BT /F 10 Tf 82 480 Td (S) Tj ET", false},
  };
  for (const auto& [in_gap, passes] : cases) {
    SCOPED_TRACE(in_gap);
    host.reset();
    Open(line + in_gap);
    host->Click(0, {52, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"Z");
    EXPECT_EQ(PlaceOf(u'Z').x > PlaceOf(u'K').x, passes);
  }
}

TEST_P(GrowingText, ANewLineBehindGoodsLeavesTheirPriceInPlace) {
  Open("BT /F 10 Tf 50 500 Td [(Vanilla Cake) -9000 ($65)] TJ ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nQ");
  EXPECT_NEAR(HeightOf(u'$'), 500, 0.1);
  EXPECT_LT(HeightOf(u'Q'), 490);
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
}

TEST_P(GrowingText, APriceWithoutRoomBehindItComesCloserToItsGoods) {
  Open("250 400 m 250 560 l S BT /F 10 Tf 50 500 Td (Vanilla Cake" + std::string(41, ' ') + "65) Tj ET");
  host->Click(0, {230.5f, 503});
  host->Type(u"432.10");
  EXPECT_NEAR(HeightOf(u'C'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), 500, 0.1);
  EXPECT_NEAR(PlaceOf(u'0').x, 241.5, 0.5);
}

// On a scale, single numbers stand far apart.
TEST_P(GrowingText, ANumberOnAScaleIsAWordOfItsOwn) {
  Open("BT /F 10 Tf 50 500 Td [(0) -2200 (1) -2200 (2) -2200 (3)] TJ ET");
  const float next = PlaceOf(u'1').x;
  host->Click(0, {52, 503}, 0, 2);
  host->Type(u"4");
  EXPECT_NEAR(PlaceOf(u'4').x, 50, 0.1);
  EXPECT_NEAR(PlaceOf(u'1').x, next, 0.1);
}

TEST_P(GrowingText, RowsGoOnBelowTheirText) {
  for (const bool joins_rows : {false, true}) {
    SCOPED_TRACE(joins_rows ? "with the next row" : "with a new word");
    host.reset();
    Open(
        "118 400 m 118 520 l S BT /F 10 Tf 50 500 Td [(2 ) -200 ( ! 1 Hay is)] TJ 0 -13 Td [(3 ) -200 ( ! 7 "
        "Oats)] TJ 0 -13 Td [(4 ) -200 ( ! Zebu)] TJ 0 -13 Td [(5 ) -200 ( ! Barley)] TJ ET");
    const float column = PlaceOf(u'7').x;
    host->Click(0, {joins_rows ? 51.0f : 97.0f, joins_rows ? 477.0f : 490.0f});
    host->Press(joins_rows ? pdf::key::kHome : pdf::key::kEnd);
    joins_rows ? host->Press(pdf::key::kBackSpace) : host->Type(u" Quay");
    const CJXQ_PointF moved = PlaceOf(joins_rows ? u'Z' : u'Q');
    EXPECT_LT(moved.y, 480);
    EXPECT_NEAR(moved.x, column, 0.1);
  }
}

TEST_P(GrowingText, APriceInSmallLettersComesCloserToItsGoods) {
  Open("155 400 m 155 560 l S BT /F 20 Tf 50 500 Td (Cakes) Tj /F 10 Tf 90 0 Td (65) Tj ET");
  host->Click(0, {145.5f, 503});
  host->Type(u"432.1");
  EXPECT_NEAR(HeightOf(u'C'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), 500, 0.1);
}

TEST_P(GrowingText, AWideGapGoesWithTheLineThatIsBrokenBeforeIt) {
  Open("BT /F 12 Tf 50 500 Td [(Kind of) -6000 (Old)] TJ 0 -80 Td [(Size) -6000 (12)] TJ ET");
  host->Click(0, {PlaceOf(u'o').x + 0.5f, 503});
  host->Press(pdf::key::kEnter);
  EXPECT_LT(HeightOf(u'o'), 490);
  EXPECT_NEAR(PlaceOf(u'o').x, 50, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), HeightOf(u'o'), 0.1);
}

TEST_P(GrowingText, SingleLinesEndBeforeTheirNeighbours) {
  const std::string cases[] = {
      "BT /F 12 Tf 50 500 Td (Name) Tj ET 150 480 2 40 re f BT /F 12 Tf 50 300 Td (12) Tj ET",
      // A full page, whose frame is no table that would have to grow.
      ".5 .5 399 599 re S 30 0 340 14 re f BT /F 12 Tf 50 500 Td (Name) Tj ET 150 480 2 40 re f 50 24 90 466 "
      "re f"};
  for (const std::string& content : cases) {
    SCOPED_TRACE(content);
    host.reset();
    Open(content);
    host->Click(0, {80, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu");
    EXPECT_NEAR(HeightOf(u'N'), 500, 0.1);
    EXPECT_NEAR(PlaceOf(u'Z').x, 50, 0.1);
    EXPECT_NEAR(HeightOf(u'Z'), 485.6, 1);
  }
}

// Spreadsheets colour each cell by itself, also those that the text of another one covers.
TEST_P(GrowingText, RunsOnOverTheGroundsOfEmptyCells) {
  Open(
      ".9 g 50 490 30 20 re f 80 490 30 20 re f 110 490 30 20 re f 140 490 30 20 re f 0 g BT /F 12 Tf 52 496 "
      "Td "
      "(Long name) Tj ET");
  host->Click(0, {70, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u" of Xylo");
  EXPECT_NEAR(PlaceOf(u'X').x, 128.7, 0.5);
  EXPECT_NEAR(HeightOf(u'X'), 496, 0.1);
}

// A ground that fades is drawn as strips; they are no rules.
TEST_P(GrowingText, TitlesRunOnOverTheStripsOfTheirGround) {
  std::string strips = ".9 g ";
  for (int x = 50; x < 250; x += 2) strips += std::to_string(x) + " 490 2 20 re f ";
  Open(strips + "0 g BT /F 12 Tf 52 496 Td (Long name) Tj ET");
  host->Click(0, {70, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u" of Xylo");
  EXPECT_NEAR(HeightOf(u'X'), 496, 0.1);
}

// The longer text leaves two points on each side.
TEST_P(GrowingText, ATitleBetweenTwoRulesComesCloserToThem) {
  Open("50 500 m 172.3 500 l S 227.7 500 m 350 500 l S BT /F 12 Tf 180.99 496 Td (Page 3) Tj ET");
  host->Click(0, {195, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u"12");
  EXPECT_NEAR(HeightOf(u'1'), 496, 0.1);
  EXPECT_NEAR(HeightOf(u'2'), 496, 0.1);
}

// Some producers set the blanks of a line as texts of their own.
// It happens to end where a text far above does.
TEST_P(GrowingText, ACaptionStaysClearOfTheParagraphAroundIt) {
  Open(
      "BT /F 10 Tf 200 560 Td (A day in the green hills) Tj ET "
      "BT /F 10 Tf 50 400 Td (The oldest farm of the valley lies) Tj 0 -12 Td (high above the lake, and to) "
      "Tj "
      "0 -12 Td (this day the zebus graze there) Tj 0 -12 Td (without any fence.) Tj 0 -12 Td "
      "(In the summer people come from all over the country to see them.) Tj ET "
      "BT /F 8 Tf 231.35 394 Td (A zebu with her calf) Tj ET");
  host->Click(0, {231.8f, 397});
  host->Type(u"Quite a proud ");
  EXPECT_NEAR(PlaceOf(u'Q').x, 231.35, 0.5);
}

TEST_P(GrowingText, SingleLinesRunOnOverBlanks) {
  for (const std::string blanks : {"  ", "\\001"}) {  // which is a no-break space
    SCOPED_TRACE(blanks);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td (Name) Tj ET BT /F 12 Tf 150 500 Td (" + blanks + ") Tj 0 -99 Td (12) Tj ET");
    host->Click(0, {80, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu");
    EXPECT_NEAR(HeightOf(u'Z'), 500, 0.1);
  }
}

TEST_P(GrowingText, StaysOnThePage) {
  Open(
      "BT /F 10 Tf 12 TL 50 46 Td (Over the hills and far away from here where) Tj T* "
      "(the cows graze all day long in the grass, as) Tj T* (they always did when we were kids) Tj ET");
  host->Click(0, {50.5f, 49});
  host->Type(u"On and on and up and up and down again we go, and round and round the Zebus, and ");
  EXPECT_GT(HeightOf(u'k'), 4) << "lines draw closer";
  while (host->Undo()) continue;
  EXPECT_NEAR(HeightOf(u'k'), 22, 0.01);
}

TEST_P(GrowingText, LinesFarApartStandForThemselves) {
  Open("BT /F 10 Tf 50 500 Td (Report) Tj 0 -60 Td (Members) Tj 0 -60 Td (Business) Tj ET");
  host->Click(0, {70, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" on the hills and on the cows that graze there all day long as well as the Zebus");
  EXPECT_NEAR(HeightOf(u'Z'), 489, 2);
  EXPECT_NEAR(HeightOf(u'M'), 440, 0.1);
}

class GrowingLine : public GrowingText {};
INSTANTIATE_TEST_SUITE_P(TextTool, GrowingLine, testing::Values(false));

TEST_P(GrowingLine, TellsThatItRunsOverItsNeighbour) {
  Open("BT /F 12 Tf 50 20 Td (Name) Tj ET 150 5 2 40 re f BT /F 7 Tf 50 9 Td (Foot of the page) Tj ET");
  host->Click(0, {80, 23});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old ");
  EXPECT_EQ(times_without_room, 0);
  host->Type(u"Zebu");
  EXPECT_NEAR(HeightOf(u'Z'), 20, 0.1) << "there is no room for a second line";
  EXPECT_EQ(times_without_room, 1);
}

TEST_P(GrowingLine, BulletsBelongToTheTextBehindThem) {
  Open("BT /F 10 Tf 50 500 Td (\\225) Tj 20 0 Td (Hills) Tj -20 -14 Td (\\225) Tj 20 0 Td (Cows) Tj ET");
  host->Click(0, {80, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebus");
  EXPECT_NEAR(PlaceOf(u'Z').x, 70, 0.1);
}

TEST_P(GrowingLine, LongWordsEndBeforeTheNextText) {
  Open("BT /F 10 Tf 50 500 Td (Hay) Tj 60 0 Td (12) Tj ET 100 480 1 40 re f");
  host->Click(0, {60, 503}, 0, 2);
  host->Type(u"ZebusAndOtherCattle");
  EXPECT_LT(HeightOf(u'C'), 495);
}

TEST_P(GrowingLine, LeavesAmountsInTheirColumn) {
  Open(
      "BT /F 10 Tf 50 500 Td (Rent of rooms) Tj 200 0 Td (1,734.50) Tj -200 -12 Td (Heating) Tj 208.34 0 Td "
      "(624.50) Tj ET");
  const CJXQ_PointF first = PlaceOf(u'7'), second = PlaceOf(u'6');
  host->Click(0, {50.5f, 503});
  host->Type(u"Old and new ");
  EXPECT_NEAR(PlaceOf(u'7').x, first.x, 0.1);
  EXPECT_NEAR(HeightOf(u'7'), first.y, 0.1);
  EXPECT_NEAR(PlaceOf(u'6').x, second.x, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), second.y, 0.1);
}

TEST_P(GrowingText, LinesEndAsFarFromTheEdgeAsTheyBegin) {
  Open("BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj ET");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" from here where the zebus graze Quietly");
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), 500, 0.1);
}

TEST_P(GrowingText, LinesEndWithTheParagraphsAround) {
  const auto paragraph = [](int y) {
    return "BT /F 10 Tf 50 " + std::to_string(y) +
           " Td (Zebus graze on all the hills around us and) Tj 0 -12 Td (nobody knows where) Tj ET ";
  };
  Open(paragraph(550) + "BT /F 10 Tf 50 520 Td (Over the hills and far) Tj ET " + paragraph(500));
  host->Click(0, {100, 523});
  host->Press(pdf::key::kEnd);
  host->Type(u" away from here Quietly");
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
}

TEST_P(GrowingText, SingleLinesGrowToWhereThereIsRoom) {
  const std::string letter =
      " BT /F 10 Tf 50 500 Td (The zebus graze on the hills all day, and nobody) Tj 0 -12 Td (knows) Tj ET";
  const struct {
    const char* what;
    std::string line;
    CJXQ_PointF click;
    float first, last;  // where the text begins and ends
    float middle = 200;
  } cases[] = {
      {"a date at the right margin",
       "BT /F 10 Tf 297.75 540 Td (6 May 2031) Tj ET" + letter,
       {320, 543},
       0,
       350},
      {"one above a line that ends with blanks",
       "BT /F 10 Tf 217.75 540 Td (6 May 2031) Tj ET BT /F 10 Tf 50 480 Td (The zebus graze on the hills all "
       "day, and nobody       ) Tj ET BT /F 12 Tf 50 510 Td (Head of it) Tj ET",
       {240, 543},
       0,
       270},
      {"a label on a ground that nobody sees",
       "1 g 45 530 81 20 re f 45 505 40 25 re f 0 g BT /F 10 Tf 50 540 Td (Agree to all of it) Tj 0 -28 Td "
       "(Other) Tj ET",
       {60, 543},
       50,
       0},
      {"a title that is the widest line",
       "BT /F 10 Tf 160.82 500 Td (Zebus on the hills) Tj 20.84 -40 Td (by Anna) Tj ET",
       {200, 503},
       0,
       0},
      {"a title of two lines",
       "BT /F 10 Tf 138.87 500 Td (What we have learned from) Tj 19.72 -14 Td (ten years of rowing) Tj ET",
       {200, 503},
       0,
       0},
      {"a title over a column",
       "BT /F 10 Tf 100 500 Td (Zebus on the hills) Tj 20.84 -40 Td (by Anna) Tj ET",
       {140, 503},
       0,
       0,
       139.2f},
      {"a date at a wider right margin",
       "BT /F 10 Tf 217.75 540 Td (6 May 2031) Tj ET" + letter,
       {240, 543},
       0,
       270},
      {"a label that ends where the one below does",
       "BT /F 10 Tf 213.31 540 Td (Subtotal) Tj -53.91 -14 Td (To be paid by 4 May) Tj "
       "28.91 -14 Td (Tax and more) Tj 106.11 0 Td (154.76) Tj 0 14 Td (392.22) Tj 0 14 Td (525.58) Tj ET",
       {235, 543},
       0,
       250},
      {"one in a column at the right margin",
       "BT /F 10 Tf 280 540 Td (Hill and Meadow) Tj 0 -14 Td (Kiel) Tj ET" + letter,
       {300, 543},
       280,
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.line);
    host->Click(0, c.click);
    host->Press(pdf::key::kHome);
    host->Type(u"Q ");
    host->Press(pdf::key::kEnd);
    host->Type(u" X");
    const CJXQ_PointF begin = PlaceOf(u'Q'), end = PlaceOf(u'X');
    EXPECT_NEAR(begin.y, c.click.y - 3, 0.1);
    EXPECT_NEAR(end.y, c.click.y - 3, 0.1);
    const float last = end.x + 6.67f;
    if (c.first > 0) {
      EXPECT_NEAR(begin.x, c.first, 0.5);
    } else if (c.last > 0) {
      EXPECT_NEAR(last, c.last, 0.5);
    } else {
      EXPECT_NEAR(begin.x + last, 2 * c.middle, 1) << "centred";
    }
  }
}

TEST_P(GrowingText, AnIndentedParagraphOfTwoFullLinesFlowsOnAtTheLeft) {
  Open(
      "BT /F 10 Tf -0.096 Tw 65 500 Td (Once upon a time there was a king who had a very large Kitchen) Tj "
      "1.013 Tw -15 -12 Td (garden, and in it stood an apple tree that bore golden fruit in May) Tj ET");
  host->Click(0, {65.5f, 503});
  host->Type(u"Quite ");
  EXPECT_NEAR(PlaceOf(u'Q').x, 65, 0.1);
  EXPECT_NEAR(PlaceOf(u'K').x, 50, 0.1);
  EXPECT_NEAR(PlaceOf(u'M').y, 476, 0.1);
  EXPECT_LT(PlaceOf(u'M').x, 120);
}

TEST_P(GrowingText, LinesThatStandForThemselvesStayApart) {
  const struct {
    const char* what;
    std::string page;
    CJXQ_PointF click;  // on the longest line
    float next;         // the height of the next one, which begins with a Z
  } cases[] = {
      {"things to do",
       "BT /F 10 Tf 50 500 Td (Call the plumber about the kitchen tap) Tj 0 -14 Td (Zip up the tent) Tj 0 "
       "-14 "
       "Td (Return the library books) Tj ET",
       {100, 503},
       486},
      {"opening hours in a cell",
       "30 420 340 100 re S 30 460 m 370 460 l S 300 420 m 300 520 l S BT /F 10 Tf 36 504 Td "
       "(Saturday 9 am to 11 pm) Tj 0 -14 Td (Z-day 9 am to 5 pm) Tj 0 -14 Td (Monday 9 am to 5 pm) Tj 0 -40 "
       "Td (Total) Tj 270 0 Td (12) Tj 0 68 Td (Next) Tj ET",
       {60, 507},
       490},
      {"an invitation",
       "BT /F 10 Tf 143.31 500 Td (Wednesday, 4 May, 7 pm) Tj 15.29 -14 Td (Zoo Hall, Mill Lane) Tj 18.62 "
       "-14 "
       "Td (Free entry) Tj ET",
       {200, 503},
       486},
      {"one whose lines are nearly as long",
       "BT /F 10 Tf 97.45 500 Td (Wednesday, 4 May, 7 pm, doors open at 6 pm) Tj -1.11 -14 Td "
       "(Zoo Hall, 5 Mill Lane, behind the next town hall) Tj ET",
       {200, 503},
       486},
      {"the sender of a letter",
       "BT /F 10 Tf 288.87 500 Td (1234 Norwich) Tj 20 -14 Td (Zoe Berg) Tj -11.12 -14 Td (5 May 2031) Tj ET",
       {320, 503},
       486},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.page);
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u" or later, Quincy");
    EXPECT_NEAR(HeightOf(u'Q'), c.click.y - 3, 0.1);
    EXPECT_NEAR(HeightOf(u'Z'), c.next, 0.1);
  }
}

// Some rows have a ground, and no rules join them to the others.
TEST_P(GrowingLine, HasTheMarginsOfItsColumnInAStripedTable) {
  Open(
      ".9 g 50 490 58 24 re f 108 490 150 24 re f 50 442 58 24 re f 108 442 150 24 re f 0 g "
      "BT /F 10 Tf 54 498 Td (Wed to Sun) Tj 70 0 Td (Hay) Tj -70 -24 Td (Sat) Tj 70 0 Td (Oats) Tj "
      "-70 -24 Td (Mon to Fri) Tj 70 0 Td (Corn) Tj ET");
  host->Click(0, {60, 453}, 0, 2);
  host->Type(u"Week");
  EXPECT_NEAR(HeightOf(u'F'), 450, 0.1);
}

TEST_P(GrowingText, RunsToTheLeftAndStaysInTheMiddle) {
  test::PdfBuilder pdf;
  const std::string letters = pdf.AddStream(
      "", "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange");
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + letters + ">>");
  pdf.AddPage(
      "BT /F 10 Tf 80 500 Td (abcd efgh ijkl mnop abcd efgh ijkl mnop) Tj 3 -14 Td (efgh ijkl mnop abcd efgh "
      "ijkl mnop abc) Tj 3 -14 Td (ijkl mnop abcd efgh ijkl mnop abcd ef) Tj 102 -14 Td (mno) Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  document.emplace(pdf.Build());
  host.emplace(**document);
  GetParam() ? host::SetContentEditing(*host, true) : host->ChooseTextTool();
  host->Click(0, {150, 503}, 0, 2);
  host->Type(u"\u05D0\u05D1");
  ASSERT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  std::map<int, std::pair<float, float>> lines;  // by their heights: where they begin and end
  for (const ShownGlyph& glyph : ReopenedPage(*saved).Glyphs()) {
    if (glyph.letter == u' ') continue;
    const auto line =
        lines.try_emplace(static_cast<int>(std::lround(glyph.at.y)), glyph.at.x, glyph.at.x).first;
    line->second.first = std::min(line->second.first, glyph.at.x);
    line->second.second = std::max(line->second.second, glyph.at.x);
  }
  EXPECT_GE(lines.size(), 4u);
  for (const auto& [height, line] : lines) EXPECT_NEAR(line.first + line.second + 6, 394, 3) << height;
}

// The editor sets names in Latin letters and their quotation marks in another order than this page.
TEST_P(GrowingText, TypedHebrewLettersStandBesideTheOthers) {
  test::PdfBuilder pdf;
  const std::string letters = pdf.AddStream(
      "", "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange");
  const std::string latin = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding";
  const std::string latin_font = pdf.Add(latin + ">>"),
                    hebrew_font = pdf.Add(latin + "/ToUnicode " + letters + ">>");
  pdf.AddPage(
      "BT /F 10 Tf 100 500 Td (  \") Tj /G 10 Tf (despite.txt\") Tj /F 10 Tf (,\" ) Tj /G 10 Tf "
      "(scan.txt\") Tj /F 10 Tf ( snq gbt scnulr edkk) Tj ET BT 100 486 Td (   : ok ha eqh gs) Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + hebrew_font + "/G " + latin_font + ">>>>");
  document.emplace(pdf.Build());
  host.emplace(**document);
  GetParam() ? host::SetContentEditing(*host, true) : host->ChooseTextTool();
  host->Click(0, {281.3f, 503});
  host->Type(u"\u05E9");
  ASSERT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
  const auto typed = std::ranges::find(glyphs, u'\u05E9', &ShownGlyph::letter);
  ASSERT_TRUE(typed != glyphs.begin() && typed != glyphs.end());
  EXPECT_NEAR(typed->at.x - typed[-1].at.x, 5.56, 0.1);
  EXPECT_NEAR(typed[1].at.x - typed->at.x, 5, 0.1);
}

// Some producers print the last colon over its blank, and some fonts call their blank a vowel mark.
TEST_P(GrowingText, HebrewWordsAreKnownByTheirBlanks) {
  const struct {
    const char* what;
    CJXQ_PointF click;
    int clicks;
    std::u16string text;  // then, from left to right
  } cases[] = {{"between two letters",
                {153, 503},
                1,
                u":\u05D1\u05D0\u05D3\u05D2\u05D5\u05D4\u05D8\u05D7\u05D6\u05E9\u05D1\u05D0"},
               {"on a word", {138.5f, 503}, 2, u":\u05D1\u05D0\u05D3\u05D2\u05E9\u05D6\u05D1\u05D0"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    test::PdfBuilder pdf;
    const std::string letters =
        pdf.AddStream("",
                      "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar "
                      "<20> <064B> endbfchar 1 beginbfrange <61> <7A> <05D0> endbfrange");
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode " + letters + ">>");
    pdf.AddPage("BT /F 10 Tf 100 500 Td [( )278(:)] TJ (badc feih gba) Tj ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    document.emplace(pdf.Build());
    host.emplace(**document);
    GetParam() ? host::SetContentEditing(*host, true) : host->ChooseTextTool();
    host->Click(0, c.click, 0, c.clicks);
    host->Type(u"\u05E9");
    ASSERT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
    std::ranges::sort(glyphs, {}, [](const ShownGlyph& glyph) { return glyph.at.x; });
    std::u16string text;
    for (const ShownGlyph& glyph : glyphs)
      if (glyph.letter != u' ' && glyph.letter != u'\u064B') text += glyph.letter;
    EXPECT_EQ(text, c.text);
  }
}

TEST_P(GrowingText, TheOnlyValueBehindALabelIsPlacedByTheLinesAroundIt) {
  const struct {
    const char* what;
    std::string lines;
    bool keeps_beginning;
  } cases[] = {
      {"values",
       "50 500 Td (Date:) Tj 100 0 Td (Q 13, 2031 at noon) Tj -100 -30 Td (Place:) Tj 100 0 Td (Hall) Tj",
       true},
      {"amounts", "50 500 Td (Rent) Tj 194.44 0 Td (Q 13) Tj -194.44 -30 Td (Light) Tj 197.78 0 Td (204) Tj",
       false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf " + c.lines + " ET");
    const CJXQ_PointF before = PlaceOf(u'Q');
    host->Click(0, {before.x + 9, before.y + 3});
    host->Type(u"55");
    const float moved = PlaceOf(u'Q').x - before.x;
    EXPECT_NEAR(moved, c.keeps_beginning ? 0 : -11.12f, 0.5);
  }
}

TEST_P(GrowingLine, LeavesWhatStandsFarBehindItWhereItWas) {
  const struct {
    const char* what;
    std::string lines;
  } cases[] = {
      {"an amount with its currency",
       "[(Rent of rooms) -9000 (8 EUR)] TJ 0 -12 Td [(Heating) -11886 (9 EUR)] TJ"},
      {"a column of words", "[(Rent of rooms) -9000 (8 each)] TJ 0 -12 Td [(Heating) -11886 (9 for all)] TJ"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.lines + " ET");
    const CJXQ_PointF first = PlaceOf(u'8'), second = PlaceOf(u'9');
    host->Click(0, {50.5f, 503});
    host->Type(u"Old and new ");
    EXPECT_NEAR(PlaceOf(u'8').x, first.x, 0.1);
    EXPECT_NEAR(HeightOf(u'8'), first.y, 0.1);
    EXPECT_NEAR(PlaceOf(u'9').x, second.x, 0.1);
    EXPECT_NEAR(HeightOf(u'9'), second.y, 0.1);
  }
}

TEST_P(GrowingText, TheOthersOfItsRowStayInTheirColumns) {
  const struct {
    const char* what;
    std::string line;
    char16_t changed;
    std::u16string typed, stay;
    float moves = 0;  // the changed text
  } cases[] = {
      {"numbers", "[(Hay) -4000 (12) -2000 (3Q4) -2000 (56) -2000 (78)] TJ", u'Q', u"9", u"H15678", -5.56f},
      {"with a label that grows", "[(Hay) -4000 (12) -2000 (34) -2000 (56)] TJ", u'y', u" bales", u"H123456"},
      {"parted by blanks", "(Name                    Date              9 Quarters) Tj", u'm', u"mmm",
       u"ND9Q"},
      {"parted by blanks that are named tabs", "[(Hay\\002 ) -9000 (\\002\\002\\002$5)] TJ", u'y', u"mmm",
       u"H$5"},
      {"with a price close behind", "[(Hay) -2000 ($5)] TJ", u'y', u"m", u"H$5"},
      {"below each other, where something else ends with one",
       "0 12 Td [(Calves) -944 (Cows and cubs) -1164 (Kid)] TJ 0 -12 Td [(Hay) -2222 (Wheat) -5110 (Oats)] "
       "TJ "
       "0 -12 Td (Zebus graze behind the old house all day long) Tj 28.33 -60 Td (All zebus) Tj",
       u't', u"s", u"HWO"},
      {"where room is missing, the text before moves back", "[(Hay) -4000 (12) -2000 (3Q4) -2000 (56)] TJ",
       u'Q', u"999999999", u"H56", -35},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.line + " ET");
    std::vector<CJXQ_PointF> before;
    for (const char16_t letter : c.stay) before.push_back(PlaceOf(letter));
    const CJXQ_PointF changed = PlaceOf(c.changed);
    host->Click(0, {changed.x + 7.5f, 503});
    host->Type(c.typed);
    for (size_t i = 0; i < c.stay.size(); ++i) {
      EXPECT_NEAR(PlaceOf(c.stay[i]).x, before[i].x, 0.1) << i;
      EXPECT_NEAR(HeightOf(c.stay[i]), 500, 0.1) << i;
    }
    EXPECT_NEAR(PlaceOf(c.changed).x - changed.x, c.moves, 0.5);
  }
}

// The box of a slanted text on its page reaches over the lines above and below.
TEST_P(GrowingText, SlantedLinesRunOnBelowOthers) {
  Open(
      "BT /F 12 Tf .94 .342 -.342 .94 100 300 Tm (Mole) Tj "
      ".94 .342 -.342 .94 149.6 339.3 Tm (Newts and frogs) Tj ET");
  host->Click(0, {112, 308});
  host->Press(pdf::key::kEnd);
  host->Type(u" digs a long burrow");
  const CJXQ_PointF last = PlaceOf(u'b');
  EXPECT_GT(last.x, 180);
  EXPECT_NEAR((last.y - 300) * .94 - (last.x - 100) * .342, 0, 0.2);
}

TEST_P(GrowingText, AnAmountWithoutRoomTakesAWordAlong) {
  const struct {
    std::string line;
    std::u16string typed;
    char16_t last;
  } cases[] = {{"[(Rent of Zoo) -9000 (8 EUR)] TJ", u"Old and new and very old ", u'U'},
               {"(Rent of Zoo" + std::string(33, ' ') + "$85.00) Tj",
                u"Old and new and very old, even very very very old ", u'5'}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.line + " ET");
    const float column = PlaceOf(u'8').x;
    host->Click(0, {50.5f, 503});
    host->Type(c.typed);
    EXPECT_NEAR(HeightOf(u'R'), 500, 0.1);
    EXPECT_LT(HeightOf(u'Z'), 490);
    EXPECT_NEAR(HeightOf(u'8'), HeightOf(u'Z'), 0.1);
    EXPECT_NEAR(HeightOf(c.last), HeightOf(u'Z'), 0.1);
    EXPECT_NEAR(PlaceOf(u'8').x, column, 0.1);
  }
}

TEST_P(GrowingText, InTheFootOfAPageLeavesThePageNumber) {
  std::string lines;
  for (int y = 500; y > 300; y -= 12)
    lines += "50 " + std::to_string(y) +
             " Td (Over the hills and far away the cows graze in the grass) Tj -50 -" + std::to_string(y) +
             " Td ";
  for (const std::string rule : {"", "30 55 340 1 re f "}) {  // which may reach over the margins
    SCOPED_TRACE(rule);
    host.reset();
    Open(rule + "BT /F 10 Tf " + lines +
         "/F 8 Tf 50 40 Td (Zebus and other cattle, 2nd part) Tj 290 0 Td (7) Tj ET");
    const CJXQ_PointF number = PlaceOf(u'7');
    host->Click(0, {60, 43});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the report on all that grazes on hills and in grass where X lives");
    EXPECT_LT(HeightOf(u'X'), 35);
    EXPECT_NEAR(PlaceOf(u'7').x, number.x, 0.1);
    EXPECT_NEAR(HeightOf(u'7'), number.y, 0.1);
    host->Click(0, {number.x + 0.3f, number.y + 3});
    host->Type(u"Q");
    EXPECT_NEAR(PlaceOf(u'7').x, number.x, 0.1) << "which grows to the left";
  }
}

TEST_P(GrowingText, PointsStayAtTheMarginBehindANarrowGap) {
  Open(
      "BT /F 10 Tf 50 500 Td (Zebus graze on the hills. Answer in full.) Tj 0 -12 Td "
      "[(Then say why they graze on the hills.) -1800 ([8])] TJ ET");
  const CJXQ_PointF before = PlaceOf(u'8');
  host->Click(0, {55, 491}, 0, 2);
  host->Type(u"So");
  EXPECT_NEAR(PlaceOf(u'8').x, before.x, 0.1);
}

TEST_P(GrowingText, WideGapsBetweenSentencesPartNoColumns) {
  Open(
      "BT /F 10 Tf 50 500 Td [(Zebus graze on the old hills all day long.) -1800 (They)] TJ 0 -12 Td "
      "(like the grass and the herbs on these hills) Tj ET");
  host->Click(0, {55, 503}, 0, 2);
  host->Type(u"Zebus, a");
  EXPECT_NEAR(PlaceOf(u'T').x, 50, 0.1) << "on the next line";
}

TEST_P(GrowingLine, KeepsWordsWholeInTheHeadOfAColumn) {
  Open(
      "BT /F 10 Tf 50 500 Td (Region) Tj 94.44 6 Td (22) Tj 0 -12 Td (44) Tj 100 6 Td (78) Tj -194.44 -20 Td "
      "(North) Tj 91.66 0 Td (333) Tj 102.78 0 Td (1) Tj -194.44 -20 Td (South) Tj 97.22 0 Td (5) Tj ET");
  host->Click(0, {144.7f, 509});
  host->Type(u"QuiteX ");
  EXPECT_NEAR(HeightOf(u'X'), HeightOf(u'Q'), 0.1);
  EXPECT_NEAR(PlaceOf(u'Q').x + PlaceOf(u'X').x + 6.67 + 13.9, 300, 1) << "centred, with the number";
}

TEST_P(GrowingText, FlowsOnBesideADropCapAndBelowIt) {
  const struct {
    const char* what;
    std::string cap;
    int lines;
    float third_line;  // where it begins
  } cases[] = {{"with a quotation mark", "/F 27 Tf 50 488 Td (\\223O) Tj", 4, 50},
               {"with two lines beside it", "/F 27 Tf 59 488 Td (O) Tj", 2, 59},
               {"deeper than the text", "/F 61 Tf 34 464 Td (O) Tj", 2, 83}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    const char* const lines[] = {"83 500 Tm (nce upon a time there was a king who had)",
                                 "83 488 Tm (three daughters and a great wide garden)",
                                 "50 476 Tm (full of apple trees, and each of the apples in it)",
                                 "50 464 Tm (was counted every evening before the gate)"};
    std::string content = "BT " + c.cap + " /F 10 Tf";
    for (const char* const line : std::span(lines).first(c.lines))
      content += " 1 0 0 1 " + std::string(line) + " Tj";
    Open(content + " ET");
    host->Click(0, {95, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Far away in a place called Xylo, ");
    EXPECT_NEAR(PlaceOf(u'F').x, 83, 0.5);
    EXPECT_NEAR(HeightOf(u'X'), 500, 0.1);
    host->Click(0, {200, 491});
    host->Press(pdf::key::kHome);
    host->Type(u"Q");
    EXPECT_NEAR(PlaceOf(u'Q').x, 83, 0.5);
    EXPECT_NEAR(HeightOf(u'Q'), 488, 0.1);
    host->Click(0, {200, 479});
    host->Press(pdf::key::kHome);
    host->Type(u"Z");
    EXPECT_NEAR(PlaceOf(u'Z').x, c.third_line, 0.5);
    EXPECT_NEAR(HeightOf(u'Z'), 476, 0.1);
  }
}

TEST_P(GrowingText, FlowsOnBelowTheTextOfItsListItem) {
  const struct {
    std::string label;
    float room = 13;
  } cases[] = {{"1."}, {"\\225"}, {"b\\)"}, {"6.3.1", 35}};
  for (const auto& [label, room] : cases) {
    SCOPED_TRACE(label);
    host.reset();
    const std::string to_text = std::to_string(room) + " 0 Td ";
    Open("BT /F 10 Tf 50 500 Td (" + label + ") Tj " + to_text +
         "(Once upon a time there was a king who had Kids) Tj 2 -12 Td (and a great wide garden "
         "full of apple trees) Tj " +
         std::to_string(-room - 2) + " -12 Td (" + label + ") Tj " + to_text + "2 0 Td (Zebu) Tj ET");
    host->Click(0, {137 + room, 503});
    host->Type(u"Q ");
    EXPECT_NEAR(PlaceOf(u'K').x, 52 + room, 0.5);
    EXPECT_NEAR(HeightOf(u'K'), 488, 0.1);
    EXPECT_NEAR(PlaceOf(u'Z').x, 52 + room, 0.5);
    host->Click(0, {137 + room, 491});
    host->Press(pdf::key::kEnter);
    host->Type(u"X");
    EXPECT_NEAR(PlaceOf(u'X').x, 50 + room, 0.6) << "behind a label, as the text of the item above";
  }
}

TEST_P(GrowingText, WordsFromTheNextLineStandLevelWithItsText) {
  const struct {
    const char *what, *content;
  } cases[] = {
      {"behind a raised number",
       "3 Ts (1.) Tj 0 Ts 20 0 Td (Once upon a time there was a king) Tj 0 -12 Td (Kids ran about in "
       "his great garden) Tj"},
      {"behind a raised letter with its blank",
       "(Once upon a time there was a king) Tj 0 -12 Td (to) Tj 4 Ts (x ) Tj 0 Ts (Kids ran about in "
       "his great garden) Tj"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + std::string(c.content) + " ET");
    host->Click(0, {140, 503});
    host->Press(pdf::key::kEnd);
    for (int i = 0; i < 14; ++i) host->Press(pdf::key::kBackSpace);
    EXPECT_NEAR(HeightOf(u'K'), 500, 0.1);
  }
}

// "L" begins the lines below the new item.
TEST_P(GrowingText, GetsNewItemsLikeTheOthers) {
  const struct {
    const char *what, *content;
    CJXQ_PointF click;
    char16_t label;
    CJXQ_PointF place;
  } cases[] = {
      {"as far from the last one as others are",
       "(1.) Tj 20 0 Td (Figs and dates for the whole of) Tj 0 -14 Td (our party) Tj -20 -22 Td (2.) Tj 20 0 "
       "Td "
       "(Tea) Tj -20 -22 Td (4.) Tj 20 0 Td (Last of all)",
       {75, 467},
       u'3',
       {50, 442}},
      {"behind lines that stand for themselves",
       "(1.) Tj 20 0 Td (Figs) Tj -20 -19 Td (2.) Tj 20 0 Td (Tea In Bags) Tj 0 -14 Td (Sugar)",
       {75, 470},
       u'3',
       {50, 448}},
      {"behind a single one", "(6.) Tj 20 0 Td (Tea is served at nine)", {75, 503}, u'7', {50, 486}},
      {"whose label a tab has brought to its place",
       "-30 0 Td [( ) -2222 (6.)] TJ 50 0 Td (Tea is served at nine)",
       {75, 503},
       u'7',
       {50, 486}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td " + std::string(c.content) + " Tj ET");
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_NEAR(PlaceOf(c.label).x, c.place.x, 0.1);
    EXPECT_NEAR(PlaceOf(c.label).y, c.place.y, 3);
    EXPECT_NEAR(PlaceOf(u'Z').x, 70, 0.1);
  }
}

TEST_P(GrowingText, KeepsTheLetterSpacingThatIsWrittenAsKerning) {
  for (const float spacing : {0.06f, -0.04f}) {
    SCOPED_TRACE(spacing);
    host.reset();
    const std::string kerning = ")" + std::to_string(-1000 * spacing) + "(";
    std::string title = "T";
    for (const char letter : std::string_view("he wet journal")) title += kerning + letter;
    Open("BT /F 20 Tf 50 500 Td [(" + title + ")] TJ ET");
    host->Click(0, {100, 505});
    host->Press(pdf::key::kEnd);
    host->Type(u"ZX");
    EXPECT_NEAR(PlaceOf(u'X').x - PlaceOf(u'Z').x, 20 * (0.611f + spacing), 0.1);
  }
}

// A number that grows takes its room from the gap behind it, and may leave none.
TEST_P(GrowingText, CountsOnWideNumbersWithoutMovingTheText) {
  Open(
      "BT /F 12 Tf 50 500 Td (8.) Tj 20 0 Td (Tea) Tj -20 -14 Td (9.) Tj 20 0 Td (Figs) Tj -20 -14 Td "
      "(10.Kale) Tj 0 -14 Td (11.Rice) Tj ET");
  host->Click(0, {85, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebu");
  EXPECT_NEAR(PlaceOf(u'F').x, 70, 0.1);
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const std::u16string text = ReopenedPage(*saved).Text();
  for (const std::u16string item : {u"11.Kale", u"12.Rice"}) EXPECT_NE(text.find(item), text.npos);
}

TEST_P(GrowingText, CountsOnAllItemsBelowANewOne) {
  const struct {
    const char *what, *items;
    std::u16string last;
  } cases[] = {{"a bracket touches its number",
                "(8.) Tj 20 0 Td (Tea) Tj -20 -14 Td (9.) Tj 20 0 Td (Figs) Tj -20 -14 Td (10.\\(Kale\\)) Tj",
                u"11.(Kale)"},
               {"only some numbers end with a dot",
                "(8.1. Tea) Tj 0 -14 Td (8.2. Figs) Tj 0 -14 Td (8.3 Kale) Tj", u"8.4Kale"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td " + std::string(c.items) + " ET");
    host->Click(0, {75, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    EXPECT_NE(ReopenedPage(*saved).Text().find(c.last), std::u16string::npos);
  }
}

TEST_P(GrowingText, CountsOnNarrowLettersWithoutMovingTheText) {
  Open(
      "BT /F 12 Tf 50 500 Td (e.) Tj 20 0 Td (Tea) Tj -20 -14 Td (f.) Tj 20 0 Td (Figs) Tj -20 -14 Td "
      "(g.) Tj 20 0 Td (Kale) Tj ET");
  host->Click(0, {85, 489});
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  host->Press(pdf::key::kDelete);
  host->Press(pdf::key::kBackSpace);
  EXPECT_NEAR(PlaceOf(u'f').x, 50, 0.1);
  EXPECT_NEAR(PlaceOf(u'K').x, 70, 0.1);
}

TEST_P(GrowingText, GetsNoNewItemWhoseNumberAnotherColumnHas) {
  const struct {
    const char *what, *column;
    bool has_number;
  } cases[] = {
      {"the list goes on there", "(3. Ale) Tj 0 -14 Td (4. Rice) Tj", false},
      {"a list of its own", "(2. Ale) Tj 0 -14 Td (3. Rice) Tj", true},
      {"the list goes on below another", "(2. Ale) Tj 0 -14 Td (3. Rice) Tj 0 -40 Td (3. Oat) Tj", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td (1. Tea) Tj 0 -14 Td (2. Figs) Tj ET BT /F 12 Tf 250 300 Td " +
         std::string(c.column) + " ET");
    host->Click(0, {75, 489});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    const std::u16string text = ReopenedPage(*saved).Text();
    EXPECT_NE(text.find(u"Zebu"), text.npos);
    EXPECT_EQ(text.find(u"3.Zebu") != text.npos, c.has_number);
  }
}

TEST_P(GrowingText, ShortLinesAndLongWordsRunOnWhereThereIsRoom) {
  Open(
      "BT /F 12 Tf 50 500 Td (Name) Tj 0 -14 Td (Place) Tj 0 -14 Td (Country) Tj ET 200 460 2 60 re f "
      "BT /F 12 Tf 50 300 Td (over the) Tj 0 -14 Td (hills and) Tj 0 -14 Td (far away) Tj ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old Zebu and Kids");
  EXPECT_NEAR(HeightOf(u'Z'), 500, 0.1);
  EXPECT_NEAR(PlaceOf(u'K').x, 50, 0.1) << "before the rule";
  EXPECT_NEAR(HeightOf(u'P'), 472, 0.1);
  host->Click(0, {51, 303});
  host->Type(u"QuiteALongWordX ");
  EXPECT_NEAR(HeightOf(u'X'), HeightOf(u'Q'), 0.1);
  while (host->Undo()) continue;
  EXPECT_NEAR(HeightOf(u'P'), 486, 0.01);
}

// Titles in another font part the paragraphs of such a page.
TEST_P(GrowingText, NewLinesStandAsFarFromOthersAsAllDoAroundThem) {
  const struct {
    const char* what;
    float distance, last, new_distance;
  } cases[] = {{"evenly", 19, 19, 19}, {"double spaced", 25, 25, 25}, {"a list and its title", 19, 44, 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    const std::string next = " 0 " + std::to_string(-c.distance) + " Td ";
    Open("BT /F 10 Tf 50 " + std::to_string(500 + 2 * c.distance) + " Td (Farms) Tj /F 13 Tf" + next +
         "(Mills) Tj /F 10 Tf" + next + "(Houses) Tj /F 13 Tf" + next + "(Towns) Tj /F 10 Tf 0 " +
         std::to_string(-c.last) + " Td (Roads) Tj ET");
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_NEAR(HeightOf(u'Z'), 500 - c.new_distance, 1);
  }
}

TEST_P(GrowingText, WrapsAsFarApartAsTheLinesOfItsPage) {
  const std::string running_text =
      " BT /F 10 Tf 50 300 Td (There graze the zebus in the sun all day and some of them) Tj 15 TL T* "
      "(more at night as long as there is a moon above the hills) Tj T* (and then they sleep until the "
      "birds begin to sing again) Tj T* (and the sun comes up) Tj ET";
  const struct {
    const char *what, *text;
    std::string others;
    float distance;
  } cases[] = {
      {"as running text", "(Name of it) Tj", running_text, 15},
      {"as the rows of a table, which tell nothing", "(Name of it) Tj",
       " BT /F 10 Tf 50 300 Td 15 TL (Figs) Tj T* (Dates) Tj T* (Tea) Tj T* (Oil) Tj ET", 12},
      {"double spaced", "25 TL (Name of it) Tj T* (Other thing) Tj T* (Third of all) Tj T* (Last of them) Tj",
       "", 25},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + std::string(c.text) + " ET 200 450 2 90 re f" + c.others);
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu and Kids");
    EXPECT_NEAR(HeightOf(u'K'), 500 - c.distance, 0.6);
  }
}

TEST_P(GrowingText, NewLinesStandCloseToOneThatStandsFarBelowOthers) {
  Open(
      "BT /F 10 Tf 50 500 Td (Name of it) Tj 0 -60 Td (Other thing) Tj 0 -60 Td (Third of all) Tj ET "
      "200 300 2 250 re f");
  host->Click(0, {60, 443});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old Zebu and Kids");
  EXPECT_NEAR(HeightOf(u'Z'), 440, 0.1);
  EXPECT_NEAR(HeightOf(u'K'), 428, 3);
  host->Click(0, {60, 443});
  host->Press(pdf::key::kHome);
  host->Type(u"Quite\n");
  EXPECT_NEAR(HeightOf(u'Q'), 440, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), 428, 3);
}

std::string FontWithLetters(const std::string& descriptor) {
  std::string widths;
  for (int code = 32; code < 127; ++code) widths += "500 ";
  return "/FirstChar 32/LastChar 126/Widths[" + widths +
         "]/FontDescriptor<</Type/FontDescriptor/FontName/Helvetica/FontBBox[-166 -376 1000 1056]" +
         descriptor + ">>";
}

// The box of its font is higher than the lines of the page are apart.
TEST(TextTool, TheSecondLineOfASingleOneIsAsCloseAsOthersOfItsPage) {
  const test::TestDocument document(
      PageOfText(
          "BT /F 10 Tf 50 500 Td (Name of it) Tj 0 -90 Td (over the hills and far away) Tj 11.5 TL T* "
          "(there graze the zebus in) Tj T* (the sun all day and some) Tj T* (more of them at night) Tj "
          "ET 200 450 2 90 re f",
          "", 0, FontWithLetters("/Flags 32/Ascent 1056/Descent -376"))
          .bytes);
  host::ScriptedHost host(*document);
  host.ChooseTextTool();
  host.Click(0, {60, 503});
  host.Press(pdf::key::kEnd);
  host.Type(u" of the old Zebu and Kids");
  host.Commit();
  host.ClosePage(0);
  const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
  const auto kids = std::ranges::find(glyphs, u'K', &ShownGlyph::letter);
  ASSERT_NE(kids, glyphs.end());
  EXPECT_NEAR(kids->at.y, 488.5, 0.2);
}

// The frames around such texts reach beyond the margin.
TEST(TextTool, ALineAtTheRightMarginGrowsToTheLeftAlsoAmongSymbolicLetters) {
  const test::TestDocument document(
      PageOfText("BT /F 10 Tf 180 540 Td (6 May 2031) Tj ET BT /F 10 Tf 50 500 Td (The zebus graze on the "
                 "hills all day) Tj 0 -12 Td (knows) Tj ET",
                 "", 0, FontWithLetters("/Flags 4/Ascent 800/Descent -200"))
          .bytes);
  host::ScriptedHost host(*document);
  host::SetContentEditing(host, true);
  host.Click(0, {200, 543});
  host.Press(pdf::key::kEnd);
  host.Type(u" X");
  host.Commit();
  host.ClosePage(0);
  EXPECT_NEAR(ReopenedPage(*document).Glyphs()[0].at.x, 170, 0.5);
}

// They may have grown longer than any other line of their block.
TEST_P(GrowingText, LinesOfAddressesGoOnWhereThePageHasRoom) {
  const std::string wide = "0 -60 Td (All the people of the town may come to see our cows) Tj ET ";
  const std::string several =
      "(and the address: Old Mill Lane, Room 17) Tj 0 -12 Td (Box 3015048277018 with Old Bank) Tj 0 -12 Td "
      "(Pen 111 of town) Tj 0 -12 Td (and the address: Old Mill Lane, Room 1) Tj ";
  const struct {
    const char* what;
    std::string content;
    bool goes_on;
  } cases[] = {
      {"an address", "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj " + wide,
       true},
      {"with a ground behind each line",
       "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj " + wide +
           "1 g 50 498 136.7 11 re f",
       true},
      {"of several long lines", several + wide + "275 440 m 275 520 l S", true},
      {"as wide as the room beside a picture",
       several + wide + "q 80 0 0 60 240 460 cm BI /W 1 /H 1 /CS /G /BPC 8 ID a EI Q", false},
      {"running text",
       "(Old mill schools have taken care) Tj 0 -12 Td (of the town and its farms) Tj " + wide, false},
      {"a title as wide as its column",
       "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj 0 -60 Td "
       "(All the people of the town may) Tj 0 -12 Td (come to see our cows) Tj ET",
       false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.content);
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" Zebu");
    EXPECT_NEAR(HeightOf(u'Z'), c.goes_on ? 500 : 488, 0.1);
  }
}

TEST(TextTool, TellsWhichFontStandsIn) {
  test::TestDocument document(PageOfText(kTwoLines).bytes);
  std::vector<std::u16string> fonts;
  host::ScriptedHost host(*document, [&](const host::HostCall& call) {
    if (call.what == "font") fonts.push_back(*call.text);
  });
  host.ChooseTextTool();
  host.Click(0, {100, 503});
  host.Type(u"a");
  EXPECT_TRUE(fonts.empty());
  host.Type(u"Жa");
  ASSERT_EQ(fonts.size(), 1u);
  EXPECT_EQ(fonts[0].substr(0, 5), u"Ж in ");
}

// A page must look the same when its text has gone through the editor.
TEST(TextTool, RewrittenTextKeepsItsPlaces) {
  const struct {
    const char* what;
    std::string content;
  } cases[] = {
      {"a paragraph", kTwoLines},
      {"turned by a quarter", "BT /F 12 Tf 0 1 -1 0 200 100 Tm (Uphill and) Tj 0 -14 Td (down again) Tj ET"},
      {"slanted by some degrees", "BT /F 12 Tf .98 .17 -.17 .98 60 300 Tm (Leaning) Tj ET"},
      {"spaced and narrowed", "BT /F 12 Tf 2 Tc 5 Tw 80 Tz 50 400 Td (Three small words) Tj ET"},
      {"gaps instead of blanks", "BT /F 12 Tf 50 400 Td [(No)-400(blanks)-400(here)] TJ ET"},
      {"raised", "BT /F 12 Tf 50 400 Td (E=mc) Tj /F 7 Tf 5 Ts (2) Tj 0 Ts /F 12 Tf ( holds) Tj ET"},
      {"a column of numbers that could share lines",
       "BT /F 12 Tf 50 400 Td (20-1) Tj 0 -14 Td (20-2) Tj 0 -14 Td (20-3) Tj 0 -14 Td (20-4) Tj ET"},
      {"scaled by the page", ".5 0 0 .5 10 10 cm BT /F 1 Tf 24 0 0 24 90 800 Tm (Half size) Tj ET"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document(PageOfText(c.content).bytes);
    const std::string content = ContentOf(*document);
    const std::vector<ShownGlyph> before = ReopenedPage(*document).Glyphs();
    {
      host::ScriptedHost host(*document);
      host.RewriteText(0);
    }
    EXPECT_NE(ContentOf(*document), content);
    const std::vector<ShownGlyph> after = ReopenedPage(*document).Glyphs();
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < before.size(); ++i) {
      SCOPED_TRACE(i);
      EXPECT_EQ(after[i].letter, before[i].letter);
      EXPECT_LT(std::hypot(after[i].at.x - before[i].at.x, after[i].at.y - before[i].at.y), 0.05f);
    }
  }
}

// What no editor can know by the letters of a page: in which order marks and letters are drawn, what a group
// of glyphs means, inks beyond red, green and blue, blanks that no line needs.
TEST(TextTool, UntouchedTextIsWrittenAsThePageHadIt) {
  const struct {
    const char* what;
    std::string content;
  } cases[] = {
      {"a mark that is drawn after its line", "BT /F 12 Tf 50 400 Td (Hotel) Tj 7 0 Td (^) Tj ET"},
      {"a text that is given for three glyphs",
       "BT /F 12 Tf 50 400 Td (The ) Tj /Span<</ActualText(office)>>BDC (o!ce) Tj EMC ( is shut) Tj ET"},
      {"spot colours, and a blank below the text",
       "BT 0 1 0 0 k /F 12 Tf 75 400 Td ( ) Tj -25 0 Td (Some) Tj 30 0 Td (ink) Tj ET"},
      {"an underline in two parts",
       "BT /F 12 Tf 50 400 Td (Marked words) Tj ET 50 398 20 .6 re f 70 398 30 .6 re f"},
  };
  const auto objects_of = [](CJXQPDF_Document& document) {
    std::ostringstream all;
    const ReopenedPage reopened(document);
    for (const auto& object : reopened.page.GetObjects()) {
      for (const float part : object->color_state->fill_color.components()) all << part << ' ';
      for (const CJXQPDF_MarkedContentItem& mark : object->content_marks.GetItems())
        all << mark.name << ' ' << mark.GetProperties()->GetConstStringFor("ActualText") << ' ';
      if (object->IsText()) all << Utf16ToUtf8String(object->AsText()->GetUnicodeText());
      all << " at " << object->GetPaintedBox().left << " to " << object->GetPaintedBox().right << '\n';
    }
    return all.str();
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(PageOfText(c.content).bytes);
    const std::string before = objects_of(*document);
    { ScriptedHost(*document).RewriteText(0); }
    EXPECT_EQ(objects_of(*document), before);
  }
}

// The glyphs around what is typed keep their meaning; a text that is given for all of them together does not
// hold once one has gone.
TEST(TextTool, TypingLeavesTheGlyphsAroundItAsTheyWere) {
  constexpr char kContent[] =
      "BT 0 1 0 0 k /F 12 Tf 50 400 Td (In the ) Tj /Span<</ActualText(office)>>BDC (o!ce) Tj EMC ( now) Tj "
      "ET";
  const struct {
    float click;
    bool is_given;
  } cases[] = {{51, true}, {98, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.click);
    const test::TestDocument document(PageOfText(kContent).bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {c.click, 403});
      host.Type(u"Zebu");
      host.Commit();
    }
    EXPECT_EQ(ContentOf(*document).find("(office)") != std::string::npos, c.is_given);
    EXPECT_EQ(ContentOf(*document).find(" rg"), std::string::npos);  // the ink is still magenta
    EXPECT_EQ(ReopenedPage(*document).Text().size(), std::size("Inthe o!ce now Zebu") - 4);
  }
}

// Each letter has its place, and the font's widths are no whole numbers.
TEST(TextTool, RecolouredLettersDoNotDriftAlongTheirLine) {
  std::string content = "BT /F 10 Tf 50 400 Td";
  constexpr int kLetters = 60;
  for (int i = 0; i < kLetters; ++i) content += " (A) Tj 5 0 Td";
  const test::TestDocument document(PageOfText(content + " ET", "", 0, "/FirstChar 65/Widths[400.75]").bytes);
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {70, 403});
    host.Press('A', pdf::kCtrlKey);
    host.SetTextFormat({.mask = pdf::text_format::kColor, .color = 0xFF});
    host.Commit();
  }
  const std::string rewritten = ContentOf(*document);
  float end = 50;  // as programs draw it that know the whole width
  for (size_t at = rewritten.find("(A)"); at != rewritten.npos; at = rewritten.find("(A)", at + 3)) {
    const char* const kerning = rewritten.c_str() + at + 3;
    if (*kerning != ']') end += (400.75f - std::strtof(kerning, nullptr)) / 100;
  }
  EXPECT_NEAR(end, 50 + 5 * (kLetters - 1), 0.05);
}

TEST(TextTool, TypedWordsHaveThePatternOfTheirLine) {
  const test::TestDocument document(
      PageOfText(
          "/Pattern cs /P scn BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
          "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[50 0 150 0]"
          "/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>>>>>>>")
          .bytes);
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {110, 503}, 0, /*times=*/2);
    host.Type(u"sea");
    host.Commit();
  }
  const ReopenedPage reopened(*document);
  EXPECT_EQ(reopened.Text(), u"Overthesea");
  for (const auto& object : reopened.page.GetObjects())
    EXPECT_TRUE(object->color_state->fill_color.IsPattern());
}

// A later fill hides the end of the line, but not the words above it.
TEST(TextTool, RewrittenTextStaysCovered) {
  const test::TestDocument document(
      PageOfText("BT /F 12 Tf 50 400 Td (Hidden) Tj ET 1 g 40 390 360 30 re f 0 g "
                 "BT /F 12 Tf 95 400 Td (words) Tj ET")
          .bytes);
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
  }
  const std::string rewritten = ContentOf(*document);
  EXPECT_LT(rewritten.find("(Hidden)"), rewritten.find(" re"));
  EXPECT_GT(rewritten.find("(words)"), rewritten.find(" re"));
}

// Only the first line is seen through something.
TEST(TextTool, TypedWordsComeWhereTheirNeighboursWereDrawn) {
  const PageOfText page(
      "BT /F 12 Tf 50 400 Td (The hills behind the mist are) Tj ET q /V gs 1 g 40 397 360 16 re f Q "
      "BT /F 12 Tf 50 386 Td (far away.) Tj ET",
      "/ExtGState<</V<</ca .5>>>>");
  for (const float line : {403, 389}) {
    SCOPED_TRACE(line);
    const test::TestDocument document(page.bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {60, line});
    host.Press(pdf::key::kHome);
    host.Type(u"Zebu");
    host.Commit();
    host.ClosePage(0);
    const std::string content = ContentOf(*document);
    EXPECT_EQ(content.find("Zebu") < content.find(" re"), line == 403) << content;
    EXPECT_GT(content.find("away."), content.find(" re"));
  }
}

TEST_P(GrowingLine, AndThoseBelowBecomeOneList) {
  Open(
      "BT /F 12 Tf 50 500 Td (Call the plumber about the tap) Tj 0 -16 Td (Pay the bill) Tj 0 -16 Td "
      "(Return the library books) Tj 0 -40 Td (Thank you) Tj ET");
  const auto choose = [&](int kind) {
    ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = kind}));
  };
  host->Click(0, {60, 503});
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 500);
  EXPECT_EQ(PlaceOf(u'2').y, 0);  // only this line was selected
  EXPECT_TRUE(host->Undo());
  host->Press('A', pdf::kCtrlKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 500);
  EXPECT_EQ(PlaceOf(u'2').y, 484);
  EXPECT_EQ(PlaceOf(u'3').y, 468);
  EXPECT_EQ(PlaceOf(u'T').x, 50);
  EXPECT_TRUE(host->Undo());
  EXPECT_EQ(PlaceOf(u'3').y, 0);
  host->Click(0, {60, 471}, pdf::kCtrlKey);
  host->Click(0, {60, 431}, pdf::kCtrlKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 468);
  EXPECT_EQ(PlaceOf(u'2').y, 428);
}

// TeX draws accents as glyphs of their own, before the letter.
TEST(TextTool, AccentsMoveWithTheirLetters) {
  const test::TestDocument document(
      PageOfText("BT /F 12 Tf 50 400 Td (Jo) Tj 13 .1 Td (\\230) Tj -.3 -.1 Td (ao Leit) Tj ET").bytes);
  const auto way_to_letter = [&] {
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto accent = std::ranges::find(glyphs, u'\u02DC', &ShownGlyph::letter);
    const auto letter = std::ranges::find(glyphs, u'a', &ShownGlyph::letter);
    EXPECT_TRUE(accent != glyphs.end() && letter != glyphs.end());
    return accent->at.x - letter->at.x;
  };
  const float before = way_to_letter();
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {50.5, 403});
    host.Type(u"Mr ");
    host.Commit();
    host.ClosePage(0);
  }
  EXPECT_NEAR(way_to_letter(), before, 0.05);
}

// Lines that are not justified, and those beside a drop cap, belong to one text.
TEST(TextTool, TypedWordsPushTheFollowingOnesToTheNextLines) {
  const struct {
    const char* what;
    std::string content;
  } cases[] = {{"ragged lines", "(aaaa aaaa aa) Tj T* (bb bbbb bb) Tj T* (ccccc cccc) Tj"},
               {"centred lines", "(aaaa aaaa aa) Tj 5.56 -12 Td (bb bbbb bb) Tj 1.13 -12 Td (ccccc cccc) Tj"},
               {"beside a drop cap",
                "/F 28 Tf 0 -12 Td (O) Tj /F 10 Tf 25 12 Td (aaaa aaaa) Tj T* (bb bbbb bb) Tj -25 -12 Td "
                "(ccccc cccc cccc) Tj"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(PageOfText("BT /F 10 Tf 12 TL 50 400 Td " + c.content + " ET").bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {ReopenedPage(*document).Glyphs()[0].at.x + 0.3f, 403});
      host.Type(u"Gnu ");
      host.Commit();
      host.ClosePage(0);
    }
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto last_a = std::ranges::find(glyphs.rbegin(), glyphs.rend(), u'a', &ShownGlyph::letter);
    const auto first_b = std::ranges::find(glyphs, u'b', &ShownGlyph::letter);
    EXPECT_NEAR(last_a->at.y, 388, 0.05);
    EXPECT_NEAR(first_b->at.y, 388, 0.05) << "the line goes on with what stood there";
  }
}

// The letter hangs from the first line down to the second.
TEST(TextTool, TextTypedAtADropCapStandsOnTheLineBesideIt) {
  const std::string content =
      "BT /F 34 Tf 50 388 Td (O) Tj /F 10 Tf 12 TL 29 12 Td (aaaa aaaa aaaa) Tj T* (bb bbbb bb bbbb) Tj "
      "-29 -12 Td (ccccc cccc cccc ccccc) Tj ET";
  const struct { CJXQ_PointF click, typed; } cases[] = {{{51, 395}, {79, 400}}, {{79.3f, 403}, {79, 400}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.click.x << " " << c.click.y);
    const test::TestDocument document(PageOfText(content).bytes);
    {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, c.click);
      host.Type(u"Z");
      host.Commit();
      host.ClosePage(0);
    }
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto typed = std::ranges::find(glyphs, u'Z', &ShownGlyph::letter);
    const auto cap = std::ranges::find(glyphs, u'O', &ShownGlyph::letter);
    ASSERT_TRUE(typed != glyphs.end() && cap != glyphs.end());
    EXPECT_NEAR(typed->at.x, c.typed.x, 1);
    EXPECT_NEAR(typed->at.y, c.typed.y, 0.1);
    EXPECT_NEAR(cap->at.x, 50, 0.1);
    EXPECT_NEAR(cap->at.y, 388, 0.1);
  }
}

// Some fonts call the dots of their leaders blanks.
TEST(TextTool, DotsThatCountAsBlanksMoveWithTheirNumber) {
  const auto place_of = [](const CJXQPDF_Page& page, uint32_t code) {
    for (const auto& object : page.GetObjects()) {
      const CJXQPDF_TextObject* const text = object->AsText();
      for (int i = 0; text && i < text->CountItems(); ++i) {
        const pdf::TextItemInfo item = text->GetItemInfo(i);
        if (item.code == code) return text->GetTextMatrix().Transform(item.origin).x;
      }
    }
    return 0.0f;
  };
  for (const std::string name : {"0020", "0020002E"}) {
    SCOPED_TRACE(name);
    const test::TestDocument document(
        PageOfText("BT /F 12 Tf 50 400 Td (11) Tj (.) Tj (6) Tj ET", "", 0, "", name).bytes);
    ReopenedPage before(*document);
    const float distance = place_of(before.page, '6') - place_of(before.page, '.');
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {50.5, 403});
      host.Type(u"2");
      host.Commit();
      host.ClosePage(0);
    }
    ReopenedPage after(*document);
    EXPECT_GT(place_of(after.page, '6'), place_of(before.page, '6') + 5);
    EXPECT_NEAR(place_of(after.page, '6') - place_of(after.page, '.'), distance, 0.05);
  }
}

TEST(TextTool, FindsText) {
  test::TestDocument document(
      PageOfText(std::string(kTwoLines) + " BT /F 12 Tf 0 1 -1 0 300 200 Tm (Uphill) Tj ET").bytes);
  const std::string before = ContentOf(*document);
  {
    host::ScriptedHost host(*document);
    const auto found = host.FindText(0, {.text = u"the zebus"});
    ASSERT_EQ(found.size(), 1u);
    ASSERT_EQ(found[0].size(), 2u) << "on two lines";
    EXPECT_NEAR(found[0][1].left, 50, 1);
    const auto turned = host.FindText(0, {.text = u"Uphill"});
    ASSERT_EQ(turned.size(), 1u);
    EXPECT_NEAR(turned[0][0].bottom, 200, 1);
    EXPECT_GT(turned[0][0].Height(), 2 * turned[0][0].Width());
    EXPECT_TRUE(host.FindText(0, {.text = u"UPHILL", .match_case = true}).empty());
    EXPECT_TRUE(host.FindText(0, {.text = u"hill", .whole_words = true}).empty());
  }
  EXPECT_EQ(ContentOf(*document), before);
}

TEST(TextTool, ReplacesTextInOneStep) {
  const std::string content = std::string(kTwoLines) + " BT /F 12 Tf 50 100 Td (The end) Tj ET";
  test::TestDocument document(PageOfText(content).bytes);
  {
    host::ScriptedHost host(*document);
    EXPECT_EQ(host.FindText(0, {.text = u"far ", .replacement = u""}).size(), 1u);
    EXPECT_EQ(host.FindText(0, {.text = u"the", .replacement = u"some"}).size(), 4u);
    EXPECT_EQ(host.FindText(0, {.text = u"some", .replacement = u"few"}).size(), 4u);
    EXPECT_TRUE(host.Undo());
  }
  EXPECT_EQ(ReopenedPage(*document).Text(), u"Oversomehillsandawaysomezebusgrazeinsomesunallday.someend");
}

template <class... Parts>
std::string Text(const Parts&... parts) {
  return (testing::Message() << ... << parts).GetString();
}

struct RandomEdit {
  std::string name;
  std::function<void(ScriptedHost&)> run;
};

RandomEdit MakeRandomEdit(std::mt19937& random) {
  const auto pick = [&](size_t count) { return random() % static_cast<unsigned>(count); };
  const auto place = [&] {
    constexpr CJXQ_PointF kPlaces[] = {{60, 503},  {150, 503}, {230, 489}, {47, 495},  {55, 403},
                                       {118, 404}, {297, 205}, {312, 230}, {303, 197}, {60, 303},
                                       {70, 290},  {47, 285},  {200, 100}, {350, 550}};
    const CJXQ_PointF at = kPlaces[pick(std::size(kPlaces))];
    return CJXQ_PointF{at.x + static_cast<float>(pick(9)) - 4, at.y + static_cast<float>(pick(5)) - 2};
  };
  const auto name_of = [](CJXQ_PointF at) { return Text(" ", at.x, ",", at.y); };
  const auto in_content = [](const ScriptedHost& host) {
    return host.GetEnvironment().EnvGetSDKDocument().GetEditMode() == pdf::EditMode::Content;
  };
  switch (pick(12)) {
    case 0: {
      const CJXQ_PointF at = place();
      const int times = 1 + static_cast<int>(pick(2));
      return {"click" + name_of(at) + (times > 1 ? " twice" : ""),
              [=](ScriptedHost& host) { host.Click(0, at, 0, times); }};
    }
    case 8: {
      const CJXQ_PointF at = place();
      return {"mark" + name_of(at), [=](ScriptedHost& host) { host.Click(0, at, pdf::kCtrlKey); }};
    }
    case 9:
      return {"replace", [=](ScriptedHost& host) {
                if (!in_content(host)) host.FindText(0, {.text = u"e", .replacement = u"en"});
              }};
    case 10: {
      const bool moves_layer = pick(2);
      const size_t kind = pick(moves_layer ? 4 : 6);
      return {Text(moves_layer ? "layer " : "align ", kind), [=](ScriptedHost& host) {
                if (!in_content(host)) return;
                if (moves_layer) {
                  FormFillEnvGetEditManager(host.GetEnvironment())
                      .GetFormatState()
                      .EditManagerRunCommand(TextCommand(static_cast<editors::LayerMove>(kind)),
                                             &host.OpenPage(0), editors::Kind::Text);
                } else {
                  host::AlignSelection(host, static_cast<editors::PageAlignment>(kind), /*on_page=*/false);
                }
              }};
    }
    case 1:
    case 2: {
      const CJXQ_PointF from = place(), to = place();
      return {"drag" + name_of(from) + name_of(to), [=](ScriptedHost& host) { host.Drag(0, from, to); }};
    }
    case 3:
      return {"type", [](ScriptedHost& host) { host.Type(u"Zebu "); }};
    case 4: {
      constexpr int kKeys[] = {pdf::key::kBackSpace, pdf::key::kDelete, pdf::key::kLeft, pdf::key::kRight,
                               pdf::key::kUp,        pdf::key::kDown,   pdf::key::kHome, pdf::key::kEnd,
                               pdf::key::kEnter,     pdf::key::kEscape};
      const int key = kKeys[pick(std::size(kKeys))];
      const pdf::EventFlags flags = pick(3) == 0 ? pdf::kShiftKey : 0;
      return {Text("key ", flags ? "shift " : "", key), [=](ScriptedHost& host) { host.Press(key, flags); }};
    }
    case 5: {
      const char key = "ACXV"[pick(4)];
      return {Text("key ctrl ", key), [=](ScriptedHost& host) { host.Press(key, pdf::kCtrlKey); }};
    }
    case 6: {
      const bool on = pick(3) > 0;
      const CJXQPDF_SectionTextFormat format{.mask = pdf::text_format::kFontSize << pick(14),
                                             .font_size = 8.0f + pick(9),
                                             .char_space = 0.5f * pick(3),
                                             .line_spacing = 1 + 0.5f * pick(3),
                                             .horz_scale = 80.0f + 10 * pick(4),
                                             .color = 0xFF,
                                             .script_kind = static_cast<int>(pick(3)),
                                             .bold = on,
                                             .italic = on,
                                             .underline = on,
                                             .strike_out = on,
                                             .indent_mode = static_cast<int>(pick(6)),
                                             .left_indent = 12.0f * pick(3),
                                             .first_line_indent = 1.0f * pick(3),
                                             .alignment = static_cast<int>(pick(4)),
                                             .highlight_color = 0xFFFF00,
                                             .highlighted = on};
      return {Text("format ", format.mask, " size ", format.font_size, " alignment ", format.alignment),
              [=](ScriptedHost& host) { host.SetTextFormat(format); }};
    }
    case 7:
      if (pick(2)) return {"undo", [](ScriptedHost& host) { host.Undo(); }};
      return {"redo", [](ScriptedHost& host) { host.Redo(); }};
    default:
      return {"commit", [](ScriptedHost& host) { host.Commit(); }};
  }
}

struct RandomPage {
  explicit RandomPage(unsigned seed)
      : in_content(seed % 2 == 0), has_stretched_text(seed / 2 % 2 == 1), rotate(seed / 4 % 4 * 90) {}
  bool in_content;  // edited with which of the two tools
  bool has_stretched_text;
  int rotate;
};

constexpr char kPlainText[] =
    " 1 1 0 rg 50 396 60 12 re f 0 g BT /F 12 Tf 50 400 Td (Marked words) Tj /F 7 Tf 5 Ts (2) Tj ET"
    " BT /F 14 Tf 0 1 -1 0 300 200 Tm (Uphill) Tj 0 -16 Td (and down) Tj ET"
    " BT /F 9 Tf 50 300 Td [(No)-400(blanks)] TJ 0 -11 Td (but lines) Tj ET";
constexpr char kStretchedText[] =
    "BT /F 12 Tf 1 Tc 3 Tw 80 Tz 50 500 Td (Over the hills and far away the) Tj 0 -14 Td 4.1 Tw "
    "(zebus graze in the sun al-) Tj 0 -14 Td 4 Tw (ways, and go home at night.) Tj ET "
    "0 0 1 rg BT 100 Tz 0 Tc 0 Tw /F 12 Tf 50 400 Td (1. First item) Tj 0 -14 Td (2. Second item) Tj ET "
    "1 0 0 rg 280 190 50 50 re f 0 g q .5 0 0 .5 0 0 cm BT /F 1 Tf 24 0 0 24 560 400 Tm (Half size) Tj ET Q "
    "BT /F 12 Tf .98 .17 -.17 .98 50 300 Tm (Leaning words) Tj ET BT /F 12 Tf 50 285 Td (i) Tj ET";

// Does them all, takes them back, does them again and takes them back. Returns what differs, if anything
// does.
std::string FaultOf(const std::vector<RandomEdit>& edits, const RandomPage& kind) {
  const bool in_content = kind.in_content;
  const std::string content = kind.has_stretched_text ? kStretchedText : std::string(kTwoLines) + kPlainText;
  const test::TestDocument document(PageOfText(content, "", kind.rotate).bytes);
  const std::string before = ContentOf(*document);
  {
    ScriptedHost host(*document);
    CPDFSDK_ViewPage& view = host.OpenPage(0);
    CJXQPDF_Page& page = *view.PageViewGetPDFPage();
    page.ParseContent();
    if (in_content) {
      host::SetContentEditing(host, true);
      FormFillEnvGetEditManager(host.GetEnvironment()).OpenPage(view);
    } else {
      host.ChooseTextTool();
    }
    const auto leave = [&] {
      host.Commit();
      if (in_content) FormFillEnvGetEditManager(host.GetEnvironment()).DropFocus(&view, /*keep_hover=*/false);
    };
    const auto content_now = [&] { return CJXQPDF_ContentGenerator(&page).GetContentText(); };
    const std::string first = content_now();
    for (const RandomEdit& edit : edits) edit.run(host);
    while (host.Redo()) continue;
    leave();
    const std::vector<ShownGlyph> edited = GlyphsOf(page);
    while (host.Undo()) continue;
    while (host.Redo()) continue;
    leave();
    std::vector<ShownGlyph> again = GlyphsOf(page);
    if (again.size() != edited.size())
      return Text(again.size(), " letters instead of ", edited.size(), " when done again");
    for (const ShownGlyph& glyph : edited) {
      const auto found = std::ranges::find_if(again, [&](const ShownGlyph& other) {
        return other.letter == glyph.letter &&
               std::hypot(other.at.x - glyph.at.x, other.at.y - glyph.at.y) < 0.1f;
      });
      if (found == again.end())
        return Text("no ", char(glyph.letter), " at ", glyph.at.x, " ", glyph.at.y, " when done again");
      again.erase(found);
    }
    while (host.Undo()) continue;
    leave();
    if (content_now() != first) return "not taken back: " + content_now() + "\ninstead of\n" + first;
  }
  return in_content || ContentOf(*document) == before ? "" : "written although all was taken back";
}

TEST(TextTool, TextsThatWerePastedTogetherComeBack) {
  const auto mark = [](CJXQ_PointF at) {
    return RandomEdit{"mark", [=](ScriptedHost& host) { host.Click(0, at, pdf::kCtrlKey); }};
  };
  const auto press = [](char key) {
    return RandomEdit{"key", [=](ScriptedHost& host) { host.Press(key, pdf::kCtrlKey); }};
  };
  EXPECT_EQ(FaultOf({mark({60, 502}), mark({314, 229}), press('X'), press('V'), press('C'), press('V')},
                    RandomPage(/*seed=*/0)),
            "");
}

TEST(TextTool, AnyEditsCanBeTakenBackAndDoneAgain) {
  for (const unsigned seed : test::RandomSeeds("RANDOM_TEXTS", 20)) {
    const RandomPage page(seed);
    std::mt19937 random(seed);
    std::vector<RandomEdit> edits;
    for (int i = 0; i < 40; ++i) edits.push_back(MakeRandomEdit(random));
    if (FaultOf(edits, page).empty()) continue;
    // Only those that the fault needs are of interest.
    for (size_t i = edits.size(); i-- > 0;) {
      std::vector<RandomEdit> fewer = edits;
      fewer.erase(fewer.begin() + static_cast<ptrdiff_t>(i));
      if (!FaultOf(fewer, page).empty()) edits = std::move(fewer);
    }
    std::string list;
    for (const RandomEdit& edit : edits) list += edit.name + "; ";
    ADD_FAILURE() << "seed " << seed << ": " << list << FaultOf(edits, page);
  }
}

TEST(TextTool, RewrittenTextKeepsItsLayerAndItsGround) {
  const PageOfText page(
      "/OC /L BDC 1 0 0 rg 40 490 200 20 re f 0 g BT /F 12 Tf 50 495 Td (First row) Tj ET "
      "1 1 0 rg 40 470 200 20 re f 0 g BT /F 12 Tf 50 475 Td (Second row) Tj ET EMC",
      "/Properties<</L<</Type/OCG/Name(L)>>>>");
  test::TestDocument document(page.bytes);
  { host::ScriptedHost(*document).RewriteText(0); }
  const ReopenedPage after(*document);
  const auto& objects = after.page.GetObjects();
  for (size_t i = 0; i < objects.size(); ++i) {
    EXPECT_TRUE(objects[i]->content_marks.HasMark("OC"));
    for (size_t above = i + 1; objects[i]->IsText() && above < objects.size(); ++above)
      EXPECT_FALSE(objects[above]->IsPath() &&
                   objects[above]->GetPaintedBox().Overlaps(objects[i]->GetPaintedBox()));
  }
  EXPECT_EQ(after.Text(), u"FirstrowSecondrow");
}

TEST(TextTool, RewrittenMarksStayWithTheirLetters) {
  // Code 1 is a letter, 2 a mark without width. Marks that are raised or coloured are text objects of their
  // own; one of them stands for another mark than its font says.
  test::PdfBuilder pdf;
  const std::string meaning = pdf.AddStream(
      "",
      "1 begincodespacerange<00><FF>endcodespacerange 3 beginbfchar<01><0915><02><0947><03><0020>endbfchar");
  const std::string font = pdf.Add(
      "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 1/LastChar 3/Widths[600 0 300]/ToUnicode " +
      meaning + "/Encoding<</Differences[1/a/acute/space]>>>>");
  pdf.AddPage(
      "BT /F 12 Tf 50 500 Td <0101> Tj 3 Ts [-40<02>] TJ 0 Ts <0301> Tj 1 0 0 rg <02> Tj 0 g <01> Tj "
      "/Span<</ActualText<FEFF0948>>>BDC <02> Tj EMC <01> Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const test::TestDocument document(pdf.Build());
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
    host.Commit();
    host.ClosePage(0);
  }
  std::string codes;
  const std::string content = ContentOf(*document);
  for (const char c : content) {
    if (c == '\1' || c == '\2' || c == '\3') codes += static_cast<char>('0' + c);
  }
  EXPECT_EQ(codes, "112312121") << content;
  EXPECT_EQ(content.find("ActualText"), content.rfind("ActualText"));
  EXPECT_LT(content.find("BT", content.find("rg\n")), content.find("ActualText"));
}

// Some producers widen the letter spacing of "ac" instead of writing "a c".
TEST(TextTool, SpacesBetweenWordsAreCopiedAsBlanks) {
  const std::pair<std::string, std::u16string_view> cases[] = {
      {"(Tones of ) Tj 4 Tc [(ac)333] TJ 0 Tc (larinet) Tj", u"Tones of a clarinet"},
      {"(Tone) Tj 4 Tc [(so)333(fac)333] TJ 0 Tc (larinet) Tj", u"Tones of a clarinet"},
      {"[(T)-300(o)-300(n)-300(e)-300(s)-900(o)-300(f)]TJ", u"Tones of"},
      {"[(T)-300(o)-300(n)-300(e)-300(s)]TJ", u"Tones"},
  };
  for (const auto& [text, copied] : cases) {
    SCOPED_TRACE(text);
    const test::TestDocument document(PageOfText("BT /F 12 Tf 50 500 Td " + text + " ET").bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {54, 503});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    EXPECT_EQ(host.clipboard, copied);
  }
}

TEST(TextTool, ColumnsAreCopiedOneAfterTheOtherAndTablesByRows) {
  const std::pair<std::string, std::u16string_view> cases[] = {
      {"50 550 Td (Title over both of the columns) Tj 0 -30 Td (an old farmer had a dog and a) Tj 0 -12 Td "
       "(cat, and both of them slept all) Tj 0 -12 Td (day in the warm hay.) Tj 0 -40 Td "
       "(but in the night they went to the) Tj 0 -12 Td (river, where the mice always had) Tj 0 -12 Td "
       "(a feast.) Tj 170 88 Td (cows do not mind the rain, as) Tj 0 -12 Td (long as there is grass enough) "
       "Tj "
       "0 -12 Td (for all of them.) Tj 0 -40 Td (drivers should wait at the gate) Tj 0 -12 Td "
       "(until the last of them has gone) Tj 0 -12 Td (by.) Tj",
       u"Tabcd"},
      {"50 550 Td (aaaa aaa) Tj 0 -24 Td (bbbb bbb) Tj 100 24 Td (cccc ccc) Tj 0 -24 Td (dddd ddd) Tj",
       u"acbd"},
  };
  for (const auto& [content, order] : cases) {
    const test::TestDocument document(PageOfText("BT /F 10 Tf " + content + " ET").bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {300, 100});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    std::u16string firsts;  // of each box
    for (size_t at = 0; at < host.clipboard.size(); at = host.clipboard.find(u"\r\n", at)) {
      if (at > 0) at += 2;
      if (at < host.clipboard.size()) firsts += host.clipboard[at];
    }
    EXPECT_EQ(firsts, order) << Utf16ToUtf8String(host.clipboard);
  }
}

TEST(TextTool, CopiedBlocksKeepTheirLines) {
  const test::TestDocument document(PageOfText("BT /F 12 Tf 50 500 Td (\\225) Tj 18 0 Td (Over the hills and "
                                               "far away the) Tj 0 -14 Td (zebus graze "
                                               "in the sun all) Tj 0 -14 Td (day.) Tj -18 -22 Td (\\225) Tj "
                                               "18 0 Td (The gnus come from behind the) "
                                               "Tj 0 -14 Td (hills at night.) Tj ET")
                                        .bytes);
  {
    ScriptedHost host(*document);
    host::SetContentEditing(host, true);
    host.Click(0, {100, 503});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    host.Press(pdf::key::kEscape);
    host.Click(0, {70, 300});
    host.Press('V', pdf::kCtrlKey);
    host.Commit();
    host.ClosePage(0);
  }
  std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
  const auto copies =
      std::ranges::stable_partition(glyphs, [](const ShownGlyph& glyph) { return glyph.at.y > 400; });
  ASSERT_EQ(std::ssize(glyphs), 2 * std::ssize(copies));
  const CJXQ_PointF way = copies[0].at - glyphs[0].at;
  for (std::ptrdiff_t i = 0; i < std::ssize(copies); ++i) {
    EXPECT_EQ(copies[i].letter, glyphs[i].letter);
    EXPECT_NEAR(copies[i].at.x - glyphs[i].at.x, way.x, 0.1) << i;
    EXPECT_NEAR(copies[i].at.y - glyphs[i].at.y, way.y, 0.1) << i;
  }
}

TEST(TextTool, TextIsPastedOnThePageThatWasClicked) {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</Subtype/FreeText/Rect[50 100 150 140]/Contents(Gnu)>>]");
  pdf.AddPage("");
  for (const bool edits_content : {false, true}) {
    const test::TestDocument document(pdf.Build());
    ScriptedHost host(*document);
    host.Click(0, {60, 132});  // the note keeps the focus
    edits_content ? host::SetContentEditing(host, true) : host.ChooseTextTool();
    host.Click(1, {50, 100});
    host.clipboard = u"Zebu";
    host.Press('V', pdf::kCtrlKey);
    host.Commit();
    for (const int page : {0, 1}) host.ClosePage(page);
    CJXQPDF_Page page;
    page.Load(&*document, document->GetPage(1));
    page.ParseContent();
    EXPECT_EQ(GlyphsOf(page).size(), 4) << edits_content;
  }
}

TEST(TextTool, TellsThatTheWordsOfAScanCannotBeEdited) {
  const test::TestDocument document(PageOfText("BT /F 12 Tf 3 Tr 50 500 Td (Zebu) Tj ET").bytes);
  int refusals = 0;
  ScriptedHost host(*document, [&](const host::HostCall& call) { refusals += call.what == "edit refused"; });
  host.ChooseTextTool();
  host.Click(0, {60, 300});
  EXPECT_EQ(refusals, 0);
  host.Click(0, {60, 503});
  EXPECT_EQ(refusals, 1);
}

TEST(TextTool, NothingIsTypedIntoHiddenLayers) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string layer = pdf.Add("<</Type/OCG/Name(L)>>");
  pdf.AddPage("/OC /L BDC BT /F 12 Tf 50 150 Td (Hidden words) Tj ET EMC BT /F 12 Tf 50 50 Td (Shown) Tj ET",
              "/Resources<</Font<</F " + font + ">>/Properties<</L " + layer + ">>>>");
  pdf.AddToCatalog("/OCProperties<</OCGs[" + layer + "]/D<</OFF[" + layer + "]>>>>");
  for (const bool edits_content : {false, true}) {
    const test::TestDocument document(pdf.Build());
    {
      ScriptedHost host(*document);
      edits_content ? host::SetContentEditing(host, true) : host.ChooseTextTool();
      host.Click(0, {80, 153});
      host.Type(u"Zebu");
      host.Commit();
      host.ClosePage(0);
    }
    EXPECT_EQ(ContentOf(*document).find("Zebu"), std::string::npos) << edits_content;
  }
}

TEST(TextTool, RewritingShowsNothingThatWasCutOff) {
  const test::TestDocument document(
      PageOfText("q 0 0 400 400 re W n BT /F 12 Tf 50 500 Td (hidden words) Tj ET Q").bytes);
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
    host.Commit();
    host.ClosePage(0);
  }
  const ReopenedPage page(*document);
  ASSERT_EQ(page.Text(), u"hiddenwords");
  for (const auto& object : page.page.GetObjects()) {
    ASSERT_FALSE(object->clip_path.IsNull());
    EXPECT_FALSE(object->clip_path.GetClipBox().Overlaps(object->GetPaintedBox()));
  }
}

}  // namespace
