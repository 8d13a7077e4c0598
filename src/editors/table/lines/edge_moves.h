#pragma once

#include <unordered_map>

#include "editors/table/model/table_axis.h"
#include "editors/table/table_editor.h"

namespace editors {

// Lines between which no cell starts or ends look like one line to the user. These are its first line and the
// one after it.
struct ShownLine {
  static ShownLine At(const TableAxis& along, int line);
  float SizeIn(const TableAxis& along) const { return along.GetEdge(end) - along.GetEdge(first); }

  int first = 0, end = 0;
};

// Moves the far edge of a line, or else the near edge of the table, in the grid only: positive amounts lead
// away from the start. Lines that it would pass share what is left of them.
void MoveGridEdge(const TableAxis& along, int line, bool is_near, float by);

// Contents stay where their cells are, whatever happens to the grid: made before the change, told after it.
class CellFollower {
 public:
  explicit CellFollower(CJXQPDF_TableEditHandle& table);
  // Contents of cells that have moved do so too. Where the size has changed, they are set anew.
  void Follow(CJXQPDF_TableEditor& editor, bool record) const;

 private:
  CJXQPDF_TableEditHandle& table_;
  std::unordered_map<TableCellPtr, CJXQ_FloatRect> rects_;
};

}  // namespace editors
