/*
 * Sorts the flat child list of a table into rulings, cells, placed elements and others, and builds
 * a row element from each group of cells that TakeRows returns. Placed elements leave the table
 * and join it in a wrapper if it has an owner.
 */
#include "layout/processors/separate/table_row_recognizer.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/separate/row_numbers.h"
#include "layout/processors/separate/wrapping.h"

namespace layout {
namespace {

// Used with a stable sort, so cells with equal column spans keep their order.
bool ColumnSpanLess(const CJXQDFLR_StructureElement* a, const CJXQDFLR_StructureElement* b) {
  return a->GetAttr(attr::kRowColSpan).columns.Less(b->GetAttr(attr::kRowColSpan).columns);
}

// Lets the table refer to the ground or cover that is as large as itself.
void LinkGround(CJXQDFLR_StructureElement& table, CJXQDFLR_StructureElement& placed) {
  constexpr float kMostOfBox = 0.9f;
  const CJXQDFLR_Rect box = BoxOf(table), other = BoxOf(placed);
  // Checked both ways, so neither box may be much larger than the other.
  if (!box.NearlyContains(other, kMostOfBox) || !other.NearlyContains(box, kMostOfBox)) return;
  if (HasCode(placed, attr::kPlacement, Placement::kBackground)) table.SetAttr(attr::kBackgroundRef, &placed);
  if (HasCode(placed, attr::kPlacement, Placement::kForeground)) table.SetAttr(attr::kForegroundRef, &placed);
}

}  // namespace

bool CJXQDFLR_TableRowRecognizer::Recognize(CJXQDFLR_StructureElement& table) {
  if (!table.Is(StructureType::kTable) || table.IsLeaf()) return false;
  StructureList children, cells, others, placed;
  for (CJXQDFLR_StructureElement* child : Children(table)) {
    if (child->Is(StructureType::kRulings)) {
      children.push_back(child);
    } else if (child->Is(StructureType::kTableHeaderCell) || child->Is(StructureType::kTableCell)) {
      cells.push_back(child);
    } else if (HasCode(*child, attr::kPlacement, Placement::kNone)) {
      others.push_back(child);
    } else {
      LinkGround(table, *child);
      placed.push_back(child);
    }
  }

  for (StructureList& row : TakeRows(cells, CountRows(cells))) {
    std::ranges::stable_sort(row, ColumnSpanLess);
    // Measured before the row is moved into its group.
    const CJXQDFLR_Rect box = BoxOf(row);
    children.push_back(
        &NewGroup(context_, StructureType::kTableRow, std::move(row), ContentsKind::kSideBySide));
    children.back()->SetRect(box);
  }
  // Without an owner there is no place for a wrapper, so the placed elements stay children of the
  // table.
  const bool is_alone = placed.empty() || !table.GetOwner();
  // Cells still in the list after TakeRows are kept behind the rows.
  for (const StructureList& rest : {cells, others, is_alone ? placed : StructureList{}}) {
    children.insert(children.end(), rest.begin(), rest.end());
  }
  // The placed elements must be out of the table's list before WrapWith gives them a new owner.
  table.GetContents().SetStructureChildren(std::move(children), ContentsKind::kStacked);
  if (!is_alone) WrapWith(table, placed);
  return true;
}

}  // namespace layout
