#pragma once

// The editor of tables. It has no data of its own: all of a table is in its handle. Read
// model/table_edit_handle.h and table_change.h first.
//
// Its operations lie in several folders; each adds what it needs under its heading here.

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

  // Null for anything but a valid table.
  static Table* AsTableHandle(Handle* handle);
  // The table, or the one around the content of a cell.
  static Table* TableOf(Handle* handle);
  // Scanned text has an editor of its own. Null without one.
  CJXQPDF_TextEditor* GetTextEditor(const Handle* text = nullptr) const;
  CJXQPDF_TableCellBackgroundOperator& background() const { return *background_; }
  CJXQPDF_TableBorderOperator& borders() const { return *borders_; }
  CJXQPDF_TableCellFormatOperator& format() const { return *format_; }
  CJXQPDF_TableCellMergeOperator& merging() const { return *merging_; }
  CJXQPDF_TableCellCalcOperator& calculation() const { return *calculation_; }
  TableOperationContext& lines() const { return *lines_; }

  // ---- The life of an edit; edit_arrangement.cpp ----
  // Takes the table's rulings and fills over. False on a turned page; `notify` tells the host.
  bool SelectHandle(Handle* handle, bool notify) override;
  bool BeginTrack(Handle* handle) override;
  // Nobody edits it for now. An unchanged table gets its own rulings back.
  bool DeselectHandle(Handle* handle, bool flag) override;
  bool ApplyEdits(Handle* handle) override;
  bool CommitHandle(Handle* handle) override;
  bool ReleaseObjectResources(Handle*) override { return true; }
  // False if the page is turned, and the host was told.
  bool CheckPageIsUpright(const CPDFSDK_ViewPage* page, bool notify) const;

  // ---- Tables that are there already; table_building.cpp ----
  // Without contents, and not in the registry yet. Null if it can't be edited: the page is turned, or the
  // table lies in a form, has gaps or too many cells, or its rulings draw other things too.
  std::shared_ptr<Table> BuildTableFromDescription(CPDFSDK_ViewPage& page,
                                                   const MergeSectionRecord& record) const;
  // Once the other things on the page have their handles.
  void FillTableFromDescription(const std::shared_ptr<Table>& table, MergeSectionRecord record);

  // ---- What is in cells; cell_objects.cpp ----
  // To the table that it lies on now, or to none.
  bool UpdateTableBinding(Handle* table, Handle* object) override;
  std::unique_ptr<IJXQPDF_EditUndoRedo> MakeTableBindUndo(Handle& table, Handle& object,
                                                          bool contained) override;
  // A text, an image or the like leaves the page, or comes back.
  bool SetContentShown(Handle& content, bool shown) const;
  static void DropTextSelection(Handle& text);
  // The table with all that is in it.
  bool SetTableShown(Table& table, bool shown);
  // New content of a cell, which lies on the page already.
  void AddContent(Table& table, Cell& cell, Handle& content) const;

  // ---- Commands; table_commands.cpp, working_cells.cpp, selection_commands.cpp ----
  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  // What a command for this table works on: the cell whose text is edited, else the selected cells, else the
  // cell under the pointer. Empty if the focus is elsewhere.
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

  // ---- Tables are never turned ----
  bool TrackRotate(Handle*, CJXQ_PointF, const CJXQ_FloatRect&, editors::Phase, bool) override {
    return true;
  }
  bool CanRotate() const override { return false; }

  // ---- Where contents lie in a cell; cells/cell_layout.cpp ----
  // Sets them into the rectangle, one below the other, and aligns them as the cell says. A short text may
  // stand beside a picture; what is too wide is made smaller. False for an empty rectangle.
  bool PlaceCellContent(Cell& cell, const CJXQ_FloatRect& area, bool record, bool keep_order = false);
  // Of all cells, in their own rectangles. Rows grow if they must.
  bool PlaceAllCellContents(Table* table, bool record);
  bool MoveHandleBy(Handle& content, CJXQ_PointF by, bool record);
  bool MoveHandlesBy(const std::vector<HandlePtr>& contents, CJXQ_PointF by, bool record);
  // The text may use the width that its cell has.
  void FitTextBox(Handle& text, bool record);

  // ---- The text in a cell; cells/cell_text.cpp ----
  // Typing, pasting, deleting: the cell follows the text. Its row and, unless it may not widen, its column
  // grow if they must. False if this is no text of a cell.
  bool ChangeCellText(Handle* text, base::FunctionRef<bool()> change, bool may_widen = true);
  // For the characters that are selected in the text; then sets the cell anew. `many`: the caller repaints.
  bool ApplyTextCommandToCellText(Handle& text, const CJXQPDF_SectionTextFormat& format, bool many);
  // An empty one, on the page and in the registry. It looks as usual without a style.
  HandlePtr CreateCellText(Table& table, Cell& cell, CJXQ_PointF point,
                           const CJXQPVT_WordProps* style = nullptr);
  // The text of any content, and how its words look; empty for a picture. Leaves it as it was.
  std::u16string GetContentText(Handle& content, std::vector<CJXQPVT_Word>* words = nullptr) const;
  // Of the nearest text in the cell's row, to the left first.
  std::optional<CJXQPVT_WordProps> GetNeighbourTextStyle(Table& table, const Cell& cell);
  bool InsertText(Handle* text, std::u16string_view characters) override;
  bool InsertTextWithFont(Handle* text, std::u16string_view font, std::u16string_view characters) override;
  bool SetCompositionText(Handle* text, std::u16string_view characters, int cursor) override;
  // Leaves the cell at the end of its text.
  bool OnArrowKey(Handle* content, int key, pdf::EventFlags flags) override;
  bool PlaceCaretInTable(Handle* table, CJXQ_PointF point) override;
  // Both delete in the text, or else the selected rows, columns or contents, or the table.
  bool OnBackDelete(Handle* handle) override { return DeleteCellSelection(handle, /*backwards=*/true); }
  bool DeleteObject(Handle* handle, bool = false) override {
    return DeleteCellSelection(handle, /*backwards=*/false);
  }
  bool DeleteCellSelection(Handle* handle, bool backwards);

  // ---- The controls around a table; hit_tests.cpp, insert_markers.cpp, table_overlay.cpp ----
  bool HitMoveArea(Handle* handle, CJXQ_PointF point) override;  // any of them
  bool HitMoveAreaAt(Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitGrip(Handle* handle, CJXQ_PointF point) override;
  std::optional<int> HitTableZone(Handle* handle, CJXQ_PointF point, editors::TableZone zone) override;
  std::optional<CellPlace> HitTableCell(Handle* handle, CJXQ_PointF point) override;
  // `first` and `second` are the cell's row and column, `direction` is the side.
  std::optional<editors::TableBorderHit> HitTableBorder(Handle* handle, CJXQ_PointF point) override;
  // Inserts a row or column where the marker under the point says, else beside the working cells.
  bool SelectTableLines(Handle* handle, CJXQ_PointF point, bool rows, bool first) override;
  bool DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) override;
  void AddSelectionFrames(Handle& handle, std::vector<pdf::EditFrameRecord>& frames) override;
  bool ShowTableHover(Handle* handle) override;

  // ---- Whole tables; table_creation.cpp, table_copy.cpp, table_drag.cpp ----
  // An empty one.
  bool InsertTable(CPDFSDK_ViewPage* page, CJXQ_PointF corner, int rows, int columns, float column_width,
                   float row_height);
  // A copy that is on no page: of the selected cells, which must fill a rectangle, or of all.
  HandlePtr CreateEditHandle(Handle* handle) override;
  std::u16string GetCopyHtml(Handle* handle) override;
  // Where it lies now. Recorded as a new table, if asked to. False on a turned page; the host was told.
  bool PlaceTableOnPage(const HandlePtr& table, CPDFSDK_ViewPage* page, bool record);
  bool Delete(Handle* handle, bool mark, bool record, size_t* index = nullptr) override;
  bool RestoreObject(Handle* handle, size_t index, bool keep_layer) override;
  bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, bool record) override;
  HandlePtr MoveToPage(Handle* handle, const CJXQ_FloatRect& target, CPDFSDK_ViewPage* page) override;
  // Columns and rows change in proportion, as far as their contents let them. The upper left corner stays.
  bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to, bool bind_to_table,
              bool record) override;
  bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                 bool snaps) override;
  bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                   bool keep_ratio) override;
  bool TrackTableBorder(Handle* handle, CJXQ_PointF point, editors::TableBorderHit& border,
                        editors::Phase phase, bool flag) override;

  // ---- clear_cells.cpp, paste_into_table.cpp ----
  bool ClearTableContent(Table* table, bool record);
  bool ClearTableFormat(Handle* handle);
  // The cells of a copied table replace those from the edited cell on, or from the one under the pointer. The
  // table grows if they reach beyond it.
  bool PasteTableIntoTable(Handle* copied, Handle* target);

 private:
  friend class TableChange;

  void ReportCommand(std::string_view name, bool ok) const { ReportScriptResult(name, ok); }

  std::shared_ptr<Table> CopyTable(Table& source, bool selected_only);
  // Of the contents of another cell. They are in the copied cell, but not in the registry and on no page.
  std::vector<HandlePtr> CopyContents(Table& table, Cell& cell, const Cell& source);
  void PutOnPage(const HandlePtr& content);

  const std::unique_ptr<CJXQPDF_TableCellBackgroundOperator> background_;
  const std::unique_ptr<CJXQPDF_TableBorderOperator> borders_;
  const std::unique_ptr<CJXQPDF_TableCellFormatOperator> format_;
  const std::unique_ptr<CJXQPDF_TableCellMergeOperator> merging_;
  const std::unique_ptr<CJXQPDF_TableCellCalcOperator> calculation_;
  const std::unique_ptr<TableOperationContext> lines_;
};
