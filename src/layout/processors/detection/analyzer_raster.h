#pragma once

// A coarse picture of a page, by which the analyses before a detection find out what may belong together:
// boxes of elements are painted on a grid of bytes, and neighbouring cells that hold enough form regions.
// Rows count upwards from the foot of the region around all elements.

#include <cstdint>
#include <vector>

#include "layout/elements/element_access.h"

namespace layout {

// NearlyContains takes this: a tenth of the smaller box may stick out.
inline constexpr float kNearlyAll = 0.9f;

// The ink of a path, the box of anything else. Kept for the job.
CJXQDFLR_Rect GetElementBox(const CJXQDFLR_ContentElement& element);

class CJXQDFLR_BaseAnalyzer {
 public:
  using Component = std::vector<int>;  // the indices of its cells
  using Grid = std::vector<uint8_t>;

  static constexpr float kSizeLimit = 351.999f;  // cells along the longer side
  static constexpr uint8_t kFilled = 130;        // cells from here on form components

  // The elements are borrowed.
  explicit CJXQDFLR_BaseAnalyzer(ElementSpan elements);

  // Empties the grids. False for a region that is less than a unit wide or high.
  bool PrepareRaster(float size_limit = kSizeLimit);

  ElementSpan elements() const { return elements_; }
  const CJXQDFLR_Rect& region() const { return region_; }
  int rows() const { return rows_; }
  int columns() const { return columns_; }
  float scale() const { return scale_; }  // units of the page to a cell, at least 1

  // ---- From the page to cells and back. Edges go to the nearest cell, within the grid.

  PixelRect CellsOf(const CJXQDFLR_Rect& box) const;
  PixelRect CellsUnder(const CJXQDFLR_Rect& box) const;  // all that it touches
  PixelRect CellsOf(const Component& component) const;
  int IndexOf(int column, int row) const { return row * columns_ + column; }
  // The boxes have a margin of one cell.
  std::vector<CJXQDFLR_Rect> GetComponentBoxes(std::span<const Component> components) const;

  // ---- Painting

  // Counts text, which never fills a cell by itself.
  void IncrementCellCounts(const PixelRect& cells);
  // Graphics. A weak mark fills only cells that have another mark, of either kind.
  enum class Mark : uint8_t { kStrong, kWeak };
  void MarkCells(const PixelRect& cells, Mark mark = Mark::kStrong);
  void FillRuleCells(const PixelRect& cells);
  // Fills each whole block of so many cells a side that holds some graphics, so that these hang together.
  void FillBlocks(int side);
  void ConsumeComponents(std::span<const Component> components);  // their cells are empty afterwards

  // ---- Reading

  // Cells that touch along an edge. In the order of their first cells, from the foot upwards.
  std::vector<Component> FindConnectedComponents(const Grid& grid) const;
  // Leaves only thin horizontal strokes that have a partner from the same place to the same place.
  void FindPairedStrokes(std::vector<Component>& components) const;

  Grid marks;  // what IncrementCellCounts and MarkCells paint
  Grid rules;  // what FillRuleCells paints

 private:
  PixelRect CellsBetween(const CJXQDFLR_Rect& box, int (*begin)(double), int (*end)(double)) const;

  ElementSpan elements_;
  const CJXQDFLR_Rect region_;
  int rows_ = 0, columns_ = 0;
  float scale_ = 0;
};

}  // namespace layout
