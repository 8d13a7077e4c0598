// A region that came out as one band of graphics: can it be divided after all?

#include <algorithm>
#include <map>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/band_trimming.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/band_tests.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_class.h"

namespace layout::ColumnSplit {
namespace {

// Whether a page object would have elements both in the span and outside it.
bool DoesPageObjectStraddleSpan(ColumnContext& context, const CJXQDFLR_FloatRange& span, Axis axis,
                                ElementSpan elements) {
  struct Sides {
    bool inside = false, outside = false;
  };
  std::map<int, Sides> sides_of;
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(context, *element), axis);
    const bool sticks_out =
        GetElementCacheEntry(context, *element) == ElementClass::kRule && !span.Contains(extent);
    const bool is_inside = !sticks_out && span.ContainsValue(extent.Center());
    Sides& sides = sides_of[element->GetPageObjectIndex()];
    (is_inside ? sides.inside : sides.outside) = true;
    return sides.inside && sides.outside;
  });
}

// Graphics that come apart where no rule goes on.
std::optional<CJXQDFLR_RangeList> SplitBandByRuleGaps(ColumnContext& context, const FigureBand& band) {
  if (band.axis == Axis::X || GapContextIntervalsForAxis(context, Axis::Y).Count() != 1) return {};
  const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
  const CJXQDFLR_RangeList others = band.TextAndRulesOwn();
  if (band.graphics.across.ExtremeGap(Extreme::kLargest) > tenth ||
      IntervalListCoversAll(band.graphics.own, others, 0.5f * unit) ||
      IntervalListCoversAll(others, band.graphics.own, 0.5f * unit) ||
      !IntervalListCoversAll(band.graphics.across, band.TextAndRulesAcross(), 0.5f * unit)) {
    return {};
  }
  CJXQDFLR_RangeList pieces = IntervalListSplitByGaps(band.graphics.own, band.rules.own);
  IntervalListRemoveShorterThan(pieces, tenth);
  const ElementList drawn = band.DrawnElements();
  const bool splits_object = std::ranges::any_of(pieces, [&](const CJXQDFLR_FloatRange& piece) {
    return DoesPageObjectStraddleSpan(context, piece, band.axis, drawn);
  });
  if (pieces.IsEmpty() || splits_object) return {};
  return pieces;
}

// ---- A wide and a narrow drawing that stand on each other show by a step in their outline

struct OutlineSteps {
  std::vector<int> low, high;  // the runs at which the outline steps, at either side
};

bool AreRunsEdgeAligned(const ElementRuns& runs, const std::vector<int>& cuts, bool high, float tolerance) {
  if (cuts.empty()) return false;
  CJXQDFLR_FloatRange earlier;
  int next = 0;
  for (const int cut : cuts) {
    CJXQDFLR_FloatRange edge;
    for (; next < cut; ++next) {
      const ElementRuns::Content& content = runs.ContentOf(runs.runs[next]);
      if (content.cross_profile.ExtremeGap(Extreme::kLargest) > 0.5f) return false;
      edge.AddValue(high ? content.cross_span.hi : content.cross_span.lo);
    }
    if (edge.Length() > tolerance || IntervalsOverlap(edge, earlier, Touching::DoesNotCount)) return false;
    earlier.Union(edge);
  }
  return true;
}

std::optional<CJXQDFLR_RangeList> SplitBandByLineEdges(ColumnContext& context, const FigureBand& band) {
  const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
  const CJXQDFLR_RangeList across = band.DrawnAcross(), own = band.DrawnOwn();
  if (band.graphics.own.IsEmpty() || !band.extent.Contains(Along(context.box, band.axis)) ||
      (across.ExtremeGap(Extreme::kLargest) > tenth && own.ExtremeGap(Extreme::kLargest) > tenth) ||
      !IntervalListCoversAll(across, band.TextAndRulesAcross(), 0.2f * unit) ||
      !IntervalListCoversAll(own, band.TextAndRulesOwn(), 0.2f * unit)) {
    return {};
  }
  const ElementList drawn = band.DrawnElements();
  const ElementRuns runs = GroupElementsIntoRuns(context, drawn, band.axis);
  if (runs.runs.size() < 2) return {};
  CJXQDFLR_RangeList colourless;
  for (const CJXQDFLR_ContentElement* element : band.graphics.elements) {
    if (element->IsPath() && !ElementHasColour(*element)) {
      colourless.InsertRange(Along(BoxOf(context, *element), band.axis));
    }
  }

  const CJXQDFLR_FloatRange whole = across.Extent();
  const float step = std::max(0.2f * whole.Length(), 3 * unit);
  OutlineSteps steps;
  CJXQDFLR_FloatRange low, high;
  for (int i = 0; i < std::ssize(runs.runs); ++i) {
    const CJXQDFLR_FloatRange &span = runs.runs[i].span, &edges = runs.ContentOf(runs.runs[i]).cross_span;
    if (!edges.IsValid()) continue;
    const bool counts =
        !IntervalListAnyOverlaps(colourless, span, Touching::Counts) && !band.text.own.ContainsRange(span);
    const auto follow = [&](CJXQDFLR_FloatRange& seen, float edge, std::vector<int>& cuts) {
      seen.AddValue(edge);
      if (!seen.HasLength() || seen.Length() <= step) return;
      if (counts) cuts.push_back(i);
      seen = {};
    };
    follow(low, edges.lo, steps.low);
    follow(high, edges.hi, steps.high);
  }

  const bool forward = band.axis == Axis::X;
  const auto up_to_step = [&](const std::vector<int>& cuts, bool is_high) -> CJXQDFLR_FloatRange {
    if (!AreRunsEdgeAligned(runs, cuts, is_high, 0.5f * unit) || cuts[0] == 0) return {};
    CJXQDFLR_FloatRange span = runs.runs[0].span;
    span.AddValue(forward ? runs.runs[cuts[0]].span.lo : runs.runs[cuts[0]].span.hi);
    return span;
  };
  const CJXQDFLR_FloatRange by_low = up_to_step(steps.low, false), by_high = up_to_step(steps.high, true);
  if (!by_low.HasLength() && !by_high.HasLength()) return {};
  if (!by_low.HasLength()) return CJXQDFLR_RangeList{by_high};
  if (!by_high.HasLength()) return CJXQDFLR_RangeList{by_low};
  const CJXQDFLR_FloatRange& edges = runs.ContentOf(runs.runs[steps.low[0]]).cross_span;
  return CJXQDFLR_RangeList{whole.hi - edges.hi > edges.lo - whole.lo ? by_high : by_low};
}

