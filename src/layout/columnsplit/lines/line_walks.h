#pragma once

// How does a piece of a line go on in the lines above and below it? A column inside the text shows by pieces
// that read on downwards, and not across.

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Two tests of whether pieces of text follow each other: in painting order, or in the page's reading flow
// too.
enum class IndexJoin : uint8_t { kKnownGap, kFlow };
bool AreRangesJoined(const ColumnContext& context, IndexJoin join, const CJXQDFLR_IntRange& a,
                     const CJXQDFLR_IntRange& b);

// The items of a line, joined wherever that holds for neighbours.
const CJXQDFLR_RangeList& JoinLineItemsWhere(const ColumnContext& context, const ColumnTextLine& line,
                                             IndexJoin join);

// How many lines a walk visits at most. What stands farther away says nothing new about a place, and in a
// table of thousands of rows each cell would look at all of them.
inline constexpr int kFarthestLine = 250;

// Several lines, and what a piece covers of them.
struct LineSegment {
  CJXQDFLR_FloatRange extent;        // across the lines
  CJXQDFLR_FloatRange cross_extent;  // along them
};

// Follows the piece at `span` from `line` on, for as long as it reads on and the text beside it stays
// outside. With `count` the walk must reach so many lines, the first included, and ends there.
std::optional<LineSegment> FindLineSegmentSpan(const ColumnContext& context, const ColumnTextLine& line,
                                               const CJXQDFLR_FloatRange& span, Neighbour direction,
                                               IndexJoin join, std::optional<int> count = {});
// Follows it up to where the text beside it continues it.
std::optional<LineSegment> FindLineSegmentRun(const ColumnContext& context, const ColumnTextLine& line,
                                              const CJXQDFLR_FloatRange& span, Neighbour direction,
                                              IndexJoin join);

// The lines up to the first that does not read on across its gaps. Without one, all lines on that side.
struct PlainLineBox {
  CJXQDFLR_FloatRange extent;
  bool is_closed = false;  // there is such a line
};
PlainLineBox FindFirstPlainLineBox(const ColumnContext& context, const ColumnTextLine& line,
                                   Neighbour direction);

// The lines on one side of a gap between lines, up to the next markedly wide one. Null when the range is no
// such gap.
CJXQDFLR_FloatRange ExtendLineRunToLargeGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                            Neighbour side);

// Returns where the next line of the same size stands; null when there is none. For a row of several the
// lines of the section around it are searched.
CJXQDFLR_FloatRange FindNextSameSizeLine(const ColumnContext& context, const ColumnTextLine& line,
                                         Neighbour direction);

// The lines of a paragraph that runs across `span`: the first is indented, or the last one short. Null when
// the text there is none.
CJXQDFLR_FloatRange FindParagraphAcrossGap(const ColumnContext& context, const ColumnTextLine& line,
                                           const CJXQDFLR_FloatRange& span);
// Whether any of these lines stands in such a paragraph.
bool IsParagraphAcrossGap(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                          const CJXQDFLR_FloatRange& span);

// ---- Do lines belong together?

// Returns whether nothing parts two neighbouring lines, not even columns.
bool CanJoinLinesAcrossGap(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b);
bool IsLineGapJoinable(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

// Says which part of a line belongs to a stretch.
using LineClip = base::FunctionRef<CJXQDFLR_FloatRange(const ColumnContext&, const ColumnTextLine&,
                                                       const CJXQDFLR_FloatRange&)>;
// The phrases, or the joined items, that overlap it.
CJXQDFLR_FloatRange ClipToPhraseSegments(const ColumnContext& context, const ColumnTextLine& line,
                                         const CJXQDFLR_FloatRange& span);
CJXQDFLR_FloatRange ClipToLinePieces(const ColumnContext& context, const ColumnTextLine& line,
                                     const CJXQDFLR_FloatRange& span);
inline CJXQDFLR_FloatRange WithoutClip(const ColumnContext&, const ColumnTextLine&,
                                       const CJXQDFLR_FloatRange& span) {
  return span;
}

// Returns whether the parts of at least two lines over `span` were written as one text. Gives its page
// objects, or null.
CJXQDFLR_IntRange AreLinesJoinedInSpan(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                                       const CJXQDFLR_FloatRange& span, LineClip clip = WithoutClip);
inline CJXQDFLR_IntRange ApplyToLinesInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                            const CJXQDFLR_FloatRange& span, LineClip clip = WithoutClip) {
  return AreLinesJoinedInSpan(context, CollectLinesOverlappingSpan(context, band), span, clip);
}

}  // namespace layout::ColumnSplit
