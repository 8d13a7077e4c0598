#pragma once

// The page's tree as the comparison with earlier pages reads and tidies it.

#include <vector>

#include "layout/elements/element_access.h"
#include "layout/framework/page_records.h"

namespace layout {

enum class SetAside : uint8_t { kLeftOut, kNarrowToo };
// All content but headers, footers, watermarks and large drawings. Of what has been set aside, only what is
// narrow, if asked for.
ElementList CollectPageContentElements(const CJXQDFLR_StructureElement& root, SetAside set_aside);

// The page's first header, footer or watermark; null when there is none.
CJXQDFLR_StructureElement* FindDecorationGroup(const CJXQDFLR_StructureElement& root, Decoration kind);
int CountDecorationGroupElements(const CJXQDFLR_StructureElement& root, Decoration kind);

// The leaves with running text, tables and figures, in the order of the tree.
StructureList QueueLeafStructureElements(CJXQDFLR_StructureElement& element);

// Must be called after elements have been moved: content of leaves without a box is set aside, and what is
// empty goes.
void TidyPage(CJXQDFLR_StructureElement& root);
void MoveInvalidLeavesToNonStruct(CJXQDFLR_StructureElement& root);

bool IsRedStampElement(const CJXQDFLR_ContentElement& element);

// Returns whether the box lies in the region but for a tenth of its size.
inline bool LiesMostlyIn(const CJXQDFLR_Rect& region, const CJXQDFLR_Rect& box) {
  return region.Intersects(box) && region.NearlyContains(box, 0.9f);
}

// Returns whether a box on this page stands where the recorded one stood. `is_recognised`: the record is of a
// header, footer or watermark, not of a mere candidate; then rules may lie further apart.
bool RectsMatchAcrossPages(const CJXQDFLR_Rect& recorded, const CJXQDFLR_Rect& box, bool is_recognised,
                           float tolerance);

CJXQDFLR_Rect UnionOfItemRects(const std::vector<JXQDFLR_CrossPageBox>& items);

}  // namespace layout
