/*
 * Runs the table editor on small PDF pages built from drawing operators and checks cells,
 * selection, focus, page content and undo. The tests drive a session with clicks, keys or command
 * records, then compare the cells, or the content stream the page would be written with, against
 * what is expected. Most of them draw the same three by three grid, so the coordinates in clicks
 * refer to its borders at x 20, 80, 140, 200 and y 100, 120, 140, 160. The random test keeps a
 * history of recorded states beside the editor's own undo stack, and the two must stay in step:
 * one recorded state for one undo step.
 */
#include "editors/table/table_editor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <random>
#include <set>
#include <sstream>

#include "editors/section_merge/section_merge.h"
#include "editors/table/model/table_grips.h"
#include "pdf/form/controls/keys.h"
#include "testing/clipboard_session.h"
#include "testing/random_seeds.h"
#include "testing/table_session.h"

namespace {

using editors::TableSelect;
namespace command = editors::table_command;

// Three columns by three rows of 60 by 20 units. The first two cells are one, and coloured, its text once
// more.
constexpr const char* kTable = R"(
1 0.8 0.4 rg 20 140 120 20 re f 25 143 70 12 re f
0 g BT /F1 9 Tf 25 146 Td (Region and place) Tj ET BT /F1 9 Tf 145 146 Td (Year) Tj ET
BT /F1 9 Tf 25 126 Td (North) Tj ET BT /F1 9 Tf 85 126 Td (Kiel) Tj ET BT /F1 9 Tf 145 126 Td (2021) Tj ET
BT /F1 9 Tf 25 106 Td (South) Tj ET BT /F1 9 Tf 85 106 Td (Rome) Tj ET BT /F1 9 Tf 145 106 Td (2022) Tj ET
1 w 20 160 m 200 160 l S 20 140 m 200 140 l S 20 120 m 200 120 l S 20 100 m 200 100 l S
20 100 m 20 160 l S 80 100 m 80 140 l S 140 100 m 140 160 l S 200 100 m 200 160 l S
BT /F1 9 Tf 20 50 Td (Text below) Tj ET)";

using test::TableSession;

// Each cell with its place, spans and text.
std::string CellsOf(TableSession& session) {
  // The four digits before the equals sign are row, column, row span and column span without
  // separators: "0012=" is the cell at row 0, column 0 that spans one row and two columns.
  std::ostringstream text;
  session.table().ForEachCell([&](const TableCellPtr& cell) {
    text << cell->row << cell->column << cell->row_span << cell->column_span << '='
         << session.TextAt(cell->row, cell->column) << ' ';
  });
  return text.str();
}

TEST(TableEditor, ARecognisedTableHasItsCells) {
  TableSession session(TableSession::Drawn::Here, kTable);
  // The first row yields two entries, as column 1 is covered by the cell at column 0 and so has no
  // cell of its own.
  EXPECT_EQ(CellsOf(session),
            "0012=Region and place| 0211=Year| 1011=North| 1111=Kiel| 1211=2021| 2011=South| 2111=Rome| "
            "2211=2022| ");
  EXPECT_TRUE(session.table().IsWhole());
  // The fill 1 0.8 0.4 becomes 255, 204, 102, which is FF, CC, 66 in hexadecimal. A cell without a
  // fill reports -1, which no colour can be.
  EXPECT_EQ(session.table().CellAt(0, 0)->background, 0xFFCC66);
  EXPECT_EQ(session.table().CellAt(1, 1)->background, -1);
  ASSERT_EQ(session.table().CellAt(0, 0)->GetContents().size(), 1u);
  const auto text = session.table().CellAt(0, 0)->GetContents()[0];
  // The second rectangle of the drawing lies close behind the words. It must count as background
  // of the cell and not turn into a highlight of the text.
  EXPECT_TRUE(CJXQPDF_TextEditor::AsTextHandle(text.get())->GetTextBoxRecord().lines[0].decorations.empty());
  const CJXQ_FloatRect rect = session.table().CellAt(1, 1)->GetRect();
  // Row 1 and column 1 begin at y 140 and x 80. The tolerance of 0.6 allows for an edge that is
  // taken from either side of a line one unit wide.
  EXPECT_NEAR(rect.left, 80, 0.6);
  EXPECT_NEAR(rect.top, 140, 0.6);
  for (const base::Side side : base::kSides) {
    const TableBorderSide& border = session.table().CellAt(1, 1)->sides[side];
    EXPECT_TRUE(border.IsPresent());
    EXPECT_NEAR(border.width, 1, 0.01);
  }
}

