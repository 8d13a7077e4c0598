#pragma once

// How wide is wide? Limits and tolerances for gaps, all relative to the size of the text.
//
// `reach` is how far the region extends along the axis on which two blocks are neighbours. `fallback` is the
// font size that counts for blocks without text: that of the region, or kDefaultFontSize.

#include <vector>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// ---- By a font size

enum class GapTolerance : uint8_t {
  kNarrow,  // what no blank between words falls below
  kWide,    // a blank between words
};
float GetScaledGapTolerance(float size, GapTolerance tolerance);

// A gap of three characters' height. Text whose size is not known counts as text of the usual size.
inline float GetTripleSizeLimit(float size) { return 3 * (size < kEpsilon ? kDefaultFontSize : size); }

// Blanks between two texts of a line are at least that wide. Large type needs less for its size.
float GetSizeScaledGapLimit(float size);

// Up to that length a text counts as short: a label, a cell.
enum class ShortText : uint8_t { kStrict, kUsual, kLoose };
float GetGapLimitByType(float size, ShortText how);

// Returns how much things may be out of line that belong together.
float GetCappedSizeTolerance(float size, float fallback);
inline float GetBlockPairSizeTolerance(const ColumnBlock& a, const ColumnBlock& b, float fallback) {
  return GetCappedSizeTolerance(std::max(a.font_size, b.font_size), fallback);
}

// ---- By the region

// A gap between bands that parts them for that alone; one that stands out among the lines.
float GetWideGapThreshold(const ColumnContext& context);
float GetLargeGapThreshold(const ColumnContext& context);

// ---- By what a block covers. Narrower gaps in a profile lie inside words or lines.

float GetBlockOwnGapLimit(const ColumnBlock& block);
// `axis` is that of the block which has the profile.
float GetProfileGapLimit(const ColumnContext& context, const CJXQDFLR_RangeList& profile, Axis axis);
float GetProfileGapLimitForSize(const CJXQDFLR_RangeList& profile, float size, bool of_line);
inline float GetBlockProfileGapLimit(const ColumnContext& context, const ColumnBlock& block) {
  return GetProfileGapLimit(context, block.profile, block.axis);
}
// Returns the limit for two blocks; a gap at which both are in line counts, however narrow.
float GetBlockPairProfileGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b);

// ---- Between two neighbouring blocks: a narrower gap does not part them

float GetBlockPairGapTolerance(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                               GapTolerance tolerance, float fallback);
// Small or thin blocks, and those that face each other over a short stretch only, need more.
float GetBlockPairGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                           const CJXQDFLR_FloatRange& gap, float reach, GapTolerance tolerance,
                           float fallback);
// The same for the pieces of a block, around one of its gaps.
float GetAdjacentBlocksGapLimit(const ColumnContext& context, const ColumnBlock& whole,
                                const std::vector<ColumnBlock>& pieces, int gap, float reach,
                                GapTolerance tolerance, bool by_line_height, float fallback);

// ---- What the limits ask

// Returns whether the two belong so closely together, or are so clearly two columns, that nothing more is
// asked of the gap than the plain tolerance.
bool IsStrictBlockPairGap(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          float size);
// Returns whether one is narrower than a few characters, and yet tall, and the other is not.
bool IsBlockPairWidthMismatch(const ColumnBlock& a, const ColumnBlock& b, float fallback);
// Returns whether it is a rule, or a row of dots.
bool IsThinSingleBlock(const ColumnContext& context, const ColumnBlock& block);
// Returns whether rules and graphics lie behind all of its text.
bool IsBlockBandCovered(const ColumnContext& context, const ColumnBlock& block);

// Whether a gap is wider than those beside it: `factor` times, and by 3.5 at least. Where there is none, the
// fallback says.
enum class GapSides : uint8_t { kBefore, kAfter, kBoth, kEither };
bool TestSpanAgainstProfile(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& gap, GapSides sides,
                            float factor, bool fallback);
// Looks among all columns or bands of the region, without specks.
bool TestSpanAgainstBlockProfile(const ColumnContext& context, Axis axis, const CJXQDFLR_FloatRange& gap,
                                 GapSides sides, float factor, bool fallback);

// ---- Elements by their class

// Returns whether it is a path that draws rules. White ones do not count.
bool IsLinePathElement(const CJXQDFLR_ContentElement& element, float unit);

// Paths that draw rules count as such, whatever their class.
struct ElementSelection {
  bool content = false, graphics = false, rules = false;
};
ElementList CollectBlockElements(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                                 ElementSelection which);
// Collects from the region's columns.
ElementList CollectContextBlockElements(const ColumnContext& context, ElementSelection which);

}  // namespace layout::ColumnSplit
