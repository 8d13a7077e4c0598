/*
 * Checks how rows and columns change their size, are inserted and are deleted, and what that does
 * to the texts and pictures in the cells. Apart from one test of plain numbers, each builds its
 * own TableSession from a grid of texts or a drawn page. It then calls an operation directly, or
 * selects cells and runs a command, which takes its lines from the selection. Results are read
 * back as line sizes, row texts or bounds of contents. Several tests keep the page content from
 * before the change and expect the same after undoing.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "editors/table/lines/table_operations.h"
#include "editors/table/table_commands.h"
#include "pdf/form/controls/keys.h"
#include "testing/table_session.h"

namespace {

using base::Axis;
using base::Side;
using editors::Undoable;
using test::TableSession;
namespace command = editors::table_command;

// The columns start with a width of 100, on which the expected widths below rest.
const TableSession::Texts kFiveColumns = {{"A", "B", "C", "D", "E"}, {"F", "G", "H", "I", "J"}};
const TableSession::Texts kThreeRows = {{"A", "B"}, {"C", "D"}, {"E", "F"}};

std::vector<float> SizesOf(TableSession& session, Axis axis) {
  const TableAxis along(session.table(), axis);
  std::vector<float> sizes;
  // Rounded to tenths, so that whole lists can be compared for equality.
  for (int i = 0; i < along.Count(); ++i) sizes.push_back(std::round(along.GetSize(i) * 10) / 10);
  return sizes;
}

bool Do(TableSession& session, TableCommandRecord record) {
  return session.editor.ExecuteCommand(&session.table(), record, &session.view);
}

// Places without a cell add nothing. Each text ends with a bar, so "B|D|E|" also shows where one
// cell stops and the next begins.
std::string RowText(TableSession& session, int row) {
  std::string text;
  for (int column = 0; column < session.table().GetColumnCount(); ++column) {
    if (session.table().CellAt(row, column)) text += session.TextAt(row, column);
  }
  return text;
}

TEST(TableLines, AnEdgeMovesAndTheOthersFollow) {
  struct Case {
    const char* what;
    int column;
    Side edge;
    float by;
    std::vector<float> widths;
  };
  // An edge that passes a whole column makes it share what is left with the next. For -130,
  // columns 1 and 2 have 200 together, keep 70 and get 35 each; for 150 at the left edge, columns
  // 0 and 1 keep 50 and get 25 each. For -250, the 200 of columns 1 and 0 are not enough, so
  // column 1 alone collapses, to the least size of 8.
  const Case cases[] = {
      {"wider", 1, Side::Right, 30, {100, 130, 100, 100, 100}},
      {"narrower", 1, Side::Right, -30, {100, 70, 100, 100, 100}},
      {"across a column", 2, Side::Right, -130, {100, 35, 35, 100, 100}},
      {"across more than there is", 1, Side::Right, -250, {100, 8, 100, 100, 100}},
      {"the table's left edge", 0, Side::Left, 30, {70, 100, 100, 100, 100}},
      {"that edge across a column", 0, Side::Left, 150, {25, 25, 100, 100, 100}},
  };
  // A new session for each case, since the widths are expected from an unchanged table.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session(kFiveColumns);
    const std::string first = session.ContentAtRest();
    ASSERT_TRUE(session.editor.lines().ResizeColumn(session.table(), c.column, c.edge, c.by, Undoable::Yes));
    EXPECT_EQ(SizesOf(session, Axis::X), c.widths);
    session.UndoAll();
    EXPECT_EQ(session.ContentAtRest(), first);
  }
}

TEST(TableLines, ATextBelowAHighPaddingStaysInACellThatGetsWider) {
  TableSession session({{"Zebu", "B"}, {"C", "D"}});
  session.table().CellAt(0, 0)->padding.top = 22;  // of 30, so that the text has no room for it
  ASSERT_TRUE(session.editor.lines().ResizeColumn(session.table(), 0, Side::Right, 10, Undoable::Yes));
  const TableCellPtr cell = session.table().CellAt(0, 0);
  // Positions grow upwards, so this means that the text does not reach below its cell. A row that
  // stayed too low for padding and text together would fail here.
  EXPECT_GE(cell->GetContentBounds().bottom, cell->GetRect().bottom - 0.1f);
}

TEST(TableLines, ADraggedBorderStopsAtTheContents) {
  TableSession session({{"Zebu", "B"}, {"C", "D"}});
  const float text = session.table().CellAt(0, 0)->GetContentBounds().Width();
  editors::TableBorderHit border;
  border.first = border.second = 0;
  border.direction = static_cast<int>(Side::Right);
  // Moving by -90 would leave 10 of the width of 100, less than the text needs, so the shrink
  // limit has to stop it. The 5 has no effect, because a right border moves only sideways.
  EXPECT_TRUE(session.editor.lines().ResizeByEdge(session.table(), border, {-90, 5}));
  const float width = SizesOf(session, Axis::X)[0];
  EXPECT_GT(width, text);
  // The upper bound shows that the border did follow the pointer as far as it could; the 15 leave
  // room for the paddings.
  EXPECT_LT(width, text + 15);
  EXPECT_EQ(session.TextAt(0, 0), "Zebu|");
  EXPECT_LT(session.table().CellAt(0, 0)->GetContentBounds().Height(), 15);  // still one line
}

// The first number counts as indented, and the rows are lower than its lines.
TEST(TableLines, ANumberStaysWholeAndItsRowAsLowInANarrowerColumn) {
  std::ostringstream page;
  // Three lines, each 9 below the last, in rows that are 9 high, so the font of 10 does not fit
  // into them even before the change.
  page << "BT /F1 10 Tf 90 619 Td (1234) Tj 10 -9 Td (98) Tj 10 -9 Td (7) Tj ET ";
  for (const int y : {600, 609, 618}) page << "50 " << y << " 70 9 re S 120 " << y << " 70 9 re S ";
  TableSession session(TableSession::Drawn::Here, page.str());
  // The way from the cell's edge at 50 to the number at 90. In a column of 70 - 20 = 50 it would
  // leave 10 at most, so the padding has to give way for the number to stay on one line.
  session.table().CellAt(0, 0)->padding.left = 40;
  const std::string first = session.ContentAtRest();
  const CJXQ_FloatRect before = session.table().CellAt(0, 0)->GetContentBounds();
  const std::vector<float> heights = SizesOf(session, Axis::Y);
  ASSERT_TRUE(session.editor.lines().ResizeColumn(session.table(), 0, Side::Right, -20, Undoable::Yes));
  EXPECT_NEAR(session.table().CellAt(0, 0)->GetContentBounds().Height(), before.Height(), 0.1f);
  // The text reached over its row before, and only what reaches further than that may make a row
  // grow.
  EXPECT_EQ(SizesOf(session, Axis::Y), heights);
  session.ExpectUndoAndRedo(first);
}

TEST(TableLines, ARowGrowsWithTheLinesOfANarrowerColumn) {
  TableSession session({{"one two three four", "B"}, {"C", "D"}});
  // Leaves a width of 30, in which the four words cannot stay on one line.
  session.editor.lines().ResizeColumn(session.table(), 0, Side::Right, -70, Undoable::Yes);
  const TableCellPtr cell = session.table().CellAt(0, 0);
  EXPECT_GT(SizesOf(session, Axis::Y)[0], 40);
  EXPECT_GE(cell->GetContentBounds().bottom, cell->GetRect().bottom - 0.01f);
  // The text of the next row must have moved down with it, or the new lines would cover it.
  const CJXQ_FloatRect below = session.table().CellAt(1, 0)->GetContentBounds();
  EXPECT_LT(below.top, cell->GetRect().bottom);
}

// Only those that the cell has broken fill its new width.
TEST(TableLines, LinesThatEndBeforeTheirCellDoesAreNotJoinedInAnotherWidth) {
  struct Case {
    float right, by;  // of the column
    bool are_joined;
  };
  // The column starts at 50, so it is 200 wide in the first two cases and 107 in the last. Only
  // there does the first line come close to the edge, so that it counts as broken by the cell.
  for (const Case& c : {Case{250, -40, false}, Case{250, 60, false}, Case{157, 60, true}}) {
    SCOPED_TRACE(testing::Message() << c.right << ' ' << c.by);
    std::ostringstream page;
    for (const int y : {640, 670})
      page << "50 " << y << ' ' << c.right - 50 << " 30 re S " << c.right << ' ' << y << " 60 30 re S ";
    page << "BT /F1 10 Tf 12 TL 55 687 Td (seven volts, eight) Tj (ohms and ten watts) ' 0 -18 Td (Cedar) Tj "
            "ET";
    TableSession session(TableSession::Drawn::Here, page.str());
    const std::string first = session.ContentAtRest();
    const float width = session.table().CellAt(0, 0)->GetContentBounds().Width();
    ASSERT_TRUE(session.editor.lines().ResizeColumn(session.table(), 0, Side::Right, c.by, Undoable::Yes));
    // Joined lines are longer than either was alone, so a clearly greater width of the contents
    // gives them away.
    EXPECT_EQ(session.table().CellAt(0, 0)->GetContentBounds().Width() > width + 5, c.are_joined);
    session.ExpectUndoAndRedo(first);
  }
}

TEST(TableLines, PicturesAndTurnedLabelsKeepTheirHeightInAnotherWidth) {
  // The left cell has a picture with a label below it, the right one a text turned by 90 degrees.
  // The row below holds plain text.
  TableSession session(TableSession::Drawn::Here,
                       "50 600 100 90 re S 150 600 100 90 re S 50 570 100 30 re S 150 570 100 30 re S q 40 0 "
                       "0 36 80 650 cm BI /W "
                       "2 /H 2 /CS /G /BPC 8 ID abcd EI Q BT /F1 10 Tf 88 610 Td (Kite) Tj ET BT /F1 10 Tf 0 "
                       "1 -1 0 203 628 Tm "
                       "(Monday) Tj ET BT /F1 10 Tf 55 581 Td (Alder) Tj ET");
  const std::string first = session.ContentAtRest();
  // Lists the tops in the order of the contents, so a change of that order would show as well,
  // unless the tops are equal.
  const auto heights = [&] {
    std::vector<int> tops;
    for (const int column : {0, 1}) {
      for (const auto& content : session.table().CellAt(0, column)->GetContents())
        tops.push_back(static_cast<int>(std::lround(content->GetBoundingRect(/*with_owner=*/false).top)));
    }
    return tops;
  };
  const std::vector<int> before = heights();
  // Picture, label and turned text; with fewer the comparisons below would say little.
  ASSERT_EQ(before.size(), 3u);
  for (const int column : {0, 1}) {
    // The changes add up: each column goes from 100 to 86 and then to 116, and the heights must be
    // the same after each step.
    for (const float by : {-14.0f, 30.0f}) {
      ASSERT_TRUE(
          session.editor.lines().ResizeColumn(session.table(), column, Side::Right, by, Undoable::Yes));
      EXPECT_EQ(heights(), before) << column << ' ' << by;
    }
  }
  session.ExpectUndoAndRedo(first);
}

