#pragma once

// Undo items of tables. The complete state of a table can be saved and restored, so that the same item undoes
// any command.

#include <memory>
#include <vector>

#include "editors/table/model/table_edit_handle.h"
#include "editors/undo/undo_item.h"

class CJXQPDF_TableEditor;

namespace editors {

// The cells, the grid and the selection of a table. Rows that are the same in two states are stored once.
struct TableState {
  using Row = std::vector<CJXQPDF_TableDataCell>;

  // `similar` may be null. The new state shares unchanged rows with it.
  static TableState Of(const CJXQPDF_TableEditHandle& table, const TableState* similar = nullptr);
  // Restores the table and its rulings and fills. The contents of its cells are not moved.
  void Restore(CJXQPDF_TableEditHandle& table) const;

  std::vector<std::shared_ptr<const Row>> rows;
  std::shared_ptr<const TableBorderGrid> grid;
  TableCellSelection selection;
  bool shows_originals = false;  // the table had not been changed, and had its own rulings
};

}  // namespace editors

using TableUndoItem = CJXQPDF_ObjEditUndoRedo<CJXQPDF_TableEditor>;

// Restores the state of a table. Contents that the change has removed or added are shown or hidden
// accordingly; changes of the contents themselves have their own items.
class CJXQPDF_TableChangeRedoUndo final : public TableUndoItem {
 public:
  using Contents = std::vector<std::weak_ptr<CJXQPDF_EditHandle>>;
  struct States {
    editors::TableState before, after;
    Contents removed, added;
    // What follows the table, and how far that had grown.
    editors::Pushes pushes;
    float growth_before = 0, growth_after = 0;
  };
  CJXQPDF_TableChangeRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table, States states)
      : TableUndoItem(editor, table), states_(std::move(states)) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override;
  void ApplyAfter(CJXQPDF_EditHandle& table) override;
  void Apply(CJXQPDF_EditHandle& table, const editors::TableState& state, const Contents& gone,
             const Contents& back, bool is_undone) const;

  const States states_;
};

// The last item of each undo step, which repaints the table and gives it the focus. If the text of a cell had
// the focus it gets that again.
class CJXQPDF_TableRefreshRedoUndo final : public TableUndoItem {
 public:
  // Repaints the area `changed` and scrolls to `shown`.
  CJXQPDF_TableRefreshRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table,
                               const CJXQ_FloatRect& changed, const CJXQ_FloatRect& shown)
      : TableUndoItem(editor, table), changed_(changed), shown_(shown) {
    if (CJXQPDF_EditHandle* const focus = editor.GetFocusHandle(); focus && focus->GetOwner() == &table)
      text_ = focus->weak_from_this();
  }

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Show(table); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Show(table); }
  void Show(CJXQPDF_EditHandle& table) const;

  const CJXQ_FloatRect changed_, shown_;
  std::weak_ptr<CJXQPDF_EditHandle> text_;
};

// Changes only which cells are selected.
class CJXQPDF_TableSelectRedoUndo final : public TableUndoItem {
 public:
  // Must be created after the change.
  CJXQPDF_TableSelectRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_TableEditHandle& table,
                              TableCellSelection before)
      : TableUndoItem(editor, table), before_(std::move(before)), after_(table.selection) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Select(table, before_); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Select(table, after_); }
  void Select(CJXQPDF_EditHandle& table, const TableCellSelection& selection) const;

  const TableCellSelection before_, after_;
};

// Adds an object to the contents of a cell, or removes it from them.
class CJXQPDF_TableBindRedoUndo final : public TableUndoItem {
 public:
  CJXQPDF_TableBindRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table, CJXQPDF_EditHandle& object,
                            bool bound);

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Bind(table, !bound_); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Bind(table, bound_); }
  void Bind(CJXQPDF_EditHandle& table, bool bind) const;

  const std::weak_ptr<CJXQPDF_EditHandle> object_;
  const int row_, column_;  // of its cell; -1 if it has none
  const bool bound_;
};

// Deletes the whole table.
class CJXQPDF_TableDeleteRedoUndo : public TableUndoItem {
 public:
  using TableUndoItem::TableUndoItem;

 protected:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Show(table, true); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Show(table, false); }
  void Show(CJXQPDF_EditHandle& table, bool shown) const;
};

// Adds a new table.
class CJXQPDF_TablePasteRedoUndo final : public CJXQPDF_TableDeleteRedoUndo {
 public:
  using CJXQPDF_TableDeleteRedoUndo::CJXQPDF_TableDeleteRedoUndo;

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Show(table, false); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Show(table, true); }
};
