/*
 * Checks what loaded fonts answer about glyphs, advances, boxes and text, for simple, composite
 * and Type 3 fonts. Each test of the class `Fonts` writes a font dictionary as PDF source, adds it
 * to an in-memory document and asks the resulting font questions; streams go in first, so that the
 * dictionary can refer to them by object number. That order matters where a test spells a number
 * out. Many expected glyph names and widths come from the substitute faces that the font loader
 * picks, so they hold only with those faces installed. The last test needs no document: it puts a
 * TrueType file together in memory and measures its glyph.
 */
#include "pdf/font/fonts/pdf_font.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/type3_font.h"
#include "testing/test_document.h"

namespace {

using namespace std::literals;

// Fonts keep plain pointers to their document and dictionary, so `document_` must outlive them. It
// does: the fonts are locals of the test bodies, and the member goes only after the body has
// ended.
class Fonts : public testing::Test {
 protected:
  // `entries` is pasted between the brackets of a dictionary unchecked, so a test can also pass
  // malformed source. Nothing is filled in, not even a subtype.
  std::shared_ptr<CJXQPDF_Font> Load(const std::string& entries) {
    return document_->LoadFont(document_.Add("<<" + entries + ">>")->GetDict());
  }

  // Adds the data as a stream and returns a reference such as "3 0 R", ready to be pasted into a
  // dictionary. The view carries its length, so zero bytes survive.
  std::string Stream(std::string_view data) {
    return std::to_string(document_.Add(NewPdfStream(base::ToBytes(base::AsBytes(data))))->GetObjNum()) +
           " 0 R";
  }

  // The program of the installed face that stands in for `name`.
  std::string Program(std::u16string name) {
    CJXQ_Font face;
    face.LoadSubstitute({.name = std::move(name)});
    return Stream(base::AsText(face.GetFontData()));
  }

  // `descendant` becomes the inside of the one dictionary in "DescendantFonts"; a text that closes
  // and reopens the brackets makes it two.
  std::shared_ptr<CJXQPDF_Font> LoadCid(const std::string& entries, const std::string& descendant) {
    return Load("/Subtype/Type0" + entries + "/DescendantFonts[<<" + descendant + ">>]");
  }

  // The name is asked of the glyph's own face, not of the font's: a glyph number from a fallback
  // means nothing in the font's face.
  static std::string GlyphName(const CJXQPDF_Font& font, uint32_t code) {
    const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
    return glyph.face->NameOfGlyph(glyph.index);
  }