TEST(TableLines, ReductionsComeFromWhereThereIsRoom) {
  std::map<int, float> room = {{0, 2}, {1, 5}, {2, 5}}, taken;
  editors::DistributeReduction(9, room, taken);
  EXPECT_EQ(taken, (std::map<int, float>{{0, 2}, {1, 3.5f}, {2, 3.5f}}));
  // More than the 12 there are: each line gives all it has and no more, though `taken` still holds
  // the first result.
  editors::DistributeReduction(100, room, taken);
  EXPECT_EQ(taken, (std::map<int, float>{{0, 2}, {1, 5}, {2, 5}}));
}

TEST(TableLines, SelectedLinesGetTheirSize) {
  TableSession session(kThreeRows);
  session.Select(0, 0, 1, 0);
  TableCommandRecord height(command::kRowHeight);
  height.row_height = 50;
  EXPECT_TRUE(Do(session, height));
  EXPECT_EQ(SizesOf(session, Axis::Y), (std::vector<float>{50, 50, 30}));
  // Rows 1 and 2 are 50 and 30 high and get their average of 40. The record still holds the height
  // of 50, which the flag overrides.
  session.Select(1, 0, 2, 0);
  height.distribute_rows = true;
  EXPECT_TRUE(Do(session, height));
  EXPECT_EQ(SizesOf(session, Axis::Y), (std::vector<float>{50, 40, 40}));

  TableProperties properties(command::kRowHeight);
  EXPECT_TRUE(session.editor.QueryProperties(&session.table(), properties));
  EXPECT_NEAR(properties.row_height, 40, 0.1);
}

