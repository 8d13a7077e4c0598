/*
 * Chooses the gap at which a region is cut, and recognises regions that are drawings of thin rules
 * and so should stay whole. Columns and bands take different paths: columns are searched in two
 * passes, the surely separate ones first, while bands take the first gap that passes and otherwise
 * fall back to the gap where the writing direction changes. Both paths end in CutAtGap, so a gap
 * counts only if the region's elements can be grouped by it. The strips come in changeable because
 * the band path filters blocks in place.
 */
#include "layout/generators/columns/plain_gaps.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/elements/content_element.h"
#include "layout/generators/columns/band_gaps.h"
#include "layout/generators/columns/writing_change.h"

namespace layout {

using namespace ColumnSplit;

namespace {

ColumnSplitProposal CutAtGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, Axis axis,
                             bool marks_sections = false) {
  ColumnCut cut;
  cut.axis = axis;
  cut.strips = {{gap, CutStrip::Edges::kNarrowed}};
  if (marks_sections) cut.mark = ColumnCut::Mark::kColumnBlocks;
  return ProposeCut(context, SplitKind::kGap, std::move(cut));
}

// Columns whose lines don't correspond come first: they are surely no cells of one table.
bool AreSurelyApart(const ColumnStrips& strips, int gap) {
  // Only the axis of the item before the gap is looked at; with any other axis than X the pair is
  // never surely apart and waits for the second pass.
  return strips.items[gap].axis == Axis::X &&
         !AreBlocksLineAligned(strips.items[gap], strips.items[gap + 1], 0.7f, {.check_sizes = true});
}

ColumnSplitProposal CutBetweenColumns(const ColumnContext& context, const ColumnStrips& strips) {
  const float unit = GetContextMinUnit(context);
  // Asked once for all strips. If it holds, it replaces the confirmation that each pair would
  // otherwise need.
  const bool follows_parent = FollowsParentColumns(context, strips.ranges, strips.items, /*loose=*/true);
  std::vector<char> is_apart(strips.GapCount());
  for (int gap = 0; gap < strips.GapCount(); ++gap) is_apart[gap] = AreSurelyApart(strips, gap);
  // A doubtful gap further left must not win over a sure one. With is_apart {0, 1, 0} the first
  // pass tries gap 1 alone; gaps 0 and 2 get their turn only if that gives no cut.
  for (const bool surely : {true, false}) {
    ColumnSplitProposal first;
    for (int index = 0; index < strips.GapCount(); ++index) {
      const CJXQDFLR_FloatRange gap = strips.ranges.GapAt(index);
      const ColumnBlock &a = strips.items[index], &b = strips.items[index + 1];
      if (is_apart[index] != surely ||
          GetBlockPairGapLimit(context, a, b, gap, context.box.Width(), GapTolerance::kWide, unit) >
              gap.Length() ||
          (!follows_parent && !PairGapConfirmed(context, a, b))) {
        continue;
      }
      const bool marks_sections = a.marks_section && b.marks_section;
      if (!first) first = CutAtGap(context, gap, Axis::X, marks_sections);
      if (!first) continue;
      // With few strips, or between two sections, the first cut is final. With more than
      // kManyColumns the loop goes on and notes the other gaps that pass in the same pass as
      // alike; the cut itself and its groups stay those of the first gap.
      if (strips.Count() <= kManyColumns || marks_sections) return first;
      first->cut->alike.push_back({gap, CutStrip::Edges::kNarrowed});
    }
    if (first) return first;
  }
  return std::nullopt;
}

ColumnSplitProposal CutBetweenBands(const ColumnContext& context, ColumnStrips& strips) {
  for (int index = 0; index < strips.GapCount(); ++index) {
    const CJXQDFLR_FloatRange gap = strips.ranges.GapAt(index);
    ColumnBlock &above = strips.items[index], &below = strips.items[index + 1];
    // Filtering changes the blocks themselves, so the test below sees what is left of their inner
    // gaps. So do the next round, where this lower band is the upper one, and FindKindChangeGap at
    // the end.
    for (ColumnBlock* band : {&above, &below}) {
      if (band->profile.GapCount() > 0) RunBlockFilters(context, *band);
    }
    if (!DoesGapPartBands(context, above, below, gap)) continue;
    if (auto cut = CutAtGap(context, gap, Axis::Y)) return cut;
  }
  const CJXQDFLR_FloatRange change = FindKindChangeGap(context, strips);
  return change.IsValid() ? CutAtGap(context, change, Axis::Y) : std::nullopt;
}

}  // namespace

ColumnSplitProposal SplitAtPlainGaps(const ColumnContext& context, ColumnStrips& strips, Axis axis) {
  if (strips.GapCount() == 0) return std::nullopt;
  return axis == Axis::X ? CutBetweenColumns(context, strips) : CutBetweenBands(context, strips);
}

bool IsRuledDrawingSection(const ColumnContext& context) {
  if (context.base_unit > kEpsilon) return false;
  const CJXQDFLR_Rect page = GetContextPageRect(context);
  if (page.IsEmpty()) return false;
  // Without a base unit, sizes are measured by the default font size or a hundredth of the page,
  // whichever is larger: a page 2000 long gives at least 20.
  const float unit = std::max(kDefaultFontSize, 0.01f * context.frame.Along(page).Length());

  int thin_ones = 0;
  CJXQDFLR_Rect extent;
  CJXQDFLR_RangeList wide_rules, tall_rules;
  for (const CJXQDFLR_ContentElement* element : context.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // Elements skipped here still count in the total below. Of ten elements at least eight must be
    // thin, since seven are fewer than 7.5.
    if (element->IsAnnotation() || GetElementCacheEntry(context, *element) == ElementClass::kContent ||
        box.IsInvalid() || box.ShortSide() > 0.5f * unit) {
      continue;
    }
    ++thin_ones;
    extent.Union(box);
    // With a unit of 20, a rule must be over 50 long and more than twice as long as thick. Shorter
    // pieces still count as thin and add to the extent, but enter neither list.
    if (box.Width() > 2.5f * unit && box.Width() > 2 * box.Height()) wide_rules.InsertRange(box.Vertical());
    if (box.Height() > 2.5f * unit && box.Height() > 2 * box.Width())
      tall_rules.InsertRange(box.Horizontal());
  }
  if (thin_ones < 0.75f * context.elements.size() || extent.Width() < 0.65f * context.box.Width() ||
      extent.Height() < 0.65f * context.box.Height()) {
    return false;
  }
  // Single rules part something; only many beside each other are a drawing.
  const auto lie_close = [&](const CJXQDFLR_RangeList& rules) {
    // One rule covers at most 0.5 * unit across, the limit for thin ones, so a longer range comes
    // from rules that run together. A direction without long rules passes.
    return rules.IsEmpty() || rules.ExtremeLength(Extreme::kLargest) >= 0.5f * unit;
  };
  return lie_close(tall_rules) && lie_close(wide_rules);
}

}  // namespace layout
