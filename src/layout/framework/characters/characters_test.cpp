/*
 * Checks the character tables, the numeral and label parsers, the text recognizers and the script
 * tests against lists of cases with their expected answers. Recognizers get their text through
 * Feed, one UTF-16 unit at a time until they decide, and ExpectLabels adds the number of the
 * previous label and compares the value found. Where fonts, shapes or tagged elements matter, a
 * TestPage supplies them. Recognizers keep state, so the listed cases start with a new one each
 * time.
 */
#include <gtest/gtest.h>

#include <climits>

#include "base/utf8.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/list_labels.h"
#include "layout/framework/characters/list_recognizers.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/fonts/font_utils.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using Text = std::u16string_view;
using List = CJXQDFLR_TxtRcgr_List;
using Label = CJXQDFLR_TxtRcgr_ListLbl;
using Bullet = CJXQDFLR_TxtRcgr_ListBullet;
using PageNumber = CJXQDFLR_TxtRcgr_TOC_PageNumber;

// The first answer but kMore, and how many characters had been taken before it.
std::pair<int, int> Feed(CJXQDFLR_TextRecognizer& recognizer, Text text) {
  for (size_t index = 0; index < text.size(); ++index) {
    // The index is that of the deciding character, which is not counted as taken. In "Tom: hi" the
    // answer comes at "h", so the count is 5.
    if (const int answer = recognizer.FeedChar(text[index]); answer != recognizer.kMore)
      return {answer, index};
  }
  // A count equal to the length of the text thus means that no character settled it and Finish had
  // to.
  return {recognizer.Finish(), text.size()};
}

TEST(CharTables, KnowCaptionsSurnamesAndBullets) {
  // Covers mixed and upper case, a word without a blank before its number, and 图表, where 图 alone
  // is not followed by a number.
  for (const Text text : {u"Fig.3", u"图1", u"FIGURE12", u"图表二"})
    EXPECT_TRUE(StartsWithFigureCaption(text));
  // In turn: a blank before the number, no number, a word that is not at the start, and a word
  // from the other list.
  for (const Text text : {u"figure 1", u"fig", u"a fig.3", u"Table2"})
    EXPECT_FALSE(StartsWithFigureCaption(text));
  EXPECT_TRUE(StartsWithTableCaption(u"Table2"));
  EXPECT_FALSE(StartsWithTableCaption(u"表格"));

  // For a name of one character the second argument has to be 0, which selects the table of single
  // surnames.
  for (const Text name : {u"赵", u"普", u"公孙", u"公羊", u"欧阳", u"吴铭"})
    EXPECT_TRUE(IsChineseSurname(name[0], CharAt(name, 1)));
  // "阳太" spans two neighbouring entries of the table, and the last two names take in the space
  // between entries. They would be found if the search did not ask for a complete entry.
  for (const Text name : {u"一", u"公一", u"阳太", u" 太", u"阳 "})
    EXPECT_FALSE(IsChineseSurname(name[0], CharAt(name, 1)));

  const CharClassSet bullets = GetCharClassSet(CharClassType::kBullets);
  // Both dashes lie in the range with index 3. U+2015 falls in the gap behind it, the blank before
  // the first range, and 0xFFFF behind the last, where the search runs to the end.
  const std::pair<char32_t, int> cases[] = {{U'–', 3},  {U'—', 3},  {U'•', 4},
                                            {U'―', -1}, {U' ', -1}, {0xFFFF, -1}};
  // The plus turns the character into a number, as a stream takes no char32_t.
  for (const auto& [c, index] : cases) EXPECT_EQ(bullets.IndexOfChar(c), index) << +c;
}

