// Does a figure end at a gap that fills the region's width, with text beyond that has nothing to do with it?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// All pieces of the figure are drawn without a break, and as high as each other.
bool ArePiecesAlike(const ColumnContext& context, const ColumnBlock& figure, float tolerance, float unit) {
  const ColumnBlock& divided = Divided(context, figure);
  float lowest = std::numeric_limits<float>::max(), highest = 0;
  for (const ColumnBlock& piece : divided.sub_blocks) {
    const CJXQDFLR_RangeList drawn = GraphicsAndRulesOf(piece);
    const CJXQDFLR_FloatRange extent = drawn.Extent();
    // The drawing may fall short of the piece by the tolerance at each end, but may not break by
    // more than that.
    if (drawn.ExtremeGap(Extreme::kLargest) > tolerance ||
        !extent.Contains(piece.cross_extent.Deflate(tolerance, tolerance))) {
      return false;
    }
    lowest = std::min(lowest, extent.Length());
    highest = std::max(highest, extent.Length());
  }
  // With a unit of 10, heights of 100 and 104 are alike and 100 and 106 are not.
  return highest - lowest <= 0.5f * unit;
}

// Whether a part that was painted in one go reaches over all gaps between the drawn pieces.
bool IsPaintedInOneGo(const ColumnContext& context, const ColumnBlock& figure,
                      const CJXQDFLR_FloatRange& gaps) {
  // Elements are grouped by the order of writing, and the box of a single run has to span from the
  // first gap to the last.
  const ElementGroups runs = GroupElementsByIndexRuns(
      figure.elements, [&](const auto& a, const auto& b) { return AreRangesJoinableByGap(context, a, b); });
  return std::ranges::any_of(
      runs, [&](const ElementList& run) { return Across(BoxOf(context, run), figure.axis).Contains(gaps); });
}

}  // namespace

bool IsFigureEdge(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  if (index < 0) return false;
  const ColumnBlock &above = bands.items[index], &below = bands.items[index + 1];
  // Exactly one of the two bands may hold graphics, which also tells figure and text apart below.
  if (above.graphic_profile.IsEmpty() == below.graphic_profile.IsEmpty()) return false;
  const ColumnBlock& figure = above.graphic_profile.IsEmpty() ? below : above;
  const ColumnBlock& text = above.graphic_profile.IsEmpty() ? above : below;

  const float unit = GetContextMinUnit(context), tolerance = 0.2f * unit;
  CJXQDFLR_RangeList drawn = GraphicsAndRulesOf(figure);
  const CJXQDFLR_FloatRange width = drawn.Extent();
  // The drawing has to fill about two thirds of the region, 330 of 500, in two or more parts with
  // a real gap among them, and the figure's own text has to lie within it.
  if (width.Length() < 0.66f * Across(context.box, figure.axis).Length() || drawn.Count() < 2 ||
      drawn.ExtremeGap(Extreme::kLargest) < tolerance ||
      !RangeListCoversAll(drawn, figure.text_profile, tolerance)) {
    return false;
  }
  // Has to come before the count, so that hairline breaks don't make extra parts. The largest gap
  // was found to be no smaller than the tolerance, so the drawing still has more than one part.
  RangeListCloseGapsBelow(drawn, tolerance);
  // Text that meets each of the parts, as a row of captions would, speaks against an edge.
  if (RangeListKeepOverlapping(drawn, text.profile).Count() == drawn.Count() ||
      !ArePiecesAlike(context, figure, tolerance, unit) ||
      !IsPaintedInOneGo(context, figure, RangeListGapEnvelope(drawn)) ||
      IsMergeableGapRelation(context, gap)) {
    return false;
  }

  const CJXQDFLR_RangeList lines = BuildLineRangesInSpan(context, text.extent);
  // Text that shares some of the figure's width is enough. Text that stands wholly to the side
  // counts only if none of its pieces reads on across the gap.
  return RangeListAnyOverlaps(lines, width, Touching::DoesNotCount) ||
         std::ranges::none_of(
             lines, [&](const CJXQDFLR_FloatRange& piece) { return IsGapInFlow(context, gap, piece); });
}

}  // namespace layout::ColumnSplit
