#pragma once

// A cell of a table that is being edited.

#include <memory>
#include <vector>

#include "editors/fwd.h"
#include "editors/section_merge/layout_records.h"

class CJXQPDF_TableDataCell : public TableCellBase {
 public:
  using Handle = CJXQPDF_EditHandle;
  using Handles = std::vector<std::shared_ptr<Handle>>;

  CJXQPDF_TableDataCell() { row_span = column_span = 1; }
  explicit CJXQPDF_TableDataCell(const TableCellBase& base) : TableCellBase(base) {}

  int LastRow() const { return row + row_span - 1; }
  int LastColumn() const { return column + column_span - 1; }
  bool Covers(int at_row, int at_column) const {
    return at_row >= row && at_row <= LastRow() && at_column >= column && at_column <= LastColumn();
  }

  // The rectangle reaches to the middle of the rulings around the cell. RecomputeGeometry sets it.
  const CJXQ_FloatRect& GetRect() const { return rect_; }
  void SetRect(const CJXQ_FloatRect& rect) { rect_ = rect; }
  CJXQ_FloatRect GetOuterRect() const;  // with its borders
  CJXQ_FloatRect GetInnerRect() const;  // without them
  // Returns the inner rectangle without the paddings, unless nothing would be left.
  CJXQ_FloatRect GetContentRect() const;
  // Returns the bounding box of the contents; a small box at the centre of an empty cell.
  CJXQ_FloatRect GetContentBounds() const;

  // Negative values are ignored.
  void SetPadding(base::Side side, float value);
  // Of several bits for the same direction, right is preferred to centre, and bottom to top. The default is
  // left and middle.
  void SetAlignmentFlags(int flags);
  int GetHorizontalAlignment() const { return alignment & editors::cell_alignment::kHorizontal; }
  int GetVerticalAlignment() const { return alignment & editors::cell_alignment::kVertical; }
  // Returns bits for the sides that are shown: 1 left, 2 bottom, 4 right, 8 top.
  int GetBorderMask() const;

  // ---- Contents: texts, images, paths. The registry owns their handles. ----
  Handles GetContents() const;  // without deleted ones
  // Returns whether there are lines or shapes, such as those of a nested table. The contents are then moved
  // together.
  bool HasDrawings() const;
  void AddContent(Handle& handle);
  // Returns false if it was not in the cell.
  bool RemoveContent(const Handle& handle);
  void ClearObjects() { contents.clear(); }
  int CountLiveContentObjects() const { return static_cast<int>(GetContents().size()); }
  // Returns the index of the lowest or topmost content in the page's list of objects; -1 if the cell is
  // empty.
  int GetContentObjectRange(bool lowest) const;
  // Sorts the contents from top to bottom, and from left to right.
  void SortContentObjects();
  // Sets the position in the contents as well.
  void SetPosition(int new_row, int new_column);

  std::vector<std::weak_ptr<Handle>> contents;  // includes deleted ones, which Undo can restore

 private:
  CJXQ_FloatRect rect_;
};

using TableCellPtr = std::shared_ptr<CJXQPDF_TableDataCell>;

namespace editors {

using CellPlaces = std::vector<std::pair<TableCellPtr, CJXQ_FloatRect>>;

}  // namespace editors
