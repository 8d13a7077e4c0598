/*
 * Divides an area into cells and notes each box in the cells it lies in, so that a question tries
 * few others than those near it. Add and Meeting both find cells through CellsUnder, and have to
 * use the same cell counts to agree. When boxes crowd the cells, Add rebuilds the grid with fewer
 * of them and keeps the indices.
 */
#include "layout/basics/box_grid.h"

namespace layout {
namespace {

constexpr int kMaxCells = 1 << 16, kMaxCellsPerSide = 512;
constexpr double kBoxesPerCell = 4;
// A rule across the whole page still goes into cells; a background does not.
constexpr int kMaxCellsPerBox = kMaxCellsPerSide;
// On average. Where thousands of boxes lie on each other, small cells would only repeat the same ones.
constexpr int kMostCellsFilled = 24, kFewBoxes = 1000;

CJXQDFLR_Rect AreaOf(std::span<const CJXQDFLR_Rect> boxes) {
  CJXQDFLR_Rect area;
  for (const CJXQDFLR_Rect& box : boxes) {
    if (!box.IsInvalid() && std::isfinite(box.Width() + box.Height())) area.Union(box);
  }
  return area;
}

// Cells are about square: the rows of a long table would else share few of them.
PerAxis<int> CountCells(const CJXQDFLR_Rect& area, size_t expected_count) {
  // For 1,000 boxes on a square area this is 250 cells, whose root of 15.8 makes 16 columns and 16
  // rows. An area twice as wide as high gets 23 by 12.
  const double cells = std::min<double>(expected_count / kBoxesPerCell, kMaxCells);
  const double ratio = area.HasArea() ? double{area.Width()} / area.Height() : 1;
  const auto count = [](double squared) {
    return std::clamp(base::CeilToInt(std::sqrt(std::min<double>(squared, kMaxCells * 16.0))), 1,
                      kMaxCellsPerSide);
  };
  return {count(cells * ratio), count(cells / ratio)};
}

}  // namespace

BoxGrid::BoxGrid(std::span<const CJXQDFLR_Rect> boxes) : BoxGrid(AreaOf(boxes), boxes.size()) {
  for (const CJXQDFLR_Rect& box : boxes) Add(box);
}

// ChainAt for the row behind the last gives the number of chains. It reads cell_count_, which
// therefore has to be declared before last_entries_.
BoxGrid::BoxGrid(const CJXQDFLR_Rect& area, size_t expected_count)
    : area_(area),
      cell_count_(CountCells(area, expected_count)),
      last_entries_(ChainAt(0, cell_count_.y, false, false), -1) {
  boxes_.reserve(expected_count);
}

int BoxGrid::Add(const CJXQDFLR_Rect& box) {
  const int index = Count();
  boxes_.push_back(box);
  if (box.IsInvalid()) return index;

  const PixelRect cells = CellsUnder(box);
  if (cells.Area() > kMaxCellsPerBox) {
    large_boxes_.push_back(index);
    return index;
  }
  for (int row = cells.y; row < cells.Rows().end; ++row) {
    for (int column = cells.x; column < cells.Columns().end; ++column) {
      int& last = last_entries_[ChainAt(column, row, column == cells.x, row == cells.y)];
      entries_.push_back({index, last});
      last = static_cast<int>(entries_.size()) - 1;
    }
  }
  if (index < kFewBoxes || std::ssize(entries_) <= int64_t{kMostCellsFilled} * index) return index;

  // Begin anew with cells twice as long, along the axis on which the boxes fill more of them.
  int64_t columns = 0, rows = 0;
  for (const CJXQDFLR_Rect& known : boxes_) {
    const PixelRect filled = known.IsInvalid() ? PixelRect{} : CellsUnder(known);
    columns += filled.Columns().Length();
    rows += filled.Rows().Length();
  }
  // An expected count of 0 makes a single cell, so the counts and chains are replaced here; five
  // columns become three. Adding the boxes may coarsen the grid again, but with one cell left a
  // box has one entry and this ends.
  BoxGrid coarser(area_, 0);
  coarser.cell_count_ = cell_count_;
  int& count = coarser.cell_count_[columns > rows ? Axis::X : Axis::Y];
  count = (count + 1) / 2;
  coarser.last_entries_.assign(coarser.ChainAt(0, coarser.cell_count_.y, false, false), -1);
  for (const CJXQDFLR_Rect& known : boxes_) coarser.Add(known);
  *this = std::move(coarser);
  return index;
}

std::vector<int> BoxGrid::Meeting(const CJXQDFLR_Rect& box) const {
  std::vector<int> found;
  if (box.IsInvalid()) return found;
  for (const int index : large_boxes_) {
    if (boxes_[index].Meets(box)) found.push_back(index);
  }
  const PixelRect cells = CellsUnder(box);
  for (int row = cells.y; row < cells.Rows().end; ++row) {
    for (int column = cells.x; column < cells.Columns().end; ++column) {
      // Two boxes may share many cells; the first of these counts.
      for (int first_column = column != cells.x; first_column <= 1; ++first_column) {
        // A box is taken in the first column that it shares with the question: either the question
        // begins there, and both kinds of chain are read, or the box does. With a box in columns 2
        // to 5 and a question in 4 to 7, column 4 finds it and column 5 skips its chain. Rows work
        // alike.
        for (int first_row = row != cells.y; first_row <= 1; ++first_row) {
          for (int entry = last_entries_[ChainAt(column, row, first_column, first_row)]; entry >= 0;
               entry = entries_[entry].previous) {
            const int index = entries_[entry].box;
            if (boxes_[index].Meets(box)) found.push_back(index);
          }
        }
      }
    }
  }
  std::ranges::sort(found);
  return found;
}

PixelRect BoxGrid::CellsUnder(const CJXQDFLR_Rect& box) const {
  const auto cells_along = [&](Axis axis) -> CJXQDFLR_IntRange {
    const CJXQDFLR_FloatRange whole = Along(area_, axis);
    if (!whole.HasLength() || !std::isfinite(whole.Length())) return {0, 1};
    const auto cell_at = [&](double value) {
      // What lies outside the area goes to the cells at its edge, for boxes and questions alike,
      // so they still find each other. The upper edge itself falls there too: with 10 cells it
      // gives 10, which becomes 9.
      return std::clamp(base::FloorToInt((value - whole.lo) / whole.Length() * cell_count_[axis]), 0,
                        cell_count_[axis] - 1);
    };
    return {cell_at(Along(box, axis).lo), cell_at(Along(box, axis).hi) + 1};
  };
  return PixelRect::FromRanges(Axis::X, cells_along(Axis::X), cells_along(Axis::Y));
}

}  // namespace layout
