// The first and the last of the rules: pop-ups, and the order of what has been set apart.

#include <unordered_map>

#include "layout/elements/annotation_readers.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/artifacts/artifact_rule.h"

namespace layout {
namespace {

// Gives the order artifacts, watermarks, headers, groups of content, then all else. A footer has
// no case of its own and gets 4, so it comes after the groups, as figures do.
int ArtifactOrderKey(const CJXQDFLR_StructureElement* child) {
  if (child->Is(StructureType::kArtifacts)) return 0;
  if (child->Is(StructureType::kGroup)) return 3;
  if (child->Is(StructureType::kDecoration)) {
    const Decoration decoration = child->GetAttr(attr::kDecoration);
    if (decoration == Decoration::kWatermark) return 1;
    if (decoration == Decoration::kHeader) return 2;
  }
  return 4;
}

}  // namespace

void AttachPopupAnnotations(CJXQDFLR_StructureElement& root) {
  // An annotation that has got its pop-up takes no other.
  std::unordered_map<const CJXQPDF_Annot*, CJXQDFLR_AnnotElement*> parents;
  for (CJXQDFLR_ContentElement* element : Content(root)) {
    if (CJXQDFLR_AnnotElement* annotation = AsAnnotElement(element)) {
      // Of several elements for one annotation the first is kept.
      parents.try_emplace(annotation->GetAnnot(), annotation);
    }
  }
  if (parents.empty()) return;

  ContentEdit content(root);
  std::erase_if(content.items, [&](CJXQDFLR_ContentElement* element) {
    CJXQDFLR_AnnotElement* const popup = AsAnnotElement(element);
    if (!popup || GetAnnotSubtypeString(*popup) != "Popup") return false;
    const auto parent = parents.find(FindParentAnnot(*popup->link()));
    // A pop-up without a known parent, or one that would be its own, stays in the content.
    if (parent == parents.end() || parent->second == popup) return false;
    parent->second->SetPopupElement(*popup);
    // A second pop-up of the same annotation now finds no parent and stays in the content.
    parents.erase(parent);
    return true;
  });
}

void OrderRootChildren(CJXQDFLR_StructureElement& root) {
  if (root.IsLeaf()) return;
  ChildEdit children(root);
  // Stable, so that children with the same key, such as two groups, keep their order.
  std::ranges::stable_sort(children.items, {}, ArtifactOrderKey);
}

}  // namespace layout
