/*
 * Finds the gaps that may part columns in the region, in one block or in blocks joined on trial.
 * Strips of the region and the answer for a block are stored and used again, even where context
 * and block are passed as const. Filters may ask for the very gaps that are being worked out, so
 * an empty answer or a flag is in place before they run. Trials unite the profiles first and give
 * up if no gap is left, before the work of joining and filtering.
 */
#include "layout/columnsplit/context/merged_gaps.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_merge.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

struct GapLists {
  ColumnStrips primary, secondary;
};

// The gaps of a block that a first look leaves open, at least as wide as its pieces ask.
CJXQDFLR_RangeList GapsAfterFirstLook(const ColumnContext& context, ColumnBlock block) {
  // The block came by value, so the filters change the profile and sub-blocks of this copy only.
  RunGapFilters(context, block.profile, block.sub_blocks, block.font_size, FirstOrderChain::kReduced);
  CJXQDFLR_RangeList gaps;
  const float reach = RegionLengthAcross(context, block.axis);
  for (const RangeGap& gap : Gaps(block.profile)) {
    const float limit =
        GetAdjacentBlocksGapLimit(context, block, block.sub_blocks, gap.index, reach, GapTolerance::kWide,
                                  /*by_line_height=*/false, GetContextMinUnit(context));
    // A gap exactly as wide as its limit is kept.
    if (!(limit > gap.Width())) gaps.InsertRange(gap.range);
  }
  return gaps;
}

// Whether something is left free by all of them. Most lines of text fill each other's gaps, and then nothing
// can be found between them: a trial join would be in vain.
bool HaveCommonGap(std::span<const ColumnBlock> blocks) {
  // Blocks that cover 0 to 40 and 60 to 100, and 0 to 45 and 55 to 100, leave 45 to 55 free. A
  // third one over 30 to 70 would close that.
  CJXQDFLR_RangeList covered;
  for (const ColumnBlock& block : blocks) covered.AddAll(block.profile);
  return covered.GapCount() > 0;
}

CJXQDFLR_RangeList GapsLikeGutters(const ColumnContext& context, const ColumnBlock& block) {
  CJXQDFLR_RangeList wide(block.profile.forward);
  const float reach = RegionLengthAcross(context, block.axis);
  // Gap i lies between sub-blocks i and i + 1, so the block needs one sub-block for each range of
  // its profile, in the same order. No filter runs here; the callers see to that first.
  for (const RangeGap& gap : Gaps(block.profile)) {
    const float limit =
        GetBlockPairGapLimit(context, block.sub_blocks[gap.index], block.sub_blocks[gap.index + 1], gap.range,
                             reach, GapTolerance::kWide, kDefaultFontSize);
    if (!(limit > gap.Width())) wide.InsertRange(gap.range);
  }
  return wide;
}

// The elements of the text flow and the rules in the region's columns.
ElementList TextAndRules(const ColumnContext& context) {
  return CollectContextBlockElements(context, {.content = true, .rules = true});
}

}  // namespace

ColumnStrips& ColumnContextBuildGaps(const ColumnContext& context) {
  ColumnStrips& gaps = context.Keep<GapLists>().primary;
  // An empty list counts as not built, so a region without strips is worked through again at each
  // call.
  if (gaps.IsEmpty()) {
    gaps = GapContextStrips(context, Axis::Y);
    // The strips are stored already, so a filter that asks for them gets them as they are instead
    // of starting another build.
    RunBandFilters(context, gaps.ranges, gaps.items, GetContextMinUnit(context));
  }
  return gaps;
}

