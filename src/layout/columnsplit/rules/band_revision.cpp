/*
 * Decides anew which bands of rules may part a region, by changing the content flag and the kind
 * of bands in the caller's list. A band marked as content belongs to the text and does not part
 * it. Horizontal rules pass through four steps, and two more in the full edition; upright ones are
 * held against the lines that read on across them. Each step sees what the one before has left, so
 * their order matters. Both ways end by removing bands from the list.
 */
#include "layout/columnsplit/rules/band_revision.h"

#include <map>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/band_kinds.h"
#include "layout/columnsplit/rules/cuts_in_figures.h"
#include "layout/columnsplit/rules/stray_rules.h"
#include "layout/elements/element_boxes.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;
using Bands = std::vector<RuleBand>;

// ---- Horizontal rules

// A rule under a line that has columns, with the gutter of the columns below.
void RestoreLineGapBands(const ColumnContext& context, Bands& bands) {
  const float unit = GetContextMinUnit(context);
  for (RuleBand& band : bands) {
    if (band.kind != Kind::kOfText || !band.underlines_text) continue;
    // Widened on the high side only, which is above the rule, since y falls in reading order.
    const CJXQDFLR_FloatRange place = band.extent.Inflated(0, 0.5f * unit);
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, place);
    if (!line || !LineHasRObjSucInlineGap(context, *line) ||
        line->item_ranges.ExtremeGap(Extreme::kLargest) < unit) {
      continue;
    }
    // The rows are gathered upwards from the rule, and one of their gaps must come within 0.2
    // units of its profile.
    const std::optional<BandGroup> rows = ExtendGroupAcrossBands(context, place, Neighbour::kBefore);
    if (rows && RangeListAnyGapNear(rows->gaps, band.profile, 0.2f * unit)) {
      // Both fields change together: the later steps look for plain bands and would pass over one
      // that is still of text.
      band.underlines_text = false;
      band.kind = Kind::kPlain;
    }
  }
}

// Rules at the height of a line that fill it: they lie beside its text, not behind it.
void FreeRulesInLines(const ColumnContext& context, Bands& bands) {
  const float tolerance = 0.2f * GetContextMinUnit(context);
  for (RuleBand& band : bands) {
    if (!band.is_content) continue;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.element_extent);
    // The rule must reach over all the text of the line, but for a fifth of a unit.
    if (!line || !RangeListCoversAll(band.profile, line->profile, tolerance)) continue;
    // A plain rule must lie wholly in the lowest 30 percent: for a line from 100 to 110 it has to
    // end below 103. A frame counts only with its first opening or last closing band.
    const bool is_at_end = (band.kind == Kind::kPlain &&
                            line->extent.lo + 0.3f * line->extent.Length() > band.element_extent.hi) ||
                           (band.kind == Kind::kFrameOpen && band.run == RuleBand::Run::kFirst) ||
                           (band.kind == Kind::kFrameClose && band.run == RuleBand::Run::kLast);
    // If the middles of some elements lie at the height of the band and others do not, the rule
    // cuts the line in two. The lite edition frees the rule all the same.
    const size_t inside = std::ranges::count_if(line->elements, [&](const CJXQDFLR_ContentElement* element) {
      return band.extent.ContainsValue(BoxOf(context, *element).Vertical().Center());
    });
    const bool is_divided = inside > 0 && inside < line->elements.size();
    if (is_at_end && (!is_divided || context.edition() == Edition::Lite)) band.is_content = false;
  }
}

// The runs of entries in a table of contents, over which up to two other lines may stand.
struct ContentsRuns {
  CJXQDFLR_RangeList runs;
  // Taken over the entries of all runs together, not run by run.
  CJXQDFLR_FloatRange width;
  bool has_heading = false;
  int entries = 0;
};
ContentsRuns FindContentsRuns(const ColumnContext& context) {
  constexpr int kMaxOthers = 2;
  ContentsRuns found;
  CJXQDFLR_FloatRange run;
  int others = 0;
  for (const ColumnTextLine& line : context.lines) {
    if (IsContentsLine(context, line)) {
      found.has_heading |= line.contents.is_heading;
      ++found.entries;
      run.Union(line.extent);
      found.width.Union(line.cross_extent);
      // Only other lines in succession count, so each entry starts the count again.
      others = 0;
    } else if (++others > kMaxOthers) {
      // The third other line in a row ends the run: entry, two others, entry make one run, while
      // three others between them make two. The exchange empties the range for the next run.
      found.runs.InsertRange(std::exchange(run, {}));
    }
  }
  // The last run has no three lines after it to end it.
  found.runs.InsertRange(run);
  return found;
}

