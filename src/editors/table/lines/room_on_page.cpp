// Keeps a table that has grown on its page, and off what stands around it.

#include <algorithm>

#include "editors/manager/grips.h"
#include "editors/section/room_below/floors.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/surroundings.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"

using base::Axis;

// The limit starts at the page edge less a margin, and each inked neighbour beside the table may
// lower it. It does not fall below the old right edge, so a table that already reached too far is
// not asked to become narrower than it was.
float TableOperationContext::FindRightLimit(const Table& table, const CJXQ_FloatRect& old_rect) const {
  constexpr float kTouching = 1;
  float limit = std::max(table.GetPDFPage()->GetBBox().right - editors::kLeastMargin, old_rect.right);
  for (const editors::Neighbour& neighbour : editor_.GetNeighbours(table)) {
    const CJXQ_FloatRect& box = neighbour.on_page;
    // A neighbour counts if it begins at or right of the old edge and shares more than a touch of
    // the table's height. Without the tolerance, boxes that merely meet the table's upper or lower
    // edge would stop it too.
    const bool is_beside = box.left > old_rect.right - kTouching && box.bottom < old_rect.top - kTouching &&
                           box.top > old_rect.bottom + kTouching;
    if (is_beside && neighbour.has_ink && !neighbour.IsWhiteGround())
      limit = std::min(limit, std::max(box.left - editors::kLeastMargin, old_rect.right));
  }
  return limit;
}

float TableOperationContext::FindExcess(const Table& table, Axis axis, const CJXQ_FloatRect& old_rect,
                                        float by) const {
  const CJXQ_FloatRect rect = table.GetObjectRect();
  const bool is_across = axis == Axis::X;
  // Adds what the table has already grown to what it is about to grow: 500 wide before, 520 now
  // and `by` 10 make 30.
  const float growth = by + (is_across ? rect.Width() - old_rect.Width() : rect.Height() - old_rect.Height());
  if (growth < editors::kTolerance) return 0;  // it may be dragged anywhere
  // Rows grow downwards, so the lower edge to test lies `by` below the present one.
  if (!is_across) return editor_.FindMissingRoom(table, old_rect, rect.bottom - by);
  const float right = rect.right + by;
  // Can be negative while there is still room: a right edge at 520 with a limit of 540 gives -20,
  // which DrawCloser takes as nothing to do. A table that got wider without moving its right edge
  // gives 0.
  return right - old_rect.right < editors::kTolerance ? 0 : right - FindRightLimit(table, old_rect);
}

// Adds up, over the shown rows, the least space left in a cell once its texts are broken at the
// new widths. Rows with 5 to spare and 12 too little give -5 + 12 = 7.
float TableOperationContext::FindGrowth(Table& table, const std::map<int, float>& widenings) {
  const TableAxis rows(table, Axis::Y);
  float growth = 0;
  for (int row = 0; row < rows.Count(); row = editors::ShownLine::At(rows, row).end) {
    // A row in which no cell begins counts its whole height as free.
    float free = editors::ShownLine::At(rows, row).SizeIn(rows);
    table.ForEachCell([&](const TableCellPtr& cell) {
      // A merged cell is measured once, at its first row, with its full height.
      if (cell->row != row) return;
      CJXQ_FloatRect area = cell->GetContentRect();
      float room = area.Height() - cell->GetContentBounds().Height();
      for (const auto& [column, by] : widenings)
        if (cell->column <= column && column <= cell->LastColumn()) area.right += by;
      for (const auto& text : cell->GetContents()) {
        CJXQPDF_TextEditor& text_editor = *editor_.GetTextEditor(text.get());
        if (!text->IsTextHandle() || !text_editor.SelectHandle(text.get(), false)) continue;
        if (!editors::IsUprightText(*text)) continue;
        // Gives back the present height of the text before the trial takes off the new one. With
        // 20 to spare, a text that goes from 30 to 45 high leaves 20 + 30 - 45 = 5.
        room += editors::RectOfContent(*text).Height();
        editors::TryTextWidth(text_editor, *text, area.left, area.right,
                              [&] { room -= editors::RectOfContent(*text).Height(); });
      }
      free = std::min(free, room);
    });
    growth -= free;
  }
  return growth;
}

std::map<int, float> TableOperationContext::DrawCloser(const TableAxis& along, float by,
                                                       const std::set<int>& kept) const {
  std::map<int, float> room, changes;
  // With less than the tolerance to take, no room is collected and the result is empty.
  for (int line = 0; by >= editors::kTolerance && line < along.Count();
       line = editors::ShownLine::At(along, line).end)
    if (!kept.contains(line)) room[line] = GetShrinkLimit(along.table(), along.axis(), line);
  editors::DistributeReduction(by, room, changes);
  // What was taken is positive, but ChangeSizes expects negative amounts for lines that shrink.
  for (auto& [line, change] : changes) change = -change;
  return changes;
}