TEST(Numerals, Roman) {
  struct Case {
    Text text;
    // The value comes from ParseRomanNumeral and `proper` from IsRomanNumeral, and neither follows
    // from the other.
    std::optional<int> value;
    bool proper;
  };
  // The parser takes "VV" as 10 and reads the single-character numerals, while IsRomanNumeral
  // refuses both. "MMMM" is the reverse: proper, but without a value. A subtraction such as "IC"
  // or "IIX" fails in both.
  const Case cases[] = {{u"xix", 19, true},    {u"MCMXCIV", 1994, true}, {u"Ⅻ", 12, false},
                        {u"ⅿⅳ", 1004, false},  {u"VV", 10, false},       {u"MMMM", {}, true},
                        {u"MMMMM", {}, false}, {u"IIII", {}, false},     {u"VX", {}, false},
                        {u"IIX", {}, false},   {u"IXI", {}, false},      {u"IXC", {}, false},
                        {u"IC", {}, false},    {u"XA", {}, false},       {u"", {}, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.text));
    EXPECT_EQ(ParseRomanNumeral(c.text), c.value);
    EXPECT_EQ(IsRomanNumeral(c.text), c.proper);
  }
}

TEST(ListLabels, Forms) {
  using enum LabelForm;
  using NumberingKind::kChineseNumeral, NumberingKind::kDigit, NumberingKind::kLowerLetter;
  struct Case {
    Text text;
    // The code starts with the number of characters the label takes, including punctuation right
    // behind it but no blank: 5 for "第12节、总则", 2 for "1. x".
    ListLabelCode label;
    bool non_zero = true;
  };
  // With kMultiLevel the last number grows with the levels, 2 for "1.2 x" and 3 for "1.0.2 x", but
  // "1.2" with nothing behind it gives 1.
  const Case cases[] = {
      {u"第三章", {3, kOrdinal, kChineseNumeral, 1}},
      {u"第12节、总则", {5, kOrdinal, kDigit, 3}},
      {u"第三〇章：", {5, kOrdinal, kChineseNumeral, 1}},
      {u"2)", {2, kBeforeBracket, kDigit, 1}},
      {u"b）、x", {3, kBeforeBracket, kLowerLetter, 2}},
      {u"(4)x", {3, kBracketed, kDigit, 1}},
      {u"[0] x", {3, kBracketed, kDigit, 4}, false},
      {u"1.2 x", {3, kMultiLevel, kDigit, 2}},
      {u"1.2", {2, kMultiLevel, kDigit, 1}},
      {u"1.2345 x", {6, kMultiLevel, kDigit, 2}},
      {u"1. x", {2, kMultiLevel, kDigit, 1}},
      {u"1 x", {1, kMultiLevel, kDigit, 1}},
      {u"0.x", {2, kMultiLevel, kDigit, 1}},
      {u"1.0.2 x", {5, kMultiLevel, kDigit, 3}, false},
      {u"1.1.1.1.1.1x", {11, kMultiLevel, kDigit, 6}},
      {u"一、二、", {2, kMultiLevel, kChineseNumeral, 1}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.text));
    EXPECT_EQ(ParseListLabel(c.text), c.label);
    // "[0]" and "1.0.2" count as having a zero, while "0.x" does not.
    EXPECT_EQ(LabelNumberIsNonZero(c.text, c.label), c.non_zero);
  }
  // The line has 3 + 253 = 256 characters and is refused for its length alone, since "1. x" is a
  // label.
  const std::u16string long_line = u"1. " + std::u16string(253, u'x');
  // Near misses of the accepted forms: an ordinal without its unit, four digits before a bracket,
  // brackets that don't match, and seven levels where six are still accepted.
  for (const Text text :
       std::initializer_list<Text>{u"", u"第三", u"第12", u"1234)", u"ab)", u"(4]", u"12x", u"1 2 x",
                                   u"1.234x", u"2021. x", u"1.1.1.1.1.1.1x", u". x", long_line}) {
    EXPECT_FALSE(ParseListLabel(text)) << Utf16ToUtf8String(text);
  }
}

