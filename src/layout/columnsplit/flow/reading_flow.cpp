/*
 * Answers questions about a region from the flow of the page section around it. Each query looks
 * up that section or its parser and has a fixed answer for when there is none. Places given in the
 * region's frame are turned into the section's before the texts are searched, and a box that is
 * found is turned back.
 */
#include "layout/columnsplit/flow/reading_flow.h"

#include <algorithm>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/flow_parser.h"

namespace layout::ColumnSplit {
namespace {

// A place in the region as the page's section sees it; only their writing directions may differ.
CJXQDFLR_Rect PlaceInFlow(const ColumnContext& region, const ColumnContext& section,
                          const CJXQDFLR_FloatRange& across, const CJXQDFLR_FloatRange& along) {
  // Along the lines is horizontal here and across them vertical. After a turn the two may have
  // changed places, so callers read both ranges from the result instead of using their own.
  const CJXQDFLR_Rect place = CJXQDFLR_Rect::FromRanges(Axis::X, along, across);
  if (region.frame.orientation() == section.frame.orientation()) return place;
  // Back undoes the region's frame before the section's is applied.
  return section.frame.Turn(region.frame.Back(place));
}

}  // namespace

bool IsGapInReadingFlow(const ColumnContext& context, const CJXQDFLR_IntRange& indices) {
  CJXQDFLR_RObjIdxFlowParser* flow = GetOrCreateRObjIdxFlowParser(context);
  // Without a page the answer is yes, while the queries below then say no or return nothing.
  if (!flow) return true;
  // flow_ranges() only hands out what is there, so the flow has to be built first.
  flow->EnsureFlowBuilt();
  return flow->flow_ranges().FindIntGap(indices) >= 0;
}

bool IsGapInFlow(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                 const CJXQDFLR_FloatRange& span, const CJXQDFLR_FloatRange& excluded) {
  const ColumnContext* section = GetPageSectionContext(context);
  if (!section) return false;
  const CJXQDFLR_Rect place = PlaceInFlow(context, *section, gap, span);
  const CJXQDFLR_Rect left_out = PlaceInFlow(context, *section, gap, excluded);
  return section->Keep<CJXQDFLR_RObjIdxFlowParser>().IsGapInFlow(place.Vertical(), place.Horizontal(),
                                                                 left_out.Horizontal());
}

bool HasLinkedFlowOver(const ColumnContext& context, const CJXQDFLR_FloatRange& rows,
                       const CJXQDFLR_FloatRange& columns, int least_links) {
  const ColumnContext* section = GetPageSectionContext(context);
  if (!section) return false;
  auto& flow = section->Keep<CJXQDFLR_RObjIdxFlowParser>();
  flow.EnsureFlowBuilt();
  const CJXQDFLR_Rect place = PlaceInFlow(context, *section, rows, columns);
  // One text must cover the columns in full but needs to share only some of the rows: a text at
  // 100 to 300 counts for rows 290 to 320, but not for 300 to 320, which it merely touches.
  return std::ranges::any_of(flow.texts(), [&](const FlowText& text) {
    return text.extent.HasLength() && RangesOverlap(text.extent, place.Vertical(), Touching::DoesNotCount) &&
           std::ssize(text.lines) >= least_links && text.cross_extent.Contains(place.Horizontal());
  });
}

std::optional<CJXQDFLR_Rect> FindGapFlowItem(const ColumnContext& context, const CJXQDFLR_FloatRange& across,
                                             const CJXQDFLR_FloatRange& along) {
  const ColumnContext* section = GetPageSectionContext(context);
  if (!section) return {};
  const CJXQDFLR_Rect place = PlaceInFlow(context, *section, across, along);
  const std::optional<FlowItem> found =
      section->Keep<CJXQDFLR_RObjIdxFlowParser>().FindGapFlowItem(place.Vertical(), place.Horizontal());
  if (!found) return {};
  const CJXQDFLR_Rect box = CJXQDFLR_Rect::FromRanges(Axis::X, found->cross_extent, found->extent);
  if (context.frame.orientation() == section->frame.orientation()) return box;
  // The way back, in the reverse order of PlaceInFlow: out of the section's frame, then into the
  // region's.
  return context.frame.Turn(section->frame.Back(box));
}

}  // namespace layout::ColumnSplit
