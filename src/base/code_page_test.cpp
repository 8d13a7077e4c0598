/*
 * Checks UTF-8 and code page conversion in both directions, first with text that fits, then with
 * surrogates, stray bytes and characters the target lacks.
 */
#include "base/code_page.h"

#include <gtest/gtest.h>

#include "base/utf8.h"

namespace base {
namespace {

TEST(Utf8, KeepsCharactersOfEveryLength) {
  EXPECT_EQ(WideStringToUtf8(u"Aé中😀"), "Aé中😀");
  EXPECT_EQ(CJXQ_WideString::FromUTF8("Aé中😀"), u"Aé中😀");
}

TEST(Utf8, ReadsPairsWrittenAsTwoTriplesAndDropsStrayBytes) {
  // ED A0 BD is D83D and ED B8 80 is DE00, the surrogate halves of U+1F600, each written as its
  // own triple.
  EXPECT_EQ(CJXQ_WideString::FromUTF8("\xED\xA0\xBD\xED\xB8\x80"), u"😀");
  EXPECT_EQ(CJXQ_WideString::FromUTF8("\x80x\xE4\xB8y\xFF"), u"xy");
}

TEST(Utf8, OutputForOthersHasNoLoneSurrogates) {
  const std::u16string text = {0xD800, 'a', 0xDC00, 0xD83D};
  // None of the three surrogates has its partner beside it, so all are dropped; the next line
  // shows that WideStringToUtf8 keeps them for a round trip.
  EXPECT_EQ(Utf16ToUtf8String(text), "a");
  EXPECT_EQ(CJXQ_WideString::FromUTF8(WideStringToUtf8(text)), text);
}

TEST(CodePage, ConvertsBothWays) {
  struct Case {
    int code_page;
    std::string_view bytes;
    std::u16string_view text;
  };
  const Case cases[] = {
      {kShiftJisCodePage, "\x93\xFA\x96\x7B", u"日本"},
      {kGbkCodePage, "\xCB\xCE\xCC\xE5", u"宋体"},
      {kKoreanCodePage, "\xC7\xD1", u"한"},
      {kBig5CodePage, "\xA4\xA4", u"中"},
      {kThaiCodePage, "\xA1", u"ก"},
      {kWesternCodePage, "\x80", u"€"},
      {kSystemCodePage, "é", u"é"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.code_page);
    EXPECT_EQ(CodePageDecode(c.code_page, c.bytes), c.text);
    EXPECT_EQ(CodePageEncode(c.code_page, c.text), c.bytes);
  }
}

TEST(CodePage, MarksOrRefusesWhatDoesNotFit) {
  EXPECT_EQ(CodePageEncode(kShiftJisCodePage, u"a한"), "a?");
  // CB begins a two-byte character whose second byte is absent.
  EXPECT_EQ(CodePageDecode(kGbkCodePage, "a\xCB"), u"a?");
  EXPECT_FALSE(EncodeExactly(kShiftJisCodePage, u"a한"));
  EXPECT_FALSE(DecodeExactly(kGbkCodePage, "a\xCB"));
  EXPECT_FALSE(DecodeExactly(12345, "a"));
  // E9 at the end is not valid UTF-8, so the text is read as Windows-1252.
  EXPECT_EQ(CJXQ_WideString::FromLocal("caf\xE9"), u"café");
}

}  // namespace
}  // namespace base
