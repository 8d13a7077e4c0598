// Text typed into a page leaves all other words as they were.

#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <memory>
#include <set>

#include "base/number_text.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

// What a page says, as somebody reads it who sees its glyphs only: line by line, from left to right.
std::u16string SeenText(CJXQPDF_Document& document) {
  // The page is loaded and parsed anew from the document, so the result is what was written into
  // the page's content. Edits that a host still holds and has not written do not show up here.
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(0));
  page.ParseContent();
  struct Glyph {
    char16_t letter;
    float left, right, y;
  };
  std::vector<Glyph> glyphs;
  for (const auto& object : page.GetObjects()) {
    // Paths and other objects that aren't text give null here. The condition of the loop below
    // tests that, so they add no glyphs.
    const CJXQPDF_TextObject* const text = object->AsText();
    for (int i = 0; text && i < text->CountItems(); ++i) {
      const pdf::TextItemInfo item = text->GetItemInfo(i);
      // A number in a TJ array comes as an item of its own. It draws nothing, and its effect is
      // already in the origins of the glyphs after it.
      if (item.code == pdf::kKerningCode) continue;
      const CJXQPDF_Font& font = *text->GetFont();
      // The letter comes from the font's encoding, because that tells which glyph is drawn. In the
      // last case below, "ToUnicode" calls code 5 an "i" while /Differences makes it the ligature
      // fi, and U+FB01 is what has to be seen.
      const char16_t letter = font.GetEncodingUnicode(item.code);
      // Advances are in thousandths of the font size: a width of 500 at size 12 is 500 * 12 / 1000
      // = 6 units. Both ends of the glyph then go through the text matrix, so that gaps are
      // measured on the page.
      const float advance = static_cast<float>(font.GetCharAdvance(item.code)) * text->GetFontSize() / 1000;
      const CJXQ_PointF begin = text->GetTextMatrix().Transform(item.origin);
      const CJXQ_PointF end = text->GetTextMatrix().Transform({item.origin.x + advance, item.origin.y});
      // Drawn blanks are dropped and found again from the gaps. Words that are parted by a blank
      // and words that are parted by a mere shift therefore read the same.
      if (letter != u' ') glyphs.push_back({letter, begin.x, end.x, begin.y});
    }
  }
  // In PDF y grows upwards, so the greater y comes first. Baselines up to 1 apart count as one
  // line, which makes a consistent order only while separate lines lie clearly further apart, as
  // the 14 units of the cases here do.
  std::ranges::stable_sort(glyphs, [](const Glyph& a, const Glyph& b) {
    return std::abs(a.y - b.y) > 1 ? a.y > b.y : a.left < b.left;
  });
  // The narrowest gaps that the cases draw between words must exceed this. A blank of 6 with "-4
  // Tw" leaves 2 units, and a shift of -170 at size 12 leaves 170 * 12 / 1000 = 2.04.
  constexpr float kGap = 1.2f;
  std::u16string seen;
  const Glyph* before = nullptr;
  for (const Glyph& glyph : glyphs) {
    // A new line counts as a blank as well. A word that is still split over two lines would thus
    // be seen in two parts, and the "docu-" and "ment" of the second case match "document" only
    // once they stand together without the hyphen.
    if (before && (std::abs(before->y - glyph.y) > 1 || glyph.left - before->right > kGap)) seen += u' ';
    seen += glyph.letter;
    before = &glyph;
  }
  return seen;
}

// Both ends are included: 32 to 126 gives 95 widths, as /Widths must have one for each code from
// /FirstChar to /LastChar. A range from 33 leaves out the blank, which is how the cases make a
// font without one.
std::string Widths(int first, int last) {
  std::string widths =
      "/FirstChar " + std::to_string(first) + "/LastChar " + std::to_string(last) + "/Widths[";
  for (int code = first; code <= last; ++code) widths += "500 ";
  return widths + "]";
}