TEST(TableEditor, TextThatRunsThroughSeveralCellsIsCutThere) {
  std::string content = kTable;
  // One text operator now draws both words. The gap of 4200 thousandths at size 9 is 37.8 units,
  // which carries the second word across the border at x 80.
  const std::string apart = "(South) Tj ET BT /F1 9 Tf 85 106 Td (Rome) Tj ET";
  content.replace(content.find(apart), apart.size(), "[(South) -4200 (Rome)] TJ ET");
  TableSession session(TableSession::Drawn::Here, content);
  EXPECT_EQ(session.TextAt(2, 0), "South|");
  EXPECT_EQ(session.TextAt(2, 1), "Rome|");
  for (const int column : {0, 1}) {
    const TableCellPtr cell = session.table().CellAt(2, column);
    // The bounds are checked too, since a cut that divides just the characters could leave one
    // part with the extent of the whole line.
    EXPECT_TRUE(cell->GetRect().ContainsRect(cell->GetContentBounds())) << column;
  }
}

TEST(TableEditor, ATableThatIsOnlyLookedAtChangesNothing) {
  TableSession session(TableSession::Drawn::Here, kTable);
  const std::string before = session.Content();
  // Selecting, a change notice without a change, and deselecting are the steps that could write
  // the page anew by mistake. Both the content and the flags for edited kinds have to stay as they
  // were.
  session.editor.SelectHandle(&session.table(), true);
  session.editor.NotifyChanged(&session.table());
  session.editor.SelectCells(&session.table(), TableSelect::All);
  session.manager().DeselectAllOnPage(&session.view);
  EXPECT_EQ(session.Content(), before);
  EXPECT_EQ(session.page().edited_kinds, 0u);
}

// The same operators, and numbers that differ by no more than rounding. An unchanged text may show its own
// objects again, whose black may be another.
bool IsSameLine(const std::string& a, const std::string& b) {
  // Takes its arguments in one order, so the caller asks twice to accept the long and the short
  // form of black on either side.
  const auto is_other_black = [](const std::string& line, const std::string& other) {
    return (line == "0 0 0 rg" && other == "0 g") || (line == "0 0 0 RG" && other == "0 G");
  };
  if (a == b || is_other_black(a, b) || is_other_black(b, a)) return true;
  std::istringstream words_a(a), words_b(b);
  std::string word_a, word_b;
  // Compares word by word, so spacing does not matter. Words that differ must both be numbers no
  // more than 0.01 apart: "60.004" matches "60", while "re" never matches "l".
  while (words_a >> word_a) {
    if (!(words_b >> word_b)) return false;
    if (word_a == word_b) continue;
    char *end_a = nullptr, *end_b = nullptr;
    const double number_a = std::strtod(word_a.c_str(), &end_a),
                 number_b = std::strtod(word_b.c_str(), &end_b);
    // A character left over at the end pointer means that the word is not a plain number, and then
    // a difference in spelling is a real one.
    if (*end_a || *end_b || std::abs(number_a - number_b) > 0.01) return false;
  }
  // A line with further words is not the same, even if it begins alike.
  return !(words_b >> word_b);
}

bool IsSameContent(const std::string& a, const std::string& b) {
  std::istringstream lines_a(a), lines_b(b);
  std::string line_a, line_b;
  while (std::getline(lines_a, line_a)) {
    if (!std::getline(lines_b, line_b) || !IsSameLine(line_a, line_b)) return false;
  }
  // The first text has ended here, so the second must have no line left either.
  return !std::getline(lines_b, line_b);
}

