/*
 * Checks commands, clicks and typing in table cells by driving a whole editing session and reading
 * back sizes, texts, fonts and colours. Sessions are built afresh for the cases, either from a
 * grid of texts or from page content in PDF operators. In drawn pages y goes up, so the row with
 * the highest y is row 0. Characters and keys go to whatever has the focus, so a caret must be
 * placed before anything is typed. Tests of undo compare the content with a copy taken before the
 * first change.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "editors/table/lines/table_operations.h"
#include "editors/table/model/cell_margins.h"
#include "editors/table/table_commands.h"
#include "pdf/font/fonts/wingdings.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/table_session.h"

namespace {

using editors::Undoable;
namespace command = editors::table_command;
namespace cell_alignment = editors::cell_alignment;

// The middle cell is empty, so a click there starts a new text, while the other cells have one to
// edit.
const test::TableSession::Texts kTexts = {{"A", "B", "C"}, {"D", "", "F"}, {"G", "H", "I"}};

// Runs one command on a block of cells that starts at the top left, then checks that the table is
// still whole and that undo and redo lead back and forth.
TEST(TableCells, CommandsCanBeUndoneAndRedone) {
  struct Case {
    const char* what;
    int last_row, last_column;
    uint32_t bit;
    TableValues values;
  };
  const Case cases[] = {
      {"colour", 1, 1, command::kBackground, {.background = 0xFF0000}},
      {"no borders", 1, 1, command::kBorders, {.border_kind = 0}},
      {"right aligned", 0, 2, command::kAlignment, {.alignment = 33}},
      {"in the middle", 2, 2, command::kAlignment, {.alignment = 18}},
      {"paddings", 1, 1, command::kPadding, {.padding = {10, 2, 3, 4}}},
      {"two merged", 0, 1, command::kMergeCells, {}},
      {"all merged", 2, 2, command::kMergeCells, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // A session of its own keeps a merge or a colour of one case out of the next.
    test::TableSession session(kTexts);
    // Taken before the command, as the state to which undo has to return.
    const std::string first = session.ContentAtRest();
    session.Select(0, 0, c.last_row, c.last_column);
    TableCommandRecord record(c.bit);
    // Assigns only the TableValues part of the record, so the bit given to the constructor stays
    // as it is.
    static_cast<TableValues&>(record) = c.values;
    EXPECT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_TRUE(session.table().IsWhole());
    session.ExpectUndoAndRedo(first);
  }
}

// The letters of a text are lower than its lines, which may be higher than a row.
TEST(TableCells, RowsThatAreAsLowAsTheirLettersStaySoWhenThoseAreAligned) {
  std::ostringstream page;
  // Three rows of 9 make the table 27 high, with letters of size 10 whose base line is 1 above the
  // lower edge of the row. A line of that size needs more than 9, so a command that measured lines
  // would make the rows grow.
  for (const int y : {600, 609, 618}) {
    page << "50 " << y << " 100 9 re S 150 " << y << " 100 9 re S BT /F1 10 Tf 60 " << y + 1
         << " Td (Zebu) Tj "
         << "100 0 Td (Yak) Tj ET ";
  }
  for (const int code : {cell_alignment::kRight, cell_alignment::kMiddle, cell_alignment::kBottom}) {
    SCOPED_TRACE(code);
    test::TableSession session(test::TableSession::Drawn::Here, page.str());
    session.Select(0, 0, 2, 1);
    // The height is measured before the command, and the table must come out of it just as high.
    const float height = session.table().GetObjectRect().Height();
    TableCommandRecord record(command::kAlignment);
    record.alignment = code;
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_FLOAT_EQ(session.table().GetObjectRect().Height(), height);
  }
}

// Aligns the same text three times in one session, so each command starts from where the one
// before has left the text.
TEST(TableCells, TextsAreAlignedInTheWidthOfTheirCells) {
  test::TableSession session(kTexts);
  session.Select(0, 0, 0, 2);
  struct Case {
    int code;
    float left, top;  // of the first text
  };
  // In the first cell there is room from 51.5 to 148.5; recognition has measured the paddings.
  const CJXQ_FloatRect room = session.table().CellAt(0, 0)->GetContentRect();
  const auto text = session.table().CellAt(0, 0)->GetContents().at(0);
  // Measured once before the first command: alignment moves the text but must not change its size,
  // so these serve for all three cases.
  const float width = text->GetObjectRect(false).Width(), height = text->GetObjectRect(false).Height();
  // The expected corners follow from the room and the size of the text. Where the room ends at
  // 148.5, a text 7 wide starts at 141.5 if it stands on the right. At the bottom its top is one
  // text height above the lower edge.
  for (const Case& c : {Case{36, room.right - width, room.bottom + height}, Case{9, room.left, room.top},
                        Case{18, room.Center().x - width / 2, room.Center().y + height / 2}}) {
    SCOPED_TRACE(c.code);
    TableCommandRecord record(command::kAlignment);
    record.alignment = c.code;
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_NEAR(text->GetObjectRect(false).left, c.left, 0.1);
    EXPECT_NEAR(text->GetObjectRect(false).top, c.top, 0.1);
  }
}

// Gives ReadMargins texts that start right at the left edge of their cells and are 20 wide. The
// large space behind them must not be taken for a right padding.
TEST(TableCells, TextsThatTouchTheEdgeOfTheirColumnHaveTheRoomBehindThem) {
  test::TableSession session(kTexts);
  std::unordered_map<TableCellPtr, CJXQ_FloatRect> contents;
  session.table().ForEachCell([&](const TableCellPtr& cell) {
    CJXQ_FloatRect text = cell->GetInnerRect();
    // The rectangles are made up here instead of being taken from the real texts, so that the left
    // padding is exactly 0.
    text.right = text.left + 20;
    contents.emplace(cell, text);
  });
  editors::ReadMargins(session.table(), contents);
  const TableCellPtr cell = session.table().CellAt(0, 0);
  // The paddings on both sides together must stay below 10. If the empty space counted as padding,
  // hardly more than the 20 of the text would be left.
  EXPECT_GT(cell->GetContentRect().Width(), cell->GetInnerRect().Width() - 10);
}

// Types into the empty cell and into a filled one, then takes everything back and repeats it.
TEST(TableCells, TextIsTypedWhereItIsClicked) {
  test::TableSession session(kTexts);
  const std::string first = session.ContentAtRest();
  // The click places the caret, and OnText then goes to the text that has it. The focus is set
  // first, so that the second call starts just as the first does.
  const auto click_and_type = [&](int row, int column, std::u16string_view text) {
    session.Focus();
    session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(row, column, true).Center());
    session.manager().OnText(&session.view, text);
  };
  click_and_type(1, 1, u"E");
  EXPECT_EQ(session.TextAt(1, 1), "E|");
  click_and_type(0, 0, u"x");
  session.manager().OnText(&session.view, u"y");
  // Three letters and the closing mark that TextAt puts after a text. Only the size is compared,
  // as the place of the caret depends on where the click falls.
  EXPECT_EQ(session.TextAt(0, 0).size(), 4u);
  session.manager().OnKeyDown(&session.view, pdf::key::kBackSpace, 0);
  const std::string typed = session.TextAt(0, 0);
  EXPECT_NE(session.ContentAtRest(), first);
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
  session.RedoAll();
  // typed was read after the backspace, so redo has to repeat the deletion as well as the typing.
  EXPECT_EQ(session.TextAt(0, 0), typed);
  EXPECT_EQ(session.TextAt(1, 1), "E|");
}

TEST(TableCells, ARowThatGrewForATextGetsItsFirstHeightBack) {
  test::TableSession session(kTexts);
  const std::string first = session.ContentAtRest();
  // rows is asked again after each change, so it has to read the sizes from the table and not keep
  // those of this moment.
  const TableAxis rows(session.table(), base::Axis::Y);
  const float height = rows.GetSize(0);
  const std::u16string text = u" and so many more words that they need a second and a third line";
  session.Focus();
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(0, 0, true).Center());
  session.manager().OnText(&session.view, text);
  // At least one more line must have been added; 5 is half the letter size of 10, so a small shift
  // of the text isn't enough.
  EXPECT_GT(rows.GetSize(0), height + 5);
  // One press more than there are letters in text, which also reaches the first text of the cell
  // or the start of the line. The row must have its first height again even so.
  for (size_t i = 0; i <= text.size(); ++i)
    session.manager().OnKeyDown(&session.view, pdf::key::kBackSpace, 0);
  EXPECT_NEAR(rows.GetSize(0), height, 0.01);
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
  session.RedoAll();
  // Redo ends after the last deletion, so the row must be as low as it was before undo.
  EXPECT_NEAR(rows.GetSize(0), height, 0.01);
}

TEST(TableCells, ARowStaysAsHighAsItWasIfTheColumnGrowsForAWord) {
  test::TableSession session(kTexts);
  const float height = TableAxis(session.table(), base::Axis::Y).GetSize(0);
  session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(0, 0, true).Center());
  // Typed one letter at a time, so that the cell is arranged again after each of the 21. Somewhere
  // on the way the word gets too wide for the column.
  for (const char16_t letter : std::u16string(u"incomprehensibilities"))
    session.manager().OnText(&session.view, {&letter, 1});
  EXPECT_GT(session.table().CellAt(0, 0)->GetRect().Width(), session.kWidth);
  // The row may grow for a moment, when the word is broken into a second line. Once the column is
  // wide enough it must have that height taken off again.
  EXPECT_NEAR(TableAxis(session.table(), base::Axis::Y).GetSize(0), height, 0.01);
}

// Starts with a column that has no room at all for a text and checks that typing makes enough of
// it.
TEST(TableCells, ACellThatWasTooNarrowForItsPaddingsGrowsAroundItsText) {
  test::TableSession session(test::TableSession::Texts{{"A", ""}});
  const TableCellPtr cell = session.table().CellAt(0, 1);
  cell->padding = {2, 2, 2, 2};
  // Makes the column 4 wide. With paddings of 2 on either side, 4 - 2 - 2 = 0 is left for the
  // text, so the first widening has to make up for the paddings, too.
  session.editor.lines().ResizeColumn(session.table(), 1, base::Side::Right, 4 - session.kWidth,
                                      Undoable::Yes);
  session.editor.PlaceCaretInTable(&session.table(), cell->GetRect().Center());
  session.manager().OnText(&session.view, u"Zebu");
  EXPECT_TRUE(cell->GetRect().ContainsRect(cell->GetContentBounds()));
}

// Reaches the empty middle cell by a click or with the right arrow from the cell before it. Both
// ways must give the new text the size 10 of its row.
TEST(TableCells, TextInAnEmptyCellHasTheStyleOfItsRowHoweverOneGetsThere) {
  for (const bool by_arrow : {false, true}) {
    SCOPED_TRACE(by_arrow);
    test::TableSession session(kTexts);
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    session.Click(session.table().CellRect(1, by_arrow ? 0 : 1, /*whole=*/true).Center());
    // One press is enough, as the click in the middle of the cell has put the caret behind the
    // only letter.
    if (by_arrow) session.manager().OnKeyDown(&session.view, pdf::key::kRight, 0);
    session.manager().OnText(&session.view, u"E");
    EXPECT_EQ(session.TextAt(1, 1), "E|");
    const auto text = session.table().CellAt(1, 1)->GetContents().at(0);
    std::vector<CJXQPVT_Word> words;
    session.editor.GetContentText(*text, &words);
    EXPECT_EQ(words.at(0).props.font_size, 10);
    EXPECT_EQ(words.at(0).props.baseline_offset, 0);
    // Arrows lead on at the end of a text.
    session.manager().OnKeyDown(&session.view, pdf::key::kRight, 0);
    // The caret stands behind the E that was typed, so the key leads to the next cell of the row,
    // and the one after it to the cell above that.
    EXPECT_EQ(session.manager().GetFocusHandle(), session.table().CellAt(1, 2)->GetContents().at(0).get());
    session.manager().OnKeyDown(&session.view, pdf::key::kUp, 0);
    EXPECT_EQ(session.manager().GetFocusHandle(), session.table().CellAt(0, 2)->GetContents().at(0).get());
  }
}

