/*
 * Checks which labels lines get, which of them are thrown out as false, and the flags for heading
 * numbers, dashes and brackets. Tests that need a whole line put text into a TestBlock and read
 * the line back from block->lines, so they depend on the layout as well. FindHeadLabel,
 * OpensWithFalseLabel and HasMarkedHeadingNumber are given plain strings. LabelsOf turns the
 * labels of a line into one short string to compare. The LineLabelsTest cases run once for each
 * entry of kEditions.
 */
#include "layout/paragraph/lines/line_labels.h"

#include <gmock/gmock.h>

#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;

// Hex shows the bytes of a code apart: in 4064 the 64 is the character behind the bullet.
std::string Hex(int value) {
  char text[16];
  std::snprintf(text, sizeof text, "%x", value);
  return text;
}

// "100/1(3)" for a label of code 0x100, form 1 and number 3; "#2" for an ordinal one of two characters.
std::string LabelsOf(const CJXQDFLR_StatisticLine& line) {
  std::string shown;
  for (const LineLabel& label : line.labels) {
    if (!shown.empty()) shown += ' ';
    // An ordinal label is shown by its length alone, so the cases do not depend on its other
    // fields.
    if (label.ordinal_label > 0) {
      shown += '#' + std::to_string(UnpackLabel(label.ordinal_label).length);
      continue;
    }
    shown += Hex(label.code) + '/' + Hex(label.form);
    for (const int number : label.numbers) shown += '(' + std::to_string(number) + ')';
  }
  return shown;
}

class LineLabelsTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, LineLabelsTest, testing::ValuesIn(kEditions));

// Labels appear in the order in which the line holds them. "1.2.3 A section" shows an ordinal one
// of 5 characters, then a plain number, then the section number with its three parts.
TEST_P(LineLabelsTest, FindsLabels) {
  const struct {
    const char *text, *full, *lite = nullptr;
  } cases[] = {
      {"3) third item", "#2 100/5(3)"},
      {"(4) fourth item", "#3 100/4(4)"},
      {"12. twelfth item", "#3 100/1(0)"},
      {"1.2.3 A section", "#5 100/2(3) 200/1(1)(2)(3)"},
      {"b) an item", "#2 300/5(2)"},
      {"iv) an item", "100/5(4)"},
      {"\u2022 a bullet", "4020/2"},
      {"Part IV. The end of it", "100/2(4)", ""},
      {"#define some thing", "", "4064/2"},
      // Running text
      {"2015 was a good year", ""},
      {"1815. That was the year", "100/1(1815)"},
      {"A line of text", ""},
      {"Mix it up with that", ""},
      {"It rains today", ""},
      {"1. 2 apart", "#3 100/1(0)"},
      {"U.S. ships leave", ""},
      {"J. R. Smith wrote", ""},
      {"B. Ropes and nets", "300/1(-1)"},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.text});
    const bool is_lite = GetParam() == Edition::Lite;
    // `lite` is filled in only where the editions differ. An empty string there expects no labels,
    // while nullptr means that `full` holds for both.
    EXPECT_EQ(LabelsOf(*block->lines[0]), is_lite && c.lite ? c.lite : c.full) << c.text;
  }
}

TEST_P(LineLabelsTest, QuantitiesAndEquationsAreNoLabels) {
  // The cases come close to each other on purpose: "3 kg" is a quantity, but "3 kings" is not,
  // though both go on with a k.
  const struct {
    const char* text;
    bool is_false;
  } cases[] = {{"3 kg of flour", true},
               {"2.5 cm wide and", true},
               {"3. kept apart", false},
               {"12 Title", false},
               {"3 kings of old", false}};
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.text});
    EXPECT_EQ(block->lines[0]->is_false_number_label, c.is_false) << c.text << LabelsOf(*block->lines[0]);
  }
}

