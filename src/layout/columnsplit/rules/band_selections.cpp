/*
 * Picks from a region's bands the next group that may cut the region together, by one pattern per
 * call. The rule between two frames is looked up by its position; for the other patterns a walk
 * visits the free bands in reading order, takes them, passes over them or stops, and checks of the
 * whole selection then shorten or refuse it. The is_taken flags are the state that calls share, so
 * the order in which patterns are tried decides which of them gets a band. A selection holds
 * pointers into the caller's vector, which must not be resized or reordered while the selection is
 * in use.
 */
#include "layout/columnsplit/rules/band_selections.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/figure_band.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/tables/found_tables.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;
using Run = RuleBand::Run;

// The first free plain band must have a complete frame before it and another behind it, and the
// two must use up the rest of the list. The shortest list that passes is open, close, plain, open,
// close: the plain band has index 2, with three bands from it to the end. The second bound also
// catches a search that found nothing, since the distance to the end is then 0.
RuleBand* SelectFramedMiddleBand(std::vector<RuleBand>& bands) {
  const auto found = std::ranges::find_if(
      bands, [](const RuleBand& band) { return band.kind == Kind::kPlain && !band.is_taken; });
  if (found - bands.begin() < 2 || bands.end() - found < 3) return nullptr;
  // From the first side of a frame to its last.
  const auto is_frame = [](auto first, auto last) {
    return first->kind == Kind::kFrameOpen && last->kind == Kind::kFrameClose &&
           std::all_of(first + 1, last, [](const RuleBand& band) { return band.kind == Kind::kFrameInner; });
  };
  return is_frame(bands.begin(), found - 1) && is_frame(found + 1, bands.end() - 1) ? &*found : nullptr;
}

// ---- Checks of a whole selection

CJXQDFLR_FloatRange ElementSpanOf(const BandSelection& selection) {
  CJXQDFLR_FloatRange span;
  for (const RuleBand* band : selection) span.Union(band->element_extent);
  return span;
}

// False when a table without rules sticks out of the selection, or the other way round.
bool IsGroupNotCutByTable(const ColumnContext& context, const BandSelection& selection) {
  const CJXQDFLR_FloatRange span = ElementSpanOf(selection);
  // Only a partial overlap counts against the selection. A table from 100 to 200 and a selection
  // from 150 to 260 cut each other, while a table from 160 to 200 lies wholly inside and does no
  // harm.
  return std::ranges::none_of(CENBTable_DetectTables(context), [&](const CJXQDFLR_FloatRange& table) {
    return RangesOverlap(table, span, Touching::DoesNotCount) && !table.Contains(span) &&
           !span.Contains(table);
  });
}

// False when a parallel rule follows, and what stands up to it reads like a table.
bool IsGroupTailSeparate(const ColumnContext& context, const BandSelection& selection,
                         std::span<const RuleBand> bands) {
  constexpr float kTable = 0.66f;
  const RuleBand& last = *selection.back();
  if (selection.size() == bands.size() || last.kind != Kind::kPlain) return true;
  const std::span<const RuleBand> rest = bands.subspan(selection.size());
  // Searched from the far end, so that the text examined reaches down to the last parallel rule
  // and not just to the nearest one.
  const auto found = std::find_if(rest.rbegin(), rest.rend(), [&](const RuleBand& band) {
    return AreBlockRecordsParallel(context, last, band);
  });
  if (found == rest.rend()) return true;
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(context, last.extent.United(found->extent));
  const CJXQDFLR_FloatRange rules = last.profile.Extent().United(found->profile.Extent());
  // One line that stands out beyond the joint width of the two rules is enough to keep the tail
  // separate, whatever its rows look like. If none does, a table share of 0.6 still passes, and
  // one of 0.7 makes the group incomplete.
  return !std::ranges::all_of(lines, [&](const auto& line) { return rules.Contains(line.cross_extent); }) ||
         ReadTableRows(context, lines).share < kTable;
}