// Each case types before the first word of two lines and compares the whole page. Words may move
// to another line for the new text, but their letters and the gaps between them have to stay.
TEST(TypedText, LeavesNoOtherWordChanged) {
  // A subset by whose word the ligature of code 5 is a plain "i".
  constexpr char kTexts[] =
      "1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfrange <05> <05> <0069> <06> <06> "
      "<0066006C> <20> <7E> <0020> "
      "endbfrange";
  const std::string usual = "/Encoding/WinAnsiEncoding" + Widths(32, 126);
  const struct {
    const char* what;
    // Goes into the font dictionary right behind the reference to "ToUnicode", so it has to begin
    // with a slash.
    std::string font;
    // Runs inside BT and ET with font /F at size 12 and the first baseline at (50, 500).
    std::string content;
    std::u16string typed;
    std::u16string seen;
  } cases[] = {
      {"narrow blanks", usual,
       "-4 Tw (Over the hills and far away the) Tj 0 -14 Td (zebus graze in the sun all day long) Tj", u"Up ",
       u"Up Over the hills and far away the zebus graze in the sun all day long"},
      {"a word that was parted at the end of its line", usual,
       "(Over the hills and far away the docu-) Tj 0 -14 Td (ment tells of documents) Tj", u"Up ",
       u"Up Over the hills and far away the document tells of documents"},
      {"lines without blanks between them", usual,
       "(Over the hills and, far away,) Tj 0 -14 Td (the zebus graze in the sun all day) Tj", u"Up and up ",
       u"Up and up Over the hills and, far away, the zebus graze in the sun all day"},
      {"a line that ends in a ligature",
       "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[6/fl]>>" + Widths(6, 126),
       "(Over the hills and the scru\006) Tj 0 -14 Td (the zebus graze all day long) Tj", u"Up and up ",
       u"Up and up Over the hills and the scru\uFB02 the zebus graze all day long"},
      {"a font without a blank", "/Encoding/WinAnsiEncoding" + Widths(33, 126),
       "[(Over)-300(the)-300(hills)-300(and)-300(far)-300(away)]TJ 0 -14 Td "
       "[(the)-300(zebus)-300(graze)-300(all)-300(day)-300(long)]TJ",
       u"Up and up ", u"Up and up Over the hills and far away the zebus graze all day long"},
      {"narrow gaps in a font without a blank", "/Encoding/WinAnsiEncoding" + Widths(33, 126),
       "[(over)-170(the)-170(hills)-170(and)-170(far)-170(away)]TJ 0 -14 Td [(the)-170(zebus)-170(graze)]TJ",
       u"M", u"Mover the hills and far away the zebus graze"},
      {"two glyphs for a letter",
       "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[5/fi]>>" + Widths(5, 126),
       "(Over the hills and far away) Tj 0 -14 Td (the zebus \005nd the \005eld) Tj", u"in ",
       u"in Over the hills and far away the zebus \uFB01nd the \uFB01eld"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string texts = pdf.AddStream("", kTexts);
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + texts + c.font + ">>");
    pdf.AddPage("BT /F 12 Tf 50 500 Td " + c.content + " ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    test::TestDocument document(pdf.Build());
    {
      // The host lives in a block of its own, so that it has committed and is gone before SeenText
      // reads the document.
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      // The text begins at x = 50. Half a unit further is still in the left half of the first
      // glyph, which puts the caret before it.
      host.Click(0, {50.5f, 503});
      host.Type(c.typed);
      host.Commit();
    }
    EXPECT_EQ(SeenText(*document), c.seen);
  }
}

// Mixes of right-to-left and left-to-right words, brackets and digits, and Thai with its marks
// above and below, have to come back in the order in which they were typed, whatever the order of
// their glyphs on the page.
TEST(TypedText, IsReadAsItWasTypedWhenItsPageIsOpenedAgain) {
  const std::u16string_view texts[] = {u"Mr. כהן (Tel Aviv), room 12.", u"שלום (עולם) 12",
                                       u"السلام عليكم (word) 12", u"He said السلام عليكم (to all).",
                                       u"ลูกค้า ผู้ซื้อ"};
  for (const std::u16string_view text : texts) {
    SCOPED_TRACE(Utf16ToUtf8String(text));
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    pdf.AddPage("BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    test::TestDocument document(pdf.Build());
    // The second round opens a new host on the same document, so it can't use anything that the
    // first host remembered. What it copies must come from the page itself.
    for (const bool types : {true, false}) {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {60, 503});
      // Selects all, so that typing replaces "Over the hills" in the first round and the second
      // round copies the whole text.
      host.Press('A', pdf::kCtrlKey);
      if (types) {
        host.Type(text);
        host.Commit();
      } else {
        host.Press('C', pdf::kCtrlKey);
        EXPECT_EQ(host.clipboard, text);
      }
    }
  }
}

// Subsets often lose the table that tells how Arabic letters join.
TEST(TypedText, ArabicLettersJoinWhateverTheFontKnows) {
  // The letters must join both with the font's own table of substitutions and without it.
  for (const bool knows_forms : {true, false}) {
    SCOPED_TRACE(knows_forms);
    CJXQ_Font face;
    face.LoadSubstitute({.name = u"DejaVu Sans"});
    std::string program(base::AsText(face.GetFontData()));
    // Renames the tag in the table directory, which stands at the start of the font program, so
    // the first match is the entry itself. The new tag has the same four bytes, which leaves all
    // offsets valid. If the font had no such table, replace would throw, as find gives npos.
    if (!knows_forms) program.replace(program.find("GSUB"), 4, "none");
    test::PdfBuilder pdf;
    // With Identity-H the codes are two bytes long and are the glyph numbers themselves. The font
    // has no "ToUnicode", so its letters can only be known from the embedded program.
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type0/BaseFont/Face/Encoding/Identity-H/DescendantFonts[<</Type/Font/Subtype/"
        "CIDFontType2/BaseFont/Face/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/DW 600/"
        "FontDescriptor<</Type/FontDescriptor/FontName/Face/Flags 4/FontFile2 " +
        pdf.AddStream("", program) + ">>>>]>>");
    // Three glyphs with the default width of 600 take 7.2 units each at size 12, from 50 to 71.6.
    // The click at 52 below falls on the first of them.
    pdf.AddPage("BT /F 12 Tf 50 500 Td <002400240024> Tj ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    const test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {52, 503});
    host.Press('A', pdf::kCtrlKey);
    host.Type(u"سمك");
    host.Commit();

    CJXQPDF_Page page;
    page.Load(document.get(), document->GetPage(0));
    page.ParseContent();
    int joined = 0;
    for (const auto& object : page.GetObjects()) {
      // The page must hold nothing but text here, as the result of AsText is used without a test.
      const CJXQPDF_TextObject& text = *object->AsText();
      for (const uint32_t code : text.GetCharCodes()) {
        const CJXQ_WideString letter = text.GetFont()->UnicodeFromCharCode(code);
        // Counts a glyph as joined if the way from its code to its letter and back ends at another
        // code. The plain letter leads to the glyph of the letter standing alone, and the three
        // letters typed all join, so each must differ.
        joined += text.GetFont()->CharCodeFromUnicode(letter[0]) != code;
      }
    }
    EXPECT_EQ(joined, 3);
  }
}

// DejaVu Sans as a subset of another program. `texts` are those of its glyphs: "<0024> <0041>".
std::string AddSubset(test::PdfBuilder& pdf, const CJXQ_Font& face, int count, const std::string& texts) {
  // The count must be that of the pairs in `texts`, since the "beginbfchar" operator is told how
  // many follow.
  const std::string map =
      pdf.AddStream("", "1 begincodespacerange <0000> <FFFF> endcodespacerange " + std::to_string(count) +
                            " beginbfchar " + texts + " endbfchar");
  // The whole font program is embedded although the name has the prefix of a subset. The font can
  // thus draw far more letters than its "ToUnicode" names, which the tests below rely on.
  return pdf.Add(
      "<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+DejaVuSans/Encoding/Identity-H/ToUnicode " + map +
      "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+DejaVuSans/CIDSystemInfo"
      "<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/DW 600/FontDescriptor<</Type/FontDescriptor"
      "/FontName/ABCDEF+DejaVuSans/Flags 4/FontFile2 " +
      pdf.AddStream("", base::AsText(face.GetFontData())) + ">>>>]>>");
}

std::string Hex(std::u16string_view units) {
  std::string bytes;
  // The high byte goes first, as "ToUnicode" and two-byte codes want it: U+0041 becomes the bytes
  // 00 and 41.
  for (const char16_t unit : units) bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
  return base::ToHex(bytes);
}

// Leaves out what another font shows.
std::vector<uint32_t> CodesOfSubset(CJXQPDF_Document& document) {
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(0));
  page.ParseContent();
  // Sorted by x, so the order in which the glyphs were written doesn't matter. Only x is the key:
  // the text has to be a single line, and of two glyphs at the same x the later one stays.
  std::map<float, uint32_t> codes;
  for (const auto& object : page.GetObjects()) {
    const bool is_subset = object->AsText()->GetFont()->GetBaseFont() == "ABCDEF+DejaVuSans";
    // The test for the font is in the condition of the loop, so an object in another font is
    // passed over whole.
    for (int i = 0; is_subset && i < object->AsText()->CountItems(); ++i) {
      const pdf::TextItemInfo item = object->AsText()->GetItemInfo(i);
      if (item.code != pdf::kKerningCode)
        codes[object->AsText()->GetTextMatrix().Transform(item.origin).x] = item.code;
    }
  }
  std::vector<uint32_t> in_order;
  for (const auto& [x, code] : codes) in_order.push_back(code);
  return in_order;
}

// The letters stand on the page in the shapes that they have among their neighbours, from left to right.
TEST(TypedText, ArabicLettersTypedAgainLookAsTheyDidOnThePage) {
  const struct {
    const char* what;
    // Given from left to right, so the first shape is the last letter of the word as it is read.
    // U+FE96, U+FEF4 and U+FE91 are the final teh, the medial yeh and the initial beh.
    std::u16string shapes;
    bool are_named;  // by the font
    // The letter that is deleted and typed again, in its plain form. It belongs to the leftmost
    // shape.
    std::u16string_view last;
  } cases[] = {{"a font that knows its letters", u"\uFE96\uFEF4\uFE91", false, u"ت"},
               {"one that calls them by their shapes", u"\uFE96\uFEF4\uFE91", true, u"ت"},
               {"a lam and an alef in one", u"\uFEAA\uFEA3\uFEFB\uFEA9", false, u"د"}};
  CJXQ_Font face;
  face.LoadSubstitute({.name = u"DejaVu Sans"});
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string codes, names;
    for (const char16_t shape : c.shapes) {
      // The code of a shape is its glyph number in the face, because AddSubset makes a font with
      // Identity-H.
      const std::string code = Hex(std::u16string{static_cast<char16_t>(face.GlyphOfCode(shape))});
      codes += code;
      // "ToUnicode" gives either the shape itself or the plain letters behind it. The lam with
      // alef, U+FEFB, is one code with two letters in the latter case.
      names +=
          "<" + code + "> <" + Hex(c.are_named ? std::u16string{shape} : DecomposeUnicodeChar(shape)) + "> ";
    }
    test::PdfBuilder pdf;
    const std::string font = AddSubset(pdf, face, static_cast<int>(c.shapes.size()), names);
    pdf.AddPage("BT /F 12 Tf 50 500 Td <" + codes + "> Tj ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    const test::TestDocument document(pdf.Build());
    const std::vector<uint32_t> before = CodesOfSubset(*document);
    {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {52, 503});
      // End has to go to the end of the word in reading order, which is its left side. Backspace
      // then takes away the leftmost shape.
      host.Press(pdf::key::kEnd);
      host.Press(pdf::key::kBackSpace);
      host.Type(c.last);
      host.Commit();
    }
    // The deleted letter leaves its neighbour at the end of the word for a while, so the
    // neighbour's shape has to come back too. A letter that got another font is missing from the
    // list and fails the comparison as well.
    EXPECT_EQ(CodesOfSubset(*document), before);
  }
}

