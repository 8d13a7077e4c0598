#pragma once

// Candidates for a watermark in groups that belong together: painted in one go, and close to each other.

#include <optional>

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/key_bitmap.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {

// One group for each patch of pixels that the elements paint in one of the channels of a key-colour picture,
// such as kTextChannel. Nothing for a grid that gets no picture.
std::optional<ElementGroups> SplitGroupByColorChannels(const CJXQDFLR_PixelGrid& grid, ElementSpan group,
                                                       std::initializer_list<Argb> channels);

// Returns for each run of painting order the groups that it falls into. Of a page of many short runs, these
// stay whole.
std::vector<ElementGroups> GroupTextCandidatesIntoLines(const ExaminedLeaf& leaf, ElementSpan candidates);

// Runs are looked at closely if there are few of them, or if they are as long as this.
inline constexpr size_t kFewRuns = 50;

}  // namespace layout
