/*
 * Sorts the cells of each row by falling column number, in tables that read from the right; Run
 * goes through the tables one by one, nested ones too, and OrderFromRight sorts a single row.
 */
#include "layout/processors/cell_order.h"

#include <algorithm>

#include "layout/elements/page_facts.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

void OrderFromRight(CJXQDFLR_StructureElement& row) {
  const auto is_cell = [](const CJXQDFLR_StructureElement* child) { return IsTableCell(*child); };
  // A row with any other child keeps its order.
  if (Children(row).size() < 2 || !std::ranges::all_of(Children(row), is_cell)) return;
  ChildEdit cells(row);
  // Columns 0, 1, 2 become 2, 1, 0; cells that begin in the same column keep their order.
  std::ranges::stable_sort(cells.items, std::greater(), [](const CJXQDFLR_StructureElement* cell) {
    return cell->GetAttr(attr::kRowColSpan).columns.begin;
  });
}

}  // namespace

Status CellOrderProcessor::Run(IJXQDFLR_CallBack*) {
  if (!context().result_root) return kFinished;
  for (const CJXQDFLR_StructureElement* table :
       CollectDescendants(*context().result_root, StructureType::kTable, Nested::kToo)) {
    if (!ReadsFromRight(*table, 1)) continue;  // papers in Persian have English tables too
    for (CJXQDFLR_StructureElement* row : Children(*table)) {
      if (row->Is(StructureType::kTableRow)) OrderFromRight(*row);
    }
  }
  return kFinished;
}

}  // namespace layout
