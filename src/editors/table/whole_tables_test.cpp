/*
 * Changes whole tables and checks what the editor and the page hold afterwards. A session starts
 * either from a grid of texts or from page content written as PDF operators, in which the table
 * has to be recognised first. The tests then run commands, track the pointer, type or paste, and
 * compare cells, page objects or the page's content. Many keep that content in `first` before the
 * change and hand it to ExpectUndoAndRedo at the end, so it must be taken before anything is
 * altered. On the page, y grows upwards: lower rows have smaller values.
 */
#include <gtest/gtest.h>

#include <array>
#include <ctime>
#include <sstream>

#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "editors/table/cells/merge_cells.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "testing/table_session.h"
#include "testing/test_rendering.h"

namespace {

using editors::Phase;
using test::TableSession;
namespace command = editors::table_command;

// The points used with such grids fit cells of 100 by 30 whose table has its upper left corner at
// (50, 700): the second column starts at 150, the second row at 670.
const TableSession::Texts kTwoByTwo = {{"A", "B"}, {"C", "D"}};

std::vector<CJXQPDF_TableEditHandle*> TablesOn(TableSession& session) {
  std::vector<CJXQPDF_TableEditHandle*> tables;
  for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view)) {
    // A removed table can still be among the page's handles, so it is skipped here; otherwise a
    // deleted table would be counted. The cast below relies on the test for a table.
    if (handle->IsTableHandle() && !handle->IsRemoved())
      tables.push_back(static_cast<CJXQPDF_TableEditHandle*>(handle.get()));
  }
  return tables;
}

// Puts "|" behind each cell, also an empty one, so four emptied cells read "||||" and a text that
// moved to another cell shows. Characters are cut to one byte, which is enough for the ASCII texts
// used here.
std::string AllTexts(TableSession& session, CJXQPDF_TableEditHandle& table) {
  std::string texts;
  table.ForEachCell([&](const TableCellPtr& cell) {
    for (const auto& content : cell->GetContents()) {
      for (const char16_t c : session.editor.GetContentText(*content)) texts += static_cast<char>(c);
    }
    texts += '|';
  });
  return texts;
}

// Types into the table's first cell until its row needs more lines. Returns by how much the table has grown.
float GrowFirstRow(TableSession& session) {
  // The table grows downwards, so its bottom gets smaller and the growth is the old bottom minus
  // the new one. The point below lies in the first cell.
  const float bottom = session.table().GetObjectRect().bottom;
  EXPECT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {90, 685}));
  EXPECT_TRUE(
      session.manager().OnText(&session.view, u"Some more words that need several lines in this cell "));
  const float growth = bottom - session.table().GetObjectRect().bottom;
  // Callers compare shifts with this value. If the row had not grown, they would pass although
  // nothing moved.
  EXPECT_GT(growth, 10);
  return growth;
}

// Each can be undone and redone.
TEST(WholeTables, Commands) {
  struct Case {
    const char* what;
    uint32_t bit;
    size_t tables;
    const char* texts;
  };
  // The number of tables and the texts of the first one are what remains after the command.
  // Deleting all rows has to leave no table at all, while clearing the contents keeps the table
  // with its four cells.
  const Case cases[] = {
      {"deleted", command::kDeleteTable, 0, ""},
      {"all rows deleted", command::kDeleteRows, 0, ""},
      {"emptied", command::kClearContent, 1, "||||"},
      {"a second one", command::kInsertTable, 2, "A|B|C|D|"},
      {"without formats", command::kClearFormat, 1, "A|B|C|D|"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session(kTwoByTwo);
    const std::string first = session.ContentAtRest();
    // Selects all four cells. This makes kDeleteRows a deletion of every row, and kClearContent
    // empty the whole table.
    session.Select(0, 0, 1, 1);
    TableCommandRecord record(c.bit);
    record.row_count = 3;
    record.column_count = 2;
    record.position = {100, 500};
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    const std::vector<CJXQPDF_TableEditHandle*> tables = TablesOn(session);
    EXPECT_EQ(tables.size(), c.tables);
    // The first table is the original one, so an inserted table is only counted, and the old one
    // must have kept its texts.
    EXPECT_EQ(tables.empty() ? "" : AllTexts(session, *tables.front()), c.texts);
    session.ExpectUndoAndRedo(first);
  }
}

TEST(WholeTables, ADraggedTableTakesItsContentsAlong) {
  TableSession session(kTwoByTwo);
  const std::string first = session.ContentAtRest();
  session.Focus();
  session.manager().SetLastPointerPage(&session.view);
  const CJXQ_FloatRect text = session.table().CellContentRect(1, 1);
  for (const Phase phase : {Phase::Press, Phase::Drag, Phase::Release}) {
    // The press gives the starting point, and the two later phases share the end point. The table
    // therefore moves by 30 to the right and by 50 down, once and not twice.
    const CJXQ_PointF point = phase == Phase::Press ? CJXQ_PointF{60, 650} : CJXQ_PointF{90, 600};
    // Without snapping, the table goes exactly as far as the pointer, so the distances below can
    // be compared closely.
    session.editor.TrackMove(&session.view, &session.table(), point, phase, /*snaps=*/false);
  }
  const CJXQ_FloatRect moved = session.table().CellAt(1, 1)->GetContentBounds();
  EXPECT_NEAR(moved.left - text.left, 30, 0.1);
  EXPECT_NEAR(moved.top - text.top, -50, 0.1);
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
}

// Moving a text may also give it to another cell or take it out of the table. Whichever happens, a
// single undo has to bring back its place, its cell and the focus.
TEST(WholeTables, ATextThatWasMovedComesBackInOneStep) {
  struct Case {
    const char* what;
    float x, y;
  };
  // From the first cell, (5, 2) stays inside, (100, -30) is one column further and one row down,
  // and -200 is far below a table that is 60 high.
  for (const Case& c : {Case{"in its cell", 5, 2}, {"to another", 100, -30}, {"out of the table", 0, -200}}) {
    SCOPED_TRACE(c.what);
    TableSession session(kTwoByTwo);
    const std::string first = session.ContentAtRest();
    const auto text = session.table().CellAt(0, 0)->GetContents().front();
    IJXQPDF_EditorBase& editor = *session.manager().GetEditorOf(text.get());
    ASSERT_TRUE(editor.SelectHandle(text.get(), /*notify=*/false));
    CJXQ_FloatRect place = text->GetObjectRect(/*expand=*/false);
    place.Translate(c.x, c.y);
    ASSERT_TRUE(editor.Move(text.get(), place, /*bind_to_table=*/true, editors::Undoable::Yes));
    const std::string moved = session.ContentAtRest();
    // Cleared after the move, so that only the repainting done by the undo counts. It has to
    // include the place which the text leaves, or its picture would stay there on the screen.
    session.repainted = {};
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_TRUE(session.repainted.ContainsRect(place));
    EXPECT_EQ(session.manager().GetFocusHandle(), text.get());
    EXPECT_EQ(session.ContentAtRest(), first);
    EXPECT_EQ(session.TextAt(0, 0), "A|");
    // Nothing may be left to undo: the move and the change of cell are one step. The same goes for
    // redoing below.
    EXPECT_FALSE(session.undo.Undo());
    ASSERT_TRUE(session.undo.Redo());
    EXPECT_EQ(session.ContentAtRest(), moved);
    EXPECT_FALSE(session.undo.Redo());
  }
}

TEST(WholeTables, ATableThatIsDraggedToAnotherPageLeavesItsOwn) {
  TableSession session(kTwoByTwo);
  CPDFSDK_ViewPage& other = session.Open(1);
  session.manager().OpenPage(other);
  // The focus is dropped before the content is generated, so that what is read is not that of a
  // page still being edited.
  const auto content_of = [&](CPDFSDK_ViewPage& view) {
    session.manager().DropFocus(&view, /*keep_hover=*/false);
    return CJXQPDF_ContentGenerator(view.PageViewGetPDFPage()).GetContentText();
  };
  // The second page has nothing on it yet. Its content is what the first page must come down to
  // once its only table has left.
  const std::string first = session.ContentAtRest(), empty = content_of(other);
  session.Focus();
  session.editor.TrackMove(&session.view, &session.table(), {60, 650}, Phase::Press, /*snaps=*/true);
  session.editor.TrackMove(&session.view, &session.table(), {60, 350}, Phase::Drag, /*snaps=*/true);
  // The press and the drag still belong to the first page. The pointer's page is switched before
  // the release, which is then given the other view.
  session.manager().SetLastPointerPage(&other);
  session.editor.TrackMove(&other, &session.table(), {60, 350}, Phase::Release, /*snaps=*/true);
  const auto expect_moved = [&] {
    EXPECT_EQ(session.ContentAtRest(), empty);
    const std::string moved = content_of(other);
    for (const char* const text : {"(A)", "(B)", "(C)", "(D)"})
      EXPECT_NE(moved.find(text), std::string::npos);
  };
  expect_moved();
  // Both pages must come back, not only the one that received the table; otherwise the table would
  // be lost or doubled.
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
  EXPECT_EQ(content_of(other), empty);
  // The same check serves after the move and after redoing it.
  session.RedoAll();
  expect_moved();
}

// A resize by a corner must hold the opposite one in place. The grip goes from (50, 700) to (30,
// 720), so the left edge moves by -20 and the top by 20, while the right and bottom edges stay.
TEST(WholeTables, TheCornerOppositeOfTheGripStays) {
  TableSession session(kTwoByTwo);
  const CJXQ_FloatRect before = session.table().GetObjectRect();
  constexpr int kUpperLeft = 6;
  session.Focus();
  for (const Phase phase : {Phase::Press, Phase::Drag, Phase::Release}) {
    const CJXQ_PointF point = phase == Phase::Press ? CJXQ_PointF{50, 700} : CJXQ_PointF{30, 720};
    session.editor.TrackResize(&session.table(), point, kUpperLeft, phase, /*keep_ratio=*/false);
  }
  const CJXQ_FloatRect after = session.table().GetObjectRect();
  EXPECT_NEAR(after.right, before.right, 0.1);
  EXPECT_NEAR(after.bottom, before.bottom, 0.1);
  EXPECT_NEAR(after.left, before.left - 20, 0.5);
  EXPECT_NEAR(after.top, before.top + 20, 0.5);
  session.undo.Undo();  // both changes at once
  // Compared exactly: undoing has to restore the stored rectangle instead of scaling the table
  // back, which could leave a rounding error.
  EXPECT_EQ(session.table().GetObjectRect(), before);
}

// The block of two by two cells starts in the last cell, so the table must get one more row and
// one more column.
TEST(WholeTables, ACopiedBlockIsPastedOverACornerOfTheTable) {
  TableSession session(kTwoByTwo);
  const std::string first = session.ContentAtRest();
  session.Select(0, 0, 1, 1);
  const auto copy = session.editor.CreateEditHandle(&session.table());
  ASSERT_TRUE(copy);
  session.Focus();
  // The selection is taken away, and the caret alone then tells where to paste.
  session.table().selection.Clear();
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(1, 1, true).Center());
  ASSERT_TRUE(session.editor.PasteTableIntoTable(copy.get(), &session.table()));
  // Row by row: "A|B||", "C|A|B|" and "|C|D|". Only D was replaced, and the two corners that
  // neither the table nor the block had filled are empty cells.
  EXPECT_EQ(AllTexts(session, session.table()), "A|B||C|A|B||C|D|");
  EXPECT_TRUE(session.table().IsWhole());
  session.ExpectUndoAndRedo(first);
}

