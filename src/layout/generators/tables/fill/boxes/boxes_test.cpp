/*
 * Tests single cuts and joins of table boxes on small tables, drawn as text or placed on a page by
 * coordinates. The page yields a region, BoxedTable finds its lines and builds the fill, and the
 * pass under test then works on the box of the whole table or on its rows. Results are mostly
 * compared by the text left in each box, so an expected string shows both where a cut fell and
 * what it left out. Tests run for each of kEditions, either in ExpectCut or in a loop of their
 * own.
 */
#include <gmock/gmock.h>

#include "layout/elements/region_elements.h"
#include "layout/generators/tables/fill/box_passes.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"
#include "layout/generators/tables/fill/shading/shading_lines.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/half_ruled/outer_frame.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::SizeIs;

// A table as it is when its box comes to the passes.
struct BoxedTable {
  // Prepared runs before the fill is built, so the fill starts from a region whose lines are
  // extracted and whose outer frame is complete.
  explicit BoxedTable(TableRegion& region) : fill(Prepared(region)) {
    // A drawing without content throws here, so a broken test case fails at once instead of
    // comparing empty boxes.
    if (!BuildElementRowMap(fill)) throw std::runtime_error("nothing is drawn");
    // Both boxes start as the whole table. Passes that look at the top of `fill_box`, such as the
    // header check, depend on this.
    fill.table_box = fill.fill_box = fill.lines.TableBox();
    TallyFillEdges(fill);
  }
  // Static, so that a test can prepare a region and hand it to the whole fill without building a
  // BoxedTable.
  static TableRegion& Prepared(TableRegion& region) {
    ExtractRulingLines(region);
    CompleteOuterFrame(region);
    return region;
  }

  Area Table() const { return fill.At(fill.table_box); }
  // All that a box says, line by line.
  std::string TextIn(const PixelRect& box) const {
    // Nothing is put between lines, so the end of one runs into the start of the next, as in
    // "officesthat". A box that holds only a picture gives an empty string.
    std::string text;
    for (const TableGridBand& line : fill.At(box).Text()) text += GetBandText(line).UTF8Encode();
    return text;
  }
  std::vector<std::string> TextsIn(const Boxes& boxes) const {
    std::vector<std::string> texts;
    for (const PixelRect& box : boxes) texts.push_back(TextIn(box));
    return texts;
  }

  Fill fill;
};

// The order of the bases matters: TestTable is constructed first, and BoxedTable then works on its
// `region`.
struct DrawnTable : test::TestTable, BoxedTable {
  explicit DrawnTable(const std::vector<std::string_view>& drawing, Edition edition = Edition::Full)
      : TestTable(drawing, {.edition = edition}, TableKind::kHalfRuled), BoxedTable(region) {}
};

// `boxes` lists the text expected in each resulting box, in the order in which the cut returns
// them.
struct CutCase {
  const char* what;
  std::vector<std::string_view> drawing;
  std::vector<std::string> boxes;
};
// Takes a plain function pointer, so a lambda passed here cannot capture anything.
void ExpectCut(Boxes (*cut)(Fill&, const PixelRect&), std::span<const CutCase> cases) {
  for (const Edition edition : kEditions) {
    for (const CutCase& c : cases) {
      SCOPED_TRACE(c.what);
      // Drawn anew for each case and edition, because a cut gets the fill by mutable reference and
      // may change its lines or content.
      DrawnTable table(c.drawing, edition);
      EXPECT_THAT(table.TextsIn(cut(table.fill, table.fill.fill_box)), ElementsAreArray(c.boxes));
    }
  }
}

// The last case has no note and guards against cutting off an ordinary row; its result equals that
// of the other two, where the last line is dropped.
TEST(TrailingNote, StaysOutsideTheTable) {
  const CutCase cases[] = {
      {"a footnote",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", " South        9        11   ", " * as reported              ",
        "----------------------------"},
       {"Name20212022North1215South911"}},
      {"a line across the columns",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", " South        9        11   ", " Figures of all the offices ",
        "----------------------------"},
       {"Name20212022North1215South911"}},
      {"a row like the others",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", " South        9        11   ", "----------------------------"},
       {"Name20212022North1215South911"}},
  };
  // CutTrailingNoteLine returns the one box that is left, so it is wrapped in a list to fit
  // ExpectCut.
  ExpectCut([](Fill& fill, const PixelRect& box) { return Boxes{CutTrailingNoteLine(fill, fill.At(box))}; },
            cases);
}

