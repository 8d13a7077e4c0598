#pragma once

#include <string_view>

#include "layout/elements/layers/element_groups.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {

// Returns those candidate texts that are a watermark: a single stamp that is slanted and large, or one text
// that is repeated all over the page.
ElementGroups FilterTextWatermarkGroups(const ExaminedLeaf& leaf, const std::vector<ElementGroups>& sets);

// Returns whether a web address stands in it. The case of the letters does not matter.
bool ContainsWebAddressFragment(std::u32string_view text);

}  // namespace layout