// False when the columns beside two upright rules leave a gap between the pieces of one of them.
bool AreGroupEndsApart(const ColumnContext& context, const BandSelection& selection) {
  // Both ends are read before the size is tested, so the selection must not be empty. Run has
  // already returned in that case.
  const RuleBand &first = *selection.front(), &last = *selection.back();
  if (selection.size() < 2 || !first.IsUpright()) return true;
  const float tolerance = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_FloatRange first_rules = first.profile.Extent(), last_rules = last.profile.Extent();
  if ((first.kind != Kind::kPlain && last.kind != Kind::kPlain) ||
      AreBlockRecordsParallel(context, first, last, Counts::kMayDiffer) ||
      RangesWithinDistance(first_rules, last_rules, tolerance, Align::StartsAndEnds)) {
    return true;
  }
  const auto leaves_gap = [&](const RuleBand& band, const RuleBand& other) {
    CJXQDFLR_RangeList covered;
    ForAllBlocksOverlapping(context, band.profile.Extent(), Axis::Y, [&](const ColumnBlock& block) {
      for (const ColumnBlock& piece : block.sub_blocks) {
        if (!RangesOverlap(piece.extent, band.extent, Touching::DoesNotCount)) continue;
        covered.AddAll(piece.text_profile);
        covered.AddAll(piece.graphic_profile);
        covered.AddAll(piece.line_profile);
      }
      return true;
    });
    if (covered.IsEmpty()) return false;
    // The height of the rule itself is filled in before gaps are looked for, so that only gaps
    // above or below the rule can count against it.
    covered.InsertRange(band.profile.Extent());
    return RangeListAnyGapNear(covered, other.profile, tolerance);
  };
  // Either rule may be the one that stops short, so each is measured against the other.
  return !leaves_gap(first, last) && !leaves_gap(last, first);
}

// Whether two rules far apart may frame what lies between them.
bool DoRecordsFrameSameColumn(const ColumnContext& context, const RuleBand& first, const RuleBand& other) {
  // Upright rules and members of runs are accepted unasked. What follows compares two single rules
  // that lie across the region.
  if (first.IsUpright() || first.run != Run::kSingle || other.run != Run::kSingle) return true;
  const ColumnBlock* block = FindSingleBlockOverlapping(context, first.extent, Axis::Y);
  if (block && block->extent.Contains(other.extent)) return true;

  for (const RuleBand& cross : GetCrossBands(context, first.axis)) {
    for (const CJXQDFLR_FloatRange& side : cross.profile) {
      // Short pieces of a crossing rule say nothing about columns, and a piece that lies wholly
      // within the other band cannot part it from the first.
      if (side.Length() < context.base_unit || other.extent.Contains(side)) continue;
      const CJXQDFLR_FloatRange common = other.extent.Intersection(side);
      const float margin = std::max(0.1f * side.Length(), 2.5f);
      // A crossing piece that the other band spans almost from end to end is no obstacle. The
      // margin is a tenth of the piece but at least 2.5: for a piece from 100 to 300 it is 20, so
      // an overlap from 115 to 290 is passed over.
      if (common.HasLength() && common.lo - side.lo <= margin && side.hi - common.hi <= margin) continue;
      // A crossing piece that holds one of the two bands but not the other sets them apart. With a
      // piece from 100 to 300, a first band at 120 and another at 400 do not frame the same
      // column.
      if (!FloatRangesOverlapByRatio(first.extent, side, 0.9f) &&
          side.Contains(first.extent) != side.Contains(other.extent)) {
        return false;
      }
    }
  }

  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_FloatRange a = first.profile.Extent(), b = other.profile.Extent();
  if (!RangesWithinDistance(a, b, unit, Align::StartsOrEnds)) return false;
  // One aligned end is enough to get here. If the other end is off by more than two units, the
  // pair must also pass the tests of the gap before the second rule and of the two lengths.
  if (std::fabs(a.lo - b.lo) > 2 * unit || std::fabs(a.hi - b.hi) > 2 * unit) {
    const ColumnBlock* above = FindBlockBesideProbe(context, other.extent, other.axis, Neighbour::kBefore);
    if (above && FloatRangeGapBetween(other.extent, above->extent).Length() > GetWideGapThreshold(context)) {
      return false;
    }
    // With a unit of 10 and a longer rule of 200, the lengths may differ by 60: a partner of 150
    // passes and one of 120 does not.
    if (std::fabs(a.Length() - b.Length()) > std::max(5 * unit, 0.3f * std::max(a.Length(), b.Length()))) {
      return false;
    }
  }
  // A first rule whose longest piece is at most two units is not compared piece by piece. For
  // longer pieces, gaps below half a unit are closed on both sides first, so that small breaks do
  // not spoil the equal count that is asked for.
  return first.profile.ExtremeLength(Extreme::kLargest) <= 2 * unit ||
         RangeListsCorrespond(WithoutGapsBelow(first.profile, 0.5f * unit),
                              WithoutGapsBelow(other.profile, 0.5f * unit), Counts::kMustBeEqual, 0.85f,
                              Unmatched::kRefused);
}

