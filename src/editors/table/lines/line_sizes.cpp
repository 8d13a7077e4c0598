// Sets and returns the size of rows and columns.

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "pdf/page/page.h"

using base::Axis;
using editors::IsNearZero;
using editors::ShownLine;

// Returns nothing without a focus. The target has no table if the focus is on something else.
std::optional<TableOperationContext::SizeTarget> TableOperationContext::FindSizeTarget(
    CJXQPDF_EditHandle* handle, Axis axis) const {
  CJXQPDF_EditHandle* const focus = editor_.GetFocusHandle();
  if (!handle || !focus) return {};
  SizeTarget target;
  std::set<int> lines;
  if (focus->IsTextHandle() && focus->GetOwner()) {
    target.table = CJXQPDF_TableEditor::TableOf(focus);
    const TableCellPtr cell = target.table ? target.table->CellOf(*focus) : nullptr;
    if (!cell) return {};
    target.is_text = true;
    lines = {axis == Axis::X ? cell->column : cell->row};
  } else if (focus == handle) {
    target.table = CJXQPDF_TableEditor::AsTableHandle(handle);
    if (!target.table) return {};
    const TableCellSelection::Lines selected = target.table->selection.CollectRowsAndColumns();
    lines = axis == Axis::X ? selected.columns : selected.rows;
  }
  for (const int line : lines) target.lines.insert(ShownLine::At({*target.table, axis}, line).first);
  return target;
}

std::optional<float> TableOperationContext::GetSize(CJXQPDF_EditHandle* handle, Axis axis) const {
  const std::optional<SizeTarget> target = FindSizeTarget(handle, axis);
  if (!target || !target->table) return {};
  const TableAxis along(*target->table, axis);
  float least = -1;
  for (const int line : target->lines) {
    const float size = ShownLine::At(along, line).SizeIn(along);
    least = least < 0 ? size : std::min(least, size);
  }
  return least;
}

bool TableOperationContext::SetSize(Table* table, Axis axis, float size) {
  const std::optional<SizeTarget> target = FindSizeTarget(table, axis);
  if (!target) return false;
  if (!target->table) return true;
  if (!editor_.SelectHandle(target->table, true)) return false;
  const TableAxis along(*target->table, axis);
  std::map<int, float> changes;
  for (const int line : target->lines) {
    changes[line] = std::max(size - ShownLine::At(along, line).SizeIn(along),
                             -GetShrinkLimit(*target->table, axis, line));
  }
  if (target->is_text) return ChangeSizes(along, std::move(changes), Undoable::Yes);
  TableChange change(editor_, target->table);
  if (!change) return false;
  ChangeSizes(along, std::move(changes), Undoable::Yes);
  return change.Done();
}

bool TableOperationContext::Distribute(Table* table, Axis axis) {
  if (!CJXQPDF_TableEditor::AsTableHandle(table) || !editor_.SelectHandle(table, true)) return false;
  const TableAxis along(*table, axis);
  const TableCellSelection::Lines selected = table->selection.CollectRowsAndColumns();
  std::map<int, float> changes;                // first the sizes, then by how much they change
  std::multiset<float, std::greater<>> least;  // what the contents need
  float total = 0;
  for (const int each : axis == Axis::X ? selected.columns : selected.rows) {
    const ShownLine line = ShownLine::At(along, each);
    const float size = line.SizeIn(along);
    if (!changes.emplace(line.first, size).second) continue;
    total += size;
    least.insert(size - GetShrinkLimit(*table, axis, line.first));
  }
  if (changes.empty()) return false;
  auto count = static_cast<float>(changes.size());
  float wanted = std::max(std::trunc(*least.begin()), total / count);
  const CJXQ_FloatRect rect = table->GetObjectRect();
  const float growth = wanted * count - total;
  // Keep the table on the page and off its neighbours, even if some texts get more lines.
  if (axis == Axis::X && growth > 0 && rect.right + growth > FindRightLimit(*table, rect))
    wanted = total / count;
  // Rows can't do that: the highest stay as they are, and the others share the rest.
  const bool keeps_highest =
      axis == Axis::Y && growth > 0 && rect.bottom - growth < table->GetPDFPage()->GetBBox().bottom;
  if (keeps_highest) {
    wanted = total / count;
    for (const float size : least) {
      if (size <= wanted || count <= 1) break;
      total -= size;
      wanted = total / --count;
    }
  }
  for (auto& [line, size] : changes)
    size = keeps_highest ? std::max(wanted - size, -GetShrinkLimit(*table, axis, line)) : wanted - size;
  TableChange change(editor_, table);
  if (!change) return false;
  ChangeSizes(along, std::move(changes), Undoable::Yes);
  return change.Done();
}
