#pragma once

#include <vector>

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// Gaps between the rules of a band that are narrower belong to the rules, as in dashes. `unit` is the font
// size that counts there.
float ComputeProfileMergeWidth(const ColumnContext& context, const RuleBand& band, Axis axis, float unit);

// Returns whether the pieces stand where the lines of text do, like marks in front of them.
bool IsProfileAlignedWithContent(const ColumnContext& context, const RuleBand& band, Axis axis);

// The rules among the elements in bands on `axis`: for Y, each band holds the rules at one height.
std::vector<RuleBand> BuildCrossBands(const ColumnContext& context, ElementSpan elements, Axis axis,
                                      float unit);

}  // namespace layout::ColumnSplit
