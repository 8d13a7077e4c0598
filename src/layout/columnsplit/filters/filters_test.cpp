#include "layout/columnsplit/filters/filters.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/column_region.h"
#include "testing/test_page.h"
#include "testing/test_region.h"
#include "testing/test_tree.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;

// Four words with three gaps.
struct Words {
  Words() {
    for (const CJXQDFLR_FloatRange& range : ranges) {
      blocks.emplace_back().extent = range;
      blocks.back().char_count = 1;
    }
  }

  test::TestTree tree;
  ColumnContext region{tree.Leaf(StructureType::kGroup), WritingDirection::kLeftToRight};
  CJXQDFLR_RangeList ranges{{0, 1}, {2, 3}, {4, 5}, {6, 7}};
  std::vector<ColumnBlock> blocks;
  GapRun run{region, ranges, blocks, 10};
};

TEST(GapRun, ClosesTogetherOrOneByOne) {
  Words together;
  int asked = 0;
  together.run.CloseIf([&](const Gap& gap) {
    ++asked;
    return gap.Before().extent.Length() < 2 && gap.Index() != 1;
  });
  EXPECT_EQ(asked, 3);
  EXPECT_EQ(together.blocks.size(), 2);

  // Each joined block is looked at again.
  Words one_by_one;
  one_by_one.run.CloseOneByOneIf([](const Gap& gap) { return gap.Before().extent.Length() < 2; });
  EXPECT_EQ(one_by_one.blocks.size(), 2);
  EXPECT_EQ(one_by_one.ranges.Front(), (CJXQDFLR_FloatRange{0, 3}));
}

TEST(GapRun, LeavesClaimedGapsAlone) {
  Words words;
  words.run.Claim({2.5f, 4.5f});
  words.run.CloseAll();
  EXPECT_EQ(words.blocks.size(), 2);
  EXPECT_EQ(words.ranges.GapAt(0), (CJXQDFLR_FloatRange{3, 4}));
}

// ---- Drawn regions: how many of their columns does a filter leave?

int ColumnsAfter(GapFilter* filter, CJXQDFLR_StructureElement& section) {
  ColumnContext& region = Prepared(section);
  ColumnStrips columns = GapContextStrips(region, Axis::X);
  GapRun run(region, columns.ranges, columns.items, GetContextMinUnit(region));
  filter(run);
  return columns.Count();
}
int ColumnsAfter(GapFilter* filter, test::TestPage& page) {
  return ColumnsAfter(filter, NewLeaf(page.context(), StructureType::kGroup, page.Elements()));
}
int ColumnsAfter(GapFilter* filter, const std::vector<std::string_view>& drawing, PaintingOrder order,
                 Edition edition) {
  test::TestRegion drawn(drawing, {.edition = edition, .order = order});
  return ColumnsAfter(filter, drawn.section());
}

struct DrawnCase {
  const char* what;
  PaintingOrder order;
  int columns;
  std::vector<std::string_view> drawing;
};

void ExpectColumns(GapFilter* filter, std::span<const DrawnCase> cases) {
  for (const DrawnCase& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      EXPECT_EQ(ColumnsAfter(filter, c.drawing, c.order, edition), c.columns) << static_cast<int>(edition);
    }
  }
}

TEST(ValuesBehindNames, KeepDaysInTheLinesOfTheirFilms) {
  const DrawnCase cases[] = {
      {"below a title",
       PaintingOrder::kColumnByColumn,
       1,
       {"Soon:", "The Lake      Friday, June 30", "Old Boats     Monday, July 12",
        "At Home       Tuesday, July 20"}},
      {"years are no days",
       PaintingOrder::kColumnByColumn,
       2,
       {"Soon:", "The Lake      Made in 1987", "Old Boats     Made in 1992", "At Home       Made in 2001"}},
  };
  ExpectColumns(JoinValuesWithNames, cases);
}

