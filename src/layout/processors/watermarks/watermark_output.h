#pragma once

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

// Both move content out of `leaf` into a watermark that becomes the page's last child, and then tidy the
// tree. What is not in the leaf stays where it is; without any content nothing changes.
void MarkWatermark(CJXQDFLR_StructureElement& leaf, const ElementGroups& groups);

struct PlacedGroup {
  ElementList elements;
  bool is_behind = true;  // painted before the content that it meets
};
// Each group becomes an element of its own, which says whether it lies behind the text. A weak watermark may
// also be plain decoration.
void MarkWatermarkGroups(CJXQDFLR_StructureElement& leaf, bool weak, const std::vector<PlacedGroup>& groups);

// Drops what has no content. True when that is the element itself: its owner then drops it.
bool PruneEmptyStructureElements(CJXQDFLR_StructureElement& element);
// Puts the children of groups that hold only groups in their place.
void FlattenGroupElements(CJXQDFLR_StructureElement& element);

}  // namespace layout
