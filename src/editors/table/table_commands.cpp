/*
 * Turns a command record into one call of a table operation. ExecuteCommand looks for the first
 * entry of kCommands whose bit is in the record's mask, gathers what the operations need in a
 * Target, runs the entry and reports the result under the entry's name if it has one. While it
 * runs, runs_command_ is set, which lets TableChange take back a change that pushes the table off
 * the page. The order of the entries therefore decides what a mask with several bits does.
 */
#include "editors/table/table_commands.h"

#include <algorithm>
#include <cmath>

#include "base/scope_exit.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/cells/border_commands.h"
#include "editors/table/cells/cell_background.h"
#include "editors/table/cells/cell_format.h"
#include "editors/table/cells/merge_cells.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_editor.h"
#include "editors/table/texts/calculate_cells.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

namespace {

namespace command = editors::table_command;

// Lives only for one run, as it refers to the caller's record and handle. Entries that pass on
// table pass null when the handle is not a table.
struct Target {
  CJXQPDF_TableEditor& editor;
  CJXQPDF_EditHandle* handle;
  CJXQPDF_TableEditHandle* table;  // the handle, if it is a table
  CPDFSDK_ViewPage* page;
  CJXQ_PointF point;  // at which rows and columns are inserted
  const TableCommandRecord& record;
};

// The entries are captureless lambdas or plain functions, which fit a function pointer and so
// allow a constexpr table. Whatever an operation needs from the call has to come through Target.
struct Command {
  uint32_t bit;
  const char* name;  // the reported name; null if the operation reports itself, or not at all
  bool (*run)(const Target& on);
};

bool InsertNewTable(const Target& on) {
  constexpr float kMargin = 18, kWidestMargin = 15;  // room for the controls beside the table
  constexpr float kLeastWidth = 8, kRowHeight = 15;
  const CJXQPDF_Page* const pdf_page = on.page ? on.page->PageViewGetPDFPage() : nullptr;
  const TableCommandRecord& record = on.record;
  // A column count of zero would otherwise become a divisor below.
  if (!pdf_page || record.row_count == 0 || record.column_count == 0) return false;
  const float scale = on.editor.DrawnScale();
  const float margin = std::min(editors::IsNearZero(scale) ? kMargin : kMargin / scale, kWidestMargin);
  // At scale 1 the margin is 15, so four columns from x = 72 on a page ending at 612 share 612 -
  // 72 - 15 - 1 = 524 and are 131 wide. From x = 600 the room is -4, and each column gets the
  // least width of 8, even though the table then passes the page's edge.
  const float room = pdf_page->GetBBox().right - record.position.x - margin - 1;
  const float width = std::max(room / static_cast<float>(record.column_count), kLeastWidth);
  return on.editor.InsertTable(on.page, record.position, record.row_count, record.column_count, width,
                               kRowHeight);
}

constexpr auto kInsertLine = [](const Target& on, bool row, bool before) {
  return on.editor.InsertTableLine(on.handle, on.point, row, before);
};

// Only the first command that the mask contains is run.
constexpr Command kCommands[] = {
    {command::kDeleteTable, nullptr,
     [](const Target& on) { return on.editor.Delete(on.handle, /*mark=*/false, editors::Undoable::Yes); }},
    {command::kDeleteRows, "DeleteRow",
     [](const Target& on) { return on.editor.lines().DeleteSelectedRows(on.handle); }},
    {command::kDeleteColumns, "DeleteCol",
     [](const Target& on) { return on.editor.lines().DeleteSelectedColumns(on.handle); }},
    {command::kInsertRowAbove, nullptr,
     [](const Target& on) { return kInsertLine(on, /*row=*/true, /*before=*/true); }},
    {command::kInsertRowBelow, nullptr,
     [](const Target& on) { return kInsertLine(on, /*row=*/true, /*before=*/false); }},
    {command::kInsertColumnLeft, nullptr,
     [](const Target& on) { return kInsertLine(on, /*row=*/false, /*before=*/true); }},
    {command::kInsertColumnRight, nullptr,
     [](const Target& on) { return kInsertLine(on, /*row=*/false, /*before=*/false); }},
    {command::kBackground, "SetTableCellBackgroundColor",
     [](const Target& on) {
       return on.editor.background().SetTableCellBackgroundColor(on.handle, on.record.background);
     }},
    {command::kBorders, nullptr,
     [](const Target& on) { return on.editor.borders().SetBorders(on.table, on.record.border_kind); }},
    {command::kMergeCells, "MergeCell",
     [](const Target& on) { return on.editor.merging().MergeCell(on.table, editors::Undoable::Yes); }},
    {command::kSplitCells, "SplitCell",
     [](const Target& on) { return on.editor.merging().SplitCell(on.table, editors::Undoable::Yes); }},
    {command::kTextStyle, nullptr,
     [](const Target& on) { return on.editor.FormatCellText(on.handle, on.record.text_format); }},
    {command::kClearContent, "ClearTableContent",
     [](const Target& on) { return on.editor.ClearTableContent(on.table, editors::Undoable::Yes); }},
    {command::kClearFormat, "ClearTableFormat",
     [](const Target& on) { return on.editor.ClearTableFormat(on.handle); }},
    {command::kInsertTable, nullptr, InsertNewTable},
    {command::kPadding, nullptr,
     [](const Target& on) { return on.editor.format().SetTableCellPadding(on.table, on.record.padding); }},
    {command::kSelect, nullptr,
     [](const Target& on) { return on.editor.SelectCells(on.handle, on.record.select); }},
    {command::kRowHeight, nullptr,
     [](const Target& on) {
       // The flag takes precedence: a record that asks for equal rows has its row_height ignored.
       return on.record.distribute_rows
                  ? on.editor.lines().DistributeRowHeights(on.table)
                  : on.editor.lines().SetSelectedRowHeight(on.table, on.record.row_height);
     }},
    {command::kColumnWidth, nullptr,
     [](const Target& on) {
       return on.record.distribute_columns
                  ? on.editor.lines().DistributeColumnWidths(on.table)
                  : on.editor.lines().SetSelectedColumnWidth(on.table, on.record.column_width);
     }},
    {command::kAlignment, "SetTableCellAlignment",
     [](const Target& on) {
       return on.editor.format().SetTableCellAlignment(on.table, on.record.alignment);
     }},
    {command::kCalculate, nullptr,
     [](const Target& on) {
       return on.editor.calculation().CalculateCells(on.table, on.record.calculation);
     }},
};

}  // namespace

