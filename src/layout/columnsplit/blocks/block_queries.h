#pragma once

// Questions about the blocks of a region: which one is there, what stands next to it, do two of them belong
// together? `axis` says on which axis a range lies: X for columns, Y for bands of lines.

#include <span>

#include "base/function_ref.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// ---- Which blocks? One that the range only touches counts too.

std::span<const ColumnBlock> CollectBlocksOverlapping(const ColumnContext& context,
                                                      const CJXQDFLR_FloatRange& range, Axis axis);
// Returns null when there is none, or more than one.
const ColumnBlock* FindSingleBlockOverlapping(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                              Axis axis);
// The blocks have their sub-blocks. False when there is no block.
bool ForAllBlocksOverlapping(const ColumnContext& context, const CJXQDFLR_FloatRange& range, Axis axis,
                             base::FunctionRef<bool(const ColumnBlock&)> test);
// Returns what they cover across their axis.
CJXQDFLR_RangeList BuildOverlappingBlockProfile(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& range, Axis axis);

// Returns the block next to all blocks that the range meets; null at the ends, and when it meets none.
const ColumnBlock* FindAdjacentBlock(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                     Axis axis, Neighbour side);
// Returns the block next to the one that holds the range.
const ColumnBlock* FindBlockBesideProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                        Axis axis, Neighbour side);
const ColumnBlock* FindBlockBesideBlock(const ColumnContext& context, const ColumnBlock& block,
                                        Neighbour side);

// Returns the first block that passes, from a range on, itself included.
const ColumnBlock* FindBlockFromGapSide(const ColumnContext& context, const CJXQDFLR_FloatRange& from,
                                        Axis axis, Neighbour side,
                                        base::FunctionRef<bool(const ColumnBlock&)> test);
const ColumnBlock* FindBlockCoveringCrossSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& from,
                                              Axis axis, Neighbour side,
                                              const CJXQDFLR_FloatRange& cross_span);

// Returns how far the blocks reach across their axis.
CJXQDFLR_FloatRange GetBlocksSpan(std::span<const ColumnBlock> blocks);

// ---- Two blocks

// The smaller of the two sizes, unless that block is mostly graphics.
float GetCommonFontSize(const ColumnBlock& a, const ColumnBlock& b, float fallback = kDefaultFontSize);

struct LineAlignment {
  bool same_count = false;       // both have equally many lines
  bool allow_unmatched = false;  // a line may lack its counterpart
  Profile profile = Profile::kAll;
  bool check_sizes = false;  // neither font size is more than twice the other
};
// Returns whether what the blocks cover across their axis falls into the same lines: each piece meets at most
// one of the other block, by more than `overlap` of the shorter one.
bool AreBlocksLineAligned(const ColumnBlock& a, const ColumnBlock& b, float overlap,
                          const LineAlignment& how = {});
// The same for all neighbours inside a block.
bool SubBlocksLineAligned(const ColumnContext& context, const ColumnBlock& block, float overlap);

// Returns whether they stand side by side, or over each other with other things written between them.
bool BlocksShareRows(const ColumnBlock& a, const ColumnBlock& b);

inline bool IsSecondBlockTaller(const ColumnBlock& a, const ColumnBlock& b) {
  return b.cross_extent.Length() > a.cross_extent.Length();
}

// Tells of two bands with a gap at `probe` whether all that stands before it was written before all that
// follows it, over both bands, as in two columns.
bool IsRowWiseReadingAcrossSpan(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                const CJXQDFLR_FloatRange& probe);
// Tells of two bands whether their parts over `probe` were written one after the other.
bool AreBlockPartsJoinableInSpan(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                 const CJXQDFLR_FloatRange& probe);

// ---- Gaps between blocks

// The gap that holds `gap`, as wide as it is over a stretch of the two blocks. Null when there is none.
CJXQDFLR_FloatRange GetNeighbourGapInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                          const CJXQDFLR_FloatRange& cross_span, Axis axis);
// Returns whether the text on both sides differs in size by at least `difference`.
bool IsFontSizeChangeAtGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, Axis axis,
                           float difference);
// The bands, joined wherever the gap between them is not markedly wide.
CJXQDFLR_RangeList GetLargeGapRanges(const ColumnContext& context);
// Returns whether two bands read on across a gap between columns, since the lines around stand out beyond it.
bool HasFOGapBetweenLines(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          const CJXQDFLR_RangeList& column_gaps);

// ---- Graphics in and behind a block

// What the pieces of a block cover of its own axis. For ForAllBlocksOverlapping.
struct ProfileQuery {
  bool text = false, graphics = false, lines = false;
  CJXQDFLR_FloatRange probe;  // a place across the block's axis

  CJXQDFLR_RangeList covered;
};
// Collects the graphics and rules of all pieces.
bool CollectSubBlockProfiles(const ColumnBlock& block, CJXQDFLR_RangeList& covered);
// Collects those over the probe, or of the one piece at it. Both return false when the query asks for
// nothing.
bool CollectSubBlockProfilesInSpan(const ColumnBlock& block, ProfileQuery& query);
bool CollectSubBlockProfilesAt(const ColumnBlock& block, ProfileQuery& query);

// Returns whether coloured graphics lie behind all of it.
bool IsBlockUnderlaidByGraphics(const ColumnContext& context, const ColumnBlock& block);
// The colour of a highlight at `probe`, a place across the block's axis.
std::optional<Argb> GetHighlightColorInSpan(const ColumnContext& context, const ColumnBlock& block,
                                            const CJXQDFLR_FloatRange& probe);
// Returns whether frames or shades hold all of its text, in each of the columns that it crosses.
bool IsTextInsideGraphicFrames(const ColumnContext& context, const ColumnBlock& block);
// Returns whether rules and graphics stand apart in it, as in a row of pictures.
bool IsGraphicDominatedBlock(const ColumnContext& context, const ColumnBlock& block);
// Returns whether it is a rule, with hardly anything beside it.
bool IsNarrowRuleBlock(const ColumnContext& context, const ColumnBlock& block);

}  // namespace layout::ColumnSplit
