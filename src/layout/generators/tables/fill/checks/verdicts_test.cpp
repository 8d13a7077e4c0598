/*
 * Puts the yes-or-no checks of table regions to small tables whose right answer is known. Some
 * tables are drawn in characters, which DrawnFill turns into a Fill; others are put on a page line
 * by line, and then the ruling lines have to be extracted and the row map built before a check can
 * be asked. CompleteHeaderColumnRulings also changes the fill it is given, so its cases each start
 * from a new page. The test of finished boxes does the opposite and carries one fill from step to
 * step.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/read_fill.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using Drawing = std::vector<std::string_view>;

struct DrawnFill {
  explicit DrawnFill(const Drawing& drawing, Edition edition = Edition::Full,
                     TableKind kind = TableKind::kHalfRuled)
      : table(drawing, {.edition = edition}, kind), fill(table.region) {
    fill.table_box = fill.lines.TableBox();
  }
  Area All() { return fill.All(); }

  // Declared before `fill`, which is built from its region: members are initialised in the order
  // in which they stand here.
  test::TestTable table;
  test::ReadFill fill;
};

struct VerdictCase {
  const char* what;
  Drawing drawing;
  bool answer;
};
// The drawing is read anew for each case and edition, so no answer can depend on what an earlier
// case left in the fill. `ask` takes a const Fill, which keeps checks that change it out of this
// helper.
void ExpectVerdicts(bool (*ask)(const Fill&, const Area&), const std::vector<VerdictCase>& cases) {
  for (const Edition edition : kEditions) {
    for (const VerdictCase& c : cases) {
      SCOPED_TRACE(c.what);
      DrawnFill drawn(c.drawing, edition);
      EXPECT_EQ(ask(drawn.fill, drawn.All()), c.answer);
    }
  }
}

TEST(FramedBox, UnevenTextIsNoTable) {
  const Drawing list = {"+--------------------------------+",  //
                        "| Name                     Price |",  //
                        "| Bolt                        12 |",  //
                        "| Nut                          7 |",  //
                        "+--------------------------------+"};
  // The wide gap between "a" and "page" stands in one line alone; the others have at most gaps
  // between words there is no agreement on.
  const Drawing notes = {"+------------------------------------+",  //
                         "| Notes                              |",  //
                         "| of a kind that goes on             |",  //
                         "| a                            page  |",  //
                         "| so it is                           |",  //
                         "+------------------------------------+"};
  // The same line of text as in title_inside, but with nothing above it and three empty lines
  // below. Only where it stands turns the answer.
  const Drawing title_above = {"+-------------------------+",  //
                               "| Part      One           |",  //
                               "|                         |",  //
                               "|                         |",  //
                               "|                         |",  //
                               "+-------------------------+"};
  const Drawing title_inside = {"+-------------------------+",  //
                                "|                         |",  //
                                "| Part      One           |",  //
                                "|                         |",  //
                                "+-------------------------+"};
  ExpectVerdicts(CheckFramedBox, {{"columns of text", list, true},
                                  {"scattered words", notes, false},
                                  {"one line at the top", title_above, false},
                                  {"one line in the middle", title_inside, true}});
}

TEST(TableBox, FinishedOrTinyBoxesAreNotSearched) {
  DrawnFill drawn({"+---------+---------+",  //
                   "| Name    | Price   |",  //
                   "+---------+---------+",  //
                   "| Bolt    | 12      |",  //
                   "+---------+---------+"});
  Fill& fill = drawn.fill;
  EXPECT_TRUE(AcceptTableBox(fill, drawn.All()));
  // Nothing is finished yet at this point, so the slice of three pixels is refused for its size
  // alone.
  EXPECT_FALSE(AcceptTableBox(fill, drawn.All().Part(Axis::X, {0, 3})));
  // The state builds up in the same fill: one axis done leaves the box open, and only both
  // together close it.
  Finish(fill, kRowLines, drawn.All());
  EXPECT_TRUE(AcceptTableBox(fill, drawn.All())) << "columns may be missing";
  Finish(fill, kColumnLines, drawn.All());
  EXPECT_FALSE(AcceptTableBox(fill, drawn.All()));
}

TEST(AlignedRows, LinesOfTextStandBesideEachOther) {
  // Below the header each column is one tall cell, as no rule parts its lines of text. The two
  // arguments decide whether "Nut" and "7" stand at one height or one below the other. The drawing
  // only holds views of them, so pass literals.
  const auto with_lines = [](std::string_view second, std::string_view third) {
    return Drawing{"+--------+--------+",  //
                   "| Name   | Price  |",  //
                   "+--------+--------+",  //
                   "| Bolt   | 12     |",  //
                   "|        |        |",  //
                   second,                 //
                   third,                  //
                   "|        |        |",  //
                   "| Screw  | 9      |",  //
                   "+--------+--------+"};
  };
  ExpectVerdicts(HasAlignedColumnRows,
                 {{"lines in both", with_lines("| Nut    | 7      |", "|        |        |"), true},
                  {"at other heights", with_lines("| Nut    |        |", "|        | 7      |"), false}});
}

//  A line that only the header has goes on where the text below leaves room, and nowhere else.
TEST(HeaderColumns, GoOnBetweenTexts) {
  struct Case {
    const char* what;
    float text_x;
    bool answer;
  };
  // The header has inner lines at 130.5, 200.5 and 270.5. Text that starts at 230 leaves 200.5
  // free between itself and the text at 150; text that starts at 190 lies across it.
  const Case cases[] = {{"room for the line", 230, true}, {"text in its way", 190, false}};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 300, edition);
      for (const float y : {250.5f, 220.5f, 140.5f, 60.5f}) page.Line({50, y}, {351, y});
      for (const float x : {50.5f, 350.5f}) page.Line({x, 60}, {x, 251});
      for (const float x : {130.5f, 200.5f, 270.5f}) page.Line({x, 220}, {x, 251});
      for (const float x : {70.0f, 150.0f, c.text_x, 300.0f}) {
        for (const float y : {170.0f, 90.0f}) page.Text("1234", {.x = x, .y = y});
      }
      test::PageTable table(page);
      ASSERT_TRUE(ExtractRulingLines(table.region));
      Fill fill(table.region);
      ASSERT_TRUE(BuildElementRowMap(fill));
      const Area all = fill.At(fill.lines.TableBox());
      // The second row line is the rule below the header. The body is kept as a plain box, so that
      // its lines can be asked for before the call and again after it.
      const PixelRect body = all.After(kRowLines, all.Lines(kRowLines)[1]).box();
      // At first only the two sides of the frame run through the body. Without this the count
      // below would not show what the call added.
      ASSERT_EQ(fill.At(body).Lines(kColumnLines).size(), 2u);
      EXPECT_EQ(CompleteHeaderColumnRulings(fill, all), c.answer);
      // Two sides and three lines carried down make 5. Otherwise the count stays at 2: one line
      // with text in its way holds back the other two as well, though they have room.
      EXPECT_EQ(fill.At(body).Lines(kColumnLines).size(), c.answer ? 5u : 2u);
    }
  }
}

//  A line that is drawn below the header too goes as far as it is drawn: a cell may lie across columns.
TEST(HeaderColumns, EndWhereTheyAreDrawnInARuledTable) {
  const float columns[] = {60, 120, 220, 265, 365, 445}, rows[] = {782, 760, 744, 728, 712};
  const std::vector<std::vector<const char*>> texts = {{"total", "Peter", "screw", "item", "bolt"},
                                                       {"Anna", "washer", "north", "Anna"},
                                                       {"Anna", "amount", "north", "yes"},
                                                       {"12 nut north", "", "item", "house"}};
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    // The rules at 744 and 728 stop at 365, which leaves the last column one merged cell from 760
    // down to 712.
    for (const float y : rows) page.Line({60, y}, {y == 744 || y == 728 ? 365.f : 445.f, y}, 1.5f);
    // The line at 120 stops at 728, so the lowest row begins with a cell that reaches from 60 to
    // 220.
    for (const float x : columns) page.Line({x, x == 120 ? 728.f : 712.f}, {x, 782}, 1.5f);
    for (size_t row = 0; row < texts.size(); ++row) {
      for (size_t i = 0; i < texts[row].size(); ++i) {
        // An empty text keeps the place of the column that the merged cell takes in, so that
        // "item" still lands in the column at 220.
        if (*texts[row][i])
          page.Text(texts[row][i],
                    {.x = columns[i] + 3, .y = rows[row] - 11.5f, .size = 10, .font = "Helvetica"});
      }
    }
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    // The line at 120 runs through two rows below the header before it ends, so its end counts as
    // drawn on purpose and the merged cell must stay whole.
    EXPECT_FALSE(CompleteHeaderColumnRulings(fill, fill.At(fill.lines.TableBox())));
  }
}

TEST(PictureFrame, TakesUpThePage) {
  struct Case {
    const char* what;
    float top;  // of the frame, on a page of 600
    CJXQDFLR_Rect picture;
    bool answer;
  };
  // A picture is given as left, right, bottom and top. The poster is 358 wide and its frame takes
  // 560 of the 600 in height. The second picture is 179 wide, about half of its frame. The third
  // fills its part of the frame, but that frame is only 360 high.
  const Case cases[] = {{"a poster", 580, {21, 379, 201, 579}, true},
                        {"a small one", 580, {21, 200, 201, 579}, false},
                        {"half a page", 380, {21, 379, 201, 379}, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(400, 600);
    for (const float y : {c.top, 200.0f, 20.0f}) page.Line({19.5f, y}, {380.5f, y});
    for (const float x : {20.0f, 380.0f}) page.Line({x, 20}, {x, c.top});
    page.Image(c.picture, 0x336699);
    page.Text("legend", {.x = 40, .y = 100});
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    EXPECT_EQ(IsPictureFrameRegion(fill, fill.At(fill.lines.TableBox())), c.answer);
  }
}

}  // namespace
}  // namespace layout