TEST(Captions, StayApartHoweverTheyWereWritten) {
  const DrawnCase cases[] = {
      {"captions",
       PaintingOrder::kLineByLine,
       2,
       {"Fig. 1 The old harbour    Fig. 2 The lake, as it",
        "after the flood           is seen from the town"}},
      {"a reference in the text",
       PaintingOrder::kLineByLine,
       1,
       {"Here is the old harbour    Fig. 2 The lake, as it",
        "after the flood            is seen from the town"}},
  };
  const auto filter = [](GapRun& run) {
    PartCaptionsSideBySide(run);
    run.CloseAll();
  };
  ExpectColumns(filter, cases);
}

TEST(ColumnsOfText, StayApartHoweverTheyWereWritten) {
  const DrawnCase cases[] = {
      {"running text",
       PaintingOrder::kLineByLine,
       2,
       {"The old harbour lies behind   In spring they paint the",
        "the sea wall, and the water   wall with lime. It takes a",
        "stays calm there in winter,   week, for the stones must",
        "so that small boats may lie   be dry, and all the people",
        "at the quay until the end.    of the town come to help."}},
      {"a few lines of it",
       PaintingOrder::kLineByLine,
       1,
       {"The old harbour lies behind   In spring they paint the",
        "the sea wall, and the water   wall with lime. It takes a", "stays calm there in winter.   week."}},
      {"names beside text",
       PaintingOrder::kLineByLine,
       1,
       {"Harbour    In spring they paint the", "Quay       wall with lime. It takes a",
        "Wall       week, for the stones must", "Tower      be dry, and all the people",
        "Mill       of the town come to help."}},
  };
  const auto filter = [](GapRun& run) {
    KeepGuttersOfText(run);
    run.CloseAll();
  };
  ExpectColumns(filter, cases);
}

// For filters that test one gap.
template <GapTest* kTest>
void CloseGapsOf(GapRun& run) {
  run.CloseIf(kTest);
}

TEST(FewLines, JoinADropCapWithHoweverManyLinesBesideIt) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    page.Text("T", {.x = 20, .y = 159.5f, .size = 71.6f, .font = "Helvetica"});
    float y = 200;
    for (const char* line :
         {"here was a house by the river in which", "all the people of the town had lived for",
          "many years before the water came and", "took the lower rooms away from them so"}) {
      page.Text(line, {.x = 67, .y = y, .size = 11, .font = "Helvetica"});
      y -= 13.5f;
    }
    EXPECT_EQ(ColumnsAfter(CloseGapsOf<CJXQDFLR_ShallowMultLine_FOFilter>, page), 1);
  }
}

TEST(WrittenAcross, ClosesWhatTheLinesWereWrittenThrough) {
  const DrawnCase cases[] = {
      {"two columns, one after the other",
       PaintingOrder::kColumnByColumn,
       2,
       {"Body text of   the right one", "the left one   is written on", "goes on down   its own, too."}},
      {"all gaps at once might be a table",
       PaintingOrder::kLineByLine,
       2,
       {"Apples   3.20", "Pears    2.80", "Plums    7.50"}},
  };
  ExpectColumns(CJXQDFLR_RltspRObjIdxSuccess_FOFilter, cases);
}

// On the left the lines reach into each other, so that they look like one.
TEST(WrittenAcross, KnowsPiecesOfDenseLines) {
  for (const Edition edition : kEditions) {
    for (const bool line_by_line : {true, false}) {
      test::TestPage page(400, 200, edition);
      for (int i = 0; i < 6; ++i) {
        const int line = line_by_line ? i / 2 : i % 3;
        const bool is_left = line_by_line ? i % 2 == 0 : i < 3;
        page.Text(is_left ? "(Ag) (Ag)" : "sooner or",
                  {.x = is_left ? 40.0f : 130, .y = 120 - 8.0f * line, .size = 12});
      }
      EXPECT_EQ(ColumnsAfter(CJXQDFLR_RltspRObjIdxSuccess_FOFilter, page), line_by_line ? 1 : 2);
    }
  }
}