TEST_P(LineLabelsTest, ChineseLabels) {
  // 第三章 gets no label by itself but one of 3 characters with text behind it. The numbers in
  // 2019年5月6日 and 3个苹果 belong to a date and a count.
  const struct {
    const char16_t* text;
    const char* labels;
    bool is_false = false;
  } cases[] = {
      {u"第三章总则第一", "#3"},
      {u"一、任务和目标", "#2 100/17(0)"},
      {u"（二）任务目标", "#3 100/4(1)"},
      {u"2019年5月6日星期一", ""},
      {u"3个苹果和梨子", ""},
      {u"第三章", ""},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.page().Ideographs(c.text, {.x = 50, .y = 700});
    EXPECT_EQ(LabelsOf(*block->lines[0]), c.labels) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

// A Chinese number further out than another sort of label belongs to a sentence, unless the lines are far
// apart.
TEST_P(LineLabelsTest, LinesAboveDecide) {
  // The label 2） above is not of a Chinese form, so FitsLinesAbove goes by the indent. With the
  // line above 20 further in, a gap of 12 refuses the number, while a gap of 60 lets it stand.
  const struct {
    float indent_above, gap;
    bool is_label;
  } cases[] = {{20, 12, false}, {0, 12, true}, {20, 60, true}};
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.page().Ideographs(u"2）上面的一行", {.x = 50 + c.indent_above, .y = 700});
    block.page().Ideographs(u"一、任务和目标", {.x = 50, .y = 700 - c.gap});
    const auto& labels = block->lines[1]->labels;
    // 0x17 is number_form::kChinese. Only this form is looked for, as the line may carry other
    // labels too.
    const bool is_numbered =
        std::ranges::any_of(labels, [](const auto& label) { return label.form == 0x17; });
    EXPECT_EQ(is_numbered, c.is_label) << c.indent_above << ' ' << c.gap;
  }
}

TEST(LineLabels, TellDatesFromLabels) {
  // 12章注释一 has a label only as a note, which may lack the space behind its number. "28.12" needs
  // text behind it: alone it gives none, before "Boats" one of 5 characters.
  const struct {
    const char16_t* text;
    Edition edition;
    bool is_note;
    int length;  // of the label; 0 for none
  } cases[] = {
      {u"5月薪酬说明", Edition::Full, false, 0},   {u"1.月薪酬说明", Edition::Full, false, 2},
      {u"1.月份统计表", Edition::Full, false, 2},  {u"12•31 New Year", Edition::Full, false, 0},
      {u"12章注释一", Edition::Full, true, 2},     {u"12章注释一", Edition::Full, false, 0},
      {u"a.b is a name", Edition::Lite, false, 0}, {u"28.12", Edition::Full, false, 0},
      {u"28.12 Boats", Edition::Full, false, 5},
  };
  for (const auto& c : cases) {
    // The same string serves as `text` and `run_text`.
    const std::optional<HeadLabel> found = FindHeadLabel(c.text, c.text, c.edition, c.is_note);
    EXPECT_EQ(found ? found->label.length : 0, c.length) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

TEST(LineLabels, FalseLabels) {
  const struct {
    const char16_t* text;
    bool is_false;
  } cases[] = {{u"3个苹果", true},   {u"第3步骤", false}, {u"第1部分", false}, {u"第1部电影", true},
               {u"(1)：说明", true}, {u"(1)说明", false}, {u"[J].2019", true}, {u"a甲乙", true},
               {u"h=3", false},      {u"5ml水", true},    {u"5.说明", false},  {u"12", false}};
  for (const auto& c : cases) {
    // OpensWithFalseLabel wants the ordinal label of the line; with no line here, ParseListLabel
    // reads it from the string.
    const ListLabelCode label = ParseListLabel(c.text);
    EXPECT_EQ(OpensWithFalseLabel(c.text, c.text, label, Edition::Full), c.is_false)
        << CJXQ_WideString(c.text).UTF8Encode();
  }
  // The editions differ on this text: the table above expects it to be a true label in Full.
  EXPECT_TRUE(OpensWithFalseLabel(u"第1部分", u"第1部分", ParseListLabel(u"第1部分"), Edition::Lite));
}

TEST(LineLabels, HeadingNumbers) {
  // Numbers may go five deep but not six. "12.5% growth" is a percentage, whereas 3.5.1 has one
  // part too many for that and counts as a heading in spite of its sign.
  const struct {
    const char* text;
    bool is_heading;
  } cases[] = {{"1. Introduction", true},    {"1.2 Scope of this", true},      {"see 1.2 for that", false},
               {"12.5% growth", false},      {"3.5.1% Growth", true},          {"Chapter One", false},
               {"1.2.3.4.5    Title", true}, {"1.2.3.4.5.6", false},           {"U.S. Exports", false},
               {"Ann B. Clark", false},      {"Positions. The Others", false}, {"cf. § 16 Act", false}};
  for (const auto& c : cases) {
    TestBlock block;
    block.Type({c.text});
    EXPECT_EQ(block->lines[0]->has_heading_number, c.is_heading) << c.text;
  }
  TestBlock abbreviation;
  // Types the line in three pieces, "No" at 50, "I" at 68 and ".Q." at 74, so that the
  // abbreviation is spread over separate pieces of text.
  for (float x = 50; const std::string_view part : {"No", "I", ".Q."}) {
    abbreviation.Type({part}, {.x = x, .y = 300});
    x += part.size() == 2 ? 18 : 6;
  }
  EXPECT_TRUE(abbreviation->lines[0]->has_heading_number);
  TestBlock by_letter;
  // Each letter is typed by itself, 6 apart, so the full stop stands alone as well. The word must
  // still not pass for a heading number.
  for (float x = 50; const char letter : std::string_view("apples.")) {
    // A single char has no terminating zero, so the view is made from its address and a length of
    // 1.
    by_letter.Type({{&letter, 1}}, {.x = x, .y = 700});
    x += 6;
  }
  EXPECT_FALSE(by_letter->lines[0]->has_heading_number);
  // The mark is enough without a title: 第3章 and 三、 are complete texts here.
  for (const char16_t* text : {u"第三章总则", u"第3章", u"（二）", u"(12)text", u"三、"})
    EXPECT_TRUE(HasMarkedHeadingNumber(text)) << CJXQ_WideString(text).UTF8Encode();
  // "3章" lacks the 第 and "12)text" the opening bracket. The empty string must give false too.
  for (const char16_t* text : {u"3章", u"12)text", u"(a)", u"", u"）", u"(2)a]"})
    EXPECT_FALSE(HasMarkedHeadingNumber(text)) << CJXQ_WideString(text).UTF8Encode();
}

TEST_P(LineLabelsTest, MarksAtHead) {
  // A dash with a space behind it is a bullet and sets no dash flag, but one before a comma or a
  // second dash does. A number in brackets may have three digits, not four, and
  // is_bracket_enclosed wants the brackets to hold the whole line.
  const struct {
    const char* text;
    bool dash, double_dash, bracket_number, enclosed;
  } cases[] = {
      {"\u2014 a bullet", false, false, false, false},
      {"\u2014\u2014 dashes", true, true, false, false},
      {"\u2014, a dash", true, false, false, false},
      {"(123) words", false, false, true, false},
      {"(12)", false, false, true, true},
      {"(1234) no", false, false, false, false},
      {"(a1) neither", false, false, false, false},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.text});
    const CJXQDFLR_StatisticLine& line = *block->lines[0];
    EXPECT_EQ(line.starts_with_dash, c.dash) << c.text;
    EXPECT_EQ(line.starts_with_double_dash, c.double_dash) << c.text;
    EXPECT_EQ(line.starts_with_bracket_number, c.bracket_number) << c.text;
    EXPECT_EQ(line.is_bracket_enclosed, c.enclosed) << c.text;
  }
}

TEST(LineLabels, SmallNumberAtHead) {
  // The rest of the line stands at 700. A "1" of size 6 is small at both heights but raised only
  // at 703; at size 10 no small head is found.
  const struct {
    float size, y;
    bool is_small, is_raised;
  } cases[] = {{6, 703, true, true}, {6, 700, true, false}, {10, 700, false, false}};
  for (const auto& c : cases) {
    TestBlock block;
    block.page().Text("1", {.x = 50, .y = c.y, .size = c.size});
    block.Type({"see the other volume"}, {.x = 60, .y = 700});
    const std::optional<SmallHead> head = FindSmallHead(*block->lines[0]);
    ASSERT_EQ(head.has_value(), c.is_small) << c.size << ' ' << c.y;
    // Repeats the condition of DetectPartLabel and has to change along with it.
    const bool is_raised = head && head->room_above <= 1 && head->room_below >= 1;
    EXPECT_EQ(is_raised, c.is_raised) << c.size << ' ' << c.y;
  }
}

TEST(LineLabels, EndlessNumbersSaturate) {
  TestBlock block;
  // Sixty nines are far beyond the range of an int. Adding up the digits without a limit would
  // overflow and could turn the value negative, which is what the loop below looks for.
  const std::string number(60, '9');
  block.Type({number + "." + number + " of no use"}, {.x = 0, .y = 700, .size = 1});
  for (const LineLabel& label : block->lines[0]->labels)
    for (const int value : label.numbers) EXPECT_GE(value, 0);
}

}  // namespace
}  // namespace layout