  test::TestDocument document_;
};

TEST_F(Fonts, SimpleFontsGiveGlyphTextAndAdvance) {
  // The descriptor is left open here: each case that uses this text adds its "Flags" and the
  // closing brackets.
  const std::string true_type = "/Subtype/TrueType/FontDescriptor<</FontFile2 " + Program(u"Arial");
  const std::string type1 = "/FontDescriptor<</Flags 4/FontFile " + Program(u"Symbol") + ">>";
  struct Case {
    std::string entries;
    uint8_t code;
    std::string_view glyph;
    std::u16string_view text;
    int advance;
  };
  // Some cases show a rule. Differences from -2 put x and y at -2 and -1, which are no codes, so
  // code 0 is Aring. A "LastChar" of 65 cuts the widths short, so B gets the "MissingWidth" 7
  // although the array holds 20. The text F70A 0041 starts with a private-use unit, so only that
  // unit is kept, as U+0E48. With flags 32 the code 0xE4 is read by WinAnsi, with flags 4 the byte
  // 0x8A finds the same letter through the face. A program of rubbish leaves the substitute in
  // charge.
  const Case cases[] = {
      {"/BaseFont/Helvetica", 0x27, "quoteright", u"’", 222},
      {"/BaseFont/Arial,Bold/Encoding/WinAnsiEncoding", 0x80, "Euro", u"€", 556},
      {"/BaseFont/Times-Roman/Encoding/MacRomanEncoding", 0xDE, "fi", u"ﬁ", 556},
      {"/BaseFont/Courier/Encoding<</Differences[-2/x/y/Aring 255/z/w]>>", 0, "Aring", u"Å", 600},
      {"/BaseFont/Symbol/Encoding/WinAnsiEncoding", 'a', "alpha", u"α", 631},
      {"/Subtype/TrueType/BaseFont/SymbolMT/Encoding/WinAnsiEncoding", 0xB7, "bullet", u"•", 460},
      {"/BaseFont/ZapfDingbats", '4', "a20", u"✔", 846},
      {"/Subtype/TrueType/BaseFont/Wingdings-Regular/Encoding/WinAnsiEncoding/FirstChar 252/Widths[786]",
       0xFC, "uni2713", u"ü", 786},
      {"/BaseFont/Unknown/FirstChar 65/Widths[10 20]", 'B', "B", u"B", 20},
      {"/BaseFont/Unknown/FirstChar 65/LastChar 65/Widths[10 20]/FontDescriptor<</MissingWidth 7>>", 'B', "B",
       u"B", 7},
      {"/BaseFont/Unknown/FontDescriptor<</Flags 65568>>", 'i', "I", u"i", 278},  // all capitals
      {"/BaseFont/Unknown/FontDescriptor<</FontFile " + Stream("rubbish") + ">>", 'A', "A", u"A", 667},
      {"/BaseFont/Helvetica/ToUnicode " + Stream("beginbfchar <41> <F70A0041> endbfchar"), 'A', "A",
       u"\u0E48", 667},
      {"/BaseFont/Unknown" + type1, 'b', "beta", u"β", 549},
      {true_type + "/Flags 32>>/Encoding/WinAnsiEncoding", 0xE4, "adieresis", u"ä", 556},
      {true_type + "/Flags 32>>/Encoding<</Differences[1/rcaron]>>", 1, "rcaron", u"ř", 333},
      {true_type + "/Flags 4>>", 0x8A, "adieresis", u"ä", 556},
  };
  // The trace prints the entries of a failing case, since all cases share the same three checks.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.entries);
    const auto font = Load(c.entries);
    EXPECT_EQ(GlyphName(*font, c.code), c.glyph);
    EXPECT_EQ(std::u16string(font->UnicodeFromCharCode(c.code)), c.text);
    EXPECT_EQ(font->GetCharAdvance(c.code), c.advance);
  }
}

TEST_F(Fonts, DescriptorsAreMended) {
  // An ascent of 4000 is not believed, and a descent given as positive, 50, is turned to -50.
  const auto font =
      Load("/BaseFont/CambriaMath/FontDescriptor<</Ascent 4000/Descent 50/FontBBox[0 -1 9 9]>>");
  EXPECT_EQ(font->GetAscent(), 950);
  EXPECT_EQ(font->GetDescent(), -50);
  // These values are in units of 2048 to the em: 1950 * 1000 / 2048 = 952 and -550 * 1000 / 2048 =
  // -268, both cut towards zero.
  const auto in_2048ths =
      Load("/BaseFont/Helvetica/FontDescriptor<</Ascent 1950/Descent -550/FontBBox[0 -1 9 9]>>");
  EXPECT_EQ(in_2048ths->GetAscent(), 952);
  EXPECT_EQ(in_2048ths->GetDescent(), -268);
  // With no descriptor at all the box still has to be filled, here beyond 700 above and 200 below
  // the baseline.
  const pdf::GlyphBox box = Load("/BaseFont/Helvetica")->GetFontBBox();
  EXPECT_TRUE(box.top > 700 && box.bottom < -200);
}

TEST_F(Fonts, StockFontsEncodeWesternText) {
  // The name is not that of a standard font itself, but is accepted for one. In WinAnsi the euro
  // is the byte 0x80, and the width is the sum of the digit, the space and the euro.
  const auto font = GetStockStandardFont("Arial");
  EXPECT_EQ(font->EncodeText(u"5 €"), "5 \x80");
  EXPECT_EQ(font->GetTextWidth("5 \x80"), 556 + 278 + 556);
  EXPECT_FALSE(font->IsUnicodeMissing(u'é'));
  EXPECT_TRUE(font->IsUnicodeMissing(u'中'));
}

