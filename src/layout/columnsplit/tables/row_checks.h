#pragma once

// Does a line fit into a table without rules, and do phrases stand where its columns do?

#include <string_view>

#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// ---- One row. The answer is kept with it.

// Returns whether it has the columns of the table.
bool IsLineTableRow(const TextTableRow& row, const CJXQDFLR_RangeList& columns, const TextTable& table);
// Returns whether it is a single phrase that neither names a table nor leads to something.
bool IsPlainOnePhraseLine(const TextTableRow& row);

// Returns those that `band` overlaps or touches.
std::span<const TextTableRow> CollectLineRecordsInSpan(const ColumnContext& context,
                                                       const CJXQDFLR_FloatRange& band);

// ---- Phrases and columns

// Returns whether they pair up, and all are in line at one place.
bool PhrasesAlignWithList(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list, float tolerance);
// Returns whether each phrase stands in line with, or centred over, those of the list that it meets.
bool PhrasesCoverListGroups(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list,
                            float tolerance);
// Returns whether each phrase reaches over those that it meets.
bool PhraseGroupsFitList(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list, float tolerance);
// Returns whether it is a heading over two columns.
bool IsPhraseCentredOnColumnPair(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& phrase,
                                 float tolerance);
// Returns whether `inner` reaches out of `outer` by next to nothing, for text of a size.
bool IsMostlyWithin(const CJXQDFLR_FloatRange& outer, const CJXQDFLR_FloatRange& inner, float size);
bool ListFirstsStartTogether(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance);

// ---- What is drawn there

// Returns whether shading of one colour lies behind all of an area.
bool IsAreaCoveredByLikeElements(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                 const CJXQDFLR_FloatRange& span);
// Returns whether at least two rules, or thin bars, over `band` reach from one end of `span` to the other.
bool AreBlocksAlignedInBand(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                            const CJXQDFLR_FloatRange& span);

// ---- Texts. An empty one is none of these.

bool HasBasicColonText(std::u16string_view text);
bool HasColonOrEqualsText(std::u16string_view text);
bool EndsWithSentenceEndChar(std::u16string_view text);
bool EndsWithClosingBracket(std::u16string_view text);
bool IsInBrackets(std::u16string_view text);
bool MatchesFieldLabelText(std::u16string_view text, Edition edition);

}  // namespace layout::ColumnSplit
