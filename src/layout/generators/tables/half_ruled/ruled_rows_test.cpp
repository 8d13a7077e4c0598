#include "layout/generators/tables/half_ruled/ruled_rows.h"

#include <gtest/gtest.h>

#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// Two tables, each with a rule below its titles and nothing else: what stands between the rules is no table,
// unless a row of the same type takes the heading's place.
TEST(RuledRows, AHeadingBetweenTwoRulesPartsTwoTables) {
  for (const float size : {10.0f, 15.0f}) {
    TestPage page(400, 300);
    const auto row = [&](float y, std::initializer_list<const char*> texts) {
      float x = 20;
      for (const char* text : texts) page.Text(text, {.x = std::exchange(x, x + 120), .y = y, .size = 10});
    };
    row(270, {"Name", "Price", "Stock"});
    page.Line({20, 265}, {380, 265}, 1);
    row(250, {"Bolt", "12.5", "340"});
    row(234, {"Nut", "12.7", "344"});
    page.Text("Small", {.x = 20, .y = 216, .size = size});
    row(198, {"Name", "Price", "Stock"});
    page.Line({20, 193}, {380, 193}, 1);
    row(178, {"Pin", "12.9", "348"});
    EXPECT_EQ(FindRuledRows(page.Elements()).has_value(), size == 10) << size;
  }
}

// The first row of the next table would be taken for one that stands outside the rules.
TEST(RuledRows, ARuleOfAnotherLengthBeginsAnotherTable) {
  for (const float length : {300.0f, 200.0f}) {
    TestPage page(400, 300);
    float y = 280;
    for (const float width : {300.0f, length}) {
      page.Line({20, y}, {20 + width, y}, 1);
      for (int row = 0; row < 3; ++row, y -= 16) {
        for (const float x : {30.0f, 120.0f}) page.Text("340", {.x = x, .y = y - 12, .size = 10});
        page.Line({20, y - 16}, {20 + width, y - 16}, 1);
      }
      y -= 8;
    }
    const std::optional<RuledRows> first = FindRuledRows(page.Elements());
    EXPECT_EQ(first && first->box.bottom > 230, length != 300) << length;
  }
}

}  // namespace
}  // namespace layout
