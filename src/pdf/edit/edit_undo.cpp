/*
 * Records edits and plays them back in either direction. AddEditUndoItem hands a new item to the
 * caller's group, else to the open group, else to the stack, and a finished group lands on the
 * stack as one item. The stack keeps done and undone items in one deque split at done_; Undo and
 * Redo move that split by one and run the item they pass. An EditChange sets the depth, lets its
 * subclass replay the change on the edit engine, and puts the typeset state back last, because the
 * replay may lay the text out anew.
 */
#include "pdf/edit/edit_undo.h"

#include "pdf/edit/edit.h"
#include "pdf/edit/font_fitting.h"

// ---- Groups ----

void CJXQ_Edit_GroupUndoItem::AddUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item) {
  if (text_.IsEmpty()) text_ = item->GetText();
  items_.push_back(std::move(item));
}

void CJXQ_Edit_GroupUndoItem::Undo() {
  // Backwards, because a later item's places refer to the text as the earlier items left it.
  for (auto item = items_.rbegin(); item != items_.rend(); ++item) (*item)->Undo();
}

void CJXQ_Edit_GroupUndoItem::Redo() {
  for (const auto& item : items_) item->Redo();
}

// ---- The stack ----

IJXQ_Edit_UndoItem& CJXQ_Edit_Undo::AddItem(std::unique_ptr<IJXQ_Edit_UndoItem> item) {
  items_.resize(done_);
  // At capacity the first text can no longer be reached, so is_complete_ turns false and
  // IsModified() stays true even when everything left has been undone.
  if (items_.size() == kCapacity) {
    items_.pop_front();
    is_complete_ = false;
  }
  items_.push_back(std::move(item));
  done_ = items_.size();
  return *items_.back();
}

void CJXQ_Edit_Undo::Reset() {
  if (!items_.empty()) is_complete_ = false;
  items_.clear();
  done_ = 0;
}

bool CJXQ_Edit_Undo::Undo() {
  if (!CanUndo()) return false;
  // The local pointer keeps the item alive if the work below leads to a Reset(). done_ moves
  // before the call, so a Reset() inside it keeps its zero.
  const std::shared_ptr<IJXQ_Edit_UndoItem> item = items_[--done_];
  item->Undo();
  return true;
}

bool CJXQ_Edit_Undo::Redo() {
  if (!CanRedo()) return false;
  const std::shared_ptr<IJXQ_Edit_UndoItem> item = items_[done_++];
  item->Redo();
  return true;
}

// ---- Recording ----

void CJXQ_Edit::AddUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item) {
  IJXQ_Edit_UndoItem& added = undo_.AddItem(std::move(item));
  if (operation_notify_enabled_ && operation_notify_) operation_notify_->OnAddUndo(added);
}

void CJXQ_Edit::AddEditUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item) {
  if (caller_group_) {
    caller_group_->AddUndoItem(std::move(item));
  } else if (open_group_) {
    open_group_->AddUndoItem(std::move(item));
  } else {
    AddUndoItem(std::move(item));
  }
}

void CJXQ_Edit::BeginGroupUndo(const CJXQ_WideString& text) {
  // Only the outermost call creates a group, so the text of a nested call is ignored.
  if (group_depth_++ == 0) open_group_ = std::make_unique<CJXQ_Edit_GroupUndoItem>(text);
}

void CJXQ_Edit::EndGroupUndo() {
  // An end without a beginning is ignored. With two groups begun, the first end takes the depth
  // from 2 to 1 and returns; the second closes the group.
  if (group_depth_ == 0 || --group_depth_ > 0) return;
  std::unique_ptr<CJXQ_Edit_GroupUndoItem> group = std::move(open_group_);
  if (!group->IsEmpty()) AddUndoItem(std::move(group));
}

namespace pdf {

// ---- One change ----

EditChange::EditChange(CJXQ_Edit& edit, TypesetState before)
    : edit_(edit), before_(std::move(before)), depth_(edit.GetVariableText().GetDepth()) {}

void EditChange::Undo() {
  // Taken before anything is put back. Redo() depends on it, and the stack redoes an item only
  // after undoing it.
  after_ = edit_.GetTypesetState();
  edit_.GetVariableText().SetDepth(depth_);
  UndoChange();
  edit_.RestoreTypesetState(before_);
}

void EditChange::Redo() {
  edit_.GetVariableText().SetDepth(depth_);
  RedoChange();
  edit_.RestoreTypesetState(after_);
}

// ---- Text ----

TextChange::TextChange(CJXQ_Edit& edit, TypesetState before_change, CJXQPVT_WordPlace begin,
                       TextSlice removed, TextSlice inserted, CaretState before, CaretState after)
    : EditChange(edit, std::move(before_change)),
      begin_(begin),
      removed_(std::move(removed)),
      inserted_(std::move(inserted)),
      before_(before),
      after_(after),
      plate_(edit.GetPlateRect()) {}

// What is replaced is kept as it stands: typesetting may have moved its words since the change.
void TextChange::UndoChange() {
  if (!inserted_.IsEmpty() && edit_.GetPlateRect() != plate_) edit_.SetPlateRect(plate_);
  // An empty result means that nothing was taken out, so the old copy stays for the next attempt.
  if (auto replaced = edit_.ReplayText(begin_, inserted_, removed_, before_))
    inserted_ = std::move(*replaced);
}

void TextChange::RedoChange() {
  if (auto replaced = edit_.ReplayText(begin_, removed_, inserted_, after_)) removed_ = std::move(*replaced);
}

}  // namespace pdf

void CJXQ_Edit::RestoreTypesetState(const pdf::TypesetState& state) {
  if (text_.SetTypesetState(state)) Paint();
}

std::optional<pdf::TextSlice> CJXQ_Edit::ReplayText(Place begin, const pdf::TextSlice& expected,
                                                    const pdf::TextSlice& replacement,
                                                    const pdf::CaretState& state) {
  std::optional<pdf::TextSlice> replaced;
  if (!IsReady()) return replaced;
  if (auto_fit_ && typing_look_) pdf::ScaleWords(text_, largest_fit_);
  text_.UpdateWordPlace(begin);
  if (!expected.IsEmpty()) {
    const Range range{begin, expected.EndFrom(begin)};
    replaced = text_.CopyText(range);
    // If other text stands there now, nothing is deleted or inserted.
    if (!replaced->HasSameText(expected)) return {};
    text_.DeleteWords(range);
  }
  const Place end = text_.PutText(begin, replacement);
  SetCaretState(state);
  RelayoutAll();
  if (Shape({begin, end})) RelayoutAll();
  ShowChange();
  // Going from 5 characters to 2 lets the text grow; equal or longer text may only need to shrink.
  AutoFit(replacement.GetLength() < expected.GetLength() ? Fit::Grow : Fit::Shrink);
  return replaced;
}

// ---- Paragraphs ----

void pdf::SectionChange::Apply(SectionLook Section::*look) {
  for (const Section& section : sections_) edit_.text_.SetSectionLook(section.index, section.*look);
  edit_.SetCaretState(caret_);
  edit_.Paint();
}

// ---- The text box ----

void CEU_MoveText::Move(const CJXQ_FloatRect& plate, const CJXQ_FloatRect& content) {
  edit_.SetPlateRect(plate, /*paint=*/true);
  edit_.Notify([&](IJXQ_Edit_Notify& owner) { owner.OnContentRect(content); });
}
