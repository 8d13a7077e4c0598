#pragma once

// The handle of a table, with its cells, its grid, the selected cells, and the objects that draw it.
//
// TableDrawing lets the rulings and fills of the page follow the rows and columns. It replaces them by
// others, made from the grid and the cells, once these get another look.

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "editors/handles/edit_handle.h"
#include "editors/section/room_below/room_below.h"
#include "editors/table/model/border_grid.h"
#include "editors/table/model/table_cell.h"
#include "editors/table/model/table_drawing.h"
#include "editors/table/model/table_selection.h"

class CJXQPDF_TableEditHandle final : public CJXQPDF_EditHandle {
 public:
  using Cell = CJXQPDF_TableDataCell;
  using CellPtr = TableCellPtr;
  using Row = std::vector<CellPtr>;  // the cells that start in one row of the grid, from the left

  explicit CJXQPDF_TableEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_EditHandle(editors::Kind::Table, handle_page) {}
  ~CJXQPDF_TableEditHandle() override;

  // ---- The interface of all handles ----
  void SetLayer(int new_layer) override;
  void SetPage(CPDFSDK_ViewPage* new_page) override;
  float GetRotation() const override;  // of its page
  bool IsValid() const override { return page; }
  bool IsEmpty() const override { return rows.empty(); }
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override { return GetObjectRect(with_owner); }
  void Reset() override { selection.Clear(); }
  std::vector<CJXQPDF_PageObject*> GetObjects() const override;
  void MoveBy(CJXQ_PointF by) override;
  int GetObjectIndex(bool lowest) const override;
  int GetHighestObjectIndex() const override;  // with the contents of the cells
  bool IsTableHandle() const override { return true; }
  void DestroyPageObject() override;
  // Destroys the former rulings and fills. The page keeps the present ones.
  void SetModified(bool modified) override { modified_ = modified; }
  bool IsModified() const override { return modified_; }

  // ---- Structure ----
  // From the top. Rows of the grid in which no cell starts are missing.
  std::vector<Row> rows;
  TableBorderGrid grid;
  int GetRowCount() const { return grid.CountRows(); }
  int GetColumnCount() const { return grid.CountColumns(); }
  // Inserts a cell by its row and column. Returns false for null, and if another cell starts there.
  bool AddCell(CellPtr cell);
  bool RemoveCell(const Cell& cell);
  int CellCount() const;
  void ForEachCell(const std::function<void(const CellPtr&)>& visit) const;
  // Makes the grid from the rectangles, spans and borders of the cells. Returns false for a table without
  // cells, or with too many.
  bool BuildGrid();
  // Copies the borders of a cell to the units of the grid that it covers. Units have no borders within the
  // cell.
  void CopyBordersToGrid(const Cell& cell);
  // Returns whether exactly one cell covers each unit of the grid.
  bool IsWhole() const;

  // ---- Finding cells, rows and columns. Null, or -1, if there is none. ----
  CellPtr CellAt(int row, int column) const;        // the cell that starts there
  CellPtr CellCovering(int row, int column) const;  // the cell that covers this unit
  CellPtr CellAtPoint(CJXQ_PointF point) const;
  CellPtr CellOf(const CJXQPDF_EditHandle& content) const;
  int RowIndexOfRow(int index) const;  // the row of the grid for an index of `rows`
  int LastRowIndex() const;            // 0 without rows
  int MaxLastColumn() const;           // the last column at which a cell starts
  int IsColumnStart(int column) const;
  int NextColumnStart(int column) const;
  int PrevColumnStart(int column) const;
  int NextRowStart(int row) const;
  int PrevRowStart(int row) const;
  // Return where the cells end that start in this line, unless it is the `exact` one that is meant.
  int LastColumnOfSpan(int column, bool exact) const;
  int LastRowOfSpan(int row, bool exact) const;
  // Return the neighbours in reading order, also in another row.
  CellPtr CellBefore(const Cell& cell) const;
  CellPtr CellAfter(const Cell& cell) const;
  // Returns the cell on the other side of a border.
  CellPtr CellBeside(const Cell& cell, base::Side side) const;
  CellPtr CellAbove(const Cell& cell) const { return CellBeside(cell, base::Side::Top); }
  CellPtr CellBelow(const Cell& cell) const { return CellBeside(cell, base::Side::Bottom); }