// The whole fill: the note gets no columns, and all rows above it do.
TEST(TrailingNote, HasNoColumns) {
  for (const Edition edition : kEditions) {
    test::TestTable table({"------------------------------------", "  Region          2021        2022  ",
                           "------------------------------------", "  North             12          15  ",
                           "  South              9          11  ", "  West             110          42  ",
                           "  * as reported by the offices      ", "------------------------------------"},
                          {.edition = edition}, TableKind::kHalfRuled);
    BoxedTable::Prepared(table.region);
    EXPECT_TRUE(FillHalfRuledTable(table.region));
    const RulingGrid& rulings = table.region.rulings;
    // Header, three rows and the note make five rows, hence six lines; three columns make four
    // column lines.
    ASSERT_THAT(rulings.rows(), SizeIs(6));
    ASSERT_THAT(rulings.records[kColumnLines], SizeIs(4));
    const int note = rulings.rows()[4];
    for (const int inner : {1, 2})
      EXPECT_EQ(rulings.records[kColumnLines][inner].segments.Extent(), (CJXQDFLR_IntRange{0, note}));
  }
}

// The same middle row is wrapped first as a chart and then as a formula. The chart parts the table
// and gets no box itself, while the formula leaves the table whole.
TEST(FiguresAndNotes, StandBetweenTables) {
  const std::vector<std::string_view> drawing = {
      "----------------------------", " Name      2021      2022   ", "----------------------------",
      " North       12        15   ", "----------------------------", " South        9        11   ",
      "----------------------------"};
  for (const Edition edition : kEditions) {
    DrawnTable table(drawing, edition);
    const PixelRect box = table.fill.fill_box;
    const std::vector<int> lines = table.Table().Lines(kRowLines);
    ASSERT_THAT(lines, SizeIs(4));
    CJXQDFLR_RecognizeContext& context = table.region.context();
    // One pixel is left off at either end to keep the range between the two lines; this is the
    // "North" row.
    const ElementList row = table.fill.content.ElementsIn({lines[1] + 1, lines[2] - 1});
    // Puts the element into the content in place of the row, cuts, and restores the content, so
    // that each call starts from the same table.
    const auto cut_with = [&](CJXQDFLR_ContentElement& region) {
      const RowContent::Entry entry{&region, {lines[1] + 1, lines[2] - 1}};
      // The argument is worked out before the exchange happens, so With still sees the old
      // content.
      const RowContent before = std::exchange(table.fill.content, table.fill.content.With({&entry, 1}));
      const Boxes boxes = SplitBoxAtSpecialBands(table.fill, box);
      // Restored before the texts are read, so they come from the original content and not from
      // the wrapped element.
      table.fill.content = before;
      return table.TextsIn(boxes);
    };
    EXPECT_THAT(cut_with(context.New<CJXQDFLR_PieChartElement>(context, nullptr, row)),
                ElementsAre("Name20212022", "South911"));
    EXPECT_THAT(cut_with(context.New<CJXQDFLR_FormulaElement>(context, nullptr, row)), SizeIs(1));
  }
}

// In the first case the ruled row has one text across all columns and becomes a box between two
// others. In the second a line below the header is not enough for a cut, because the columns go on
// below it.
TEST(RuledBands, RowsWithoutTheColumnsOfTheRestStandApart) {
  const CutCase cases[] = {
      {"a title between rows",
       {"----------------------------", " Name      2021      2022   ", " North       12        15   ",
        "----------------------------", " Figures of all the offices ", "----------------------------",
        " West         7         8   ", " South        9        11   ", "----------------------------"},
       {"Name20212022North1215", "Figures of all the offices", "West78South911"}},
      {"the same columns everywhere",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", " South        9        11   ", "----------------------------"},
       {"Name20212022North1215South911"}},
  };
  ExpectCut(SplitCellAtRuledBands, cases);
}

// In the first case both column lines end at the same rule, and the cut falls there. In the second
// the right one ends a row higher than the left one, so there is no common end and the box stays
// whole.
TEST(HangingColumns, EndAtTheHeader) {
  const CutCase cases[] = {
      {"below two rows of titles",
       {"---------+--------+---------", " Name    |  2021  |  2022   ", "---------+--------+---------",
        " all     |  both  |  new    ", "---------+--------+---------", " Figures of all the offices ",
        " that have sent them to us  ", "----------------------------"},
       {"Name20212022allbothnew", "Figures of all the officesthat have sent them to us"}},
      {"at different rows",
       {"---------+--------+---------", " Name    |  2021  |  2022   ", "---------+--------+---------",
        " all     |  both     new    ", "---------+------------------", " Figures of all the offices ",
        " that have sent them to us  ", "----------------------------"},
       {"Name20212022allbothnewFigures of all the officesthat have sent them to us"}},
  };
  ExpectCut(SplitCellBelowHangingColumns, cases);
}

