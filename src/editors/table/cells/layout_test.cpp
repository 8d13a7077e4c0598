/*
 * Checks how table cells are bordered, merged and split, and where their contents go when cells
 * are typed into, resized or aligned. A session is built from rows of strings or from page content
 * drawn in the test, and is then changed through its editor, or through the manager as typing
 * would do. The results are read as border masks, as the text of a cell, as boxes of its contents
 * or as objects of the page. Since y grows upwards, a text that moves down gets a smaller y.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <optional>
#include <sstream>

#include "editors/section/section_edit.h"
#include "editors/table/cells/border_commands.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/cells/merge_cells.h"
#include "editors/table/table_change.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "testing/table_session.h"

namespace {

using base::Side;
using editors::Undoable;

// The borders that show, unit by unit: 1 left, 2 bottom, 4 right, 8 top.
std::vector<std::vector<int>> Borders(test::TableSession& session) {
  std::vector<std::vector<int>> masks;
  for (const TableBorderGrid::Row& row : session.table().grid.rows) {
    masks.emplace_back();
    // A unit inside a merged cell has a mask of its own, with just the borders at the edge of that
    // cell.
    for (const TableGridRecord& unit : row) masks.back().push_back(unit.GetShownMask());
  }
  return masks;
}

// Each case starts from a new table with all borders, since a kind that is shown already is hidden
// by the call. Neighbours share a border, so a change also shows in the mask beside it. In the
// second case kNone leaves A at 11, without its right side, and B and C at 0; kLeft then gives B 1
// and A 15 again, while E and F stay at 7, without their tops.
TEST(TableBorders, ChangeOnBothSidesAndAreHiddenTheSecondTime) {
  using Masks = std::vector<std::vector<int>>;
  enum {
    kNone = 0,
    kLeft = 1,
    kRight = 4,
    kOutside = 16,
    kInsideVertical = 64,
    kInsideHorizontal = 128,
    kAll = 255
  };
  struct Case {
    const char* what;
    std::vector<int> kinds;  // one after the other
    std::array<int, 4> selection;
    Masks masks;
  };
  const Case cases[] = {
      {"none", {kNone}, {0, 0, 1, 2}, {{0, 0, 0}, {0, 0, 0}}},
      {"left of two cells", {kNone, kLeft}, {0, 1, 0, 2}, {{15, 1, 0}, {15, 7, 7}}},
      {"hidden again", {kLeft}, {0, 1, 0, 2}, {{11, 14, 15}, {15, 15, 15}}},
      {"outside", {kNone, kOutside}, {0, 0, 1, 2}, {{9, 8, 12}, {3, 2, 6}}},
      {"between columns", {kNone, kInsideVertical}, {0, 0, 1, 2}, {{4, 5, 1}, {4, 5, 1}}},
      {"between rows", {kInsideHorizontal}, {0, 0, 1, 2}, {{13, 13, 13}, {7, 7, 7}}},
      {"all are shown, so all go", {kAll}, {0, 0, 0, 0}, {{0, 14, 15}, {7, 15, 15}}},
      {"all", {kNone, kAll}, {0, 0, 1, 2}, {{15, 15, 15}, {15, 15, 15}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TableSession session({{"A", "B", "C"}, {"D", "E", "F"}});
    session.Select(c.selection[0], c.selection[1], c.selection[2], c.selection[3]);
    for (const int kind : c.kinds) EXPECT_TRUE(session.editor.borders().SetBorders(&session.table(), kind));
    EXPECT_EQ(Borders(session), c.masks);
  }
  test::TableSession session({{"A", "B"}, {"C", "D"}});
  EXPECT_FALSE(session.editor.borders().SetBorders(&session.table(), 3));
}

TEST(TableCells, MergedCellsHaveOneTextAndSplitIntoUnits) {
  test::TableSession session({{"a long line", "5", "x"}, {"three", "", "y"}});
  session.Select(0, 0, 1, 1);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), Undoable::Yes));
  EXPECT_EQ(session.table().CellCount(), 3);
  // The texts are joined row by row, each in a line of its own, and the empty cell adds no line.
  EXPECT_EQ(session.TextAt(0, 0), "a long line\r\n5\r\nthree|");
  // The four units of the merged cell show its outline only: 9 is left and top, 12 top and right,
  // 3 left and bottom, 6 bottom and right.
  EXPECT_EQ(Borders(session), (std::vector<std::vector<int>>{{9, 12, 15}, {3, 6, 15}}));
  ASSERT_TRUE(session.editor.merging().SplitCell(&session.table(), Undoable::Yes));
  EXPECT_EQ(session.table().CellCount(), 6);
  EXPECT_TRUE(session.table().IsWhole());
  EXPECT_EQ(session.TextAt(0, 0), "a long line\r\n5\r\nthree|");
  EXPECT_EQ(session.TextAt(1, 1), "");
  EXPECT_EQ(Borders(session), (std::vector<std::vector<int>>{{15, 15, 15}, {15, 15, 15}}));
  // A single unit cannot be split, nor can cells be merged that do not fill a rectangle.
  EXPECT_FALSE(session.editor.merging().SplitCell(&session.table(), Undoable::Yes));
  session.Select(0, 0, 0, 0);
  // With (0, 1) and (1, 0) left out, the two cells touch at a corner and fill no rectangle.
  session.table().SelectCellAt(1, 1);
  EXPECT_FALSE(session.editor.merging().MergeCell(&session.table(), Undoable::Yes));
}

// Twelve units become 9 cells when the first row is merged and 8 when G and K are. The block takes
// the middle of that row, F, and the upper half of the merged pair. What is left is the block, a
// cell at each end of the first row, E and H, and four cells in the last row, which makes 9.
TEST(TableCells, ABlockIsCutOutOfTheCellsAroundIt) {
  test::TableSession session({{"A", "B", "C", "D"}, {"E", "F", "G", "H"}, {"I", "J", "K", "L"}});
  session.Select(0, 0, 0, 3);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), Undoable::Yes));
  session.Select(1, 2, 2, 2);
  ASSERT_TRUE(session.editor.merging().MergeCell(&session.table(), Undoable::Yes));
  TableChange change(session.editor, &session.table());
  const TableCellPtr block =
      session.editor.merging().PrepareCellBlock(session.table(), 0, 1, 2, 2, Undoable::Yes);
  change.Done();
  ASSERT_TRUE(block);
  EXPECT_EQ((std::array{block->row, block->column, block->row_span, block->column_span}),
            (std::array{0, 1, 2, 2}));
  EXPECT_TRUE(session.table().IsWhole());
  EXPECT_EQ(session.table().CellCount(), 9);
}

// A picture of 40 by 20 in a cell of 99 by 59, and texts of 10 points.
TEST(TableCells, ContentsLieBelowEachOtherOrBesideAPicture) {
  struct Case {
    const char* what;
    CJXQ_FloatRect area;
    int alignment;
    std::string text;
    CJXQ_FloatRect picture, text_box;  // the latter where its words begin and end
  };
  constexpr int kTopLeft = 9, kBottomRight = 36;
  // Beside the picture 60 points are left in the first area, enough for a short text. In the
  // second only 20 are left, so the text goes below, 22 high in two lines. The third area is half
  // as wide as the picture, which shrinks to 20 by 10 and keeps its proportions.
  const Case cases[] = {
      {"beside", {50, 150, 600, 660}, kTopLeft, "ab", {50, 90, 640, 660}, {90, 101, 650, 660}},
      {"below", {50, 110, 600, 660}, kTopLeft, "some more words", {50, 90, 640, 660}, {50, 100, 618, 640}},
      {"smaller", {50, 70, 600, 660}, kTopLeft, "", {50, 70, 650, 660}, {}},
      {"in the other corner", {50, 150, 600, 660}, kBottomRight, "", {110, 150, 600, 620}, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string words = c.text.empty() ? "" : "BT /F1 10 Tf 60 640 Td (" + c.text + ") Tj ET";
    test::TableSession session(test::TableSession::Drawn::Here,
                               "50 600 100 60 re S 150 600 100 60 re S BT /F1 10 Tf 155 630 Td (x) Tj ET "
                               "q 40 0 0 20 60 610 cm BI /W 1 /H 1 /BPC 8 /CS /G ID a EI Q " +
                                   words);
    CJXQPDF_TableDataCell& cell = *session.table().CellAt(0, 0);
    // The handles stay registered but leave the cell, so that the test can add them in an order of
    // its own, the picture before the text.
    cell.ClearObjects();
    const auto handles = session.manager().GetRegistry().GetPageHandles(&session.view);
    CJXQPDF_EditHandle *picture = nullptr, *text = nullptr;
    for (const auto& handle : handles) {
      if (handle->IsImageHandle()) picture = handle.get();
      if (handle->IsTextHandle() && handle->GetObjectRect().left < 100) text = handle.get();
    }
    ASSERT_TRUE(picture);
    session.editor.AddContent(session.table(), cell, *picture);
    if (text) session.editor.AddContent(session.table(), cell, *text);
    cell.alignment = c.alignment;
    ASSERT_TRUE(session.editor.PlaceCellContent(cell, c.area, Undoable::No, /*keep_order=*/true));
    const auto expect_near = [](const CJXQ_FloatRect& rect, const CJXQ_FloatRect& expected) {
      EXPECT_NEAR(rect.left, expected.left, 1);
      EXPECT_NEAR(rect.right, expected.right, 1.5);
      EXPECT_NEAR(rect.bottom, expected.bottom, 1.5);
      EXPECT_NEAR(rect.top, expected.top, 1);
    };
    expect_near(picture->GetObjectRect(false), c.picture);
    if (text) expect_near(text->GetObjectRect(false), c.text_box);
  }
}

