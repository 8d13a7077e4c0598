/*
 * Asks the checks on regions, columns, lines and cells about small sample tables and compares each
 * answer with the expected one. Most samples are typed as text: TypedTable draws them into a
 * region and reads its fill, and All gives the whole table as the Area that the checks take.
 * ExpectAnswers runs one check over named cases in each edition. Where strokes need exact
 * positions, a test draws a page or a pixel picture itself, extracts the ruling lines and only
 * then builds a Fill. Samples often come in pairs that differ in one detail, so that this detail
 * decides the answer.
 */
#include <gmock/gmock.h>

#include "layout/framework/model_modules.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/read_fill.h"
#include "testing/test_table.h"
#include "testing/typed_rows.h"

namespace layout {
namespace {

using Drawing = std::vector<std::string_view>;

// A table as it is typed (see test_region.h). A line of text is about 3 pixels high.
struct TypedTable {
  explicit TypedTable(const Drawing& drawing, const test::RegionOptions& options = {})
      : table(drawing, options, TableKind::kHalfRuled), fill(table.region) {}
  Area All() { return fill.All(); }

  // fill is built from the region of table, so table has to be declared first.
  test::TestTable table;
  test::ReadFill fill;
};

struct AreaCase {
  const char* what;
  Drawing drawing;
  bool answer;
};
// Each case is drawn anew for each edition, so no answer depends on an earlier one. Only a check
// that takes a single Area fits the pointer; default arguments, as in DoStripsShareLines, do not
// help.
void ExpectAnswers(bool (*ask)(const Area&), const std::vector<AreaCase>& cases) {
  for (const Edition edition : kEditions) {
    for (const AreaCase& c : cases) {
      SCOPED_TRACE(c.what);
      TypedTable table(c.drawing, {.edition = edition});
      EXPECT_EQ(ask(table.All()), c.answer);
    }
  }
}

const Drawing kPlainTable = {"+--------+--------+--------+",  //
                             "| Name   | Price  | Sum    |",  //
                             "+--------+--------+--------+",  //
                             "| Bolt   | 12     | 24     |",  //
                             "| Nut    | 7      | 7      |",  //
                             "+--------+--------+--------+"};

// ---- Regions

TEST(RegionChecks, AFormHasOtherColumnsInEachRow) {
  // The inner column lines of the form stand at character 9, then at 5, 12 and 19, then at 14, so
  // no row shares one with the next.
  ExpectAnswers(HasVaryingRowStructure, {{"a form",
                                          {"+--------+---------------+",  //
                                           "| a      | b             |",  //
                                           "+----+---+--+------+-----+",  //
                                           "| c  | d    | e    | f   |",  //
                                           "+----+------+-+----+-----+",  //
                                           "| g           | h        |",  //
                                           "+-------------+----------+"},
                                          true},
                                         {"a table", kPlainTable, false}});
}

TEST(RegionChecks, CaptionsAndNotesAreCutOff) {
  TypedTable table({"+---------------------+",  //
                    "| Table 3 Results     |",  //
                    "+----------+----------+",  //
                    "| Name     | Price    |",  //
                    "+----------+----------+",  //
                    "| Bolt     | 12       |",  //
                    "+----------+----------+",  //
                    "| Source              |",  //
                    "+---------------------+"});
  const std::vector<int> rows = table.All().Lines(kRowLines);
  ASSERT_EQ(rows.size(), 5u);
  // The five row lines bound caption, header, body and note; what stays runs from the line below
  // the caption to the line above the note.
  EXPECT_EQ(TrimCellEdgeSlices(table.All()).Rows(), (CJXQDFLR_IntRange{rows[1], rows[3]}));

  // With an empty row below the caption both go, and the next row is the first.
  TypedTable spaced({"+---------------------+",  //
                     "| Table 3 Results     |",  //
                     "+---------------------+",  //
                     "|                     |",  //
                     "+---------------------+",  //
                     "| Name     Price      |",  //
                     "+---------------------+",  //
                     "| Bolt     12         |",  //
                     "+---------------------+"});
  // The flag is set by hand: with it, an empty second row makes CountTopSlices return 2. The last
  // row stays, because the wide gap between Bolt and 12 counts as columns.
  spaced.fill.lines.has_caption = true;
  const std::vector<int> lines = spaced.All().Lines(kRowLines);
  EXPECT_EQ(TrimCellEdgeSlices(spaced.All()).Rows(), (CJXQDFLR_IntRange{lines[2], lines[4]}));
}

TEST(RegionChecks, AFrameAroundTextIsNoTable) {
  // The three lines of prose have no more than a word space in common, at character 12, while the
  // columns leave characters 6 to 19 free in all lines. The ruled table is turned down for the
  // rules inside it.
  const std::vector<AreaCase> cases = {{"prose",
                                        {"+-------------------------+",  //
                                         "| some words in a frame   |",  //
                                         "| that go on here and     |",  //
                                         "| end on the third line   |",  //
                                         "+-------------------------+"},
                                        true},
                                       {"columns without a line",
                                        {"+-------------------------+",  //
                                         "| Name              Price |",  //
                                         "| Bolt                 12 |",  //
                                         "| Nut                   7 |",  //
                                         "+-------------------------+"},
                                        false},
                                       {"ruled", kPlainTable, false}};
  ExpectAnswers(IsUndividedCell, cases);
}

TEST(RegionChecks, ACaptionBetweenRowsBeginsAnotherTable) {
  // The header is repeated below the middle row in both cases, so the repetition alone must not
  // decide; only the text of that row differs.
  const auto with_row = [](std::string_view row) {
    return Drawing{"+----------------+", "| Name    Price  |", "+----------------+",
                   "| Bolt    12     |", "+----------------+", row,
                   "+----------------+", "| Name    Price  |", "+----------------+",
                   "| Nut     7      |", "+----------------+"};
  };
  ExpectAnswers(HasInnerCaptionRow, {{"caption", with_row("| Table 4        |"), true},
                                     {"row", with_row("| Screw   4      |"), false}});
}

// Column lines that are drawn anew in each row, and lie between the texts, belong to something else.
TEST(RegionChecks, BrokenColumnLinesInGapsMakeNoTable) {
  struct Case {
    const char* what;
    float length;  // of the strokes, in rows that are 60 high
    float text_x;
    bool answer;
  };
  const Case cases[] = {
      {"in a gap", 44, 60, true}, {"through text", 44, 140, false}, {"short", 30, 60, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(300, 200);
    for (const float y : {30.5f, 90.5f, 150.5f}) page.Line({50, y}, {250, y});
    for (const float x : {50.5f, 250.5f}) page.Line({x, 30}, {x, 151});
    for (const float y : {60.5f, 120.5f}) {
      // Each stroke is centred in its row. One of 44 runs from 38.5 to 82.5 between rules at 30.5
      // and 90.5 and ends 8 short of both; one of 30 covers just half the row.
      page.Line({150.5f, y - c.length / 2}, {150.5f, y + c.length / 2});
      page.Text("Bolt", {.x = c.text_x, .y = y, .size = 10});
      page.Text("12", {.x = 200, .y = y, .size = 10});
    }
    test::PageTable table(page, TableKind::kHalfRuled);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    EXPECT_EQ(AreColumnLinesInContentGaps(fill.At(fill.lines.TableBox())), c.answer);
  }
}

// Two rules with short strokes between them all over the width are a drawing.
TEST(RegionChecks, ScatteredStrokesMakeNoGrid) {
  const auto plausible = [](int height) {
    test::PictureRows rows(40, std::string(60, '.'));
    for (const int y : {0, 39}) rows[y] = std::string(60, '#');
    for (int y = 0; y < 40; ++y) rows[y][0] = rows[y][59] = '#';
    for (const int x : {10, 22, 35, 48}) {
      // A height of 16 fills rows 3 to 18 and leaves the lower half open. A height of 34 reaches
      // row 36, two free rows above the bottom rule in row 39.
      for (int y = 3; y < 3 + height; ++y) rows[y][x] = '#';
    }
    test::TestMarks marks(rows, {}, TableKind::kHalfRuled);
    // An ASSERT needs a function that returns nothing, and this one returns the answer, so a
    // failure is thrown.
    if (!ExtractRulingLines(marks.region, {.accept_single_lines = true}))
      throw std::runtime_error("no lines");
    Fill fill(marks.region);
    return IsPlausibleRuledGrid(fill.At(fill.lines.TableBox()));
  };
  EXPECT_FALSE(plausible(16));
  EXPECT_TRUE(plausible(34)) << "column lines";
}

// ---- Columns and rows

TEST(ColumnChecks, LinesOfTextStandSideBySide) {
  const auto below_titles = [](const Drawing& body) {
    Drawing table = {"+---------+---------+---------+",  //
                     "| Name    | Price   | Sum     |",  //
                     "|         | in 2024 | in 2024 |",  //
                     "+---------+---------+---------+"};
    for (int i = 0; i < 2; ++i) {
      table.insert(table.end(), body.begin(), body.end());
      table.push_back(table.front());
    }
    return table;
  };
  // In the table each line of text fills all three columns. In the columns of text no line does,
  // though titles and column lines are the same.
  ExpectAnswers(IsHeaderedColumnGrid, {{"table",
                                        below_titles({"| Bolt    | 12      | 24      |",  //
                                                      "| Nut     | 7       | 7       |",  //
                                                      "| Screw   | 3       | 9       |"}),
                                        true},
                                       {"columns of text",
                                        below_titles({"| Some    |         |         |",  //
                                                      "|         | Others  |         |",  //
                                                      "| Words   |         | More    |",  //
                                                      "|         |         | Of them |"}),
                                        false}});
}

TEST(ColumnChecks, EmptyColumnsBetweenDoubleLines) {
  const auto columns = [](std::string_view row) {
    return Drawing{"+-------+--+-------+--+-------+", row, "|       |  |       |  |       |", row,
                   "+-------+--+-------+--+-------+"};
  };
  ExpectAnswers(AreAlternatingColumnsAligned,
                {{"double lines", columns("| Name  |  | Price |  | Sum   |"), true},
                 {"one is filled", columns("| Name  |  | Price |xx| Sum   |"), false}});
}

TEST(ColumnChecks, ALabelInTheMiddleOfItsRows) {
  const Drawing centred = {"+-------+-------+",  //
                           "|       | One   |",  //
                           "|       +-------+",  //
                           "|       | Two   |",  //
                           "| Label +-------+",  //
                           "|       | Three |",  //
                           "|       +-------+",  //
                           "|       | Four  |",  //
                           "+-------+-------+"};
  // Label stands on the fourth of the seven lines inside the frame, level with the middle of the
  // four cells beside it. The copy moves it up to the first and leaves its old place blank.
  Drawing top = centred;
  top[1] = "| Label | One   |";
  top[4] = top[2];
  ExpectAnswers(IsRowOfCentredCells, {{"in the middle", centred, true}, {"at the top", top, false}});
}

TEST(ColumnChecks, OneGapThroughAllRows) {
  // Characters 6 to 11 are free in the first and last row. Bolt and 12 keep them free too, while
  // the other text leaves only word spaces there.
  const auto rows = [](std::string_view second) {
    return Drawing{"+-----------------+", "| Name      Price |", "+-----------------+", second,
                   "+-----------------+", "| Nut       7     |", "+-----------------+"};
  };
  ExpectAnswers(HasClearColumnGapAcrossRows, {{"a gap", rows("| Bolt      12    |"), true},
                                              {"text across it", rows("| sold out today  |"), false}});
}

TEST(LineChecks, TitlesAreCentredLines) {
  struct Case {
    const char* what;
    std::vector<std::string_view> lines;
    bool answer;
  };
  // The title spans 13 characters, which its first line fills and the two others do not, so wide
  // is 1 and 1 + 2 <= 3. In the second case the middle line is centred at 5.5, but the whole
  // extent at 7.5. In the third, widths of 13, 14 and 14 all reach 90% of 14, and three wide lines
  // are too many.
  const Case cases[] = {
      {"title", {"  Annual report  ", "   of the firm   ", "     in 2024     "}, true},
      {"one aside", {"  Annual report  ", "of the firm      ", "     in 2024     "}, false},
      {"all as wide", {"Annual report", "of the firm  x", "in two years x"}, false},
      {"one line", {"Annual report"}, false},
  };
  TypedTable table(kPlainTable);
  for (const Case& c : cases)
    EXPECT_EQ(AreBandsCentredLines(table.fill.lines, test::TypedRows(c.lines)), c.answer) << c.what;
}

// Only a model can tell that a line goes on in the next.
TEST(LineChecks, AParagraphGoesOnInTheNextLine) {
  struct Model : CJXQDF_ReadingOrderModel_Module {
    std::optional<float> Similarity(std::u16string_view, std::u16string_view) override { return 0; }
    std::optional<ModelVerdict> PairScore(std::u16string_view, std::u16string_view second) override {
      // The scores fall on both sides of the 0.9 that IsParagraph asks for.
      return ModelVerdict{kFollows, second.starts_with(u"here") ? 0.95f : 0.1f};
    }
  };
  Model model;
  // The context is given a pointer to models, so model and models are made outside the loop and
  // outlive each table.
  ModelModules models{.reading_order = &model};
  for (const std::string_view second : {"| here are fewer     |", "| Bolts and nuts     |"}) {
    SCOPED_TRACE(second);
    TypedTable table({"+--------------------+", "| some of many words |", "|                    |", second,
                      "+--------------------+"});
    const TextRows lines = table.All().Text();
    ASSERT_EQ(lines.size(), 2u);
    // Both second lines are shorter than the first, so by position either could go on. Without a
    // model the answer is no; with it, only the wording of the second line decides.
    EXPECT_FALSE(AreBandsWrappedParagraph(table.fill.lines, lines));
    table.fill.region().context().options.models = &models;
    EXPECT_EQ(AreBandsWrappedParagraph(table.fill.lines, lines), second.starts_with("| here"));
  }
}

// ---- Neighbours

TEST(CellChecks, AHeaderStandsOverTheColumnsOfItsBody) {
  struct Case {
    const char* what;
    std::string_view body;
    bool matches, ends;
  };
  // The two answers are no opposites: Bolts and nuts fills the first gap of the header but leaves
  // the second partly open, so both are false. The running text has word spaces only and ends both
  // gaps.
  const Case cases[] = {{"the same columns", "| Bolt      12       24     |", true, false},
                        {"one column less", "| Bolts and nuts   24        |", false, false},
                        {"text", "| sold out until next summer|", false, true}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TypedTable table({"+---------------------------+",  //
                      "| Name      Price    Sum    |",  //
                      "+---------------------------+",  //
                      c.body,                           //
                      c.body,                           //
                      "+---------------------------+"});
    const std::vector<Area> rows = table.All().Rows();
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(DoesHeaderRowMatchBody(rows[0], rows[1]), c.matches);
    EXPECT_EQ(AreColumnGapsDiscontinued(rows[0], rows[1]), c.ends);
    EXPECT_EQ(CheckCellSplitAgainstNeighbour(rows[0], rows[1]), c.ends);
  }
}

TEST(CellChecks, ARuledHeaderToo) {
  const auto matches = [](std::string_view body) {
    TypedTable table({"+---------------------------+",  //
                      "| Name      Price    Sum    |",  //
                      "+---------------------------+",  //
                      "| a         b        c      |",  //
                      "+---------------------------+",  //
                      body,                             //
                      "+---------------------------+"});
    const std::vector<int> rows = table.All().Lines(kRowLines);
    // The header takes both rows from rows[0] to rows[2], and the body is the one below, so four
    // row lines are needed.
    return DoesRuledHeaderMatchBody(table.All().Part(Axis::Y, {rows[0], rows[2]}),
                                    table.All().Part(Axis::Y, {rows[2], rows[3]}));
  };
  EXPECT_TRUE(matches("| Bolt      12       24     |"));
  EXPECT_FALSE(matches("| sold out until next summer|"));
}

TEST(CellChecks, AnEmptyCellPartsOtherColumns) {
  TypedTable table({"+-------+-------+-------+",  //
                    "| a     | b     | c     |",  //
                    "+-------+-------+-------+",  //
                    "|                       |",  //
                    "+-----------+-----------+",  //
                    "| d         | e         |",  //
                    "+-----------+-----------+"});
  const Area all = table.All();
  const std::vector<Area> rows = all.Rows();
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_TRUE(rows[1].IsEmpty());
  EXPECT_FALSE(rows[0].IsEmpty());
  // The inner column lines stand at characters 8 and 16 above the empty row and at 12 below it, so
  // the columns change across it. The same question about the first row, which has text, must be
  // answered no.
  EXPECT_TRUE(HasColumnChangeAroundEmptyCell(all, rows[1]));
  EXPECT_FALSE(HasColumnChangeAroundEmptyCell(all, rows[0]));
}

}  // namespace
}  // namespace layout
