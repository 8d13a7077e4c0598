/*
 * Checks the finished grid by turning its segments into a small text drawing that can be compared
 * line by line. One test builds a table with merged cells, another draws the same plain table in
 * several styles and sizes and expects one and the same result. Both run for each edition, as the
 * outcome must not depend on it. The last test stops after the extraction of the lines and checks
 * which of them count as solid.
 */
#include "layout/generators/tables/grid/ruled_grid.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

// The grid with '+' for crossings, and the rulings that are drawn between them.
std::vector<std::string> DrawingOf(const SegmentGrid& segments) {
  if (segments.IsEmpty()) return {};
  // Crossings take the even places and the segments between them the odd ones, so 4 by 4 crossings
  // need 7 lines of 7 characters.
  std::vector<std::string> drawing(2 * segments.rows() - 1, std::string(2 * segments.columns() - 1, ' '));
  for (int row = 0; row < segments.rows(); ++row) {
    for (int column = 0; column < segments.columns(); ++column) {
      drawing[2 * row][2 * column] = '+';
      // A segment belongs to the crossing at its left or upper end. The grid must report none that
      // starts in the last column along X or in the last row along Y, since the drawing has no
      // place for it.
      if (segments.IsDrawn(Axis::X, row, column)) drawing[2 * row][2 * column + 1] = '-';
      if (segments.IsDrawn(Axis::Y, row, column)) drawing[2 * row + 1][2 * column] = '|';
    }
  }
  return drawing;
}

// The cell "name" spans two rows and "heading" two columns. The grid still has a crossing at every
// line's position, but the segments inside the merged cells must be missing: the '-' at the start
// of the third line and the '|' in the middle of the second.
TEST(RuledGrid, HasTheSegmentsThatAreDrawn) {
  const std::vector<std::string_view> drawing = {"+------+--------------+",  //
                                                 "|      | heading      |",  //
                                                 "| name +------+-------+",  //
                                                 "|      | 2021 | 2022  |",  //
                                                 "+------+------+-------+",  //
                                                 "| one  |  12  |  13   |",  //
                                                 "+------+------+-------+"};
  for (const Edition edition : kEditions) {
    test::TestTable table(drawing, {.edition = edition});
    ASSERT_TRUE(BuildRuledGrid(table.region));
    EXPECT_THAT(DrawingOf(table.region.segments), ElementsAre("+-+-+-+",  //
                                                              "| |   |",  //
                                                              "+ +-+-+",  //
                                                              "| | | |",  //
                                                              "+-+-+-+",  //
                                                              "| | | |",  //
                                                              "+-+-+-+"));
  }
}

// A rule along X or Y, one way or another.
using DrawRule = void (*)(test::TestPage&, Axis axis, CJXQDFLR_FloatRange along, float at, float scale);

// The bar is centred on the rule's place: at 100 with a thickness of 0.8 it reaches from 99.6 to
// 100.4.
void DrawBar(test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at, float thickness) {
  page.Box(CJXQDFLR_Rect::FromRanges(axis, along, {at - thickness / 2, at + thickness / 2}));
}

// Each style must give the full lattice, with neither a doubled line nor a missing segment. The
// scales change the size of the rules in relation to the pixels and to any fixed tolerance.
TEST(RuledGrid, IsTheSameHoweverRulesAreDrawn) {
  struct Case {
    const char* what;
    DrawRule draw;
  };
  const Case cases[] = {
      {"strokes",
       [](test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at, float scale) {
         // The place runs along the axis and `at` across it, so the two coordinates swap for rules
         // along Y.
         const auto point = [&](float place) {
           return axis == Axis::X ? CJXQ_PointF{place, at} : CJXQ_PointF{at, place};
         };
         page.Line(point(along.lo), point(along.hi), 0.5f * scale);
       }},
      {"thin fills", [](test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at,
                        float scale) { DrawBar(page, axis, along, at, 0.8f * scale); }},
      {"fills painted twice",
       [](test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at, float scale) {
         for (int i = 0; i < 2; ++i) DrawBar(page, axis, along, at, 0.8f * scale);
       }},
      {"chains of short fills",
       [](test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at, float scale) {
         // The last piece is cut at the end of the rule. At scale 1 a row from 50 to 400 gets 17
         // pieces of 20 and one of 10.
         const float step = 20 * scale;
         for (float place = along.lo; place < along.hi; place += step) {
           DrawBar(page, axis, {place, std::min(place + step, along.hi)}, at, 0.6f * scale);
         }
       }},
      {"double rules",
       [](test::TestPage& page, Axis axis, CJXQDFLR_FloatRange along, float at, float scale) {
         // The distance of 1 to either side does not scale, but the thickness does. The gap
         // between the two bars is 1.8 at scale 0.5 and 0.8 at scale 3, and both must still become
         // one line.
         for (const float beside : {-1.0f, 1.0f}) DrawBar(page, axis, along, at + beside, 0.4f * scale);
       }},
  };
  // Four column lines and five row lines enclose four rows of three cells, hence the nine lines of
  // seven characters expected below.
  constexpr float kColumns[] = {50, 150, 250, 400}, kRows[] = {620, 640, 660, 680, 700};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      for (const float scale : {0.5f, 1.0f, 3.0f}) {
        SCOPED_TRACE(testing::Message() << c.what << " at scale " << scale);
        test::TestPage page(600 * scale, 800 * scale, edition);
        // The rules end exactly at the outermost lines of the other axis, so that the frame closes
        // at its corners.
        for (const float row : kRows) c.draw(page, Axis::X, {50 * scale, 400 * scale}, row * scale, scale);
        for (const float column : kColumns) {
          c.draw(page, Axis::Y, {620 * scale, 700 * scale}, column * scale, scale);
        }
        // Each text starts 6 above the lower rule of its row and 10 to the right of its column's
        // line, before scaling.
        for (const float row : {626, 646, 666, 686}) {
          for (const float column : {60, 160, 260}) {
            page.Text("cell", {.x = column * scale, .y = row * scale, .size = 10 * scale});
          }
        }
        test::PageTable table(page);
        ASSERT_TRUE(BuildRuledGrid(table.region));
        EXPECT_THAT(DrawingOf(table.region.segments),
                    ElementsAre("+-+-+-+", "| | | |", "+-+-+-+", "| | | |", "+-+-+-+", "| | | |", "+-+-+-+",
                                "| | | |", "+-+-+-+"));
      }
    }
  }
}

// Dashes have no long run, but are a long line together.
TEST(RuledGrid, CountsDashesAsSolidLines) {
  // The first line is solid, and the third has four dashes with gaps of one pixel. The last has a
  // single dash over a fifth of the width, which must not count, so two lines are expected along
  // X.
  test::TestMarks marks({"####################",  //
                         "....................",  //
                         "####.####.####.####.",  //
                         "....................",  //
                         "####................"});
  // The marks form lines along X alone, so the request has to accept lines along one axis.
  ASSERT_TRUE(ExtractRulingLines(marks.region, {.accept_single_lines = true}));
  EXPECT_EQ(CountSolidLines(marks.region), (PerAxis<int>{2, 0}));
}

}  // namespace
}  // namespace layout
