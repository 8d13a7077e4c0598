#pragma once

// A table on a page: its cells, the grid beneath them, what is selected, and what draws it.
//
// As long as nobody edits the table, the page keeps the rulings and fills that it came with. While it is
// edited, they are off the page, and others stand for them that are made from the grid and the cells
// (TableDrawing). A table that was left unchanged gets its own back.

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "editors/handles/edit_handle.h"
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

  // ---- What every handle has ----
  void SetLayer(int new_layer) override;
  void SetPage(CPDFSDK_ViewPage* new_page) override;
  float GetRotation() const override;  // of its page
  bool IsValid() const override { return page; }
  bool IsEmpty() const override { return rows.empty(); }
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override { return GetObjectRect(with_owner); }
  void Reset() override { selection.Clear(); }
  int GetObjectIndex(bool lowest) const override;
  int GetHighestObjectIndex() const override;  // with the contents of the cells
  bool IsTableHandle() const override { return true; }
  void DestroyPageObject() override;
  // The page keeps what stands there for the table now.
  void SetModified(bool modified) override { modified_ = modified; }
  bool IsModified() const override { return modified_; }

  // ---- Structure ----
  // From the top; a row of the grid in which no cell starts has none here.
  std::vector<Row> rows;
  TableBorderGrid grid;
  int GetRowCount() const { return grid.CountRows(); }
  int GetColumnCount() const { return grid.CountColumns(); }
  // Into its place, by its row and column. False if a cell starts there already.
  bool AddCell(CellPtr cell);
  bool RemoveCell(const Cell& cell);
  int CellCount() const;
  void ForEachCell(const std::function<void(const CellPtr&)>& visit) const;
  // Makes the grid for cells that have their rectangles, spans and borders. False for a table without cells,
  // or with too many.
  bool BuildGrid();
  // The units beneath the cell get its borders, those within it none.
  void CopyBordersToGrid(const Cell& cell);
  // Whether each unit of the grid has exactly one cell.
  bool IsWhole() const;

  // ---- Looking up; null, or -1, if there is none ----
  CellPtr CellAt(int row, int column) const;        // that starts there
  CellPtr CellCovering(int row, int column) const;  // that covers the unit
  CellPtr CellAtPoint(CJXQ_PointF point) const;
  CellPtr CellOf(const CJXQPDF_EditHandle& content) const;
  int RowIndexOfRow(int index) const;  // the grid row of an entry of `rows`
  int NextColumnStart(int column) const;
  int NextRowStart(int row) const;
  // In reading order, across the ends of rows.
  CellPtr CellBefore(const Cell& cell) const;
  CellPtr CellAfter(const Cell& cell) const;
  // The cell on the other side of a border.
  CellPtr CellBeside(const Cell& cell, base::Side side) const;
  CellPtr CellAbove(const Cell& cell) const { return CellBeside(cell, base::Side::Top); }
  CellPtr CellBelow(const Cell& cell) const { return CellBeside(cell, base::Side::Bottom); }

  // ---- Geometry ----
  CJXQ_FloatRect CellRect(int row, int column, bool whole) const;  // else without its borders
  // Of the narrowest cells that cover the column; `exact`: of all that start there.
  CJXQ_FloatRect ColumnRect(int column, bool exact) const;
  CJXQ_FloatRect RowRect(int row, bool exact) const;
  // How far down the contents of the cells reach that end with this row.
  float RowContentBottom(int row) const;
  // After any change of grid or cells. Cells get their rectangles and borders from the units that they cover:
  // a merged cell shows a side if all of its units do. Contents learn their cell, and the selection follows.
  void RecomputeGeometry();

  // ---- Selection ----
  TableCellSelection selection;
  TableCellSelection& GetSelection() { return selection; }
  bool HasSelection() const { return !selection.IsEmpty(); }
  bool SelectCell(const CellPtr& cell) { return cell && selection.AddUnique(*cell); }
  bool SelectCellAt(int row, int column) { return SelectCell(CellAt(row, column)); }
  void SelectCellsInRect(const CJXQ_FloatRect& rect);  // all that it touches, and no others
  void SelectRowOrColumn(int index, bool rows, bool clear_first);
  // The selected cells as they are now.
  std::vector<CellPtr> SelectedCells() const;
  std::vector<CJXQ_FloatRect> SelectedCellRects() const { return selection.CollectCellRects(); }
  TableCellSelection::Bounds SelectionBounds() const { return selection.GetBounds(); }
  bool SelectionContainsPoint(CJXQ_PointF point) const;
  bool IsSelectionRectangular() const;
  // Selects whatever stands at the places of this selection now.
  void Reselect(const TableCellSelection& places);

  // ---- The page ----
  TableDrawing drawing;
  bool is_changing = false;  // see TableChange
  // A copy that is on no page yet owns its contents; the registry does not know them. Nothing otherwise.
  std::optional<std::vector<std::shared_ptr<CJXQPDF_EditHandle>>> off_page_contents;
  // Of the selected cells, or of all.
  std::set<CJXQPDF_PageObject*> CollectPageObjects() const;

 private:
  CJXQ_FloatRect BandRect(base::Axis axis, int line, bool exact) const;

  bool modified_ = false;
  CJXQ_FloatRect rect_;  // with the outer borders
};