// Subsets often draw more letters than their "ToUnicode" has.
TEST(TypedText, WordsThatGetAnotherFontOfTheDocumentCanBeFound) {
  CJXQ_Font face;
  face.LoadSubstitute({.name = u"DejaVu Sans"});
  test::PdfBuilder pdf;
  // Only the glyph 0024 has a letter here, "A". None of the letters of "Room" is named, though the
  // embedded program has them.
  const std::string subset = AddSubset(pdf, face, 1, "<0024> <0041>");
  pdf.AddPage("BT /S 12 Tf 50 540 Td <0024> Tj /H 12 Tf 0 -40 Td (Room) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</S " + subset +
                  "/H<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
  const test::TestDocument document(pdf.Build());
  {
    host::ScriptedHost host(*document);
    host::SetContentEditing(host, true);
    // Three clicks select the line of "Room". Its baseline is 540 - 40 = 500, well below the "A"
    // in the subset.
    host.Click(0, {60, 503}, 0, /*times=*/3);
    ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kFont, .font_name = u"DejaVu Sans"}));
    host.Commit();
  }
  CJXQPDF_Page page;
  page.Load(document.get(), document->GetPage(0));
  page.ParseContent();
  // "Room" was drawn last, so it is taken to be the last object still.
  const CJXQPDF_TextObject& room = *page.GetObjects().back()->AsText();
  // Asking for "DejaVu Sans" must lead to the font that the document already has, in spite of the
  // prefix in its name.
  EXPECT_EQ(room.GetFont()->GetBaseFont(), "ABCDEF+DejaVuSans");
  std::u16string_view letters = u"Room";
  for (const uint32_t code : room.GetCharCodes()) {
    // Stops when there are more codes than letters, before the first letter of an empty view is
    // read. Too few codes are found by the check after the loop.
    ASSERT_FALSE(letters.empty());
    EXPECT_TRUE(room.GetFont()->IsCodeMappedTo(letters[0], code));
    letters.remove_prefix(1);
  }
  EXPECT_TRUE(letters.empty());
}