// Spreadsheets paint one below each cell.
TEST(TableCells, AClickOnTheWhiteGroundOfAnEmptyCellStartsAText) {
  // Draws four cells of 100 by 30, each first filled with white and then outlined. The lower right
  // one has no text.
  std::ostringstream content;
  for (const char* const place : {"50 670", "150 670", "50 640", "150 640"})
    content << "1 g " << place << " 100 30 re f 0 g " << place << " 100 30 re S ";
  content << "BT /F1 10 Tf 55 680 Td (Fruit) Tj 100 0 Td (Colour) Tj -100 -30 Td (Figs) Tj ET";
  test::TableSession session(test::TableSession::Drawn::Here, content.str());
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  // The middle of the lower right cell, where the white fill is the only thing under the pointer.
  session.Click({200, 655});
  session.manager().OnText(&session.view, u"brown");
  EXPECT_EQ(session.TextAt(1, 1), "brown|");
}

// Draws a grey path into the lower right cell and clicks on it. A ground must let the click
// through to the cell, while a logo takes the focus itself.
TEST(TableCells, PathsInACellCanBeTakenHoldOfUnlessTheyAreItsGround) {
  const struct {
    const char *what, *path;
    bool is_ground;
  } cases[] = {{"the ground of two cells", "150 640 100 30 re 50 670 100 30 re f", true},
               {"an arrow as large as the cell", "150 640 m 230 640 l 250 655 l 230 670 l 150 670 l f", true},
               {"a logo", "152 642 m 200 668 l 248 642 l h f", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TableSession session(
        test::TableSession::Drawn::Here,
        std::string(".8 g ") + c.path +
            " 0 g 50 670 100 30 re 150 670 100 30 re 50 640 100 30 re 150 640 100 30 re S "
            "BT /F1 10 Tf 55 680 Td (Fruit) Tj 100 0 Td (Colour) Tj -100 -30 Td (Figs) Tj ET");
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    // This point lies inside all three paths, so the outcome depends on what the path counts as
    // and not on whether it was hit.
    session.Click({200, 645});
    const CJXQPDF_EditHandle* const focus = session.manager().GetFocusHandle();
    // The focus may be null or on something else after a click on a ground; it only must not be on
    // a path.
    EXPECT_EQ(focus && focus->IsPathHandle(), !c.is_ground);
  }
}

// Letters would be Greek in the font of the box.
TEST(TableCells, WhatIsTypedBesideABoxToTickIsRead) {
  // The cell at the top left holds a sign of size 14 and behind it a word of size 10. Both cells
  // of the lower row are empty, so the style for what is typed there can only come from above.
  test::TableSession session(
      test::TableSession::Drawn::Here,
      "50 670 100 30 re 150 670 100 30 re 50 640 100 30 re 150 640 100 30 re S BT /Sign "
      "14 Tf 55 680 Td <61> Tj /F1 10 Tf 12 0 Td (yes) Tj 88 0 Td (by bus) Tj ET");
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  session.Click({100, 655});
  session.manager().OnText(&session.view, u"nuts");
  std::vector<CJXQPVT_Word> words;
  session.editor.GetContentText(*session.table().CellAt(1, 0)->GetContents().at(0), &words);
  CPWL_FontMap& fonts = session.view.GetSDKDocument().FormFillGetOrCreateFontMap();
  // The sign comes first in the cell above, so it has to be passed over in the search for a
  // letter.
  EXPECT_FALSE(pdf::HasSignsForLetters(*fonts.GetFontByIndex(words.at(0).props.font_index)));
  EXPECT_NEAR(words[0].props.font_size, 10, 0.1);  // as the words, not as the box
}

// White letters stand above an empty cell, on different grounds. What is typed below must be black
// where the cell is light, and stay white where it is dark.
TEST(TableCells, WhatIsTypedBelowWhiteLettersIsSeen) {
  // The pieces are drawn in the order in which a case joins them, so a later one covers those
  // before it. The head lies under the whole first row, the badge only under the letters of its
  // second cell.
  const std::string head = "0 0 .3 rg 50 670 200 30 re f ", dark_page = "0 .1 .2 rg 0 0 2000 2000 re f ",
                    badge = "0 0 .3 rg 152 676 40 16 re f ",
                    dark_picture = "q 300 0 0 200 0 550 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 10> EI Q ",
                    pale_logo =
                        "q /Faint gs 300 0 0 200 0 550 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID F0> EI Q ";
  // The colours are opaque black and opaque white. The head alone leaves the cell below light, so
  // black is expected; with a dark ground under the second row, too, the white letters can be
  // kept.
  const struct {
    std::string grounds;
    uint32_t color;
  } cases[] = {{head, 0xFF000000},
               {head + "0 0 .2 rg 50 640 200 30 re f ", 0xFFFFFFFF},
               {dark_page + head, 0xFFFFFFFF},
               // On a white panel that ends within the table.
               {dark_page + "1 g 54 645 192 50 re f " + head, 0xFF000000},
               {badge, 0xFF000000},
               {badge + "152 646 40 16 re f ", 0xFFFFFFFF},
               {dark_picture + badge, 0xFFFFFFFF},
               {head + pale_logo, 0xFF000000},
               {dark_picture + "q /Faint gs " + head + "Q ", 0xFFFFFFFF}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.grounds);
    test::TableSession session(test::TableSession::Drawn::Here,
                               c.grounds +
                                   "50 670 100 30 re S 150 670 100 30 re S 50 640 100 30 re S 150 640 100 30 "
                                   "re S 1 g BT /F1 10 Tf 55 "
                                   "680 Td (Fruit) Tj 100 0 Td (Colour) Tj ET");
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    // The cell below the white word, to the right of the badge that one case draws there from 152
    // to 192.
    session.Click({200, 655});
    session.manager().OnText(&session.view, u"brown");
    const TableCellPtr cell = session.table().CellAt(1, 1);
    ASSERT_TRUE(cell && !cell->GetContents().empty());
    std::vector<CJXQPVT_Word> words;
    // The last content is taken, as a badge in the cell may be among its contents, too.
    session.editor.GetContentText(*cell->GetContents().back(), &words);
    ASSERT_FALSE(words.empty());
    EXPECT_EQ(words[0].props.fill_color, c.color);
  }
}