TEST_F(Fonts, CidWidthsTakeTheFirstRange) {
  // The ranges overlap: CID 12 lies in all three and takes 1 from the first, CID 14 takes 300 from
  // 10 to 20, and CID 21 is left to 5 to 30 with 400. The range from 70000 is beyond 16 bits and
  // must not wrap round to CID 4464, which keeps the default 999.
  const auto font = LoadCid("/Encoding/Identity-V",
                            "/DW 999/W[12[1 2] 10 20 300 5 30 400 70000 70001 5] /W2[5[-700 50 80]]");
  const std::pair<uint16_t, int> widths[] = {{4, 999},  {5, 400},  {10, 300},
                                             {12, 1},   {13, 2},   {14, 300},
                                             {21, 400}, {31, 999}, {70000 & 0xFFFF, 999}};
  for (const auto& [cid, width] : widths) EXPECT_EQ(font->GetCharAdvance(cid), width) << cid;
  const CJXQPDF_CIDFont& cid_font = *font->AsCIDFont();
  // "W2" gives CID 5 its vertical advance -700 and its origin (50, 80). CID 4 has no entry and
  // gets the defaults: advance -1000, height 880 and half its width, 999 / 2 = 499.
  EXPECT_EQ(cid_font.GetVertWidth(5), -700);
  EXPECT_EQ(cid_font.GetVertOrigin(5).y, 80);
  EXPECT_EQ(cid_font.GetVertWidth(4), -1000);
  EXPECT_EQ(cid_font.GetVertOrigin(4).x, 499);
  EXPECT_EQ(cid_font.GetVertOrigin(4).y, 880);
}

TEST_F(Fonts, MalformedCompositeFontsDoNotLoad) {
  // The brackets in the second argument close and reopen the dictionary, so the array has two
  // descendants. The second font has a number where a CMap name or stream belongs.
  EXPECT_EQ(LoadCid("/Encoding/Identity-H", ">><<"), nullptr);
  EXPECT_EQ(LoadCid("/Encoding 7", ""), nullptr);
}

TEST_F(Fonts, CidToGidMapEndsWithItsStream) {
  // The map has two bytes for each CID. CID 0 gets glyph 0, CID 1 gets 0x24, and CID 2 has only
  // one byte left, which is no entry.
  const auto font = LoadCid("/Encoding/Identity-H", "/FontDescriptor<</FontFile2 " + Program(u"Arial") +
                                                        ">>/CIDToGIDMap " + Stream("\0\0\0\x24\0"sv));
  EXPECT_EQ(GlyphName(*font, 1), "A");
  EXPECT_EQ(font->GlyphForCharCode(2).index, pdf::kNoGlyph);
  // Without "ToUnicode" the code is sought through the face and back through the map. No CID leads
  // to the glyph of B, and CID fonts answer 0 for that.
  EXPECT_EQ(font->CharCodeFromUnicode('A'), 1u);
  EXPECT_EQ(font->CharCodeFromUnicode('B'), 0u);
}

TEST_F(Fonts, SubsetsAreWrittenWithTheFormThatTheyHave) {
  const std::string japanese = "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)>>";
  // Without a font program, the collection alone decides which CIDs stand for the character, and
  // two of those below 1000 do.
  const auto any = LoadCid("/Encoding/Identity-H", japanese);
  std::vector<uint32_t> forms;  // half-width, full-width, ...
  for (uint32_t cid = 1; cid < 1000; ++cid) {
    if (any->UnicodeFromCharCode(cid) == u"あ") forms.push_back(cid);
  }
  ASSERT_EQ(forms.size(), 2u);
  // Zeros for every CID up to the second form, whose low byte is the last one: only this form has
  // a glyph in the subset. The search must pass over the first form, although it means the same
  // character.
  std::string glyphs(2 * (forms[1] + 1), '\0');
  glyphs.back() = '\x24';
  const auto subset =
      LoadCid("/Encoding/Identity-H", japanese + "/FontDescriptor<</FontFile2 " + Program(u"Arial") +
                                          ">>/CIDToGIDMap " + Stream(glyphs));
  EXPECT_EQ(subset->CharCodeFromUnicode(u'あ'), forms[1]);
}

