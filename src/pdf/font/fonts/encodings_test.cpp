/*
 * Checks glyph name lookup, the writing of "Encoding" entries and the splitting of Thai sara am,
 * using fixed inputs and expected results.
 */
#include "pdf/font/fonts/encodings.h"

#include <gtest/gtest.h>

#include "pdf/font/fonts/glyph_names.h"
#include "pdf/font/fonts/thai_forms.h"
#include "testing/test_document.h"

namespace {

using pdf::BaseEncoding;

// A suffix after a dot is ignored, "uni" wants upper-case hex digits, and parts joined by
// underscores count only if one character stands for the whole: "f_f_i" has one, "a_e" has none.
TEST(GlyphNames, GiveTheirCharacters) {
  const std::pair<std::string_view, uint32_t> cases[] = {
      {"A", 'A'},          {"zukatakana", 0x30BA},
      {"uni20AC", 0x20AC}, {"u1D400", 0x1D400},
      {"A.sc", 'A'},       {"uni00e9", 0},
      {"uacute", 0xFA},    {".notdef", 0},
      {"a65", 0},          {"", 0},
      {"f_f_i", U'ﬃ'},     {"a_e", 0},
  };
  for (const auto& [name, unicode] : cases) EXPECT_EQ(uint32_t{GlyphNameToUnicode(name)}, unicode) << name;
}

// Names of signs with a size ending give the plain sign; ordinary names such as "A" must give 0
// here.
TEST(GlyphNames, OfSignsInSeveralSizes) {
  const std::pair<std::string_view, uint32_t> cases[] = {
      {"summationdisplay", U'∑'},
      {"integraltext", U'∫'},
      {"parenleftBigg", '('},
      {"radicalbig", U'√'},
      {"text", 0},
      {"A", 0},
  };
  for (const auto& [name, unicode] : cases)
    EXPECT_EQ(uint32_t{pdf::SizedSignToUnicode(name)}, unicode) << name;
}

// Covers the three outcomes: no entry, a bare name, and a dictionary with only the two changed
// codes, 65 and 66.
TEST(Encodings, TablesBecomeTheShortestEncodingEntry) {
  EXPECT_EQ(EncodingObjectForUnicodes(*PredefinedEncodingTable(BaseEncoding::kStandard)), nullptr);
  EXPECT_EQ(EncodingObjectForUnicodes(*PredefinedEncodingTable(BaseEncoding::kMacRoman))->GetConstString(),
            "MacRomanEncoding");
  pdf::EncodingTable table = *PredefinedEncodingTable(BaseEncoding::kWinAnsi);
  table['A'] = u'·';
  table['B'] = u'ř';
  const auto expected =
      test::ParseObject("<</BaseEncoding/WinAnsiEncoding/Differences[65/periodcentered 66/rcaron]>>");
  EXPECT_TRUE(EncodingObjectForUnicodes(table)->Equals(expected.get()));
}

// Sara am (0E33) splits into nikhahit (0E4D) and sara aa (0E32). Nikhahit moves in front of the
// tone mark 0E48 but stays behind the vowel below, 0E38.
TEST(ThaiForms, NikhahitGoesBeforeMarksAboveButNotBelow) {
  EXPECT_EQ(DecomposeThaiSaraAm(u"\u0E01\u0E38\u0E48\u0E33"), u"\u0E01\u0E38\u0E4D\u0E48\u0E32");
  EXPECT_EQ(DecomposeThaiSaraAm(u"\u0E33"), u"\u0E4D\u0E32");
}

}  // namespace