  // ---- Geometry ----
  CJXQ_FloatRect CellRect(int row, int column, bool whole) const;  // with its borders if `whole` is set
  // Return the rectangle of the narrowest cells that cover the column or row, or with `exact` that of all
  // cells which start there.
  CJXQ_FloatRect ColumnRect(int column, bool exact) const;
  CJXQ_FloatRect RowRect(int row, bool exact) const;
  float ColumnWidth(int column) const { return ColumnRect(column, false).Width(); }
  float RowHeight(int row) const { return RowRect(row, false).Height(); }
  CJXQ_FloatRect CellContentRect(int row, int column) const;  // the bounding box of its contents
  CJXQ_FloatRect SquareRect(int row, int column) const { return grid.GetRect(row, column); }
  // Returns the colour behind its contents: its own, or that of what the table stands on. A picture or
  // gradient counts as black if the letters on it are light, and else as white.
  pdf::Argb GroundOf(const Cell& cell) const;
  // Returns the lowest position of the contents of all cells that end in this row.
  float RowContentBottom(int row) const;
  // Must be called after any change of the grid or the cells. Updates the rectangles and borders of cells,
  // the positions in their contents, and the selection. A side of a merged cell is shown if it is shown for
  // all of its units.
  void RecomputeGeometry();

  // ---- Selection ----
  TableCellSelection selection;
  TableCellSelection& GetSelection() { return selection; }
  bool HasSelection() const { return !selection.IsEmpty(); }
  bool SelectCell(const CellPtr& cell) { return cell && selection.AddUnique(*cell); }
  bool SelectCellAt(int row, int column) { return SelectCell(CellAt(row, column)); }
  void SelectCellsInRect(const CJXQ_FloatRect& rect);  // exactly those that it touches
  void SelectRowOrColumn(int index, bool rows, bool clear_first);
  // Returns the present cells at the selected positions.
  std::vector<CellPtr> SelectedCells() const;
  std::vector<CJXQ_FloatRect> SelectedCellRects() const { return selection.CollectCellRects(); }
  // Return the columns or rows at which a cell starts within the selection.
  std::set<int> SelectedColumnStarts() const;
  std::set<int> SelectedRowStarts() const;
  TableCellSelection::Bounds SelectionBounds() const { return selection.GetBounds(); }
  bool SelectionContainsPoint(CJXQ_PointF point) const;
  bool IsSelectionRectangular() const;
  // Selects the present cells at the positions of another selection.
  void Reselect(const TableCellSelection& places);

  // ---- The page ----
  TableDrawing drawing;
  // What is drawn in the cells, but is the content of none: it goes with them, and is deleted with them.
  std::vector<std::weak_ptr<CJXQPDF_EditHandle>> companions;
  bool is_changing = false;     // see TableChange
  bool has_new_layout = false;  // by a command. Until then, contents may reach over the paddings of others.
  editors::RoomBelow room_below;
  // The contents of a copied table that lies on no page yet. They are not in the registry. Empty for other
  // tables.
  std::optional<std::vector<std::shared_ptr<CJXQPDF_EditHandle>>> off_page_contents;
  // Returns the objects of the selected cells, or of all if none are selected.
  std::set<CJXQPDF_PageObject*> CollectPageObjects() const;

 private:
  CJXQ_FloatRect BandRect(base::Axis axis, int line, bool exact) const;

  bool modified_ = false;
  CJXQ_FloatRect rect_;  // with the outer borders
};
