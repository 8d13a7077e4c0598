/*
 * Checks how the text for character codes is read out of a ToUnicode program and kept. The first
 * test parses a small program per case into a fresh map and looks up one code, so that cases can't
 * affect each other. The second changes single entries within a parsed range and asks the map in
 * both directions.
 */
#include "pdf/font/cmaps/tounicode_map.h"

#include <gtest/gtest.h>

namespace {

TEST(ToUnicodeMap, ReadsWhatProducersWrite) {
  struct Case {
    const char* what;
    std::string_view program;
    uint32_t code;
    std::u16string_view text;
  };
  // In "surrogates carry" the code is 0x10001 - 0xDFFF = 0x2002. Added to the low unit 0xDFFF it
  // makes 0x10001, so 0x0001 stays and one is carried: 0xD83D becomes 0xD83E.
  const Case cases[] = {
      {"ligature", "beginbfchar <01> <0066 0069> endbfchar", 1, u"fi"},
      {"one byte of text", "beginbfchar <01> <41> endbfchar", 1, u"A"},
      {"the later entry holds", "beginbfchar <02> <0041> <01> <0042> <02> <0043> endbfchar", 2, u"C"},
      {"U+FFFF is a character like any other", "beginbfchar <01> <ffff> endbfchar", 1, u"\xFFFF"},
      {"range over all codes", "beginbfrange <0000> <FFFF> <0000> endbfrange", 0x4E2D, u"中"},
      {"behind a range", "beginbfrange <20> <22> <0041> endbfrange", 0x23, u""},
      {"surrogates count on", "beginbfrange <10> <12> <D83DDE00> endbfrange", 0x12, u"😂"},
      {"list", "beginbfrange <20> <22> [<0041><0042><0058>] endbfrange", 0x22, u"X"},
      {"range behind too short a list", "beginbfrange <20> <30> [<0041>] <40> <41> <0061> endbfrange", 0x41,
       u"b"},
      {"endless list", "beginbfrange <00> <FFFFFFFE> [<0041>", 0, u"A"},
      {"a later entry splits a range",
       "beginbfrange <00> <ff> <0041> <04> <05> <0061> <05> <05> <0030> endbfrange", 6, u"G"},
      {"surrogates carry", "beginbfrange <00> <ffff> <D83DDFFF> endbfrange", 0x10001 - 0xDFFF,
       u"\xD83E\x0001"},
      {"endless range", "beginbfrange <00> <FFFFFFFF> <0041>", 1, u"B"},
      {"text as a number", "begincidrange <4e00> <4eff> 19968 endcidrange", 0x4E2D, u"中"},
      {"collection", "/Adobe-Japan1-UCS2 usecmap", 1125, u"亜"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    CJXQPDF_ToUnicodeMap map;
    map.Parse(c.program);
    EXPECT_EQ(std::u16string(map.Lookup(c.code)), c.text);
  }
}

TEST(ToUnicodeMap, AnEntryChangedWithinARangeLeavesTheOthers) {
  CJXQPDF_ToUnicodeMap map;
  map.Parse("beginbfrange <0000> <ffff> <0041> endbfrange");
  map.Set(7, u"ffi");
  map.Set(0, u"?");
  const std::pair<uint32_t, std::u16string_view> expected[] = {
      {0, u"?"}, {1, u"B"}, {6, u"G"}, {7, u"ffi"}, {8, u"I"}};
  for (const auto& [code, text] : expected) EXPECT_EQ(std::u16string(map.Lookup(code)), text) << code;
  EXPECT_EQ(map.ReverseLookup(u'I'), 8);
  // 'H' is 0x41 + 7, the text that code 7 had before Set replaced it, so no code is left that
  // gives it.
  EXPECT_EQ(map.CountCodesFor(u'H'), 0);
  // Codes 0 and 7 still count, with their new text.
  EXPECT_EQ(map.GetCodes().size(), 0x10000);
}

}  // namespace
