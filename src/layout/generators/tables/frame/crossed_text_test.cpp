/*
 * Draws a framed page with one upright line and three lines of text, and checks whether the line
 * counts as running through the texts, by where it stands and how the words are spaced.
 */
#include "layout/generators/tables/frame/crossed_text.h"

#include <gtest/gtest.h>

#include "testing/test_table.h"

namespace layout {
namespace {

TEST(CrossedText, AnAxisRunsThroughWordsAndARulingBetweenThem) {
  const struct {
    const char* what;
    float x;
    std::vector<const char*> lines;
    bool is_crossed;
  } cases[] = {
      {"an axis",
       200,
       {"Boats lie in the harbour", "Crews mend all their nets", "Ropes and sails are dry"},
       true},
      {"texts in one object", 200, {"Boats    harbour", "Crews    nets", "Ropes    sails"}, false},
      {"one text too long", 200, {"Boats    harbour", "Crews that mend their nets", "Ropes    sails"}, false},
      {"the edge of the frame",
       380,
       {"Boats lie in the harbour", "Crews mend all nets", "Ropes and sails"},
       false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(400, 400);
    page.Box({20, 380, 20, 380}, {.fill = std::nullopt, .stroke = 0});
    page.Line({c.x, 20}, {c.x, 380});
    // `y` is lowered before each use, so the texts stand at 280, 260 and 240. They start at x =
    // 155, left of both places tested.
    float y = 300;
    for (const char* line : c.lines) page.Text(line, {.x = 155, .y = y -= 20});
    EXPECT_EQ(HasRuleThroughText(test::PageTable(page).region), c.is_crossed);
  }
}

}  // namespace
}  // namespace layout
