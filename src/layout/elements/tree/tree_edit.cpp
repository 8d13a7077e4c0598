#include "layout/elements/tree/tree_edit.h"

#include <cassert>

#include "layout/elements/content_element.h"

namespace layout {

CJXQDFLR_StructureElement& NewStructure(CJXQDFLR_RecognizeContext& context, StructureType type) {
  return context.New<CJXQDFLR_StructureElement>(context, type);
}

CJXQDFLR_StructureElement& NewLeaf(CJXQDFLR_RecognizeContext& context, StructureType type,
                                   ElementList content, ContentsKind kind, BlockOrientation orientation) {
  assert(IsLeafKind(kind));
  CJXQDFLR_StructureElement& leaf = NewStructure(context, type);
  leaf.GetContents().SetChildren(std::move(content), kind, orientation);
  return leaf;
}

CJXQDFLR_StructureElement& NewGroup(CJXQDFLR_RecognizeContext& context, StructureType type,
                                    StructureList children, ContentsKind kind, BlockOrientation orientation) {
  assert(!IsLeafKind(kind));
  CJXQDFLR_StructureElement& group = NewStructure(context, type);
  group.GetContents().SetChildren2(std::move(children), kind, orientation);
  return group;
}

StructureList TakeChildren(CJXQDFLR_StructureElement& element) {
  StructureList children = element.GetContents().TakeLeading();
  const StructureList main = element.GetContents().TakeMain();
  children.insert(children.end(), main.begin(), main.end());
  return children;
}

ElementList TakeContentElements(CJXQDFLR_StructureElement& leaf) { return leaf.GetContents().TakeContent(); }

void StoreChildren(CJXQDFLR_StructureElement& element, StructureList children) {
  const ContentsKind kind = element.IsLeaf() ? ContentsKind::kBlocks : element.GetContentsKind();
  element.GetContents().SetChildren2(std::move(children), kind, element.GetOrientation());
}

void StoreChildren(CJXQDFLR_StructureElement& leaf, ElementList content) {
  const ContentsKind kind = leaf.IsLeaf() ? leaf.GetContentsKind() : ContentsKind::kContent;
  leaf.GetContents().SetChildren(std::move(content), kind, leaf.GetOrientation());
}

void Retire(IJXQDFLR_Element& element) {
  element.retired_ = true;
  element.NoteEdit();
  const CJXQDFLR_StructureElement* structure = element.AsStructureElement();
  if (!structure) return;
  for (int index = 0; index < structure->GetContents().Count(); ++index) {
    IJXQDFLR_Element& item = *structure->GetContents().At(index);
    if (item.GetOwner() == structure) Retire(item);
  }
}

}  // namespace layout