// ---- Text at the edge of the figure that belongs to the lines outside

bool IsCaptionLineGap(ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                      const CJXQDFLR_FloatRange& figure, const CJXQDFLR_FloatRange& text, Neighbour side) {
  if (!gap.IsValid() || IntervalsOverlap(gap, figure, Touching::DoesNotCount) ||
      gap.Length() > 1.8f * GetContextMinUnit(context) || IsLargeGapRelation(context, gap) ||
      (figure.ContainsValue(text.Center()) && IsFontSizeDiffRelation(context, gap))) {
    return false;
  }
  if (IsLineGapJoinable(context, gap)) return true;
  ColumnTextLine* line = FindSingleLineOverlappingSpan(context, text);
  if (!line || !LineHasRObjSucInlineGap(context, *line)) return false;
  const std::optional<LineSegment> segment =
      FindLineSegmentSpan(context, *line, line->cross_extent, side, IndexJoin::kFlow, 2);
  return segment && segment->extent.Contains(gap);
}

std::optional<CJXQDFLR_RangeList> SplitBandAtContentEdges(ColumnContext& context, const FigureBand& band) {
  const CJXQDFLR_FloatRange text = band.text.Span(), figure = band.DrawnSpan();
  if (!text.HasLength() || figure.Contains(text) ||
      !IntervalsOverlap(band.text.across.Extent(), band.DrawnAcross().Extent(), Touching::DoesNotCount)) {
    return {};
  }
  ColumnContext* anchor = LookupColumnContext(&GetSpannedRegionAnchor(context));
  ColumnContext& around =
      anchor && anchor->frame.orientation() == context.frame.orientation() ? *anchor : context;
  const CJXQDFLR_RangeList& lines = around.text_extents[band.axis];
  CJXQDFLR_FloatRange rest = band.extent;
  for (const CJXQDFLR_FloatRange& piece : band.text.own) {
    if (figure.Contains(piece) || piece.Contains(figure) || !IntervalsOverlap(figure, piece)) continue;
    const std::optional<RangeNeighbours> gaps = IntervalListNeighbours(lines, piece);
    if (!gaps) continue;
    const bool at_start = IsCaptionLineGap(around, gaps->before, figure, piece, Neighbour::kBefore);
    if (!at_start && !IsCaptionLineGap(around, gaps->after, figure, piece, Neighbour::kAfter)) continue;
    CJXQDFLR_FloatRange left_out = piece;
    if (band.axis == Axis::Y) left_out.Union(GetTrailingRecordSpan(context, piece));
    if (at_start == lines.forward) {
      rest.lo = std::max(rest.lo, left_out.hi);
    } else {
      rest.hi = std::min(rest.hi, left_out.lo);
    }
  }
  if (!rest.HasLength() || !band.extent.Contains(rest) || rest.Contains(band.extent)) return {};
  return CJXQDFLR_RangeList{rest};
}

}  // namespace

std::optional<CJXQDFLR_RangeList> SplitSingleBand(ColumnContext& context, const FigureBand& band) {
  std::optional<CJXQDFLR_RangeList> found = SplitBandByRuleGaps(context, band);
  if (!found) found = SplitBandByLineEdges(context, band);
  if (!found && context.edition() == Edition::Full) found = SplitBandAtContentEdges(context, band);
  return found;
}

}  // namespace layout::ColumnSplit
