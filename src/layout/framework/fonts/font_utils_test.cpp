/*
 * Checks how fonts are named, styled, measured and read as text. Apart from the test of font
 * names, which takes bare strings, the tests work on a small PDF page: Sample wraps a font's
 * dictionary entries and some text operators into it, then puts the page's first text object to
 * the font utilities. Tables of cases hold the borderline values, and the text after << names the
 * case that fails. Where recognition or a provider has a say, a fake with one fixed answer is
 * installed in the utilities, so that only the choice between the answers is tested.
 */
#include "layout/framework/fonts/font_utils.h"

#include <gmock/gmock.h>

#include "pdf/page/text_object.h"
#include "testing/test_content.h"

namespace layout {
namespace {

// One text object of size 10 in the font with these dictionary entries.
struct Sample {
  // `pdf` must already hold the streams that `font` refers to. It is taken by value, so one
  // builder can serve several samples.
  Sample(const std::string& font, const std::string& content = "(a) Tj", test::PdfBuilder pdf = {})
      : page("BT /F 10 Tf " + content + " ET", "/Font<</F<</Type/Font" + font + ">>>>", std::move(pdf)) {}

  // The range covers the whole text. In glyph units an em is 1000, so the font size of 10 does not
  // show: a width of 940 measures 940.
  CJXQDFLR_Rect Measure() {
    return fonts.GetCharRangeRect(text, {0, text.CountItems()}, fonts.kOfFont, TextUnits::kGlyphUnits);
  }