// Whatever is done, in whatever order: each unit has one cell, each content one owner, and each step can be
// taken back and done again.
void EditAtRandom(unsigned seed, int step_count) {
  // The position in this list is what the random number picks. Reordering or extending it changes
  // what a given seed does, including the seeds of the rare cases below.
  constexpr uint32_t kCommands[] = {
      command::kBackground,        command::kBorders,        command::kAlignment,
      command::kMergeCells,        command::kSplitCells,     command::kPadding,
      command::kInsertRowAbove,    command::kInsertRowBelow, command::kInsertColumnLeft,
      command::kInsertColumnRight, command::kDeleteRows,     command::kDeleteColumns,
      command::kRowHeight,         command::kColumnWidth,    command::kClearContent,
      command::kTextStyle,         command::kClearFormat,
  };
  // No bit, each of the eight single bits, and all eight together.
  constexpr int kBorderKinds[] = {0, 1, 2, 4, 8, 16, 32, 64, 128, 255};
  TableSession session(TableSession::Drawn::Here, kTable);
  std::mt19937 random(seed);
  // The standard fixes the sequence of mt19937 for a seed but not the results of its
  // distributions, hence the plain remainder. The count must be above zero.
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  // Three lists with one entry per state, the first being the untouched table. Entry n of the
  // commands is the one that led from state n - 1 to state n, so the first is a mere filler.
  std::vector<std::string> contents = {session.ContentAtRest()};
  std::vector<std::string> cells = {CellsOf(session)};
  std::vector<uint32_t> done = {0};
  for (int i = 0; i < step_count; ++i) {
    const int row = pick(session.table().GetRowCount()), column = pick(session.table().GetColumnCount());
    // The far corner may lie up to two units further, so it can point beyond the last row or
    // column.
    session.Select(row, column, row + pick(3), column + pick(3));
    TableCommandRecord record(kCommands[pick(std::size(kCommands))]);
    // The fields are filled whatever the command is, so the number of draws here does not depend
    // on it. One time in three the background is -1, which takes the colour away.
    record.background = pick(3) == 0 ? -1 : pick(0xFFFFFF);
    record.border_kind = kBorderKinds[pick(std::size(kBorderKinds))];
    // Joins one of 8, 16 and 32 with one of 1, 2 and 4, so both groups of bits have a value.
    record.alignment = (8 << pick(3)) | (1 << pick(3));
    record.padding = {float(pick(5)), float(pick(5)), float(pick(5)), float(pick(5))};
    // Heights range from 15 to 34 and widths from 40 to 79, around the 20 by 60 of the drawing, so
    // cells both shrink and grow.
    record.row_height = 15 + float(pick(20));
    record.column_width = 40 + float(pick(40));
    record.distribute_rows = record.distribute_columns = pick(3) == 0;
    record.text_format.mask = pdf::text_format::kFontSize;
    record.text_format.font_size = 7 + float(pick(6));
    SCOPED_TRACE(testing::Message() << "step " << i << ", command " << std::hex << record.mask);
    bool succeeded = true;
    // About a quarter of the steps type instead of running the command. The unit may belong to a
    // merged cell that begins elsewhere, so the covering cell is looked up.
    if (pick(4) == 0 && session.table().CellCovering(row, column)) {
      record.mask = 0;  // typing
      const TableCellPtr cell = session.table().CellCovering(row, column);
      // The group makes one undo step of both changes. Without it, a single undo below would take
      // back just a part of what was recorded as one state.
      session.editor.BeginUndoGroup();  // the row may grow for the caret already
      session.editor.PlaceCaretInTable(&session.table(), cell->GetRect().Center());
      session.manager().OnText(&session.view, u"Zebu ");
      session.editor.EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/false);
    } else {
      succeeded = session.editor.ExecuteCommand(&session.table(), record, &session.view);
    }
    // There are no cells left to check or to edit, so the deletion is taken back at once and
    // compared with the last state. Nothing is recorded, which keeps the lists in step with the
    // undo stack.
    if (session.table().IsRemoved()) {  // all of its rows, or columns
      ASSERT_TRUE(session.undo.Undo());
      // The result is not needed. The call precedes the reading of the cells here because it also
      // did so when the state was recorded.
      session.ContentAtRest();
      ASSERT_EQ(CellsOf(session), cells.back());
      ASSERT_TRUE(IsSameContent(session.ContentAtRest(), contents.back()));
      continue;
    }
    ASSERT_TRUE(session.table().IsWhole());
    // Collects contents over the whole table, so an insertion fails as soon as a second cell, or
    // the same one twice, lists a content.
    std::set<const CJXQPDF_EditHandle*> owned;
    session.table().ForEachCell([&](const TableCellPtr& cell) {
      for (const auto& content : cell->GetContents()) {
        EXPECT_TRUE(owned.insert(content.get()).second);
        // The way back from a content to its cell has to agree with the list of the cell.
        EXPECT_EQ(session.table().CellOf(*content), cell);
        const CJXQ_FloatRect rect = cell->GetRect(), inner = content->GetBoundingRect(/*with_owner=*/false);
        // Bottom, top and left may stick out by 0.1 at most, which leaves room for rounding. The
        // right edge is not compared.
        EXPECT_GE(inner.bottom, rect.bottom - 0.1f);
        EXPECT_LE(inner.top, rect.top + 0.1f);
        EXPECT_GE(inner.left, rect.left - 0.1f);
      }
    });
    // Whichever text was left last may lie above the others.
    session.ContentAtRest();
    std::string now = CellsOf(session), content = session.ContentAtRest();
    // A command that reports failure must leave the page as it was. It adds no state, because the
    // undo loop below expects one step for each entry.
    if (!succeeded) {
      ASSERT_TRUE(IsSameContent(content, contents.back()));
      continue;
    }
    contents.push_back(std::move(content));
    done.push_back(record.mask);
    cells.push_back(std::move(now));
  }
  size_t at = contents.size() - 1;
  // The number names the state that was reached. Going back to state 4 undid command 5, so the
  // flag adds one to the index; doing it again reached state 4 by command 4 itself.
  const auto expect_state = [&](const char* what, bool is_back) {
    SCOPED_TRACE(testing::Message() << what << " to step " << at << ", by command " << std::hex
                                    << done[std::min(at + is_back, done.size() - 1)]);
    session.ContentAtRest();
    ASSERT_EQ(CellsOf(session), cells[at]);
    const std::string content = session.ContentAtRest();
    ASSERT_TRUE(IsSameContent(content, contents[at])) << content << "\ninstead of\n" << contents[at];
  };
  // A fatal assertion inside the lambda leaves just the lambda, so the loop has to ask for
  // failures itself. Otherwise one wrong state would be followed by a long row of others.
  while (at > 0 && !testing::Test::HasFatalFailure()) {
    ASSERT_TRUE(session.undo.Undo());
    --at;
    expect_state("back", true);
  }
  // Starts from the first state again and must arrive at the last one, which shows that taking
  // back lost nothing that is needed to repeat a step.
  while (at + 1 < contents.size() && !testing::Test::HasFatalFailure()) {
    ASSERT_TRUE(session.undo.Redo());
    ++at;
    expect_state("again", false);
  }
}

