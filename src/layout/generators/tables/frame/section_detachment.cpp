#include "layout/generators/tables/frame/section_detachment.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

// Among what has been set aside from the page.
void FileAsArtifacts(CJXQDFLR_StructureElement& root, ElementList elements) {
  CJXQDFLR_StructureElement* const artifacts = GetStructureSubtreeRoot(root);
  if (!artifacts) {
    SortInPaintingOrder(elements);
    ChildEdit page(root);
    page.items.insert(page.items.begin(),
                      &NewLeaf(root.GetRecognizeContext(), StructureType::kArtifacts, std::move(elements)));
    return;
  }
  ElementList all = DetachContentElementsDeep(*artifacts);
  all.insert(all.end(), elements.begin(), elements.end());
  SortInPaintingOrder(all);
  StoreChildren(*artifacts, std::move(all));
}

// One child takes the place of its parent.
void DissolveGroup(CJXQDFLR_StructureElement& group) {
  CJXQDFLR_StructureElement* const above = group.GetOwner();
  if (!above || !group.Is(StructureType::kGroup) || Children(group).size() != 1) return;
  if (ChildEdit(*above).Replace(group, {Children(group).front()})) Retire(group);
}

}  // namespace

bool DetachSectionFromParent(TableRegion& region) {
  CJXQDFLR_StructureElement& section = region.section();
  CJXQDFLR_StructureElement* const parent = section.GetOwner();
  CJXQDFLR_StructureElement* const root = GetRootStructureElement(section);
  if (!parent || !root) return false;
  FileAsArtifacts(*root, DetachContentElementsDeep(section));
  region.elements.clear();
  region.held_out_elements.clear();
  ChildEdit(*parent).Remove(section);
  Retire(section);
  DissolveGroup(*parent);
  return true;
}

}  // namespace layout