// Text in several fonts, each with its first letter as its name.
class MixedFonts {
 public:
  // The document is made first, from the initialiser list, because the host in the body works on
  // it.
  explicit MixedFonts(const std::string& content) : document_(MakePage(content)) {
    host = std::make_unique<host::ScriptedHost>(*document_);
    host->ChooseTextTool();
  }

  // The shown glyphs, each with the name of its font before it where that changes.
  std::string Shown() {
    // Writes what was typed and then ends the host before the page is read. The host is null from
    // here on, so this can be called once for each object, after the last edit.
    host->Commit();
    host.reset();
    CJXQPDF_Page page;
    page.Load(document_.get(), document_->GetPage(0));
    page.ParseContent();
    // The key is the negated y and then x in tenths, which sorts from top to bottom and from left
    // to right. A glyph at (50, 500) has the key (-500, 500). Tenths keep narrow neighbours apart
    // that whole units could merge.
    std::map<std::pair<int, int>, std::pair<std::string, char>> glyphs;
    for (const auto& object : page.GetObjects()) {
      const CJXQPDF_TextObject* const text = object->AsText();
      for (int i = 0; text && i < text->CountItems(); ++i) {
        const pdf::TextItemInfo item = text->GetItemInfo(i);
        const CJXQ_PointF at = text->GetTextMatrix().Transform(item.origin);
        // Blanks are left out, so "Over the " is shown as "Overthe".
        const bool is_shown = item.code != pdf::kKerningCode && item.code != ' ';
        if (is_shown)
          glyphs[{-static_cast<int>(at.y), static_cast<int>(at.x * 10)}] = {
              std::string(text->GetFont()->GetBaseFont()), static_cast<char>(item.code)};
      }
    }
    std::string shown, font;
    for (const auto& [place, glyph] : glyphs) {
      // `font` begins empty, so the first glyph gets the name of its font as well, but without a
      // blank before it.
      if (glyph.first != font) shown += (shown.empty() ? "" : " ") + glyph.first + ":";
      font = glyph.first;
      shown += glyph.second;
    }
    return shown;
  }

