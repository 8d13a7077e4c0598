/*
 * Tests the shared string operations through both string types, together with UTF-16 bytes,
 * splitting and printf-style formatting, mostly at the edges: indices out of range, empty needles,
 * odd byte counts and malformed formats.
 */
#include <gmock/gmock.h>

#include <climits>

#include "base/byte_string.h"
#include "base/wide_string.h"

namespace {

using namespace std::string_view_literals;

TEST(EngineString, ClampsIndices) {
  const CJXQ_ByteString text = "abcdef";
  EXPECT_EQ(text.Mid(2, 100), "cdef");
  EXPECT_EQ(text.Mid(7, 1), "");
  EXPECT_EQ(text.Mid(-3, 2), "ab");
  EXPECT_EQ(text.Left(-1), "");
  EXPECT_EQ(text.Right(2), "ef");
  EXPECT_EQ(text.Right(INT_MAX), text);
  EXPECT_EQ(text.Find("c", 2), 2);
  EXPECT_EQ(text.Find("c", 3), -1);
  // An empty needle is not found in a byte string, while the wide string finds it at the start
  // position.
  EXPECT_EQ(text.Find(""), -1);
  EXPECT_EQ(CJXQ_WideString(u"abcde").Find(u"", 2), 2);

  CJXQ_ByteString edited = text;
  EXPECT_EQ(edited.Delete(1, 100), 1);
  // Index 9 is clamped to the end, giving "az"; SetAt then ignores index 2, as the length is 2.
  EXPECT_EQ(edited.InsertChar(9, 'z'), 2);
  edited.SetAt(2, '!');
  EXPECT_EQ(edited, "az");
}

TEST(EngineString, ReplacesWithoutLookingAtItsOwnOutput) {
  CJXQ_WideString text = u"aaa-a";
  // The first "aa" becomes "aaa" and the search goes on in "a-a", which has no second match.
  EXPECT_EQ(text.Replace(u"aa", u"aaa"), 1);
  EXPECT_EQ(text, u"aaaa-a");
  EXPECT_EQ(text.Replace(u"", u"x"), 0);
}

TEST(EngineString, TrimsAndFoldsAsciiOnly) {
  CJXQ_ByteString text = "\t\v A\xC4z\r\n";
  text.TrimLeft();
  text.TrimRight();
  text.MakeLower();
  EXPECT_EQ(text, "a\xC4z");
  EXPECT_TRUE(text.EqualsNoCase("A\xC4Z"));
  // The first letters are equal when folded; then 0xC4 is compared with "z" as unsigned and is
  // greater.
  EXPECT_EQ(text.CompareNoCase("Az"), 1);
  text.TrimRightChars("az\xC4");
  EXPECT_EQ(text, "");
}

TEST(EngineString, FourByteWordsArePaddedBehind) {
  EXPECT_EQ(CJXQ_ByteString("\1\2\3").ReadBigEndianU32(1), 0x02030000u);
  EXPECT_EQ(CJXQ_ByteString("\1\2\3").ReadBigEndianU32(3), 0u);
}

TEST(EngineString, GoesToUtf16BytesAndBack) {
  EXPECT_EQ(CJXQ_WideString(u"A中").UTF16LE_Encode(true), "A\0\x2D\x4E\0\0"sv);
  // The last byte has no partner and is dropped.
  EXPECT_EQ(CJXQ_WideString::FromUTF16LE("A\0\x2D\x4E!"sv), u"A中");
  EXPECT_EQ(CJXQ_WideString::FromUTF16BE("\0A\x4E\x2D"sv), u"A中");
}

TEST(WideString, IsCutAtSeparators) {
  // A separator at the end opens no further part, while one at the start leaves an empty part
  // before it.
  EXPECT_THAT(SplitWideText(u"a,,b,", u','), testing::ElementsAre(u"a", u"", u"b"));
  EXPECT_THAT(SplitWideText(u",c", u','), testing::ElementsAre(u"", u"c"));
}

TEST(TextFormat, FollowsPrintf) {
  EXPECT_EQ(CJXQ_ByteString::Format("%5d|%-4s|%02X|%.2f|%c|%%|%.*s|%lld", 42, "ab", 10, 1.005, 'x', 2, "xyz",
                                    1LL << 40),
            "   42|ab  |0A|1.00|x|%|xy|1099511627776");
  // %s takes wide text here, %S and %hs take 8-bit text, and a lone % at the end prints nothing.
  EXPECT_EQ(CJXQ_WideString::Format(u"中%s %S %hs %c %I64d%", u"文", "é", "b", u'字', -1LL),
            u"中文 é b 字 -1");
}

TEST(TextFormat, RefusesHostileFormats) {
  EXPECT_EQ(CJXQ_WideString::Format(u"a%200000d", 1), u"Bad width");
  EXPECT_EQ(CJXQ_WideString::Format(u"a%99999999999999d", 1), u"Bad width");
  EXPECT_EQ(CJXQ_WideString::Format(u"%.*f", -1, 1.0), u"Bad precision");
  int untouched = 7;
  // %n writes nothing but still uses up its argument, so %d gets 3.
  EXPECT_EQ(CJXQ_WideString::Format(u"ab%n%d", &untouched, 3), u"ab3");
  EXPECT_EQ(untouched, 7);
}

}  // namespace