TEST_F(Fonts, CjkSubstitutesTurnBracketsInVerticalWriting) {
  struct Case {
    std::string cmap;
    std::string_view bytes;  // an opening parenthesis and an ideograph
    char16_t ideograph;
  };
  const Case cases[] = {
      {"GBK-EUC", "\xA3\xA8\xD6\xD0", u'中'},   {"UniGB-UTF16", "\xFF\x08\x4E\x2D", u'中'},
      {"ETenms-B5", "\xA1\x5D\xA4\xA4", u'中'}, {"90ms-RKSJ", "\x81\x69\x93\xFA", u'日'},
      {"KSCms-UHC", "\xA3\xA8\xC7\xD1", u'한'},
  };
  for (const Case& c : cases) {
    for (const bool vertical : {false, true}) {
      const std::string name = c.cmap + (vertical ? "-V" : "-H");
      SCOPED_TRACE(name);
      const auto font = LoadCid("/Encoding/" + name, "/BaseFont/Missing");
      size_t offset = 0;
      // Each read moves `offset` on, so the bracket has to be read before the ideograph. Turned by
      // a quarter, the bracket is wider than it is tall.
      const pdf::GlyphBox bracket = font->GetCharBox(font->ReadNextCharCode(c.bytes, offset));
      EXPECT_EQ(bracket.right - bracket.left > bracket.top - bracket.bottom, vertical);
      const uint32_t code = font->ReadNextCharCode(c.bytes, offset);
      EXPECT_EQ(font->GlyphForCharCode(code).index, font->GetFace().GetServiceGlyph(c.ideograph));
      EXPECT_EQ(font->CharCodeFromUnicode(c.ideograph), code);
    }
  }
}

// Other programs know only the collection's own.
TEST_F(Fonts, LettersThatTheCollectionLacksHaveNoCode) {
  // The first character belongs to the collection and its code is its own UTF-16 unit. The second
  // is outside it, so 0 is expected even if a substitute face could draw it.
  for (const char* const cmap : {"UniGB-UCS2-H", "UniGB-UTF16-H"}) {
    const auto font = LoadCid("/Encoding/" + std::string(cmap), "/BaseFont/Missing");
    EXPECT_EQ(font->CharCodeFromUnicode(u'中'), 0x4E2Du) << cmap;
    EXPECT_EQ(font->CharCodeFromUnicode(u'한'), 0u) << cmap;
  }
}

TEST_F(Fonts, TrueTypeWithAChineseNameReadsGbk) {
  // The name holds bytes outside ASCII. The font then reads D6 D0 as one two-byte code in spite of
  // its WinAnsi entry, while A stays a single byte.
  const auto font = Load("/Subtype/TrueType/BaseFont/#CB#CE#CC#E5/Encoding/WinAnsiEncoding");
  EXPECT_EQ(font->DecodeText("A\xD6\xD0"), u"A中");
  EXPECT_EQ(font->GetTextWidth("A\xD6\xD0"), 1500);
  EXPECT_EQ(font->GetFace().GetFamilyName(), u"Noto Serif CJK SC");
}

TEST_F(Fonts, ThreadsAgreeOnFallbackGlyphs) {
  // Code 1 stands for U+4E00, so code n stands for 0x4DFF + n. The named face is a Latin one, and
  // four threads ask for the same glyphs while fallbacks are still being found.
  const auto font =
      LoadCid("/Encoding/Identity-H/ToUnicode " + Stream("beginbfrange <0001> <0200> <4E00> endbfrange"),
              "/BaseFont/Arial");
  std::atomic<int> wrong = 0;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (uint32_t code = 1; code <= 0x200; ++code) {
        const pdf::FontGlyph glyph = font->GlyphForCharCode(code);
        wrong +=
            glyph.index != glyph.face->GetServiceGlyph(0x4DFF + code) || font->GetCharBox(code).right <= 0;
      }
    });
  }
  // Destroying the threads joins them, so `wrong` is final when it is read.
  threads.clear();
  EXPECT_EQ(wrong, 0);
}

