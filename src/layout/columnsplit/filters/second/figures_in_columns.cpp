// Text around a figure, and columns that a figure covers, belong together. A figure that joins them is
// confirmed: it becomes a section of its own.

#include <algorithm>
#include <array>

#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/covers/cover_checks.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

// A figure that merely shares an edge with a band does not count as lying beside it.
constexpr auto kNoTouch = Touching::DoesNotCount;

// A figure must lie wholly within one of the run's ranges as they stand at the call, so it matters
// whether gaps were closed before. An earlier confirmation is kept.
void ConfirmFloatsWithinBands(const GapRun& run, std::vector<FigureRecord>& figures) {
  for (FigureRecord& figure : figures) figure.is_confirmed |= run.Ranges().ContainsRange(figure.extent);
}

// ---- Lite edition: does the text flow past a figure across the gap?

bool DoesTextFlowAcross(const Gap& gap, const std::vector<FigureRecord>& figures) {
  const ColumnContext& context = gap.Region();
  // A delimiter in the gap outweighs the fact that both sides were written as one group.
  const bool reads_on = WereWrittenAsGroup(context, gap.Range()) && !IsDelmGapRelation(context, gap.Range());
  const auto flows = [&](const FigureRecord& figure, const ColumnBlock& beside, const ColumnBlock& beyond) {
    return RangesOverlap(figure.extent, beside.extent, kNoTouch) &&
           (reads_on || RangesOverlap(figure.flow_extent, beyond.extent, kNoTouch));
  };
  return std::ranges::any_of(figures, [&](const FigureRecord& figure) {
    // With `flows_above` the figure stands beside the lower band and the upper one is beyond; with
    // `flows_below` it is the other way round. Figures not yet confirmed are ignored.
    return figure.is_confirmed && ((figure.flows_above && flows(figure, gap.After(), gap.Before())) ||
                                   (figure.flows_below && flows(figure, gap.Before(), gap.After())));
  });
}

// ---- Covers

// Marks all covers that pass.
template <class Test>
bool ConfirmCovers(std::vector<FigureRecord>& covers, Test test) {
  bool is_any = false;
  for (FigureRecord& cover : covers) {
    // The loop goes on after the first hit, because every cover that passes must be marked, not
    // just one.
    if (!test(cover)) continue;
    cover.is_confirmed = true;
    is_any = true;
  }
  return is_any;
}

// Whether covers stand in the gaps between the columns of the section around the gap.
bool MatchCoverRecordsAcross(const Gap& gap, std::vector<FigureRecord>& covers) {
  const ColumnContext& context = gap.Region();
  if (!IsCoverGapCandidate(context, gap.Range())) return false;
  const ColumnStrips& sections = ColumnContextBuildSecondaryGaps(context);
  const int index = sections.Find(gap.Range());
  // `Find` looks for a section that holds the gap inside it. With fewer than two columns there is
  // no column gap for a cover to fill.
  if (index < 0 || sections.items[index].profile.Count() < 2) return false;
  const ColumnBlock& section = sections.items[index];
  // A fifth of the font size, held between 0.5 and 5: size 10 gives 2, size 40 would give 8 and is
  // cut to 5.
  const float tolerance = std::clamp(0.2f * section.font_size, 0.5f, 5.0f);
  const CJXQDFLR_RangeList columns = BlockMergedRanges(context, section);
  return ConfirmCovers(covers, [&](const FigureRecord& cover) {
    return cover.fills_column_gap && RangesOverlap(cover.extent, section.extent, kNoTouch) &&
           std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column_gap) {
             return RangeNearList(column_gap, cover.cross_profile, tolerance);
           });
  });
}

// Whether a cover that cuts columns lies in one of the two bands.
bool MatchCoverRecordsInPair(const Gap& gap, std::vector<FigureRecord>& covers) {
  const ColumnContext& context = gap.Region();
  // A gap that is no candidate by itself gets a second chance when it parts two sections and the
  // lines of both leave a common column gap. `FindGap` gives the section before the gap, so the
  // pair starts at that index.
  if (!IsCoverGapCandidate(context, gap.Range())) {
    const ColumnStrips& sections = ColumnContextBuildSecondaryGaps(context);
    const int index = sections.FindGap(gap.Range());
    if (index < 0) return false;
    const std::span<const ColumnBlock> pair = std::span(sections.items).subspan(index, 2);
    if (!HasFOGapBetweenLines(context, pair[0], pair[1], MergeBlocksRangesInto(context, pair))) return false;
  }
  return ConfirmCovers(covers, [&](const FigureRecord& cover) {
    // The whole cover must fit in one band; one that reaches across the gap belongs to neither.
    return cover.cuts_columns &&
           (gap.Before().extent.Contains(cover.extent) || gap.After().extent.Contains(cover.extent));
  });
}

}  // namespace

void CJXQDFLR_Float_SOFilter(GapRun& run) {
  FindFigureCovers(run.Region());
  std::vector<FigureRecord>& figures = FiguresOf(run.Region(), FigureKind::kFloatsInText);
  if (figures.empty()) return;
  if (run.edition() == Edition::Lite) {
    // This has to come before the closing, since `DoesTextFlowAcross` skips figures that are not
    // confirmed.
    ConfirmFloatsWithinBands(run, figures);
    run.CloseIf([&](const Gap& gap) { return DoesTextFlowAcross(gap, figures); });
    return;
  }
  run.CloseIf([&](const Gap& gap) {
    const ColumnContext& context = gap.Region();
    const CJXQDFLR_FloatRange range = gap.Range();
    // A delimiter together with a large gap or a change of font size keeps the bands apart, even
    // if the flow of a figure spans the whole gap.
    const bool parts_sections = IsDelmGapRelation(context, range) && (IsLargeGapRelation(context, range) ||
                                                                      IsFontSizeDiffRelation(context, range));
    return !parts_sections && std::ranges::any_of(figures, [&](const FigureRecord& figure) {
      return figure.flow_extent.Contains(range);
    });
  });
  // Here the closing comes first, so that a figure which reached over a closed gap now lies within
  // one joined band.
  ConfirmFloatsWithinBands(run, figures);
}

void ConfirmFloatsBesideLines(const ColumnContext& context, const CJXQDFLR_RangeList& bands) {
  FindFigureCovers(context);
  for (FigureRecord& figure : FiguresOf(context, FigureKind::kFloatsInText)) {
    // Besides lying in a band, the figure needs at least two lines that overlap its height. One
    // line beside it is not enough, and no gap is closed here.
    figure.is_confirmed |=
        bands.ContainsRange(figure.extent) && CollectLinesOverlappingSpan(context, figure.extent).size() > 1;
  }
}

void CJXQDFLR_Cover_SOFilter(GapRun& run) {
  FindFigureCovers(run.Region());
  std::vector<FigureRecord>& covers = FiguresOf(run.Region(), FigureKind::kCoversColumns);
  if (covers.empty()) return;
  run.CloseIf([&](const Gap& gap) {
    // Bands without text are turned away first, because the two matches also confirm covers as
    // they test. The second match runs only when the first finds nothing.
    if (gap.Before().text_profile.IsEmpty() || gap.After().text_profile.IsEmpty() ||
        (!MatchCoverRecordsAcross(gap, covers) && !MatchCoverRecordsInPair(gap, covers))) {
      return false;
    }
    // Noted only once the gap is certain to close, on the block that has the gap's index.
    run.EditBlocks()[gap.Index()].joined_over_figure = true;
    return true;
  });
}

}  // namespace layout::ColumnSplit
