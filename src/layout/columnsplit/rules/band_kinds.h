#pragma once

// What do the rules of a band do: part text, frame it, underline it?

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// How a rule lies to a band that it crosses, in reading order.
enum class EdgeRelation : uint8_t {
  kNone,
  kBefore,  // it comes from before the band and ends in it
  kAfter,   // it begins in the band
  kCovers,
  kInside,
};
EdgeRelation ProfileSpanRelation(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& span,
                                 float tolerance);

// Compares the band with the rules across it: finds its kind, and where its rules begin and end.
void RelateRecordToBands(RuleBand& band, std::span<const RuleBand> cross_bands, float tolerance);

// The same for all bands of both lists, with a second look at those that may belong to text.
void AnalyseRecordKinds(const ColumnContext& context, std::span<RuleBand> bands,
                        std::span<RuleBand> cross_bands, float unit);
// Marks the bands that belong together.
void MarkRecordRuns(const ColumnContext& context, std::span<RuleBand> bands, std::span<RuleBand> cross_bands,
                    float unit);

// Excludes a band of horizontal rules that underlines what stands above it.
void TestRowBandSeparator(const ColumnContext& context, std::span<RuleBand> bands, RuleBand& band,
                          float unit);

}  // namespace layout::ColumnSplit
