#pragma once

// What do the lines over a band have in common at one place: do they break there, begin there, read on there?

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {

// ---- Breaks

// Returns, for each line over `band`, its first (or last) break that `probe` meets. With an item span, both
// items beside the break must meet that too.
LineGapPairs CollectLineGapsAtProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                    const std::optional<CJXQDFLR_FloatRange>& item_span,
                                    const CJXQDFLR_FloatRange& band, bool first = true);
// Counts in how many of the first ones the test holds.
MatchCount LineGapPredicateRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                 const std::optional<CJXQDFLR_FloatRange>& item_span,
                                 const CJXQDFLR_FloatRange& band, LineGapTest test);

// How many of the lines over `band` break at `probe`.
struct LineBreaks {
  LineGapPairs pairs;
  std::span<const ColumnTextLine> lines;

  float Share() const { return lines.empty() ? 0 : static_cast<float>(pairs.size()) / lines.size(); }
};
LineBreaks CollectFirstLineGapsAtProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                       const CJXQDFLR_FloatRange& band);

// Counts at how many of those breaks the text was written on, one item after the other. With `or_mixed` it
// may have been written in turns too.
MatchCount FlowJoinedPairRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                               const CJXQDFLR_FloatRange& band, bool or_mixed);
// The same over the whole section of which the region is a column.
MatchCount ParentSectionFlowJoinedRatio(const ColumnContext& context);
// Counts in how many of the bands that have a gap there the content goes on behind it in painting order.
MatchCount SubBlockSuccessionRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                   const CJXQDFLR_FloatRange& band);

// Returns whether a gap of a line is one of many like it, in a line that is set wide.
bool IsWordSpacingGap(const ColumnContext& context, const ColumnTextLine& line,
                      const CJXQDFLR_FloatRange& gap);

// ---- Edges

// Returns how many of the lines that have text at `probe` begin or end with it.
MatchCount LineEdgeAlignRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                              const CJXQDFLR_FloatRange& band, Align edge, float tolerance);
// Returns whether the parts of the lines that `clip` gives begin, end or are centred at one place in common.
bool AreLineEdgesAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                         const CJXQDFLR_FloatRange& band, LineClip clip, Align edge = Align::Any);

// ---- Texts beside a gap

// Returns whether the texts are names of form fields, such as "Name:", "Address:". A single text must be one,
// of more at least two. The test says how a text is compared with such a word.
bool HasFormLabelTexts(std::span<const CJXQ_WideString> texts, Edition edition, WordTest test);
inline bool HasFormLabelPrefixes(std::span<const CJXQ_WideString> texts, Edition edition) {
  return HasFormLabelTexts(texts, edition, WideStringStartsWith);
}
// Returns whether all of at least two texts are captions: "Table 1", "图2".
bool AreTableFigureCaptions(std::span<const CJXQ_WideString> texts);
bool IsShortSurnameText(const CJXQ_WideString& text);

}  // namespace layout::ColumnSplit
