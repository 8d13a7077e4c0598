#pragma once

// The records with which applications change tables and query them.

#include <optional>

#include "base/axis.h"
#include "editors/manager/editor_base.h"
#include "editors/section/text_format.h"

namespace editors {

// Only one command is run for each record; table_commands.cpp has their order.
namespace table_command {
inline constexpr uint32_t kInsertTable = 0x1;
inline constexpr uint32_t kDeleteTable = 0x2;
inline constexpr uint32_t kDeleteRows = 0x4;
inline constexpr uint32_t kDeleteColumns = 0x8;
inline constexpr uint32_t kBorders = 0x10;
inline constexpr uint32_t kInsertRowAbove = 0x20;
inline constexpr uint32_t kInsertRowBelow = 0x40;
inline constexpr uint32_t kInsertColumnLeft = 0x80;
inline constexpr uint32_t kInsertColumnRight = 0x100;
inline constexpr uint32_t kBackground = 0x200;
inline constexpr uint32_t kMergeCells = 0x1000;
inline constexpr uint32_t kSplitCells = 0x2000;
inline constexpr uint32_t kClearContent = 0x4000;
inline constexpr uint32_t kClearFormat = 0x8000;
inline constexpr uint32_t kPadding = 0x10000;
inline constexpr uint32_t kSelectionState = 0x20000;  // query only
inline constexpr uint32_t kSelect = 0x40000;
inline constexpr uint32_t kTextStyle = 0x80000;
inline constexpr uint32_t kRowHeight = 0x100000;
inline constexpr uint32_t kColumnWidth = 0x200000;
inline constexpr uint32_t kAlignment = 0x400000;
inline constexpr uint32_t kCalculate = 0x800000;
}  // namespace table_command

enum class TableSelect { None = 1, All = 2, EditedCell = 3, Rows = 4, Columns = 5 };

}  // namespace editors

struct TableSelectionState {
  bool operator==(const TableSelectionState&) const = default;

  int edit_mode = 0;  // what is being selected: -1 nothing, 1 cells or text in one, 2 rows, 3 columns
  int selected_row_count = 0, selected_column_count = 0;  // of the grid
  int selection_size = 0;                                 // cells
  bool rectangular = false;                               // several cells, which can be merged
  bool all_splittable = false;
  bool whole_table = false;
  bool no_cell_at_point = false;  // no cells are selected, and none is under the pointer
  int focus_row = -1, focus_column = -1;
  int focus_border_mask = 0;
};

// The values that commands set, and that queries return.
struct TableValues {
  int border_kind = 0;
  int alignment = 0;
  int background = -1;
  float row_height = 0, column_width = 0;
  base::PerSide<float> padding = {};
  CJXQPDF_SectionTextFormat text_format = {};
};

struct TableCommandRecord final : editors::EditCommand, TableValues {
  using EditCommand::EditCommand;

  editors::TableSelect select = editors::TableSelect::None;
  int calculation = 0;
  int row_count = 0, column_count = 0;  // of a new table
  CJXQ_PointF position;                 // of its upper left corner
  // Make the selected rows or columns equally large, instead of setting their size.
  bool distribute_rows = false, distribute_columns = false;
};

struct TableProperties final : editors::EditProperties, TableValues {
  using EditProperties::EditProperties;

  TableSelectionState selection_state;
};
