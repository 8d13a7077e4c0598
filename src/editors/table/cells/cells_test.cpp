#include <gtest/gtest.h>

#include "editors/table/table_commands.h"
#include "pdf/form/controls/keys.h"
#include "testing/table_session.h"

namespace {

namespace command = editors::table_command;
namespace cell_alignment = editors::cell_alignment;

const test::TableSession::Texts kTexts = {{"A", "B", "C"}, {"D", "", "F"}, {"G", "H", "I"}};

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
    test::TableSession session(kTexts);
    const std::string first = session.ContentAtRest();
    session.Select(0, 0, c.last_row, c.last_column);
    TableCommandRecord record(c.bit);
    static_cast<TableValues&>(record) = c.values;
    EXPECT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_TRUE(session.table().IsWhole());
    const std::string changed = session.ContentAtRest();
    EXPECT_NE(changed, first);
    session.UndoAll();
    EXPECT_EQ(session.ContentAtRest(), first);
    session.RedoAll();
    EXPECT_EQ(session.ContentAtRest(), changed);
  }
}

TEST(TableCells, TextIsTypedWhereItIsClicked) {
  test::TableSession session(kTexts);
  const std::string first = session.ContentAtRest();
  const auto click_and_type = [&](int row, int column, std::u16string_view text) {
    session.Focus();
    session.editor.PlaceCaretInTable(&session.table(), session.table().CellRect(row, column, true).Center());
    session.manager().OnText(&session.view, text);
  };
  click_and_type(1, 1, u"E");
  EXPECT_EQ(session.TextAt(1, 1), "E|");
  click_and_type(0, 0, u"x");
  session.manager().OnText(&session.view, u"y");
  EXPECT_EQ(session.TextAt(0, 0).size(), 4u);
  session.manager().OnKeyDown(&session.view, pdf::key::kBackSpace, 0);
  const std::string typed = session.TextAt(0, 0);
  EXPECT_NE(session.ContentAtRest(), first);
  session.UndoAll();
  EXPECT_EQ(session.ContentAtRest(), first);
  session.RedoAll();
  EXPECT_EQ(session.TextAt(0, 0), typed);
  EXPECT_EQ(session.TextAt(1, 1), "E|");
}

}  // namespace
