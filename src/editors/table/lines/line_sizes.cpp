// Sets and returns the size of rows and columns.

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "base/function_ref.h"
#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"

using base::Axis;
using editors::IsNearZero;
using editors::ShownLine;

namespace {

// Returns the size that lines have if they share a total, and those that need more get that.
float ShareRest(const std::map<int, float>& least, float total) {
  // Takes the largest needs out first, as long as they exceed an even share. With needs of 50, 10
  // and 10 and a total of 90, the share is 30, so 50 is taken out, and the other two get 20 each.
  std::multiset<float, std::greater<>> needs;
  for (const auto& [line, needed] : least) needs.insert(needed);
  auto count = static_cast<float>(needs.size());
  for (const float needed : needs) {
    // The last one is never taken out, so the divisor stays at least 1. `least` must not be empty.
    if (needed <= total / count || count <= 1) break;
    total -= needed;
    --count;
  }
  return total / count;
}

}  // namespace

// Returns nothing without a focus. The target has no table if the focus is on something else.
std::optional<TableOperationContext::SizeTarget> TableOperationContext::FindSizeTarget(
    CJXQPDF_EditHandle* handle, Axis axis) const {
  CJXQPDF_EditHandle* const focus = editor_.GetFocusHandle();
  if (!handle || !focus) return {};
  SizeTarget target;
  std::set<int> lines;
  // A focused text stands for the line in which its cell starts. The selection counts only if the
  // table itself has the focus. In other cases there are no lines, so the loop below does not
  // touch the missing table.
  if (focus->IsTextHandle() && focus->GetOwner()) {
    target.table = CJXQPDF_TableEditor::TableOf(focus);
    const TableCellPtr cell = target.table ? target.table->CellOf(*focus) : nullptr;
    if (!cell) return {};
    target.is_text = true;
    lines = {axis == Axis::X ? cell->column : cell->row};
  } else if (focus == handle) {
    target.table = CJXQPDF_TableEditor::AsTableHandle(handle);
    if (!target.table) return {};
    const TableCellSelection::Lines selected = target.table->selection.CollectLinesToChange();
    lines = axis == Axis::X ? selected.columns : selected.rows;
  }
  // Lines that the user sees as one are represented by the first of them, and the set keeps that
  // once.
  for (const int line : lines) target.lines.insert(ShownLine::At({*target.table, axis}, line).first);
  return target;
}

std::optional<float> TableOperationContext::GetSize(CJXQPDF_EditHandle* handle, Axis axis) const {
  const std::optional<SizeTarget> target = FindSizeTarget(handle, axis);
  if (!target || !target->table) return {};
  const TableAxis along(*target->table, axis);
  // Stands for "no size yet", and is also the result if there are no lines.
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
  float growth = 0;
  for (const int line : target->lines) {
    // Growth is not limited yet, but a reduction stops at what the line can give. The two are
    // added up with their signs, so one line's reduction makes room for another's growth.
    changes[line] = std::max(size - ShownLine::At(along, line).SizeIn(along),
                             -GetShrinkLimit(*target->table, axis, line));
    growth += changes[line];
  }
  // Where the page has no room, the other lines give way, and then these grow less.
  float excess = FindExcess(*target->table, axis, target->table->GetObjectRect(), growth);
  // The changes of the other lines are negative where they give way, so adding them lowers the
  // excess.
  for (const auto& [line, by] : DrawCloser(along, excess, target->lines)) {
    changes[line] = by;
    excess += by;
  }
  // If the lines should grow by 60 and 45 of that has no room, the share is 0.25, and a line that
  // should gain 40 gains 10. Reductions are not scaled.
  const float share = growth > 0 ? std::clamp(1 - excess / growth, 0.0f, 1.0f) : 1;
  for (const int line : target->lines)
    if (changes[line] > 0) changes[line] *= share;
  // For a text the result is that of ChangeSizes, while for a selection it comes from the change
  // that encloses the call.
  if (target->is_text) return ChangeSizes(along, std::move(changes), Undoable::Yes);
  TableChange change(editor_, target->table);
  if (!change) return false;
  ChangeSizes(along, std::move(changes), Undoable::Yes);
  return change.Done();
}

// Tries up to three sets of sizes: equal ones that suit the neediest line, equal ones that keep
// the total, and at last unequal ones that keep what each line needs.
bool TableOperationContext::Distribute(Table* table, Axis axis) {
  if (!CJXQPDF_TableEditor::AsTableHandle(table) || !editor_.SelectHandle(table, true)) return false;
  const TableAxis along(*table, axis);
  const TableCellSelection::Lines selected = table->selection.CollectLinesToChange();
  std::map<int, float> least;  // what the contents need
  float total = 0, most = 0;
  for (const int each : axis == Axis::X ? selected.columns : selected.rows) {
    const ShownLine line = ShownLine::At(along, each);
    const float size = line.SizeIn(along), needed = size - GetShrinkLimit(*table, axis, line.first);
    // Another selected line may belong to the same shown line, whose size must not be added to the
    // total twice.
    if (!least.emplace(line.first, needed).second) continue;
    total += size;
    most = std::max(most, needed);
  }
  if (least.empty()) return false;
  const auto count = static_cast<float>(least.size());
  const CJXQ_FloatRect rect = table->GetObjectRect();
  const auto changes_to = [&](base::FunctionRef<float(float needed)> size) {
    std::map<int, float> changes;
    for (const auto& [line, needed] : least)
      changes[line] = size(needed) - ShownLine::At(along, line).SizeIn(along);
    return changes;
  };
  // Sizes of 20, 40 and 60 become 40 each. If one of these lines needs 50.6, all get 50, and the
  // lines grow by 30 together.
  const float wanted = std::max(std::trunc(most), total / count);
  std::map<int, float> changes = changes_to([&](float) { return wanted; });
  if (FindExcess(*table, axis, rect, wanted * count - total) > 0) {
    // Rather than that the table leaves the page or covers its neighbours, some texts get more lines. Without
    // room for these, what needs its size keeps it.
    changes = changes_to([&](float) { return total / count; });
    // Narrower columns can be made up for by higher rows if there is room below. Rows have no such
    // way out, so they go on to the last attempt at once.
    if (axis == Axis::Y || FindExcess(*table, Axis::Y, rect, FindGrowth(*table, changes)) > 0)
      changes = changes_to([&](float needed) { return std::max(needed, ShareRest(least, total)); });
  }
  TableChange change(editor_, table);
  if (!change) return false;
  ChangeSizes(along, std::move(changes), Undoable::Yes);
  return change.Done();
}