// Typed leaders under the entries of a table of contents part nothing.
void ApplyContentsRuns(const ColumnContext& context, Bands& bands) {
  std::vector<RuleBand*> leaders;
  for (RuleBand& band : bands) {
    if (!band.is_content && band.kind == Kind::kPlain && IsTextDominatedRecord(context, band)) {
      leaders.push_back(&band);
    }
  }
  if (leaders.empty()) return;
  const ContentsRuns contents = FindContentsRuns(context);
  // Asks for a heading or at least three entries, and for entries that take up three quarters of
  // the region: 300 of a width of 400.
  if ((!contents.has_heading && contents.entries <= 2) || contents.runs.IsEmpty() ||
      contents.width.Length() < 0.75f * RegionLengthAlong(context, Axis::X)) {
    return;
  }
  const float unit = GetContextMinUnit(context);
  const float farthest = std::max(GetWideGapThreshold(context), 2.5f * unit);
  // Looks for a run that holds the band itself, then for one that holds the nearest line before
  // it, then after it. A line at the farthest distance or beyond does not count.
  const auto run_of = [&](const RuleBand& band) {
    int run = IndexOfRangeHolding(contents.runs, band.extent);
    for (const Neighbour side : {Neighbour::kBefore, Neighbour::kAfter}) {
      if (run >= 0) break;
      const ColumnTextLine* line = FindLineAtPosition(context, band.extent, side);
      if (line && FloatRangeGapBetween(line->extent, band.extent).Length() < farthest) {
        run = IndexOfRangeHolding(contents.runs, line->extent);
      }
    }
    return run;
  };

  struct Group {
    std::vector<RuleBand*> bands;
    CJXQDFLR_FloatRange width;
  };
  std::map<int, Group> groups;
  for (RuleBand* band : leaders) {
    const int run = run_of(*band);
    if (run < 0) continue;
    groups[run].bands.push_back(band);
    // The leaders of a run are measured together, so several short ones may make up the full
    // width.
    groups[run].width.Union(band->profile.Extent());
  }
  if (groups.empty()) return;

  const CJXQDFLR_RangeList aligned = GetAlignedSpans(context);
  // Leaders may fall short by 0.45 units at each end. With a unit of 10 and entries from 50 to
  // 550, they need to span 54.5 to 545.5.
  const CJXQDFLR_FloatRange width = contents.width.Deflate(0.45f * unit, 0.45f * unit);
  for (const auto& [index, group] : groups) {
    const CJXQDFLR_FloatRange run = contents.runs.Stored()[index];
    // Looks at typed rules in the run that already count as content: is one of them under a line
    // that reaches out beyond it?
    const auto has_longer_line = [&](RuleBand& band) {
      if (!band.is_content || (band.kind != Kind::kPlain && band.kind != Kind::kOfText) ||
          !run.Contains(band.extent) || !IsTextDominatedRecord(context, band)) {
        return false;
      }
      const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.extent);
      return line && !band.profile.Extent().Contains(line->cross_extent);
    };
    // One of these signs is enough. Leaders go on parting the text only with no heading, in an
    // aligned run, over the full width and with no longer line.
    if (contents.has_heading || !aligned.ContainsRange(run) || !group.width.Contains(width) ||
        std::ranges::any_of(bands, has_longer_line)) {
      // The whole group changes at once, so a run never has some of its leaders parting and others
      // not.
      for (RuleBand* band : group.bands) band->is_content = true;
    }
  }
}

