#pragma once

// Where a section stands among those that a page was cut into: rows and columns are nested in each other.

#include "layout/elements/tree/structure_element.h"

namespace layout {

enum class Neighbour : uint8_t { kPrevious, kNext };

// The section beside this one, or beside the one that it ends or begins, as long as all around it are
// columns. Null when there is none.
CJXQDFLR_StructureElement* FindAdjacentColumnSection(const CJXQDFLR_StructureElement& element,
                                                     Neighbour which);

// The section of the page that holds the element, or is it: what stands beside the artifacts. Null when it
// hangs in no page.
CJXQDFLR_StructureElement* ClimbToSectionLevel(CJXQDFLR_StructureElement& element);
const CJXQDFLR_StructureElement* ClimbToSectionLevel(const CJXQDFLR_StructureElement& element);

// The rows, along Axis::Y, or the columns that a cell covers; null when it is none.
CJXQDFLR_IntRange GetRowColSpanRange(const CJXQDFLR_StructureElement& element, Axis axis);
inline bool HasNoRowSpan(const CJXQDFLR_StructureElement& element) {
  return !GetRowColSpanRange(element, Axis::Y).HasLength();
}
inline bool HasNoColumnSpan(const CJXQDFLR_StructureElement& element) {
  return !GetRowColSpanRange(element, Axis::X).HasLength();
}

// Returns the code of vertical text, or that of all other.
constexpr WritingMode ReadingOrderCodeFor(WritingDirection direction) {
  return direction == WritingDirection::kVerticalRightToLeft ? WritingMode::kVerticalRightToLeft
                                                             : WritingMode::kLeftToRight;
}

// Returns whether it is a piece of a column that was cut into rows.
bool IsSpannedColumnSection(const CJXQDFLR_StructureElement& element);

inline bool IsFlwtDecorationElement(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kDecoration) &&
         HasCode(element, attr::kDecoration, Decoration::kFlowChart);
}
inline bool HasWtmhDecoration(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kDecoration) &&
         HasCode(element, attr::kDecoration, Decoration::kWatermark);
}

}  // namespace layout