// Types into the last cell of the second column, where the text beside and the text above may
// differ in size.
TEST(TableCells, ATextLooksAsItsColumnWhereEachColumnHasALookOfItsOwn) {
  const struct {
    const char* what;
    // Sizes of the name in the middle row, of the name in the last row, and the one expected for
    // what is typed. With 14 and 14 the names look alike as a column, so the 10 from above counts.
    // With 10 and 14 only the last row is large, so its 14 is taken.
    int name_size, last_name_size, size;
  } cases[] = {{"large names", 14, 14, 10}, {"the row of the total", 10, 14, 14}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::ostringstream content;
    // The rows are 30 high and start at 670, 640 and 610, so the click at 625 falls into the
    // middle of the last one.
    for (int row = 0; row < 3; ++row)
      content << "50 " << 670 - 30 * row << " 100 30 re 150 " << 670 - 30 * row << " 100 30 re S ";
    content << "BT /F1 10 Tf 55 680 Td (Fruit) Tj 100 0 Td (Colour) Tj 0 -30 Td (brown) Tj /F1 "
            << c.name_size << " Tf -100 0 Td (Figs) Tj /F1 " << c.last_name_size
            << " Tf 0 -30 Td (Nuts) Tj ET";
    test::TableSession session(test::TableSession::Drawn::Here, content.str());
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    session.Click({200, 625});
    session.manager().OnText(&session.view, u"E");
    const TableCellPtr cell = session.table().CellAt(2, 1);
    // Exactly one content shows that the click has started a single text.
    ASSERT_TRUE(cell && cell->GetContents().size() == 1);
    std::vector<CJXQPVT_Word> words;
    session.editor.GetContentText(*cell->GetContents()[0], &words);
    EXPECT_NEAR(words.at(0).props.font_size, c.size, 0.1);
  }
}

