/*
 * Takes a section out of the element tree after its content has been handed to the region's
 * context, then lets a parent group with a single remaining child give way to that child.
 */
#include "layout/generators/tables/frame/section_detachment.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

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
  const ElementList content = GetContentElementsDeep(section);
  // Comes before the lists are cleared and the section is retired, so a false return skips both.
  if (!parent || !ReinsertHeldBackElements(region.context(), content)) return false;
  region.elements.clear();
  region.hidden_rules.clear();
  ChildEdit(*parent).Remove(section);
  Retire(section);
  // Needs the section gone already, since the group is judged by the children it still has.
  DissolveGroup(*parent);
  return true;
}

}  // namespace layout
