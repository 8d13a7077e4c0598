/*
 * Checks the character sets, the text recognizers and the number parser against tables of
 * examples. Each row of the first two tables holds a function, inputs it must accept and inputs it
 * must refuse; one loop runs them all, so a new example needs only a table entry. The later tests
 * call functions whose arguments or results do not fit that form.
 */
#include "layout/framework/characters/keywords.h"

#include <gtest/gtest.h>

#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/page_numbers.h"

namespace layout {
namespace {

// `others` holds near misses, such as "²" for a digit or "、" for the end of a clause, so that a
// set that grows too wide is noticed.
TEST(CharacterSets, HoldWhatTheirNamesSay) {
  struct Case {
    const char* what;
    bool (*test)(char32_t);
    std::u32string_view members, others;
  };
  const Case cases[] = {
      {"end of a clause", IsSentenceEndChar, U"。:，;﹐︔", U"、p4ｐ４"},
      {"leader", IsLeaderDotChar, U".·…、", U"-,"},
      {"in a number", IsNumberingChar, U"V十／⒊７㈩", U"百A-"},
      {"digit or numeral", IsDigitOrChineseNumeral, U"7٣百零", U"Ⅳ①"},
      {"punctuation", IsPunctuationOrEnclosedNumberChar, U"①-(+“", U"7²a"},
      {"option", IsListMarkerLeadChar, U"(Aｄ①⑴", U"eG²"},
      {"wide letters", IsLatinLetterOrFullwidth, U"azＡｚ", U"1ｱ"},
      {"surname", IsCommonSurnameChar, U"王哀丁", U"的a"},
      {"mark or small kana", IsNonSpacingMarkOrHiragana, U"\u0301あ", U"アa"},
  };
  for (const Case& c : cases) {
    // The expectations in the loops share their lines, so the trace is what tells which row has
    // failed.
    SCOPED_TRACE(c.what);
    for (const char32_t member : c.members) EXPECT_TRUE(c.test(member)) << std::hex << uint32_t{member};
    for (const char32_t other : c.others) EXPECT_FALSE(c.test(other)) << std::hex << uint32_t{other};
  }
}

TEST(Keywords, TellNumbersAndHeadings) {
  struct Case {
    const char* what;
    bool (*test)(std::u16string_view);
    std::vector<std::u16string_view> members, others;
  };
  // The refused texts sit just past a limit: "图书馆目录" is one character too long, "1-2-3-4" has one
  // dash too many, and "第三章（上下两册）" has four characters in brackets where three are allowed.
  const Case cases[] = {
      {"contents", IsContentsHeadingText, {u"目录", u"本书目录"}, {u"图书馆目录", u"目录页", u""}},
      {"number",
       IsNumberingToken,
       {u"1-2", u"(3)", u"第三章", u"Ⅱ", u"1-2-3"},
       {u"1-2-3-4", u"-1", u"1-", u"(-1)", u"()", u"A", u""}},
      {"chapter",
       IsChapterLabelText,
       {u"第三章（上）", u"第三章（上下册）"},
       {u"第三章（上下两册）", u"第（上）", u"第"}},
      {"page number", IsDashWrappedDigits, {u"-12-", u"—7", u"5"}, {u"--", u"-", u"1.5", u""}},
      {"labelled page number",
       IsLabelledPageNumber,
       {u"Page 14", u"p. 2", u"Página 1/ 3", u"Seite 1 von 12", u"СТР. 7", u"P1-33"},
       {u"Chapter 5", u"Page", u"Page 3 Results", u"Page 3 or perhaps 4", u"14", u""}},
      {"list",
       IsListNumberText,
       {u"3.", u"三、", u"…", u"(12)", u"〔三〕"},
       {u"3", u"A.", u"()", u"(1a)", u""}},
      {"caption",
       IsNumberedCaption,
       {u"table3", u"fig.iv:foxes", u"exhibitb.2", u"tablea:foxes", u"rysunek5-lisy", u"图1"},
       {u"tables:", u"mapping", u"tablecloths", u"table", u"3"}},
      {"running number", IsSerialNumberHeader, {u"No", u"序号"}, {u"No.", u""}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Converted to UTF-8 so that a failure prints readable text.
    for (const auto member : c.members) EXPECT_TRUE(c.test(member)) << CJXQ_WideString(member).UTF8Encode();
    for (const auto other : c.others) EXPECT_FALSE(c.test(other)) << CJXQ_WideString(other).UTF8Encode();
  }
}

TEST(Keywords, ReadNumbers) {
  // Failure has to differ from zero: "零" gives 0, while "十二", which lacks a digit before its unit,
  // gives nothing. The last row runs past int and must stop at its largest value.
  const std::pair<std::u16string_view, std::optional<int>> cases[] = {
      {u"0012", 12},
      {u"１２", 12},
      {u"二十三", 23},
      {u"一百零五", 105},
      {u"三千", 3000},
      {u"零", 0},
      {u"十二", std::nullopt},
      {u"二二", std::nullopt},
      {u"12三", std::nullopt},
      {u"", std::nullopt},
      {u"99999999999", std::numeric_limits<int>::max()}};
  for (const auto& [text, value] : cases) {
    EXPECT_EQ(ParseNumberText(text), value) << CJXQ_WideString(text).UTF8Encode();
  }
  const CJXQ_WideString numbers[] = {u"3", u"4", u"5", u"7"};
  // The first three are 3, 4 and 5. The whole array adds the step from 5 to 7, which breaks the
  // run.
  EXPECT_TRUE(StringsAreConsecutiveNumbers({numbers, 3}));
  EXPECT_FALSE(StringsAreConsecutiveNumbers(numbers));
  EXPECT_FALSE(StringsAreConsecutiveNumbers({numbers, 1}));
}

TEST(Keywords, CompareWordsAsAsked) {
  // Run for each edition, because one word list applies to the full edition only; "籍贯" is on it
  // and "电话" is not.
  for (const Edition edition : kEditions) {
    EXPECT_TRUE(MatchesFieldLabelWord(u"联系电话：", edition));
    // "电话" stands inside the text, so the default finds it and a test of the beginning does not.
    EXPECT_FALSE(MatchesFieldLabelWord(u"联系电话：", edition, WideStringStartsWith));
    EXPECT_EQ(MatchesFieldLabelWord(u"籍贯：", edition), edition == Edition::Full);
  }
  EXPECT_TRUE(MatchesTableWord(u"Statistical Table", WideStringStartsOrEndsWithLower));
  // WideStringStartsWith leaves case alone, so the capital "T" does not match "table".
  EXPECT_FALSE(MatchesTableWord(u"Table 1", WideStringStartsWith));
  // The words come in reverse order here, which must not matter; the same word on both sides is no
  // pair.
  EXPECT_TRUE(ContainsCausalPair(u"所以他来了", u"因为下雨"));
  EXPECT_FALSE(ContainsCausalPair(u"因为下雨", u"因为下雨"));
  const CJXQ_WideString lines[] = {u"a1", u"b1", u"a2"};
  // "a1" and "b1" share their last character. With "a2" added neither end is common to all three.
  EXPECT_TRUE(LinesShareFirstLastChar({lines, 2}));
  EXPECT_FALSE(LinesShareFirstLastChar(lines));
}

}  // namespace
}  // namespace layout
