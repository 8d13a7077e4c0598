/*
 * Runs the text tests on literal strings, without a page or a table. Predicates with one parameter
 * share a table of passing and failing texts; those that take two lines have tables of their own.
 * A failure names the kind of test or prints the text, since one loop runs through many cases.
 */
#include "layout/generators/tables/fill/text/cell_texts.h"

#include <gtest/gtest.h>

#include "base/wide_string.h"
#include "layout/generators/tables/fill/text/captions.h"
#include "layout/generators/tables/fill/text/sentences.h"

namespace layout {
namespace {

using TextTest = bool (*)(std::u16string_view);

// `test` is a plain function pointer, so a predicate fits here if it takes one view and returns
// bool. The views point to literals, which outlive the table.
struct TextCase {
  const char* what;
  TextTest test;
  std::vector<std::u16string_view> passes, fails;
};

TEST(CellTexts, TellWhatStandsInACell) {
  // Many failing texts are one step from a passing one: "(1)" lacks a letter, "2019年度" goes on
  // after the year, and "续表1" has its keyword one character too late.
  const TextCase cases[] = {
      {"label",
       IsParenthesizedLabel,
       {u"(a)", u"（一）", u"(iv)", u"(第1)"},
       {u"(1)", u"(12)", u"((a))", u"(ab(cdef)", u"()", u"(a", u""}},
      {"Chinese", IsMostlyDigitsOrHan, {u"第12章", u"一月"}, {u"12345", u"第ab", u""}},
      {"Latin", IsMostlyAsciiAlphanumeric, {u"Total", u"abc12"}, {u"ab12", u"é", u"a.b.", u""}},
      {"year", IsYearText, {u"2021", u"２０２１", u"2021年"}, {u"202年", u"20211", u"202a"}},
      {"date",
       IsYearMonthDayText,
       {u"2019", u"2019年", u"2019年12月", u"2019年12月31日"},
       {u"2019年度", u"19年", u"20年5月", u"2020年5月1日止", u"2021年3月5"}},
      {"clause", EndsWithCjkPausePunctuation, {u"收入增加，"}, {u"收入加，", u"收入增加了"}},
      {"caption",
       IsNumberedCaptionText,
       {u"表1 主要财务指标", u"Table 2: Results", u"图表12", u"T a b l e 4"},
       {u"续表1", u"表格", u"表A", u"Notes to Table 3", u"Results", u""}},
  };
  for (const TextCase& c : cases) {
    for (const std::u16string_view text : c.passes)
      EXPECT_TRUE(c.test(text)) << c.what << ": " << CJXQ_WideString(text).UTF8Encode();
    for (const std::u16string_view text : c.fails)
      EXPECT_FALSE(c.test(text)) << c.what << ": " << CJXQ_WideString(text).UTF8Encode();
  }
}

TEST(CellTexts, KnowANumberOnTwoLines) {
  struct Case {
    std::u16string_view first, second;
    bool is_number;
  };
  // The failures stop at different checks. "1234" has no comma, and "567" brings no mark of its
  // own. "1,2345" with ",6" leaves one digit behind the last comma, ".5.6" has a second point in
  // its fraction, and "a,234" reaches the check of single characters.
  const Case cases[] = {
      {u"12,345", u",678", true}, {u"1,234", u".56", true},   {u"1,234,", u"567.8", true},
      {u"1234", u",567", false},  {u"1,2345", u",6", false},  {u"1,234", u".5.6", false},
      {u"1,234", u"567", false},  {u"a,234", u",567", false}, {u"", u"", false},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(IsGroupedNumberPair(c.first, c.second), c.is_number)
        << CJXQ_WideString(c.first).UTF8Encode() << " " << CJXQ_WideString(c.second).UTF8Encode();
  }
}

TEST(Sentences, RunOnFromAPauseToAStop) {
  struct Case {
    const char* what;
    std::u16string_view first, second;
    bool runs_on;
  };
  // A pause in the first line opens the sentence, and a stop after it ends it. In the second line
  // a stop must come before any further pause, unless the first line itself ends with the pause;
  // then "利" is enough.
  const Case cases[] = {
      {"ends with a comma", u"本年收入比上年增加，", u"利", true},
      {"ends after it", u"本年收入，比上年", u"增加了五成。利润", true},
      {"begins with the stop", u"本年收入，比上年", u"。利润增加", true},
      {"another clause first", u"本年收入，比上年", u"增加，五成。", false},
      {"ended before", u"本年收入，增加。其他", u"增加了五成。", false},
      {"no pause", u"本年收入比上年", u"增加了五成。", false},
      {"short", u"收入，", u"增加了五成。", false},
      {"nothing follows", u"本年收入比上年增加，", u"", false},
  };
  for (const Case& c : cases) EXPECT_EQ(IsSentenceContinued(c.first, c.second), c.runs_on) << c.what;
}

}  // namespace
}  // namespace layout
