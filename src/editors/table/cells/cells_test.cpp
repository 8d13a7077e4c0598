#include <gtest/gtest.h>

#include "editors/table/table_commands.h"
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

}  // namespace
