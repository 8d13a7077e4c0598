// A region that came out as one band of graphics: can it be divided after all?

#include <algorithm>
#include <array>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/band_trimming.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_class.h"

namespace layout::ColumnSplit {
namespace {

// Graphics that come apart where no rule goes on.
std::optional<CJXQDFLR_RangeList> SplitBandByRuleGaps(const ColumnContext& context, const FigureBand& band) {
  // Only bands along Y qualify, and only in a region with exactly one gap-context range on that
  // axis; the empty result sends the caller on to the next way of dividing.
  if (band.axis == Axis::X || GapContextRangesForAxis(context, Axis::Y).Count() != 1) return {};
  const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
  const CJXQDFLR_RangeList others = band.TextAndRulesOwn();
  // The graphics must be closed across the band and reach over its text and rules there. Along the
  // band neither side may cover the other: if the two match to within half a unit, the gaps
  // between the rules say nothing about where the graphics end.
  if (band.graphics.across.ExtremeGap(Extreme::kLargest) > tenth ||
      RangeListCoversAll(band.graphics.own, others, 0.5f * unit) ||
      RangeListCoversAll(others, band.graphics.own, 0.5f * unit) ||
      !RangeListCoversAll(band.graphics.across, band.TextAndRulesAcross(), 0.5f * unit)) {
    return {};
  }
  // The graphics are cut at the gaps of the rules, and slivers below a tenth are dropped before
  // the check for page objects, so that a sliver alone cannot make the division fail.
  CJXQDFLR_RangeList pieces = RangeListSplitByGaps(band.graphics.own, band.rules.own);
  RangeListRemoveShorterThan(pieces, tenth);
  const ElementList drawn = band.DrawnElements();
  // One piece that would cut through a page object is enough to give up the whole division, not
  // just that piece.
  const bool splits_object = std::ranges::any_of(pieces, [&](const CJXQDFLR_FloatRange& piece) {
    return DoesPageObjectStraddleSpan(context, piece, band.axis, drawn);
  });
  if (pieces.IsEmpty() || splits_object) return {};
  return pieces;
}

// ---- A wide and a narrow drawing that stand on each other show by a step in their outline
//
//   ##########
//   ##########
//   ###
//   ###

class OutlineOfBand {
 public:
  using Range = CJXQDFLR_FloatRange;

  // Nothing unless graphics and rules are one drawing that holds all text of the band.
  static std::optional<OutlineOfBand> Of(const ColumnContext& context, const FigureBand& band) {
    const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
    const CJXQDFLR_RangeList across = band.DrawnAcross(), own = band.DrawnOwn();
    // A gap on one axis is tolerated, since parts that are apart along the band may still join up
    // across it. Only gaps on both axes show separate drawings.
    if (band.graphics.own.IsEmpty() ||
        (across.ExtremeGap(Extreme::kLargest) > tenth && own.ExtremeGap(Extreme::kLargest) > tenth) ||
        !RangeListCoversAll(across, band.TextAndRulesAcross(), 0.2f * unit) ||
        !RangeListCoversAll(own, band.TextAndRulesOwn(), 0.2f * unit)) {
      return {};
    }
    OutlineOfBand outline(context, band, across.Extent());
    // A step is a change from one run to a later one, so a single run cannot have any.
    if (outline.runs_.runs.size() < 2) return {};
    // The questions below all read steps_, which is filled only here; an outline handed out before
    // this call would answer as if it had no steps.
    outline.FindSteps();
    return outline;
  }

  // Up to the first step, if the edge is straight between all of them.
  Range UpToStep(float tolerance) const {
    // Each side is judged by itself, and a side that gives no length leaves the choice to the
    // other. Only when both give one are they compared.
    const Range by_low = UpToStep(kLow, tolerance), by_high = UpToStep(kHigh, tolerance);
    if (!by_low.HasLength() || !by_high.HasLength()) return by_low.HasLength() ? by_low : by_high;
    // The first step of the low side exists here, because by_low has a length only if that side
    // has steps. The edge that moved in further wins: in a drawing from 0 to 100, a run from 5 to
    // 40 leaves 60 free at the high side and 5 at the low one, so by_high is taken.
    const Range& edges = EdgesOf(steps_[kLow][0]);
    return whole_.hi - edges.hi > edges.lo - whole_.lo ? by_high : by_low;
  }

  // From the last step on, if there are only thin strokes before it, such as a line that leads to the
  // drawing.
  Range BeyondStrokes() const {
    // The low side is asked first and wins if both qualify. The part begins with the run of the
    // last step itself and goes on to the last run.
    for (const Side side : {kLow, kHigh}) {
      if (AreStrokes(steps_[side])) return SpanOf(steps_[side].back(), std::ssize(runs_.runs));
    }
    return {};
  }