  std::unique_ptr<host::ScriptedHost> host;

 private:
  static std::string MakePage(const std::string& content) {
    test::PdfBuilder pdf;
    std::string fonts;
    // The first letter becomes the resource name, as in "/H 12 Tf", so no two of these fonts may
    // begin with the same one.
    for (const char* const name : {"Helvetica", "Times-Bold", "Symbol", "Wingdings"})
      fonts += std::string("/") + name[0] + " " +
               pdf.Add(std::string("<</Type/Font/Subtype/Type1/BaseFont/") + name + ">>");
    pdf.AddPage("BT " + content + " ET", "/MediaBox[0 0 400 600]/Resources<</Font<<" + fonts + ">>>>");
    return pdf.Build();
  }

  test::TestDocument document_;
};

// A line of a page keeps its height when taller letters are typed. New text has no such lines yet.
TEST(TypedText, NewLinesHaveRoomForTheirLettersAndBeginBelowEachOther) {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/MediaBox[0 0 400 600]");
  test::TestDocument document(pdf.Build());
  host::ScriptedHost host(*document);
  host::ChooseContentTool(host, host::ContentTool::NewText);
  host.Click(0, {50, 500});
  host.Type(u"1. Tea\n2. Figs ");
  // Changes the size for what is typed next, in the middle of the second line. "Ale" thereby
  // becomes a text of its own, which the map below finds under "A".
  ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 40}));
  host.Type(u"Ale");
  host::SetContentEditing(host, false);
  std::map<char16_t, CJXQ_FloatRect> boxes;  // by the first letter of a text
  for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects())
    if (object->IsText()) boxes[object->AsText()->GetUnicodeText()[0]] = object->GetPaintedBox();
  EXPECT_NEAR(boxes[u'1'].left, boxes[u'2'].left, 1);
  // The bottom of the first line has to be above the top of the letters of size 40, so the second
  // line must have moved down to make room for them.
  EXPECT_GT(boxes[u'1'].bottom, boxes[u'A'].top);
}

TEST(TypedText, AnXInABoxToTickLeavesTheWordsBesideIt) {
  const std::string table =
      "40 480 m 350 480 l S 40 520 m 350 520 l S 40 560 m 350 560 l S "
      "40 480 m 40 560 l S 200 480 m 200 560 l S 350 480 m 350 560 l S ";
  // Runs once without rules and once in a table whose lower left cell, from 40 to 200 and from 480
  // to 520, holds both boxes and their words.
  for (const std::string& rules : {std::string(), table}) {
    SCOPED_TRACE(rules);
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    pdf.AddPage(rules +
                    "50 500 9 9 re S 90 500 9 9 re S BT /F 10 Tf 63 501 Td (yes) Tj 40 0 Td (no) Tj "
                    "110 40 Td (Paid) Tj -163 0 Td (Name) Tj ET",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    const test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host::ChooseContentTool(host, host::ContentTool::NewText);
    // Inside the second box, which reaches from (90, 500) to (99, 509). The "X" must begin at the
    // click, at 92, while "no" stays at 63 + 40 = 103.
    host.Click(0, {92, 504});
    host.Type(u"X");
    host::SetContentEditing(host, false);
    // The keys are whole texts, so a word that was split or merged with the "X" is missing and
    // fails the check, as one that moved does.
    std::map<std::u16string, float> places;
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects())
      if (object->IsText()) places[object->AsText()->GetUnicodeText()] = object->AsText()->GetTextMatrix().e;
    using testing::FloatNear;
    using testing::Pair;
    EXPECT_THAT(places,
                testing::IsSupersetOf({Pair(u"yes", FloatNear(63, 0.1f)), Pair(u"X", FloatNear(92, 0.1f)),
                                       Pair(u"no", FloatNear(103, 0.1f))}));
  }
}

