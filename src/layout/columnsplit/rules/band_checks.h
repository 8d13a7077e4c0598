#pragma once

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// Returns how far apart things may be that touch: a tenth of the font size, within limits.
constexpr float GetClampedTenth(float unit) { return std::clamp(0.1f * unit, 1.1f, 2.0f); }

// Returns whether the rules of two bands run side by side. They may differ in number if the bands are of one
// kind, or the rules of one colour.
bool AreBlockRecordsParallel(const ColumnContext& context, const RuleBand& a, const RuleBand& b,
                             Counts counts = Counts::kMustBeEqual);
// Returns whether another band of the list, or of the table row around the region, is parallel to it.
bool HasParallelRecord(const ColumnContext& context, std::span<const RuleBand> bands, const RuleBand& band);

// ---- Answered once for a band

// Returns whether its rules stand inside the lines of text that they meet, such as line numbers set apart.
// Then it has the pieces of these lines as its crossing elements.
bool StandsInsideLines(const ColumnContext& context, const RuleBand& band);
// Returns whether rules across them meet those of the band.
bool IsRecordCrossedByBand(const ColumnContext& context, const RuleBand& band);
bool AreRecordElementsWhite(const RuleBand& band);
// Returns whether most of what it covers is text, such as typed underscores.
bool IsTextDominatedRecord(const ColumnContext& context, const RuleBand& band);
// The profile without specks beside a single long rule.
const CJXQDFLR_RangeList& GetRefinedProfile(const ColumnContext& context, const RuleBand& band);

// ---- Others

// Counts the bands that stand inside lines as gaps.
void OpenBandsInsideLines(const ColumnContext& context, std::span<RuleBand> bands);

// Returns whether text fills the gaps between the band's rules.
bool AreProfileGapsFilledInBlock(const ColumnContext& context, const RuleBand& band);
ElementList CollectElementsOfClass(const ColumnContext& context, ElementSpan elements,
                                   ElementClass element_class);
// Returns where the first (or last) long line lies that the elements draw across the axis.
std::optional<CJXQDFLR_FloatRange> FindRuleLineInElements(const ColumnContext& context, ElementSpan elements,
                                                          Axis axis, bool last);

}  // namespace layout::ColumnSplit