TEST(WrittenInOrder, ClosesOnlyKnownLayouts) {
  const std::vector<std::string_view> notes = {"A text with a short note at the end   (a)",
                                               "of each line, or a number, which is   (b)",
                                               "printed in the margin beside the text   (c)"};
  const DrawnCase cases[] = {
      {"notes in the margin", PaintingOrder::kLineByLine, 1, notes},
      {"a narrow column of its own", PaintingOrder::kColumnByColumn, 2, notes},
      {"rows of two long texts",
       PaintingOrder::kLineByLine,
       2,
       {"Body text of   the right one", "the left one   is written on", "goes on down   its own, too."}},
  };
  ExpectColumns(CJXQDFLR_SucObjIdxGapFilter, cases);
}

// One drawing whose gaps lie inside lines, and one that is nearly the same and has a gutter.
TEST(FirstOrderFilters, KnowListsFromColumns) {
  const std::vector<std::string_view> numbered = {
      "1.   The first item of a list goes on", "     in a second line, below its text.",
      "2.   The second item is short.", "3.   So is the third one, which ends it."};
  const std::vector<std::string_view> words = {
      "Anna    The first item of a list goes on", "        in a second line, below its text.",
      "Bert    The second item is short.", "Cyril   So is the third one, which ends it."};
  const DrawnCase labels[] = {
      {"numbers", PaintingOrder::kLineByLine, 1, numbered},
      {"a short text below a heading with a number",
       PaintingOrder::kLineByLine,
       1,
       {"4-C   Report of the summer programme", "None", "4-D   Report of the restaurant"}},
      {"no numbers", PaintingOrder::kLineByLine, 2, words},
      {"codes that count on",
       PaintingOrder::kLineByLine,
       1,
       {"HARBOUR-1   Boats have to be back before the sun sets",
        "HARBOUR-2   Nets are hung up where nobody walks",
        "HARBOUR-3   Lamps are lit in the evening by all crews"}},
      {"codes in no order",
       PaintingOrder::kLineByLine,
       2,
       {"HARBOUR-7   Boats have to be back before the sun sets",
        "HARBOUR-2   Nets are hung up where nobody walks",
        "HARBOUR-5   Lamps are lit in the evening by all crews"}}};
  ExpectColumns(CJXQDFLR_ListNorm_FOFilter, labels);

  const DrawnCase contents[] = {
      {"titles and page numbers",
       PaintingOrder::kLineByLine,
       1,
       {"Introduction ....................    5", "How it was built ................   12",
        "What came of it .................   47"}},
      {"two lists side by side",
       PaintingOrder::kLineByLine,
       2,
       {"Introduction .......  5      Results ............  47",
        "Methods ............ 12      Notes .............. 58"}},
      {"titles and words",
       PaintingOrder::kLineByLine,
       2,
       {"Introduction                     by Ann", "How it was built                 by Bob"}},
  };
  ExpectColumns(CJXQDFLR_CatalogGapFilter, contents);

  const DrawnCase options[] = {
      {"options in two columns",
       PaintingOrder::kLineByLine,
       1,
       {"A. to the north       C. to the south", "B. to the east        D. to the west"}},
      {"two texts",
       PaintingOrder::kLineByLine,
       2,
       {"We go to the north    They stay in the", "and then to the east  south of the west"}},
  };
  ExpectColumns(CJXQDFLR_OptionGapFilter, options);

  const DrawnCase fields[] = {
      {"labels and values",
       PaintingOrder::kLineByLine,
       1,
       {"Name:   Ann Lee", "Town:   Oslo", "Born:   1987"}},
      {"a table", PaintingOrder::kLineByLine, 2, {"Apples    north", "Plums     south", "Pears     west"}},
  };
  ExpectColumns(CJXQDFLR_InlineDisperseGapFitler, fields);
}

// From a number to the next tab stop it is more than the blank that other labels may have behind them.
TEST(ListLabels, StandHalfAnInchBeforeTheirTexts) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 200, edition);
    for (const float y : {150.f, 110.f}) {
      page.Text(y > 130 ? "2" : "3", {.x = 50, .y = y, .size = 12, .font = "Helvetica"});
      page.Text("Reports of the committee", {.x = 86, .y = y, .size = 12, .font = "Helvetica"});
    }
    page.Text("None", {.x = 86, .y = 130, .size = 12, .font = "Helvetica"});
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_ListNorm_FOFilter, page), 1);
  }
}

