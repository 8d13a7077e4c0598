#pragma once

// The lines between the rows and columns of a table, told by where its cells end.

#include <optional>

#include "layout/elements/element_access.h"

namespace layout {

// A cell of a table, or what a frame holds.
struct PlacedCell {
  CJXQDFLR_StructureElement* element;
  CJXQDFLR_Rect box;
  CellSpan span;  // null ranges where the cell doesn't say
};

struct TableLines {
  const CJXQDFLR_RangeList& operator[](Axis axis) const { return axis == Axis::X ? columns : rows; }
  CJXQDFLR_RangeList& operator[](Axis axis) { return axis == Axis::X ? columns : rows; }

  CJXQDFLR_RangeList columns, rows;  // from the left, and from the bottom
};

// Collects the cells of a table, without those of tables within it. A frame has one.
std::vector<PlacedCell> CollectTableCells(const CJXQDFLR_StructureElement& table);
// Returns nothing where lines lie less than a unit apart, or in the wrong order.
std::optional<TableLines> BuildGridLines(std::span<const PlacedCell> cells);

// Returns -1 where there is none.
int FindLineIndex(const CJXQDFLR_RangeList& lines, float position);
// Returns nothing when an edge lies on no line. Rows count from the top.
std::optional<CellSpan> FindSpan(const CJXQDFLR_Rect& box, const TableLines& lines);

}  // namespace layout
