/*
 * Draws small pages with strokes and text, turns each into a half-ruled table and runs one pass
 * over it. Most checks count the lines before and after, since a stroke that stops short is not
 * among the lines of the whole table until a pass extends it. Cases come in pairs or tables that
 * differ in one detail, so that a pass is also seen to leave a table alone. Lines are counted with
 * the frame, which gives two in each direction.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/box_passes.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "testing/read_fill.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

// What a page shows, as a half-ruled table.
struct PageFill {
  // `fill` is built on the region inside `table`, so `table` must be declared first and live as
  // long.
  explicit PageFill(test::TestPage& page) : table(page, TableKind::kHalfRuled), fill(table.region) {}
  // The area is fetched anew at each call, so `Lines` shows what a pass has added.
  Area All() { return fill.All(); }
  std::vector<int> Lines(Axis axis) { return All().Lines(axis); }

  test::PageTable table;
  test::ReadFill fill;
};

// The sides reach half a unit past the centres of the top and bottom strokes, so that the corners
// close: for 280.5 and 20.5 they run from 20 to 281.
void DrawFrame(test::TestPage& page, float top, float bottom) {
  for (const float y : {top, bottom}) page.Line({20, y}, {381, y});
  for (const float x : {20.5f, 380.5f}) page.Line({x, bottom - 0.5f}, {x, top + 0.5f});
}

TEST(HeaderLines, ARuleBelowTheCaptionDividesTheWholeHeader) {
  struct Case {
    const char* what;
    const char* title;
    float text_x;  // beside the rule, or above it
    size_t rows;
  };
  // The frame and the two full rules make four lines. The short one at 215.5 becomes the fifth
  // only below a caption and with blank sides. Text at 40 stands to the left of its start at 120.
  const Case cases[] = {{"caption", "Table 3 Results", 200, 5},
                        {"a title without a number", "Results", 200, 4},
                        {"text beside the rule", "Table 3 Results", 40, 4}};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 300, edition);
      DrawFrame(page, 280.5f, 20.5f);
      for (const float y : {250.5f, 180.5f}) page.Line({20, y}, {381, y});
      page.Line({120, 215.5f}, {300, 215.5f});
      page.Text(c.title, {.x = 40, .y = 260});
      page.Text("2021", {.x = c.text_x, .y = 230});
      page.Text("Jan", {.x = 150, .y = 195});
      page.Text("Bolt", {.x = 40, .y = 100});
      PageFill drawn(page);
      ExtendHeaderLinesBelowCaption(drawn.fill, drawn.All());
      EXPECT_THAT(drawn.Lines(kRowLines), SizeIs(c.rows));
    }
  }
}

// Short lines part the titles of a group. The group gets a line below it, and they go on in the body, unless
// they would cut its text.
TEST(HeaderLines, TitlesOnTwoLevelsAreRows) {
  for (const bool is_free : {true, false}) {
    test::TestPage page(400, 300);
    DrawFrame(page, 280.5f, 20.5f);
    page.Line({20, 190.5f}, {381, 190.5f});
    page.Line({140.5f, 20}, {140.5f, 281});
    // This line between the months ends at the rule above them and at the header's lower edge, so
    // it is not yet a column line of the whole table.
    page.Line({260.5f, 190}, {260.5f, 236});
    page.Line({160, 235.5f}, {360, 235.5f});
    page.Text("Region", {.x = 40, .y = 210});
    page.Text("2021", {.x = 190, .y = 255});
    page.Text("Jan", {.x = 190, .y = 210});
    page.Text("Jul", {.x = 310, .y = 210});
    page.Text("North", {.x = 40, .y = 100});
    // From 246 the number reaches across 260.5, where the short line would go on down through the
    // body.
    page.Text("1234", {.x = is_free ? 190.0f : 246.0f, .y = 100});
    page.Text("15", {.x = 310, .y = 100});
    PageFill drawn(page);
    const size_t columns = drawn.Lines(kColumnLines).size();
    const size_t rows = drawn.Lines(kRowLines).size();
    SplitSubdividedHeader(drawn.fill, drawn.All());
    // `is_free` adds one as a number. In the other case neither the row nor the column may be
    // added.
    EXPECT_EQ(drawn.Lines(kRowLines).size(), rows + is_free);
    EXPECT_EQ(drawn.Lines(kColumnLines).size(), columns + is_free);
  }
}

TEST(ShortLines, GoOnToTheNextLineBesideNothing) {
  for (const bool is_free : {true, false}) {
    test::TestPage page(400, 300);
    DrawFrame(page, 280.5f, 20.5f);
    // The rule stops at 300, well before the right side at 380.5. A price at 200 leaves the rest
    // of the way blank, one at 330 stands beside the end.
    page.Line({20, 150.5f}, {300, 150.5f});
    page.Text("Name", {.x = 40, .y = 210});
    page.Text("Price", {.x = is_free ? 200.0f : 330.0f, .y = 210});
    page.Text("Bolt", {.x = 40, .y = 100});
    PageFill drawn(page);
    // Makes sure that the short rule is not counted beforehand; otherwise the check after the pass
    // would prove nothing.
    ASSERT_THAT(drawn.Lines(kRowLines), SizeIs(2));
    BridgeDanglingRulingsBothWays(drawn.fill, drawn.All());
    EXPECT_THAT(drawn.Lines(kRowLines), SizeIs(is_free ? 3 : 2));
  }
}

// Text that runs across the columns becomes a row, and the lines between the columns stop there.
TEST(LineCuts, TextAcrossColumnsGetsItsOwnRow) {
  test::TestPage page(400, 300);
  DrawFrame(page, 280.5f, 20.5f);
  page.Text("North", {.x = 40, .y = 200});
  PageFill drawn(page);
  Fill& fill = drawn.fill;
  const PixelRect box = fill.lines.TableBox();
  // A third column line over the full height, so that the test can see where it gets interrupted.
  fill.lines.AddRulingSegment(kColumnLines, 30, std::nullopt, box.Rows());
  const auto cut = [](CJXQDFLR_IntRange above, CJXQDFLR_IntRange below) {
    return LineCut{{above, below}, {{100, 105}, {120, 125}}};
  };
  // The new rows lie in the middle of the two ranges: 10 to 14 gives 12, and 18 to 22 gives 20.
  fill.lines.share.line_cuts[box.Columns()] = {cut({10, 14}, {18, 22})};
  // These columns lie to the right of the box, so this entry must survive the commit while the one
  // for the box is used up.
  fill.lines.share.line_cuts[{box.Columns().end + 5, box.Columns().end + 9}] = {cut({10, 14}, {18, 22})};
  CommitLineCuts(fill, box);
  EXPECT_THAT(drawn.Lines(kRowLines), ElementsAre(0, 12, 20, box.height));
  // Between rows 12 and 20 the line at 30 is gone and just the sides are left; below, it goes on.
  EXPECT_THAT(fill.At({0, 12, box.width, 8}).Lines(kColumnLines), SizeIs(2));
  EXPECT_THAT(fill.At({0, 20, box.width, 8}).Lines(kColumnLines), SizeIs(3));
  EXPECT_THAT(fill.lines.share.line_cuts, SizeIs(1));

  // Two that overlap cannot both be right.
  fill.lines.share.line_cuts[box.Columns()] = {cut({30, 34}, {38, 42}), cut({32, 36}, {40, 44})};
  CommitLineCuts(fill, box);
  EXPECT_THAT(drawn.Lines(kRowLines), SizeIs(4));
}

TEST(LineCuts, TextAcrossTheGapOfTheColumnsIsTakenOut) {
  struct Case {
    const char* what;
    const char* text;
    float x;
    bool is_cut;
  };
  // The columns of text begin at 30 and 140. A cut needs text that starts in the first column and
  // reaches over the gap; the last case starts at 120, inside the gap.
  const Case cases[] = {{"across the gap", "of which without taxes and fees", 30, true},
                        {"in the first column", "of which", 30, false},
                        {"in the middle", "of which without taxes and", 120, false}};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 300, edition);
      DrawFrame(page, 280.5f, 20.5f);
      page.Line({20, 250.5f}, {381, 250.5f});
      for (const float y : {260.0f, 220.0f, 140.0f, 60.0f}) {
        page.Text("Name", {.x = 30, .y = y});
        page.Text("12", {.x = 140, .y = y});
      }
      page.Text(c.text, {.x = c.x, .y = 180});
      PageFill drawn(page);
      Fill& fill = drawn.fill;
      // Counted before the pass, because text that is recorded as a cut also leaves the content.
      const size_t elements = fill.content.ElementsIn(drawn.All().Span(Axis::Y)).size();
      RecordCrossingLineCuts(fill, drawn.All());
      EXPECT_THAT(fill.lines.share.line_cuts, SizeIs(c.is_cut));
      EXPECT_EQ(fill.content.ElementsIn(drawn.All().Span(Axis::Y)).size() < elements, c.is_cut);
    }
  }
}

TEST(TurnedTable, GapsBetweenTextsAreLines) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    DrawFrame(page, 280.5f, 20.5f);
    for (const float x : {80.0f, 180.0f, 280.0f}) {
      for (const float y : {50.0f, 150.0f}) page.Text("Bolt", {.x = x, .y = y, .angle = 90});
    }
    PageFill drawn(page);
    // The texts stand at three places across and two up the page. One gap between rows and two
    // between columns join the frame, which makes three and four lines.
    BuildSeparatorsFromTextGaps(drawn.fill, drawn.All());
    EXPECT_THAT(drawn.Lines(kRowLines), SizeIs(3));
    EXPECT_THAT(drawn.Lines(kColumnLines), SizeIs(4));
  }
}

// Two lists in a frame are boxes of their own where the rules between their rows break off.
TEST(TextColumns, RulesThatBreakOffPartABox) {
  for (const bool breaks_off : {true, false}) {
    test::TestPage page(400, 300);
    DrawFrame(page, 280.5f, 20.5f);
    // The broken rule leaves 160 to 240 open between the two lists; the other one runs through
    // from 30 to 371.
    page.Line({30, 150.5f}, {breaks_off ? 160.0f : 371.0f, 150.5f});
    if (breaks_off) page.Line({240, 150.5f}, {371, 150.5f});
    for (const float y : {200.0f, 100.0f}) {
      page.Text("Bolt and nut", {.x = 40, .y = y});
      page.Text("Screw and pin", {.x = 280, .y = y});
    }
    PageFill drawn(page);
    const Boxes parts = SplitTallCellColumns(drawn.fill, drawn.All().box());
    EXPECT_EQ(parts.size() > 1, breaks_off);
    // The widths must add up to that of the table, so the parts neither overlap nor leave out a
    // strip.
    int width = 0;
    for (const PixelRect& part : parts) width += part.width;
    EXPECT_EQ(width, drawn.All().Width());
  }
}

// Below two titles that stand far apart, each column of text is a box with lines of its own.
TEST(TextColumns, TitlesFarApartPartABox) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    DrawFrame(page, 280.5f, 20.5f);
    page.Line({20, 270.5f}, {381, 270.5f});
    for (const float x : {25.0f, 205.0f}) {
      page.Text("Title", {.x = x, .y = 273, .size = 5});
      // The left lines are 6 apart from 260 down and the right ones 8 apart from 259. Left heights
      // are even and right ones odd, so no two share a baseline and the columns can't be read as
      // rows of one table.
      for (int line = 0; line < 20; ++line) {
        const float y =
            x < 100 ? 260 - 6.0f * static_cast<float>(line) : 259 - 8.0f * static_cast<float>(line);
        // Half a letter to the side, so that no blank runs down between the letters.
        const float shift = line % 2 == 0 ? 0 : 1.5f;
        page.Text("words-that-run-on-from-line-to-line-in-it", {.x = x + shift, .y = y, .size = 5});
      }
    }
    PageFill drawn(page);
    EXPECT_THAT(SplitTallCellColumns(drawn.fill, drawn.All().box()), SizeIs(2));
  }
}

}  // namespace
}  // namespace layout