TEST(TypedText, TallerLettersOfAnotherFontMoveNoFormAndStandOnItsRules) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  pdf.AddPage("100 500 m 300 500 l S BT /F 10 Tf 50 502 Td (Name) Tj 0 -20 Td (Street) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  for (const std::u16string_view name : {u"山田", u"สมชาย"}) {
    SCOPED_TRACE(Utf16ToUtf8String(name));
    const test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host::ChooseContentTool(host, host::ContentTool::NewText);
    host.Click(0, {110, 507});
    host.Type(name);
    // The loops that follow undo every step and redo it. The heights checked below are thus those
    // that redo restores, and not just those of the first typing.
    host.Commit();
    while (host.CanUndo()) host.Undo();
    while (host.CanRedo()) host.Redo();
    host::SetContentEditing(host, false);
    std::map<char16_t, float> heights;
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects()) {
      const CJXQPDF_TextObject* const text = object->AsText();
      // The rule is the only object that isn't text, and it is kept under "_". A text that is
      // missing reads as 0 in the checks below and fails them.
      heights[text ? text->GetUnicodeText()[0] : u'_'] =
          text ? text->GetTextMatrix().f : object->GetPaintedBox().Center().y;
    }
    EXPECT_NEAR(heights[u'_'], 500, 0.1);
    EXPECT_NEAR(heights[u'S'], 482, 0.1);
    // The new name belongs on the line of "Name", whose baseline is 502. The room of 1.5 allows
    // for the metrics of different fonts but not for a shift to the rule's other side.
    EXPECT_NEAR(heights[name[0]], 502, 1.5) << "whichever font is installed";
  }
}

// Pages that are turned don't begin at 0 for those who read them.
TEST(TypedText, NewLettersStayOnThePageAndFillIt) {
  const struct {
    const char* what;
    const char* page;
    // In the page's own coordinates, before it is turned. On the page with /Rotate 90, (50, 250)
    // is seen at 250 from the left and 600 - 50 = 550 from the foot, the same place as in the
    // first case.
    CJXQ_PointF at;
    const char16_t* above;  // the date
    // The date and the sentence, which has to break once, make three lines. The two lines of the
    // address make five.
    size_t lines;
  } cases[] = {{"a date", "/MediaBox[0 0 400 600]", {250, 550}, u"", 3},
               {"a date on a turned page", "/Rotate 90/MediaBox[0 0 600 400]", {50, 250}, u"", 3},
               {"a date below an address", "/MediaBox[0 0 400 600]", {50, 550}, u"Ida\nLane 4\n", 5},
               {"the foot of the page", "/MediaBox[0 0 400 600]", {50, 22}, u"", 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    pdf.AddPage("", c.page);
    test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host::ChooseContentTool(host, host::ContentTool::NewText);
    host.Click(0, c.at);
    host.Type(c.above);
    host.Type(u"3 May");
    ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 2}));
    host.Type(u"\n");
    ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 0}));
    host.Type(u"We would like to thank all of you who came to our feast on the green");
    host::SetContentEditing(host, false);
    CJXQPDF_Page& page = *host.OpenPage(0).PageViewGetPDFPage();
    std::set<float> lines;
    for (const auto& object : page.GetObjects()) {
      EXPECT_TRUE(page.GetBBox().ContainsRect(object->GetPaintedBox()));
      const CJXQ_PointF position = object->AsText()->GetPosition();
      // On the turned page, which is 600 wide before turning, a line that is read across keeps its
      // x, so lines are told apart by x there. Rounding makes one line of texts whose positions
      // differ by a fraction.
      lines.insert(std::round(page.GetBBox().Width() > 400 ? position.x : position.y));
    }
    EXPECT_EQ(lines.size(), c.lines);
  }
}

// Two paragraphs of one line each, unless another one or the margin tells that their lines are full.
TEST(TypedText, SentencesThatFillTheirLinesAreOneParagraph) {
  const struct {
    const char* what;
    std::string below, page_width;
    // True if both sentences are expected to flow as one paragraph.
    bool is_full;
  } cases[] = {
      {"short lines", "", "400", false},
      {"a wide paragraph below", "0 -30 Td (The miller has a boat there) Tj (and a goat.) '", "400", true},
      {"a narrow page", "", "260", true},
      {"a narrow page with a list of sentences", "(Otto met Ida and Anna.) '", "260", false},
  };
  // The names are bound by position, so they must follow the order of the fields above.
  for (const auto& [what, below, page_width, is_full] : cases) {
    SCOPED_TRACE(what);
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    pdf.AddPage(
        "BT /F 12 Tf 14 TL 50 500 Td (We all met behind the mill.) Tj (Nobody was late for the feast.) ' " +
            below + " ET",
        "/MediaBox[0 0 " + page_width + " 600]/Resources<</Font<</F " + font + ">>>>");
    test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {50.5f, 503});
    host.Type(u"As we all know: ");
    host.Commit();
    std::u16string beginnings;  // of lines
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects()) {
      const CJXQPDF_TextObject& text = *object->AsText();
      // The lines begin at 50, so this takes the texts at the left side only.
      if (text.GetPosition().x < 51) beginnings += text.GetUnicodeText()[0];
    }
    // The typed words lengthen the first line. In one paragraph "Nobody" is then pushed away from
    // the start of its line, while as a paragraph of its own it stays at the left side.
    EXPECT_EQ(beginnings.find(u'N') == beginnings.npos, is_full);
  }
}