// Joins the members of each run into one range, so that a first band at 10 to 12, a middle one at
// 20 to 22 and a last one at 30 to 32 give 10 to 32. Single bands in between are left out, members
// without a first band before them are ignored, and a run without a last band keeps what it has
// gathered.
std::vector<CJXQDFLR_FloatRange> RunsOf(const BandSelection& selection) {
  std::vector<CJXQDFLR_FloatRange> runs;
  bool is_open = false;
  for (const RuleBand* band : selection) {
    if (band->run == Run::kFirst) {
      runs.push_back(band->element_extent);
      is_open = true;
    } else if (is_open && band->run != Run::kSingle) {
      runs.back().Union(band->element_extent);
      is_open = band->run != Run::kLast;
    }
  }
  return runs;
}

// Whether the selection ends inside a ruled figure, such as a table with coloured cells. Only runs are asked,
// no frames: forms have frames that reach into the table below them, and must be cut there.
bool EndsInFigure(const ColumnContext& context, const BandSelection& selection) {
  const std::vector<CJXQDFLR_FloatRange> runs = RunsOf(selection);
  if (runs.empty()) return false;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_FloatRange span = ElementSpanOf(selection);
  return std::ranges::any_of(GetContextFigureBands(context, Axis::Y).items, [&](const FigureBand& figure) {
    if (IsBelowOneAndQuarterOf(unit, figure.extent.Length()) || figure.extent.Contains(span) ||
        span.Contains(figure.extent) || !RangesOverlap(figure.extent, span, Touching::Counts) ||
        (!figure.is_grouped &&
         !RangeListCoversAll(figure.graphics.across, figure.rules.across, 0.5f * unit))) {
      return false;
    }
    const bool sticks_out = std::ranges::any_of(runs, [&](const CJXQDFLR_FloatRange& run) {
      return RangesOverlap(run, figure.extent, Touching::Counts) && !figure.extent.Contains(run);
    });
    // The same finding counts in opposite ways. In the lite edition a run that reaches out of the
    // figure means that the selection ends in it; otherwise it does so when no run reaches out.
    return sticks_out == (context.edition() == Edition::Lite);
  });
}

// Whether a run of rules in a wide gap is a staff of music.
bool HoldsMusic(const ColumnContext& context, const BandSelection& selection) {
  const CJXQDFLR_FloatRange gap = RangeListGapOverlapping(GapContextRangesForAxis(context, Axis::Y),
                                                          ElementSpanOf(selection), Extreme::kLargest);
  if (GetLargeGapThreshold(context) > gap.Length()) return false;
  // Only whole runs are asked, each by the single block that it meets, so a selection of single
  // rules or frames without runs is never taken for music.
  return std::ranges::any_of(RunsOf(selection), [&](const CJXQDFLR_FloatRange& run) {
    const ColumnBlock* block = FindSingleBlockOverlapping(context, run, Axis::Y);
    return block && IsMusicChordsOnlyBlock(context, *block);
  });
}