TEST(TableEditor, AnyCommandsCanBeTakenBackStepByStep) {
  for (const unsigned seed : test::RandomSeeds("RANDOM_TABLES", 24)) {
    // Fatal failures in the helper end the helper alone. This stops the remaining seeds.
    if (HasFatalFailure()) break;
    SCOPED_TRACE(testing::Message() << "seed " << seed);
    EditAtRandom(seed, /*step_count=*/100);
  }
  // A seed and just enough steps for a situation that chance seldom brings about. They hold for
  // the present order and number of draws in the helper: one more or one fewer pick there and the
  // seeds lead elsewhere, without any test failing for it.
  struct RareCase {
    const char* what;
    unsigned seed;
    int step_count;
  };
  constexpr RareCase kRareCases[] = {
      {"joins texts that need not move for that", 1235, 20},
      {"types into an empty cell that grows", 1578, 36},
      {"joins texts whose font grows taller later", 2964, 37},
      {"the same, in another order", 1981, 40},
      {"types into a cell that is narrower than its paddings", 7841, 62},
      {"narrows a cell until a word has to be broken", 4885, 100},
      {"aligns a text that then needs more lines", 3355, 81},
      {"splits a cell with a word that is wider than the parts", 7937, 53},
      {"types into a row that is too low for a line", 3975, 100},
  };
  for (const RareCase& rare : kRareCases) {
    if (HasFatalFailure()) break;
    SCOPED_TRACE(rare.what);
    EditAtRandom(rare.seed, rare.step_count);
  }
}