TEST(TableCells, APictureStaysOnItsShadow) {
  // The shadow lies 4 to the right of the picture and 3 below it, so both together are 44 wide.
  // They fit a cell of 100 as they are; in one of 22 both are halved, and the distances become 2
  // and 1.5.
  for (const auto& [width, scale] : {std::pair(100.0f, 1.0f), {22.0f, 0.5f}}) {
    SCOPED_TRACE(width);
    test::TableSession session(test::TableSession::Drawn::Here,
                               "50 600 100 60 re S 150 600 100 60 re S BT /F1 10 Tf 155 630 Td (x) Tj ET "
                               "q 40 0 0 20 64 607 cm BI /W 1 /H 1 /BPC 8 /CS /G ID a EI Q "
                               "q 40 0 0 20 60 610 cm BI /W 1 /H 1 /BPC 8 /CS /G ID z EI Q");
    CJXQPDF_TableDataCell& cell = *session.table().CellAt(0, 0);
    cell.ClearObjects();
    for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view))
      if (handle->IsImageHandle()) session.editor.AddContent(session.table(), cell, *handle);
    ASSERT_EQ(cell.GetContents().size(), 2u);
    cell.alignment = editors::cell_alignment::kLeft | editors::cell_alignment::kTop;
    session.editor.PlaceCellContent(cell, {50, 50 + width, 600, 660}, Undoable::No);
    CJXQ_FloatRect picture = cell.GetContents()[0]->GetObjectRect(false);
    CJXQ_FloatRect shadow = cell.GetContents()[1]->GetObjectRect(false);
    // The order of the contents is not taken for granted: the picture is the one further left.
    if (shadow.left < picture.left) std::swap(picture, shadow);
    EXPECT_NEAR(picture.left, 50, 0.1);
    EXPECT_NEAR(picture.top, 660, 0.1);
    EXPECT_NEAR(shadow.left, 50 + 4 * scale, 0.1);
    EXPECT_NEAR(shadow.top, 660 - 3 * scale, 0.1);
  }
}

