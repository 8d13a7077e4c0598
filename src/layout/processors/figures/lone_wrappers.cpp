/*
 * Removes wrappers from the tree in two passes, each of which first lists its elements and then
 * edits, so that no walk runs over children that are being replaced. The first pass frees
 * sections, figures, decorations, tables and frames; the second frees the lowest lone groups,
 * judged by the tree that the first has left. From each listed element the collapse climbs towards
 * the root.
 */
#include "layout/processors/figures/lone_wrappers.h"

#include <algorithm>

#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

using enum StructureType;

void CollectWrapperCandidates(CJXQDFLR_StructureElement& element, StructureList& found) {
  const bool is_whole = element.Is(kSection) || element.Is(kFigure) || element.Is(kDecoration);
  if (is_whole || element.Is(kTable) || element.Is(kFrame)) found.push_back(&element);
  if (is_whole) return;
  // Parents are listed before their children, so a frame has had its turn before its content can
  // replace it.
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectWrapperCandidates(*child, found);
}

// The lowest groups that are all that another element holds. True when there was one at or below `element`.
bool CollectLoneDivs(CJXQDFLR_StructureElement& element, StructureList& found) {
  if (element.IsLeaf()) return false;
  bool any_below = false;
  // The recursive call stands on the right of |=, so the other children are visited even after a
  // hit.
  for (CJXQDFLR_StructureElement* child : Children(element)) any_below |= CollectLoneDivs(*child, found);
  if (any_below) return true;
  const bool is_alone = element.GetOwner() && Children(*element.GetOwner()).size() == 1;
  if (element.Is(kGroup) && is_alone) found.push_back(&element);
  return element.Is(kGroup) && is_alone;
}

// What lay on a ground still lies on it.
void PassOnAttributes(const CJXQDFLR_StructureElement& wrapper, CJXQDFLR_StructureElement& element) {
  // The span replaces the element's own, as the wrapper held the place in the table; the grounds
  // below only fill gaps.
  if (const CellSpan* span = wrapper.FindAttr(attr::kRowColSpan)) element.SetAttr(attr::kRowColSpan, *span);
  const auto pass_on = [&](auto key) {
    const auto* value = wrapper.FindAttr(key);
    if (value && !element.HasAttr(key)) element.SetAttr(key, *value);
  };
  pass_on(attr::kBackgroundRef);
  pass_on(attr::kForegroundRef);
}

void CollapseSingleChildWrappers(CJXQDFLR_StructureElement& element) {
  CJXQDFLR_StructureElement* wrapper = element.GetOwner();
  // The root has no owner and so is never taken for a wrapper.
  while (wrapper && wrapper->GetOwner()) {
    CJXQDFLR_StructureElement& owner = *wrapper->GetOwner();
    if (Children(*wrapper).size() != 1 ||
        !(wrapper->Is(kGroup) || wrapper->Is(kColumnSet) || wrapper->Is(kFrame)) ||
        std::ranges::count(MainChildren(owner), wrapper) == 0) {
      return;
    }
    PassOnAttributes(*wrapper, element);
    // Empties the wrapper first, so that the element does not have two owners when it takes the
    // wrapper's place.
    TakeChildren(*wrapper);
    ChildEdit(owner).Replace(*wrapper, {&element});
    Retire(*wrapper);
    wrapper = &owner;
  }
}

}  // namespace

void CollapseLoneWrappers(CJXQDFLR_StructureElement& root) {
  StructureList found;
  CollectWrapperCandidates(root, found);
  for (CJXQDFLR_StructureElement* element : found) CollapseSingleChildWrappers(*element);
  found.clear();
  CollectLoneDivs(root, found);
  for (CJXQDFLR_StructureElement* element : found) CollapseSingleChildWrappers(*element);
}

}  // namespace layout
