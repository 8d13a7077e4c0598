#pragma once

#include <unordered_map>

#include "editors/table/model/table_axis.h"
#include "editors/table/table_editor.h"

namespace editors {

// A range of lines between which no cell starts or ends. The user sees them as one row or column.
struct ShownLine {
  static ShownLine At(const TableAxis& along, int line);
  float SizeIn(const TableAxis& along) const { return along.GetEdge(end) - along.GetEdge(first); }

  int first = 0, end = 0;  // `end` is the line after the last one
};

// Moves the far edge of a line, or with `is_near` the first edge of the table, in the grid only. Positive
// amounts increase the position. Lines that the edge would pass share the remaining space.
void MoveGridEdge(const TableAxis& along, int line, bool is_near, float by);

// Moves contents with their cells. Create it before a change of the grid, and call Follow afterwards.
class CellFollower {
 public:
  explicit CellFollower(CJXQPDF_TableEditHandle& table);
  // Moves the contents of cells that have moved, and arranges those of wider or narrower cells again; with
  // `edited` only those of this cell.
  void Follow(CJXQPDF_TableEditor& editor, Undoable undoable,
              const CJXQPDF_TableDataCell* edited = nullptr) const;

 private:
  CJXQPDF_TableEditHandle& table_;
  std::unordered_map<TableCellPtr, CJXQ_FloatRect> rects_;
};

}  // namespace editors
