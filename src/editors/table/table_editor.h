#pragma once

// The editor of tables. It has no data of its own: the handle contains the whole table. Read
// model/table_edit_handle.h and table_change.h first.
//
// The headings below name the sources in which the operations are implemented.

#include <memory>
#include <optional>
#include <vector>

#include "base/function_ref.h"
#include "editors/manager/editor_base.h"
#include "editors/table/model/table_edit_handle.h"
#include "editors/table/table_commands.h"

class CJXQPDF_TableBorderOperator;
class CJXQPDF_TableCellBackgroundOperator;
class CJXQPDF_TableCellCalcOperator;
class CJXQPDF_TableCellFormatOperator;
class CJXQPDF_TableCellMergeOperator;
class CJXQPDF_TextEditor;
class TableOperationContext;
struct CJXQPVT_Word;
struct CJXQPVT_WordProps;

class CJXQPDF_TableEditor final : public IJXQPDF_EditorBase {
 public:
  using Table = CJXQPDF_TableEditHandle;
  using Cell = CJXQPDF_TableDataCell;
  using CellPlace = IJXQPDF_EditorBase::Cell;
  using Cells = std::vector<TableCellPtr>;

  CJXQPDF_TableEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager);
  ~CJXQPDF_TableEditor() override;

  // Returns null for anything but a valid table.
  static Table* AsTableHandle(Handle* handle);
  // Returns the handle itself if it is a table, or the table whose cell contains it; else null.
  static Table* TableOf(Handle* handle);
  // Returns the editor of this text, which is another one for scanned text. Null if there is none.
  CJXQPDF_TextEditor* GetTextEditor(const Handle* text = nullptr) const;
  CJXQPDF_TableCellBackgroundOperator& background() const { return *background_; }
  CJXQPDF_TableBorderOperator& borders() const { return *borders_; }
  CJXQPDF_TableCellFormatOperator& format() const { return *format_; }
  CJXQPDF_TableCellMergeOperator& merging() const { return *merging_; }
  CJXQPDF_TableCellCalcOperator& calculation() const { return *calculation_; }
  TableOperationContext& lines() const { return *lines_; }

  // ---- The life of an edit; edit_arrangement.cpp ----
  // Replaces the rulings and fills of the page by those of the editor. Returns false on a turned page; with
  // `notify` the host is told why.
  bool SelectHandle(Handle* handle, bool notify) override;
  bool BeginTrack(Handle* handle) override;
  // Ends editing. An unchanged table gets its own rulings again.
  bool DeselectHandle(Handle* handle, bool flag) override;
  bool ApplyEdits(Handle* handle) override;
  bool CommitHandle(Handle* handle) override;
  // Returns false if the page is turned; with `notify` the host is told why the table can't be edited.
  bool CheckPageIsUpright(const CPDFSDK_ViewPage* page, bool notify) const;

  // ---- Recognised tables; table_building.cpp ----
  // Returns a table without contents, which is not in the registry yet. Null if it can't be edited: the page
  // is turned, or the table lies in a form, has gaps or too many cells, or its rulings are part of something
  // else too.
  std::shared_ptr<Table> BuildTableFromDescription(CPDFSDK_ViewPage& page,
                                                   const MergeSectionRecord& record) const;
  // Adds the contents of the cells. Must be called after all other objects of the page have got their
  // handles.
  void FillTableFromDescription(const std::shared_ptr<Table>& table, MergeSectionRecord record);

  // ---- The contents of cells; cell_objects.cpp ----
  // Makes the object a content of the cell that it lies on, or frees it if `table` is null.
  bool UpdateTableBinding(Handle* table, Handle* object) override;
  std::unique_ptr<IJXQPDF_EditUndoRedo> MakeTableBindUndo(Handle& table, Handle& object,
                                                          bool contained) override;
  // Removes an object in a cell from the page, or restores it.
  bool SetContentShown(Handle& content, bool shown) const;
  static void DropTextSelection(Handle& text);
  // Removes the table with all contents, or restores it.
  bool SetTableShown(Table& table, bool shown);
  // Adds an object of the page to the contents of a cell.
  void AddContent(Table& table, Cell& cell, Handle& content) const;
  // The same, and tells about it. An empty text that had been taken out comes back.
  void PutIntoCell(Table& table, Cell& cell, Handle& content);

  // ---- Commands; table_commands.cpp, working_cells.cpp, selection_commands.cpp ----
  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  // Returns the cells that commands apply to: the one whose text is being edited, else the selected cells,
  // else the one under the pointer. There are none if the table does not have the focus.
  Cells GetSelectedCells(Handle* handle) const;
  TableSelectionState GetSelectionState(const Table& table) const;
  std::optional<CJXQPDF_SectionTextFormat> GetSelectionTextStyle(Table& table);
  bool SelectCells(Handle* handle, editors::TableSelect select);
  bool FormatCellText(Handle* handle, CJXQPDF_SectionTextFormat format);
  bool SelectTableZone(Handle* handle, editors::TableZone zone, int index, bool extend) override;
  bool SelectTableCells(Handle* handle, const CJXQ_FloatRect& band) override;
  bool SelectTableCell(Handle* handle, CellPlace cell) override;
  bool ResetTableSelection(Handle* handle) override;
  bool HasTableSelectionAt(Handle* handle, CJXQ_PointF point) override;
  bool FinishTableSelection(Handle* handle) override;

  // ---- Tables can't be turned ----
  bool TrackRotate(Handle*, CJXQ_PointF, const CJXQ_FloatRect&, editors::Phase, bool) override {
    return true;
  }
  bool CanRotate() const override { return false; }

  // ---- The layout of cells; cells/cell_layout.cpp ----
  // Arranges the contents below each other in the rectangle, with the alignment of the cell. A short text may
  // be placed beside a picture. Contents that are too wide are made smaller. With `old_width`, which the
  // rectangle had before, lines that ended elsewhere than at its edge stay as they are where they fit, and
  // texts stay at their heights if none needs more or fewer lines. Returns false for an empty rectangle.
  bool PlaceCellContent(Cell& cell, const CJXQ_FloatRect& area, Undoable undoable, bool keep_order = false,
                        std::optional<float> old_width = {});
  void BreakTextsBetweenDrawings(const Cell& cell, const CJXQ_FloatRect& area, Undoable undoable);
  // Arranges the contents of all cells. Rows grow if necessary.
  bool PlaceAllCellContents(Table* table, Undoable undoable);
  bool MoveHandleBy(Handle& content, CJXQ_PointF by, Undoable undoable);
  bool MoveHandlesBy(const std::vector<HandlePtr>& contents, CJXQ_PointF by, Undoable undoable);
  // Lets the text use the whole width of its cell. Returns false if its lines would move or break elsewhere,
  // and `keep_lines` forbids that.
  bool FitTextBox(Handle& text, Undoable undoable, bool keep_lines = false);

  // ---- What follows a table; room_below_table.cpp ----
  std::vector<editors::Neighbour> GetNeighbours(const Table& table) const;
  // Fields, notes and texts that are no contents, such as white ones, go with the cells that they lie in,
  // which stood in `old_places`. Returns what has moved.
  editors::Pushes MoveOthersWithCells(Table& table, const CJXQ_FloatRect& old_rect,
                                      const editors::CellPlaces& old_places) const;
  // Returns how much room a table lacks below if it reaches down to `bottom`, and did to that of `old_rect`.
  float FindMissingRoom(const Table& table, const CJXQ_FloatRect& old_rect, float bottom) const;
  // Moves down what a table would cover that has grown since it had `old_rect`, and back once it shrinks.
  // What `pushes` has moved already stays; the rest is added to them.
  void MakeRoomBelow(Table& table, const CJXQ_FloatRect& old_rect, editors::Pushes& pushes);

  // ---- The text in a cell; cells/cell_text.cpp ----
  // Makes a change of the text in a cell as one undo step. The row grows if necessary, and with `may_widen`
  // the column too. Returns false if the text is in no cell.
  bool ChangeCellText(Handle* text, base::FunctionRef<bool()> change, bool may_widen = true);
  // Formats the selected characters, and arranges the cell again. With `many` the caller repaints.
  bool ApplyTextCommandToCellText(Handle& text, const CJXQPDF_SectionTextFormat& format, bool many);
  // Adds an empty text to a cell. Without a style it gets the usual one of the document.
  HandlePtr CreateCellText(Table& table, Cell& cell, CJXQ_PointF point,
                           const CJXQPVT_WordProps* style = nullptr);
  // Returns the text of an object in a cell, and its words if asked for. Empty for a picture. Nothing is
  // changed.
  std::u16string GetContentText(Handle& content, std::vector<CJXQPVT_Word>* words = nullptr) const;
  // Of the first text in the cell that has words.
  std::optional<CJXQPVT_WordProps> GetTextStyle(const Cell& cell) const;
  // Returns the style of the nearest text in the row of the cell, those to the left first; or in its column,
  // if each column has a style of its own.
  std::optional<CJXQPVT_WordProps> GetNeighbourTextStyle(Table& table, const Cell& cell);
  bool InsertText(Handle* text, std::u16string_view characters) override;
  bool InsertTextWithFont(Handle* text, std::u16string_view font, std::u16string_view characters) override;
  bool SetCompositionText(Handle* text, std::u16string_view characters, int cursor) override;
  // At the end of a text the caret moves on to the next cell.
  bool OnArrowKey(Handle* content, int key, pdf::EventFlags flags) override;
  bool PlaceCaretInTable(Handle* table, CJXQ_PointF point) override;
  // Both delete characters of an edited text, or else the selected rows or columns, the contents of selected
  // cells, or the table.
  bool OnBackDelete(Handle* handle) override { return DeleteCellSelection(handle, /*backwards=*/true); }
  bool DeleteObject(Handle* handle, bool = false) override {
    return DeleteCellSelection(handle, /*backwards=*/false);
  }
  bool DeleteCellSelection(Handle* handle, bool backwards);

  // ---- The controls around a table; hit_checks.cpp, insert_markers.cpp, table_overlay.cpp ----
  bool HitMoveArea(Handle* handle, CJXQ_PointF point) override;  // any control
  bool HitMoveAreaAt(Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitTableZone(Handle* handle, CJXQ_PointF point, editors::TableZone zone) override;
  std::optional<int> FindTableLine(Handle* handle, CJXQ_PointF point, bool is_row) override;
  std::optional<CellPlace> HitTableCell(Handle* handle, CJXQ_PointF point) override;
  // In the result, `first` and `second` are the row and column of a cell, and `direction` is the index of its
  // side.
  std::optional<editors::TableBorderHit> HitTableBorder(Handle* handle, CJXQ_PointF point) override;
  // Inserts a row or column at the marker under the point, or else beside the selected cells.
  bool InsertTableLine(Handle* handle, CJXQ_PointF point, bool rows, bool first) override;
  bool DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) override;
  void AddSelectionFrames(Handle& handle, std::vector<pdf::EditFrameRecord>& frames) override;
  bool ShowTableHover(Handle* handle) override;

  // ---- Whole tables; table_creation.cpp, table_copy.cpp, table_drag.cpp ----
  // Adds an empty table.
  bool InsertTable(CPDFSDK_ViewPage* page, CJXQ_PointF corner, int rows, int columns, float column_width,
                   float row_height);
  // Returns a copy of the selected cells, which must form a rectangle, or of all. It lies on no page yet.
  HandlePtr CreateEditHandle(Handle* handle) override;
  std::u16string GetCopyHtml(Handle* handle) override;
  // Adds a copy to the page at its present place. Returns false on a turned page, and tells the host.
  bool PlaceTableOnPage(const HandlePtr& table, CPDFSDK_ViewPage* page, Undoable undoable);
  bool Delete(Handle* handle, bool mark, Undoable undoable, size_t* index = nullptr) override;
  bool RestoreObject(Handle* handle, size_t index, bool keep_layer) override;
  bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, Undoable undoable) override;
  HandlePtr MoveToPage(Handle* handle, const CJXQ_FloatRect& target, CPDFSDK_ViewPage* page) override;
  // Scales the columns and rows as far as their contents allow. The upper left corner stays where it is.
  bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to, bool bind_to_table,
              Undoable undoable) override;
  bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                 bool snaps) override;
  bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                   bool keep_ratio) override;
  bool TrackTableBorder(Handle* handle, CJXQ_PointF point, editors::TableBorderHit& border,
                        editors::Phase phase, bool flag) override;

  // ---- clear_cells.cpp, paste_into_table.cpp ----
  bool ClearTableContent(Table* table, Undoable undoable);
  bool ClearTableFormat(Handle* handle);
  // Replaces cells by those of a copied table, from the edited cell on, or from the one under the pointer.
  // The table gets more rows and columns if necessary.
  bool PasteTableIntoTable(Handle* copied, Handle* target);

 private:
  friend class TableChange;

  void ReportCommand(std::string_view name, bool ok) const { ReportScriptResult(name, ok); }

  // Begins a text in a part of the cell that belongs to the column of `model`.
  bool PlaceCaretInField(Table& table, Cell& cell, const Cell& model);
  // Begins to type in a cell that has no words yet, in its empty text or, with null, in a new one.
  bool PlaceCaretInNewText(Table& table, Cell& cell, CJXQ_PointF point, HandlePtr text);

  std::shared_ptr<Table> CopyTable(Table& source, bool selected_only);
  // Copies the contents of `source` into a cell of a copied table. They are not in the registry, and lie on
  // no page.
  std::vector<HandlePtr> CopyContents(Table& table, Cell& cell, const Cell& source);
  void PutOnPage(const HandlePtr& content);

  bool runs_command_ = false;  // which is taken back if the page has no room
  const std::unique_ptr<CJXQPDF_TableCellBackgroundOperator> background_;
  const std::unique_ptr<CJXQPDF_TableBorderOperator> borders_;
  const std::unique_ptr<CJXQPDF_TableCellFormatOperator> format_;
  const std::unique_ptr<CJXQPDF_TableCellMergeOperator> merging_;
  const std::unique_ptr<CJXQPDF_TableCellCalcOperator> calculation_;
  const std::unique_ptr<TableOperationContext> lines_;
};