TEST(TableLines, MergedCellsStayHighEnoughWhenSeveralOfTheirRowsGetLower) {
  TableSession session({{"A", "B", "C"}, {"D", "E", "F"}, {"G", "H", "I"}});
  session.Select(0, 0, 2, 1);
  ASSERT_TRUE(Do(session, TableCommandRecord(command::kMergeCells)));
  // Both rows run through the merged cell. The limit of each is found while the other still has
  // its height, so taken together they could use up the cell's spare height twice.
  session.Select(0, 2, 1, 2);
  TableCommandRecord height(command::kRowHeight);
  height.row_height = 10;
  ASSERT_TRUE(Do(session, height));
  const TableCellPtr merged = session.table().CellAt(0, 0);
  EXPECT_GE(merged->GetContentBounds().bottom, merged->GetRect().bottom - 0.1f);
}

TEST(TableLines, ColumnsWithAGapBetweenThemAreDeleted) {
  TableSession session(kFiveColumns);
  const std::string first = session.ContentAtRest();
  session.Focus();
  session.table().selection.Clear();
  // Columns 0 and 2 are no neighbours, so they are removed in two runs. If the first went before
  // the last, the number 2 would then mean column D.
  session.table().SelectRowOrColumn(0, /*rows=*/false, /*clear_first=*/true);
  session.table().SelectRowOrColumn(2, /*rows=*/false, /*clear_first=*/false);
  EXPECT_TRUE(Do(session, TableCommandRecord(command::kDeleteColumns)));
  EXPECT_EQ(RowText(session, 0), "B|D|E|");
  EXPECT_EQ(RowText(session, 1), "G|I|J|");
  EXPECT_EQ(SizesOf(session, Axis::X), (std::vector<float>{100, 100, 100}));
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
}

