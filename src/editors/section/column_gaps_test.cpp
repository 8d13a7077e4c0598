/*
 * Checks where lines are split into texts, on rows laid out like typewriting, so that each
 * distance follows from counting letters. The rows become words with places and widths, and the
 * functions under test get pointers to them. Marks are written into the words themselves, while
 * gaps come back as lists that point into them, so the lines have to outlive both.
 */
#include "editors/section/column_gaps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

using Lines = std::vector<std::vector<CJXQPVT_Word>>;

// One blank is 0.6 font sizes wide, less than the 0.7 that sets a text apart. Two are 1.2, enough
// for a narrow gap, and six are 3.6, enough for a wide one; five are exactly 3, which is not yet
// wide.
Lines Typewritten(const std::vector<std::u16string>& rows) {
  constexpr float kSize = 10, kWidth = 6;
  Lines lines;
  for (const std::u16string& row : rows) {
    std::vector<CJXQPVT_Word>& line = lines.emplace_back();
    for (const char16_t letter : row) {
      CJXQPVT_Word word{.character = letter, .code_point = letter};
      word.x = kWidth * static_cast<float>(line.size());
      word.width = kWidth;
      word.font_size = kSize;
      line.push_back(word);
    }
  }
  return lines;
}

// The pointers lead into `lines`, which must not grow or go away while they are used.
std::vector<std::vector<CJXQPVT_Word>*> PointersTo(Lines& lines) {
  std::vector<std::vector<CJXQPVT_Word>*> pointers;
  for (auto& line : lines) pointers.push_back(&line);
  return pointers;
}

// Returns where the blank is marked in each row, or -1.
std::vector<int> TextBehindNumbers(const std::vector<std::u16string>& rows) {
  Lines lines = Typewritten(rows);
  editors::MarkTextBehindNumbers(PointersTo(lines));
  std::vector<int> marked;
  for (const auto& line : lines) {
    const auto blank = std::ranges::find_if(
        line, [](const CJXQPVT_Word& word) { return word.props.on_page.is_behind_number; });
    marked.push_back(blank == line.end() ? -1 : static_cast<int>(blank - line.begin()));
  }
  return marked;
}

// In the first case only "9  # 1 King" has two blanks, 12 wide against a limit of 7, but one such
// row is enough for all whose texts begin at 30. Four rows of five just reach the share of 0.8.
// The recipe fails because none of its rows has more than a usual blank, and the names because
// letters stand before the first blank.
TEST(ColumnGaps, TextBehindNumbersIsAColumn) {
  const struct {
    const char* what;
    std::vector<std::u16string> rows;
    std::vector<int> marked;
  } cases[] = {
      {"boxes to tick", {u"9  # 1 King", u"10 # Psalm 8", u"11 # 2 Kings"}, {4, 4, 4}},
      {"times", {u"9:30   Tea", u"10:30  Walk", u"12:00  Lunch"}, {6, 6, 6}},
      {"one row without a number", {u"1  Hay", u"2  Oats", u"3  Rye", u"4  Corn", u"Wood"}, {2, 2, 2, 2, -1}},
      {"amounts in a recipe", {u"2 eggs", u"3 apples", u"1 onion"}, {-1, -1, -1}},
      {"two rows may stand so by chance", {u"2  eggs", u"3  apples"}, {-1, -1}},
      {"names", {u"Al  Hay", u"Bo  Oats", u"Cy  Rye"}, {-1, -1, -1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(TextBehindNumbers(c.rows), c.marked);
  }
}

// "12.00" stands only 12 behind its text, but ends at 126 like the two prices above, which makes
// it part of their column. In the justified text, even a blank of 36 is no gap: the full lines all
// end at 114, the blanks within each are alike, and the last line is shorter.
TEST(ColumnGaps, WideBlanksPartTextsUnlessTheyFillALine) {
  const struct {
    const char* what;
    std::vector<std::u16string> rows;
    std::vector<size_t> gaps;
  } cases[] = {
      {"prices", {u"green tea        3.00", u"hot coffee       4.00", u"tap water"}, {1, 1, 0}},
      {"a price close behind a long text",
       {u"green tea        3.00", u"hot coffee       4.00", u"much green tea  12.00"},
       {1, 1, 1}},
      {"a currency at the left of its column", {u"$      902.10"}, {1}},
      {"a justified column",
       {u"logical  and  sound", u"programs      which", u"someone wrote there", u"for us"},
       {0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Lines lines = Typewritten(c.rows);
    std::vector<size_t> counts;
    for (const auto& gaps : editors::FindWideGaps(PointersTo(lines), [] { return editors::AroundLines(); }))
      counts.push_back(gaps.size());
    EXPECT_EQ(counts, c.gaps);
  }
}

// The text around has no width and lies at 96, where "Anna" ends. If it counted, the gap would
// seem to lead to a column that keeps its end; as it is passed over, the several blanks decide for
// the beginning.
TEST(ColumnGaps, InvisibleTextsMakeNoColumn) {
  Lines lines = Typewritten({u"Chair:      Anna"});
  constexpr float kEnd = 96;
  const auto gaps = editors::FindWideGaps(PointersTo(lines), [] {
    return editors::AroundLines{.texts = {{kEnd, kEnd, -50, -50}}, .tick_boxes = {}};
  });
  ASSERT_EQ(gaps[0].size(), 1u);
  EXPECT_TRUE(gaps[0][0].is_before_column);
}

// The gap runs from 42 to 66 and "yes" ends at 84. With one font size added, a box behind the
// answer must begin before 94: 88 does, 130 does not.
TEST(ColumnGaps, AnswersStayBesideTheirBoxes) {
  const struct {
    const char* what;
    CJXQ_FloatRect box;
    size_t gaps;
  } cases[] = {{"behind the answer", {88, 98, 0, 10}, 1},
               {"before it", {56, 66, 0, 10}, 1},
               {"on another line", {88, 98, 20, 30}, 0},
               {"far behind", {130, 140, 0, 10}, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Lines lines = Typewritten({u"I agree    yes"});
    const auto gaps = editors::FindWideGaps(
        PointersTo(lines), [&] { return editors::AroundLines{.texts = {}, .tick_boxes = {c.box}}; });
    EXPECT_EQ(gaps[0].size(), c.gaps);
  }
}

}  // namespace
