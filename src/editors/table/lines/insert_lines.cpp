// Inserts rows and columns into a table.

#include <algorithm>

#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "pdf/page/page.h"

using base::Axis;
using base::Side;

// The new line has the size of the one beside it, and cells with the same format. Merged cells that continue
// on the other side of the new line are extended instead.
bool TableOperationContext::AddLine(Table& table, Axis axis, int line, bool before) {
  const TableAxis along(table, axis), across = along.Across();
  if (line < 0 || line >= along.Count() ||
      along.Count() + 1 > TableBorderGrid::kMaxUnits / std::max(across.Count(), 1))
    return false;
  TableChange change(editor_, &table);
  if (!change) return false;
  const CJXQ_FloatRect old_rect = table.GetObjectRect();
  const editors::CellFollower contents(table);
  const editors::ShownLine beside = editors::ShownLine::At(along, line);
  const int place = before ? beside.first : beside.end;

  TableAxis::Records records = along.GetRecords(beside.first);
  TableChange::Cells copied, selected;
  table.ForEachCell([&](const TableCellPtr& cell) {
    if (!along.Covers(*cell, beside.first)) return;
    const bool goes_on = along.First(*cell) < place && place <= along.Last(*cell);
    (goes_on ? selected : copied).push_back(cell);
    for (int i = across.First(*cell); i <= across.Last(*cell); ++i) {
      base::PerSide<TableBorderSide>& sides = records[i].sides;
      for (const Side side : {along.Near(), along.Far()}) {
        if (goes_on) {
          sides[side].shown = false;
        } else {
          const int edge = side == along.Near() ? along.First(*cell) : along.Last(*cell);
          sides[side] = along.At(edge, i).sides[side];
        }
      }
    }
  });

  along.InsertLine(place, beside.SizeIn(along), records);
  table.ForEachCell([&](const TableCellPtr& cell) {
    const int first = along.First(*cell), span = along.Span(*cell);
    if (first >= place) {
      along.Place(*cell, first + 1, span);
    } else if (first + span > place) {
      along.Place(*cell, first, span + 1);
    }
  });
  for (const TableCellPtr& cell : copied) {
    const auto added = std::make_shared<Cell>(*cell);
    added->ClearObjects();
    added->diagonal = editors::Diagonal::None;
    along.Place(*added, place, 1);
    table.AddCell(added);
    selected.push_back(added);
  }
  change.Refresh();
  contents.Follow(editor_, change.GetUndoable());
  if (axis == Axis::X) KeepOnPage(table, old_rect, change.GetUndoable());
  change.Done(selected);
  editor_.ReportScriptResult(axis == Axis::X ? "AddCol" : "AddRow", true);
  return true;
}

// The table stays as wide as it was, or else gets as wide as there is room.
void TableOperationContext::KeepOnPage(Table& table, const CJXQ_FloatRect& old_rect, Undoable undoable) {
  const CJXQ_FloatRect rect = table.GetObjectRect();
  const float beyond_page = rect.right - table.GetPDFPage()->GetBBox().right;
  if (beyond_page < editors::kTolerance) return;
  const float slack = GetTotalColumnSlack(table);
  for (const float excess : {rect.Width() - old_rect.Width(), beyond_page}) {
    if (slack - excess < editors::kTolerance) continue;
    ScaleColumnWidths(table, 1 - excess / rect.Width(), undoable);
    return;
  }
}
