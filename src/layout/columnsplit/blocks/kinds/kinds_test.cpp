/*
 * Draws small regions and checks which kinds of block are found in them, where labels stand beside
 * their text, and whether text goes on from one column to the next. A region is either typed as
 * rows of characters or put together from items placed on a page, and Prepared then yields the
 * context that the questions are put to. Tests of kinds compare one sign for each band, while
 * those of formulas ask only about the first block along the X axis. Each test runs for all of
 * kEditions and expects the same answers from them.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/kinds/list_section.h"
#include "layout/columnsplit/blocks/kinds/parallel_columns.h"
#include "layout/columnsplit/context/column_context.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestPage;
using test::TestRegion;
using Drawing = std::vector<std::string_view>;

// One sign for each band of the region: 'x' where it is of the kind.
std::string BandsOfKind(ColumnContext& region, BlockKind kind) {
  // The length of the answer tells the number of bands, so a region split in the wrong places
  // fails even if each kind is right.
  std::string answers;
  for (const ColumnBlock& band : GapContextVectorForAxis(region, Axis::Y)) {
    answers += TestBlockType(region, band, kind) ? 'x' : '.';
  }
  return answers;
}

TEST(BlockKinds, ShowInTypedRegions) {
  struct Case {
    const char* what;
    BlockKind kind;
    const char* bands;
    Drawing drawing;
  };
  // Most drawings set a match beside near misses. Of the equations, the second has a letter in its
  // number, the third has no operator, and the fourth has too narrow a gap before its number.
  // Among the cells, the rule on top is a band of its own, hence the dot before the "x".
  const Case cases[] = {
      {"a number in front", BlockKind::kListItem, "x..", {"3. Results", "Results 3", "3.       Results   4"}},
      {"an equation with its number",
       BlockKind::kFormula,
       "x...",
       {"a + b = c + d          (12)", "a + b = c + d          (1a)", "a and b or c,          (12)",
        "a + b = c + d (12)"}},
      {"seven bars, and five",
       BlockKind::kBarCode,
       "x.",
       {"|||||||", "|||||||", "|||||||", "", "|||||", "|||||", "|||||"}},
      {"cells between rules",
       BlockKind::kLooseTableRow,
       ".x.",
       {"-------------", "|     |     |", "| one | two |", "|     |     |", "", "no rules here"}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      // The trace names the case in a failure message, where the strings alone would not tell
      // which drawing went wrong.
      SCOPED_TRACE(c.what);
      TestRegion page(c.drawing, {.edition = edition});
      EXPECT_EQ(BandsOfKind(Prepared(page.section()), c.kind), c.bands);
    }
  }
}

TEST(BlockKinds, ShowInDrawings) {
  struct Case {
    const char* what;
    BlockKind kind;
    const char* bands;
    void (*draw)(TestPage&);
  };
  const Case cases[] = {
      {"a title set wide above smaller text", BlockKind::kSpacedTextLine, "x.",
       [](TestPage& page) {
         // The letters start at 20, 50, 80 and 110, which is 1.5 font sizes from one to the next.
         for (int i = 0; i < 4; ++i) page.Text("N", {.x = 20 + 30.0f * i, .y = 150, .size = 20});
         page.Text("running text below it", {.x = 20, .y = 100, .size = 9});
       }},
      {"text that hangs down", BlockKind::kOtherWritingMode, "x........",
       [](TestPage& page) {
         page.Ideographs(u"竖排的文字", {.x = 30, .y = 190}, /*vertical=*/true);
         // These eight lines run from 110 down to 26, below the start of the vertical text. With
         // that text they make the nine signs expected.
         for (int i = 0; i < 8; ++i) {
           page.Text("The lines of the region run to the right.", {.x = 20, .y = 110 - 12.0f * i, .size = 7});
         }
       }},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(200, 200, edition);
      c.draw(page);
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(BandsOfKind(region, c.kind), c.bands);
    }
  }
}

TEST(BlockKinds, MusicHasTwoStaves) {
  for (const Edition edition : kEditions) {
    // Both drawings have ten lines, and only the distance between the fifth and the sixth changes.
    // At 14 they form two groups of five, and at 4 they are evenly spaced, which must not pass for
    // music.
    for (const float between_staves : {14.0f, 4.0f}) {
      TestPage page(200, 200, edition);
      page.Text("G", {.x = 20, .y = 107, .size = 85});
      page.Text("la la la la la la la", {.x = 75, .y = 130, .size = 7});
      for (int i = 0; i < 10; ++i) {
        // The first five lines lie at 155 to 139. With a distance of 14 the sixth is at 125 and
        // the last at 109; with 4 they are at 135 and 119.
        const float y = 155 - 4.0f * i - (i < 5 ? 0 : between_staves - 4);
        page.Line({20, y}, {180, y}, 0.5f);
      }
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(BandsOfKind(region, BlockKind::kMusicChords), between_staves > 4 ? "x" : ".");
    }
  }
}