TEST_F(Fonts, Type3GlyphsGoThroughTheFontMatrix) {
  // The matrix makes one glyph unit 10/1000 em and turns y over. A lies below "FirstChar" and
  // takes its advance from its own d1 operator, 50 * 10 = 500; code 255 takes 70 * 10 from the
  // widths, and the 80 would belong to code 256.
  const auto font = Load(
      "/Subtype/Type3/FontMatrix[0.01 0 0 -0.01 0 0]/FirstChar 255/Widths[70 80]"
      "/Encoding<</Differences[65/a65/B 255/B]>>/CharProcs<</a65 " +
      Stream("50 0 0 0 40 30 d1 1 2 3 4 re f") + "/B " + Stream("60 0 d0 1 2 3 4 re f") + ">>");
  EXPECT_EQ(font->GetCharAdvance('A'), 500);
  EXPECT_EQ(font->GetCharAdvance(255), 700);
  // A declares its box with d1: 40 by 30 becomes 400 by -300. B has only d0, so its box is that of
  // the rectangle drawn, x from 1 to 4 and y from 2 to 6.
  EXPECT_EQ(font->GetCharBox('A'), (pdf::GlyphBox{0, 0, 400, -300}));
  EXPECT_EQ(font->GetCharBox('B'), (pdf::GlyphBox{10, -20, 40, -60}));
  // This measures what is drawn and ignores the box that d1 declares.
  EXPECT_EQ(font->AsType3Font()->MeasureGlyphInkBox('A'), (CJXQ_FloatRect{10, 40, -60, -20}));
  EXPECT_EQ(font->DecodeText("A\xFF"), u"AB");
  EXPECT_EQ(font->AsType3Font()->LoadGlyph('C'), nullptr);
}

TEST_F(Fonts, TextIsWrittenWithCodesThatAreAsWideAsTheirGlyphs) {
  // Codes 97, by the program's own encoding, and 98, by the Differences, both mean alpha, whose
  // glyph is 631 wide. The first code whose declared width agrees is chosen: 98 if 97 claims 999,
  // else 97.
  const std::string entries =
      "/BaseFont/Own/Encoding<</Differences[98/alpha]>>/FontDescriptor<</Flags 4/FontFile " +
      Program(u"Symbol") + ">>/FirstChar 97/Widths";
  EXPECT_EQ(Load(entries + "[999 631]")->CharCodeFromUnicode(u'α'), 98u);
  EXPECT_EQ(Load(entries + "[631 631]")->CharCodeFromUnicode(u'α'), 97u);
}

TEST_F(Fonts, Type3GlyphsNamedByTheCodesOfTexAreLigaturesInTextFonts) {
  const struct {
    const char *stop, *width;  // the code of "." and the width of the glyph 12
    char16_t unit;
  } cases[] = {{"46/.", "50", u'\uFB01'}, {"58/:", "50", 12}, {"46/.", "30", 12}};
  // The name of code 12 is "#0C" once the escape #23 is read. The widths run from code 12 to i,
  // with zeros between. Only the first case gives fi: the full stop is at 46 and the glyph is
  // wider than i, 50 against 30. Each other case changes one of these, and the code stands for
  // itself.
  for (const auto& c : cases) {
    std::string between;
    for (int code = 13; code < 'i'; ++code) between += " 0";
    const auto font =
        Load("/Subtype/Type3/FontMatrix[0.01 0 0 0.01 0 0]/FirstChar 12/Widths[" + std::string(c.width) +
             between + " 30]/Encoding<</Differences[12/#230C " + c.stop + " 97/a/b/c/d/e/f/g/h/i]>>");
    EXPECT_EQ(font->DecodeText("\f"), std::u16string(1, c.unit)) << c.stop;
  }
}

TEST_F(Fonts, Type3GlyphsNamedByNumbersAreAsciiIfAllAre) {
  // Names 76 and 97 are read as L and a if no other name speaks against it; .notdef does not. A
  // single letter name among them does, and then codes 1 and 3 have no text.
  for (const auto& [names, text] : {std::pair("/76/.notdef/97", u"L\2a"), std::pair("/76/a/97", u"\1a\3")}) {
    const auto font = Load("/Subtype/Type3/FontMatrix[0.01 0 0 0.01 0 0]/Encoding<</Differences[1" +
                           std::string(names) + "]>>");
    EXPECT_EQ(font->DecodeText("\1\2\3"), text) << names;
    // `DecodeText` lets a code without text stand for itself, so only this call tells whether code
    // 3 is really mapped.
    EXPECT_EQ(font->HasUnicodeFor(3), text[0] == 'L');
  }
}