TEST(TableEditor, WhatIsTakenBackIsShown) {
  // Typing and commands are both taken back here, and they should leave the focus in different
  // places.
  for (const bool is_typed : {false, true}) {
    SCOPED_TRACE(is_typed);
    TableSession session(TableSession::Drawn::Here, kTable);
    session.Select(1, 1, 1, 1);
    const TableCellPtr cell = session.table().CellAt(1, 1);
    if (is_typed) {
      session.editor.PlaceCaretInTable(&session.table(), cell->GetRect().Center());
      session.manager().OnText(&session.view, u"s");
    } else {
      TableCommandRecord record(command::kBackground);
      record.background = 0xFF;
      ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    }
    // With the focus gone and the repainted area emptied, whatever is found afterwards was caused
    // by the undo itself.
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    session.repainted = {};
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_TRUE(session.repainted.ContainsRect(cell->GetRect()));
    const CJXQPDF_EditHandle* const focus = session.manager().GetFocusHandle();
    // Typing returns to the text it changed, a cell command to the table as a whole.
    EXPECT_EQ(focus, is_typed ? cell->GetContents()[0].get() : &session.table());
  }
}

TEST(TableEditor, ATableThatLeavesThePageAgainIsRepainted) {
  TableSession session(TableSession::Drawn::Here, kTable);
  session.Select(1, 1, 1, 1);
  TableCommandRecord record(command::kBackground);
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  session.repainted = {};
  // The table was changed and has lost the focus. Starting to track it must repaint its full area,
  // not just the one cell that was coloured.
  ASSERT_TRUE(session.editor.BeginTrack(&session.table()));
  EXPECT_TRUE(session.repainted.ContainsRect(session.table().GetObjectRect()));
}

TEST(TableEditor, ARowKeepsTheCaretWhenItsHeightIsTakenBack) {
  TableSession session(TableSession::Drawn::Here, kTable);
  const TableCellPtr cell = session.table().CellAt(1, 1);
  session.editor.PlaceCaretInTable(&session.table(), cell->GetRect().Center());
  CJXQPDF_EditHandle* const text = session.manager().GetFocusHandle();
  ASSERT_TRUE(text && text->IsTextHandle());
  TableCommandRecord record(command::kRowHeight);
  // Asks for the height that the row has already, 20 units. This must leave no undo step, or the
  // user would take back something that changed nothing.
  record.row_height = session.table().CellAt(1, 1)->GetRect().Height();
  session.editor.ExecuteCommand(&session.table(), record, &session.view);
  EXPECT_FALSE(session.undo.Undo());  // it was as high before
  record.row_height = 40;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  ASSERT_TRUE(session.undo.Undo());
  // Compares pointers: the same text object has to keep the focus, not an equal one that was built
  // anew.
  EXPECT_EQ(session.manager().GetFocusHandle(), text);
}

TEST(TableEditor, ThePointerFindsTheTableFirst) {
  TableSession session(TableSession::Drawn::Here, kTable);
  session.manager().SetFocusHandle(nullptr);
  // Counted before the clicks, so that a click on the bare page which quietly starts an empty text
  // would show as one handle more.
  const size_t count = session.manager().GetRegistry().GetPageHandles(&session.view).size();
  session.Click({110, 135});  // in a cell, beside its text
  EXPECT_TRUE(session.manager().GetFocusHandle());
  session.Click({300, 400});  // on the bare page, where no text begins
  EXPECT_FALSE(session.manager().GetFocusHandle());
  EXPECT_EQ(session.manager().GetRegistry().GetPageHandles(&session.view).size(), count);
  // The right button selects the whole table even on the word at x 85, y 126.
  session.view.OnRButtonDown({87, 128}, 0);  // on text
  EXPECT_EQ(session.manager().GetFocusHandle(), &session.table());
}

