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

}  // namespace
}  // namespace layout
