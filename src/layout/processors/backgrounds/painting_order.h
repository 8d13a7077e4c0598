#pragma once

// Does a panel lie behind what stands on it, or is it painted over it?

#include "layout/basics/box_grid.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

// The content of a panel, sorted once for all that lies on it.
class PanelPieces {
 public:
  explicit PanelPieces(const CJXQDFLR_StructureElement& panel);

  const CJXQDFLR_StructureElement& panel() const { return panel_; }
  ElementSpan all() const { return pieces_; }  // in painting order
  ElementList Meeting(const CJXQDFLR_Rect& box) const;

 private:
  const CJXQDFLR_StructureElement& panel_;
  ElementList pieces_;
  BoxGrid grid_;
};

// Returns kBackground, kForeground, or kNone when the panel hides only some of the element's content.
Placement ClassifyBackgroundLink(const CJXQDFLR_StructureElement& element, const PanelPieces& panel);

}  // namespace layout
