/*
 * Lays a grid of cells over the region of some elements and turns connected groups of filled cells
 * back into boxes on the page. PrepareRaster must succeed first, since it sets the scale and the
 * size on which the other grid methods depend. Callers then mark cells in two separate grids, one
 * for marks and one for rules, and search a grid for components. Components are lists of cell
 * indices, row by row, and hold only for the grid size they were found with.
 */
#include "layout/processors/detection/analyzer_raster.h"

#include <algorithm>
#include <unordered_map>

#include "base/numbers.h"
#include "layout/elements/ink/element_ink.h"

namespace layout {
namespace {

// Keyed by the address of the element, so an entry is good only while that element lives.
struct DetectionBoxes {
  std::unordered_map<const CJXQDFLR_ContentElement*, CJXQDFLR_Rect> boxes;
};

// The index is row * columns + column, which CellsOf and the search take apart again. A rectangle
// without width or height visits nothing.
void ForEachCell(const PixelRect& cells, int columns, auto visit) {
  for (int row = cells.y; row < cells.y + cells.height; ++row) {
    for (int column = cells.x; column < cells.x + cells.width; ++column) visit(row * columns + column);
  }
}

}  // namespace

CJXQDFLR_Rect GetElementBox(const CJXQDFLR_ContentElement& element) {
  // Paths are measured by their ink, other elements by their own box.
  if (!element.IsPath()) return BoxOf(element);
  auto& boxes = element.GetRecognizeContext().PerJob<DetectionBoxes>().boxes;
  // One lookup both finds and reserves the entry, so the ink of a path is measured on the first
  // request and read from the map afterwards.
  const auto [found, is_new] = boxes.try_emplace(&element);
  if (is_new) found->second = InkOf(element).Box();
  return found->second;
}

CJXQDFLR_BaseAnalyzer::CJXQDFLR_BaseAnalyzer(ElementSpan elements)
    : elements_(elements), region_(BoxOf(elements)) {}

bool CJXQDFLR_BaseAnalyzer::PrepareRaster(float size_limit) {
  if (region_.IsInvalid()) return false;
  const float width = std::trunc(region_.Width()), height = std::trunc(region_.Height());
  // Written as a negation so that a width or height that is not a number fails too.
  if (!(width >= 1 && height >= 1)) return false;
  const float longest = std::max(width, height);
  // The longer side gets at most size_limit cells, and a cell is never smaller than 1. A region of
  // 1200 by 600 with a limit of 300 has the scale 4, with 300 columns and 150 rows; one of 200 by
  // 100 keeps the scale 1.
  scale_ = longest / std::min(longest, size_limit);
  rows_ = base::ToIntClamped(height / scale_);
  columns_ = base::ToIntClamped(width / scale_);
  // The scale follows the longer side, so a very thin region can be left without a single row or
  // column.
  if (rows_ < 1 || columns_ < 1) return false;
  marks.assign(size_t(rows_) * columns_, 0);
  rules.assign(size_t(rows_) * columns_, 0);
  return true;
}

// Rounds both ends to the nearest cell border, so a small box may get no cells. At scale 4, a
// range from 7 to 9 becomes 1.75 to 2.25, and both ends round to 2.
PixelRect CJXQDFLR_BaseAnalyzer::CellsOf(const CJXQDFLR_Rect& box) const {
  return CellsBetween(box, base::RoundToInt, base::RoundToInt);
}

// Rounds outwards, so each cell that the box touches is included: the same range from 7 to 9 gets
// cells 1 and 2.
PixelRect CJXQDFLR_BaseAnalyzer::CellsUnder(const CJXQDFLR_Rect& box) const {
  return CellsBetween(box, base::FloorToInt, base::CeilToInt);
}

PixelRect CJXQDFLR_BaseAnalyzer::CellsBetween(const CJXQDFLR_Rect& box, int (*begin)(double),
                                              int (*end)(double)) const {
  if (box.IsInvalid()) return {};
  const auto cells = [&](CJXQDFLR_FloatRange range, float origin, int count) {
    // Needs at least one row and column, or the limits of the clamp would be reversed. Parts
    // outside the region are cut off, and the end never comes before the beginning. Rows count
    // from the bottom of the region.
    const int first = std::clamp(begin((range.lo - origin) / scale_), 0, count - 1);
    return CJXQDFLR_IntRange{first, std::clamp(end((range.hi - origin) / scale_), first, count)};
  };
  return PixelRect::FromRanges(Axis::X, cells(box.Horizontal(), region_.left, columns_),
                               cells(box.Vertical(), region_.bottom, rows_));
}

PixelRect CJXQDFLR_BaseAnalyzer::CellsOf(const Component& component) const {
  CJXQDFLR_IntRange columns, rows;
  for (const int cell : component) {
    columns.AddIndex(cell % columns_);
    rows.AddIndex(cell / columns_);
  }
  return component.empty() ? PixelRect{} : PixelRect::FromRanges(Axis::X, columns, rows);
}

std::vector<CJXQDFLR_Rect> CJXQDFLR_BaseAnalyzer::GetComponentBoxes(
    std::span<const Component> components) const {
  std::vector<CJXQDFLR_Rect> boxes;
  for (const Component& component : components) {
    const PixelRect cells = CellsOf(component);
    // The last cell may be wider than the others: it goes on to the edge of the region.
    const auto range = [this](CJXQDFLR_FloatRange region, int first, int end, int count) {
      // The box begins one cell before the first filled one, but not outside the region. At scale
      // 4 in a region from 10, cells 3 to 5 give a range from 18 to 34.
      return CJXQDFLR_FloatRange{region.lo + scale_ * static_cast<float>(std::max(first - 1, 0)),
                                 end >= count ? region.hi : region.lo + scale_ * static_cast<float>(end)};
    };
    boxes.push_back(CJXQDFLR_Rect::FromRanges(
        Axis::X, range(region_.Horizontal(), cells.x, cells.x + cells.width, columns_),
        range(region_.Vertical(), cells.y, cells.y + cells.height, rows_)));
  }
  return boxes;
}

// Counts stop below the bit for graphics, and with it at the largest number.
void CJXQDFLR_BaseAnalyzer::IncrementCellCounts(const PixelRect& cells) {
  // One more would turn 127 into the bit for graphics, and 255 would wrap to 0.
  ForEachCell(cells, columns_, [this](int cell) { marks[cell] += marks[cell] != 127 && marks[cell] != 255; });
}

void CJXQDFLR_BaseAnalyzer::MarkCells(const PixelRect& cells, Mark mark) {
  const uint8_t bits = mark == Mark::kWeak ? 128 : kFilled;
  ForEachCell(cells, columns_, [&](int cell) {
    // The bits leave the count below them in place, and the mark itself counts as one: a cell with
    // 3 becomes 132 by a weak mark. On an empty cell, 127 weak marks add up to 255.
    marks[cell] |= bits;
    marks[cell] += marks[cell] != 255;
  });
}

void CJXQDFLR_BaseAnalyzer::FillRuleCells(const PixelRect& cells) {
  ForEachCell(cells, columns_, [this](int cell) { rules[cell] = kFilled; });
}

void CJXQDFLR_BaseAnalyzer::FillBlocks(int side) {
  constexpr uint8_t kGraphic = 0x80;
  // Blocks are whole squares from cell 0, so with 10 rows and a side of 4, the last 2 rows stay as
  // they are. The side must be at least 1, or the loops would not advance.
  for (int row = 0; row + side <= rows_; row += side) {
    for (int column = 0; column + side <= columns_; column += side) {
      const auto for_each_line = [&](auto visit) {
        for (int i = row; i < row + side; ++i) visit(marks.begin() + IndexOf(column, i));
      };
      bool has_graphics = false;
      for_each_line([&](auto cells) {
        has_graphics |= std::any_of(cells, cells + side, [](uint8_t cell) { return cell & kGraphic; });
      });
      // One cell with the bit for graphics fills its whole block, which joins marks that lie close
      // together. The filling waits until all lines of the block have been looked at.
      if (has_graphics) for_each_line([&](auto cells) { std::fill_n(cells, side, kFilled); });
    }
  }
}

void CJXQDFLR_BaseAnalyzer::ConsumeComponents(std::span<const Component> components) {
  for (const Component& component : components) {
    // Just below the limit of FindConnectedComponents, so a later search of marks passes over
    // these cells.
    for (const int cell : component) marks[cell] = kFilled - 1;
  }
}

// The grid must have rows_ * columns_ cells. Cells join by their sides, not by their corners, and
// components come out in the order of their lowest cell.
std::vector<CJXQDFLR_BaseAnalyzer::Component> CJXQDFLR_BaseAnalyzer::FindConnectedComponents(
    const Grid& grid) const {
  std::vector<Component> components;
  std::vector<bool> is_visited(grid.size());
  const auto visit = [&](int cell, Component& component) {
    if (is_visited[cell] || grid[cell] < kFilled) return;
    // Set when a cell is added, not when its neighbours are visited, so that no cell gets into the
    // list twice.
    is_visited[cell] = true;
    component.push_back(cell);
  };
  for (int seed = 0; seed < static_cast<int>(grid.size()); ++seed) {
    Component component;
    visit(seed, component);
    // The component is its own queue: visit appends to it while the loop reads on, so the size
    // must be read anew each time.
    for (size_t next = 0; next < component.size(); ++next) {
      const int cell = component[next], column = cell % columns_, row = cell / columns_;
      // Without these checks, the first cell of a row would join the last cell of the row before.
      if (column > 0) visit(cell - 1, component);
      if (column + 1 < columns_) visit(cell + 1, component);
      if (row > 0) visit(cell - columns_, component);
      if (row + 1 < rows_) visit(cell + columns_, component);
    }
    if (!component.empty()) components.push_back(std::move(component));
  }
  return components;
}

// Keeps the components that are flat, wide strokes with a partner of nearly the same columns, and
// removes all others from the list. How far apart the two are in height is not compared.
void CJXQDFLR_BaseAnalyzer::FindPairedStrokes(std::vector<Component>& components) const {
  constexpr float kThickest = 5.25f, kShortest = 15.75f, kSameExtent = 0.95f;
  struct Stroke {
    CJXQDFLR_IntRange columns;
    size_t component;
  };
  std::vector<Stroke> strokes;
  for (size_t i = 0; i < components.size(); ++i) {
    const PixelRect cells = CellsOf(components[i]);
    // Sizes are in page units, not cells: at scale 1 a stroke has at most 5 rows and at least 16
    // columns.
    const bool is_stroke = scale_ * static_cast<float>(cells.height) < kThickest &&
                           scale_ * static_cast<float>(cells.width) >= kShortest;
    if (is_stroke) strokes.push_back({cells.Columns(), i});
  }
  std::vector<bool> is_paired(components.size());
  for (size_t i = 0; i < strokes.size(); ++i) {
    for (size_t j = i + 1; j < strokes.size(); ++j) {
      const CJXQDFLR_IntRange &a = strokes[i].columns, &b = strokes[j].columns;
      // Columns 0 to 100 and 2 to 100 share 98 of 100 and are a pair; 10 to 100 shares 90 and is
      // not. For strokes that do not overlap, this is zero or negative and fails as well.
      const int common = std::min(a.end, b.end) - std::max(a.begin, b.begin);
      const int all = std::max(a.end, b.end) - std::min(a.begin, b.begin);
      if (static_cast<float>(common) <= kSameExtent * static_cast<float>(all)) continue;
      is_paired[strokes[i].component] = is_paired[strokes[j].component] = true;
    }
  }
  size_t index = 0;
  // The counter relies on one call for each component, in order. It is captured by reference, so
  // copies of the predicate share it.
  std::erase_if(components, [&](const Component&) { return !is_paired[index++]; });
}

}  // namespace layout
