/*
 * Draws tables, a box and underlines as thin filled rectangles and checks how many strokes
 * TakeRulings takes and how many it leaves in the graphics.
 */
#include <gtest/gtest.h>

#include "layout/generators/text/marks/mark_finders.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// A net needs two rules along the lines and three across them. The box has two of both and the
// underlines have none across, so nothing is taken there.
TEST(Rulings, TableRulesMarkNoText) {
  const struct {
    const char *what, *drawing;
    size_t rulings;
  } cases[] = {
      {"a row of two cells",
       "10 10 80 .5 re f 10 30 80 .5 re f 10 10 .5 20 re f 50 10 .5 20 re f 90 10 .5 20 re f", 5},
      {"drawn cell by cell",
       "10 10 .5 .5 re f 10.5 10 39.5 .5 re f 50 10 .5 .5 re f 50.5 10 39.5 .5 re f 90 10 .5 .5 re f "
       "10 30 .5 .5 re f 10.5 30 39.5 .5 re f 50 30 .5 .5 re f 50.5 30 39.5 .5 re f 90 30 .5 .5 re f "
       "10 10.5 .5 19.5 re f 50 10.5 .5 19.5 re f 90 10.5 .5 19.5 re f",
       13},
      {"a box around a word", "10 10 80 .5 re f 10 30 80 .5 re f 10 10 .5 20 re f 90 10 .5 20 re f", 0},
      {"underlines", "10 10 30 .5 re f 50 10 40 .5 re f 10 30 80 .5 re f 10 8 30 .5 re f", 0},
  };
  for (const auto& c : cases) {
    test::TestPage page;
    page.Draw(c.drawing);
    ElementList graphics = page.Elements();
    const size_t count = graphics.size();
    // TakeRulings asks the view for its line axis alone, which comes from the frame.
    const MarkView view{.frame = ReadingFrame(), .grid = {}, .text_cell = 10, .edition = Edition::Full};
    EXPECT_EQ(TakeRulings(view, graphics).size(), c.rulings) << c.what;
    EXPECT_EQ(graphics.size(), count - c.rulings) << c.what;
  }
}

}  // namespace
}  // namespace layout
