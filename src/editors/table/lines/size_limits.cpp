// Measures by how much rows and columns can shrink.

#include <algorithm>
#include <cmath>

#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"

using base::Axis;
using editors::IsNearZero;
using editors::kTolerance;

namespace {

// The least size of the contents, even in an empty cell.
constexpr float kLeastContentSize = 8;

// Returns the least free space of all cells in this line.
template <class Measure>
float LeastRoom(const CJXQPDF_TableEditHandle& table, Axis axis, int line, Measure measure) {
  const TableAxis along(const_cast<CJXQPDF_TableEditHandle&>(table), axis);
  if (line < 0 || line >= along.Count()) return 0;
  // A merged cell may have more free space than the line is wide.
  float room = editors::ShownLine::At(along, line).SizeIn(along) - kLeastContentSize;
  // A cell that spans several lines limits each of them by its whole free space. In a column 50
  // wide, a merged cell with 70 to spare still leaves only 50 - 8 = 42.
  table.ForEachCell([&](const TableCellPtr& cell) {
    if (along.Covers(*cell, line)) room = std::min(room, measure(*cell));
  });
  // Contents that already overflow give a negative room, which counts as none.
  return std::max(room, 0.0f);
}

}  // namespace

// Measures texts and other contents apart, and the wider group decides: a text of 60 that starts 5
// from the left beats a picture of 40 and gives about 65.
float TableOperationContext::GetCellContentWidth(const Cell& cell) {
  // Without this the widest line of text might be broken.
  constexpr float kRounding = 0.01f;
  if (cell.HasDrawings()) return std::max(cell.GetContentBounds().Width(), kLeastContentSize);
  const float left = cell.GetContentRect().left;
  float text = 0, offset = 0;
  CJXQ_FloatRect others;
  for (const auto& content : cell.GetContents()) {
    const CJXQ_FloatRect rect = content->GetBoundingRect(/*with_owner=*/false);
    if (!content->IsTextHandle()) {
      others.UnionNonEmpty(rect);
      continue;
    }
    text = std::max(text, rect.Width() + kRounding);
    // Only in left-aligned cells does the distance from the left edge have to stay. The largest
    // distance is added to the widest text even if they belong to different texts: 80 wide at 0
    // and 30 wide at 10 need 90.
    if (cell.GetHorizontalAlignment() == editors::cell_alignment::kLeft)
      offset = std::max(offset, rect.left - left);
  }
  return std::max({text + offset, others.Width(), kLeastContentSize});
}

float TableOperationContext::GetColumnShrinkLimit(const Table& table, int column) const {
  // Uses the content width rather than the bounds, so that the space beside centred text counts as
  // free.
  return LeastRoom(table, Axis::X, column, [](const Cell& cell) {
    return cell.GetContentRect().Width() - GetCellContentWidth(cell);
  });
}

float TableOperationContext::GetRowShrinkLimit(const Table& table, int row) const {
  return LeastRoom(table, Axis::Y, row, [](const Cell& cell) {
    return cell.GetContentRect().Height() - cell.GetContentBounds().Height();
  });
}

float TableOperationContext::GetTotalColumnSlack(Table& table) const {
  const TableAxis along(table, Axis::X);
  float slack = 0;
  for (int column = 0; column < along.Count(); column = editors::ShownLine::At(along, column).end)
    slack += GetColumnShrinkLimit(table, column);
  return slack;
}

// Takes equal shares until the smallest room is used up, then goes on with the rest. Taking 30
// from rooms of 5, 20 and 20 takes 5 from each, then 7.5 from the two that are left: 5, 12.5 and
// 12.5.
void editors::DistributeReduction(float amount, std::map<int, float>& room, std::map<int, float>& taken) {
  // Each pass uses up either the amount or the room of at least one line, so as many passes as
  // lines are enough.
  for (size_t pass = room.size(); pass > 0 && amount > 0; --pass) {
    int givers = 0;
    float least = 0;
    for (const auto& [line, left] : room) {
      // A used-up line would make the least room, and with it the share, about zero, and nothing
      // more would be taken.
      if (IsNearZero(left)) continue;
      least = givers++ == 0 ? left : std::min(least, left);
    }
    // What is still left of the amount is dropped; callers see from `taken` how much was found.
    if (givers == 0) return;
    // Has to be fixed before the loop below, which lowers `amount` as it goes.
    const float share = std::min(least, amount / static_cast<float>(givers));
    for (auto& [line, left] : room) {
      if (IsNearZero(left)) continue;
      left -= share;
      taken[line] += share;
      amount -= share;
    }
    if (amount < kTolerance) return;
  }
}
