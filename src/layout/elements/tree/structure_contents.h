#pragma once

#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

// The children of a structure element: content elements if the kind is a leaf kind, else structure elements.
// Leading children stand before these main items: the decorations of a line, the ground of a table.
//
// Storing children makes the element their owner. Those that they replace are only dropped from the list.
class CJXQDFLR_StructureContents {
 public:
  explicit CJXQDFLR_StructureContents(CJXQDFLR_StructureElement& owner) : owner_(owner) {}
  CJXQDFLR_StructureContents(const CJXQDFLR_StructureContents&) = delete;
  CJXQDFLR_StructureContents& operator=(const CJXQDFLR_StructureContents&) = delete;

  ContentsKind kind() const { return kind_; }
  bool IsLeafKind() const { return layout::IsLeafKind(kind_); }
  BlockOrientation orientation() const { return orientation_; }  // unset until children are stored

  // These views are good until the next change of this element's children.
  ElementSpan content() const { return content_; }
  StructureSpan children() const { return children_; }  // the leading ones, then the main ones
  StructureSpan leading() const { return children().first(leading_count_); }
  StructureSpan main() const { return children().subspan(leading_count_); }

  // All items of either sort under one index, the leading children first.
  int Count() const { return static_cast<int>(children_.size() + content_.size()); }
  int CountFirst() const { return static_cast<int>(leading_count_); }
  IJXQDFLR_Element* At(int index) const;            // null outside
  int IndexOf(const IJXQDFLR_Element* item) const;  // -1 when it is not there

  // Both replace the main items, and keep attr::kWritingMode in step. A kind of the other sort is refused,
  // and yet stays the kind.
  bool SetChildren(ElementList items, ContentsKind kind, BlockOrientation orientation = {});
  bool SetStructureChildren(StructureList items, ContentsKind kind, BlockOrientation orientation = {});
  // The list is refused unless there are main structure elements to lead; emptying it is always possible.
  bool SetLeadingChildren(const StructureList& items);
  // Stores the orientation as it is.
  void SetOrientation(BlockOrientation orientation);

  // All leave kind and orientation as they are.
  ElementList TakeContent();
  StructureList TakeLeading();
  StructureList TakeMain();

 private:
  void Adopt(BlockOrientation orientation);
  void UpdateWritingMode(bool has_one);

  CJXQDFLR_StructureElement& owner_;
  StructureList children_;
  ElementList content_;
  size_t leading_count_ = 0;
  BlockOrientation orientation_ = BlockOrientation::Unset();
  ContentsKind kind_ = ContentsKind::kContent;
};

}  // namespace layout