// One column of plain numbers is that of a list, two are those of a table.
TEST(ListLabels, AreOneColumnOfPlainNumbers) {
  const DrawnCase cases[] = {
      {"a list",
       PaintingOrder::kLineByLine,
       1,
       {"4   Boats have to be back", "7   Nets are hung up", "9   Lamps are lit early"}},
      {"a table",
       PaintingOrder::kLineByLine,
       3,
       {"4   6   Boats have to be back", "7   1   Nets are hung up", "9   8   Lamps are lit early"}}};
  ExpectColumns(CJXQDFLR_ListNorm_FOFilter, cases);
}

// What stands to the left of Hebrew text is the last column of a table.
TEST(ListLabels, StandWhereTheirTextsBegin) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 200, edition);
    for (const float y : {150.f, 130.f, 110.f}) {
      page.Text(y > 120 ? "502" : "95", {.x = 50, .y = y});
      page.Ideographs(u"הבאה הפסקה של הראשונות השורות", {.x = 80, .y = y});
    }
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_ListNorm_FOFilter, page), 2);
  }
}

TEST(FirstOrderFilters, KnowRowsOfBoxesToTickFromLists) {
  const struct {
    std::u16string_view left, right;
    int columns;
  } cases[] = {{u"□甲乙□丙丁", u"□丁丙□乙甲", 1}, {u"□甲乙丙丁", u"□丁丙乙甲", 2}};
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      test::TestPage page(400, 300, edition);
      for (const float y : {200.f, 185.f}) {
        page.Ideographs(c.left, {.x = 50, .y = y});
        page.Ideographs(c.right, {.x = 150, .y = y});
      }
      EXPECT_EQ(ColumnsAfter(CJXQDFLR_OptionGapFilter, page), c.columns);
    }
  }
}

TEST(FirstOrderFilters, KnowUnderlinedBlanksFromARuleInAColumn) {
  const DrawnCase cases[] = {
      {"a blank to fill in", PaintingOrder::kLineByLine, 1, {"How many? ____ pieces"}},
      {"a listing that ends with a rule",
       PaintingOrder::kColumnByColumn,
       2,
       {"int Size() {     Beside it stands", "  int n = 0;     a text which says",
        "  Count(&n);     what it is for.", "  n = n + 1;     Then come steps:",
        "  Check(n);      1   Count all", "  return n;      2   Add one", "_____________    3   Check it"}},
  };
  ExpectColumns(CJXQDFLR_UnderlineGapFilter, cases);
}

// A small bar before an underlined heading is no column of its own, a picture beside the text is one.
TEST(FirstOrderFilters, JoinABarWithTheUnderlinedLineBehindIt) {
  for (const float height : {3.0f, 60.0f}) {
    test::TestPage page(400, 200, Edition::Lite);
    page.Box({20, 50, 129, 129 + height});
    page.Text("A heading of some words", {.x = 80, .y = 120});
    page.Line({80, 118}, {218, 118});
    page.Text("The text below it is longer than that", {.x = 80, .y = 90});
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_UnderlineGapFilter, page), height < 10 ? 1 : 2);
  }
}

TEST(FirstOrderFilters, KnowDrawingsFromColumns) {
  constexpr PaintingOrder kOrder = PaintingOrder::kLineByLine;
  const DrawnCase bars[] = {
      {"a bar code", kOrder, 1, {"||||||||", "||||||||", "||||||||"}},
      {"too few bars", kOrder, 5, {"|||||", "|||||", "|||||"}},
  };
  ExpectColumns(CloseGapsOf<CJXQDFLR_BarCode_FOFilter>, bars);

  const DrawnCase icons[] = {
      {"a picture in front of each line",
       kOrder,
       1,
       {"##   Open on Sundays", "", "##   Closed on Mondays", "", "##   Tours at noon"}},
      {"a picture as high as the text",
       kOrder,
       2,
       {"##########   Open on Sundays", "##########   and closed on", "##########   all Mondays"}},
  };
  ExpectColumns(CJXQDFLR_IConOrLinkGapFilter, icons);

  const DrawnCase formulas[] = {
      {"numbered formulas", kOrder, 1, {"a + b = c + d       (12)", "", "x + y = z + u       (13)"}},
      {"numbered sentences", kOrder, 2, {"apples and pears    (12)", "", "plums and others    (13)"}},
  };
  ExpectColumns(CJXQDFLR_FormulaGapFilter, formulas);

  const DrawnCase apart[] = {
      {"one block ends above the other", kOrder, 1, {"Upper left", "", "             Lower right"}},
      {"they stand side by side", kOrder, 2, {"Upper left", "Lower left   Lower right"}},
  };
  ExpectColumns(CJXQDFLR_UnIntersectedGapFilter, apart);
}

