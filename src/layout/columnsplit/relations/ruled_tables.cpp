// Does a table drawn with rules end at a gap?

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// The bands are rows of a table, and the page's text flows down one of the columns that they have in common.
bool FlowsThroughRows(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& below) {
  const ColumnBlock& divided = Divided(context, above);
  if (!std::ranges::all_of(divided.sub_blocks,
                           [&](const ColumnBlock& piece) { return IsRuledTableBlock(context, piece); })) {
    return false;
  }
  // The extent runs from the first gutter to the last, so below a band has to contain them
  // together, not one by one.
  const CJXQDFLR_FloatRange gutters = WideGapsOfBands(context, divided.extent.United(below.extent)).Extent();
  if (!gutters.IsValid()) return false;
  const bool above_has = divided.cross_extent.Contains(gutters);
  // Exactly one of the two bands may reach over the gutters. If both do, or neither does, the gap
  // does not part rows from something else.
  if (above_has == below.cross_extent.Contains(gutters)) return false;

  const CJXQDFLR_FloatRange& rows = above_has ? divided.extent : below.extent;
  const int bands = RangesMeeting(GapContextRangesForAxis(context, Axis::Y), rows).Count();
  // Half the bands, rounded up, is what the flow is asked for: 5 bands give 3, and 4 give 2.
  return HasLinkedFlowOver(context, rows, gutters, (bands + 1) / 2);
}

// A line of several texts, such as a title with a date, above or below a higher band with a ruled table.
bool IsLineBesideTable(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& below) {
  // Bands of equal height make the one above the candidate for the table.
  const bool below_is_higher = below.extent.Length() > above.extent.Length();
  const ColumnBlock &band = below_is_higher ? below : above, &row = below_is_higher ? above : below;
  if (!BlockIsOneLineThick(context, row) || BlockIsOneLineThick(context, band) ||
      band.line_profile.IsEmpty()) {
    return false;
  }
  // With a unit of 10, a band 300 wide asks for a stretch of 99. In a band 60 wide the 2.5 units
  // decide, which is 25.
  const float least = std::max(0.33f * band.cross_extent.Length(), 2.5f * GetContextMinUnit(context));
  const CJXQDFLR_FloatRange table = RangeListExtremeRange(band.line_profile, Extreme::kLargest);
  if (table.Length() < least) return false;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, row.extent);
  if (!line || !LineHasRObjSucInlineGap(context, *line) ||
      !RangesOverlap(table, line->cross_extent, Touching::DoesNotCount)) {
    return false;
  }

  const ColumnBlock& divided = Divided(context, band);
  // The profile and sub_blocks are read with the same index, so the piece is found by the place of
  // its stretch. The bounds check covers the case that they differ in number.
  const int index = IndexOfRangeHolding(divided.profile, table);
  if (index < 0 || index >= std::ssize(divided.sub_blocks)) return false;
  const ColumnBlock& piece = divided.sub_blocks[index];
  if (!IsRuledTableBlock(context, piece)) return false;

  const CJXQDFLR_RangeList& gutters = WideGapsOfBands(context, above.extent.United(below.extent));
  // The line has to span the gutters from first to last, unless the table piece itself reaches
  // 0.85 of the region.
  if (gutters.IsEmpty() || (!line->cross_extent.Contains(gutters.Extent()) &&
                            piece.extent.Length() < 0.85f * RegionLengthAcross(context, divided.axis))) {
    return false;
  }
  return std::ranges::any_of(gutters, [&](const CJXQDFLR_FloatRange& gutter) {
    return !IsCompositeDelmInlineGapOver(context, *line, gutter);
  });
}

}  // namespace

bool IsTableEdge(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  // Gap i lies between items i and i + 1, so an index that is not negative gives both neighbours.
  const int index = RangeListFindOverlappingGap(bands.ranges, gap);
  if (index < 0) return false;
  const ColumnBlock &above = bands.items[index], &below = bands.items[index + 1];
  // The two tests treat the bands differently: FlowsThroughRows wants its ruled pieces in the
  // upper band, while IsLineBesideTable takes the higher band for the table, on either side.
  return (!above.line_profile.IsEmpty() || !below.line_profile.IsEmpty()) &&
         (FlowsThroughRows(context, above, below) || IsLineBesideTable(context, above, below));
}

}  // namespace layout::ColumnSplit