TEST(WholeTables, ShowTheirTextsWhenAChangeIsTakenBackAfterEditing) {
  TableSession session(kTwoByTwo);
  session.Select(0, 0, 0, 1);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), editors::Undoable::Yes));
  // The mode is changed before `merged` is taken, so that the contents compared at the end come
  // from the same mode. Undoing must still write the four single texts onto the page, although
  // text is no longer being edited.
  session.sdk().SetEditMode(pdf::EditMode::Annotations);
  const std::string merged = session.Content();
  session.UndoAll();
  for (const char* const text : {"(A)", "(B)", "(C)", "(D)"})
    EXPECT_NE(session.Content().find(text), std::string::npos) << text;
  session.RedoAll();
  EXPECT_EQ(session.Content(), merged);
}

// The editor of a text may draw it a little differently.
TEST(WholeTables, ThePageDrawsTheTextsOfAChangeThatIsTakenBackOrDoneAgain) {
  TableSession session(kTwoByTwo);
  const std::string first = session.ContentAtRest();
  session.Select(0, 0, 0, 1);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), editors::Undoable::Yes));
  const std::string merged = session.ContentAtRest();
  ASSERT_TRUE(session.undo.Undo());
  // Reads Content() directly after the step, and it must already equal what ContentAtRest() gave
  // before the merge. A text redrawn by its editor in another way would differ here.
  EXPECT_EQ(session.Content(), first);
  ASSERT_TRUE(session.undo.Redo());
  EXPECT_EQ(session.Content(), merged);
}

// Each line of the page was painted right above a ground of its own.
TEST(WholeTables, LinesLieAboveTheGroundsThatReachThemAlsoWhenThatIsRedone) {
  std::ostringstream content;
  const auto fill = [&](float left, float bottom, float width, float height) {
    content << left << ' ' << bottom << ' ' << width << ' ' << height << " re f ";
  };
  // Paints a strip from 3 below the baseline to 8 above it, and then the words on it.
  const auto line = [&](float left, float y, float width, const char* text) {
    content << ".8 g ";
    fill(left, y - 3, width, 11);
    content << "0 g BT /F1 8 Tf " << left << ' ' << y << " Td (" << text << ") Tj ET ";
  };
  for (const float top : {624, 600}) {
    // Each row is 24 high. Its cells get their own grounds of 23 first, and the lines with their
    // strips come on top of these.
    content << ".8 g ";
    fill(50.5f, top - 23.5f, 39, 23);
    line(55, top - 12, 30, "5");
    content << ".8 g ";
    fill(90.5f, top - 23.5f, 149, 23);
    line(95, top - 12, 140, "New paint for the whole hull is needed");
    // The strip of this line reaches over the edge of its row: in the first one the baseline is
    // 601, so it covers 598 to 609 and crosses the ruling at 600.
    line(95, top - 23, 140, "before the summer.");
  }
  // The rulings are painted last and so lie above the strips that cross them. Each is 0.5 thick,
  // with its middle on the edge. If they were written out in another order, parts of them would
  // vanish below the strips.
  for (const float y : {624, 600, 576}) fill(50, y - 0.25f, 190, 0.5f);
  for (const float x : {50, 90, 240}) fill(x - 0.25f, 576, 0.5f, 48);
  TableSession session(TableSession::Drawn::Here, content.str());
  const std::string first = session.ContentAtRest();
  session.Select(0, 0, 0, 2);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kColumnWidth),
                                            &session.view));
  session.ExpectUndoAndRedo(first);
}

// It is one step, though each text has its own change.
TEST(WholeTables, AChangeOfAllTextsIsTakenBackAsQuicklyAsItIsMade) {
  // 320 cells each get a change of their own. If undoing did work for the whole table with each of
  // them, its time would grow with the square of their number.
  TableSession session(TableSession::Texts(40, std::vector<std::string>(8, "Alder")));
  session.Select(0, 0, 39, 7);
  TableCommandRecord record(command::kTextStyle);
  record.text_format = {.mask = pdf::text_format::kFontSize, .font_size = 12};
  const std::clock_t start = std::clock();
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  const std::clock_t made = std::clock();
  ASSERT_TRUE(session.undo.Undo());
  // The limit is taken from the time that the command itself needed, in processor time, so it does
  // not depend on how fast the machine is.
  EXPECT_LT(std::clock() - made, 2 * (made - start));
}

// A copy has to find the texts of all six cells although the page is turned by 90 degrees, and
// making it must not alter the page.
TEST(WholeTables, AreCopiedWithTheirTextsFromATurnedPage) {
  TableSession session({{"A", "B", "C"}, {"D", "E", "F"}}, /*rotate=*/90);
  const std::string first = session.ContentAtRest();
  const auto copy = session.editor.CreateEditHandle(&session.table());
  ASSERT_TRUE(copy);
  EXPECT_EQ(AllTexts(session, static_cast<CJXQPDF_TableEditHandle&>(*copy)), "A|B|C|D|E|F|");
  EXPECT_EQ(session.ContentAtRest(), first);
}

TEST(WholeTables, CopiedCellsArePastedWhereOneClicks) {
  TableSession session({{"A", "B", "C"}, {"D", "E", "F"}, {"G", "H", "I"}});
  session.Select(1, 1, 2, 2);
  ASSERT_TRUE(session.manager().GetClipboard().Copy(session.table()));
  // Dropping the focus makes the paste a new table at the given point, rather than one into the
  // table that was copied from.
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  ASSERT_TRUE(session.manager().GetClipboard().Paste(session.view, {100, 300}, /*plain_text=*/false));
  const CJXQPDF_EditHandle* const pasted = session.manager().GetFocusHandle();
  ASSERT_TRUE(pasted && pasted->IsTableHandle() && pasted != &session.table());
  // The point given to the paste is the upper left corner of the new table, within one unit.
  EXPECT_NEAR(pasted->GetObjectRect().left, 100, 1);
  EXPECT_NEAR(pasted->GetObjectRect().top, 300, 1);
}

