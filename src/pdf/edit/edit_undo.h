#pragma once

// What an edit engine can undo.

#include <deque>
#include <memory>
#include <vector>

#include "base/wide_string.h"
#include "pdf/edit/text_slice.h"

class CJXQ_Edit;

class IJXQ_Edit_UndoItem {
 public:
  virtual ~IJXQ_Edit_UndoItem() = default;
  virtual void Undo() = 0;
  virtual void Redo() = 0;
  virtual CJXQ_WideString GetText() const { return {}; }  // what a menu calls it
};

// Several items that are undone and redone as one.
class CJXQ_Edit_GroupUndoItem final : public IJXQ_Edit_UndoItem {
 public:
  explicit CJXQ_Edit_GroupUndoItem(CJXQ_WideString text = {}) : text_(std::move(text)) {}

  void AddUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item);
  bool IsEmpty() const { return items_.empty(); }

  void Undo() override;
  void Redo() override;
  CJXQ_WideString GetText() const override { return text_; }

 private:
  CJXQ_WideString text_;
  std::vector<std::unique_ptr<IJXQ_Edit_UndoItem>> items_;
};

class CJXQ_Edit_Undo {
 public:
  static constexpr size_t kCapacity = 10'000;

  // Drops what was undone, and the oldest item when there are too many.
  IJXQ_Edit_UndoItem& AddItem(std::unique_ptr<IJXQ_Edit_UndoItem> item);
  // The text was changed by something that cannot be undone.
  void Reset();

  bool CanUndo() const { return done_ > 0; }
  bool CanRedo() const { return done_ < items_.size(); }
  bool Undo();
  bool Redo();
  bool IsModified() const { return done_ > 0 || !is_complete_; }

 private:
  // The oldest first. An item at work outlives a Reset(): owners may set the text when they are told of a
  // change.
  std::deque<std::shared_ptr<IJXQ_Edit_UndoItem>> items_;
  size_t done_ = 0;          // those behind have been undone
  bool is_complete_ = true;  // it goes back to the first text
};

namespace pdf {

struct CaretState {
  CJXQPVT_WordPlace place;
  CJXQPVT_WordRange selection{};
};

// One change of the text, its paragraphs or its box. Whatever else typesetting has adjusted since, also in
// words that were not changed, is put back with it.
class EditChange : public IJXQ_Edit_UndoItem {
 public:
  void Undo() final;
  void Redo() final;

 protected:
  // `before`: what the edit engine had before the change.
  EditChange(CJXQ_Edit& edit, TypesetState before);

  CJXQ_Edit& edit_;

 private:
  virtual void UndoChange() = 0;
  virtual void RedoChange() = 0;

  const TypesetState before_;
  TypesetState after_;  // as it was when the change was undone
  const float depth_;   // see SetDepth: the text may have been entered elsewhere since
};

// Text that was replaced, in whichever way: typed, deleted, pasted, or given other properties.
class TextChange final : public EditChange {
 public:
  TextChange(CJXQ_Edit& edit, TypesetState before_change, CJXQPVT_WordPlace begin, TextSlice removed,
             TextSlice inserted, CaretState before, CaretState after);

 private:
  void UndoChange() override;
  void RedoChange() override;

  const CJXQPVT_WordPlace begin_;
  TextSlice removed_, inserted_;
  const CaretState before_, after_;
  const CJXQ_FloatRect plate_;  // which may have grown with the text
};

// Paragraphs that were given other properties, each by its index.
class SectionChange final : public EditChange {
 public:
  struct Section {
    int index;
    SectionLook before, after;
  };
  SectionChange(CJXQ_Edit& edit, TypesetState before_change, std::vector<Section> sections, CaretState caret)
      : EditChange(edit, std::move(before_change)), sections_(std::move(sections)), caret_(caret) {}

 private:
  void UndoChange() override { Apply(&Section::before); }
  void RedoChange() override { Apply(&Section::after); }
  void Apply(SectionLook Section::*look);

  const std::vector<Section> sections_;
  const CaretState caret_;
};

}  // namespace pdf

// The text box was moved or resized.
class CEU_MoveText final : public pdf::EditChange {
 public:
  CEU_MoveText(CJXQ_Edit& edit, pdf::TypesetState before_change, const CJXQ_FloatRect& old_plate,
               const CJXQ_FloatRect& new_plate, const CJXQ_FloatRect& old_content,
               const CJXQ_FloatRect& new_content)
      : EditChange(edit, std::move(before_change)),
        old_plate_(old_plate),
        new_plate_(new_plate),
        old_content_(old_content),
        new_content_(new_content) {}

 private:
  void UndoChange() override { Move(old_plate_, old_content_); }
  void RedoChange() override { Move(new_plate_, new_content_); }
  void Move(const CJXQ_FloatRect& plate, const CJXQ_FloatRect& content);

  const CJXQ_FloatRect old_plate_, new_plate_, old_content_, new_content_;
};