TEST(ListLabels, Values) {
  // The mark behind the number is needed: "12" gives 0 but "１２)" gives 12. Letters count from 1,
  // so "z" is 26. Numerals may be written by place, 三〇 for 30, or with units, 二十 for 20. A number
  // too large for an int stops at INT_MAX.
  const std::pair<Text, int> cases[] = {{u"十二、", 12},
                                        {u"二十、", 20},
                                        {u"三〇、", 30},
                                        {u"一百〇五、", 105},
                                        {u"贰拾壹、", 21},
                                        {u"１２)", 12},
                                        {u"Ｃ)", 3},
                                        {u"z)", 26},
                                        {u"⑦ ", 7},
                                        {u"12", 0},
                                        {u"99999999999999)", INT_MAX}};
  for (const auto& [text, value] : cases)
    EXPECT_EQ(EvalPlainLabelNumber(text), value) << Utf16ToUtf8String(text);
  // A blank parts levels as a full stop does, and 10 stays ten rather than a decimal fraction. A
  // level without a number reads as 0.
  EXPECT_EQ(EvalMultiLevelLabelNumbers(u"3.10 2."), (std::vector{3, 10, 2}));
  EXPECT_EQ(EvalMultiLevelLabelNumbers(u"1.a"), (std::vector{1, 0}));
}

TEST(TextRecognizers, FirstWord) {
  // Each text's word ends at the bar.
  for (const Text marked : {u"Fig 1.| Text",
                            u"Chapter| 1",
                            u"FIG| 1",
                            u"to be| or",
                            u"  well-|known",
                            u"s'ouvrent| avant",
                            u"www.example.org/a| b",
                            u"✉|a@b.org",
                            u"☎| 12",
                            u"中|文",
                            u"中。”|文",
                            u"12| a",
                            u"1.2|节",
                            u"- |item",
                            u"-item| a",
                            u"•| a",
                            u"(note)| a",
                            u"abc|中",
                            u"word|",
                            u"новый| текст",
                            u"в нем| и",
                            u"새로운| 글",
                            u"שלום| עולם",
                            u"السلام| عليكم"}) {
    std::u16string text(marked);
    // The position of the bar is also the expected count, so it has to be found before the bar is
    // erased. For "word|" it equals the length of the text, which means the word was ended by
    // Finish.
    const size_t end = text.find(u'|');
    CJXQDFLR_TxtRcgr_Wordbreak recognizer;
    EXPECT_EQ(Feed(recognizer, text.erase(end, 1)), (std::pair<int, int>(recognizer.kWordEnded, end)))
        << Utf16ToUtf8String(marked);
  }
}

TEST(TextRecognizers, PageNumberFromTheEnd) {
  struct Case {
    Text line;
    int answer;
    int taken;
  };
  // Three dots make a leader: "a....12" is settled at the third dot from the right, after 4
  // characters. A "…" is enough by itself, and "‥" needs one more dot. With two dots "a..12" is
  // refused. "JAN" and "SEPT" are refused as months once the blank before them is seen, whereas
  // "xAPR" turns out to be a longer word.
  const Case cases[] = {
      {u"a....12", PageNumber::kAfterLeader, 4},  {u"a. .2.14", PageNumber::kAfterLeader, 6},
      {u"a…12", PageNumber::kAfterLeader, 2},     {u"a‥.12", PageNumber::kAfterLeader, 3},
      {u"a...... 12", PageNumber::kAfterWord, 3}, {u"a..xiv", PageNumber::kAfterWord, 3},
      {u"a P.12", PageNumber::kAfterCapitals, 3}, {u"PLAN 12", PageNumber::kAfterCapitals, 5},
      {u"xAPR 3", PageNumber::kAfterLongWord, 5}, {u"a (12)", PageNumber::kBracketed, 3},
      {u"a -12-", PageNumber::kAfterHyphen, 3},   {u"3/12", PageNumber::kAfterSlash, 2},
      {u"x JAN 12", PageNumber::kRejected, 6},    {u"x SEPT 1", PageNumber::kRejected, 6},
      {u"a..12", PageNumber::kRejected, 4},       {u"12", PageNumber::kRejected, 2},
      {u"here", PageNumber::kRejected, 0},
  };
  for (const Case& c : cases) {
    PageNumber recognizer;
    // The line is reversed because this recognizer reads from its end, so the counts in the cases
    // run from the right.
    EXPECT_EQ(Feed(recognizer, std::u16string(c.line.rbegin(), c.line.rend())), std::pair(c.answer, c.taken))
        << Utf16ToUtf8String(c.line);
  }

  PageNumber tabbed;
  tabbed.FeedChar('7');
  // Copies carry the state after "7", so three continuations can be tried from the same point.
  PageNumber spaced = tabbed, refused = tabbed;
  // A gap right before the number accepts it at once, and so does a wide gap after a blank. A
  // dollar sign in front has it refused.
  EXPECT_EQ(tabbed.FeedGap(), PageNumber::kAfterWord);
  spaced.FeedChar(' ');
  EXPECT_EQ(spaced.FeedWideGap(), PageNumber::kAfterWord);
  refused.FeedChar('$');
  EXPECT_EQ(refused.FeedGap(), PageNumber::kRejected);
}

