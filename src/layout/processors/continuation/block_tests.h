#pragma once

// How a block stands among its neighbours.

#include "layout/elements/element_access.h"

namespace layout {

// Whether the children are only counted along the other axis: with kRows, they are columns side by side.
enum class SpanAxis : uint8_t { kRows, kColumns };
bool ChildrenHaveNoSpan(const CJXQDFLR_StructureElement& element, SpanAxis axis);

bool HasOverlappingSibling(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& child);

bool IsDetected(const CJXQDFLR_StructureElement& element, Decoration kind);

}  // namespace layout
