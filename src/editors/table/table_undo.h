#pragma once

// A table's cells, grid and selection as a value. One undo item restores any change of them: whatever a
// command does, it need not know how to take it back.

#include <memory>
#include <vector>

#include "editors/table/model/table_edit_handle.h"
#include "editors/undo/undo_item.h"

class CJXQPDF_TableEditor;

namespace editors {

// What two states have in common they share.
struct TableState {
  using Row = std::vector<CJXQPDF_TableDataCell>;

  // `similar` may be null: the state that this one shall share with.
  static TableState Of(const CJXQPDF_TableEditHandle& table, const TableState* similar = nullptr);
  // The table is drawn as it was then; its contents stay where they are.
  void Restore(CJXQPDF_TableEditHandle& table) const;

  std::vector<std::shared_ptr<const Row>> rows;
  std::shared_ptr<const TableBorderGrid> grid;
  TableCellSelection selection;
  bool shows_originals = false;  // nothing had been changed yet
};

}  // namespace editors

using TableUndoItem = CJXQPDF_ObjEditUndoRedo<CJXQPDF_TableEditor>;

// TableChange records it. Contents that the change took out of the table, or brought into it, go and come
// with it; what happened within contents has items of its own.
class CJXQPDF_TableChangeRedoUndo final : public TableUndoItem {
 public:
  using Contents = std::vector<std::weak_ptr<CJXQPDF_EditHandle>>;
  struct States {
    editors::TableState before, after;
    Contents removed, added;
  };
  CJXQPDF_TableChangeRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table, States states)
      : TableUndoItem(editor, table), states_(std::move(states)) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override;
  void ApplyAfter(CJXQPDF_EditHandle& table) override;
  void Apply(CJXQPDF_EditHandle& table, const editors::TableState& state, const Contents& gone,
             const Contents& back) const;

  const States states_;
};

// The end of a step, after those of the cells and their contents: only the last item may repaint. The caret
// stays in the text of a cell where it was.
class CJXQPDF_TableRefreshRedoUndo final : public TableUndoItem {
 public:
  // `changed` is repainted, `shown` brought into view.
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

// Other cells are selected, and nothing else has changed.
class CJXQPDF_TableSelectRedoUndo final : public TableUndoItem {
 public:
  // Afterwards: what is selected now.
  CJXQPDF_TableSelectRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_TableEditHandle& table,
                              TableCellSelection before)
      : TableUndoItem(editor, table), before_(std::move(before)), after_(table.selection) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Select(table, before_); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Select(table, after_); }
  void Select(CJXQPDF_EditHandle& table, const TableCellSelection& selection) const;

  const TableCellSelection before_, after_;
};

// Something was dropped into a cell, or taken out of one.
class CJXQPDF_TableBindRedoUndo final : public TableUndoItem {
 public:
  CJXQPDF_TableBindRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table, CJXQPDF_EditHandle& object,
                            bool bound);

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Bind(table, !bound_); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Bind(table, bound_); }
  void Bind(CJXQPDF_EditHandle& table, bool bind) const;

  const std::weak_ptr<CJXQPDF_EditHandle> object_;
  const bool bound_;
};

// The whole table is deleted.
class CJXQPDF_TableDeleteRedoUndo : public TableUndoItem {
 public:
  using TableUndoItem::TableUndoItem;

 protected:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Show(table, true); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Show(table, false); }
  void Show(CJXQPDF_EditHandle& table, bool shown) const;
};

// Or a new one is on the page.
class CJXQPDF_TablePasteRedoUndo final : public CJXQPDF_TableDeleteRedoUndo {
 public:
  using CJXQPDF_TableDeleteRedoUndo::CJXQPDF_TableDeleteRedoUndo;

 private:
  void RestoreBefore(CJXQPDF_EditHandle& table) override { Show(table, false); }
  void ApplyAfter(CJXQPDF_EditHandle& table) override { Show(table, true); }
};
