/*
 * Checks which rows keys, clicks, drags and typed letters select in a list of options, how
 * scrolling brings a row into the view, and how the calendar reckons weekdays and the lengths of
 * months. Each case of the table refills the fixture's one list, acts on it and compares the
 * selected rows as a string of digits. The calendar test stands apart and needs neither a list nor
 * fonts.
 */
#include "pdf/form/controls/option_list.h"

#include <gmock/gmock.h>

#include <functional>

#include "pdf/form/controls/calendar.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/test_document.h"

namespace {

class OptionList : public testing::Test {
 protected:
  OptionList() {
    list_.SetFontMap(&fonts_);
    list_.SetFontSize(10);
    list_.SetViewRect({0, 100, 0, 50});
  }

  void Fill(bool is_multiple) {
    list_.RemoveAll();
    list_.SetMultiSelect(is_multiple);
    // Rows 0 to 6. Rows 1 and 2 begin with the same letter in different case, for the typing
    // cases, and row 5 needs another font, for the test of scrolling.
    for (const char16_t* const text : {u"apple", u"Banana", u"berry", u"", u"cherry", u"東京", u"fig"})
      list_.AddItem(text);
  }
  void Click(int row, bool shift = false, bool ctrl = false) {
    list_.PointerDown(list_.GetItemRect(row).Center(), shift, ctrl);
  }
  void Type(std::string_view letters) {
    for (const char letter : letters) list_.TypeAhead(letter, false, false);
  }
  std::string Selected() const {
    std::string rows;
    for (int i = 0; i < list_.GetItemCount(); ++i) {
      // One digit for a row, so this works for up to ten rows.
      if (list_.IsSelected(i)) rows += static_cast<char>('0' + i);
    }
    return rows;
  }

  test::TestDocument document_;
  // The fonts are made from the document and the list borrows the fonts, so the order of these
  // members matters: they are destroyed from the last to the first.
  CPWL_FontMap fonts_{*document_};
  CJXQ_ListCtrl list_;
};

TEST_F(OptionList, SelectsAsKeysAndClicksSay) {
  // In "bbb" the first letter leads to row 1, the second to row 2 and the third round to row 1
  // again. In "bef" no row goes on after "be", so f alone leads to row 6. After a click in
  // between, e must not complete "be", or row 2 would be selected.
  const struct {
    const char* what;
    bool is_multiple;
    std::function<void()> act;
    const char* selected;
  } cases[] = {
      {"one click", false, [&] { Click(1), Click(2, true); }, "2"},
      {"up from the first", false, [&] { Click(0), list_.KeyUp(false, false); }, "0"},
      {"down past the last", false, [&] { list_.KeyEnd(false, false), list_.KeyDown(false, false); }, "6"},
      {"the next with the letter", false, [&] { Click(1), list_.TypeAhead('b', false, false); }, "2"},
      {"from the end to the beginning", false, [&] { Click(2), list_.TypeAhead('B', false, false); }, "1"},
      {"letters in a row", false, [&] { Type("ber"); }, "2"},
      {"the same letter again", false, [&] { Type("bbb"); }, "1"},
      {"a letter that doesn't go on", false, [&] { Type("bef"); }, "6"},
      {"a click in between", false, [&] { Type("b"), Click(4), Type("e"); }, "4"},
      {"shift fills the range", true, [&] { Click(2), Click(0, true); }, "012"},
      {"ctrl takes one out", true, [&] { Click(0), Click(2, true), Click(1, false, true); }, "02"},
      {"a drag goes back", true,
       [&] {
         // The drag passes row 2 and returns to row 1, so row 2 has to be given up again.
         Click(0);
         list_.PointerMove(list_.GetItemRect(2).Center(), false, false);
         list_.PointerMove(list_.GetItemRect(1).Center(), false, false);
       },
       "01"},
      {"shift and keys", true, [&] { Click(1), list_.KeyDown(true, false), list_.KeyDown(true, false); },
       "123"},
      {"ctrl and keys only move", true, [&] { Click(1), list_.KeyDown(false, true); }, "1"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Fill(c.is_multiple);
    c.act();
    EXPECT_EQ(Selected(), c.selected);
  }
}

// Rows in another font are higher, so that no row's place can be told from its number.
TEST_F(OptionList, ScrollsSoThatARowIsWhole) {
  Fill(false);
  const float high = list_.GetItemRect(5).Height();
  EXPECT_GT(high, list_.GetItemRect(0).Height());
  for (int row = 0; row < list_.GetItemCount(); ++row) {
    const CJXQ_FloatRect rect = list_.GetItemRect(row);
    EXPECT_EQ(list_.HitTest(rect.Center()), row);
    if (row > 0) {
      EXPECT_FLOAT_EQ(rect.top, list_.GetItemRect(row - 1).bottom);
    }
  }
  // The order jumps back and forth, so that the list has to scroll both ways.
  for (const int row : {6, 0, 5, 3}) {
    list_.ScrollIntoView(row);
    const CJXQ_FloatRect rect = list_.GetItemRect(row);
    EXPECT_GE(rect.bottom, -0.001f);
    EXPECT_LE(rect.top, 50.001f);
  }
  // Far beyond the end, the position stops where the last row rests on the bottom of the view.
  list_.SetScrollOrigin(-1000);
  EXPECT_NEAR(list_.GetItemRect(6).bottom, 0, 0.001f);
  list_.RemoveAll();
  EXPECT_EQ(list_.GetSelectedIndex(), -1);
  EXPECT_EQ(list_.GetContentHeight(), 0);
}

TEST(Calendar, KnowsTheWeekdaysOfCenturies) {
  const struct {
    int year, month, weekday, days;  // 0: Monday
  } months[] = {{2024, 1, 0, 31}, {2024, 12, 6, 31}, {2015, 3, 6, 31}, {2024, 2, 3, 29},
                {2100, 2, 0, 28}, {2000, 2, 1, 29},  {1900, 2, 3, 28}, {2001, 1, 0, 31}};
  // 1900 and 2100 can be divided by 4 but are no leap years; 2000 is one, because 400 divides it.
  for (const auto& m : months) {
    EXPECT_EQ(CPWL_Calendar::FirstWeekday(m.year, m.month), m.weekday) << m.year << "." << m.month;
    EXPECT_EQ(CPWL_Calendar::DaysInMonth(m.year, m.month), m.days) << m.year << "." << m.month;
  }
}

}  // namespace