// Whoever selects a column by its head selects the title above it, too.
TEST(TableLines, ATitleOverAllColumnsDoesNotMakeACommandChangeThemAll) {
  TableSession session({{"Title", "", ""}, {"A", "B", "C"}, {"D", "E", "F"}});
  session.Select(0, 0, 0, 2);
  ASSERT_TRUE(Do(session, TableCommandRecord(command::kMergeCells)));
  session.Focus();
  // The title covers columns 0 to 2 and is selected too, but only column 1 may count as selected
  // for the commands.
  session.table().SelectRowOrColumn(1, /*rows=*/false, /*clear_first=*/true);
  TableCommandRecord width(command::kColumnWidth);
  width.column_width = 120;
  ASSERT_TRUE(Do(session, width));
  EXPECT_EQ(SizesOf(session, Axis::X), (std::vector<float>{100, 120, 100}));
  // The key has to choose its lines as the command does: column 1 with its 120 goes, and the title
  // and the table stay.
  session.view.OnKeyDown(pdf::key::kDelete, 0);
  ASSERT_FALSE(session.table().IsRemoved());
  EXPECT_EQ(SizesOf(session, Axis::X), (std::vector<float>{100, 100}));
  session.table().SelectRowOrColumn(0, /*rows=*/false, /*clear_first=*/true);
  ASSERT_TRUE(Do(session, TableCommandRecord(command::kDeleteColumns)));
  ASSERT_FALSE(session.table().IsRemoved());
  // The title has lost two of its three columns by now and still has its text.
  EXPECT_EQ(RowText(session, 0) + RowText(session, 1) + RowText(session, 2), "Title|C|F|");
}