// The blank is as wide as one between words, or as a gutter.
TEST(FirstOrderFilters, KnowLinesThatCoverAGap) {
  for (const Edition edition : kEditions) {
    for (const float blank : {7.0f, 40.0f}) {
      test::TestPage page(400, 200, edition);
      page.Text("HELLO", {.x = 20, .y = 100, .size = 20});
      page.Text("WORLD", {.x = 80 + blank, .y = 100, .size = 20});
      ColumnContext& region = Prepared(page);
      ColumnStrips columns = GapContextStrips(region, Axis::X);
      ASSERT_EQ(columns.Count(), 2);
      GapRun run(region, columns.ranges, columns.items, 20);
      run.CloseIf(CJXQDFLR_TLineCover_FOFilter);
      EXPECT_EQ(columns.Count(), blank < 20 ? 1 : 2);
    }
  }
}

TEST(FirstOrderFilters, KnowColonsThatLineUp) {
  const DrawnCase cases[] = {
      {"all lines",
       PaintingOrder::kColumnByColumn,
       1,
       {"Colour        : green", "Size          : 20 litres", "Made by       : Peter Long"}},
      {"one line without a colon",
       PaintingOrder::kColumnByColumn,
       2,
       {"Colour        : green", "Size          20 litres", "Made by       : Peter Long"}},
  };
  ExpectColumns(CloseGapsOf<IsBlankBeforeColons>, cases);
}

TEST(FirstOrderFilters, KnowTimesBehindDates) {
  const struct {
    const char *first, *second;
    float blank;
    int columns;
  } cases[] = {{"2021-06-04", "19:38", 2, 1}, {"2021-06-04", "1938", 2, 2}, {"2021-06-04", "19:38", 20, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.second);
    test::TestPage page(400, 200);
    page.Text("Sent", {.x = 20, .y = 150});
    for (const float y : {136.0f, 122.0f, 108.0f}) {
      page.Text(c.first, {.x = 20, .y = y});
      page.Text(c.second, {.x = 80 + c.blank, .y = y});
    }
    EXPECT_EQ(ColumnsAfter(CloseGapsOf<IsBlankBeforeTimes>, page), c.columns) << c.blank;
  }
}

TEST(FirstOrderFilters, JoinBoxesToTickWithTheirTexts) {
  const struct {
    const char* what;
    float side, size;
    std::vector<float> boxes, texts;  // where they stand
  } cases[] = {
      {"boxes higher than the text", 17, 14, {280, 256, 234, 210}, {284, 260, 237, 214}},
      {"boxes that touch", 16, 14, {316, 297, 279, 262, 247, 229}, {321, 303, 287, 270, 253, 237}},
  };
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 400, edition);
      for (size_t i = 0; i < c.boxes.size(); ++i) {
        const float left = 50, right = left + c.side, bottom = c.boxes[i], top = bottom + c.side;
        for (const CJXQDFLR_Rect edge :
             {CJXQDFLR_Rect(left, right, bottom, bottom + 1), CJXQDFLR_Rect(left, right, top, top + 1),
              CJXQDFLR_Rect(left, left + 1, bottom, top), CJXQDFLR_Rect(right, right + 1, bottom, top)}) {
          page.Box(edge);
        }
        page.Text(i % 2 == 0 ? "Monks and friars" : "Scribe",
                  {.x = 55 + c.side, .y = c.texts[i], .size = c.size, .font = "Times-Roman"});
      }
      EXPECT_EQ(ColumnsAfter(CJXQDFLR_IConOrLinkGapFilter, page), 1) << static_cast<int>(edition);
    }
  }
}