// The drag starts in the first cell at (60, 685). Ending at y 625 it reaches the third row and
// selects 3 cells, at x 170 the second column and 2 cells, and at (260, 655) the third column of
// the second row, so 3 by 2 are 6. Inside one cell, no cell is selected.
TEST(WholeTables, APointerThatIsDraggedOverCellsSelectsThem) {
  const struct {
    const char* what;
    CJXQ_PointF to;
    size_t cells;
  } cases[] = {{"within the cell", {75, 685}, 0},
               {"straight down", {60, 625}, 3},
               {"straight to the side", {170, 685}, 2},
               {"across", {260, 655}, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session({{"Alder", "B", "C"}, {"D", "E", "F"}, {"G", "H", "I"}});
    // Clicks into the first cell before the drag, so the table already has the focus when the
    // pointer is pressed.
    session.Click({60, 685});
    session.Drag({60, 685}, c.to);
    EXPECT_EQ(session.table().SelectedCells().size(), c.cells);
  }
}

// All grounds are painted before the first frame, so the fills of neighbouring cells meet at the
// rulings. Dragging one must still move it, and make the first cell larger.
TEST(WholeTables, ADraggedRulingMovesAlsoBetweenColoredCells) {
  std::string content = "0.8 0.9 1 rg ";
  for (const char* const place : {"50 670", "150 670", "50 640", "150 640", "50 610", "150 610"})
    content += std::string(place) + " 100 30 re f ";
  content += "0 g ";
  for (const char* const place : {"50 670", "150 670", "50 640", "150 640", "50 610", "150 610"})
    content +=
        std::string(place) + " 100 30 re S BT /F1 10 Tf 1 0 0 1 " + place + " Tm 5 11 Td (Word) Tj ET ";
  for (const bool is_row : {true, false}) {
    SCOPED_TRACE(is_row);
    TableSession session(TableSession::Drawn::Here, content);
    session.Click({65, 684});
    // The row's ruling lies at 670 and is taken 15 down, so a height of 30 becomes 45. The
    // column's lies at 150 and goes 15 to the right, so a width of 100 becomes 115.
    session.Drag(is_row ? CJXQ_PointF{110, 670} : CJXQ_PointF{150, 675},
                 is_row ? CJXQ_PointF{110, 655} : CJXQ_PointF{165, 675});
    const CJXQ_FloatRect cell = session.table().CellAt(0, 0)->GetRect();
    EXPECT_NEAR(cell.Height(), is_row ? 45 : 30, 1);
    EXPECT_NEAR(cell.Width(), is_row ? 100 : 115, 1);
  }
}

// A point one unit beside a ruling must place the caret in the cell on that side. The ruling
// between the columns lies at x 150, the one below the first row at y 670.
TEST(WholeTables, AClickOnARulingMeansTheCellBesideIt) {
  for (const auto& [at, expected] : {std::pair(CJXQ_PointF{149, 685}, "Alderx|Birch|"),
                                     {{151, 685}, "Alder|xirch|"},
                                     {{156, 671}, "Alder|xirch|"}}) {
    SCOPED_TRACE(expected);
    TableSession session({{"Alder", "Birch"}, {"Cedar", "Dogwood"}});
    // Without focus, the click has to choose the table, the cell and the caret by itself.
    session.manager().SetFocusHandle(nullptr);
    session.Click(at);
    // Delete shows where the caret is. At the end of "Alder" it has nothing to take, so "Alderx"
    // comes out; at the start of "Birch" it takes the B, and "xirch" remains.
    session.view.OnKeyDown(pdf::key::kDelete, 0);
    EXPECT_TRUE(session.manager().OnText(&session.view, u"x"));
    EXPECT_EQ(session.TextAt(0, 0) + session.TextAt(0, 1), expected);
    EXPECT_EQ(session.TextAt(1, 0) + session.TextAt(1, 1), "Cedar|Dogwood|");
  }
}

// The first cell spans two columns and two rows after the merge, so column 1 has no cell that
// begins in it. Lookups have to step over it.
TEST(WholeTables, TellWhereTheirCellsStartAndEnd) {
  TableSession session({{"A", "B", "C"}, {"D", "E", "F"}});
  session.Select(0, 0, 1, 1);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), editors::Undoable::Yes));
  const CJXQPDF_TableEditHandle& table = session.table();  // ABDE C / F
  EXPECT_EQ(table.MaxLastColumn(), 2);
  EXPECT_EQ(table.LastRowIndex(), 1);
  // -1 tells that no cell starts in this column. For the same reason the start before column 2 is
  // 0 and not 1.
  EXPECT_EQ(table.IsColumnStart(1), -1);
  EXPECT_EQ(table.PrevColumnStart(2), 0);
  EXPECT_EQ(table.LastColumnOfSpan(0, /*exact=*/false), 1);
  EXPECT_EQ(table.LastColumnOfSpan(2, /*exact=*/false), 2);
  EXPECT_EQ(table.PrevRowStart(1), 0);
  // The merged cell goes on to row 1, but C ends in row 0, so the row ends there.
  EXPECT_EQ(table.LastRowOfSpan(0, /*exact=*/false), 0);
  session.table().selection.Clear();
  session.table().SelectCellAt(0, 0);
  EXPECT_EQ(table.SelectedColumnStarts(), std::set<int>{0});
  // The selected cell covers both rows, and F begins in the second, so both are row starts. Of the
  // two columns it covers, only the first is a start.
  EXPECT_EQ(table.SelectedRowStarts(), (std::set<int>{0, 1}));
}

// A copied cell brings its diagonal along, and a cell that is pasted over loses its own, even if
// the new one has none.
TEST(WholeTables, ADiagonalGoesWithItsCell) {
  TableSession session(kTwoByTwo);
  // Looks the cell up at each call, since pasting and undoing may put another cell in its place.
  const auto diagonal_of = [&](int row, int column) { return session.table().CellAt(row, column)->diagonal; };
  session.table().CellAt(0, 0)->diagonal = editors::Diagonal::Falling;
  session.table().CellAt(1, 1)->diagonal = editors::Diagonal::Rising;
  session.Select(0, 0, 0, 1);
  const auto copy = session.editor.CreateEditHandle(&session.table());
  session.Focus();
  session.table().selection.Clear();
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(1, 0, true).Center());
  ASSERT_TRUE(copy && session.editor.PasteTableIntoTable(copy.get(), &session.table()));
  EXPECT_EQ(diagonal_of(1, 0), editors::Diagonal::Falling);
  // B had no diagonal, so the rising one of the cell it replaced must be gone.
  EXPECT_EQ(diagonal_of(1, 1), editors::Diagonal::None);
  session.UndoAll();
  EXPECT_EQ(diagonal_of(1, 0), editors::Diagonal::None);
  EXPECT_EQ(diagonal_of(1, 1), editors::Diagonal::Rising);
}

TEST(WholeTables, AMergedCellIsPastedInPlaceOfTheTextsBelowIt) {
  TableSession session(kTwoByTwo);
  session.Select(0, 0, 0, 1);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), editors::Undoable::Yes));
  const auto copy = session.editor.CreateEditHandle(&session.table());
  // Splits the merged cell again, so that the copy is pasted into the original grid of four. The
  // copy was made before and keeps the merged cell.
  session.UndoAll();
  const std::string first = session.ContentAtRest();
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(1, 0, true).Center());
  ASSERT_TRUE(copy && session.editor.PasteTableIntoTable(copy.get(), &session.table()));
  // Three cells remain: the pasted one takes the places of both C and D. Its text has two lines,
  // one from each of the merged cells.
  EXPECT_EQ(AllTexts(session, session.table()), "A|B|A\r\nB|");
  const std::string pasted = session.ContentAtRest();
  // The replaced texts must be gone from the page, too, and not merely from the cells.
  for (const char* const text : {"(C)", "(D)"}) EXPECT_EQ(pasted.find(text), std::string::npos);
  session.ExpectUndoAndRedo(first);
}

