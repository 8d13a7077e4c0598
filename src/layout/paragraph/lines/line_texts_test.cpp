/*
 * Pins down, by small examples, what the questions about a line's text answer. One table sets
 * texts that a question accepts beside near misses, and a loop puts both through the same function
 * pointer; contacts have their own table, as they need more facts than a text. The remaining tests
 * call the functions directly, for option markers, leaders, frames, very long texts and colours.
 * The tests share no state, so they may run in any order.
 */
#include "layout/paragraph/lines/line_texts.h"

#include <gtest/gtest.h>

#include "base/wide_string.h"

namespace layout {
namespace {

// Failure messages are streams of `char`, which can't print UTF-16 text, so it is turned into
// UTF-8 first.
std::string Shown(std::u16string_view text) { return CJXQ_WideString(text).UTF8Encode(); }

// Texts for which a question holds, and some for which it only nearly does.
struct Question {
  const char* name;
  // Functions that take more than a text are wrapped in lambdas. Those must capture nothing, or
  // they no longer convert to this pointer.
  bool (*holds)(std::u16string_view);
  // The views point at string literals, which outlive the table; a view of a temporary string
  // would dangle.
  std::vector<std::u16string_view> yes, no;
};

TEST(LineTexts, TellKindsApart) {
  // A near miss mostly differs from an accepted text in one point: 2019 has no 29 February, and
  // "2020年2月29" lacks its last character. The two cover label rows pin the difference between
  // editions: four characters before the label pass in Full but not in Lite.
  const Question questions[] = {
      {"date",
       IsDateText,
       {u"2020-02-29", u"2020年2月29日", u"1999/1/2"},
       {u"", u"2019-02-29", u"2020-13-01", u"0999-01-01", u"2020-1.5", u"2020年2月29", u"on 2020-02-28"}},
      {"Chinese date",
       [](std::u16string_view text) { return IsChineseDateText(text, 1, false); },
       {u"2023年5月6日", u"2023年5月", u"（2023年5月）", u"2023年"},
       {u"公元2023年", u"2023年5月6日。", u"2000000年5月6日", u"5月6日"}},
      {"percentages",
       IsPercentageText,
       {u"45%+55%", u"12.5%", u"+12%-3%"},
       {u"50%a", u"1.2.3%", u"%5%", u"5.%", u"50% 30%", u"%"}},
      {"organisation",
       EndsWithOrganisationWord,
       {u"某某公司", u"北京研究院"},
       {u"公司", u"公司和公司", u"某某公司a", u"某某公司的"}},
      {"dictionary entry",
       IsDictionaryEntryText,
       {u"abandon/əˈbændən/vt.放弃", u"book/buk/书"},
       {u"/buk/n.", u"book/buk/noun.", u"Book/buk/n.", u"and/or"}},
      {"two boxes", IsCheckboxPairText, {u"☐ yes ☐ no"}, {u"☐ a ☐ b ☐ c", u"yes ☐ no ☐", u"☐ yes ☐ no."}},
      {"order note",
       IsOrderNoteText,
       {u"（按姓氏笔画排序）", u"（排名不分先后）"},
       {u"（排序）", u"按姓氏排序", u"（按）排序）"}},
      {"label of numerals", IsNumeralLabelText, {u"12", u"(iv)", u"[3]", u"1/2"}, {u"", u"12a", u"b"}},
      {"url", LooksLikeUrl, {u"http://a.org/b/c"}, {u"http://a.org/b", u"a/b/c/d/e"}},
      {"cover label",
       [](std::u16string_view text) { return HasCoverFieldLabel(text, Edition::Full); },
       {u"姓名：张三", u"一二三四姓名"},
       {u"一二三四五姓名", u"姓名，学号"}},
      {"cover label, lite",
       [](std::u16string_view text) { return HasCoverFieldLabel(text, Edition::Lite); },
       {u"姓名，学号"},
       {u"一二三四姓名", u"研究生"}},
      {"four choices", HasRomanChoiceRow, {u"①Ⅰab②Ⅱab③Ⅲab④Ⅳ"}, {u"①Ⅰ②Ⅱ③Ⅲ④Ⅳ", u"①Ⅰab②Ⅱab③Ⅲab"}},
      {"names",
       [](std::u16string_view text) { return LooksLikePersonNames(text, Edition::Full); },
       {u"王 伟 李小明", u"欧阳修"},
       {u"王伟a", u"王伟？", u"的确如此"}},
  };
  for (const Question& question : questions) {
    for (const std::u16string_view text : question.yes)
      EXPECT_TRUE(question.holds(text)) << question.name << Shown(text);
    for (const std::u16string_view text : question.no)
      EXPECT_FALSE(question.holds(text)) << question.name << Shown(text);
  }
}

TEST(LineTexts, FindContacts) {
  const struct {
    // `colon_index` counts from 0, so it is 2 for "电话：". The two cases with "联系电话01012" differ
    // only in `part_count`, which alone turns the answer.
    ContactText line;
    bool is_contact;
  } cases[] = {
      {{.text = u"电话：010-12345678",
        .run_text = u"",
        .colon_index = 2,
        .part_count = 1,
        .latin_only = false},
       true},
      {{.text = u"电话：12345", .run_text = u"", .colon_index = 2, .part_count = 1, .latin_only = false},
       false},
      {{.text = u"联系电话01012", .run_text = u"", .colon_index = -1, .part_count = 2, .latin_only = false},
       true},
      {{.text = u"联系电话01012", .run_text = u"", .colon_index = -1, .part_count = 1, .latin_only = false},
       false},
      {{.text = u"x",
        .run_text = u"jane.doe@site.org",
        .colon_index = -1,
        .part_count = 1,
        .latin_only = true},
       true},
      {{.text = u"x", .run_text = u"Mail: a@b.cn", .colon_index = -1, .part_count = 1, .latin_only = true},
       true},
      {{.text = u"x",
        .run_text = u"for all that is missing write to jane@site.org",
        .colon_index = -1,
        .part_count = 1,
        .latin_only = true},
       false},
      {{.text = u"x", .run_text = u".jane@site.org", .colon_index = -1, .part_count = 1, .latin_only = true},
       false},
      {{.text = u"x",
        .run_text = u"jane@site.museum",
        .colon_index = -1,
        .part_count = 1,
        .latin_only = true},
       false},
      {{.text = u"x",
        .run_text = u"王伟 13812345678",
        .colon_index = -1,
        .part_count = 1,
        .latin_only = false},
       true},
      {{.text = u"x",
        .run_text = u"的确 13812345678",
        .colon_index = -1,
        .part_count = 1,
        .latin_only = false},
       false},
  };
  // Both texts are printed because many cases share the text "x" and differ only in `run_text`.
  for (const auto& c : cases)
    EXPECT_EQ(IsContactText(c.line), c.is_contact) << Shown(c.line.text) << Shown(c.line.run_text);
}

TEST(LineTexts, FindOptionMarkersInOrder) {
  // Joins the three flags into one string, so that a comparison also catches a flag that is set
  // wrongly. "ab " and "cd " keep their trailing blank.
  const auto found = [](std::u16string_view text) {
    const OptionMarkers markers = FindOptionMarkers(text);
    return std::string(markers.ab ? "ab " : "") + (markers.cd ? "cd " : "") + (markers.abc ? "abc" : "");
  };
  EXPECT_EQ(found(u"a.yes b.no"), "ab ");
  // Both letters are there, but b comes before a, so no flag is set.
  EXPECT_EQ(found(u"b.yes a.no"), "");
  EXPECT_EQ(found(u"A) 1 B) 2 C) 3 D) 4"), "ab cd abc");
  EXPECT_EQ(found(u"a) or A. 1 B. 2"), "ab ") << "a full stop makes the better marker";
}

TEST(LineTexts, LeadersAndFrames) {
  EXPECT_EQ(CountLeaderWeight(u"……ab", true), 6);
  // The three characters weigh 3 + 2 + 1 = 6.
  EXPECT_EQ(CountLeaderWeight(u"ab…‥.", false), 6);
  // A text without a leader gives 0; -1 is kept for an empty one.
  EXPECT_EQ(CountLeaderWeight(u"ab", true), 0);
  EXPECT_TRUE(IsFramedText(u"---- 5 ----", Edition::Lite));
  EXPECT_FALSE(IsFramedText(u"-- 5 --", Edition::Full));
  EXPECT_TRUE(IsFramedText(u"/* note */", Edition::Full));
  EXPECT_FALSE(IsFramedText(u"/* note */", Edition::Lite));
}

TEST(LineTexts, LongLinesEnd) {
  // Matching that recurses or backtracks for each character could run out of stack or time at this
  // length.
  const std::u16string brackets = u"（" + std::u16string(200000, u'按') + u"）";
  EXPECT_FALSE(IsOrderNoteText(brackets));
  EXPECT_FALSE(IsDateText(std::u16string(200000, u'1')));
}

TEST(LineTexts, ColorDifferences) {
  EXPECT_EQ(ColorDifferenceCIE94({0, 0, 0}, {0, 0, 0}), 0);
  EXPECT_NEAR(ColorDifferenceCIE94({50, 10, 0}, {53, 10, 0}), 3, 1e-4);
  // The chroma weight comes from the reference: 1 + 0.045 * 20 = 1.9. With the arguments swapped
  // it would be 1 and the result 20, so their order matters.
  EXPECT_NEAR(ColorDifferenceCIE94({50, 20, 0}, {50, 0, 0}), 20 / 1.9, 1e-4);
  // Neighbouring floats lie 0.5 apart at 5e6, so a small fixed margin would be rounded away there
  // and leave a range without length.
  for (const float value : {0.f, -0.5f, 5.f, 50.f, 500.f, 5000.f, 50000.f, 5e6f}) {
    EXPECT_TRUE(MakePointRange(value).HasLength()) << value;
  }
}

}  // namespace
}  // namespace layout
