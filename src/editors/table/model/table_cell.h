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

  // Between the middles of the rulings around it. The table's geometry sets it; see RecomputeGeometry.
  const CJXQ_FloatRect& GetRect() const { return rect_; }
  void SetRect(const CJXQ_FloatRect& rect) { rect_ = rect; }
  CJXQ_FloatRect GetOuterRect() const;  // with half of the borders
  CJXQ_FloatRect GetInnerRect() const;  // without them
  // Without the paddings too, unless they leave nothing.
  CJXQ_FloatRect GetContentRect() const;
  // Around what is in the cell; a small box in its middle if that is nothing.
  CJXQ_FloatRect GetContentBounds() const;

  // Negative ones are ignored.
  void SetPadding(base::Side side, float value);
  // Takes the lowest bit of none, and of several the one that is farthest from the start; left and middle if
  // there is none.
  void SetAlignmentFlags(int flags);
  int GetHorizontalAlignment() const { return alignment & editors::cell_alignment::kHorizontal; }
  int GetVerticalAlignment() const { return alignment & editors::cell_alignment::kVertical; }
  // The sides that are shown: 1 left, 2 bottom, 4 right, 8 top.
  int GetBorderMask() const;

  // ---- What is in it: texts, images, paths. The registry owns the handles. ----
  Handles GetContents() const;  // that still exist and are not deleted
  // Lines and shapes, such as those of a smaller table: only as a whole can the contents be moved then.
  bool HasDrawings() const;
  void AddContent(Handle& handle);
  // False if it was not in the cell.
  bool RemoveContent(const Handle& handle);
  void ClearObjects() { contents.clear(); }
  int CountLiveContentObjects() const { return static_cast<int>(GetContents().size()); }
  // The place of the lowest or of the topmost content in the page's list; -1 without any.
  int GetContentObjectRange(bool lowest) const;
  // From top to bottom, and from left to right.
  void SortContentObjects();
  // The contents learn it too.
  void SetPosition(int new_row, int new_column);

  std::vector<std::weak_ptr<Handle>> contents;  // with deleted ones, which undoing brings back

 private:
  CJXQ_FloatRect rect_;
};

using TableCellPtr = std::shared_ptr<CJXQPDF_TableDataCell>;
