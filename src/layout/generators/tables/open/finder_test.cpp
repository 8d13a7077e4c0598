#include <gtest/gtest.h>

#include "layout/generators/tables/open/open_table.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// Longer ones stand below titles that name several columns, in tables with other rules, too.
TEST(OpenTable, HasRulesOverSingleColumns) {
  // Columns begin at 50, 150 and 250. A rule from 150 to 210 stays over the second, while one to
  // 270 reaches into the third.
  for (const float length : {60.0f, 120.0f}) {
    TestPage page(400, 400);
    float y = 300;
    for (const auto& row :
         {std::array{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}, {"Nail", "3.1", "52"}}) {
      float x = 50;
      for (const char* text : row) page.Text(text, {.x = std::exchange(x, x + 100), .y = y, .size = 10});
      y -= 14;
    }
    // One lies above the first baseline at 300 and one below the last at 272; a single rule would
    // pass for an underline.
    for (const float height : {312.0f, 268.0f}) page.Line({150, height}, {150 + length, height});
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), length == 60) << length;
  }
}

TEST(OpenTable, NeedsColumnsOfNumbers) {
  using Rows = std::vector<std::vector<std::string_view>>;
  struct Case {
    const char* what;
    Rows rows;
    bool is_table;
  };
  // In the second case the signs join the amounts, which leaves two columns where three are needed
  // without a rule. One equation in four rows is still let through, as 2 * 1 <= 4.
  const Case cases[] = {
      {"prices", {{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}, {"Nail", "3.1", "52"}}, true},
      {"a list of prices, with the currency apart",
       {{"Bolt", "12.5", "$"}, {"Nut", "12.7", "$"}, {"Nail", "3.1", "$"}},
       false},
      {"two rows", {{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}}, false},
      {"contents", {{"1", "Bolts", "3"}, {"2", "Nuts", "7"}, {"3", "Nails", "12"}}, false},
      {"a list in two columns",
       {{"1", "Bolts", "4", "Nails"}, {"2", "Nuts", "5", "Hooks"}, {"3", "Pins", "6", "Tin"}},
       false},
      {"equations", {{"x1", "=", "3 y"}, {"x2", "=", "5 y + 7"}, {"x3", "=", "12 y"}}, false},
      {"equations among numbers",
       {{"Bolt", "12.5", "340"}, {"Nut", "n = 12", "344"}, {"Nail", "3.1", "52"}, {"Pin", "3.3", "57"}},
       true},
      {"words", {{"Bolts", "York", "good"}, {"Nuts", "Hull", "bad"}, {"Nails", "Bath", "good"}}, false},
      {"items that go on from the line above",
       {{"2", "Cover"}, {"3", "Titles", "14 pt"}, {"4", "Names", "11 pt"}, {"5", "Text", "9 pt"}},
       false},
      {"labels of a form", {{"2", "Sum:", "9"}, {"3", "Mean:", "3"}, {"4", "Least:", "2"}}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    float y = 300;
    for (const std::vector<std::string_view>& row : c.rows) {
      float x = 50;
      for (const std::string_view text : row) {
        page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
        x += 60;
      }
      y -= 14;
    }
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), c.is_table);
  }
}

// Whether they are one table or several texts that stand beside each other, only the painting order tells.
TEST(OpenTable, IsPaintedRowByRow) {
  for (const int painted_at_once : {4, 2, 1}) {  // columns
    TestPage page(400, 400);
    // The texts and their places are the same in each round. For 2, the left half is painted whole
    // before the right; for 1, column follows column.
    for (int part = 0; part < 4 / painted_at_once; ++part) {
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
          if (column / painted_at_once != part) continue;
          // Steps of 7 down a column keep the numbers from reading as items of a list, which rise
          // by 1.
          const int place = 7 * row + 31 * column;
          page.Text(column % 2 == 0 ? "word" : std::to_string(place),
                    {.x = 50.0f + 60 * column, .y = 300.0f - 14 * row, .size = 10, .font = "Helvetica"});
        }
      }
    }
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), painted_at_once == 4);
  }
}

// The content matrix turns everything upside down and /Rotate turns it back, so a reader sees
// upright text.
TEST(OpenTable, StandsOnAPageWhoseContentLiesOnItsHead) {
  TestPage page(400, 400);
  page.page_entries = "/Rotate 180";
  page.AddFont("F", "<</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>");
  std::string content = "-1 0 0 -1 400 400 cm BT /F 10 Tf";
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 3; ++column) {
      content += " 1 0 0 1 " + std::to_string(50 + 90 * column) + " " + std::to_string(300 - 14 * row) +
                 (column == 0 ? " Tm (Bolt) Tj" : " Tm (12.5) Tj");
    }
  }
  page.Draw(content + " ET");
  const std::optional<OpenTable> table = FindOpenTable(page.Elements());
  ASSERT_TRUE(table);
  EXPECT_GT(table->rows.front(), table->rows.back());
}

}  // namespace
}  // namespace layout