// Applications save and read pages while somebody types.
TEST(TypedText, GoesOnAfterPagesWereWritten) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  pdf.AddPage("BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  test::TestDocument document(pdf.Build());
  host::ScriptedHost host(*document);
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  host::SetContentEditing(host, true);
  host.Click(0, {50.5f, 503});
  for (const char16_t letter : {u'Z', u'e', u'b', u'u'}) {
    // Writes before each letter, the first time with nothing edited yet. The caret and the text
    // being edited must outlast this.
    manager.WriteEditedPages();
    host.Type(std::u16string_view(&letter, 1));
  }
  manager.WriteEditedPages();
  // Read without a commit, so it is the last call of WriteEditedPages that must have put the
  // letters into the document.
  EXPECT_EQ(SeenText(*document), u"ZebuOver the hills");
  while (host.Undo()) continue;
  // Undo changes what the host holds, and SeenText reads the document, so the pages have to be
  // written again.
  manager.WriteEditedPages();
  EXPECT_EQ(SeenText(*document), u"Over the hills");
}

TEST(TypedText, FillsTheColumnWhereItWasBegunHoweverItIsAligned) {
  using enum pdf::TextAlignment;
  const struct {
    const char* what;
    const char* content;
    float left;
    // The column reaches from the click to 50 units before the right side of the page, at 350. Its
    // middle is (55 + 350) / 2 = 202.5 on the empty page and (210 + 350) / 2 = 280 beside the
    // other column.
    std::map<pdf::TextAlignment, float> places;  // of the left side, the middle and the right side
  } cases[] = {
      {"an empty page", "", 55, {{Left, 55}, {Centre, 202.5f}, {Right, 350}}},
      {"the second column",
       "BT /F 10 Tf 14 TL 50 528 Td (Over the hills and far away) Tj T* (the zebus graze all day) Tj T* "
       "(and sleep in the sun) Tj T* (until it is low) Tj ET",
       210,
       {{Left, 210}, {Centre, 280}, {Right, 350}}}};
  const auto set = [](host::ScriptedHost& host, pdf::TextAlignment alignment) {
    // A failed ASSERT leaves only this lambda, and the test goes on with the next step.
    ASSERT_TRUE(
        host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = static_cast<int>(alignment)}));
  };
  for (const auto& c : cases) {
    for (const auto& [alignment, place] : c.places) {
      // The alignment is changed before, within and after the word, and the place must be the same
      // each time.
      for (const char16_t* const typed_before : {u"", u"Zeb", u"Zebu"}) {
        SCOPED_TRACE(std::string(c.what) + std::to_string(static_cast<int>(alignment)) +
                     Utf16ToUtf8String(typed_before));
        test::PdfBuilder pdf;
        const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
        pdf.AddPage(c.content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
        const test::TestDocument document(pdf.Build());
        host::ScriptedHost host(*document);
        host::ChooseContentTool(host, host::ContentTool::NewText);
        host.Click(0, {c.left, 500});
        // Another alignment is set first and then the one wanted, so that the text has to come
        // back from a different place: from the middle for the right side, and from the right side
        // otherwise.
        host.Type(typed_before);
        set(host, alignment == Right ? Centre : Right);
        set(host, alignment);
        // Types what is left of the word: "u" after "Zeb", and nothing after "Zebu", as substr
        // allows a start at the very end.
        host.Type(std::u16string_view(u"Zebu").substr(std::u16string_view(typed_before).size()));
        host::SetContentEditing(host, false);
        const CJXQ_FloatRect box =
            host.OpenPage(0).PageViewGetPDFPage()->GetObjects().back()->GetPaintedBox();
        EXPECT_NEAR(alignment == Left ? box.left : alignment == Right ? box.right : box.Center().x, place, 4);
      }
    }
  }
}

TEST(TypedText, BelowACentredTitleFillsItsLines) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // "Zebu" is about 27.4 units wide at size 12, so from 186.3 its middle is at 200, that of the
  // page. "Gnu" stands at (50, 50) and shows where the page's left margin is.
  pdf.AddPage("BT /F 12 Tf 186.3 500 Td (Zebu) Tj -136.3 -450 Td (Gnu) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const test::TestDocument document(pdf.Build());
  host::ScriptedHost host(*document);
  host::SetContentEditing(host, true);
  host.Click(0, {200, 503});
  host.Press(pdf::key::kEnd);
  host.Type(u"\nIt");
  ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 0}));
  host.Type(u" lives with the gnu, the ox and the ibex");
  host::SetContentEditing(host, false);
  std::set<float> lines;
  for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects())
    lines.insert(std::round(object->AsText()->GetPosition().y));
  // The title, the sentence in a single line, and "Gnu" at the foot. If the sentence kept to the
  // narrow width of the title, it would break and there would be more lines.
  EXPECT_EQ(lines.size(), 3) << "with that at the foot";
}

