/*
 * Keeps an element's structure children, the leading ones in front, and its content elements in
 * two lists that are read under one index. A store sets the kind, swaps the main items and ends in
 * Adopt, which names the owner, fills in the orientation and brings the owner's writing mode into
 * line. Whatever changes the lists also notes an edit on the owner, on which its stored boxes
 * depend.
 */
#include "layout/elements/tree/structure_contents.h"

#include "layout/elements/content_element.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {
namespace {

WritingMode WritingModeOf(WritingDirection direction) {
  switch (direction) {
    case WritingDirection::kRightToLeft:
      return WritingMode::kRightToLeft;
    case WritingDirection::kVerticalRightToLeft:
      return WritingMode::kVerticalRightToLeft;
    case WritingDirection::kVerticalLeftToRight:
      return WritingMode::kVerticalLeftToRight;
    default:
      return WritingMode::kLeftToRight;
  }
}

}  // namespace

IJXQDFLR_Element* CJXQDFLR_StructureContents::At(int index) const {
  if (index < 0 || index >= Count()) return nullptr;
  if (index < std::ssize(children_)) return children_[index];
  // The index is at least children_.size() here, so the unsigned subtraction can't wrap: with 2
  // children, index 3 is content_[1].
  return content_[index - children_.size()];
}

int CJXQDFLR_StructureContents::IndexOf(const IJXQDFLR_Element* item) const {
  for (int index = 0; index < Count(); ++index) {
    if (At(index) == item) return index;
  }
  return -1;
}

bool CJXQDFLR_StructureContents::SetChildren(ElementList items, ContentsKind kind,
                                             BlockOrientation orientation) {
  // IsLeafKind() reads kind_, so the kind has to be stored before the check.
  kind_ = kind;
  if (!IsLeafKind()) return false;
  std::erase(items, nullptr);
  // Cuts off main structure elements left from a former kind, but keeps the leading ones.
  children_.resize(leading_count_);
  content_ = std::move(items);
  Adopt(orientation);
  return true;
}

bool CJXQDFLR_StructureContents::SetStructureChildren(StructureList items, ContentsKind kind,
                                                      BlockOrientation orientation) {
  kind_ = kind;
  if (IsLeafKind()) return false;
  std::erase(items, nullptr);
  // leading() is a view into children_, so it must be copied over before children_ is replaced.
  items.insert(items.begin(), leading().begin(), leading().end());
  children_ = std::move(items);
  content_.clear();
  Adopt(orientation);
  return true;
}

bool CJXQDFLR_StructureContents::SetLeadingChildren(const StructureList& items) {
  if (!items.empty() && (IsLeafKind() || main().empty())) return false;
  StructureList all = items;
  std::erase(all, nullptr);
  // Counted after the nulls are gone and before the main children join, or leading() would reach
  // too far.
  const size_t count = all.size();
  all.insert(all.end(), main().begin(), main().end());
  children_ = std::move(all);
  leading_count_ = count;
  for (CJXQDFLR_StructureElement* child : leading()) child->SetOwner(&owner_);
  owner_.NoteEdit();
  return true;
}

void CJXQDFLR_StructureContents::SetOrientation(BlockOrientation orientation) {
  orientation_ = orientation;
  owner_.NoteEdit();
  UpdateWritingMode(kind_ == ContentsKind::kFlow);
}

ElementList CJXQDFLR_StructureContents::TakeContent() {
  owner_.NoteEdit();
  return std::exchange(content_, {});
}

StructureList CJXQDFLR_StructureContents::TakeLeading() {
  StructureList taken(leading().begin(), leading().end());
  // The count drops to zero together with the erased range, so main() then spans the whole
  // remaining list.
  children_.erase(children_.begin(), children_.begin() + std::exchange(leading_count_, 0));
  owner_.NoteEdit();
  return taken;
}

StructureList CJXQDFLR_StructureContents::TakeMain() {
  // Copied out before the resize, which ends the view. The taken elements still name this owner.
  StructureList taken(main().begin(), main().end());
  children_.resize(leading_count_);
  owner_.NoteEdit();
  return taken;
}

void CJXQDFLR_StructureContents::Adopt(BlockOrientation orientation) {
  for (CJXQDFLR_StructureElement* child : main()) child->SetOwner(&owner_);
  for (CJXQDFLR_ContentElement* element : content_) element->SetOwner(&owner_);
  orientation_ = orientation.WithDefaults();
  owner_.NoteEdit();
  UpdateWritingMode(kind_ == ContentsKind::kTextRun || kind_ == ContentsKind::kFlow);
}

void CJXQDFLR_StructureContents::UpdateWritingMode(bool has_one) {
  if (has_one) {
    owner_.SetAttr(attr::kWritingMode, WritingModeOf(orientation_.GetWritingDirection()));
  } else {
    owner_.RemoveAttr(attr::kWritingMode);
  }
}

}  // namespace layout