// The first column has texts turned by 90 degrees below its head. The cell beside one of them must
// take its style from the upright text above it.
TEST(TableCells, ATextBesideATurnedOneStandsUpright) {
  test::TableSession session(test::TableSession::Drawn::Here,
                             "50 670 30 30 re 80 670 170 30 re S 50 610 30 60 re 80 610 170 60 re S "
                             "50 550 30 60 re 80 550 170 60 re S BT /F1 10 Tf 52 680 Td (Fruit) Tj "
                             "40 0 Td (Colour) Tj 0 -40 Td (brown) Tj "
                             "0 1 -1 0 69 620 Tm (Figs) Tj 0 1 -1 0 69 560 Tm (Nuts) Tj ET");
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  // Taken before typing: a short word in a cell 170 wide and 60 high must not change the table.
  const CJXQ_FloatRect table = session.table().GetObjectRect();
  session.Click({200, 580});
  session.manager().OnText(&session.view, u"Hazel");
  // Editing ends here, so that the objects looked at below are those that the text has on the
  // page.
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  const TableCellPtr cell = session.table().CellAt(2, 1);
  ASSERT_TRUE(cell && cell->GetContents().size() == 1);
  const std::vector<CJXQPDF_PageObject*> typed = cell->GetContents()[0]->GetObjects();
  ASSERT_FALSE(typed.empty());
  // Upright, the five letters are wider than high; turned as the text beside them, they would be
  // higher than wide.
  EXPECT_GT(typed[0]->GetPaintedBox().Width(), typed[0]->GetPaintedBox().Height());
  EXPECT_EQ(session.table().GetObjectRect(), table);
}

}  // namespace