  // A figure that fills the page may have a rougher outline.
  Range InPageFigure() const {
    const Range text = band_.text.across.Extent();
    // The margin serves twice: as the distance that text may stick out of the drawing, and as the
    // tolerance for the edge, which is wider than the half unit of the first attempt.
    const float margin = 1.2f * GetContextMinUnit(context_);
    return FillsPage() && (text.IsNull() || whole_.Inflated(margin, margin).Contains(text)) ? UpToStep(margin)
                                                                                            : Range{};
  }

  // Of the two parts around the first step the one in which more is drawn, if no page object has both.
  Range FullerSide() const {
    for (const Side side : {kLow, kHigh}) {
      const std::vector<int>& steps = steps_[side];
      // The order of the two conditions matters: a side without steps is not straight, so steps[0]
      // is read only if it exists. A step at run 0 would leave nothing in front of it.
      if (!IsStraightBetween(side, 0.5f * GetContextMinUnit(context_)) || steps[0] == 0) continue;
      const int count = static_cast<int>(runs_.runs.size());
      // Compares the length covered across the band, not the length along it. On a tie the part
      // behind the step is taken.
      const bool is_first = ProfileOf(0, steps[0]).TotalLength() > ProfileOf(steps[0], count).TotalLength();
      const Range part = is_first ? SpanOf(0, steps[0]) : SpanOf(steps[0], count);
      // If a page object lies in both parts, this side is given up and the other side still gets
      // its turn.
      if (!DoesPageObjectStraddleSpan(context_, part, band_.axis, drawn_)) return part;
    }
    return {};
  }

 private:
  enum Side { kLow, kHigh };

  // The members are initialised in the order of their declaration, and the runs are grouped from
  // drawn_, so drawn_ must stay declared before runs_.
  OutlineOfBand(const ColumnContext& context, const FigureBand& band, const Range& whole)
      : context_(context),
        band_(band),
        whole_(whole),
        drawn_(band.DrawnElements()),
        runs_(GroupElementsIntoRuns(context, drawn_, band.axis)) {}

  const Range& EdgesOf(int run) const { return runs_.ContentOf(runs_.runs[run]).cross_span; }
  float EdgeOf(int run, Side side) const { return side == kHigh ? EdgesOf(run).hi : EdgesOf(run).lo; }

  // The end is exclusive, and begin >= end gives an empty range. Only the first and the last run
  // are united, which takes in the blanks between them.
  Range SpanOf(int begin, int end) const {
    return begin < end ? runs_.runs[begin].span.United(runs_.runs[end - 1].span) : Range{};
  }
  CJXQDFLR_RangeList ProfileOf(int begin, int end) const {
    CJXQDFLR_RangeList profile;
    for (int i = begin; i < end; ++i) profile.AddAll(runs_.ContentOf(runs_.runs[i]).cross_profile);
    return profile;
  }

  // Where an edge has moved by a good part of the width. Steps in paths without a colour, and where text
  // stands, do not count.
  void FindSteps() {
    // Collected along the band, to be compared with the spans of the runs below.
    CJXQDFLR_RangeList colorless;
    for (const CJXQDFLR_ContentElement* element : band_.graphics.elements) {
      if (element->IsPath() && !ElementHasColor(*element)) {
        colorless.InsertRange(Along(BoxOf(context_, *element), band_.axis));
      }
    }
    // In a drawing 100 wide with a unit of 5 an edge must move by more than 20; with a unit of 10
    // the three units decide, and it must move by more than 30.
    const float least = std::max(0.2f * whole_.Length(), 3 * GetContextMinUnit(context_));
    for (const Side side : {kLow, kHigh}) {
      Range seen;
      for (int i = 0; i < std::ssize(runs_.runs); ++i) {
        if (!EdgesOf(i).IsValid()) continue;
        // The range holds all edge positions since the last step, so a slow drift adds up as well.
        // With a least move of 20, the edges 0, 2, 30 give a step at the third run, and 0, 8, 16,
        // 24 give one at the fourth.
        seen.AddValue(EdgeOf(i, side));
        if (!seen.HasLength() || seen.Length() <= least) continue;
        // The new stretch starts empty, with the edge of the following run. This happens even if
        // the step is then discarded, so the same move is not reported again by a later run.
        seen = {};
        const Range& span = runs_.runs[i].span;
        if (!RangeListAnyOverlaps(colorless, span, Touching::Counts) && !band_.text.own.ContainsRange(span)) {
          steps_[side].push_back(i);
        }
      }
    }
  }