TEST(TableCells, ASingleLineIsAlignedAsItsCell) {
  test::TableSession session({{"A", "B"}, {"C", "D"}});
  CJXQPDF_TableDataCell& cell = *session.table().CellAt(0, 0);
  cell.alignment = editors::cell_alignment::kRight | editors::cell_alignment::kTop;
  CJXQ_FloatRect area = cell.GetRect();
  // The area is 50 wider than the cell, so a text that stayed where it was would miss the right
  // edge.
  area.right += 50;
  session.editor.PlaceCellContent(cell, area, Undoable::No);
  EXPECT_NEAR(cell.GetContentBounds().right, area.right, 0.1);
  EXPECT_NEAR(cell.GetContentBounds().top, area.top, 0.1);
}

// Where this text begins.
std::optional<CJXQ_PointF> OriginOf(test::TableSession& session, std::u16string_view text) {
  // The object must hold this text and no more, so a line that was joined with others or broken
  // elsewhere is not found. The matrix gives the start of the baseline.
  for (const auto& object : session.page().GetObjects()) {
    if (!object->IsText() || object->AsText()->GetUnicodeText() != text) continue;
    const CJXQ_Matrix matrix = object->AsText()->GetTextMatrix();
    return CJXQ_PointF{matrix.e, matrix.f};
  }
  return {};
}

