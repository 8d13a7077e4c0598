#pragma once

// What can be said of one line's break at a gap? For GetMatchingSegmentRatio, and for Gap::Share.

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// ---- Was the text on both sides written in one go?

bool IsPairJoinedByKnownGap(const ColumnContext& context, const LineGapPair& pair);
bool IsPairJoinedInFlow(const ColumnContext& context, const LineGapPair& pair);
// ... or in turns, so that their page objects are mixed?
bool DoPairIndexRangesMeet(const ColumnContext& context, const LineGapPair& pair);
// ... or was another item of the line written between them?
bool IsPairInterleavedWithLine(const ColumnContext& context, const LineGapPair& pair);
// ... or does the line read on there, as IsRObjSucInlineGapAt tells?
bool IsPairJoinedOrRObjSuc(const ColumnContext& context, const LineGapPair& pair);

// ---- Does it belong together?

// Returns whether it reads on in the same size, and both texts begin or end alike: "1 km", "5 km".
bool IsContinuingTextPair(const ColumnContext& context, const LineGapPair& pair);
bool IsSemanticSucInlineGapPair(const ColumnContext& context, const LineGapPair& pair);
// Returns whether a bracket stands at the break, or a digit or sign that reads on or stands near.
bool IsBracketOrDigitBreak(const ColumnContext& context, const LineGapPair& pair);

// Returns whether the line ends in a text in brackets, which begins at the break: "a + b = c        (12)".
bool IsBracketedLineTail(const ColumnContext& context, const LineGapPair& pair);
bool IsBracketedTailWithoutDelmGap(const ColumnContext& context, const LineGapPair& pair);

// ---- Of all lines

// Returns whether all that stands left of the gap was written before all that stands right of it, or the
// reverse. False for a single line.
bool AreGapSidesApartInOrder(const ColumnContext& context, const LineGapPairs& pairs);

}  // namespace layout::ColumnSplit
