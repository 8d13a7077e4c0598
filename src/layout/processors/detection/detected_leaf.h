#pragma once

#include <vector>

#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_groups.h"

namespace layout {

// What a detection service has named, with the content that belongs to it.
struct DetectedRegion {
  Decoration kind;
  ElementList elements;
};

// The content of a leaf of the tree while detections are applied to it. Text is cut into its characters; each
// element is loose or stands in one region, and what a rule refuses goes back to the loose ones. The tree
// does not change before WriteTree.
class DetectedLeaf {
 public:
  explicit DetectedLeaf(CJXQDFLR_StructureElement& leaf);

  ElementList loose;
  std::vector<DetectedRegion> regions;

  // Puts whole text back together. Regions become children of the leaf, followed by a group with what is
  // still loose. Returns false and leaves the leaf as it is when there are no regions.
  bool WriteTree();

  Edition edition() const;
  // Returns whether it was the page or a group of it, and no block.
  bool IsGroup() const { return leaf_->Is(StructureType::kGroup) || leaf_->Is(StructureType::kRoot); }

 private:
  CJXQDFLR_StructureElement* leaf_;
};

// Moves out of `elements` what passes the test, in order.
ElementList TakeElements(ElementList& elements, auto test) {
  ElementList taken;
  std::erase_if(elements, [&](CJXQDFLR_ContentElement* element) {
    if (!test(*element)) return false;
    taken.push_back(element);
    return true;
  });
  return taken;
}

}  // namespace layout
