// Inserts rows and columns into a table.

#include <algorithm>

#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"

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
  if (axis == Axis::X) KeepInItsRoom(table, place, old_rect, change.GetUndoable());
  if (!change.Done(selected)) return false;
  editor_.ReportScriptResult(axis == Axis::X ? "AddCol" : "AddRow", true);
  return true;
}

// The table stays as wide as it was, or else gets as wide as there is room. If the others need their widths,
// the new column becomes a narrow one.
void TableOperationContext::KeepInItsRoom(Table& table, int new_column, const CJXQ_FloatRect& old_rect,
                                          Undoable undoable) {
  constexpr float kNarrow = 16;
  const CJXQ_FloatRect rect = table.GetObjectRect();
  const float beyond = rect.right - FindRightLimit(table, old_rect);
  if (beyond < editors::kTolerance) return;
  const float growth = rect.Width() - old_rect.Width(), slack = GetTotalColumnSlack(table);
  const float excess = slack - growth >= editors::kTolerance ? growth : std::min(beyond, slack);
  ScaleColumnWidths(table, 1 - excess / rect.Width(), undoable);
  const TableAxis along(table, Axis::X);
  const float rest = std::min(beyond - excess, along.GetSize(new_column) - kNarrow);
  if (rest >= editors::kTolerance) ChangeSizes(along, {{new_column, -rest}}, undoable);
}