// Three shaded rows in a frame, and a text below.
constexpr char kFramedTable[] =
    ".8 g 50 680 100 20 re f 150 680 100 20 re f .9 g 50 660 100 20 re f 150 660 100 20 re f .8 g "
    "50 640 100 20 re f 150 640 100 20 re f 0 g 50 640 200 60 re S BT /F1 10 Tf 54 687 Td (Name) Tj 100 0 Td "
    "(Sum) "
    "Tj -100 -20 Td (Zebu) Tj 175.32 0 Td (123) Tj -175.32 -20 Td (Gnu) Tj 180.88 0 Td (45) Tj ET BT /F1 10 "
    "Tf 50 620 Td "
    "(Next) Tj ET";

// The table has three rows of 20 and a text at y 620 below it. One more row makes it 80 high and
// pushes the text down by 20 to 600. One row less makes it 40 high, but the text stays where it
// is.
TEST(WholeTables, WhatFollowsMakesRoomAndTheFrameStaysAround) {
  const struct {
    const char* what;
    uint32_t bit;
    float height, next;
  } cases[] = {
      {"a new row", command::kInsertRowBelow, 80, 600},
      {"a row less", command::kDeleteRows, 40, 620},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session(TableSession::Drawn::Here, kFramedTable);
    const std::string first = session.ContentAtRest();
    session.Select(1, 0, 1, 1);
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(c.bit), &session.view));
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    CJXQ_FloatRect drawn;
    float next = 0;
    for (const auto& object : session.page().GetObjects()) {
      // The union of the painted paths shows whether the frame follows: had it kept its old height
      // of 60, the total would not fit the rows.
      if (object->IsPath()) drawn.UnionNonEmpty(object->GetPaintedBox());
      // The last number of the text matrix is the height of the baseline.
      if (object->IsText() && object->AsText()->GetUnicodeText() == u"Next")
        next = object->AsText()->GetTextMatrix().f;
    }
    EXPECT_NEAR(drawn.Height(), c.height, 1.5);
    EXPECT_NEAR(next, c.next, 1);
    session.ExpectUndoAndRedo(first);
  }
}

TEST(WholeTables, TextInANewRowLooksLikeItsColumn) {
  TableSession session(TableSession::Drawn::Here, kFramedTable);
  session.Select(1, 0, 1, 1);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kInsertRowBelow),
                                            &session.view));
  // The new row is the third one, since it was inserted below row 1.
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellAt(2, 0)->GetRect().Center());
  session.editor.InsertText(session.manager().GetFocusHandle(), u"Kid");
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  const auto is_new = [](const auto& object) {
    return object->IsText() && object->AsText()->GetUnicodeText() == u"Kid";
  };
  const auto text = std::ranges::find_if(session.page().GetObjects(), is_new);
  ASSERT_NE(text, session.page().GetObjects().end());
  // The size seen on the page is the font size times the scale of the text matrix. Only the
  // product can be compared, because a writer may divide the 10 between both as it likes.
  EXPECT_NEAR((*text)->AsText()->GetFontSize() * (*text)->AsText()->GetTextMatrix().a, 10, 0.1);
}

// The first column's texts begin at 54, which is 4 from the edge, and the same margin is expected
// at the right: 146. The numbers of the second column begin at 229.32 and 234.88, but both end at
// 246, so that column is aligned to the right.
TEST(WholeTables, CellsHaveTheMarginsOfTheirColumnsAndRows) {
  TableSession session(TableSession::Drawn::Here, kFramedTable);
  namespace alignment = editors::cell_alignment;
  const TableCellPtr name = session.table().CellAt(1, 0), sum = session.table().CellAt(1, 1);
  EXPECT_EQ(name->alignment, alignment::kLeft | alignment::kTop);
  EXPECT_EQ(sum->alignment, alignment::kRight | alignment::kTop);
  EXPECT_NEAR(name->GetContentRect().left, 54, 0.1);
  EXPECT_NEAR(name->GetContentRect().right, 146, 1);
  EXPECT_NEAR(sum->GetContentRect().right, 246, 0.1);
}

TEST(WholeTables, RulesThatAreOnePathStayThinAndFaint) {
  // All strips go into one path with a single fill, so the rulings have to be found inside a path
  // and not as objects of their own.
  std::string rules = "/Faint gs ";
  for (const int y : {700, 680, 660, 640}) rules += "50 " + std::to_string(y) + " 200 .5 re ";
  for (const int x : {50, 150, 250}) rules += std::to_string(x) + " 640 .5 60.5 re ";
  // On white paper, and on a white panel that is a little smaller, on a dark page.
  for (const std::string paper : {"", "0 0 .4 rg 0 0 2000 2000 re f 1 g 54 644 192 52 re f 0 g "}) {
    SCOPED_TRACE(paper);
    TableSession session(
        TableSession::Drawn::Here,
        paper + "q " + rules +
            "f Q BT /F1 10 Tf 55 687 Td (Name) Tj 100 0 Td (Sum) Tj -100 -20 Td (Zebu) Tj 100 0 "
            "Td (123) Tj -100 -20 Td (Gnu) Tj 100 0 Td (45) Tj ET");
    for (const base::Side side : base::kSides) {
      const TableBorderSide& border = session.table().grid.At(1, 0).sides[side];
      // The strips are 0.5 thick. Black at one fifth of full opacity over white gives 0.8 * 255 =
      // 204, which is 0xCC in each channel. The border keeps this visible colour, not the black
      // that was set.
      EXPECT_EQ(border.width, 0.5f);
      EXPECT_EQ(border.color, 0xCCCCCC);
    }
  }
}

// The second word is indented, and happens to end as far before the first one as it begins behind it.
TEST(WholeTables, IndentedTextsAreNotCentred) {
  // At size 10 an "a" is 5.56 wide. The first word covers 55 to 77.24, the second 57.78 to 74.46:
  // both gaps are 2.78, just as if the column were centred.
  TableSession session(
      TableSession::Drawn::Here,
      "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 Tf "
      "55 681 Td (aaaa) Tj 2.78 -30 Td (aaa) Tj 97.22 30 Td (Alder) Tj 0 -30 Td (Birch) Tj ET");
  for (const int row : {0, 1})
    EXPECT_EQ(session.table().CellAt(row, 0)->GetHorizontalAlignment(), editors::cell_alignment::kLeft);
}

// Coloured cells, with a strip more behind each line of text. White rules between them, each drawn as two
// strips.
std::string ColoredCells(const std::vector<float>& rows) {
  // The thickness of a rule, that of the thinner one of its two strips, and the height of a line
  // of text.
  constexpr float kRule = 2.2f, kHairline = 0.1f, kLine = 10.8f;
  // The left edges of the upright rules. The last one only closes the table and has no cell behind
  // it.
  constexpr std::array kColumns = {81.2f, 282.7f, 321.1f, 359.3f};
  std::ostringstream content;
  const auto fill = [&](float left, float bottom, float right, float top) {
    content << left << ' ' << bottom << ' ' << right - left << ' ' << top - bottom << " re f ";
  };
  for (size_t row = 0; row < rows.size(); ++row) {
    // `rows` holds the upper edges of the level rules, so a cell reaches from below its own rule
    // to the upper edge of the next. In the last row both are the same: there is only the closing
    // rule.
    const float top = rows[row] - kRule, bottom = row + 1 < rows.size() ? rows[row + 1] : top;
    for (size_t i = 0; i < kColumns.size(); ++i) {
      const bool is_last = i + 1 == kColumns.size();
      const float left = kColumns[i] + kRule, right = is_last ? left : kColumns[i + 1];
      if (!is_last && top > bottom) {
        content << (i == 0 ? ".8 .5 .5 rg " : ".9 g ");
        fill(left, bottom, right, top);
        // Only the first column has strips behind its lines. They have the colour of the cell, are
        // 4 narrower on each side, and the lowest one is cut off at the cell's end.
        for (float y = top; i == 0 && y > bottom; y -= kLine)
          fill(left + 4, std::max(y - kLine, bottom), right - 4, y);
        content << "0 g ";
        // The first column gets as many lines as fit, the other two a single "x".
        for (float y = top - 9; y > bottom && (i == 0 || y == top - 9); y -= kLine) {
          content << "BT /F1 9 Tf " << left + 7 << ' ' << y << (i == 0 ? " Td (and sessions end" : " Td (x")
                  << ") Tj ET ";
        }
      }
      content << "1 g ";
      // The upright rule beside the cell, and then the small square where it crosses the level
      // one. They are separate pieces, so no single path shows the grid.
      if (top > bottom) fill(kColumns[i], bottom, left, top);
      fill(kColumns[i], top, left, rows[row]);
      if (is_last) continue;
      // The level rule in two strips that touch: 2.1 above and 0.1 below. Taken for two rulings,
      // they would make a row of almost no height.
      fill(left, top + kHairline, right, rows[row]);
      fill(left, top, right, top + kHairline);
    }
  }
  return content.str();
}