// A value of -1 means that the recognizer set no number, and a previous of -1 that the case gives
// no earlier label.
struct LabelCase {
  Text line;
  int answer;
  int value = -1;
  int previous = -1;
};

template <class Recognizer>
void ExpectLabels(std::initializer_list<LabelCase> cases) {
  for (const LabelCase& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.line));
    Recognizer recognizer;
    // Has to be set before the first character, because the answer can depend on it.
    recognizer.previous_value = c.previous;
    // Only the answer is compared; how many characters it took is left open.
    EXPECT_EQ(Feed(recognizer, c.line).first, c.answer);
    EXPECT_EQ(recognizer.result_value, c.value);
  }
}

TEST(TextRecognizers, WesternLabels) {
  // "2)" is accepted after 1 but refused after 2, since the number must go on from the previous
  // label. "3 Go" is recognized, yet leaves no value. Text has to follow, so "1." alone is
  // refused, and "•" needs a blank behind it.
  ExpectLabels<List>({{u"12. x", List::kNumberDot, 12},
                      {u"2) x", List::kNumberBracket, 2, 1},
                      {u"2) x", List::kRejected, -1, 2},
                      {u"3 Go", List::kNumberWord},
                      {u"3 – x", List::kNumberDash, 3},
                      {u"(12) ", List::kBracketed, 12},
                      {u"c. x", List::kLetterDot, 3},
                      {u"B) x", List::kLetterBracket, 2},
                      {u"④x", List::kCircledNumber, 4},
                      {u"* x", -1},
                      {u"• x", -5},
                      {u"•x", List::kRejected},
                      {u"1.", List::kRejected},
                      {u"99999999999. x", List::kNumberDot, INT_MAX}});
}

TEST(TextRecognizers, LabelsOfAllScripts) {
  // The value need not be the printed number: "1. x" expects 0 and "iv. x" leaves -1, while "xiv)
  // x" gives 14. The refused lines start like labels but go on as something else: "12,000" as an
  // amount, "5 月" as a date, "12:30" as a time, and "civil." as a word that happens to consist of
  // Roman numeral letters.
  ExpectLabels<Label>({{u"1. x", Label::kNumberDot, 0},
                       {u"2, x", Label::kNumberDot, 2},
                       {u"3：中", Label::kNumberDot, 3},
                       {u"3:X光", Label::kNumberDot},
                       {u"iv. x", Label::kNumberDot},
                       {u"1.2 x", Label::kNumberWord, 2},
                       {u"5 中文", Label::kNumberWord},
                       {u"5ب", Label::kNumberWord},
                       {u"7 - x", Label::kNumberDash, 7},
                       {u"(3)", Label::kBracketed, 3, 2},
                       {u"【12】", Label::kBracketed, 12},
                       {u"xiv) x", Label::kNumberBracket, 14},
                       {u"๓) x", Label::kNumberBracket, 3},
                       {u"⑳x", Label::kCircledNumber, 20},
                       {u"４、", Label::kNumberComma, 4},
                       {u"第 2步", Label::kOrdinal},
                       {u"第十二回", Label::kChineseNumber, 0},
                       {u"iv.A", Label::kLetterDot},
                       {u"b、", Label::kLetterDot, 2},
                       {u"a) x", Label::kLetterBracket, 1},
                       {u"(3)", Label::kRejected, -1, 5},
                       {u"()", Label::kRejected},
                       {u"12,000", Label::kRejected},
                       {u"5 月", Label::kRejected},
                       {u"2021 中文", Label::kRejected},
                       {u"12:30", Label::kRejected},
                       {u"e.g. x", Label::kRejected},
                       {u"civil. x", Label::kRejected},
                       {u"I am", Label::kRejected}});
}