// Typing in the first cell makes its row, 40 high at first, grow. The two lines beside it must
// neither move nor be joined and broken anew: they begin at 53 + 60 = 113, with baselines at 628
// and 628 - 14 = 614, as drawn.
TEST(TableCells, TextsInARowThatGrowsKeepTheirLines) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 60 40 re S 110 600 90 40 re S 50 580 60 20 re S 110 580 90 20 re S "
      "BT /F1 10 Tf 53 628 Td (Tea) Tj 60 0 Td (Orr & Sons) Tj 0 -14 Td (of Cork) Tj ET "
      "BT /F1 10 Tf 53 588 Td (Silk) Tj 60 0 Td (Nobody) Tj ET");
  session.editor.PlaceCaretInTable(&session.table(), {55, 630});
  session.manager().OnText(&session.view, u"Two sacks and some more boxes of ");
  session.ContentAtRest();
  EXPECT_GT(session.table().CellAt(0, 0)->GetRect().Height(), 45);
  const std::optional<CJXQ_PointF> first = OriginOf(session, u"Orr & Sons"),
                                   second = OriginOf(session, u"of Cork");
  ASSERT_TRUE(first && second);
  EXPECT_NEAR(first->y, 628, 0.1);
  EXPECT_NEAR(second->x, 113, 0.1);
  EXPECT_NEAR(second->y, 614, 0.1);
}

// Cells of 100 by 40, from 50 on, with two lines in the first and one in that below.
TEST(TableCells, TextsOfSeveralLinesGoOnAsTheirCellIsAligned) {
  struct Case {
    const char* what;
    float first, second, below;  // where the lines begin
  };
  // In a cell from 50 to 150 the first line is 61.7 wide and the second 21.1. Centred around 100
  // they begin at 69.15 and 89.45; to the right both end at 146, which gives 84.3 and 124.9.
  const Case cases[] = {{"centred", 69.15f, 89.45f, 91.95f}, {"to the right", 84.3f, 124.9f, 129.9f}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::ostringstream content;
    content
        << "50 600 100 40 re S 150 600 60 40 re S 50 580 100 20 re S 150 580 60 20 re S BT /F1 10 Tf 1 0 0 1 "
        << c.first << " 628 Tm (Sold to a man) Tj 1 0 0 1 " << c.second << " 614 Tm (Cork) Tj 1 0 0 1 "
        << c.below << " 588 Tm (Silk) Tj 1 0 0 1 171 628 Tm (Tea) Tj 0 -40 Td (Oil) Tj ET";
    test::TableSession session(test::TableSession::Drawn::Here, content.str());
    session.editor.PlaceCaretInTable(&session.table(), {c.second + 20, 616});
    session.manager().OnText(&session.view, u" and all that is to be had");
    session.ContentAtRest();
    const std::optional<CJXQ_PointF> first = OriginOf(session, u"Sold to a man");
    ASSERT_TRUE(first);
    EXPECT_NEAR(first->x, c.first, 0.1);
    EXPECT_LT(session.table().CellAt(0, 0)->GetContentBounds().left, 65);  // which needs the whole cell
  }
}