// Between two lines that read on, where upright rules leave no gap in the whole region.
void PromoteGapBetweenTwoLines(const ColumnContext& context, Bands& bands) {
  const std::vector<ColumnBlock>& blocks = GapContextVectorForAxis(context, Axis::Y);
  // The text profile of the one block stands for the whole region below, so a region with more
  // blocks is left alone.
  if (blocks.size() != 1 || blocks[0].text_profile.IsEmpty() || blocks[0].line_profile.IsEmpty()) return;
  const bool is_full = context.edition() == Edition::Full;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList& rows = context.text_extents.y;
  for (RuleBand& band : bands) {
    if (band.is_content) continue;
    const int gap =
        RangeListFindOverlappingGap(rows, band.element_extent.Inflated(0.25f * unit, 0.25f * unit));
    if (gap < 0) continue;
    // Both rows are taken as one stretch, which must hold exactly two lines, one for each side of
    // the rule in the plain case.
    const std::span<const ColumnTextLine> lines =
        CollectLinesOverlappingSpan(context, rows.At(gap).United(rows.At(gap + 1)));
    if (lines.size() != 2) continue;
    // One piece wider than a unit in which the lines join will do. The editions differ in how a
    // line is clipped to the piece.
    band.is_content = std::ranges::any_of(
        RangeListSplitByGaps(blocks[0].text_profile, band.profile), [&](const auto& piece) {
          return piece.Length() > unit &&
                 AreLinesJoinedInSpan(context, lines, piece,
                                      is_full ? ClipToPhraseSegments : ClipToLinePieces)
                     .IsValid();
        });
  }
}

// Frames around words of a line that reads on.
void PromoteNarrowGapBands(const ColumnContext& context, Bands& bands) {
  const float unit = GetContextMinUnit(context);
  for (RuleBand& band : bands) {
    if (band.is_content || (band.kind != Kind::kFrameOpen && band.kind != Kind::kFrameClose)) continue;
    const ColumnBlock* block = FindSingleBlockOverlapping(context, band.element_extent, Axis::Y);
    if (!block || block->extent.Length() > 2.5f * unit) continue;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block->extent);
    // With a unit of 10, a block 16 high passes this size test at once, one of 22 needs the inline
    // gap as well, and one of 26 was turned away above. A frame as wide as the line's text is not
    // around single words.
    band.is_content = line && line->extent.Length() <= 1.8f * unit &&
                      !RangeListCoversAll(band.profile, line->profile, 0.2f * unit) &&
                      (block->extent.Length() <= 1.8f * unit || LineHasRObjSucInlineGap(context, *line)) &&
                      Recognize(context, *block, LocalQuestion::kTextReadsOn, block->cross_extent);
  }
}

// Rules that were typed as dashes miss the upright ones beside them by up to a sign.
void RelateTextBandsToWidestBand(const ColumnContext& context, Bands& bands) {
  constexpr size_t kEnoughSigns = 4;
  std::vector<RuleBand*> typed;
  for (RuleBand& band : bands) {
    if ((band.kind == Kind::kPlain || band.kind == Kind::kOfText) && IsTextDominatedRecord(context, band)) {
      typed.push_back(&band);
    }
  }
  if (typed.empty()) return;
  const std::span<const RuleBand> upright = GetContextBlockList(context, Axis::X);
  if (upright.size() < 2) return;
  const RuleBand* longest = nullptr;
  for (const RuleBand& band : upright) {
    // A single upright band that is not typed ends the whole step, as the distance between signs
    // then says nothing about it.
    if (!IsTextDominatedRecord(context, band)) return;
    if (band.elements.size() >= kEnoughSigns &&
        (!longest || band.profile.TotalLength() > longest->profile.TotalLength())) {
      longest = &band;
    }
  }
  if (!longest) return;
  const float unit = GetContextMinUnit(context);
  // Projected along the rule, the signs leave gaps that show how far apart they were typed.
  const CJXQDFLR_RangeList signs = ProjectElementsOnAxis(context, longest->elements, Axis::Y);
  const auto gaps = RangeListDominantGapRange(signs, std::min(0.35f * unit, 5.0f));
  // Takes at least three gaps to go by. With a unit of 10, signs up to 12 apart are accepted.
  if (signs.GapCount() <= 2 || !gaps || gaps->hi > std::max(1.2f * unit, 5.0f)) return;
  for (RuleBand* band : typed) {
    // Works out the relation again with a wider tolerance: twice the gap, but one unit at most.
    // With a unit of 10, a gap of 4 gives 8 and a gap of 9 gives 10.
    RelateRecordToBands(*band, GetCrossBands(context, Axis::Y), 2 * std::min(gaps->hi, 0.5f * unit));
  }
}