TEST(TextRecognizers, Bullets) {
  test::TestPage page;
  // The order matters, as elements are fetched by index below: the text is 0, then come squares
  // with sides of 4 and 9, and a stroke 8 wide and 0.5 high.
  page.Text("x");
  page.Box({10, 14, 10, 14});
  page.Box({10, 19, 10, 19});
  page.Box({10, 18, 10, 10.5f});
  CJXQDFLR_FontUtils& fonts = FontUtilsOf(page.context());

  // The second member is the character right behind the bullet, which the answer carries on top of
  // kBullet; 0 stands for a refusal. An "o" is a bullet before a capital but not in "open", and
  // "+" before a blank but not in "+49".
  const std::pair<Text, char16_t> cases[] = {{u"• x", u' '}, {u"★中", u'中'}, {u"--a", u'a'}, {u"oPen", u'P'},
                                             {u"open", 0},   {u"*)", 0},      {u"•", 0},      {u"a b", 0},
                                             {u"✓ x", u' '}, {u"➔ x", u' '},  {u"→ x", u' '}, {u"‣ x", u' '},
                                             {u"+ x", u' '}, {u"+49", 0}};
  for (const auto& [line, first] : cases) {
    EXPECT_EQ(Feed(*fonts.CreateTextRecognizer(RecognizerKind::kListBullet), line).first,
              first ? Bullet::kBullet + first : Bullet::kRejected)
        << Utf16ToUtf8String(line);
  }

  // Given directly as one code point, because Feed would pass it on as two surrogates.
  EXPECT_EQ(Bullet(fonts).FeedChar(U'👉'), Bullet::kMore);

  // A code without text is a bullet if it has ink; a blank one is passed over.
  for (const char code : {'x', ' '}) {
    Bullet recognizer(fonts);
    // The recognizer needs the font to find out whether the code draws anything.
    recognizer.font = page.TextElement(0).GetFont();
    EXPECT_EQ(recognizer.FeedChar(kFirstPrivateCodePoint + code), Bullet::kMore);
    // The verdict comes only with the next character, as both codes answer kMore at first.
    EXPECT_EQ(recognizer.FeedChar('a'), code == 'x' ? Bullet::kBullet + 'a' : Bullet::kRejected);
  }
  EXPECT_EQ(fonts.CreateTextRecognizer(RecognizerKind{6}), nullptr);

  // Of a small square, a large one and a stroke, only the first.
  for (const size_t index : {1, 2, 3}) {
    CJXQDFLR_ContentElement& path = page.Element(index);
    // Size alone is not enough: even the small square is refused until it belongs to a decoration.
    // Both questions go to new recognizers, so the first refusal can't affect the second answer.
    EXPECT_EQ(Bullet(fonts).FeedElement(path), Bullet::kRejected);
    NewLeaf(page.context(), StructureType::kDecoration, {&path});
    EXPECT_EQ(Bullet(fonts).FeedElement(path), index == 1 ? Bullet::kMore : Bullet::kRejected);
  }

  // The shape is the large square, which is no bullet. The label is read from the replacement text
  // ③ that the leaf gives it.
  CJXQDFLR_ContentElement& circle = page.Element(2);
  NewLeaf(page.context(), StructureType::kActualText, {&circle}).GetPartList().Add({BoxOf(circle), {}, u"③"});
  Label label;
  EXPECT_EQ(label.FeedElement(circle), Label::kCircledNumber);
  EXPECT_EQ(label.result_value, 3);
}

TEST(TextRecognizers, Speaker) {
  using Dialogue = CJXQDFLR_TxtRcgr_Dialogue;
  const std::pair<Text, std::pair<int, int>> cases[] = {
      {u"Tom: hi", {Dialogue::kSpeechBegins, 5}}, {u"Dr. No:hi", {Dialogue::kSpeechBegins, 7}},
      {u"甲：好", {Dialogue::kSpeechBegins, 2}},  {u": hi", {Dialogue::kRejected, 0}},
      {u"http://a", {Dialogue::kRejected, 5}},    {u"Why? a: b", {Dialogue::kRejected, 3}},
      {u"Tom:", {Dialogue::kRejected, 4}}};
  for (const auto& [line, expected] : cases) {
    Dialogue recognizer;
    EXPECT_EQ(Feed(recognizer, line), expected) << Utf16ToUtf8String(line);
  }
}