// The column is 40 wide and the number grows from 5 to 13 characters. It has no place for a break,
// so the column must widen and push the next one beyond its old edge at 90.
TEST(TableCells, ANumberStaysWholeAndItsColumnGrows) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 40 20 re S 90 600 60 20 re S 50 565 40 35 re S 90 565 60 35 re S "
      "BT /F1 10 Tf 53 608 Td (1,234) Tj 40 0 Td (Tea) Tj -40 -20 Td (Paid) Tj 0 -14 Td "
      "(in May) Tj 40 14 Td (Oil) Tj ET");
  session.editor.PlaceCaretInTable(&session.table(), {77, 612});
  session.manager().OnText(&session.view, u",567,890");
  session.ContentAtRest();
  EXPECT_EQ(session.TextAt(0, 0), "1,234,567,890|");
  EXPECT_LT(session.table().CellAt(0, 0)->GetContentBounds().Height(), 15);  // one line
  EXPECT_TRUE(OriginOf(session, u"in May"));
  EXPECT_GT(session.table().CellAt(0, 1)->GetRect().left, 100);
}

// Spreadsheets write such a clip around each cell.
TEST(TableCells, TextWithAClipIsStillSeenInARowThatMovesOrGrows) {
  // The clip is on the text in the second row. A click at 687 types in the row above, which pushes
  // the clipped text down; one at 657 types in that text itself, whose row grows.
  for (const float click_y : {687, 657}) {
    SCOPED_TRACE(click_y);
    test::TableSession session(
        test::TableSession::Drawn::Here,
        "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S "
        "BT /F1 10 Tf 55 683 Td (First) Tj ET BT /F1 10 Tf 155 683 Td (1) Tj ET "
        "q 50 640 100 30 re W n BT /F1 10 Tf 55 653 Td (Some words that are too long for their cell) Tj ET Q "
        "BT /F1 10 Tf 155 653 Td (2) Tj ET");
    ASSERT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {56, click_y}));
    ASSERT_TRUE(
        session.manager().OnText(&session.view, u"Words that need more lines than there were so far "));
    session.ContentAtRest();
    size_t letters = 0;
    for (const auto& object : session.page().GetObjects()) {
      if (!object->IsText()) continue;
      letters += object->AsText()->GetUnicodeText().size();
      const CJXQ_FloatRect text = object->GetPaintedBox();
      EXPECT_GT(text.left, 54) << "the margin";
      // A text without a clip cannot be cut off. Where there is one, it must reach beyond the text
      // at top and bottom, so it has to move and grow with the row.
      if (object->clip_path.IsNull()) continue;
      const CJXQ_FloatRect clip = object->clip_path.GetClipBox();
      EXPECT_TRUE(clip.bottom < text.bottom && text.top < clip.top);
    }
    // The typed text has 50 characters and the clipped one 43, with spaces, and the rest of the
    // table 7, so more than 90 needs both.
    EXPECT_GT(letters, 90u);
  }
}