bool CJXQPDF_TableEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& request,
                                         CPDFSDK_ViewPage* page) {
  const auto* const record = dynamic_cast<const TableCommandRecord*>(&request);
  if (!record || !GetManager()) return false;
  // The order of the table counts, not the value of the bit: a mask of 0x3 holds kInsertTable and
  // kDeleteTable, and deletes. kSelectionState has no entry, so a mask with that bit alone fails
  // here, without a report.
  const auto* const found =
      std::ranges::find_if(kCommands, [&](const Command& known) { return (record->mask & known.bit) != 0; });
  if (found == std::end(kCommands)) return false;

  Table* const table = AsTableHandle(handle);
  // The command may delete the table. This reference keeps the object alive, because its rectangle
  // and page are still read after the run.
  const std::shared_ptr<Handle> keeps_table = table ? table->shared_from_this() : nullptr;
  CJXQ_FloatRect area = table ? table->GetObjectRect() : CJXQ_FloatRect{};
  CJXQ_PointF point = GetManager()->GetLastPointerPoint();
  // With cells selected, the last pointer position, which may be far from the table, has no say:
  // the table's upper left corner is passed instead.
  if (table && table->HasSelection()) point = {area.left, area.top};
  if (table) table->has_new_layout = true;
  const base::ScopedValue command(runs_command_, true);
  const bool succeeded = found->run({*this, handle, table, page, point, *record});
  if (found->name) ReportCommand(found->name, succeeded);
  if (table) {
    // The areas before and after are joined, so that a table that shrank leaves no remains where
    // it was.
    area.UnionNonEmpty(table->GetObjectRect());
    InvalidateArea(table->page, area);
  }
  return succeeded;
}
