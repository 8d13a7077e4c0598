#pragma once

// Panels: elements that were marked as painted ground when they were found. What lies on one refers to it.

#include <optional>

#include "layout/elements/tree/structure_element.h"

namespace layout {

// How much of a box a panel must reach. By size, it may leave a margin of up to 6 units even on a large box.
enum class PanelFit : uint8_t { kBySize, kNineTenths };

bool IsBackgroundSection(const CJXQDFLR_StructureElement& element, const CJXQDFLR_Rect& rect,
                         PanelFit fit = PanelFit::kBySize);
// The first child that is a panel behind `rect`; null when there is none.
CJXQDFLR_StructureElement* FindBackgroundChild(const CJXQDFLR_StructureElement& parent,
                                               const CJXQDFLR_Rect& rect);

// A panel, and the colour that it shows; 0 when that is not known.
struct Panel {
  CJXQDFLR_StructureElement* element = nullptr;
  Argb color = 0;
};

// The panel's own colour, or the one that it is seen to have in `rect`.
Panel PanelWithColor(CJXQDFLR_StructureElement& panel, const CJXQDFLR_Rect& rect);

// Returns what the element already refers to. A table that nearly fills its parent shares the parent's panel.
std::optional<Panel> GetBackgroundOf(const CJXQDFLR_StructureElement& element);
// Returns whether `parent` or the element above it lies on the panel.
bool IsKnownAbove(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& panel);

// Refers to the panel as kBackground or kForeground; false, and nothing changes, for any other placement.
bool SetBackgroundLink(CJXQDFLR_StructureElement& element, CJXQDFLR_StructureElement& panel,
                       Placement placement);
// Colour 0 changes nothing.
void SetBackgroundColorAttr(CJXQDFLR_StructureElement& element, Argb color);
// The first sibling that refers to the panel as its background does so no more.
void ClearSiblingBackgroundRef(const CJXQDFLR_StructureElement& panel);

// Returns the range from the first page object below the element to behind the last; null without any.
CJXQDFLR_IntRange GetContentOrderRange(const CJXQDFLR_StructureElement& element);

// The cell without its borders.
CJXQDFLR_Rect BoxInsideBorders(const CJXQDFLR_StructureElement& cell);

}  // namespace layout