TEST(WholeTables, ColoredCellsBetweenRulesOfTwoStripsAreWhole) {
  const std::vector<float> rows = {679, 652.7f, 593.5f};
  TableSession session(TableSession::Drawn::Here, ColoredCells(rows));
  ASSERT_EQ(session.table().grid.ys.size(), rows.size());
  // Each ruling has to be found near the middle of its rule, which lies 1.1 below the upper edge.
  // The tolerance is half the rule and a little more.
  for (size_t i = 0; i < rows.size(); ++i) EXPECT_NEAR(session.table().grid.ys[i], rows[i] - 1.1f, 1.2f) << i;
  session.table().ForEachCell([](const TableCellPtr& cell) {
    // Each cell needs a colour, and the strips behind the lines must have gone into it instead of
    // being left over as drawings.
    EXPECT_NE(cell->background, -1);
    EXPECT_FALSE(cell->HasDrawings()) << cell->row << ' ' << cell->column;
  });
}

TEST(WholeTables, ColorsPaintedInPiecesBelongToTheTable) {
  // A rule, three pieces of which one lies behind both cells, and something of another colour.
  TableSession session(
      TableSession::Drawn::Here,
      "50 600 200 1 re f .8 .4 .2 rg 50 560 100 10 re f 150 560 100 10 re f 60 570 180 20 re f "
      "0 0 1 rg 70 575 10 10 re f 0 g 50 700 100 60 re S 150 700 100 60 re S BT /F1 10 Tf 155 730 Td "
      "(x) Tj ET");
  MergeSectionRecord record;
  record.rect = {50, 250, 560, 601};
  // The first object of the page is the level rule at y 600.
  record.ruling_objects = {session.page().GetObjects().front().get()};
  std::vector<MergeTableCell>& row = record.rows.emplace_back(2);
  for (int i = 0; i < 2; ++i) {
    row[i].row = 0;
    row[i].column = i;
    row[i].row_span = row[i].column_span = 1;
    // The same colour as the pieces: .8, .4 and .2 of 255 are 0xCC, 0x66 and 0x33.
    row[i].background = 0xCC6633;
    row[i].rect = {i == 0 ? 50.0f : 150.0f, i == 0 ? 150.0f : 250.0f, 560, 600};
  }
  const auto table = session.editor.BuildTableFromDescription(session.view, record);
  ASSERT_TRUE(table);
  // The rule and the three orange pieces. The third of them reaches from 60 to 240 and so belongs
  // to neither cell alone. The blue square has another colour and stays out.
  EXPECT_EQ(table->drawing.GetObjects().size(), 4u);
}

// The row below has a frame of its own colour, a ground beneath half of it, and a mark that belongs to no
// text.
TEST(WholeTables, WhatThePageDrewMovesDownUnchangedWhenARowGrows) {
  TableSession session(
      TableSession::Drawn::Here,
      "1 0 0 RG 50 670 100 30 re S 150 670 100 30 re S .5 w 0 0 1 RG 50 640 100 30 re S 150 640 100 30 re S "
      ".8 g 160 642 40 26 re f 0 g 235 645 m 240 650 l 245 645 l f BT /F1 10 Tf 55 681 Td (Alder) Tj 100 0 "
      "Td "
      "(Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) Tj ET");
  // Lists the painted boxes of the paths in page order. The comparison by index below depends on
  // that order being kept.
  const auto boxes = [&] {
    std::vector<CJXQ_FloatRect> found;
    for (const auto& object : session.page().GetObjects()) {
      if (object->IsPath()) found.push_back(object->GetPaintedBox());
    }
    return found;
  };
  const std::string first = session.ContentAtRest();
  const std::vector<CJXQ_FloatRect> before = boxes();
  const float growth = GrowFirstRow(session);
  const std::vector<CJXQ_FloatRect> after = boxes();
  ASSERT_EQ(after.size(), before.size());
  for (size_t i = 0; i < before.size(); ++i) {
    SCOPED_TRACE(i);
    // The first two paths are the frames of the first row: they keep their top and get higher. The
    // two frames below, the ground and the small triangle move down as a whole.
    const bool is_in_first_row = i < 2;
    EXPECT_NEAR(after[i].top, before[i].top - (is_in_first_row ? 0 : growth), 0.01);
    EXPECT_NEAR(after[i].bottom, before[i].bottom - growth, 0.01);
  }
  session.ExpectUndoAndRedo(first);
}

TEST(WholeTables, AGroundKeepsItsDistanceFromTheEdgesOfItsCell) {
  TableSession session(
      TableSession::Drawn::Here,
      ".8 g 156 672 88 26 re f 0 g 50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 "
      "re S BT /F1 10 Tf 55 681 Td (Alder) Tj 105 0 Td (Birch) Tj -105 -30 Td (Cedar) Tj 105 0 Td (Dogwood) "
      "Tj ET");
  const std::string first = session.ContentAtRest();
  // The ground reaches from 156 to 244 in a cell from 150 to 250, so it keeps 6 on either side: it
  // has to end at 204 for a width of 60, and at 284 for 140. The second round widens the cell that
  // the first one made narrower.
  for (const float width : {60.0f, 140.0f}) {
    session.Select(0, 1, 0, 1);
    TableCommandRecord record(command::kColumnWidth);
    record.column_width = width;
    session.editor.ExecuteCommand(&session.table(), record, &session.view);
    // The ground is painted first, so it is the first object.
    const CJXQ_FloatRect ground = session.page().GetObjects().front()->GetPaintedBox();
    EXPECT_NEAR(ground.left, 156, 0.1);
    EXPECT_NEAR(ground.right, 150 + width - 6, 0.1);
  }
  session.ExpectUndoAndRedo(first);
}

// The page fills the hole again, in which the text stands.
TEST(WholeTables, AGroundWithAHoleLeavesNoSlitInANarrowerCell) {
  // The clip with two rectangles and the even-odd rule leaves a ring, and a second fill covers the
  // hole from 155 to 245. Both have to shrink alike, or white would show between them.
  TableSession session(
      TableSession::Drawn::Here,
      "1 0 0 rg q 150 670 100 30 re 155 675 90 20 re W* n 150 670 100 30 re f Q 155 675 90 20 re f 0 g 50 "
      "670 "
      "100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 Tf 55 681 Td (Alder) "
      "Tj 105 0 Td (Birch) Tj -105 -30 Td (Cedar) Tj 105 0 Td (Dogwood) Tj ET");
  session.Select(0, 1, 0, 1);
  TableCommandRecord record(command::kColumnWidth);
  record.column_width = 70;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  session.ContentAtRest();
  const CJXQ_DIBitmap picture = test::Render(session.page());
  // With a width of 70 the cell ends at 220, and the seam between hole and ring should come to
  // 215. The pixels from 205 to 217 run across it, and each must be red.
  for (int x = 205; x < 218; ++x) EXPECT_TRUE(test::Shows(picture, {x, 685, 0xFF0000})) << x;
}

TEST(WholeTables, RowsKeepTheirHeightsWhereOnePathColorsSeveral) {
  std::ostringstream page;
  // One path colours the first and the fourth row, which are headings over the full width. The
  // other three rows have two cells each.
  page << ".9 g 50 670 200 20 re 50 610 200 20 re f 0 g 50 670 200 20 re S 50 610 200 20 re S ";
  for (const int y : {590, 630, 650}) page << "50 " << y << " 100 20 re S 150 " << y << " 100 20 re S ";
  page << "BT /F1 10 Tf 20 TL 55 676 Td (For the kitchen) Tj (Flour) ' (Soup) ' (For the boat) ' (Rope) ' ET "
          "BT "
          "/F1 10 Tf 20 TL 155 656 Td (Two bags) Tj (One pot) ' 0 -20 Td (Ten metres) ' ET";
  TableSession session(TableSession::Drawn::Here, page.str());
  const std::vector<float> ys = session.table().grid.ys;
  // Five rows have six edges.
  ASSERT_EQ(ys.size(), 6u);
  session.Select(1, 1, 1, 1);
  TableCommandRecord record(command::kColumnWidth);
  record.column_width = 110;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  // Compared exactly, since a new column width gives no reason to move any row. Treating the two
  // coloured rectangles as one tall ground could stretch the rows between them.
  EXPECT_EQ(session.table().grid.ys, ys);
}

