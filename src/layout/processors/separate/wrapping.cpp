/*
 * Replaces an element among its siblings by a new group that holds it and its belongings.
 */
#include "layout/processors/separate/wrapping.h"

#include <algorithm>

#include "layout/elements/tree/tree_edit.h"

namespace layout {

CJXQDFLR_StructureElement* WrapWith(CJXQDFLR_StructureElement& element, const StructureList& belongings) {
  CJXQDFLR_StructureElement* const owner = element.GetOwner();
  if (!owner) return nullptr;
  // The owner lets go of its children before the element moves under the wrapper.
  StructureList siblings = TakeChildren(*owner);

  StructureList members{&element};
  members.insert(members.end(), belongings.begin(), belongings.end());
  CJXQDFLR_StructureElement& wrapper = NewGroup(element.GetRecognizeContext(), StructureType::kGroup,
                                                std::move(members), ContentsKind::kComposed);
  wrapper.SetAttr(attr::kPlacement, Placement::kUnordered);
  // The wrapper now stands in the cell, so the span moves to it instead of being held twice.
  if (const CellSpan* span = element.FindAttr(attr::kRowColSpan)) {
    wrapper.SetAttr(attr::kRowColSpan, *span);
    element.RemoveAttr(attr::kRowColSpan);
  }
  // Swapping in place keeps the order of the siblings.
  std::ranges::replace(siblings, &element, &wrapper);
  owner->GetContents().SetStructureChildren(std::move(siblings), owner->GetContentsKind());
  return &wrapper;
}

}  // namespace layout