// The cell gives the text more room than its lines had.
TEST(TableCells, OnlyTheSelectedLineIsReplaced) {
  // The click at 674 meets the second line, whose baseline is at 683 - 12 = 671. Home and End must
  // keep to the line as drawn, or the first one would be replaced as well. The x follows after a
  // space, as the two lines are one paragraph.
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 640 200 60 re S 250 640 100 60 re S BT /F1 10 Tf 55 683 Td (Some words that go on) "
      "Tj 0 -12 Td (in a second line) Tj ET "
      "BT /F1 10 Tf 255 683 Td (Beside) Tj ET");
  ASSERT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {70, 674}));
  session.manager().OnKeyDown(&session.view, pdf::key::kHome, 0);
  session.manager().OnKeyDown(&session.view, pdf::key::kEnd, pdf::kShiftKey);
  ASSERT_TRUE(session.manager().OnText(&session.view, u"x"));
  EXPECT_EQ(session.TextAt(0, 0), "Some words that go on x|");
}

// The label on the right is typed into until it is wider than its box of 36 points. It must
// neither be broken nor move what lies around it.
TEST(TableCells, ALongWordInALabelStaysWholeAndLeavesTheOthersWhereTheyAre) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 100 80 re S 150 600 180 80 re S 50 520 100 80 re S 150 520 180 80 re S BT /F1 10 Tf "
      "60 660 Td (what is done) Tj 0 -12 Td (in this phase) Tj 100 12 Td (beside) Tj 0 -80 Td (across) Tj "
      "-100 0 Td (below) Tj ET "
      "0.8 0.9 1 rg 60 620 36 13 re B 104 620 36 13 re B 60 604 70 13 re B 0 g "
      "BT /F1 8 Tf 64 624 Td (tests) Tj 44 0 Td (tools) Tj -44 -16 Td (requirements) Tj ET");
  const std::string first = session.ContentAtRest();
  ASSERT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {124, 627}));
  session.manager().OnText(&session.view, u"mithsandmasons");
  // A bar follows each content, with nothing before it for a drawing: seven bars stand for four
  // texts and three boxes.
  EXPECT_EQ(session.TextAt(0, 0), "what is done in this phase|||tests|toolsmithsandmasons||requirements|");
  std::vector<float> bottoms;
  for (const auto& text : session.table().CellAt(0, 0)->GetContents()) {
    if (text->IsTextHandle()) bottoms.push_back(std::round(text->GetBoundingRect(false).bottom));
  }
  // These are the bottoms as drawn: the baselines of the labels are at 624, 624 and 608, and their
  // boxes reach 2 below. A label broken into two lines would end lower than 622.
  EXPECT_EQ(bottoms, (std::vector<float>{645, 622, 622, 606}));
  session.ExpectUndoAndRedo(first);
}

// The boxes are filled but have no outline here, and the typing goes into the text above them. It
// needs a third line, 12 below the second, so the labels move down by 12: from 624 to 612 and from
// 608 to 596.
TEST(TableCells, LabelsOnAGroundMakeRoomForTheTextAboveThem) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 100 80 re S 150 600 180 80 re S 50 520 100 80 re S 150 520 180 80 re S BT /F1 10 Tf "
      "60 660 Td (what is done) Tj 0 -12 Td (in this phase) Tj 100 12 Td (beside) Tj 0 -80 Td (across) Tj "
      "-100 0 Td (below) Tj ET "
      "0.8 0.9 1 rg 60 620 36 13 re f 104 620 36 13 re f 60 604 70 13 re f 0 g "
      "BT /F1 8 Tf 64 624 Td (tests) Tj 44 0 Td (tools) Tj -44 -16 Td (requirements) Tj ET");
  ASSERT_TRUE(session.editor.PlaceCaretInTable(&session.table(), {114, 651}));
  session.manager().OnText(&session.view, u" of all work");
  session.ContentAtRest();
  std::vector<float> heights;
  for (const std::u16string_view label : {u"tests", u"tools", u"requirements"}) {
    const std::optional<CJXQ_PointF> place = OriginOf(session, label);
    ASSERT_TRUE(place);
    heights.push_back(std::round(place->y));
  }
  EXPECT_EQ(heights, (std::vector<float>{612, 612, 596}));
}

