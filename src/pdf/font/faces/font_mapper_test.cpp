/*
 * Checks which installed face stands in for a font and how names are read. The mapper tests go
 * through CJXQ_Font or MatchFontFaceByName and compare names of real fonts, so they pass only
 * where the expected packages are installed. The FaceNames tests work on literals and need no
 * fonts. The font face manager outlasts a single test, so a chooser that is set must be taken away
 * again.
 */
#include "pdf/font/faces/font_mapper.h"

#include <gtest/gtest.h>

#include "base/scope_exit.h"
#include "pdf/font/faces/face_manager.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/faces/standard_names.h"

namespace {

using pdf::FontCharset;
using namespace pdf::font_flag;

TEST(FontMapper, FindsTheNearestInstalledFace) {
  struct Case {
    std::u16string name;
    std::string_view expected;
    uint32_t flags = 0;
    FontCharset charset = FontCharset::kAnsi;
    int weight = 0;
    std::optional<char32_t> character = {};
  };
  // The name of a standard font settles the style, hence the regular face for "ArialMT" at weight
  // 800; for "Unheard-Of" flags and weight decide. "Arial" for Hangul gets a CJK face because a
  // standard font must also cover the typical character of the charset. "SimSun" gets one through
  // the character that its case requires, U+4E2D.
  const Case cases[] = {
      {u"Helvetica-BoldOblique", "NimbusSans-BoldItalic"},
      {u"ABCDEF+TimesNewRomanPS-ItalicMT", "LiberationSerif-Italic"},
      {u"Arial,Bold", "LiberationSans-Bold"},
      {u"ArialMT", "LiberationSans", kForceBold, FontCharset::kAnsi, 800},  // its name counts
      {u"Helvetica-Condensed-Bold", "LiberationSansNarrow-Bold"},
      {u"SymbolMT", "StandardSymbolsPS"},
      {u"URWGothic-Demi", "URWGothic-Demi"},
      {u"Liberation Mono,Italic", "LiberationMono-Italic"},
      {u"Palatino-Roman", "P052-Roman"},
      {u"Unheard-Of", "NimbusSans-Regular"},
      {u"Unheard-Of", "NimbusMonoPS-Italic", kFixedPitch | kItalic},
      {u"Unheard-Of", "NimbusRoman-Bold", kSerif, FontCharset::kAnsi, 700},
      {u"휴먼명조", "NimbusRoman-Regular"},
      {u"ÈÞ¸Õ¸íÁ¶", "NimbusRoman-Regular"},  // the same in the old encoding for Korean
      {u"宋体", "NotoSerifCJKsc-Regular", 0, FontCharset::kGb2312},
      {u"MS-Gothic,Bold", "NotoSansCJKjp-Bold", kFixedPitch | kSerif, FontCharset::kShiftJis},
      {u"Arial", "NotoSansCJKkr-Regular", 0, FontCharset::kHangul},
      {u"SimSun", "NotoSerifCJKsc-Regular", 0, FontCharset::kAnsi, 0, U'中'},
  };
  for (const Case& c : cases) {
    CJXQ_Font face;
    face.LoadSubstitute({c.name, c.flags, c.weight, 0, c.charset, false, c.character});
    EXPECT_EQ(face.GetPsName(), c.expected) << CJXQ_WideString(c.name).UTF8Encode();
  }
}

TEST(FontMapper, AsksDrawingOnlyForTheStyleThatTheFaceLacks) {
  CJXQ_Font face;
  ASSERT_TRUE(face.LoadSubstitute({.name = u"MS-Mincho,BoldItalic", .charset = FontCharset::kShiftJis}));
  // The face found is bold already, so no weight is asked of drawing; the slant is missing and has
  // to be drawn.
  EXPECT_EQ(face.GetSubstFont()->weight, pdf::kNormalWeight);
  EXPECT_LT(face.GetSubstFont()->italic_angle, 0);
  // No face is expected to have this character, and a required one rules out the retreat to a
  // Latin face.
  EXPECT_FALSE(face.LoadSubstitute({.name = u"Arial", .must_cover = 0x10FFF0}));
}

TEST(FontMapper, FontsShareAFaceButNotItsCharacterMap) {
  CJXQ_Font first, second;
  first.LoadSubstitute({.name = u"Arial"});
  second.LoadSubstitute({.name = u"ArialMT"});
  ASSERT_EQ(first.GetTypeface(), second.GetTypeface());
  ASSERT_TRUE(second.SelectCharmapByIds(pdf::kMacintoshRoman));
  const int a_umlaut = second.GlyphOfCode(0x8A);
  // 0x8A is ä in Mac Roman. The first font still looks it up by its Unicode value, though both use
  // one typeface.
  EXPECT_EQ(first.GlyphOfCode(U'ä'), a_umlaut);
  EXPECT_EQ(first.GetGlyphAdvance(a_umlaut), 556);
}

TEST(FontMapper, TheApplicationChoosesFirst) {
  class Chooser : public pdf::FontChooser {
   public:
    std::optional<pdf::Substitute> FindSubstitute(const pdf::SubstituteRequest& request) override {
      if (request.name != u"House Type") return std::nullopt;
      return pdf::Substitute{
          .typeface = pdf::FaceManager().FindFace({"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"}),
          .record = {}};
    }
  };
  const auto name_of = [](const char16_t* wanted) {
    CJXQ_Font face;
    face.LoadSubstitute({.name = wanted});
    return face.GetPsName();
  };
  pdf::FaceManager().SetFontChooser(std::make_shared<Chooser>());
  const base::ScopeExit undo([] { pdf::FaceManager().SetFontChooser(nullptr); });
  EXPECT_EQ(name_of(u"House Type"), "DejaVuSans");
  EXPECT_EQ(name_of(u"ArialMT"), "LiberationSans");
}

TEST(FontMapper, MatchesInstalledNames) {
  EXPECT_EQ(MatchFontFaceByName(NormalizeFaceKey(u"Liberation Serif,Bold", true)), u"Liberation Serif");
  EXPECT_EQ(MatchFontFaceByName(u"nimbussansbolditalic"), u"Nimbus Sans");
  EXPECT_EQ(MatchFontFaceByName(NormalizeFaceKey(u"HonMincho", false)), u"");  // through two aliases
}

TEST(FaceNames, ATrueTypeTableGivesTheMacintoshNameFirst) {
  // Records hold platform, encoding, language, name, length and offset, two bytes apiece: the
  // Windows one takes 4 bytes from offset 2, the Macintosh one 2 bytes from 0.
  const std::string windows{0, 3, 0, 1, 4, 9, 0, 1, 0, 4, 0, 2},
      macintosh{0, 1, 0, 0, 0, 0, 0, 1, 0, 2, 0, 0};
  const std::string texts{'M', 'a', 0, 'W', 0, 'i'};
  EXPECT_EQ(ReadTrueTypeName(std::string{0, 0, 0, 2, 0, 30} + windows + macintosh + texts, 1), "Ma");
  EXPECT_EQ(ReadTrueTypeName(std::string{0, 0, 0, 1, 0, 18} + windows + texts, 1), "Wi");
  EXPECT_EQ(ReadTrueTypeName(std::string{0, 0, 0, 1, 0, 18} + windows + texts, 2), "");
  // The text would span 18 + 2 = 20 to 24, but the table ends at 18 + 3 = 21.
  EXPECT_EQ(ReadTrueTypeName(std::string{0, 0, 0, 1, 0, 18} + windows + "cut", 1), "");
  // A count of 0x0901 puts the end of the records at 6 + 12 * 2305 = 27666, far behind the table.
  EXPECT_EQ(ReadTrueTypeName(std::string{0, 0, 9, 1, 0, 18} + windows + texts, 1), "");
}

TEST(FaceNames, StandardNamesAndSubsetTags) {
  EXPECT_EQ(StandardFontIndex("Arial-BoldMT"), pdf::StandardFont::kHelveticaBold);
  EXPECT_EQ(StandardFontIndex("ArialRounded"), pdf::StandardFont::kHelveticaBold);
  EXPECT_EQ(StandardFontIndex("Arial-Black"), std::nullopt);
  EXPECT_EQ(StandardFontIndex(""), std::nullopt);
  EXPECT_EQ(StripSubsetPrefix(u"ABCDEF+Arial"), u"Arial");
  EXPECT_EQ(StripSubsetPrefix(u"abcdef+Foo"), u"abcdef");
  // The hyphen goes first, and then the plus with what follows it.
  EXPECT_EQ(NormalizeFaceKey(u"AB-CD+EF", false), u"abcd");
}

}  // namespace