// ---- One walk over the bands

class PatternScan {
 public:
  PatternScan(const ColumnContext& context, std::vector<RuleBand>& bands, BandPattern pattern)
      : context_(context), bands_(bands), pattern_(pattern) {}

  BandSelection Run() {
    for (RuleBand& band : bands_) {
      if (!band.is_taken && Visit(band) == Walk::kEnds) break;
    }
    if (selection_.empty()) return {};
    // The pattern decides which check applies: the parallel patterns may be shortened to the part
    // that frames one column, while runs are accepted or refused as a whole. Bands of a refused
    // selection stay marked as taken, so later walks pass over them.
    if (IsFor(
            {BandPattern::kParallelSelection, BandPattern::kParallelToEnd, BandPattern::kParallelOverText}) &&
        !CutAtFrameEnd()) {
      return {};
    }
    if (IsFor({BandPattern::kRun, BandPattern::kParallelRun}) && !IsWholeGroup()) return {};
    // The direction of the first band stands for that of the whole list. This test comes after the
    // shortening, so it sees only the bands that are still selected.
    if (selection_.size() > 1 && !bands_[0].IsUpright() &&
        (EndsInFigure(context_, selection_) || HoldsMusic(context_, selection_))) {
      return {};
    }
    // The member is moved out and the walk's other state is not reset, so a scan object serves for
    // one call of Run.
    return std::move(selection_);
  }

 private:
  enum class Walk : uint8_t { kGoesOn, kEnds };

  bool IsFor(std::initializer_list<BandPattern> patterns) const {
    return std::ranges::find(patterns, pattern_) != patterns.end();
  }
  bool IsParallel(const RuleBand& band) const { return AreBlockRecordsParallel(context_, *previous_, band); }

  Walk Take(RuleBand& band) {
    selection_.push_back(&band);
    band.is_taken = true;
    if (band.run == RuleBand::Run::kFirst) in_run_ = true;
    if (band.run == RuleBand::Run::kLast) in_run_ = false;
    return Walk::kGoesOn;
  }

  Walk Visit(RuleBand& band) {
    using enum BandPattern;
    // Once the first band of a run is taken, its middle and last bands follow whatever the pattern
    // says, so that no later test can split the run.
    if (in_run_ && (band.run == RuleBand::Run::kMiddle || band.run == RuleBand::Run::kLast))
      return Take(band);
    if (!in_run_) {
      if (band.kind == Kind::kOfText) return Walk::kGoesOn;
      // Plain bands with content are let through only for the three parallel patterns, only for
      // rules across the region and not in the lite edition.
      const bool needs_gap = context_.edition() == Edition::Lite || band.IsUpright() ||
                             !IsFor({kParallelSelection, kParallelToEnd, kParallelOverText});
      if (band.kind == Kind::kPlain &&
          ((band.is_content && needs_gap) ||
           (!previous_ && (band.run == RuleBand::Run::kMiddle || band.run == RuleBand::Run::kLast)))) {
        return Walk::kGoesOn;
      }
    }
    if (pattern_ == kSingle) {
      if (band.kind != Kind::kPlain || band.run != RuleBand::Run::kSingle || band.is_content) {
        return Walk::kGoesOn;
      }
      Take(band);
      return Walk::kEnds;
    }
    if (!previous_) {
      previous_ = &band;
      return Take(band);
    }
    if (pattern_ == kParallelRun && IsParallel(band)) {
      previous_ = &band;
      return Take(band);
    }
    if (IsFor({kParallelToEnd, kParallelOverText}) && !IsParallel(band)) return Walk::kEnds;
    return Continue(band);
  }