// "boats go", "boats in"; the second time in two columns.
TEST(FirstOrderFilters, KnowTheBlankOfATypewriter) {
  for (const bool is_one_text : {true, false}) {
    test::TestPage page(400, 200);
    for (int line = 0; line < 4; ++line) {
      const float y = 150 - 14.0f * line;
      const std::string_view word = line % 2 ? "in" : "go";
      if (is_one_text) {
        page.Text("boats " + std::string(word), {.x = 20, .y = y, .font = "Courier"});
      } else {
        page.Text("boats", {.x = 20, .y = y, .font = "Courier"});
        page.Text(word, {.x = 63.2f, .y = y, .font = "Courier"});
      }
    }
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_NoSence_FOFilter, page), is_one_text ? 1 : 2);
  }
}

// What a program prints may line up; two programs side by side are columns.
TEST(FirstOrderFilters, KnowLinesOfAProgram) {
  for (const bool are_two : {false, true}) {
    test::TestPage page(400, 200);
    for (const float x : {20.0f, 200.0f}) {
      for (int line = 0; line < 4; ++line) {
        const float y = 150 - 14.0f * line;
        if (are_two) page.Text(line % 2 ? "boats = 1;" : "i = boats;", {.x = x, .y = y});
        if (!are_two && x < 100) page.Text("print [ boats                   ];", {.x = x, .y = y});
      }
    }
    EXPECT_EQ(ColumnsAfter(CloseGapsOf<IsInsideProgram>, page), are_two ? 2 : 1);
  }
}

// Seven signs and seven; in the second drawing a line has one less.
TEST(FirstOrderFilters, KnowVerse) {
  for (const bool is_verse : {true, false}) {
    test::TestPage page(400, 200);
    for (int line = 0; line < 4; ++line) {
      const float y = 150 - 20.0f * line;
      page.Ideographs(u"春眠不覚暁処処", {.x = 40, .y = y, .size = 12});
      page.Ideographs(is_verse || line < 3 ? u"聞啼鳥夜来風雨" : u"聞啼鳥夜来風",
                      {.x = 160, .y = y, .size = 12});
    }
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_Poem_FOFilter, page), is_verse ? 1 : 2);
  }
}

// ---- The whole region

TEST(FirstOrderFilters, LeaveThePageNumberApart) {
  for (const bool is_number : {true, false}) {
    test::TestPage page(400, 400);
    page.Ideographs(u"文档", {.x = 40, .y = 20, .size = 12});
    page.Ideographs(u"说明", {.x = 84, .y = 20, .size = 12});
    page.Ideographs(is_number ? u"第五页" : u"第五章", {.x = 300, .y = 20, .size = 12});
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_PageWord_FOFilter, page), is_number ? 2 : 3);
  }
}

TEST(FirstOrderFilters, JoinWhatSharesBaselines) {
  // The third column has its lines between those of the others, or with them: then the gaps say nothing.
  for (const float offset : {5, 0}) {
    test::TestPage page(400, 200);
    for (int column = 0; column < 3; ++column) {
      for (int line = 0; line < 5; ++line) {
        page.Text("(Apple)",
                  {.x = 20 + 100.0f * column, .y = 150 - 14.0f * line - (column == 2 ? offset : 0)});
      }
    }
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_BaseLinePriority_FOFilter, page), offset > 0 ? 2 : 3) << offset;
  }
}