// A table with rules that are pictures of so many pixels in either direction.
std::string TableOfPictures(int pixels) {
  std::ostringstream page;
  const auto add_rule = [&](float left, float bottom, float width, float height) {
    // Each pixel is one byte of grey, written as two hexadecimal digits, so the data has 2 *
    // pixels * pixels zeros.
    page << "q " << width << " 0 0 " << height << ' ' << left << ' ' << bottom << " cm BI /W " << pixels
         << " /H " << pixels << " /BPC 8 /CS /G /F /AHx ID "
         << std::string(static_cast<size_t>(2 * pixels * pixels), '0') << "> EI Q ";
  };
  // Three level rules, and three upright ones in each of the two rows, make nine pictures. The
  // level ones come first, which a test below relies on.
  for (const float y : {700.0f, 670.0f, 640.0f}) add_rule(50, y, 200, 0.5f);
  for (const float y : {670.0f, 640.0f}) {
    for (const float x : {50.0f, 150.0f, 249.5f}) add_rule(x, y, 0.5f, 30);
  }
  page << "BT /F1 10 Tf 55 681 Td (Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) "
          "Tj ET";
  return page.str();
}

// A single pixel stretched to a line is taken for a rule, so no image can be selected. With two by
// two pixels, all nine remain images.
TEST(WholeTables, OnlyPicturesOfOnePixelAreRules) {
  for (const auto& [pixels, pictures] : {std::pair(1, 0), std::pair(2, 9)}) {
    TableSession session(TableSession::Drawn::Here, TableOfPictures(pixels));
    EXPECT_EQ(std::ranges::count_if(session.manager().GetRegistry().GetPageHandles(&session.view),
                                    [](const auto& handle) { return handle->kind == editors::Kind::Image; }),
              pictures);
  }
}

TEST(WholeTables, RulesThatArePicturesFollowTheRowsAndGiveWayToNewOnes) {
  TableSession session(TableSession::Drawn::Here, TableOfPictures(1));
  // Collects the boxes anew at each call, as the objects change with every step.
  const auto pictures = [&] {
    std::vector<CJXQ_FloatRect> boxes;
    for (const auto& object : session.page().GetObjects()) {
      if (object->IsImage()) boxes.push_back(object->GetPaintedBox());
    }
    return boxes;
  };
  const std::string first = session.ContentAtRest();
  const float growth = GrowFirstRow(session);
  ASSERT_EQ(pictures().size(), 9u);
  EXPECT_NEAR(pictures()[2].bottom, 640 - growth, 0.1) << "the lowest rule";
  EXPECT_NEAR(pictures()[3].Height(), 30 + growth, 0.1) << "the left side of the first row";
  session.ExpectUndoAndRedo(first);

  session.Select(0, 0, 0, 0);
  const TableCommandRecord insert(command::kInsertColumnRight);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), insert, &session.view));
  // Once a column is inserted, the table draws its own rulings. A picture that stayed would show a
  // second line beside them.
  EXPECT_TRUE(pictures().empty());
}

// The table ends at 250, and a text or a line stands at 265. A third column of the usual 100 would
// run over it, so the columns have to share the room that is there.
TEST(WholeTables, ANewColumnDoesNotCoverWhatStandsBesideTheTable) {
  for (const std::string beside : {"BT /F1 10 Tf 265 655 Td (Next) Tj ET", "265 600 m 265 720 l S"}) {
    SCOPED_TRACE(beside);
    TableSession session(TableSession::Drawn::Here,
                         "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT "
                         "/F1 10 Tf 55 681 Td "
                         "(Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) Tj ET " +
                             beside);
    const std::string first = session.ContentAtRest();
    session.Select(0, 0, 0, 0);
    const TableCommandRecord insert(command::kInsertColumnRight);
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), insert, &session.view));
    EXPECT_EQ(session.table().GetColumnCount(), 3);
    EXPECT_LT(session.table().GetObjectRect().right, 264);
    session.ExpectUndoAndRedo(first);
  }
}

// The columns are 140 and 40 wide, and "Next" begins at 250. If both got the width of the first,
// the table would end at 330. It has to find one that keeps it left of the text.
TEST(WholeTables, ColumnsThatGetOneWidthDoNotCoverWhatStandsBesideTheTable) {
  TableSession session(
      TableSession::Drawn::Here,
      "50 670 140 30 re S 190 670 40 30 re S 50 640 140 30 re S 190 640 40 30 re S BT /F1 10 Tf "
      "55 681 Td (Alder and some birches) Tj 140 0 Td (12) Tj -140 -30 Td (Cedar) Tj 140 0 Td (9) "
      "Tj 55 0 Td (Next) Tj ET");
  const std::string first = session.ContentAtRest();
  session.Select(0, 0, 0, 1);
  TableCommandRecord record(command::kColumnWidth);
  record.distribute_columns = true;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  EXPECT_LT(session.table().GetObjectRect().right, 245);
  session.ExpectUndoAndRedo(first);
}

// The first row holds four lines and is 60 high, the others have 28, 20, 20 and 14. Giving each
// the height of the first would need 300 below y 160, more than the page has.
TEST(WholeTables, RowsThatGetOneHeightStayOnThePage) {
  std::ostringstream content;
  content << "50 100 100 60 re S BT /F1 10 Tf 12 TL 55 148 Td (Alder) Tj T* (Birch) Tj T* (Cedar) Tj T* "
             "(Dogwood) Tj ET ";
  int bottom = 100;
  for (const int height : {28, 20, 20, 14}) {
    // Each row hangs below the one before, so the last one ends at 100 - 82 = 18.
    bottom -= height;
    content << "50 " << bottom << " 100 " << height << " re S BT /F1 10 Tf 55 " << bottom + 4
            << " Td (Elm) Tj ET ";
  }
  TableSession session(TableSession::Drawn::Here, content.str());
  const std::string first = session.ContentAtRest();
  session.Select(0, 0, 4, 0);
  TableCommandRecord record(command::kRowHeight);
  record.distribute_rows = true;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  // An equal share would be 142 / 5 = 28.4, but four lines at a distance of 12 do not fit into
  // that.
  EXPECT_GT(session.table().GetObjectRect().bottom, 0);
  // The first row needs more than its share, and the others have one height.
  for (const int row : {2, 3, 4})
    EXPECT_NEAR(session.table().CellAt(row, 0)->GetRect().Height(),
                session.table().CellAt(1, 0)->GetRect().Height(), 0.1);
  session.ExpectUndoAndRedo(first);
}

// The table leaves 15 free below it, and 5 to the right of it on a page 595 wide. Growth beyond
// that must be taken from the table's own room.
TEST(WholeTables, StayOnAFullPageWhateverGetsLarger) {
  std::ostringstream content;
  for (int row = 0; row < 4; ++row) {
    const int bottom = 105 - 30 * row;
    // The long text stands in the first column in two lines. It is what needs more height as soon
    // as that column gets narrower.
    content
        << "150 " << bottom << " 320 30 re S 470 " << bottom << " 60 30 re S 530 " << bottom
        << " 60 30 re S BT /F1 6 Tf 7 TL 475 " << bottom + 20
        << " Td (12) Tj 60 0 Td (9) Tj -380 0 Td (Boats and oars that were brought to the yard before the "
           "first frost came over the lake) Tj T* (are painted in spring and then go back to those who own "
           "them, if the weather allows it.) Tj ET ";
  }
  struct Case {
    uint32_t bit;
    bool distributes;
  };
  for (const auto& [bit, distributes] : std::initializer_list<Case>{{command::kInsertRowBelow, false},
                                                                    {command::kRowHeight, false},
                                                                    {command::kColumnWidth, false},
                                                                    {command::kColumnWidth, true}}) {
    SCOPED_TRACE(testing::Message() << std::hex << bit << " distributes " << distributes);
    TableSession session(TableSession::Drawn::Here, content.str());
    const std::string first = session.ContentAtRest();
    if (distributes) {
      session.Select(0, 0, 3, 2);
    } else {
      session.Select(1, 1, 1, 1);
    }
    TableCommandRecord record(bit);
    record.distribute_columns = distributes;
    // More than there is room for: a row would have to grow by 60, the second column by 30. One
    // record serves each command.
    record.row_height = record.column_width = 90;
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    // The command has to do something. A refusal would meet the limits below as well.
    EXPECT_NE(session.ContentAtRest(), first);
    EXPECT_GE(session.table().GetObjectRect().bottom, 0);
    EXPECT_LE(session.table().GetObjectRect().right, 595);
    // Staying on the page is not enough: the texts must fit into their cells, too, and not hang
    // over the lower or right edge.
    session.table().ForEachCell([](const TableCellPtr& cell) {
      if (cell->GetContents().empty()) return;
      EXPECT_GE(cell->GetContentBounds().bottom, cell->GetRect().bottom);
      EXPECT_LE(cell->GetContentBounds().right, cell->GetRect().right);
    });
    session.ExpectUndoAndRedo(first);
  }
}

