/*
 * Checks names, strings and text in both directions, and how the token scanner splits its input.
 * The round trips go through the parser, so a byte that is written without a needed escape comes
 * back changed. Literals with a zero byte carry the suffix "sv", since a view made from a plain
 * literal would end at that byte.
 */
#include "pdf/core/objects/name_and_text_codec.h"

#include <gmock/gmock.h>

#include <numeric>

#include "base/code_page.h"
#include "pdf/core/objects/token_scanner.h"
#include "testing/test_document.h"

namespace {

using namespace std::string_view_literals;

TEST(NameAndStringCodec, EveryByteSurvivesWritingAndParsing) {
  std::string bytes(256, '\0');
  std::iota(bytes.begin(), bytes.end(), 0);
  for (const bool as_hex : {false, true}) {
    EXPECT_EQ(test::ParseObject(PdfEncodeString(bytes, as_hex))->GetConstString(), bytes);
  }
  for (const char byte : bytes) {
    // The digits after the byte test that an escape ends where it should: "#41#" written without
    // escapes would come back as "A#".
    const std::string name = {byte, '4', '1', byte};
    EXPECT_EQ(test::ParseObject("/" + PdfNameEncode(name))->GetConstString(), name);
  }
  EXPECT_EQ(PdfNameDecode("A#20B#2"), "A B#2");
}

TEST(TextStringCodec, Decodes) {
  // The second case ends in half a unit, which is dropped. The fourth has the little-endian mark
  // before big-endian text.
  const std::pair<std::string_view, std::u16string_view> cases[] = {
      {"\x18\x1F\x80\x93\x9E\xA0\xE9", u"˘˜•ﬁž€é"},
      {"\xFE\xFF\0A\x4E"sv, u"A"},
      {"\xFF\xFE\x41\0"sv, u"A"},
      {"\xFF\xFE\0A"sv, u"A"},
      {"\xFE\xFF\0\033en\0\033\0A"sv, u"A"},
  };
  for (const auto& [bytes, text] : cases) EXPECT_EQ(std::u16string_view(DecodePdfTextString(bytes)), text);
}

TEST(TextStringCodec, ReadsTheCodePagesOfOldProgramsWhenAsked) {
  // The first value has no mark, so its reading depends on the code page: two characters with it,
  // four without.
  const auto document = test::ParseDictionary("<</Title<D6D0CEC4>/Marked<FEFF4E2D>>>");
  EXPECT_EQ(document->GetUnicodeTextFor("Title", base::kGbkCodePage), u"中文");
  EXPECT_EQ(document->GetUnicodeTextFor("Marked", base::kGbkCodePage), u"中");
  EXPECT_EQ(document->GetUnicodeTextFor("Title"), u"ÖÐÎÄ");
}

TEST(TextStringCodec, UsesUtf16OnlyWhereItMust) {
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"é€", "\xE9\xA0"},
      {u"a中", "\xFE\xFF\0a\x4E\x2D"sv},
      {u"\u00A0", "\xFE\xFF\0\xA0"sv},
      {u"þÿ", "\xFE\xFF\0\xFE\0\xFF"sv},
  };
  for (const auto& [text, bytes] : cases) EXPECT_EQ(std::string_view(EncodePdfTextString(text)), bytes);
}

TEST(TokenScanner, KeepsStringsWhole) {
  // The last string is never closed and runs to the end as one word.
  CJXQPDF_TokenScanner scanner("<</A(a(b)\\))% note\n<4 1>{-1.5}(open/B");
  std::vector<std::string_view> words;
  while (!words.emplace_back(scanner.GetWord()).empty()) continue;
  EXPECT_THAT(words, testing::ElementsAre("<<", "/A", "(a(b)\\))", "<4 1>", "{", "-1.5", "}", "(open/B", ""));
}

TEST(TokenScanner, FindsTheOperandsOfAnOperator) {
  CJXQPDF_TokenScanner scanner("Tf (Tf) Tj /Helv 12 Tf 0 g");
  // The first "Tf" has no operands before it and the second is a string, so the third is the one
  // found, two words back.
  ASSERT_TRUE(scanner.FindOperatorParam("Tf", 2));
  EXPECT_EQ(scanner.GetWord(), "/Helv");
  EXPECT_FALSE(scanner.FindOperatorParam("rg", 3));
}

}  // namespace