TEST(UniformRows, HaveAHeaderOfTheirOwn) {
  const std::string_view kRule = "----------------------------", kTerms = " one       two       three  ",
                         kRow = " North               15     ";
  // Above the first rule that repeats stand the header and 13 unruled lines, which makes 14 lines
  // of terms; below it come three rows, each with a rule above it.
  const auto draw = [&](std::string_view row) {
    std::vector<std::string_view> drawing{kRule, kTerms, kRule};
    drawing.insert(drawing.end(), 13, kTerms);
    for (int i = 0; i < 3; ++i) drawing.insert(drawing.end(), {kRule, row});
    drawing.push_back(kRule);
    return drawing;
  };
  const auto repeat = [](int count, const std::string& text) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
  };
  // With two texts in each lower row against three above, the box is cut into 14 and 3 lines. With
  // equal columns all 17 stay together.
  const CutCase cases[] = {
      {"with more columns", draw(kRow), {repeat(14, "onetwothree"), repeat(3, "North15")}},
      {"with the same columns", draw(kTerms), {repeat(17, "onetwothree")}},
  };
  ExpectCut(SplitHeaderFromUniformRows, cases);
}

// The photo is three lines high and stands beside several lines of text, so its band is cut from
// the rows above and below and then into text and picture. The symbol is as high as its single
// line and causes no cut.
TEST(Pictures, HaveCellsOfTheirOwn) {
  const CutCase cases[] = {
      {"a photo beside text",
       {"+---------------------------+", "| Birds of the garden       |", "+------------------+--------+",
        "| Red breast       |        |", "|                  | ###### |", "| Lives in gardens | ###### |",
        "|                  | ###### |", "| Sings all year   |        |", "+------------------+--------+",
        "| Eggs             | five   |", "+------------------+--------+"},
       {"Birds of the garden", "Red breastLives in gardensSings all year", "", "Eggsfive"}},
      {"a symbol in a line",
       {"+---------------------------+", "| Birds of the garden       |", "+------------------+--------+",
        "| Red breast       | ##     |", "+------------------+--------+", "| Eggs             | five   |",
        "+------------------+--------+"},
       {"Birds of the gardenRed breastEggsfive"}},
  };
  ExpectCut(SplitBoxAroundImageBlocks, cases);
}

// Every row of the table as a box.
Boxes RowsAsBoxes(const Fill& fill, const PixelRect& box) {
  Boxes boxes;
  for (const Area& row : fill.At(box).Rows()) boxes.push_back(row.box());
  return boxes;
}

// In the first case "North" and "West" repeat the columns of the header, which is enough to join
// all four rows in spite of the title. In the second no row below the header does, and the three
// boxes come back unchanged.
TEST(StackedBoxes, WithTheColumnsOfTheHeaderAreOneTable) {
  // The title gets a row of its own, apart from the columns.
  const CutCase cases[] = {
      {"a title between the rows",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", "----------------------------", " Figures of all the offices ",
        "----------------------------", " West         7         8   ", "----------------------------"},
       {"Name20212022North1215West78"}},
      {"no row has the columns",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " Figures of all the offices ", "----------------------------", " that have sent them to us  ",
        "----------------------------"},
       {"Name20212022", "Figures of all the offices", "that have sent them to us"}},
  };
  ExpectCut([](Fill& fill, const PixelRect& box) { return MergeStackedBoxes(fill, RowsAsBoxes(fill, box)); },
            cases);
}

TEST(StackedBoxes, FollowTheFirstRowOfTheTopOne) {
  const CutCase cases[] = {
      {"header and first row in one box",
       {"----------------------------", " Name      2021      2022   ", "----------------------------",
        " North       12        15   ", "----------------------------", " Figures of all the offices ",
        "----------------------------", " West         7         8   ", "----------------------------"},
       {"Name20212022North1215West78"}},
  };
  ExpectCut(
      [](Fill& fill, const PixelRect& box) {
        // The rows are header, "North", title and "West". The first two are joined by hand, which
        // leaves three boxes with the header hidden inside the top one.
        Boxes boxes = RowsAsBoxes(fill, box);
        boxes[1].Union(boxes[0]);
        boxes.erase(boxes.begin());
        // The plain join must leave these boxes alone. This also matters for the next call, which
        // works on the same fill.
        EXPECT_EQ(MergeStackedBoxes(fill, boxes), boxes);
        return MergeStackedBoxesSplittingHeader(fill, boxes);
      },
      cases);
}