  // Looks at each stretch of runs that ends at a step; the runs behind the last step are not
  // checked. True also promises that the side has at least one step, on which the callers rely
  // when they read the first.
  bool IsStraightBetween(Side side, float tolerance) const {
    constexpr float kTouching = 0.5f;  // points
    Range earlier;
    // Goes on from step to step without a restart, so each run belongs to one stretch.
    int next = 0;
    for (const int step : steps_[side]) {
      Range edge;
      for (; next < step; ++next) {
        if (runs_.ContentOf(runs_.runs[next]).cross_profile.ExtremeGap(Extreme::kLargest) > kTouching)
          return false;
        edge.AddValue(EdgeOf(next, side));
      }
      // A stretch may not come back to where the edge has been. The earlier stretches are held as
      // one range, so after edges at 0 to 1 and 40 to 41 a stretch at 20 to 21 fails too.
      if (edge.Length() > tolerance || RangesOverlap(edge, earlier, Touching::DoesNotCount)) return false;
      earlier.Union(edge);
    }
    return !steps_[side].empty();
  }

  Range UpToStep(Side side, float tolerance) const {
    if (!IsStraightBetween(side, tolerance) || steps_[side][0] == 0) return {};
    Range span = runs_.runs[0].span;
    const Range& next = runs_.runs[steps_[side][0]].span;
    // The part ends where the run of the step begins and so includes the blank before it. Along X,
    // a first run from 0 to 20 and a step run from 50 to 90 give 0 to 50; along Y, 680 to 700 and
    // 500 to 600 give 600 to 700.
    span.AddValue(band_.axis == Axis::X ? next.lo : next.hi);
    return span;
  }

  bool AreStrokes(const std::vector<int>& steps) const {
    constexpr float kThickest = 5, kBoxesPerInk = 50;
    int next = 0;
    for (const int step : steps) {
      // Length, width and ink are summed for each stretch afresh, so every stretch before a step
      // has to pass by itself.
      Range own, across;
      float ink = 0;
      for (; next < step; ++next) {
        const float thickness = runs_.ContentOf(runs_.runs[next]).cross_profile.TotalLength();
        if (thickness > kThickest) return false;
        own.Union(runs_.runs[next].span);
        across.Union(EdgesOf(next));
        ink += runs_.runs[next].span.Length() * thickness;
      }
      // The ink may fill at most a fiftieth of the box around the stretch: in one of 100 by 60
      // that is 120.
      if (kBoxesPerInk * ink > own.Length() * across.Length()) return false;
    }
    return !steps.empty() && steps[0] > 0;
  }

  bool FillsPage() const {
    constexpr float kLeastLength = 100, kLeastShare = 0.55f;
    const float unit = GetContextMinUnit(context_);
    // The page is turned into the frame of the region first, as the band is measured in that
    // frame.
    const CJXQDFLR_Rect page = context_.frame.Turn(GetContextPageRect(context_));
    const auto fills = [&](const CJXQDFLR_RangeList& graphics, const Range& of_page) {
      const Range extent = graphics.Extent();
      // On a page 600 long the share decides and asks for 330; on one 150 long the fixed least of
      // 100 does, as the share would be only 82.5.
      return extent.Length() >= std::max(kLeastLength, kLeastShare * of_page.Length()) &&
             graphics.ExtremeGap(Extreme::kLargest) <= 0.2f * unit &&
             RangesWithinDistance(extent, of_page, 0.5f * unit, Align::StartsOrEnds);
    };
    return fills(band_.graphics.own, Along(page, band_.axis)) &&
           fills(band_.graphics.across, Across(page, band_.axis));
  }