  // Members are initialised in this order, and it matters: `text` comes from `page`, `font` from
  // `text`, and `fonts` is built from the page.
  test::TestContent page;
  const CJXQPDF_TextObject& text = page.Text(0);
  const CJXQPDF_Font* font = text.GetFont();
  CJXQDFLR_FontUtils fonts{CJXQDFLR_RecognizeContext(*page)};
};

std::string Named(const std::string& name) { return "/Subtype/Type1/BaseFont/" + name; }

// The range of a single code keeps the array one entry long: 'a' and 940 give /FirstChar
// 97/LastChar 97/Widths[940].
std::string WithWidth(char code, int width) {
  const std::string number = std::to_string(code);
  return Named("Helvetica") + "/FirstChar " + number + "/LastChar " + number + "/Widths[" +
         std::to_string(width) + "]";
}

// Its one glyph reads as `name`, and has the code of "a".
Sample Type3(const std::string& name, const std::string& glyph, int advance, const std::string& font_box) {
  test::PdfBuilder pdf;
  // The font has no /Widths, so the advance stands only here, as the first operand of d1: 500 and
  // "0 0 400 500 d1" make "500 0 0 0 400 500 d1", an advance and then a box.
  const std::string stream = pdf.AddStream("", std::to_string(advance) + " 0 " + glyph);
  return Sample("/Subtype/Type3/FontMatrix[0.001 0 0 0.001 0 0]/FontBBox[" + font_box + "]/CharProcs<</" +
                    name + " " + stream + ">>/Encoding<</Differences[97/" + name + "]>>",
                "(a) Tj", pdf);
}

TEST(FontName, GivesFamilyAndStyle) {
  using namespace font_style;
  // Subset tags count in front only: Arial loses two, while the one after SimSun is dropped
  // without setting kSubset. Digits go after a hyphen but stay in Font1234. The style words are
  // cut out of the middle of the Times name, so its MT remains.
  const struct {
    const char *name, *family;
    uint32_t style;
  } cases[] = {
      {"ABCDEF+GHIJKL+Arial,Bold", "Arial", kSubset | kBold},
      {"TimesNewRomanPS-BoldItalicMT", "TimesNewRomanPSMT", kBold | kItalic},
      {"@MS-Mincho-90msp-RKSJ-H-Identity-H", "MSMincho", kVertical | kJapanese},
      {"SimSun-12345", "SimSun", 0},
      {"Font1234", "Font1234", 0},
      {"SimSun+ZABCDE-7", "SimSun", 0},
      {"NimbusRomNo9L-MediItal", "NimbusRomanNo9L", kMedium | kItalic},
      {"Times New Roman-Unheard", "TimesNewRoman", 0},
      {"FakeFontX", "", 0},
      {"\xCB\xCE\xCC\xE5", "宋体", 0},
      {"Caf\xE9", "Caf\xE9", 0},
      {"-", "", 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(NormalizeFamilyName(c.name).family, c.family) << c.name;
    EXPECT_EQ(NormalizeFamilyName(c.name).style, c.style) << c.name;
  }
}

TEST(FontUtils, TellsStyleByNameOrByData) {
  // Render mode 2 fills and strokes: in one colour that thickens the letters to bold, but a red
  // stroke round a black fill does not count. A slant of 0.2, about 11 degrees, is italic; 0.17,
  // just under 10, is not. The last matrix turns and enlarges the text but keeps its axes at right
  // angles, (-1)(-1) + (1)(-1) = 0, so nothing slants.
  const struct {
    const char *name, *content;
    StyleBy by;
    bool bold, italic;
  } cases[] = {
      {"Helvetica", "(a) Tj", StyleBy::kFontData, false, false},
      {"Helvetica-BoldOblique", "(a) Tj", StyleBy::kName, true, true},
      {"Helvetica-BoldOblique", "(a) Tj", StyleBy::kFontData, true, true},
      {"Impact", "(a) Tj", StyleBy::kName, true, false},
      {"Wingdings", "(a) Tj", StyleBy::kName, false, false},
      {"ABCDEF+ecbx1200", "(a) Tj", StyleBy::kFontData, true, false},
      {"ABCDEF+ecrm1200", "(a) Tj", StyleBy::kFontData, false, false},
      {"Helvetica", "2 Tr (a) Tj", StyleBy::kFontData, true, false},
      {"Helvetica", "2 Tr 1 0 0 RG (a) Tj", StyleBy::kFontData, false, false},
      {"Helvetica", "1 0 0.2 1 0 0 Tm (a) Tj", StyleBy::kName, false, true},
      {"Helvetica", "1 0 0.17 1 0 0 Tm (a) Tj", StyleBy::kName, false, false},
      {"Helvetica", "-1 1 -1 -1 0 0 Tm (a) Tj", StyleBy::kName, false, false},
  };
  for (const auto& c : cases) {
    Sample sample(Named(c.name), c.content);
    EXPECT_EQ(sample.fonts.IsBoldFont(sample.text, c.by), c.bold) << c.name << " " << c.content;
    EXPECT_EQ(sample.fonts.IsItalicText(sample.text, c.by), c.italic) << c.name << " " << c.content;
  }
}

// The quote keeps the substitute's rule, by which all widths must be equal, from answering.
TEST(FontUtils, TypewriterFontsMayShowInTheirLettersOnly) {
  // The widths belong to codes 96 to 105, the quote and then a to i. In the second row the i has
  // 278 beside letters of 525, which rules out a fixed pitch. In the last row only a, g, h and i
  // have a width.
  const std::pair<std::string, bool> cases[] = {
      {"333 525 525 525 525 525 525 525 525 525", true},  // "`abcdefghi"
      {"333 525 525 525 525 525 525 525 525 278", false},
      {"333 525 525 525 525 525 525 525 525 0", false},  // no narrow letter
      {"333 525 0 0 0 0 0 525 525 525", false},          // too few
  };
  for (const auto& [widths, is_fixed] : cases) {
    Sample sample(Named("ABCDEF+CMTT10") + "/FirstChar 96/LastChar 105/Widths[" + widths +
                  "]/FontDescriptor<</Flags 4/FontBBox[0 -250 600 750]>>");
    EXPECT_EQ(sample.fonts.IsFixedPitch(sample.text), is_fixed) << widths;
  }
}

TEST(FontUtils, ReplacesAFontBoxThatIsNotCredible) {
  // The second and third box differ only in the bottom, which makes them 1800 and 2001 high. The
  // last two fail with a height of 300 and a width of 40, while a height of 600 passes.
  const std::pair<std::string, bool> cases[] = {
      {"-100 -250 900 750", true}, {"0 -300 1000 1500", true}, {"0 -501 1000 1500", false},
      {"0 -400 1000 200", true},   {"0 0 1000 300", false},    {"0 0 40 900", false},
  };
  for (const auto& [box, kept] : cases) {
    Sample sample("/Subtype/TrueType/BaseFont/Arial/FontDescriptor<</Flags 32/FontBBox[" + box + "]>>");
    const CJXQDFLR_Rect found = sample.fonts.GetFontBBox(sample.text);
    // Printed in the order of /FontBBox, an untouched box gives its own text back. A replaced one
    // must differ, yet still have an area.
    EXPECT_EQ(CJXQ_ByteString::Format("%g %g %g %g", found.left, found.bottom, found.right, found.top) == box,
              kept)
        << box;
    EXPECT_TRUE(found.HasArea());
  }
}

TEST(FontUtils, WordGapShrinksWithTheWidthOfTheSpace) {
  // The expected gaps are a half, a quarter, a fifth and a sixth of the space, the last cut from
  // 166.7 to 166. Just above 1000 the share is 0.15.
  for (const auto& [space, gap] : {std::pair{250, 125}, {500, 125}, {700, 140}, {1000, 166}, {1001, 150}}) {
    Sample sample(WithWidth(' ', space));
    EXPECT_EQ(sample.fonts.GetWordGapThreshold(sample.text), gap) << space;
  }
  // Only code 97 has a glyph here. With no space to measure, the gap is that of a space 250 wide.
  Sample without_space = Type3("a", "0 0 400 400 d1 0 0 400 400 re f", 500, "0 0 500 500");
  EXPECT_EQ(without_space.fonts.GetWordGapThreshold(without_space.text), 125);
}

TEST(FontUtils, CodesWithoutUsableTextGetPrivateCharacters) {
  test::PdfBuilder pdf;
  const std::string map = pdf.AddStream(
      "",
      "6 beginbfchar <01> <E001> <02> <00000041> <03> <0066006C> <04> <00200078> <05> <D835DC65>"
      "<06> <D83CDDF3D83CDDF1> endbfchar");
  Sample sample(Named("Helvetica") + "/ToUnicode " + map, "(a) Tj", pdf);
  // A private character such as E001, or a text that begins with NUL, gives way to 0x100000 plus
  // the code. The letters f and l become one ligature, a leading space is dropped, a surrogate
  // pair is joined (D835 DC65 is U+1D465), and of two flag letters the first is returned. The
  // letter a is not in the map, so the font's encoding answers.
  const std::pair<int, char32_t> cases[] = {{1, 0x100001}, {2, 0x100002}, {3, U'ﬂ'}, {4, 'x'},
                                            {5, U'𝑥'},     {6, U'🇳'},     {'a', 'a'}};
  for (const auto& [code, character] : cases) {
    EXPECT_EQ(sample.fonts.GetCharUnicode(sample.font, code), character) << code;
  }
  // With false, the character in the font's own map still leads back to code 1, although
  // GetCharUnicode replaces it. With true, it leads nowhere.
  EXPECT_EQ(sample.fonts.CharCodeFromUnicode(sample.font, 0xE001, false), 1);
  EXPECT_EQ(sample.fonts.CharCodeFromUnicode(sample.font, 0xE001, true), std::nullopt);
}

// Gives one reading for any glyph and pose, so that a test varies the confidence alone. Different
// characters never look alike to it.
class ReadsEverythingAs : public GlyphImager {
 public:
  explicit ReadsEverythingAs(GlyphReading reading) : reading_(reading) {}
  std::optional<GlyphReading> Recognize(const CJXQPDF_Font&, int, const GlyphPose&) override {
    return reading_;
  }
  bool LookAlike(char16_t a, char16_t b) const override { return a == b; }

 private:
  GlyphReading reading_;
};

TEST(FontUtils, RecognitionChoosesAmongIdeographsAndVotesDecideAtLast) {
  test::PdfBuilder pdf;
  const std::string map = pdf.AddStream("", "1 beginbfchar <61> <4EBA5165> endbfchar");
  // The map gives code 0x61 two ideographs. A reading of one of them at 0.7 leaves just that one;
  // at 0.6 the font's text stays whole.
  for (const auto& [confidence, text] : {std::pair{0.7f, u"入"}, {0.6f, u"人入"}}) {
    Sample sample(Named("Helvetica") + "/ToUnicode " + map, "(a) Tj", pdf);
    sample.fonts.glyph_imager = std::make_unique<ReadsEverythingAs>(GlyphReading{u'入', confidence});
    EXPECT_EQ(sample.fonts.GetCodeText(sample.font, 'a'), text);

    // Two votes each for y and z, one for x. The tie goes to y, which is the smaller character and
    // the first to reach two, and it replaces even the recognised text.
    for (const char16_t vote : {u'z', u'y', u'x', u'y', u'z'})
      sample.fonts.CountCharUse(sample.font, 'a', vote);
    EXPECT_TRUE(sample.fonts.ApplyMajorityCharText());
    EXPECT_EQ(sample.fonts.GetCharUnicode(sample.font, 'a'), 'y');
  }
}

class SaysClockwiseQ final : public UnicodeProvider {
 public:
  std::optional<CJXQ_WideString> GetUnicode(const CJXQPDF_Font&, int) override { return u"q"; }
  bool IsOcrApplied(const CJXQPDF_Font&, int) override { return false; }
  GlyphOrientation GetGlyphOrientation(const CJXQPDF_Font&) override { return GlyphOrientation::kClockwise; }
};

TEST(FontUtils, ForgetsWhatAProviderSaid) {
  Sample sample(Named("Helvetica"));
  CJXQDFLR_FontUtils& fonts = sample.fonts;
  fonts.text_mode = GlyphTextSource::kUnicodeProvider;
  fonts.unicode_provider = std::make_unique<SaysClockwiseQ>();
  const CJXQ_WideString& in_use = fonts.GetCodeText(sample.font, 'a');
  // With y running upwards, a clockwise quarter turn takes a point on the right to below. Its
  // length becomes 2, the first size passed, not 3.
  const CJXQ_PointF turned = fonts.GetGlyphTransform(sample.font, 2, 3).Transform(CJXQ_PointF{1, 0});
  EXPECT_NEAR(turned.x, 0, 1e-6);
  EXPECT_NEAR(turned.y, -2, 1e-6);

  fonts.CountCharUse(sample.font, 'b', 'y');
  // The text referred to by `in_use` must outlive this call. The provider's text and turn are
  // forgotten, but the vote for b is kept, and that single vote decides below.
  fonts.ClearCaches();
  EXPECT_EQ(in_use, u"q");
  EXPECT_EQ(fonts.GetCodeText(sample.font, 'a'), u"a");
  EXPECT_EQ(fonts.GetGlyphTransform(sample.font, 2, 3), CJXQ_Matrix{});
  EXPECT_EQ(fonts.GetCodeText(sample.font, 'b'), u"b");
  EXPECT_TRUE(fonts.ApplyMajorityCharText());
  EXPECT_EQ(fonts.GetCodeText(sample.font, 'b'), u"y");
}

TEST(FontUtils, MeasuresNarrowCharactersThatHaveOnlyTheDefaultWidth) {
  // /W covers CID 35 alone, which is B in Adobe-GB1. Without /DW the others default to 1000, which
  // suits 国 but is too wide for i.
  Sample sample(
      "/Subtype/Type0/Encoding/UniGB-UCS2-H/DescendantFonts[<</Subtype/CIDFontType0/BaseFont/STSong-Light"
      "/W[35[900]]/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)>>>>]",
      "<0069> Tj");
  EXPECT_LT(sample.fonts.GetCharWidth(sample.text, 'i'), 500);
  EXPECT_EQ(sample.fonts.GetCharWidth(sample.text, 'B'), 900);
  EXPECT_EQ(sample.fonts.GetCharWidth(sample.text, u'国'), 1000);
}

TEST(FontUtils, CorrectsBoxesAndAdvancesOfGlyphs) {
  const struct {
    const char *what, *name, *glyph;
    int advance;
    const char* font_box;
    // In the order left, right, bottom, top, unlike `font_box`, which is left, bottom, right, top.
    CJXQDFLR_Rect expected;
  } cases[] = {
      {"as high as the font", "a", "0 0 400 500 d1", 500, "0 -200 900 800", {0, 500, -200, 800}},
      {"a capital must fill it", "A", "0 0 400 700 d1", 500, "0 -200 900 800", {0, 500, 0, 700}},
      {"a capital that does", "A", "0 0 400 700 d1", 500, "0 -140 900 800", {0, 500, -140, 800}},
      {"a dot is too low for it", "period", "0 0 100 100 d1", 250, "0 -200 900 800", {0, 250, 0, 100}},
      {"narrow glyph, wide advance", "A", "0 0 100 700 d1", 700, "0 0 900 700", {0, 100, 0, 700}},
      {"narrow glyph", "A", "0 0 100 700 d1", 640, "0 0 900 700", {0, 640, 0, 700}},
      {"wide advance", "A", "0 0 300 700 d1", 600, "0 0 900 700", {0, 300, 0, 700}},
      {"no text: up to its ink", "uniE000", "0 0 400 700 d1", 500, "0 0 900 700", {0, 400, 0, 700}},
      {"claims the em", "A", "0 0 1000 1000 d1 50 0 350 700 re f", 500, "0 0 900 700", {50, 500, 0, 700}},
      {"a colour larger than its clip",
       "uniE000",
       "500 0 d0 0 0 400 700 re W n -9000 -9000 20000 20000 re f",
       500,
       "0 0 900 700",
       {0, 400, 0, 700}},
  };
  // A capital 700 high fills 0.7 of a font box of 1000 and keeps its own height; it fills 0.74 of
  // one of 940 and gets all of it. Ink 100 wide cuts an advance of 700 down to itself, but not one
  // of 640.
  for (const auto& c : cases) {
    const CJXQDFLR_Rect box = Type3(c.name, c.glyph, c.advance, c.font_box).Measure();
    EXPECT_THAT((std::array{box.left, box.right, box.bottom, box.top}),
                testing::Pointwise(testing::FloatNear(1.1f),
                                   {c.expected.left, c.expected.right, c.expected.bottom, c.expected.top}))
        << c.what;
  }

  // For a lower-case a, 940 is believed but 1000 is not, while a capital may have 1000.
  // Helvetica's W is 944 wide, so a width of 300 must narrow its box.
  EXPECT_EQ(Sample(WithWidth('a', 940)).Measure().right, 940);
  EXPECT_LT(Sample(WithWidth('a', 1000)).Measure().right, 600);
  EXPECT_EQ(Sample(WithWidth('A', 1000), "(A) Tj").Measure().right, 1000);
  Sample squeezed(WithWidth('W', 300));
  EXPECT_LE(squeezed.fonts.GetCharBBox(squeezed.font, 'W').Width(), 510);
}

TEST(FontUtils, ClipsToTheFontAndMeasuresCrosswise) {
  using enum WritingDirection;
  // Lower than the letters of Helvetica: p reaches below -100 and H above 600, but x fits between.
  const std::string font = Named("Helvetica") + "/FontDescriptor<</Flags 32/FontBBox[0 -100 900 600]>>";
  Sample sample(font, "(pxH) Tj");
  const auto glyph = [&](char code) { return sample.fonts.GetCharBBox(sample.font, code); };
  // The advances are 556 for p, 500 for x and 722 for H. GetCharBBox counts from a glyph's own
  // origin, so the place where the glyph begins is added. Crosswise the whole advance counts, 1056
  // to 1778, not just the ink.
  const float x_at = 556, h_at = 556 + 500;
  const struct {
    const char* what;
    CJXQDFLR_IntRange range;
    WritingDirection direction;
    CJXQDFLR_Rect expected;
  } cases[] = {
      {"cut at both edges", {0, 3}, kLeftToRight, {glyph('p').left, h_at + glyph('H').right, -100, 600}},
      {"within them",
       {1, 2},
       kLeftToRight,
       {x_at + glyph('x').left, x_at + glyph('x').right, 0, glyph('x').top}},
      {"crosswise", {2, 3}, kVerticalRightToLeft, {h_at, h_at + 722, -100, 600}},
  };
  for (const auto& c : cases) {
    const CJXQDFLR_Rect box =
        sample.fonts.GetCharRangeRectFontClipped(sample.text, c.range, c.direction, TextUnits::kGlyphUnits);
    EXPECT_THAT((std::array{box.left, box.right, box.bottom, box.top}),
                testing::Pointwise(testing::FloatNear(0.01f),
                                   {c.expected.left, c.expected.right, c.expected.bottom, c.expected.top}))
        << c.what;
  }
}

}  // namespace
}  // namespace layout