TEST(TypedText, AlignedBelowOthersStaysBetweenTheirSidesUnlessItIsNew) {
  const struct {
    const char* what;
    const char* content;
    CJXQ_PointF click;
    const char16_t* typed;
    std::vector<int> alignments;
    // Where the leftmost line must begin. The invitation keeps to the left side of its longest
    // line, 144.6, while the new line goes to the margin at 50 and not to the date at 327.3.
    float left;
  } cases[] = {{"the last line of an invitation",
                "BT /F 12 Tf 144.6 200 Td (Over the hills and far) Tj 12.7 -14 Td (the zebus graze) Tj "
                "31.4 -14 Td (Gnu) Tj ET",
                {200, 175},
                u"",
                {0},
                144.6f},
               {"a new line below a date",
                "BT /F 12 Tf 327.3 172 Td (Gnu) Tj -277.3 -122 Td (Gnu) Tj ET",
                {340, 175},
                u"\nZebu",
                {2, 0},
                50}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    pdf.AddPage(c.content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    const test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host::SetContentEditing(host, true);
    host.Click(0, c.click);
    host.Press(pdf::key::kEnd);
    host.Type(c.typed);
    // Applied one after the other, so the second case must get back to the left after the
    // alignment before it.
    for (const int alignment : c.alignments)
      ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = alignment}));
    host::SetContentEditing(host, false);
    std::vector<float> lefts;  // of the lines from there on
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects()) {
      const CJXQ_PointF place = object->AsText()->GetPosition();
      // Takes the clicked line at 172 and what is below it. The other lines of the invitation, at
      // 200 and 186, and the "Gnu" at 50 are outside.
      if (place.y < 173 && place.y > 100) lefts.push_back(place.x);
    }
    // The minimum of an empty range is undefined, so this has to stop the test first.
    ASSERT_FALSE(lefts.empty());
    EXPECT_NEAR(std::ranges::min(lefts), c.left, 1);
  }
}

TEST(TypedText, LooksLikeTheTextThatItBelongsTo) {
  using Host = host::ScriptedHost;
  const struct {
    const char* what;
    const char* content;
    // Only puts the caret or the selection in place. The loop below types the "Z" for all cases.
    void (*edit)(Host& host);
    const char* shown;
  } cases[] = {
      {"over a word", "/H 12 Tf 50 500 Td (Over the ) Tj /T 12 Tf (hills) Tj",
       [](Host& host) {
         // "Over the " is about 49.4 units wide, so "hills" begins near 99.4 and the click falls
         // on its first letter.
         host.Click(0, {101, 503}, 0, /*times=*/2);
       },
       "Helvetica:Overthe Times-Bold:Z"},
      {"for a deleted word", "/H 12 Tf 50 500 Td (Over the ) Tj /T 12 Tf (hills) Tj",
       [](Host& host) {
         // With the word gone, only blanks and text in Helvetica are left beside the caret, yet
         // the "Z" must still get the font of the deleted word.
         host.Click(0, {101, 503}, 0, /*times=*/2);
         host.Press(pdf::key::kDelete);
       },
       "Helvetica:Overthe Times-Bold:Z"},
      {"at the start of an item", "/S 12 Tf 50 500 Td (\\267 ) Tj /H 12 Tf (hills) Tj",
       [](Host& host) {
         // The bullet and its blank end near 58.5, so the caret stands where both fonts meet. The
         // "Z" must take that of the words and not that of the bullet.
         host.Click(0, {59, 503});
       },
       "Symbol:\xB7 Helvetica:Zhills"},
      {"over a word behind a box", "/W 12 Tf 50 500 Td (q) Tj /H 12 Tf (hills) Tj",
       [](Host& host) {
         // There is no blank between the box and the word, but the two clicks must select "hills"
         // alone and leave the "q" as it is.
         host.Click(0, {75, 503}, 0, /*times=*/2);
       },
       "Wingdings:q Helvetica:Z"},
      {"in the text that was clicked with Shift",
       "/H 12 Tf 50 500 Td (Over the hills) Tj /T 12 Tf 0 -200 Td (Far away) Tj",
       [](Host& host) {
         host.Click(0, {60, 503});
         // The second text has its baseline at 300. The click must move the caret there and not
         // select all from the first click on, or the "Z" would replace the upper text.
         host.Click(0, {50.5, 303}, pdf::kShiftKey);
       },
       "Helvetica:Overthehills Times-Bold:ZFaraway"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    MixedFonts page(c.content);
    c.edit(*page.host);
    page.host->Type(u"Z");
    EXPECT_EQ(page.Shown(), c.shown);
  }
}

}  // namespace