  // Keeps the kinds in order by what was taken before: plain bands are followed by plain ones, an
  // open or inner side of a frame by an inner or closing one, and nothing follows a closed frame.
  Walk Continue(RuleBand& band) {
    switch (previous_->kind) {
      case Kind::kUnset:
        break;
      case Kind::kPlain:
        if (band.kind != Kind::kPlain) return Walk::kEnds;
        break;
      case Kind::kFrameOpen:
      case Kind::kFrameInner:
        if (band.kind != Kind::kFrameClose && band.kind != Kind::kFrameInner) return Walk::kEnds;
        break;
      case Kind::kFrameClose:
        return Walk::kEnds;
      case Kind::kOfText:
        return Walk::kGoesOn;
    }
    // A band of an unfitting kind has already ended the walk above, so only bands of a fitting
    // kind are passed over here.
    if (pattern_ == BandPattern::kParallelSelection && !IsParallel(band)) return Walk::kGoesOn;
    if (pattern_ == BandPattern::kParallelOverText && !CoversTextUpTo(band)) return Walk::kEnds;
    // Within a frame the comparison moves on, as the next kind allowed depends on the side just
    // taken. A plain first band stays the measure, so that small shifts from rule to rule cannot
    // add up.
    if (previous_->kind != Kind::kPlain) previous_ = &band;
    return Take(band);
  }

  bool CoversTextUpTo(const RuleBand& band) const {
    // Text may stand out by half a unit, but by no more than 10.5. With a unit of 12 the margin is
    // 6, so rules from 100 to 300 cover a block from 95 to 305; a unit of 30 would give 15 and is
    // held at 10.5.
    const float margin = std::min(0.5f * GetContextMinUnit(context_), 10.5f);
    const CJXQDFLR_FloatRange rules = band.profile.Extent().Inflated(margin, margin);
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(selection_.back()->extent, band.extent);
    return std::ranges::all_of(CollectBlocksOverlapping(context_, gap, band.axis),
                               [&](const ColumnBlock& block) { return rules.Contains(block.cross_extent); });
  }

  // Rules down to the last one that frames the same column as the first.
  bool CutAtFrameEnd() {
    const RuleBand& first = *selection_.front();
    if (selection_.size() == 1) {
      constexpr Editions kEndsAtSideInText = kFullOnly;  // the lite edition looks for what comes behind it
      return !first.is_content || !kEndsAtSideInText[context_.edition()];
    }
    if (first.kind != Kind::kPlain || selection_.back()->kind != Kind::kPlain) return true;
    // Goes back from the far end and stops at index 0 at the latest, so the first band stays. If
    // of four bands the last two fail against the first and the second passes, two are kept.
    size_t last = selection_.size() - 1;
    while (last > 0 && !DoRecordsFrameSameColumn(context_, first, *selection_[last])) --last;
    // The bands cut off must be released before their pointers are dropped, or no later pattern
    // could take them.
    for (size_t i = last + 1; i < selection_.size(); ++i) selection_[i]->is_taken = false;
    selection_.resize(last + 1);
    return true;
  }

  // Figures that the group ends in are not asked: the shaded rows of a table, too, are such figures.
  bool IsWholeGroup() const {
    if (context_.edition() == Edition::Lite) return IsGroupTailSeparate(context_, selection_, bands_);
    return IsGroupNotCutByTable(context_, selection_) && IsGroupTailSeparate(context_, selection_, bands_) &&
           AreGroupEndsApart(context_, selection_);
  }

  const ColumnContext& context_;
  // Held by reference, because is_taken must be set in the caller's bands and the selection points
  // into them.
  std::vector<RuleBand>& bands_;
  const BandPattern pattern_;
  BandSelection selection_;
  const RuleBand* previous_ = nullptr;  // what the next band is compared with
  bool in_run_ = false;
};

}  // namespace

BandSelection SelectBands(const ColumnContext& context, std::vector<RuleBand>& bands, BandPattern pattern) {
  // The frame pattern depends on what stands on both sides of a band, which a walk that decides
  // band by band cannot know.
  if (pattern != BandPattern::kBetweenFrames) return PatternScan(context, bands, pattern).Run();
  RuleBand* band = SelectFramedMiddleBand(bands);
  if (!band) return {};
  band->is_taken = true;
  return {band};
}

}  // namespace layout::ColumnSplit
