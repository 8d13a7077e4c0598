#pragma once

// Questions that several rules for artifacts ask.

#include <optional>
#include <vector>

#include "layout/elements/element_access.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// The usual size of text among the elements, or that of body text.
float TypicalElementSize(ElementSpan elements);

// Returns whether any of the box lies in `page`, be it a mere line.
inline bool TouchesPage(const CJXQDFLR_Rect& page, const CJXQDFLR_Rect& box) {
  return page.Contains(box) || page.Intersects(box);
}
struct ElementsByPage {
  ElementList on_page, off_page;
};
ElementsByPage SplitElementsByPage(ElementSpan elements, const CJXQDFLR_Rect& page);

// Returns whether a part of the path shows in the box.
bool ElementHasPartInRect(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& rect);

// Returns true also when the page has cost so much that nothing more is rendered: what may be seen stays.
bool ElementLeavesVisibleInk(const CJXQDFLR_ContentElement& element);

// Makes the cells larger until the grid has about `side` times `side` of them.
void LimitCells(CJXQDFLR_PixelGrid& grid, int side);

// ---- Children of the page that have been set apart from its content

struct ChildRecord {
  CJXQDFLR_Rect box;
  bool is_white = false;
  int first_painted = -1;
};
std::vector<ChildRecord> BuildChildRecords(const CJXQDFLR_StructureElement& root);
// Returns whether the element was painted on such a child, which is not white.
bool IsUnderNonWhiteChild(const CJXQDFLR_ContentElement& element, const std::vector<ChildRecord>& records);

struct ColorAndRect {
  Argb color;
  CJXQDFLR_Rect rect;
};
// Returns nothing for a group of several colours, even without what cannot be seen in it.
std::optional<ColorAndRect> GroupColorAndRect(const CJXQDFLR_StructureElement& group);

}  // namespace layout