// Three rows of 13 end at y 2, so neither a fourth row nor a larger font has room. The command has
// to notice this and fail as a whole, without half a change and without a step to undo.
TEST(WholeTables, ACommandThatWouldPushRowsOffThePageChangesNothing) {
  std::ostringstream content;
  for (const int bottom : {28, 15, 2})
    content << "50 " << bottom << " 200 13 re S BT /F1 10 Tf 55 " << bottom + 3 << " Td (Oak) Tj ET ";
  TableSession session(TableSession::Drawn::Here, content.str());
  const std::string first = session.ContentAtRest();
  // Both commands run in the same session, as the first one must have left nothing behind.
  for (const uint32_t bit : {command::kInsertRowBelow, command::kTextStyle}) {
    SCOPED_TRACE(testing::Message() << std::hex << bit);
    session.Select(0, 0, 2, 0);
    TableCommandRecord record(bit);
    record.text_format.mask = pdf::text_format::kFontSize;
    record.text_format.font_size = 14;
    EXPECT_FALSE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_EQ(session.ContentAtRest(), first);
    EXPECT_FALSE(session.undo.CanUndo());
  }
  // Pasted below the last cell, another one needs a new row.
  session.Select(0, 0, 1, 0);
  // Two cells are copied. Pasted into the third row, the first has a place, but the second does
  // not.
  ASSERT_TRUE(session.manager().GetClipboard().Copy(session.table()));
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  session.Click({60, 8});
  EXPECT_FALSE(session.manager().GetClipboard().Paste(session.view, {60, 8}, /*plain_text=*/false));
  EXPECT_EQ(session.ContentAtRest(), first);

  // A background needs no room, so this command must still work after the refusals and repaint the
  // cell.
  session.repainted = {};
  session.Select(0, 0, 0, 0);
  EXPECT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kBackground),
                                            &session.view));
  EXPECT_FALSE(session.repainted.IsEmpty());
}

TEST(WholeTables, RulesOfDotsStayDotsWhenARowGoes) {
  // A dash of length 0 with round caps paints a dot, here every 2 units. The second line puts the
  // solid sides behind it, for which the dashes are reset.
  const std::string dots =
      "1 J [0 2] 0 d 51 700 m 249 700 l S 51 670 m 249 670 l S 51 640 m 249 640 l S 51 610 "
      "m 249 610 l S 0 J [] 0 d ";
  const std::string sides = "50 610 m 50 700 l S 150 610 m 150 700 l S 250 610 m 250 700 l S ";
  // A coloured first row and solid white lines where the dots will lie. Two rulings then share
  // each place, and the white one must not take the place of the dotted one.
  const std::string white_gaps =
      "1 .9 .8 rg 50 670 200 30 re f 0 g 1 G 50 700 m 250 700 l S 50 670 m 250 670 l S 50 640 m 250 640 l S "
      "50 "
      "610 m 250 610 l S 0 G ";
  for (const std::string& rules : {dots + sides, white_gaps + dots}) {
    SCOPED_TRACE(rules);
    TableSession session(TableSession::Drawn::Here,
                         rules +
                             "BT /F1 10 Tf 55 681 Td (Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj "
                             "100 0 Td (Dogwood) Tj -100 -30 Td (Elm) Tj 100 0 Td (Fir) Tj ET");
    session.Select(1, 0, 1, 0);
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kDeleteRows),
                                              &session.view));
    int dotted = 0;
    for (const auto& object : session.page().GetObjects()) {
      if (!object->IsPath() || !object->stroke_style || object->stroke_style->dashes.empty()) continue;
      // With flat ends, dashes of length 0 would paint nothing, so the cap matters as much as the
      // dashes.
      EXPECT_EQ(object->stroke_style->line_cap, pdf::LineCap::Round);
      ++dotted;
    }
    // Without this, a page that had lost all its dots would pass.
    EXPECT_GT(dotted, 0);
  }
}

// The whole table is inside one marked sequence. Rulings that are drawn anew after a row was
// deleted must carry its mark like the rest, or they would fall out of the page's structure.
TEST(WholeTables, NewRulingsStayInTheSequenceOfTheOldOnes) {
  TableSession session(
      TableSession::Drawn::Here,
      "/Part<</MCID 0>>BDC 50 700 m 250 700 l S 50 670 m 250 670 l S 50 640 m 250 640 l S 50 640 m "
      "50 700 l S 150 640 m 150 700 l S 250 640 m 250 700 l S BT /F1 10 Tf 55 681 Td (Alder) Tj 100 "
      "0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) Tj ET EMC");
  session.Select(1, 0, 1, 0);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kDeleteRows),
                                            &session.view));
  for (const auto& object : session.page().GetObjects())
    EXPECT_TRUE(object->content_marks.HasMark("Part")) << object->IsPath();
}

// A frame with round corners grows with its table, and a small drawing near the end of a cell is not
// stretched.
TEST(WholeTables, FramesGrowAndDrawingsKeepTheirShape) {
  TableSession session(TableSession::Drawn::Here,
                       "60 700 m 240 700 l 246 700 250 696 250 690 c 250 650 l 250 644 246 640 240 640 c 60 "
                       "640 l 54 640 50 644 "
                       "50 650 c 50 690 l 50 696 54 700 60 700 c S 50 670 m 250 670 l S 150 640 m 150 700 l "
                       "S 235 672 8 8 re S "
                       "BT /F1 10 Tf 55 681 Td (Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 "
                       "Td (Dogwood) Tj ET");
  // Returns the box of the path with this number in page order: 0 is the frame, 1 and 2 are the
  // rulings, 3 is the small square. An empty box comes back if there are fewer.
  const auto box_of = [&](int number) {
    for (const auto& object : session.page().GetObjects()) {
      if (object->IsPath() && number-- == 0) return object->GetPaintedBox();
    }
    return CJXQ_FloatRect();
  };
  const CJXQ_FloatRect frame = box_of(0), drawing = box_of(3);
  const float growth = GrowFirstRow(session);
  EXPECT_NEAR(box_of(0).top, frame.top, 0.01);
  EXPECT_NEAR(box_of(0).bottom, frame.bottom - growth, 0.01);
  // The square stands in the row that grows. It may move, but must stay as high as it was.
  EXPECT_NEAR(box_of(3).Height(), drawing.Height(), 0.01);
}

// The ground covers half of the lower two rows, and each of them has a box to tick.
TEST(WholeTables, DrawingsFollowTheirRowsWhenOthersAreInsertedOrDeleted) {
  // The ground reaches from 610 to 670, the boxes stand at 650 and 620, and each row is 30 high. A
  // row inserted above moves all three by 30; one in between stretches the ground to 580 and moves
  // the lower box only. Deleting the second row takes its box away and lifts the other to 650.
  const struct {
    const char* what;
    int row;
    uint32_t bits[2];
    std::vector<float> bottoms;  // of the ground, and of the boxes
  } cases[] = {
      {"a row above them", 0, {command::kInsertRowBelow}, {580, 620, 590}},
      {"a row between them", 1, {command::kInsertRowBelow}, {580, 650, 590}},
      {"the row above them", 0, {command::kDeleteRows}, {640, 680, 650}},
      {"one of them", 1, {command::kDeleteRows}, {640, 650}},
      {"one replaced by another", 1, {command::kInsertRowBelow, command::kDeleteRows}, {610, 620}},
      {"the table", 0, {command::kDeleteTable}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TableSession session(
        TableSession::Drawn::Here,
        ".8 g 50 610 50 60 re f 0 g 50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 "
        "re "
        "S 50 610 100 30 re S 150 610 100 30 re S 230 650 8 8 re S 230 620 8 8 re S BT /F1 10 Tf 55 681 Td "
        "(Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) Tj -100 -30 Td (Elm) Tj "
        "100 0 "
        "Td (Fir) Tj ET");
    const std::string first = session.ContentAtRest();
    for (const uint32_t bit : c.bits) {
      // The same row is selected for both commands. A row inserted below it does not change its
      // number, so the second command deletes the old row, and the new one remains without a box.
      session.Select(c.row, 0, c.row, 0);
      if (bit) session.editor.ExecuteCommand(&session.table(), TableCommandRecord(bit), &session.view);
    }
    std::vector<float> bottoms;
    for (const auto& object : session.page().GetObjects()) {
      const CJXQ_FloatRect box = object->GetPaintedBox();
      // Takes the ground, 50 wide, and the boxes, 8 wide, but neither the frames of 100 nor thin
      // lines. Rounding evens out what a stroke adds to a box.
      if (object->IsPath() && box.Width() > 5 && box.Width() < 60) bottoms.push_back(std::round(box.bottom));
    }
    EXPECT_EQ(bottoms, c.bottoms);
    session.ExpectUndoAndRedo(first);
  }
}

// A white number that nobody sees would cut holes into the words that come to lie below it.
TEST(WholeTables, WhiteTextsAndTicksGoWithTheirColumn) {
  TableSession session(
      TableSession::Drawn::Here,
      "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 "
      "Tf 55 681 Td (Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (O Dogwood) "
      "Tj 1 g 60 0 Td (25 %) Tj ET q 4 0 0 4 157 653 cm BI /W 2 /H 2 /CS /G /BPC 8 ID abcd EI Q");
  const auto places = [&] {
    std::vector<float> lefts;
    for (const auto& object : session.page().GetObjects()) {
      const CJXQ_FloatRect box = object->GetPaintedBox();
      // Finds the white number and the picture: not paths, in the lower row, and narrower than 25,
      // which the words there are not.
      if (!object->IsPath() && box.bottom < 660 && box.Width() < 25) lefts.push_back(std::round(box.left));
    }
    return lefts;
  };
  const std::string first = session.ContentAtRest();
  ASSERT_EQ(places(), (std::vector<float>{215, 157}));
  session.Select(0, 0, 1, 0);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kDeleteColumns),
                                            &session.view));
  // The first column was 100 wide, so both things from the second one move left by that much, as
  // its visible text does.
  EXPECT_EQ(places(), (std::vector<float>{115, 57}));
  session.ExpectUndoAndRedo(first);
}