// The bar that selects columns lies there, and shows only with the table.
TEST(TableEditor, AWordAboveTheTableIsNoPartOfIt) {
  TableSession session(TableSession::Drawn::Here,
                       std::string(kTable) + " BT /F1 9 Tf 20 165 Td (Places and years) Tj ET");
  // The word stands 5 units above the top border, where the selecting bar would catch the click if
  // the table had the focus. Clearing the focus first takes the bar away.
  session.manager().SetFocusHandle(nullptr);
  session.Click({40, 168});
  ASSERT_TRUE(session.manager().GetFocusHandle());
  EXPECT_TRUE(session.manager().GetFocusHandle()->IsTextHandle());
}

TEST(TableEditor, ACentredTextIsTypedIntoWhereItWasClicked) {
  TableSession session(TableSession::Drawn::Here,
                       "20 100 m 220 100 l 20 120 m 220 120 l 20 140 m 220 140 l 20 100 m 20 140 l 120 100 m "
                       "120 140 l 220 100 m 220 140 l S BT /F1 10 Tf 46.4 106 Td (Bald eagle) Tj 100 0 Td "
                       "(Bald eagle) Tj -100 20 Td (Bald eagle) Tj 100 0 Td (Bald eagle) Tj ET");
  // The lower left text begins at 46.4, which is 26.4 units from the border of a column 100 units
  // wide. The click at 47 is just behind that start, so the caret belongs before the first letter.
  session.Click({47, 110});
  session.manager().OnText(&session.view, u"x");
  EXPECT_EQ(session.TextAt(1, 0), "xBald eagle|");
}

TEST(TableEditor, WhatAFieldDrawsIsNoPartOfItsCell) {
  constexpr std::string_view kFont =
      "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
  std::string table = kTable;
  // The form field covers x 95 to 125 and y 103 to 117, inside the cell of row 2 and column 1.
  // With the word removed, what the field draws would be the sole visible content there.
  table.replace(table.find("Rome"), 4, " ");  // the field is there
  test::PdfBuilder pdf;
  const std::string look = pdf.AddStream("/Type/XObject/Subtype/Form/BBox[0 0 30 14]" + std::string(kFont),
                                         "1 0 0 rg 0 0 30 14 re f 0 g BT /F1 9 Tf 3 4 Td (Ulm) Tj ET");
  pdf.AddPage(table, std::string(kFont) +
                         "/Annots[<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/F 4"
                         "/Rect[95 103 125 117]/AP<</N " +
                         look + ">>>>]");
  test::EditSession session(test::EditSession::File{pdf.Build()});
  CPDFSDK_LrSectionMerge merge;
  ASSERT_TRUE(merge.Merge(&session.page(), pdf::merge_mode::kBlocks));
  ASSERT_EQ(merge.GetSectionRecords().size(), 1u);
  for (const auto& row : merge.GetSectionRecords().front().rows) {
    for (const MergeTableCell& cell : row) {
      // The appearance of the field holds a fill and a text, so it could slip in as content or as
      // background. Objects that the page itself owns have an index on the page; those inside the
      // field do not.
      for (const auto* const objects : {&cell.objects, &cell.background_objects}) {
        for (const CJXQPDF_PageObject* const object : *objects)
          EXPECT_TRUE(session.page().GetObjectIndex(object));
      }
    }
  }
}

TEST(TableEditor, AWatermarkIsInNoCell) {
  // The large word is drawn before the table and runs across several cells. It must neither join
  // the text of a cell nor be cut up among them.
  TableSession session(TableSession::Drawn::Here,
                       "0.8 g BT /F1 30 Tf 30 108 Td (DRAFT) Tj ET " + std::string(kTable));
  EXPECT_EQ(session.TextAt(1, 1), "Kiel|");
}