// ---- Upright rules

// Whether a line runs through the band, or breaks there and reads on.
bool RunsThroughBand(const ColumnContext& context, const ColumnTextLine& line,
                     const CJXQDFLR_FloatRange& band) {
  if (RangesOverlap(line.cross_extent, band, Touching::DoesNotCount) &&
      LineHasRObjSucInlineGap(context, line)) {
    return true;
  }
  // Otherwise the band must meet a gap between two items, and these must be known to join. Items
  // and their ranges share one order, so the gap's index names the item before it.
  const int gap = RangeListFindOverlappingGap(line.item_ranges, band);
  return gap >= 0 &&
         AreRangesJoinedByKnownGap(context, line.items[gap].index_range, line.items[gap + 1].index_range);
}

// Lines above and below a rule, in the same band of the page, read on over its place.
void ReviseGapBandsByLines(const ColumnContext& context, Bands& bands) {
  const auto has_line_through = [&](const RuleBand& band) {
    return !band.is_content && std::ranges::any_of(context.lines, [&](const ColumnTextLine& line) {
      return RunsThroughBand(context, line, band.extent);
    });
  };
  // A quick look at all lines first: if none runs through a band, the strips need not be asked
  // for.
  if (std::ranges::none_of(bands, has_line_through)) return;

  const ColumnStrips& sections = ColumnContextBuildSecondaryGaps(context);
  for (const ColumnBlock& section : sections.items) {
    const CJXQDFLR_RangeList rows = RangesMeeting(context.text_extents.y, section.extent);
    for (RuleBand& band : bands) {
      // Once a strip has marked a band, later strips skip it, so the result is not overwritten. A
      // band in a gap of the strip's own profile is left as it is.
      if (band.is_content || !section.cross_extent.Contains(band.extent) ||
          section.profile.FindContainingGap(band.extent) >= 0) {
        continue;
      }
      // Only the rows that the rule itself stands beside, by its refined profile.
      const CJXQDFLR_RangeList beside = RangeListKeepOverlapping(rows, GetRefinedProfile(context, band));
      band.is_content =
          std::ranges::any_of(RangeListSplitByGaps(rows, beside), [&](const CJXQDFLR_FloatRange& row) {
            return std::ranges::any_of(
                CollectLinesOverlappingSpan(context, row),
                [&](const ColumnTextLine& line) { return RunsThroughBand(context, line, band.extent); });
          });
    }
  }
}

}  // namespace

// Works in place and takes the axis from the first band, so a list must not mix horizontal and
// upright rules.
void ReviseBandsForCut(const ColumnContext& context, Bands& bands) {
  if (bands.empty()) return;
  if (!bands[0].IsUpright()) {
    const bool is_full = context.edition() == Edition::Full;
    RestoreLineGapBands(context, bands);
    // Comes before the next two steps because they pass over content: a rule freed here can still
    // be marked again by them.
    FreeRulesInLines(context, bands);
    ApplyContentsRuns(context, bands);
    PromoteGapBetweenTwoLines(context, bands);
    if (is_full) PromoteNarrowGapBands(context, bands);
    if (is_full) RelateTextBandsToWidestBand(context, bands);
  } else {
    ReviseGapBandsByLines(context, bands);
    OpenBandsInsideLines(context, bands);
  }
  // Comes last, so that bands are judged by their final kind and flag. It may shorten the list, so
  // pointers into it from the steps above must not outlive them.
  RemoveNoiseRecords(context, bands);
  RemoveBandsInFigures(context, bands);
}

}  // namespace layout::ColumnSplit