// It is in neither of them, as a line that the layout engine takes for one of the paragraph beside the table.
TEST(WholeTables, ATextOverTwoCellsGoesDownWithBoth) {
  TableSession session({{"Alder", "Birch"}, {"Cedar", ""}});
  CJXQPDF_TextEditor& texts = *session.editor.GetTextEditor();
  // Begins at 120 in the second row and runs over the ruling at 150.
  const auto text = texts.CreateTextBlockAt(session.view, {120, 655});
  ASSERT_TRUE(session.manager().GetRegistry().AddHandle(text));
  ASSERT_TRUE(texts.InsertText(text.get(), u"over both cells"));
  // The text must belong to no cell, or the test would merely show that a cell takes its contents
  // along.
  ASSERT_FALSE(text->GetOwner());
  const float before = text->GetBoundingRect().top;
  const float growth = GrowFirstRow(session);
  EXPECT_NEAR(text->GetBoundingRect().top, before - growth, 0.1);
}

// The ground is black at one fifth of full opacity, so what one sees depends on what lies below.
// On white that is 204 or 0xCC; on a blue of 102 it is 0.8 * 102, about 82 or 0x52.
TEST(WholeTables, AFaintGroundStaysFaintWhenARowIsAdded) {
  const struct {
    const char* paper;
    uint32_t color;
  } cases[] = {
      {"", 0xCCCCCC},
      {"0 0 .4 rg 0 0 2000 2000 re f 0 g ", 0x000052},
      // A light panel with round corners, and a light picture.
      {"0 0 .4 rg 0 0 2000 2000 re f 1 g 20 600 m 290 600 l 300 600 300 600 300 610 c 300 740 l 20 740 l "
       "f 0 g ",
       0xCCCCCC},
      {"0 0 .4 rg 0 0 2000 2000 re f q 300 0 0 200 0 550 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID FF> "
       "EI Q 0 g ",
       0xCCCCCC}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.paper);
    TableSession session(TableSession::Drawn::Here,
                         c.paper + std::string("q /Faint gs 50 670 200 30 re f Q 50 670 100 30 re S 150 670 "
                                               "100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 "
                                               "Tf 55 681 Td (Alder) Tj 100 0 Td (Birch) Tj ET"));
    session.Select(1, 0, 1, 0);
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), TableCommandRecord(command::kInsertRowBelow),
                                              &session.view));
    session.ContentAtRest();
    // The point lies in the first row, on the ground and to the right of "Alder". Painted twice or
    // with full opacity, the ground would be darker there.
    EXPECT_TRUE(test::Shows(test::Render(session.page()), {130, 690, c.color}));
  }
}

// It needs no more room than before. Each number stands in the second cell.
TEST(WholeTables, ANumberTypedOverAnotherMovesNothing) {
  // Typing the same two digits in another order takes the same width, so neither the table nor the
  // text may change in size, however unusual the text's place or spacing is.
  struct Case {
    const char* what;
    const char* number;
    float width;  // of the first column
  };
  const Case cases[] = {
      {"reaches below its row", "/F1 10 Tf 155 671 Td (20) Tj", 100},
      {"the way to the next column is letter spacing", "/F1 10 Tf 155 681 Td (2) Tj 60 Tc (0) Tj 0 Tc", 100},
      {"small, in a narrow column", "/F1 4 Tf 152.8 681 Td (20) Tj", 10},
      {"begins lines that would fit into one", "/F1 10 Tf 155 688 Td (20 and) Tj 0 -11.5 Td (some more) Tj",
       100},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // The third column starts where the second ends, so its place depends on the width, too.
    const std::string width = std::to_string(c.width), right = std::to_string(150 + c.width);
    TableSession session(TableSession::Drawn::Here,
                         "50 670 100 30 re S 150 670 " + width + " 30 re S 50 640 100 30 re S 150 640 " +
                             width + " 30 re S " + right + " 670 90 30 re S " + right +
                             " 640 90 30 re S BT /F1 10 Tf 55 681 Td (Alder) Tj 0 -30 Td (Cedar) Tj ET BT " +
                             c.number + " ET");
    const std::string first = session.ContentAtRest();
    const CJXQ_FloatRect table = session.table().GetObjectRect();
    ASSERT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {156, 683}));
    const auto contents = session.table().CellAt(0, 1)->GetContents();
    ASSERT_FALSE(contents.empty());
    const CJXQ_FloatRect before = contents[0]->GetBoundingRect(/*with_owner=*/false);
    // Selects the two digits, so the first character typed replaces them and the second is added:
    // "20" becomes "02".
    editors::SectionOf(*contents[0])->GetEdit().SetSelByIndex(0, 2);
    ASSERT_TRUE(session.manager().OnText(&session.view, u"0"));
    ASSERT_TRUE(session.manager().OnText(&session.view, u"2"));
    const CJXQ_FloatRect after = session.table().GetObjectRect();
    EXPECT_NEAR(after.right, table.right, 0.01);
    EXPECT_NEAR(after.bottom, table.bottom, 0.01);
    EXPECT_NEAR(contents[0]->GetBoundingRect(/*with_owner=*/false).Height(), before.Height(), 0.01);
    session.ExpectUndoAndRedo(first);
  }
}

TEST(WholeTables, ATextThatReachesOverItsRowMovesAsFarAsTheRow) {
  TableSession session(
      TableSession::Drawn::Here,
      "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 Tf 55 681 Td "
      "(Alder) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 -11.5 Td (Dogwood) Tj ET");
  // Both texts are in the second row, but "Dogwood" has its baseline at 639.5, below the row's
  // edge at 640.
  const auto bounds = [&](int column) { return session.table().CellAt(1, column)->GetContentBounds(); };
  const float left = bounds(0).bottom, right = bounds(1).bottom;
  GrowFirstRow(session);
  EXPECT_LT(bounds(0).bottom, left - 10);
  // The first cell's text shows how far the row went. The one that hangs over must go just as far,
  // neither staying behind nor being pushed further into its cell.
  EXPECT_NEAR(bounds(1).bottom - right, bounds(0).bottom - left, 0.01);

  // Nor does its row grow once a column gets wider.
  const CJXQ_FloatRect cell = session.table().CellAt(1, 0)->GetRect();
  // The caret is still in the first cell, where GrowFirstRow put it. A long word without a break
  // makes the first column wider, and the second row must keep its height all the same.
  ASSERT_TRUE(session.manager().OnText(&session.view, u"incomprehensibilities"));
  const CJXQ_FloatRect wider = session.table().CellAt(1, 0)->GetRect();
  EXPECT_GT(wider.Width(), cell.Width());
  EXPECT_NEAR(wider.Height(), cell.Height(), 0.01);
}

}  // namespace