// The click and the keys select the first of two lines, and the alignment must still reach both
// paragraphs.
TEST(TableCells, AllLinesAreAlignedWhileOneIsSelected) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 60 40 re S 110 600 60 40 re S BT /F1 10 Tf 53 628 Td (Sum) Tj 0 -14 Td (105) Tj 60 14 Td (Tea) "
      "Tj ET");
  session.editor.PlaceCaretInTable(&session.table(), {62, 631});
  session.manager().OnKeyDown(&session.view, pdf::key::kHome, 0);
  session.manager().OnKeyDown(&session.view, pdf::key::kEnd, pdf::kShiftKey);
  CJXQPDF_EditHandle& text = *session.table().CellAt(0, 0)->GetContents().front();
  editors::AlignParagraphs(text, editors::cell_alignment::kRight, Undoable::Yes);
  const CJXQPDF_PageSectionEdit& section = *editors::SectionOf(text);
  ASSERT_GT(section.GetSectionCount(), 1);
  for (int i = 0; i < section.GetSectionCount(); ++i)
    EXPECT_EQ(section.GetAlignmentAt({i, 0, 0}), pdf::TextAlignment::Right) << i;
  // AlignParagraphs selects everything for a while, so this shows that the selection was put back.
  EXPECT_EQ(section.GetSelectedText(), u"Sum");
}

// They are no paragraphs below each other.
TEST(TableCells, TextsOfOneLineStayBesideEachOther) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 600 200 60 re S 250 600 100 60 re S BT /F1 10 Tf 55 640 Td (Name) Tj 200 0 Td "
      "(Alder) Tj ET");
  CJXQPDF_TableDataCell &cell = *session.table().CellAt(0, 0), &next = *session.table().CellAt(0, 1);
  const auto text = cell.GetContents().front(), beside = next.GetContents().front();
  // The second text goes from its cell to the first one and from 255 to 155, into the line of the
  // other. It leaves its old cell before it is added, so that it is not in two cells at once.
  next.RemoveContent(*beside);
  session.editor.AddContent(session.table(), cell, *beside);
  session.editor.MoveHandleBy(*beside, {-100, 0}, Undoable::No);
  const CJXQ_FloatRect place = beside->GetBoundingRect(/*with_owner=*/false);
  session.editor.PlaceCaretInTable(&session.table(), {56, 643});
  session.manager().OnText(&session.view, u"Whatever else is known, and the ");
  const CJXQ_FloatRect typed = text->GetBoundingRect(/*with_owner=*/false),
                       now = beside->GetBoundingRect(/*with_owner=*/false);
  EXPECT_GT(typed.Height(), 15);  // in two lines
  // The typed text begins at 55 and must be broken before 155, where the other text stands, though
  // its cell goes on to 250.
  EXPECT_LT(typed.right, place.left + 0.1f);
  EXPECT_NEAR(now.left, place.left, 0.1);
  EXPECT_NEAR(now.top, place.top, 0.1);
}

