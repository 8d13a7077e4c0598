/*
 * Looks for the gap between bands where the writing direction changes. Character boxes are first
 * joined into runs down the page; the bands are then compared by whether they overlap such a run,
 * and the gaps that remain are judged by the orientation of their two blocks. The first gap that
 * passes is returned. The bands are changed only in a copy, so the caller's strips keep their
 * gaps.
 */
#include "layout/generators/columns/writing_change.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/filters/gap_filter.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/element_access.h"

namespace layout {

using namespace ColumnSplit;

namespace {

// How far characters reach down the page that stand below each other, as in vertical text.
CJXQDFLR_RangeList TextRunExtents(const ColumnContext& context) {
  constexpr float kSizeStep = 1;  // points
  ElementList text = CollectContextBlockElements(context, {.content = true});
  // The order matters because a character is compared only with the one just before it.
  SortInPaintingOrder(text);

  CJXQDFLR_RangeList runs;
  CJXQDFLR_FloatRange run;
  CJXQDFLR_Rect previous;
  float previous_size = 0;
  for (const CJXQDFLR_ContentElement* element : text) {
    const float size = GetElementCachedValue(context, *element);
    ForEachCharBox(context, *element, [&](const CJXQDFLR_Rect& box, int) {
      if (!box.HasArea()) return;
      // A run goes on if the boxes share some width, do not overlap in height and differ by less
      // than a point in size. Boxes at x 100 to 110 with y 50 to 60 and y 62 to 72 give a run from
      // 50 to 72; a neighbour at x 110 to 120 ends it.
      const bool goes_on = RangesOverlap(previous.Horizontal(), box.Horizontal(), Touching::DoesNotCount) &&
                           !RangesOverlap(previous.Vertical(), box.Vertical(), Touching::DoesNotCount) &&
                           std::fabs(size - previous_size) < kSizeStep;
      if (goes_on) {
        run.Union(previous.Vertical().United(box.Vertical()));
      } else {
        runs.InsertRange(std::exchange(run, {}));
      }
      previous = box;
      previous_size = size;
    });
  }
  // The loop stores a run only when the next one begins, so the last is still open here.
  runs.InsertRange(run);
  return runs;
}

}  // namespace

CJXQDFLR_FloatRange FindKindChangeGap(const ColumnContext& context, const ColumnStrips& all_bands) {
  const CJXQDFLR_RangeList runs = TextRunExtents(context);
  if (runs.IsEmpty() || all_bands.GapCount() == 0) return {};

  ColumnStrips bands = all_bands;
  std::vector<int> alike;
  for (const RangeGap& gap : Gaps(bands.ranges)) {
    const auto has_run = [&](const CJXQDFLR_FloatRange& band) {
      return RangeListAnyOverlaps(runs, band, Touching::DoesNotCount);
    };
    if (has_run(gap.before) == has_run(gap.after)) alike.push_back(gap.index);
  }
  // For bands with a run, with a run and without one, alike is {0} and gap 1 is the one in
  // question. If all gaps are alike, this step is skipped and orientation alone decides among
  // them.
  if (std::ssize(alike) < bands.GapCount()) ApplyCollectedGaps(context, bands.ranges, bands.items, alike);

  for (const RangeGap& gap : Gaps(bands.ranges)) {
    const ColumnBlock &a = bands.items[gap.index], &b = bands.items[gap.index + 1];
    const float size = GetCommonFontSize(a, b);
    const WritingDirection one = a.GetOrientation(), other = b.GetOrientation();
    if (one == WritingDirection::kUndetermined || other == WritingDirection::kUndetermined || one == other)
      continue;
    const auto may_stand_alone = [&](const ColumnBlock& block, WritingDirection direction) {
      return direction != WritingDirection::kVerticalRightToLeft || block.extent.Length() >= size;
    };
    // Any one of three signs is enough. At a size of 12 these are a gap of at least 6, two blocks
    // that may both stand alone, which for vertical right-to-left text takes a length of at least
    // 12, or lines that do not correspond.
    if (gap.Width() >= 0.5f * size || (may_stand_alone(a, one) && may_stand_alone(b, other)) ||
        !AreBlocksLineAligned(a, b, 0.95f, {.check_sizes = true})) {
      return gap.range;
    }
  }
  return {};
}

}  // namespace layout
