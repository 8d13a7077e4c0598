#pragma once

// What a user does to the tables of a page through menus and panels.

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "editors/table/table_commands.h"

namespace host {

class ScriptedHost;

struct TableCellDescription {
  int row, column, row_span, column_span;  // rows and columns count from 1
  CJXQ_FloatRect rect;
  std::u16string text;
};
// The tables of a page, each cell by cell; those that were deleted have no cells.
std::vector<std::vector<TableCellDescription>> DescribeTables(ScriptedHost& host, int page);

// One step for the undo stack. Tables count from 0, in the order in which they lie on the page; a command for
// a new table needs none. `cells` are selected first: from one row and column, counted from 1, to others.
// Nothing if there is no such table; else whether the command has done anything.
std::optional<bool> EditTable(ScriptedHost& host, int page, int table,
                              const std::optional<std::array<int, 4>>& cells,
                              const TableCommandRecord& command);

}  // namespace host