// A cell that spans the line in question goes on, with its text, and stays one cell.
TEST(TableLines, MergedCellsLiveThroughNewAndDeletedLines) {
  struct Case {
    const char* what;
    uint32_t bit;
    int at;
    int span;
    const char* texts;
  };
  // The merged cell covers columns 1 to 3. A column to the right of 1 falls inside it and makes
  // the span 4, while one to the left of 1 only moves it. Deleting either end leaves 2.
  const Case cases[] = {
      {"within", command::kInsertColumnRight, 1, 4, "BCD|E|A|"},
      {"before", command::kInsertColumnLeft, 1, 3, "BCD|E|A|"},
      {"its first column goes", command::kDeleteColumns, 1, 2, "BCD|E|A|"},
      {"its last column goes", command::kDeleteColumns, 3, 2, "BCD|E|A|"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session(kFiveColumns);
    session.Select(0, 1, 0, 3);
    ASSERT_TRUE(Do(session, TableCommandRecord(command::kMergeCells)));
    // Selects in row 1, where the columns still have cells of their own, so that just one of them
    // is meant.
    session.Select(1, c.at, 1, c.at);
    ASSERT_TRUE(Do(session, TableCommandRecord(c.bit)));
    EXPECT_TRUE(session.table().IsWhole());
    int spans = 0;
    session.table().ForEachCell([&](const TableCellPtr& cell) {
      // Looks for the span and not for a fixed column, because a column inserted before the cell
      // moves it.
      if (cell->row == 0 && cell->column_span > 1) spans = cell->column_span;
    });
    EXPECT_EQ(spans, c.span);
    const std::string texts = RowText(session, 0);
    EXPECT_NE(texts.find("E|"), std::string::npos);
    for (const char letter : {'B', 'C', 'D'}) EXPECT_NE(texts.find(letter), std::string::npos);
    // Its outer borders are shown all around.
    session.table().ForEachCell([](const TableCellPtr& cell) { EXPECT_EQ(cell->GetBorderMask(), 15); });
  }
}

TEST(TableLines, ATableStaysOnThePageIfItsColumnsHaveRoom) {
  TableSession session(kFiveColumns);  // its right edge is at 550 of 595
  session.Select(0, 4, 1, 4);
  ASSERT_TRUE(Do(session, TableCommandRecord(command::kInsertColumnRight)));
  const std::vector<float> widths = SizesOf(session, Axis::X);
  EXPECT_EQ(widths.size(), 6u);
  // Another 100 would end at 650, beyond the page. The texts are short, so the old columns can
  // give up the whole growth and the table keeps its 500.
  EXPECT_NEAR(std::accumulate(widths.begin(), widths.end(), 0.0f), 500, 2);
  EXPECT_EQ(RowText(session, 0), "A|B|C|D|E|");

  const std::string full = "MMMMMMMMMMMll";  // as wide as its column
  TableSession full_session({{full, full, full, full, full}});
  full_session.Select(0, 4, 1, 4);
  // Here the old columns have next to nothing to give, so the new one has to become narrow
  // instead.
  ASSERT_TRUE(Do(full_session, TableCommandRecord(command::kInsertColumnRight)));
  // Its words need a little more than there is; without an end to that it would be 650.
  EXPECT_LT(full_session.table().GetObjectRect().right, 605);
}

}  // namespace