TEST_F(Fonts, Type3GlyphsWithoutNamesAreOnlyWhatTheFontSays) {
  // The names g0, g41 and g42 say nothing of characters. With a "ToUnicode" map, only what it
  // lists has a code; without one, code 0x41 is taken for A.
  const std::string codes = "/Subtype/Type3/Encoding<</Differences[32/g0 65/g41/g42]>>";
  const auto font = Load(codes + "/ToUnicode " + Stream("beginbfchar <41> <0042> endbfchar"));
  EXPECT_EQ(font->CharCodeFromUnicode('B'), 0x41U);
  EXPECT_EQ(font->CharCodeFromUnicode('A'), pdf::kNoCharCode);
  EXPECT_EQ(font->CharCodeFromUnicode(' '), pdf::kNoCharCode);
  EXPECT_EQ(Load(codes)->CharCodeFromUnicode('A'), 0x41U);
}

TEST_F(Fonts, Type3GlyphThatShowsItselfIsLoadedOnce) {
  // The glyph stream is object 3 and the font added next is object 4, so the reference in
  // "Resources" leads back to the font itself. Another stream added before them would break this.
  const std::string glyph = Stream("9 0 d0 BT /F 1 Tf (AAAA) Tj ET");  // object 3
  const auto font = Load("/Subtype/Type3/Encoding<</Differences[65/A]>>/CharProcs<</A " + glyph +
                         ">>/Resources<</Font<</F 4 0 R>>>>");
  const CJXQPDF_Type3Glyph* loaded = font->AsType3Font()->LoadGlyph('A');
  ASSERT_TRUE(loaded && loaded->form);
  // New fallback resources must not discard a glyph that is already loaded: the same pointer comes
  // back.
  font->AsType3Font()->SetFallbackResources(font->GetFontDict());
  EXPECT_EQ(font->AsType3Font()->LoadGlyph('A'), loaded);
}

// FreeType knows faces that only hints put together by their names. This one has a triangle, and a point far
// to the left that draws nothing.
TEST(FontFace, MeasuresOnlyWhatTrickyGlyphsDraw) {
  // Writes each value as 16 bits, high byte first, as TrueType tables want them.
  const auto words = [](std::initializer_list<int> values) {
    std::string bytes;
    for (const int value : values) bytes += {static_cast<char>(value >> 8), static_cast<char>(value)};
    return bytes;
  };
  // The suffix keeps the zero bytes, which would otherwise end the string at once.
  const std::string family = "\0D\0F\0K\0a\0i\0S\0h\0u"s;
  // The glyph's x steps 0, 500, -250, -1150 give the corners 0, 500, 250 and a lone point at -900.
  // The box stored in the glyph starts at -900 too, so it cannot be used for the measurement.
  // "loca" counts in pairs of bytes: 18 stands for the 36 bytes of "glyf".
  const std::pair<std::string, std::string> tables[] = {
      {"glyf", words({2, -900, 0, 500, 700, 2, 3, 0, 0x101, 0x101, 0, 500, -250, -1150, 0, 0, 700, -400})},
      {"head", words({1, 0, 0, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000, 0, 0, 0, 0,
                      0, 0, 0, 0, 0, 0, 1000,   1000,   0, 8,    2, 0, 0})},
      {"hhea", words({1, 0, 800, -200, 0, 600, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 1})},
      {"hmtx", words({600, -900})},
      {"loca", words({0, 18})},
      {"maxp", words({1, 0, 1, 4, 2, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0})},
      {"name", words({0, 1, 18, 3, 1, 0x409, 1, 16, 0}) + family}};
  std::string file = words({1, 0, 7, 64, 2, 48}), data;
  for (const auto& [tag, table] : tables) {
    // Table data starts behind the 12-byte header and seven 16-byte directory entries, at 124. The
    // 7 here and in the header must match the number of tables.
    const int offset = 12 + 7 * 16 + static_cast<int>(data.size());
    file += tag + words({0, 0, 0, offset, 0, static_cast<int>(table.size())});
    // Pads each table to four bytes: for 54 bytes, the unsigned -54 % 4 gives 2. The length in the
    // directory stays unpadded.
    data += table + std::string(-table.size() % 4, '\0');
  }
  CJXQ_Font face;
  ASSERT_TRUE(face.LoadFromMemory(base::AsBytes(file + data)));
  const auto metrics = face.MeasureGlyph(0);
  ASSERT_TRUE(metrics);
  EXPECT_EQ(metrics->box.left, 0);
  EXPECT_EQ(metrics->box.right, 500);
}

}  // namespace
