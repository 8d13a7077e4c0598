#pragma once

// What the rules for drawings and for pictures share: once a rule knows which runs of elements are graphics,
// the block is cut into them and the content between.

#include <optional>
#include <vector>

#include "layout/elements/layers/element_groups.h"
#include "layout/processors/artifacts/partition.h"

namespace layout {

// Returns how much of their region the rules and frames among the elements paint, in a picture of half the
// `size`. Nothing when there are none.
std::optional<float> MeasureInkShare(float size, ElementSpan elements);

// Cuts along blank bands that no element crosses, at least a twentieth of the region wide. One list, if there
// are none.
ElementGroups SplitElementAtInkGaps(ElementSpan elements, float size);
// The same again and again, until no piece can be cut any more.
ElementGroups SplitElementCompletely(ElementSpan elements, float size);

struct MarkedRun {
  size_t index;  // among the runs
  GroupKind kind = GroupKind::kGraphic;
};
// The runs hold all elements of a block. Groups of content that lie within each other, or that together leave
// no gap, become one.
std::vector<ContentGroup> RegroupAroundGraphics(const ElementGroups& runs,
                                                const std::vector<MarkedRun>& marked, float size);

}  // namespace layout
