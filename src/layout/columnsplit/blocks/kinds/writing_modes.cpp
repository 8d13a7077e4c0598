// Blocks whose text runs unlike that of the region: tests of kind_checks.h.

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/blocks/kinds/stacked_text.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// The text elements are split into runs that join in reading flow, and a run counts as stacked
// when CollectStackedGlyphRuns gives a result for it. The block passes when stacked characters are
// at least 0.66 of all and the stacks fill enough of it both ways.
bool IsWrittenTheOtherWay(const ColumnContext& context, const ColumnBlock& block) {
  constexpr float kMostCharacters = 0.66f;
  if (block.text_elements.empty() || !MayHoldStacks(context, block.text_elements)) return false;
  const ElementGroups runs = GroupElementsByIndexRuns(
      block.text_elements, [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
        return AreRangesJoinedInFlow(context, a, b);
      });
  CJXQDFLR_RangeList down, across;
  int chars_of_stacked = 0;
  ElementList others;
  for (const ElementList& run : runs) {
    if (const std::optional<StackedText> stacked = CollectStackedGlyphRuns(context, run)) {
      chars_of_stacked += stacked->char_count;
      down.AddAll(stacked->down);
      across.AddAll(stacked->across);
    } else {
      others.insert(others.end(), run.begin(), run.end());
    }
  }
  // Must come before the comparison below: with no characters at all, 0 >= 0.66 * 0 would hold.
  if (chars_of_stacked == 0) return false;
  int chars = chars_of_stacked;
  // Glyph boxes without area do not count. With 20 stacked characters, 10 others pass (20 >= 19.8)
  // and 11 fail (20 < 20.46).
  for (const CJXQDFLR_ContentElement* element : others) {
    ForEachCharBox(context, *element, [&](const CJXQDFLR_Rect& glyph, int) { chars += glyph.HasArea(); });
  }
  // A single range across is held to less: in a block 100 long it must reach 55, while several
  // together must reach 60.
  const float filled = across.Count() == 1 ? 0.55f : 0.6f;
  return chars_of_stacked >= kMostCharacters * chars &&
         down.Extent().Length() >= 0.6f * ExtentAcrossLines(block).Length() &&
         across.Extent().Length() >= filled * ExtentAlongLines(block).Length();
}

bool IsInWideTextFlow(const ColumnContext& context, const ColumnBlock& block) {
  constexpr BlockKind kKind = BlockKind::kAloneInItsBand;
  if (context.edition() == Edition::Lite) return false;
  const CJXQDFLR_RangeList text = BuildLineRangesInSpan(context, ExtentAcrossLines(block));
  if (text.Count() != 1) return false;
  const std::optional<CJXQDFLR_Rect> flow = FindGapFlowItem(context, ExtentAcrossLines(block), text.Front());
  if (!flow || Across(*flow, block.axis).Length() < 0.85f * RegionLengthAcross(context, block.axis)) {
    return false;
  }

  // The other blocks of the text are what this one is. When it has columns, each is asked for itself.
  const std::span<const ColumnBlock> blocks =
      CollectBlocksOverlapping(context, Along(*flow, block.axis), block.axis);
  if (blocks.empty()) return false;
  // The block asked about is told apart by address and left out, since its own answer is the
  // return value.
  const auto for_others = [&](auto change) {
    for (const ColumnBlock& other : blocks) {
      if (&other != &block) change(other.kinds);
    }
  };
  // A provisional no, in place before the merge below looks at the same blocks.
  for_others([](const Answers<BlockKind>& kinds) { kinds.Set(kKind, false); });
  const bool has_columns = !MergeBlocksRangesInto(context, blocks).IsEmpty();
  // The provisional no must not outlast the merge: it becomes yes when nothing was merged, and
  // otherwise is dropped.
  for_others(
      [&](const Answers<BlockKind>& kinds) { has_columns ? kinds.Forget(kKind) : kinds.Set(kKind, true); });
  return !has_columns;
}

}  // namespace layout::ColumnSplit
