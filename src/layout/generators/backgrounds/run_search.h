#pragma once

// Finds the graphics that lie behind the rest of a section: the longest run of them, painted one after the
// other, that fills most of it without gaps.

#include <optional>

#include "layout/elements/element_access.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

// The elements are in painting order or, with `sorted_by_kind`, in that of OrderCandidatesForBackground.
// `cell` is that of the section's picture.
std::optional<ElementStack> SplitAtGround(ElementSpan elements, float cell, bool sorted_by_kind,
                                          GroundSearch search);

inline std::optional<ElementStack> SplitBackgroundLayer(ElementSpan elements, float cell,
                                                        bool sorted_by_kind) {
  return SplitAtGround(elements, cell, sorted_by_kind, GroundSearch::kBeforeColumns);
}
inline std::optional<ElementStack> SplitBackgroundRun(ElementSpan elements, float cell, bool sorted_by_kind) {
  return SplitAtGround(elements, cell, sorted_by_kind, GroundSearch::kAfterColumns);
}

}  // namespace layout
