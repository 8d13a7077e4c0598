// A line of a table without rules reads on from cell to cell, so its writing says nothing about a gap inside
// a cell. The cells show where the rows above and below have theirs.

#include <algorithm>
#include <unordered_map>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/continuous_column.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

bool PartsTexts(const ColumnContext& region, const LineGapPair& space) {
  return TestInlineGap(region, space, SpaceKind::kPartsTexts);
}

class TableCells {
 public:
  explicit TableCells(const GapRun& run)
      : run_(run), region_(run.Region()), tolerance_(0.2f * GetContextMinUnit(region_)) {}

  // Whether some line has a break elsewhere that runs through text or graphics of the whole region: the
  // breaks of these lines are those of cells. Then none of them may be one at the gap.
  bool ShowGapInsideCell(const Gap& gap) {
    const LineGapPairs& spaces = gap.Spaces();
    const bool has_pattern = std::ranges::any_of(spaces, [&](const LineGapPair& space) {
      const CJXQDFLR_RangeList& cells = CellsOf(*space.line);
      return std::ranges::any_of(Gaps(cells), [&](const RangeGap& between) {
        return !RangesOverlap(between.range, gap.Range(), Touching::DoesNotCount) &&
               RangeNearList(between.range, run_.Ranges(), tolerance_) &&
               RangeNearList(between.range, SpanningContent(), tolerance_);
      });
    });
    return has_pattern && std::ranges::none_of(spaces, [&](const LineGapPair& space) {
             return !CellsOf(*space.line).IsEmpty() && PartsTexts(region_, space);
           });
  }

 private:
  // The line's phrases with those of a line beside it, if they are cells of the same table; else empty.
  const CJXQDFLR_RangeList& CellsOf(const ColumnTextLine& line) {
    constexpr int kFewestCells = 3;
    const auto [entry, is_new] = cells_.try_emplace(line.index);
    if (is_new && LineHasRObjSucInlineGap(region_, line)) {
      const CJXQDFLR_RangeList phrases = GetLinePhraseSegments(region_, line);
      for (const Neighbour side : {Neighbour::kBefore, Neighbour::kAfter}) {
        if (phrases.Count() < kFewestCells || !entry->second.IsEmpty()) break;
        if (const ColumnTextLine* other = NeighbourLine(region_, line, side)) {
          entry->second = UniteIfAligned(phrases, GetLinePhraseSegments(region_, *other));
        }
      }
    }
    return entry->second;
  }

  CJXQDFLR_RangeList UniteIfAligned(const CJXQDFLR_RangeList& phrases,
                                    const CJXQDFLR_RangeList& others) const {
    const int shared = RangeListKeepOverlapping(phrases, others).Count();
    const bool are_aligned =
        shared >= 0.66f * phrases.Count() &&
        RangeListMatchRatio(phrases, others, 1.5f * tolerance_, Align::StartsOrEnds) >= 0.33f;
    return are_aligned ? UniteRangeLists(phrases, others) : CJXQDFLR_RangeList();
  }

  // Lines that are a single phrase, and graphics beside which no text stands.
  const CJXQDFLR_RangeList& SpanningContent() {
    if (spanning_) return *spanning_;
    spanning_.emplace();
    if (run_.Blocks().empty()) return *spanning_;
    const CJXQDFLR_FloatRange rows = GetBlocksSpan(run_.Blocks());
    CJXQDFLR_RangeList lines_in_pieces;
    for (const ColumnTextLine& line : CollectLinesOverlappingSpan(region_, rows)) {
      if (GetLinePhraseSegments(region_, line).Count() == 1) {
        spanning_->AddAll(line.profile);
      } else {
        lines_in_pieces.InsertRange(line.extent);
      }
    }
    for (const ColumnBlock& band :
         CollectBlocksOverlapping(region_, rows, Other(run_.Blocks().front().axis))) {
      if (RangeListAnyOverlaps(lines_in_pieces, band.extent, Touching::DoesNotCount)) continue;
      spanning_->AddAll(UniteRangeLists(band.graphic_profile, band.line_profile));
    }
    return *spanning_;
  }

  const GapRun& run_;
  const ColumnContext& region_;
  const float tolerance_;
  std::unordered_map<int, CJXQDFLR_RangeList> cells_;  // by line; only looked up
  std::optional<CJXQDFLR_RangeList> spanning_;
};

}  // namespace

void CJXQDFLR_TBReadingOrderFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  // A cell of a ruled table is read by other rules, unless it was cut into columns of its own.
  if (FindAncestor(region.region, StructureType::kTable) &&
      (!IsInColumnSection(region) || IsContinuousColumnRegion(region))) {
    return;
  }
  TableCells cells(run);
  run.CloseIf([&](const Gap& gap) {
    return AreBlocksLineAligned(gap.Before(), gap.After(), 0.55f,
                                {.allow_unmatched = true, .check_sizes = true}) &&
           !gap.Spaces().empty() && gap.FlowJoinShare() + kEpsilon >= 1 && cells.ShowGapInsideCell(gap) &&
           gap.Share(PartsTexts) <= 0.33f;
  });
}

}  // namespace layout::ColumnSplit