TEST(FirstOrderFilters, JoinTextsWithTheirPictures) {
  const DrawnCase cases[] = {
      {"a picture for each row of text",
       PaintingOrder::kColumnByColumn,
       3,
       {"####   the first    ####   one", "####   of the rows  ####   more",
        "####   and so on    ####   text", "", "", "####   the second   ####   two",
        "####   of the rows  ####   more", "####   and so on    ####   text", "", "",
        "####   the third    ####   six", "####   of the rows  ####   more",
        "####   and so on    ####   text"}},
      {"one picture for all",
       PaintingOrder::kColumnByColumn,
       4,
       {"####   the first    ####   one", "####   of the rows  ####   more",
        "####   and so on    ####   text", "####                 ####", "####                 ####",
        "####   the second   ####   two", "####   of the rows  ####   more",
        "####   and so on    ####   text", "####                 ####", "####                 ####",
        "####   the third    ####   six", "####   of the rows  ####   more",
        "####   and so on    ####   text"}},
  };
  for (const DrawnCase& c : cases) {
    EXPECT_EQ(ColumnsAfter(CJXQDFLR_GridPriority_FOFilter, c.drawing, c.order, Edition::Full), c.columns)
        << c.what;
  }
}

TEST(FirstOrderFilters, JoinAShortColumnWithThoseUnderOneHead) {
  const DrawnCase cases[] = {
      {"a head over two columns",
       PaintingOrder::kLineByLine,
       1,
       {"        A head over both", "", "Name    north         12", "Rank    south         14",
        "Born    west          17", "Died    east          19", "Seen    north         23",
        "Left    south         29"}},
      {"columns that begin level",
       PaintingOrder::kLineByLine,
       2,
       {"Data    A head over both", "", "Name    north         12", "Rank    south         14",
        "Born    west          17", "Died    east          19", "Seen    north         23",
        "Left    south         29"}},
  };
  ExpectColumns(CJXQDFLR_BugleNBTB_FOFilter, cases);
}

// The page was written column by column; the right one ends just above what the left one goes on with.
TEST(SecondOrderFilters, KnowWhatWasWrittenBeforeTheNextColumn) {
  const std::vector<std::string_view> drawing = {"Words that fill a line    and some more of them",
                                                 "of the first column and   in the second one that",
                                                 "then there are more of    ends with these words.",
                                                 "those that go on below",
                                                 "while there is nothing",
                                                 "any more on the right",
                                                 "but the empty paper."};
  for (const Edition edition : kEditions) {
    for (const PaintingOrder order : {PaintingOrder::kColumnByColumn, PaintingOrder::kLineByLine}) {
      test::TestRegion drawn(drawing, {.edition = edition, .order = order});
      ColumnContext& region = Prepared(drawn.section());
      ColumnStrips strips = GapContextStrips(region, Axis::Y);
      GapRun run(region, strips.ranges, strips.items, GetContextMinUnit(region));
      CJXQDFLR_StrictFOGap_SOFilter(run);
      CJXQDFLR_LongerColumn_SOFilter(run);
      EXPECT_EQ(strips.Count() == 1, order == PaintingOrder::kColumnByColumn) << strips.Count();
    }
  }
}

// Without a gap between the lines no filter looks at the picture.
TEST(FloatsInText, AreConfirmedBesideSeveralLines) {
  for (const int height : {6, 1}) {
    std::vector<std::string_view> lines = {"The text above the picture goes on and on",
                                           "for a second line, which is long as well,"};
    for (const std::string_view line :
         {"and runs on at its left", "for as many lines as it", "is high, each of which ",
          "is read before the next", "one, down to the lowest", "of them, and after that"}) {
      if (std::ssize(lines) < 2 + height) lines.push_back(line);
    }
    lines.insert(lines.end(),
                 {"over the full width of the page once more", "until there is nothing left to be told of"});
    test::TestPage page(400, 300, Edition::Lite);
    float y = 200;
    for (const std::string_view line : lines) page.Text(line, {.x = 20, .y = std::exchange(y, y - 11)});
    page.Image({180, 266, 200 - 11 * (height + 1.0f) - 1, 185});
    ColumnContext& region = Prepared(page);
    ConfirmFloatsBesideLines(region, CJXQDFLR_RangeList{region.box.Vertical()});
    const std::vector<FigureRecord>& figures = FiguresOf(region, FigureKind::kFloatsInText);
    EXPECT_EQ(std::ranges::count_if(figures, &FigureRecord::is_confirmed), height > 1) << height;
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