// Rows of one line alternate with texts of three lines, and all five boxes become one. The
// expected string is two adjacent literals, which the language joins without a space, just as
// TextIn does with lines.
TEST(StackedBoxes, OfRowsAndTextsInTurnAreOneTable) {
  const std::string_view kRule = "----------------------------------";
  const CutCase cases[] = {
      {"a text below each row",
       {kRule, " Bolt               12       120  ", kRule, " Galvanised steel                 ",
        " for use in salt                  ", " water.                           ", kRule,
        " Nut                10        40  ", kRule, " Of the same sort                 ",
        " and the same old                 ", " material.                        ", kRule,
        " Ring               10        40  ", kRule},
       {"Bolt12120Galvanised steelfor use in saltwater.Nut1040Of the same sortand the same old"
        "material.Ring1040"}},
  };
  ExpectCut(
      [](Fill& fill, const PixelRect& box) { return MergeAlternatingBands(fill, RowsAsBoxes(fill, box)); },
      cases);
}

constexpr float kLeft = 50, kRight = 350;
void DrawRules(test::TestPage& page, std::initializer_list<float> places) {
  for (const float y : places) page.Line({kLeft, y}, {kRight, y});
}
// As in DrawnTable, the page comes first among the bases because it provides `region`.
struct PageOfTable : test::PageTable, BoxedTable {
  explicit PageOfTable(test::TestPage& page) : PageTable(page, TableKind::kHalfRuled), BoxedTable(region) {}
};

// The caption shares the first ruled band with the titles: it stands 12 below the top rule, the
// titles 29 below, and the band ends at 35. A cut therefore has to fall inside a band, where no
// line is drawn.
TEST(ContinuedCaption, StaysOutsideTheTable) {
  struct Case {
    const char* what;
    std::u16string_view caption;
    float top;
    bool is_cut;
  };
  // The page is 800 high, so a top of 780 is close to its upper edge and 500 is not. A number
  // after the caption still allows the cut, but a further character prevents it.
  const Case cases[] = {
      {"at the top of the page", u"\u7EED\u8868", 780, true},
      {"with a number", u"\u7EED\u88683-1", 780, true},
      {"further words", u"\u7EED\u8868\u6458", 780, false},
      {"in the middle of the page", u"\u7EED\u8868", 500, false},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 800, edition);
      DrawRules(page, {c.top, c.top - 35, c.top - 70});
      page.Ideographs(c.caption, {.x = 295, .y = c.top - 12});
      for (const float x : {60, 160, 260}) {
        page.Text("Title", {.x = x, .y = c.top - 29});
        for (const float y : {c.top - 47, c.top - 62}) page.Text("cell", {.x = x, .y = y});
      }
      PageOfTable table(page);
      const PixelRect left = CutContinuedTableCaption(table.fill, table.Table());
      EXPECT_EQ(left != table.fill.table_box, c.is_cut);
      // Without a cut the caption is the first line, so the text begins with "Title" exactly when
      // the caption is gone.
      EXPECT_EQ(table.TextIn(left).starts_with("Title"), c.is_cut);
      // Holds with and without a cut: the upper edge of the box that is left must lie on a row
      // line, even where the cut made a new edge.
      EXPECT_TRUE(table.fill.lines.IsSeparator(kRowLines, left.y));
    }
  }
}

// The note stands in the last ruled band, from 640 down to 605, below two rows of cells. Two boxes
// mean that it was split off, one that it stayed in the table.
TEST(SourceNote, HasABoxOfItsOwn) {
  struct Case {
    const char* what;
    std::u16string_view note;
    size_t boxes;
  };
  const Case cases[] = {
      {"a vendor", u"\u8D44\u6599\u6765\u6E90\uFF1AWind", 2},
      {"a securities house", u"\u8D44\u6599\u6765\u6E90\uFF1A\u6458\u8981\u6458\u8BC1\u5238", 2},
      {"another source", u"\u8D44\u6599\u6765\u6E90\uFF1A\u6458\u8BC1\u5238\u6458\u6458", 1},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 800, edition);
      DrawRules(page, {700, 670, 640, 605});
      for (const float x : {60, 160, 260}) {
        for (const float y : {682, 652}) page.Text("cell", {.x = x, .y = y});
      }
      page.Ideographs(c.note, {.x = 60, .y = 620});
      PageOfTable table(page);
      EXPECT_THAT(SplitOffSourceNote(table.fill, table.fill.table_box), SizeIs(c.boxes));
    }
  }
}