// "00 11" for the cells that are selected.
std::string SelectedCells(TableSession& session) {
  std::string cells;
  for (const TableCellPtr& cell : session.table().SelectedCells())
    cells += (cells.empty() ? "" : " ") + std::to_string(cell->row) + std::to_string(cell->column);
  return cells;
}

TEST(TableEditor, TheBarsSelectWholeLines) {
  TableSession session(TableSession::Drawn::Here, kTable);
  // The grips are computed as for an unturned page, to learn where the bars lie without fixed
  // coordinates.
  const editors::TableGrips grips(session.table().GetObjectRect(), 1, 0);
  const float above = grips.ColumnBar().Center().y, beside = grips.RowBar().Center().x;
  // The x of 125 is in column 1. The merged cell begins in column 0 but reaches into column 1, so
  // it is selected as well.
  session.Click({125, above});  // the cell below covers two columns
  EXPECT_EQ(SelectedCells(session), "00 11 21");
  // The pointer leaves the bar sideways on its way down. The selection still follows its height,
  // from row 0 at y 150 to row 2 at y 110.
  session.Drag({beside, 150}, {beside - 40, 110});
  EXPECT_EQ(SelectedCells(session), "00 02 10 11 12 20 21 22");
  session.view.OnLButtonDown({beside, 110}, 0);
  // Goes up to row 0 and back to row 1. Row 0 must drop out again, and the cells are listed from
  // the row where the drag began, hence row 2 first.
  for (const float y : {150, 130}) session.view.OnMouseMove({beside, y}, 0);
  session.view.OnLButtonUp({beside, 130}, 0);
  EXPECT_EQ(SelectedCells(session), "20 21 22 10 11 12");
}

TEST(TableEditor, TheBarsSelectWhatIsShownAsALineOnATurnedPage) {
  for (const int rotate : {90, 270}) {
    SCOPED_TRACE(rotate);
    TableSession session({{"A", "B", "C"}, {"D", "E", "F"}}, rotate);
    const editors::TableGrips grips(session.table().GetObjectRect(), 1, static_cast<float>(rotate));
    const CJXQ_PointF on_last_column = session.table().CellAt(0, 2)->GetRect().Center();
    const CJXQ_PointF on_last_row = session.table().CellAt(1, 0)->GetRect().Center();
    // On a page turned by a quarter, a column of the table is seen as a row. The bar for rows
    // therefore selects cells of column 2, and the bar for columns those of row 1.
    session.Click({on_last_column.x, grips.RowBar().Center().y});
    EXPECT_EQ(SelectedCells(session), "02 12");
    session.Click({grips.ColumnBar().Center().x, on_last_row.y});
    EXPECT_EQ(SelectedCells(session), "10 11 12");
  }
}

TEST(TableEditor, ARowIsDeletedAloneAlsoIfTheTableWasSelectedBefore) {
  TableSession session({{"A", "B"}, {"C", "D"}});
  const editors::TableGrips grips(session.table().GetObjectRect(), 1, 0);
  // Selects the whole table first. If that selection outlived the click on the bar, the delete key
  // would remove the table instead of its first row.
  session.Click(grips.MoveGrip(false).Center());
  session.Click({grips.RowBar().Center().x, session.table().CellAt(0, 0)->GetRect().Center().y});
  session.view.OnKeyDown(pdf::key::kDelete, 0);
  EXPECT_EQ(session.TextAt(0, 0), "C|");
  EXPECT_FALSE(session.table().IsRemoved());
}

TEST(TableEditor, TextIsPastedWhileCellsAreSelected) {
  test::WithClipboard<TableSession> session(TableSession::Drawn::Here, kTable);
  session.text = u"Zebu";
  session.Select(1, 0, 1, 1);
  const size_t count = session.manager().GetRegistry().GetPageHandles(&session.view).size();
  session.manager().OnKeyDown(&session.view, 'V', pdf::kCtrlKey);
  // The pasted text becomes one new handle on the page, although the focus is on cells and not on
  // a text.
  EXPECT_EQ(session.manager().GetRegistry().GetPageHandles(&session.view).size(), count + 1);
}

