/*
 * Decides whether the way an enclosing section was read supports columns in a region. Both public
 * functions give up early when the region has no gaps or is not in a column section, then look up
 * the context of another section with the same line axis. FollowsParentColumns then goes by the
 * blocks handed in, AncestorSplitSuggestsColumns by the share of table rows in the whole.
 */
#include "layout/columnsplit/cuts/parent_columns.h"

#include <algorithm>
#include <cmath>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/continuous_column.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/tree/structure_element.h"

namespace layout::ColumnSplit {
namespace {

const ColumnContext* ContextLike(const ColumnContext& context, const CJXQDFLR_StructureElement* section) {
  // A context whose lines run along the other axis is refused, as extents of the two would not
  // compare.
  const ColumnContext* found = LookupColumnContext(section);
  return found && found->frame.LineAxis() == context.frame.LineAxis() ? found : nullptr;
}

// Whether the region was cut out at a rule that hardly any line of the whole section crosses.
bool IsCutAtFewLines(const ColumnContext& region, const ColumnContext& whole) {
  if (whole.split_result.kind != SplitKind::kArtifact || region.region.GetOwner() != &whole.region ||
      GapContextRangesForAxis(whole, Axis::Y).Count() != 1) {
    return false;
  }
  const CJXQDFLR_FloatRange cut = GetSplitRegionRect(whole, whole.split_result).Horizontal();
  const auto crossing = std::ranges::count_if(
      whole.lines, [&](const ColumnTextLine& line) { return line.cross_extent.Contains(cut); });
  // With 10 lines the limit is 3.3 rounded up, so 4 crossing lines still count as few.
  return std::ceil(0.33f * whole.lines.size()) >= crossing;
}

}  // namespace

bool FollowsParentColumns(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                          const std::vector<ColumnBlock>& blocks, bool loose) {
  if (ranges.GapCount() == 0 || blocks.empty() || !IsInColumnSection(context)) return false;
  const ColumnContext* parent = ContextLike(context, context.region.GetOwner());
  if (!parent || parent->split_result.kind == SplitKind::kOneLine) return false;
  CJXQDFLR_FloatRange rows;
  for (const ColumnBlock& block : blocks) {
    rows.Union(block.axis == Axis::X ? block.cross_extent : block.extent);
  }
  // The union may bridge holes between blocks; it need only reach from the region's top to its
  // bottom.
  if (!rows.Contains(context.box.Vertical())) return false;
  if (loose) return true;

  const auto are_apart = [](const ColumnBlock& a, const ColumnBlock& b) {
    const auto align = [&](Profile profile) {
      return AreBlocksLineAligned(a, b, 0.7f, {.allow_unmatched = true, .profile = profile});
    };
    return !align(Profile::kAll) || !align(Profile::kText);
  };
  // One pair of neighbours that fails to align in either profile is enough. A single block has no
  // neighbour, so there the region itself decides.
  return std::ranges::adjacent_find(blocks, are_apart) != blocks.end() || IsContinuousColumnRegion(context);
}

bool AncestorSplitSuggestsColumns(const ColumnContext& context) {
  if (GapContextRangesForAxis(context, Axis::X).GapCount() == 0 || !IsInColumnSection(context)) return false;
  const ColumnContext* whole = ContextLike(context, &GetRegionAnchor(context));
  return whole && whole->answers.Ask(ColumnContext::Question::kLooksLikeKeyTable, [&] {
    constexpr Editions kDoubtsCutsAtRules = kFullOnly;
    // The share must reach 0.66. In the editions set above, a region that has gaps between bands
    // and was cut out at a rule few lines cross is still turned down.
    return ReadTableRows(*whole, whole->lines).share >= 0.66f &&
           !(kDoubtsCutsAtRules[context.edition()] &&
             GapContextRangesForAxis(context, Axis::Y).GapCount() > 0 && IsCutAtFewLines(context, *whole));
  });
}

}  // namespace layout::ColumnSplit