const ColumnStrips& ColumnContextBuildSecondaryGaps(const ColumnContext& context) {
  ColumnStrips& gaps = context.Keep<GapLists>().secondary;
  // During the build, a filter that asks for this list gets it empty. Without the flag that
  // question would start the build again from within.
  if (!gaps.IsEmpty() || context.building_secondary_gaps) return gaps;

  ElementList content = TextAndRules(context);
  const float unit = GetContextMinUnit(context);
  ColumnStrips bands;
  if (context.edition() == Edition::Full) {
    // Without text or rules the primary strips serve instead. The secondary list stays empty, so
    // the next call comes this way again.
    if (ProjectElementsOnAxis(context, content, Axis::Y).IsEmpty()) return ColumnContextBuildGaps(context);
    // `content` is given away here and must not be used below. The filters work on `reduced`, so
    // the flag is set there and `context` keeps its own. Lines are later matched by index, so both
    // contexts need them in the same order.
    ColumnContext reduced(context, std::move(content));
    reduced.building_secondary_gaps = true;
    TakeAnswersAboutLines(reduced, context);
    bands = GapContextStrips(reduced, Axis::Y);
    RunBandFilters(reduced, bands.ranges, bands.items, unit);
    for (ColumnBlock& band : bands.items) RunBlockFilters(reduced, band);
    // The lines are the same, and so is what has been found out about them.
    for (size_t i = 0; i < context.lines.size(); ++i) context.lines[i].TakeFindings(reduced.lines[i]);
    std::ranges::for_each(context.lines, ForgetPartingSpaces);
    TakeAnswersAboutLines(context, reduced);
  } else {
    bands.ranges = ProjectElementsOnAxis(context, content, Axis::Y);
    bands.items = AnalyzeRanges(context, content, bands.ranges, Axis::Y);
    RunBandFilters(context, bands.ranges, bands.items, unit);
    // Here the filters get `context` itself. The flag has to be cleared afterwards, or a call
    // after ForgetGapLists would return an empty list without building it.
    context.building_secondary_gaps = true;
    for (ColumnBlock& band : bands.items) RunBlockFilters(context, band);
    context.building_secondary_gaps = false;
  }
  gaps = std::move(bands);
  return gaps;
}

void ForgetGapLists(ColumnContext& context) { context.Forget<GapLists>(); }

const CJXQDFLR_RangeList& BlockMergedRanges(const ColumnContext& context, const ColumnBlock& block) {
  if (block.merged_gaps) return *block.merged_gaps;
  block.merged_gaps.emplace();  // for a filter that asks for them too
  if (block.block_filters_done) {
    *block.merged_gaps = GapsLikeGutters(context, block);
  } else {
    // The copy is taken once `merged_gaps` is set, so it carries the empty answer along and a
    // filter that asks about the copy returns at once. The caller's block keeps its unfiltered
    // profile.
    ColumnBlock filtered = block;
    RunBlockFilters(context, filtered);
    *block.merged_gaps = GapsLikeGutters(context, filtered);
  }
  return *block.merged_gaps;
}

const CJXQDFLR_RangeList& CloseInnerGaps(const ColumnContext& context, ColumnBlock& block) {
  // This has to be read before the next line sets a value. A known answer is kept as it is,
  // although the block itself is still filtered in place.
  const bool is_known = block.merged_gaps.has_value();
  if (!is_known) block.merged_gaps.emplace();  // for a filter that asks for them too
  RunBlockFilters(context, block);
  if (!is_known) *block.merged_gaps = GapsLikeGutters(context, block);
  return *block.merged_gaps;
}

CJXQDFLR_RangeList MergeBlocksRangesInto(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                                         JoinedStart* start) {
  // `start` is not written on this way out.
  if (!HaveCommonGap(blocks)) return {};
  // The joined block lives only until the end of this statement, so its list is returned by value;
  // a reference would dangle.
  return BlockMergedRanges(context, JoinColumnBlocks(context, blocks, start));
}

ColumnBlock JoinedForTrial(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  // The join grows in a block of its own, so a trial leaves `a` and `b` as they were.
  ColumnBlock joined = Divided(context, a);
  MergeColumnBlockInto(context, joined, Divided(context, b));
  return joined;
}

CJXQDFLR_RangeList PairMergedGaps(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  const ColumnBlock &divided_a = Divided(context, a), &divided_b = Divided(context, b);
  if (UniteRangeLists(divided_a.profile, divided_b.profile).GapCount() == 0) return {};
  // Only the reduced chain runs on the joined block, whereas MergeBlocksRangesInto goes through
  // the block filters.
  return GapsAfterFirstLook(context, JoinedForTrial(context, a, b));
}

CJXQDFLR_RangeList MergedBlocksGaps(const ColumnContext& context, std::span<const ColumnBlock> blocks) {
  CJXQDFLR_RangeList covered;
  for (const ColumnBlock& block : blocks) covered.AddAll(Divided(context, block).profile);
  if (covered.GapCount() == 0) return {};
  // Starts empty and takes the blocks in the order given, once the united profiles have shown a
  // gap.
  ColumnBlock all;
  for (const ColumnBlock& block : blocks) MergeColumnBlockInto(context, all, Divided(context, block));
  return GapsAfterFirstLook(context, std::move(all));
}

}  // namespace layout::ColumnSplit