TEST(TableEditor, APastedTableHoldsWhatLiesInIt) {
  test::WithClipboard<TableSession> session(TableSession::Drawn::Here, kTable);
  const EditHandleRegistry& registry = session.manager().GetRegistry();
  // This handle lies in no table, so the lookup is known to say no before it is asked about the
  // pasted one.
  EXPECT_FALSE(registry.FindTableContaining(&session.view, *registry.GetPageHandles(&session.view).back()));
  ASSERT_TRUE(session.manager().GetClipboard().Copy(session.table()));
  session.manager().SetFocusHandle(nullptr);
  ASSERT_TRUE(session.manager().GetClipboard().Paste(session.view, {300, 500}, /*plain_text=*/false));
  auto* const pasted = dynamic_cast<CJXQPDF_TableEditHandle*>(session.manager().GetFocusHandle());
  ASSERT_TRUE(pasted);
  // The original table holds the same words, so the lookup has to tell the two apart and return
  // the pasted one.
  EXPECT_EQ(registry.FindTableContaining(&session.view, *pasted->CellAt(1, 0)->GetContents().front()),
            pasted);
}

// Tops that were computed differ by rounding.
TEST(TableEditor, ContentsOfOneLineStandFromLeftToRight) {
  TableSession session(TableSession::Drawn::Here,
                       std::string(kTable) + " 250 20 20 20.00005 re f 220 20 20 20 re f");
  CJXQPDF_TableDataCell cell;
  for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view)) {
    // The table ends at x 200, so this picks just the two added squares. Their tops are 40.00005
    // and 40, and the one further right is drawn first and a trifle higher: an exact comparison of
    // tops would put it first.
    if (handle->IsPathHandle() && handle->GetObjectRect().left > 200) cell.AddContent(*handle);
  }
  cell.SortContentObjects();
  ASSERT_EQ(cell.GetContents().size(), 2u);
  EXPECT_NEAR(cell.GetContents()[0]->GetObjectRect().left, 220, 0.1);
}

// The tools for shapes work there, while text shares those of the table.
TEST(TableEditor, AShapeInACellIsSelectedAsAShape) {
  TableSession session(TableSession::Drawn::Here, std::string(kTable) + " 70 25 20 20 re f");
  const std::shared_ptr<CJXQPDF_EditHandle> text = session.table().CellAt(1, 0)->GetContents().front();
  session.manager().SetFocusHandle(text.get());
  EXPECT_EQ(session.selected, pdf::SelectionKind::Table);
  for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view)) {
    if (!handle->IsPathHandle()) continue;
    // The square lies below the table. Giving it the owner of a cell's text makes it a content of
    // that cell without any drawing inside the grid.
    handle->owner = text->owner;
    session.manager().SetFocusHandle(handle.get());
    EXPECT_EQ(session.selected, pdf::SelectionKind::Path);
  }
}

TEST(TableEditor, ACutTableIsNotReportedAsDeleted) {
  TableSession session(TableSession::Drawn::Here, kTable);
  session.editor.SelectHandle(&session.table(), true);
  ASSERT_TRUE(session.manager().GetClipboard().Cut(session.table()));
  // One report is expected for the whole cut. A second one for the removal that is part of it
  // would count the action twice.
  EXPECT_EQ(session.reports, std::vector<std::string>{"CutTable"});
  EXPECT_EQ(session.copied_area, session.table().GetObjectRect());
}

TEST(TableEditor, NothingIsTakenBackOnceThePageWasClosed) {
  TableSession session(TableSession::Drawn::Here, kTable);
  session.Select(0, 0, 2, 2);
  TableCommandRecord record(command::kBackground);
  record.background = 0xFF;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
  // The undo steps refer to objects of the page, so releasing it has to empty both directions.
  session.manager().ReleasePage(&session.view);
  EXPECT_FALSE(session.undo.Undo());
  EXPECT_FALSE(session.undo.Redo());
}

}  // namespace
