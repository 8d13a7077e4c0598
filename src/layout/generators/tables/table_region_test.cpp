/*
 * Draws small pages, lets a table region take its look at them, and checks what the look leaves
 * behind: the pixels of the picture, the element lists and the marks. The first test compares a
 * whole picture, the next two read the lists and marks that stages work from, and the last changes
 * a mark and checks that the picture follows. Where editions may differ, a test loops over them
 * all and states the expected result for each.
 */
#include "layout/generators/tables/table_region.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/region_queries.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;
using test::RowsOf;

TEST(TableRegion, ShowsRulesBetweenTexts) {
  for (const Edition edition : kEditions) {
    const test::TestTable table({"+-------+------+",  //
                                 "|       | 2021 |",  //
                                 "+-------+------+",  //
                                 "|       |      |",  //
                                 "+-------+------+"},
                                {.edition = edition});
    // `#` is a rule and `T` is text. The three empty cells must stay blank, so that a stage can
    // tell them from the one with the year.
    EXPECT_EQ(RowsOf(table.region.picture()), (PictureRows{"###################",  //
                                                           "#........#..TTTT..#",  //
                                                           "#........#..TTTT..#",  //
                                                           "#........#..TTTT..#",  //
                                                           "###################",  //
                                                           "#........#........#",  //
                                                           "#........#........#",  //
                                                           "#........#........#",  //
                                                           "#........#........#",  //
                                                           "###################"}));
  }
}

// A program shades the cells of a table and leaves old rules beneath. They are none of its lines.
TEST(TableRegion, HoldsOutRulesUnderALaterFill) {
  for (const Edition edition : kEditions) {
    test::TestPage page(200, 200, edition);
    page.Box({20, 180, 20, 180}, {.fill = std::nullopt, .stroke = 0});
    page.Line({20, 100}, {180, 100});
    // Spans 30 to 170 at height 60, wholly inside the fill painted below, which covers 25 to 175
    // and 30 to 90.
    page.Line({30, 60}, {170, 60});  // hidden
    // Runs to 190, so 15 units stick out of the fill and the rule still counts.
    page.Line({30, 40}, {190, 40});  // its end is not
    page.Box({25, 175, 30, 90}, {.fill = 0xDDDDDD});
    test::PageTable drawn(page);
    ASSERT_TRUE(drawn.region.HasPicture());
    // Only the full edition sets hidden rules aside. Of the five elements drawn, four then stay in
    // `elements`; otherwise all five do.
    const size_t hidden = edition == Edition::Full ? 1 : 0;
    ASSERT_EQ(drawn.region.hidden_rules.size(), hidden);
    EXPECT_EQ(drawn.region.elements.size(), 5 - hidden);
    EXPECT_EQ(Content(drawn.section).size(), 5u) << "until it is a table, the section stays as it is";
    if (hidden) {
      EXPECT_NEAR(BoxOf(*drawn.region.hidden_rules[0]).Center().y, 60, 1e-3);
    }
  }
}

TEST(TableRegion, TellsUnderlinesFromRulings) {
  struct Case {
    const char* what;
    float begin, end, y;
    bool is_underline;
  };
  // The text starts at x 50 and y 98, and the frame spans 20 to 180. A line at 96 is 2 units below
  // the text, one at 80 is 18 below. The last case starts with the text but ends on the frame at
  // 180, which alone makes it a ruling.
  const Case cases[] = {
      {"under the whole text", 50, 110, 96, true},
      {"far below it", 50, 110, 80, false},
      {"a ruling that goes on", 20, 180, 96, false},
      {"touches the frame", 50, 180, 96, false},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(200, 200, edition);
      page.Box({20, 180, 20, 180}, {.fill = std::nullopt, .stroke = 0});
      page.Text("underlined", {.x = 50, .y = 98});
      page.Line({c.begin, c.y}, {c.end, c.y}, 0.5f);
      test::PageTable drawn(page);
      ASSERT_TRUE(drawn.region.HasPicture());
      // The line is drawn last and elements keep painting order, so it is the one at the back.
      const CJXQDFLR_ContentElement& line = *drawn.region.elements.back();
      const ElementMark* mark = drawn.region.marks.OnlyOf(line);
      ASSERT_TRUE(mark && mark->IsRule());
      EXPECT_EQ(IsTextDecorationLine(drawn.region, PathNeighbours(drawn.region.elements), line,
                                     mark->place.box, TextDecoration::kUnderline),
                c.is_underline);
    }
  }
}

TEST(TableRegion, DemotionMovesMarksBetweenChannels) {
  test::TestTable table({"+----+----+", "| a  | b  |", "+----+----+"});
  TableRegion& region = table.region;
  const auto rules = [&] { return region.picture().Count<IsRulePixel>(region.picture().Bounds()); };
  const int before = rules();
  // A reference, not a copy: the calls below change this very mark, and its box is read again
  // after each.
  ElementMark& mark = region.marks.entries()[0].marks[0];
  ASSERT_TRUE(mark.IsRule());
  region.Demote(mark);
  EXPECT_LT(rules(), before);
  EXPECT_TRUE(region.picture().AllMatch<IsGraphicPixel>(mark.place.box));
  region.Promote(mark);
  // The round trip must restore the exact count, or repeated changes of mind would wear rules
  // away.
  EXPECT_EQ(rules(), before);
  // Tells Promote from PromoteOver, which would leave the pixels marked as an area too.
  EXPECT_FALSE(region.picture().Any<IsGraphicPixel>(mark.place.box));
}

}  // namespace
}  // namespace layout