TEST(BlockKinds, TellFormulasByTheirBars) {
  for (const Edition edition : kEditions) {
    for (const bool has_denominator : {true, false}) {
      TestPage page(200, 200, edition);
      page.Typewriter({"The text on", "the right", "has lines", "with gaps."}, {.x = 110, .y = 80});
      page.Text("a+b", {.x = 50, .y = 104});
      page.Line({48, 102}, {72, 102});
      // The bar runs from 48 to 72. At 57 the letter stands under it, but at 80 it stands beside
      // it and is passed over, so that nothing is left below the bar.
      page.Text("c", {.x = has_denominator ? 57.0f : 80.0f, .y = 95});
      ColumnContext& region = Prepared(page);
      // The column of text starts at 110, so the first block along X is the one with the bar.
      EXPECT_EQ(IsFormulaBlock(region, GapContextVectorForAxis(region, Axis::X).front()), has_denominator);
    }
  }
}

// Beside a column of text the sum is only a part of what stands there.
TEST(BlockKinds, TellFormulasByTheLimitsOfSums) {
  for (const Edition edition : kEditions) {
    // The sign starts at 50 with a size of 14, so a limit at 55 is under it and one at 80 is not.
    // The third case keeps the limit in place and changes only what stands beside the sum.
    for (const auto& [limit_x, has_column, is_formula] :
         {std::tuple{55.0f, false, true}, {80.0f, false, false}, {55.0f, true, false}}) {
      TestPage page(200, 200, edition);
      page.Text("= a + b", {.x = 110, .y = 100});
      if (has_column)
        page.Typewriter({"The text on", "the right", "has lines", "with gaps."}, {.x = 110, .y = 80});
      page.Ideographs(u"∑", {.x = 50, .y = 98, .size = 14});
      page.Text("n", {.x = limit_x, .y = 93, .size = 5});
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(IsFormulaBlock(region, GapContextVectorForAxis(region, Axis::X).front()), is_formula);
    }
  }
}

// ---- Lists and columns

TEST(ListSections, HaveLabelsBesideTheirText) {
  struct Case {
    const char* what;
    size_t columns;
    Drawing drawing;
  };
  // The two columns expected of the first drawing are the labels and their text. In the second,
  // both sides are running text, so the result must be empty.
  const Case cases[] = {
      {"labelled items of two lines",
       2,
       {"(1)    The first item has so much to say,", "       that it needs a second line.", "",
        "(2)    The second item is like the first,", "       and as long."}},
      {"two columns alike",
       0,
       {"The text on the left    The text on the right", "has two lines.          has two lines."}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestRegion page(c.drawing, {.edition = edition});
      ColumnContext& region = Prepared(page.section());
      EXPECT_EQ(ParseListSection(region, region.box.Vertical()).size(), c.columns);
    }
  }
}

TEST(ParallelColumns, ConnectWhereTheTextGoesOn) {
  struct Case {
    const char* what;
    bool by_column, by_line;  // the order of painting
    Drawing text;
  };
  // In the first case only the painting order can decide. In the second the text connects in
  // either order, and in the third the unequal widths prevent it even when painted column by
  // column.
  const Case cases[] = {
      {"no sentence tells",
       true,
       false,
       {"Body text of one    goes on at the top", "column which then   of the other one,",
        "comes to its end    so it is one text"}},
      {"a paragraph ends one column, and begins the next",
       true,
       true,
       {"   The first one    The second one is", "is indented. At     straight. It ends",
        "its end it has a    as the first does"}},
      {"columns of different widths",
       false,
       false,
       {"Body text of one    goes on", "column which then   of the", "comes to its end    that it"}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      // The same text is painted both ways, since one order alone would not show whether the
      // answer came from the text or from the painting.
      for (const PaintingOrder order : {PaintingOrder::kColumnByColumn, PaintingOrder::kLineByLine}) {
        TestRegion page(c.text, {.edition = edition, .order = order});
        ColumnContext& region = Prepared(page.section());
        EXPECT_EQ(DoColumnsConnect(region, region.box.Vertical(), {}),
                  order == PaintingOrder::kColumnByColumn ? c.by_column : c.by_line);
      }
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
