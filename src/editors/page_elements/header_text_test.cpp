/*
 * Checks the text that headers and footers print: page numbers in their formats, counting within a
 * range, and a whole slot with tabs, line breaks and dates. The tests call the formatting
 * functions with made-up ranges and dates, so they need neither a document nor fonts.
 */
#include <gmock/gmock.h>

#include "editors/page_elements/number_styles.h"
#include "editors/page_elements/slot_text.h"

namespace {

using editors::ChineseDigits;
using editors::HeaderFooterTextItem;

TEST(HeaderText, NumbersInAllStyles) {
  struct Case {
    int format, number;
    std::u16string text;
  };
  // Many cases sit on a limit: 10 is still circled but 11 is not, 3999 is Roman but 4000 is not,
  // and 703 is the first number with three letters.
  const Case cases[] = {
      {0, 7, u"7"},
      {1, 7, u"第7/12页"},
      {4, 7, u"第7页,共12页"},
      {6, 7, u"1/7"},
      {7, 10, u"⑩"},
      {7, 11, u"11"},
      {7, 0, u""},
      {8, 10005, u"壹万零伍"},
      {9, 3999, u"MMMCMXCIX"},
      {9, 4000, u"4000"},
      {10, 444, u"cdxliv"},
      {9, -2, u"-2"},
      {11, 703, u"AAA"},
      {12, 52, u"az"},
      {13, 1010, u"第一千零一十页"},
      {13, 100000, u"第一十万页"},
      {13, 20000300, u"第二千万零三百页"},
      {8, 0, u"零"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << "format " << c.format << ", number " << c.number);
    const HeaderFooterTextItem item{.number_format = c.format, .number_offset = c.number};
    // Page 0 is the first of the range, so the offset itself is printed. The total is last - first
    // + offset: for 7 that is 5 - 0 + 7 = 12.
    EXPECT_EQ(FormatPageNumberText(item, 0, {.first = 0, .last = 12 - c.number}), c.text);
  }
}

TEST(HeaderText, CountsFromTheFirstPageOfTheRange) {
  const HeaderFooterTextItem item{.kind = HeaderFooterTextItem::PageNumber, .number_format = 2};
  // The even pages of a range that starts on page 1: it is page 2.
  EXPECT_EQ(FormatPageNumberText(item, 1, {.first = 1, .last = 5, .start = 0, .end = 6}), u"2/7");
  // Without start and end, the chosen pages count: 4 - 3 + 1 = 2 of 5 - 3 + 1 = 3.
  EXPECT_EQ(FormatPageNumberText(item, 4, {.first = 3, .last = 5}), u"2/3");
}

TEST(HeaderText, TextTabsAndDates) {
  const editors::HeaderFooterSlot slot = {{.text = u"a\tb\r\nc\rd"},
                                          {.kind = HeaderFooterTextItem::Date, .date_format = 3},
                                          {.text = u" "},
                                          {.kind = HeaderFooterTextItem::Date, .date_format = 22}};
  // The items join without a separator, hence the date right after the d. Both \r\n and a lone \r
  // become a single \n.
  EXPECT_EQ(ComposeSlotText(slot, 0, {}, {.year = 2024, .month = 3, .day = 12}),
            u"a       b\nc\nd03/12/24 2024-03-12");
  EXPECT_EQ(editors::GetDateFormatXml(9),
            R"(<Date><Month format="2" />/<Year format="2" /><Day format="0" /></Date>)");
  EXPECT_EQ(editors::GetDateFormatXml(23),
            R"(<Date><Month format="1" />/<Day format="1" /><Year format="0" /></Date>)");
}

}  // namespace