TEST(ShadedBands, PartTheTable) {
  constexpr std::string_view kTitle = "Of all the offices that have sent their figures",
                             kRow = "cellcellcell", kRows = "cellcellcellcellcellcell";
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 800, edition);
    // The shades cover 640 to 670 and 550 to 580. Rules are drawn only at 700 and 490, so the
    // inner cuts can come only from the shades.
    for (const float top : {670.f, 580.f}) page.Box({kLeft, kRight, top - 30, top}, {.fill = 0xDDDDDD});
    DrawRules(page, {700, 490});
    for (const float y : {682, 622, 592, 532, 502}) {
      for (const float x : {60, 160, 260}) page.Text("cell", {.x = x, .y = y});
    }
    for (const float y : {652, 562}) page.Text(kTitle, {.x = 60, .y = y});
    PageOfTable table(page);
    // The bands are collected over the whole table before the cut that goes by them.
    CollectFillBands(table.fill, table.fill.At(table.fill.table_box));
    // One row lies above the first shade and two below each shade, which gives the five boxes in
    // turn.
    EXPECT_THAT(table.TextsIn(SplitCellByFillBands(table.fill, table.fill.table_box)),
                ElementsAre(kRow, kTitle, kRows, kTitle, kRows));
    // One pixel stands for 5 units counted down from 700: the shade edges 670, 640, 580 and 550
    // become 6, 12, 24 and 30, and the lower rule at 490 becomes 42.
    EXPECT_THAT(table.fill.lines.Separators(kRowLines), ElementsAre(0, 6, 12, 24, 30, 42));
  }
}

// Two shaded titles each have one row below them. Rows of three cells make the groups one table,
// while rows of a single running text leave all four boxes apart.
TEST(ShadedBands, NameGroupsOfOneTable) {
  constexpr std::string_view kTitle = "Offices", kText = "What they tell of their figures is text";
  const struct {
    std::vector<std::string_view> row;
    size_t boxes;
  } cases[] = {{{"cell", "cell", "cell"}, 1}, {{kText}, 4}};
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      test::TestPage page(400, 800, edition);
      for (const float top : {700.f, 640.f}) {
        page.Box({kLeft, kRight, top - 30, top}, {.fill = 0xDDDDDD});
        page.Text(kTitle, {.x = 60, .y = top - 18});
        for (size_t i = 0; i < c.row.size(); ++i)
          page.Text(c.row[i], {.x = 60 + 100 * static_cast<float>(i), .y = top - 48});
      }
      DrawRules(page, {700, 580});
      PageOfTable table(page);
      CollectFillBands(table.fill, table.fill.At(table.fill.table_box));
      const Boxes boxes = SplitCellByFillBands(table.fill, table.fill.table_box);
      // The split gives title, row, title, row in both cases, so a different count afterwards is
      // due to the join alone.
      EXPECT_THAT(boxes, SizeIs(4));
      // The first cell is added to the message because these cases have no name of their own.
      EXPECT_THAT(MergeShadedGroups(table.fill, boxes), SizeIs(c.boxes)) << c.row[0];
    }
  }
}

// Five titles stand over three rows of numbers, with rules between the rows but none between the
// columns.
TEST(Statement, IsKnownByItsTitles) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 800, edition);
    DrawRules(page, {700, 680, 660, 640, 620});
    // The third and fourth titles contain U+2FA6 and U+2F3E from the Kangxi Radicals block instead
    // of ordinary ideographs, and the table has to be recognised with them in place.
    const std::u16string_view titles[] = {u"\u4EA4\u6613\u65E5\u671F", u"\u6458\u8981",
                                          u"\u4EA4\u6613\u2FA6\u989D", u"\u8D26\u2F3E\u4F59\u989D",
                                          u"\u5BF9\u65B9\u6237\u540D"};
    for (int i = 0; i < 5; ++i) {
      const float x = 55 + 60 * static_cast<float>(i);
      page.Ideographs(titles[i], {.x = x, .y = 686, .size = 8});
      for (const float y : {666, 646, 626}) page.Text("12345", {.x = x, .y = y, .size = 8});
    }
    PageOfTable table(page);
    EXPECT_TRUE(TryStatementTable(table.fill, table.Table()));
    // Five columns need six lines, none of which was drawn, so they must have been added by the
    // time TryStatementTable returns.
    EXPECT_THAT(table.fill.lines.Separators(kColumnLines), SizeIs(6));
  }
}

}  // namespace
}  // namespace layout