TEST(ScriptTests, SharesAndRuns) {
  // 19 Arabic letters of 20 are 95% and pass; 18 of 20 are 90% and fail, so the limit lies between
  // them.
  EXPECT_TRUE(IsMostlyArabicText(std::u16string(19, u'ب') + u"a"));
  EXPECT_FALSE(IsMostlyArabicText(std::u16string(18, u'ب') + u"ab"));
  EXPECT_FALSE(IsMostlyArabicText(std::u16string(3, 0)));
  // Here the limit is lower: 5 of 10 characters are enough, 4 of 10 are not.
  EXPECT_TRUE(IsMostlyMongolianText(u"ᠠᠡᠢᠣᠤ12345"));
  EXPECT_FALSE(IsMostlyMongolianText(u"ᠠᠡᠢᠣ123456"));
  // One Latin letter between Thai ones is tolerated. Below it stands first, is doubled or ends the
  // text, and the empty text fails too.
  EXPECT_TRUE(IsThaiText(u"กoข0"));
  for (const Text text : {u"oก", u"กoo", u"กa", u""}) EXPECT_FALSE(IsThaiText(text));
}

TEST(ScriptTests, Elements) {
  // The expected answers differ between editions, so the page is built anew for each.
  for (const Edition edition : kEditions) {
    test::TestPage page(200, 200, edition);
    page.Text("À la", {.font = "Helvetica"});
    page.Text("a—b", {.font = "Helvetica"});
    page.Ideographs(u"α∑", {});
    page.Ideographs(u"1あ", {});
    page.Ideographs(u"∑", {});
    page.Box({0, 9, 0, 9});
    // Each string gets one mark per element in page order, so the third mark belongs to "α∑" and
    // the sixth to the box, which is no text and fails throughout.
    std::string western, mathematical, sums, cjk;
    for (const CJXQDFLR_ContentElement* element : page.Elements()) {
      western += TextElementIsWestern(*element) ? 'y' : '-';
      mathematical += TextElementIsWesternOrMath(*element) ? 'y' : '-';
      sums += TextElementIsSummationSign(*element) ? 'y' : '-';
      cjk += TextElementHasCjkChar(*element) ? 'y' : '-';
    }
    // The editions part ways at "a—b": only the full one accepts a text with an em dash as
    // Western, and the same holds for the next check.
    EXPECT_EQ(western, edition == Edition::Full ? "yy----" : "y-----");
    EXPECT_EQ(mathematical, edition == Edition::Full ? "yyy-y-" : "y-y-y-");
    EXPECT_EQ(sums, "----y-");
    EXPECT_EQ(cjk, "---y--");
  }
}

TEST(ScriptTests, GroupsThatLookLikeLabels) {
  struct Case {
    std::string_view text;
    int pictures;
    bool is_label;
  };
  // Without pictures the text has to be short and look like a number or letter: "(a)" passes,
  // "(a)." does not. Pictures change the outcome: "7" fails beside one but passes beside two, and
  // "." passes beside one but fails beside three.
  const Case cases[] = {{"12.", 0, true},  {"12345", 0, false}, {"(a)", 0, true}, {"(a).", 0, false},
                        {"...", 0, false}, {"1+", 0, false},    {"ab", 1, false}, {"7", 1, false},
                        {".", 1, true},    {"7", 2, true},      {".", 3, false}};
  for (const Case& c : cases) {
    test::TestPage page;
    page.Text(c.text);
    // The pictures share one box, so only their number differs between cases.
    for (int count = 0; count < c.pictures; ++count) page.Image({0, 9, 0, 9});
    EXPECT_EQ(ElementGroupLooksLikeLabel(page.Elements()), c.is_label) << c.text << " " << c.pictures;
  }
}

}  // namespace
}  // namespace layout