TEST(TableCells, ADrawingAndItsLabelsStayTogether) {
  test::TableSession session(test::TableSession::Drawn::Here,
                             "50 600 100 60 re S 150 600 100 60 re S BT /F1 10 Tf 155 630 Td (x) Tj ET "
                             "BT /F1 10 Tf 75 640 Td (ab) Tj ET 60 610 30 10 re f");
  CJXQPDF_TableDataCell& cell = *session.table().CellAt(0, 0);
  cell.ClearObjects();
  CJXQPDF_EditHandle *drawing = nullptr, *text = nullptr;
  for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view)) {
    const CJXQ_FloatRect rect = handle->GetObjectRect();
    // Leaves out whatever is wider than 50, such as the table, and the x in the second cell; what
    // remains is the drawing and its label.
    if (rect.Width() > 50 || rect.left > 100) continue;
    (handle->IsTextHandle() ? text : drawing) = handle.get();
  }
  ASSERT_TRUE(drawing && text);
  session.editor.AddContent(session.table(), cell, *drawing);
  session.editor.AddContent(session.table(), cell, *text);
  const auto offset = [&] {
    const CJXQ_FloatRect a = drawing->GetObjectRect(false), b = text->GetObjectRect(false);
    return CJXQ_PointF{b.left - a.left, b.bottom - a.bottom};
  };
  const CJXQ_PointF before = offset();
  // The two move as one group. Its right edge is that of the drawing, 90 against about 86 for the
  // text, and its top is that of the text, so each is checked where it touches the area.
  cell.alignment = editors::cell_alignment::kRight | editors::cell_alignment::kTop;
  session.editor.PlaceCellContent(cell, {50, 250, 500, 660}, Undoable::No);
  EXPECT_NEAR(offset().x, before.x, 0.1);
  EXPECT_NEAR(offset().y, before.y, 0.1);
  EXPECT_NEAR(drawing->GetObjectRect(false).right, 250, 1);
  EXPECT_NEAR(text->GetObjectRect(false).top, 660, 1);
}

// Such as the labels below what an invoice bills.
TEST(TableCells, TextsAboveADrawingAreBrokenInANarrowerCellAndMoveItDown) {
  test::TableSession session(test::TableSession::Drawn::Here,
                             "50 640 100 60 re S 150 640 100 60 re S 50 610 100 30 re S 150 610 100 30 re S "
                             ".9 .6 .9 rg 60 650 m 66 656 l "
                             "90 656 l 90 644 l 66 644 l h f 0 g BT /F1 10 Tf 55 681 Td (Elm and maple and) "
                             "Tj 100 0 Td (Birch) Tj -100 "
                             "-61 Td (Cedar) Tj 100 0 Td (Dogwood) Tj ET");
  const TableCellPtr cell = session.table().CellAt(0, 0);
  ASSERT_TRUE(cell->HasDrawings());
  const std::string first = session.ContentAtRest();
  // Moves the right edge of the column from 150 to 110. The text no longer fits in its line and
  // gets more of them, and the drawing has to give way below it and stay inside the cell.
  session.editor.lines().ResizeColumn(session.table(), 0, base::Side::Right, -40, Undoable::Yes);
  const CJXQ_FloatRect box = session.table().CellAt(0, 0)->GetRect();
  CJXQ_FloatRect text, drawing;
  for (const auto& content : session.table().CellAt(0, 0)->GetContents())
    (content->IsTextHandle() ? text : drawing) = content->GetBoundingRect(/*with_owner=*/false);
  EXPECT_LT(text.right, box.right);
  EXPECT_LE(drawing.top, text.bottom);
  EXPECT_GE(drawing.bottom, box.bottom - 0.1f);
  session.ExpectUndoAndRedo(first);
}

// Such as the printed box of a form that is drawn after all texts.
TEST(TableCells, ATextIsAlignedAboveWhatLiesThere) {
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 re S BT /F1 10 "
      "Tf 55 681 Td (Fir) Tj 100 0 Td (Birch) Tj -100 -30 Td (Cedar) Tj 100 0 Td (Dogwood) Tj "
      "ET 1 g 120 675 28 18 re f");
  session.Select(0, 0, 0, 0);
  // The box from 120 to 148 is painted last and would cover a text that is aligned to the right
  // edge at 150.
  TableCommandRecord align(editors::table_command::kAlignment);
  align.alignment = editors::cell_alignment::kRight;
  ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), align, &session.view));
  EXPECT_GT(session.table().CellAt(0, 0)->GetContentBounds().left, 120);
  const std::string content = session.ContentAtRest();
  // What comes later in the content is painted above, and the text was drawn before the box at
  // first.
  EXPECT_GT(content.find("(Fir)"), content.find("120 675 28 18 re"));
}

}  // namespace
