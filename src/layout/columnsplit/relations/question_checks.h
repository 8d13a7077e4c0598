#pragma once

// The tests behind AskAboutGap, which keeps their answers; and what they share. Each is given a gap as the
// region had it when the question was first asked: look for what stands beside it by the gap itself.

#include <optional>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

using GapQuestionTest = bool(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

GapQuestionTest IsFontSizeDiff, IsSimilarFont, IsSameColor, IsTextFontSizeDiff;  // look_changes.cpp
GapQuestionTest IsLargeGap, IsTextLargeGap;                                      // large_gaps.cpp
GapQuestionTest IsValueAligned, AreBlanksAligned;                                // aligned_gaps.cpp
GapQuestionTest IsValueCover;                                                    // covered_values.cpp
GapQuestionTest IsMergeable;                                                     // mergeable_gaps.cpp
GapQuestionTest PartsSections;                                                   // section_gaps.cpp
GapQuestionTest IsObjectGroup;                                                   // object_groups.cpp
GapQuestionTest IsTableEdge;                                                     // ruled_tables.cpp
GapQuestionTest IsBesideHeading;                                                 // headings.cpp
GapQuestionTest IsFigureEdge;                                                    // figure_beside_text.cpp
GapQuestionTest IsEdgeFloat;                                                     // edge_floats.cpp

// ---- Whether text reads on in columns across a gap between lines, which then parts sections
// (columns_at_gaps.cpp)

GapQuestionTest DoBlanksGoOnAcross, FacesLinesInColumns, ConnectsTailToHead;

// ---- Which gap?

// The one that holds a range, or the only one that it meets; -1 for none.
int GapNear(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_FloatRange& range);
// The line above a gap between lines; the next one lies below. -1 when lines have changed.
int LineAbove(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

// ---- What bands hold (drawn_columns.cpp)

// The stretches that the pieces' figures and rules cover of the blocks' own axis. Nothing without a block.
std::optional<CJXQDFLR_RangeList> FiguresOver(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                              Axis axis);
// The gaps as wide as gutters that are left when all bands over a range are joined, after a first look or
// after all filters. The answer is kept; on pages with endless rows there is none at last.
enum class JoinedLook : uint8_t { kFirst, kThorough };
const CJXQDFLR_RangeList& WideGapsOfBands(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                          JoinedLook look = JoinedLook::kFirst);

}  // namespace layout::ColumnSplit