  // The context and the band are held by reference, so an outline must not outlive either.
  const ColumnContext& context_;
  const FigureBand& band_;
  Range whole_;  // of the drawing, across the band
  ElementList drawn_;
  ElementRuns runs_;
  std::array<std::vector<int>, 2> steps_;  // the runs behind them, by side
};

// A range without length becomes an empty optional, by which the callers know to try the next way.
std::optional<CJXQDFLR_RangeList> AsList(const CJXQDFLR_FloatRange& range) {
  return range.HasLength() ? std::optional(CJXQDFLR_RangeList{range}) : std::nullopt;
}

std::optional<CJXQDFLR_RangeList> SplitBandByLineEdges(const ColumnContext& context, const FigureBand& band) {
  if (!band.extent.Contains(Along(context.box, band.axis))) return {};
  const std::optional<OutlineOfBand> outline = OutlineOfBand::Of(context, band);
  if (!outline) return {};
  // The attempts go from strict to lenient, and the first that finds a part ends the search. The
  // lite edition makes only the strict one.
  std::optional<CJXQDFLR_RangeList> found = AsList(outline->UpToStep(0.5f * GetContextMinUnit(context)));
  if (context.edition() == Edition::Lite) return found;
  if (!found) found = AsList(outline->BeyondStrokes());
  if (!found) found = AsList(outline->InPageFigure());
  return found;
}

// For a band that fills only a part of the region, too.
std::optional<CJXQDFLR_RangeList> SplitBandByLineEdgesAlt(const ColumnContext& context,
                                                          const FigureBand& band) {
  const std::optional<OutlineOfBand> outline = OutlineOfBand::Of(context, band);
  return outline ? AsList(outline->FullerSide()) : std::nullopt;
}

// ---- Text at the edge of the figure that belongs to the lines outside

bool IsCaptionLineGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                      const CJXQDFLR_FloatRange& figure, const CJXQDFLR_FloatRange& text, Neighbour side) {
  // The gap must lie outside the figure and be no larger than 1.8 units. Text centred in the
  // figure is not counted to the lines outside if the font size changes across the gap.
  if (!gap.IsValid() || RangesOverlap(gap, figure, Touching::DoesNotCount) ||
      gap.Length() > 1.8f * GetContextMinUnit(context) || IsLargeGapRelation(context, gap) ||
      (figure.ContainsValue(text.Center()) && IsFontSizeDiffRelation(context, gap))) {
    return false;
  }
  if (IsLineGapJoinable(context, gap)) return true;
  // A gap that does not join as a line gap may still lie inside a segment that flows on from the
  // single line at the text.
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, text);
  if (!line || !LineHasRObjSucInlineGap(context, *line)) return false;
  const std::optional<LineSegment> segment =
      FindLineSegmentSpan(context, *line, line->cross_extent, side, IndexJoin::kFlow, 2);
  return segment && segment->extent.Contains(gap);
}

std::optional<CJXQDFLR_RangeList> SplitBandAtContentEdges(const ColumnContext& context,
                                                          const FigureBand& band) {
  const CJXQDFLR_FloatRange text = band.text.Span(), figure = band.DrawnSpan();
  if (!text.HasLength() || figure.Contains(text) ||
      !RangesOverlap(band.text.across.Extent(), band.DrawnAcross().Extent(), Touching::DoesNotCount)) {
    return {};
  }
  // The lines around may belong to the region that this one hangs on. Its ranges are used only if
  // both frames have the same orientation, as positions could not be compared otherwise.
  const ColumnContext* anchor = LookupColumnContext(&GetSpannedRegionAnchor(context));
  const ColumnContext& around =
      anchor && anchor->frame.orientation() == context.frame.orientation() ? *anchor : context;
  const CJXQDFLR_RangeList& lines = around.text_extents[band.axis];
  CJXQDFLR_FloatRange rest = band.extent;
  for (const CJXQDFLR_FloatRange& piece : band.text.own) {
    // Only text across an edge of the figure is of interest: text wholly inside stays with it, and
    // text that holds the whole figure would leave nothing.
    if (figure.Contains(piece) || piece.Contains(figure) || !RangesOverlap(figure, piece)) continue;
    const std::optional<RangeNeighbours> gaps = RangeListNeighbours(lines, piece);
    if (!gaps) continue;
    const bool at_start = IsCaptionLineGap(around, gaps->before, figure, piece, Neighbour::kBefore);
    if (!at_start && !IsCaptionLineGap(around, gaps->after, figure, piece, Neighbour::kAfter)) continue;
    CJXQDFLR_FloatRange left_out = piece;
    if (band.axis == Axis::Y) left_out.Union(GetTrailingRecordSpan(context, piece));
    // Which end is cut depends on the direction of the list. In a band from 0 to 100, text from 0
    // to 12 joined to what comes before leaves 12 to 100 in a forward list; in a backward one,
    // text from 88 to 100 leaves 0 to 88.
    if (at_start == lines.forward) {
      rest.lo = std::max(rest.lo, left_out.hi);
    } else {
      rest.hi = std::min(rest.hi, left_out.lo);
    }
  }
  // Cuts from several pieces add up and may meet, which leaves no length. A rest equal to the band
  // means that nothing was cut, and is not reported as a division.
  if (!rest.HasLength() || !band.extent.Contains(rest) || rest.Contains(band.extent)) return {};
  return CJXQDFLR_RangeList{rest};
}

}  // namespace

// The first way that finds something decides, so their order is a ranking. An empty result means
// that the band stays whole; the lite edition stops after the first two.
std::optional<CJXQDFLR_RangeList> SplitSingleBand(const ColumnContext& context, const FigureBand& band) {
  std::optional<CJXQDFLR_RangeList> found = SplitBandByRuleGaps(context, band);
  if (!found) found = SplitBandByLineEdges(context, band);
  if (found || context.edition() == Edition::Lite) return found;
  found = SplitBandByLineEdgesAlt(context, band);
  return found ? found : SplitBandAtContentEdges(context, band);
}

}  // namespace layout::ColumnSplit
