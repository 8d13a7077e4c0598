// Filters that judge a gap by the make-up of the whole region, not by the lines that cross it.

#include <algorithm>
#include <array>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/turns.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/text_element.h"

namespace layout::ColumnSplit {
namespace {

// Closes gaps where the region as a whole shows that its blocks belong together: turned text among
// other columns, a grid beside a text column, a short block beside a longer one, or rows on shared
// baselines. Each filter at the end gathers gap indices from the run and closes them in one call.
// Gap i lies between ranges i and i + 1, and between the blocks of the same indices. Two filters
// take a find of every gap as too much: one thins the list, the other drops it.
bool IsEveryGap(const GapRun& run, const std::vector<int>& gaps) {
  return std::ssize(gaps) == run.Ranges().GapCount();
}

// ---- Text that runs otherwise

bool IsTurned(const CJXQDFLR_ContentElement& element) {
  constexpr int kAskew = 10;  // degrees
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // Anything but text gets angle 0 and so never counts as turned. Text on its head, at 180, does
  // not count either; 81 to 99 degrees does.
  const int angle = text ? MatrixQuarterTurnAngle(text->GetMatrixToPage()) : 0;
  return std::abs(angle - 90) < kAskew || std::abs(angle - 270) < kAskew;
}

// By its first, middle and last text.
bool IsMostlyRotatedTextBlock(const ColumnBlock& block) {
  const int count = static_cast<int>(block.text_elements.size());
  if (IsWithoutText(block) || count == 0) return false;
  int samples = 0, turned = 0, previous = -1;
  for (const int sample : {0, (count - 1) / 2, count - 1}) {
    // Short blocks give the same index more than once. As the indices never fall, comparing with
    // the last one is enough to count each text once.
    if (sample == previous) continue;
    previous = sample;
    ++samples;
    turned += IsTurned(*block.text_elements[sample]);
  }
  // One sample must be turned, both of two, or two of three.
  return turned >= std::ceil(0.66f * samples);
}

bool IsBesideOtherWritingMode(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const ColumnStrips& columns = GapContextStrips(region, Axis::X);
  int total = 0, before = 0, after = 0;
  for (const ColumnBlock& column : columns.Over(gap.WithBlocks(), Touching::DoesNotCount)) {
    ++total;
    if (!IsDiffWMBlock(region, column)) continue;
    // A column that does not overlap the block before the gap counts as after it.
    const bool is_before = RangesOverlap(column.extent, gap.Before().extent, Touching::DoesNotCount);
    ++(is_before ? before : after);
  }
  // Such columns must stand on both sides and make up most of the total: four of five are enough,
  // three of five are not.
  if (before > 0 && after > 0 && before + after > 0.66f * total) return true;

  // Otherwise the two strips right at the gap decide: one of the other writing mode next to a
  // narrow rule block.
  const int found = columns.FindGap(gap.Range());
  if (found < 0) return false;
  const ColumnBlock &a = columns.items[found], &b = columns.items[found + 1];
  return (IsDiffWMBlock(region, a) && IsNarrowRuleBlock(region, b)) ||
         (IsNarrowRuleBlock(region, a) && IsDiffWMBlock(region, b));
}

// ---- A text column beside ruled or shaded cells, one for each of its rows

class GridBesideText {
 public:
  explicit GridBesideText(const GapRun& run) : run_(run), region_(run.Region()) {}

  // The one gap between both; -1 when there is no such grid.
  int FindGap() {
    const CJXQDFLR_RangeList& ranges = run_.Ranges();
    CJXQDFLR_RangeList grid;
    DivideBlocks(region_, Axis::X);
    ForAllBlocksOverlapping(region_, region_.box.Horizontal(), Axis::X,
                            [&](const ColumnBlock& column) { return CollectSubBlockProfiles(column, grid); });
    if (grid.IsEmpty()) return -1;
    const bool at_start = ranges.FindContainingRange(grid.Front()) == 0,
               at_end = IndexOfRangeHolding(ranges, grid.Back()) == ranges.Count() - 1;
    // The grid must touch just one end of the region. At both ends or at neither, no side is left
    // for the text column.
    if (at_start == at_end) return -1;

    std::vector<int> cuts;
    // Gap 0 is left out, so the ranges up to the first cut form no group, nor do those behind the
    // last cut.
    for (int gap = 1; gap < ranges.GapCount(); ++gap) {
      if (IsReadingOrderCutAt(ranges.GapAt(gap))) cuts.push_back(gap);
    }
    if (cuts.size() < 2) return -1;
    std::vector<CJXQDFLR_FloatRange> groups;
    for (size_t i = 1; i < cuts.size(); ++i) {
      // Unites the ranges between two successive cuts: cuts at 1 and 3 give ranges 2 and 3. One
      // group that leaves the grid ends the search.
      const CJXQDFLR_FloatRange group = ranges.At(cuts[i - 1] + 1).United(ranges.At(cuts[i]));
      if (!grid.ContainsRange(group)) return -1;
      groups.push_back(group);
    }
    for (const CJXQDFLR_FloatRange& group : groups) {
      // A group of several ranges fits into no single one, so only a group of one range can yield
      // a gap here.
      const int column = IndexOfRangeHolding(ranges, group);
      if (at_start && column == 2 && AreTextRowsAlignedWithGrid(ranges.At(1), ranges.At(0))) return 0;
      // The range just before the group is taken as its text column. For a group in range 3 that
      // is range 2, and gap 2 lies between them.
      if (column >= 2 && AreTextRowsAlignedWithGrid(ranges.At(column - 1), group)) return column - 1;
    }
    return -1;
  }

 private:
  // All on one side of the gap was written before all on the other side.
  bool IsReadingOrderCutAt(const CJXQDFLR_FloatRange& gap) {
    const CJXQDFLR_FloatRange whole = region_.box.Horizontal();
    CJXQDFLR_IntRange left, right;
    for (const ColumnTextLine& line : region_.lines) {
      left.Union(UniteLineItemIndexRangesInSpan(line, {whole.lo, gap.lo}));
      right.Union(UniteLineItemIndexRangesInSpan(line, {gap.hi, whole.hi}));
    }
    // Either side may come first. Each side is a single span of indices, so one stray item can
    // stretch it over the other side and undo the cut. An overlap of one index is let pass.
    return left.HasLength() && right.HasLength() && left.Intersection(right).Length() <= 1;
  }

  CJXQDFLR_RangeList RowsOver(ProfileQuery query) {
    const bool is_read = ForAllBlocksOverlapping(
        region_, region_.box.Vertical(), Axis::Y,
        [&](const ColumnBlock& band) { return CollectSubBlockProfilesInSpan(band, query); });
    // When the walk is broken off, the rows gathered so far are dropped, and the caller sees an
    // empty list.
    return is_read ? query.covered : CJXQDFLR_RangeList();
  }

  bool AreTextRowsAlignedWithGrid(const CJXQDFLR_FloatRange& text, const CJXQDFLR_FloatRange& grid) {
    const CJXQDFLR_RangeList cells =
        RowsOver({.graphics = true, .lines = true, .probe = grid, .covered = {}});
    CJXQDFLR_RangeList rows = RowsOver({.text = true, .probe = text, .covered = {}});
    if (cells.IsEmpty() || rows.Count() < 3) return false;
    const std::optional<CJXQDFLR_FloatRange> usual = RangeListDominantGapRange(rows, 2);
    // Lines of one row must be joined first, or their spaces would count as gaps between rows.
    if (!usual || !MergeUnconfirmedNarrowGaps(rows, usual->hi)) return false;
    // Laid over the cells, a text row outside them raises the count and one that bridges two cells
    // lowers it. If both happen and the count still fits, the comparison of gaps below finds it.
    rows.AddAll(cells);
    if (rows.Count() < 2 || rows.Count() != cells.Count()) return false;
    for (int i = 0; i < rows.GapCount(); ++i) {
      if (!RangesOverlap(rows.GapAt(i), cells.GapAt(i), Touching::Counts)) return false;
    }
    return true;
  }

  // Joins the lines of a row.
  bool MergeUnconfirmedNarrowGaps(CJXQDFLR_RangeList& rows, float widest) {
    const float limit = std::min(GetWideGapThreshold(region_), widest);
    std::vector<int> inside;
    for (const RangeGap& gap : Gaps(rows)) {
      if (gap.Width() <= limit &&
          !TestSpanAgainstProfile(rows, gap.range, GapSides::kEither, 1.5f, /*fallback=*/false)) {
        inside.push_back(gap.index);
      }
    }
    // Merging shifts the indices of later gaps, so they are all collected first and merged in one
    // call.
    RangeListMergeAtGaps(rows, std::move(inside));
    return rows.Count() >= 2;
  }

  const GapRun& run_;
  const ColumnContext& region_;
};

// ---- A short block beside a long one that has columns

class HeadOverColumns {
 public:
  explicit HeadOverColumns(const GapRun& run)
      : run_(run), region_(run.Region()), unit_(GetContextMinUnit(region_)) {}

  std::vector<int> Find() {
    for (int gap = 0; gap < run_.Ranges().GapCount(); ++gap) Look(gap);
    // Moves the list out, so an object serves for one search. An index may stand in it twice, as
    // Extend can add a gap that Look also finds.
    return std::move(gaps_);
  }

 private:
  // Whether the text at the gap was written in turns.
  bool IsInterleaved(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& rows) {
    const LineGapPairs pairs = CollectLinePairsAcrossGap(region_, gap, rows);
    return GetMatchingSegmentRatio(region_, pairs, IsPairInterleavedWithLine).matched > 0;
  }

  // Columns begin at their high ends.
  void Look(int gap) {
    const std::vector<ColumnBlock>& blocks = run_.Blocks();
    const ColumnBlock &before = blocks[gap], &after = blocks[gap + 1];
    const CJXQDFLR_FloatRange a = before.cross_extent, b = after.cross_extent;
    // Blocks that begin at about the same height have no head among them.
    if (RangesWithinDistance(a, b, unit_, Align::Ends)) return;
    const bool head_is_before = GapAtLeast(a, b, unit_, Margin::Upper);
    const ColumnBlock &head = head_is_before ? before : after, &body = head_is_before ? after : before;
    // The head must stand beside enough of the body: with a unit of 10 and 60 covered in the head,
    // they must share at least 45.
    if (!AreBlocksLineAligned(head, body, 0.75f, {.check_sizes = true}) ||
        IntersectRangeLists(body.profile, head.profile).TotalLength() <
            std::max(3 * unit_, 0.75f * head.covered_length)) {
      return;
    }
    const ColumnBlock& divided = Divided(region_, body);
    if (divided.sub_blocks.empty()) return;

    CJXQDFLR_RangeList beside, beyond;
    CJXQDFLR_FloatRange rows_beyond;
    // Splits the body's rows into those beside the head and the rest, to compare the gaps of one
    // part with the content of the other.
    for (const ColumnBlock& row : divided.sub_blocks) {
      if (RangesOverlap(row.extent, head.cross_extent, Touching::DoesNotCount)) {
        beside.AddAll(row.profile);
      } else {
        beyond.AddAll(row.profile);
        rows_beyond.Union(row.extent);
      }
    }
    const auto reaches_beyond = [&](const ColumnBlock& block) {
      // A body behind the gap can meet this itself. A body before it is left out, so another block
      // must reach those rows.
      return &block != &before && RangesOverlap(block.cross_extent, rows_beyond, Touching::Counts);
    };
    if (std::ranges::none_of(blocks, reaches_beyond)) return;

    const bool is_interleaved = IsInterleaved(run_.Ranges().GapAt(gap), head.cross_extent);
    // Looks for a gap beside the head that content in the other rows runs across. It is then no
    // gutter of the whole body, and if it was written like the gap at the head, both are of one
    // kind.
    const bool has_like_gap = std::ranges::any_of(Gaps(beside), [&](const RangeGap& inner) {
      return inner.Width() >= 0.75f * unit_ && RangeNearList(inner.range, beyond, 0.2f * unit_) &&
             IsInterleaved(inner.range, head.cross_extent) == is_interleaved;
    });
    // Goes on away from the body, on the head's side.
    if (has_like_gap) Extend(gap, head_is_before ? -1 : 1, head.cross_extent, is_interleaved);
  }

  // Further blocks that begin with the head belong to it.
  void Extend(int gap, int step, const CJXQDFLR_FloatRange& head, bool is_interleaved) {
    gaps_.push_back(gap);
    for (gap += step; gap >= 0 && gap < run_.Ranges().GapCount(); gap += step) {
      // The block on the far side of the gap: gap + 1 going up, gap itself going down. The first
      // that does not match ends the walk.
      const ColumnBlock& next = run_.Blocks()[step > 0 ? gap + 1 : gap];
      if (!RangesWithinDistance(head, next.cross_extent, 0.2f * unit_, Align::Ends) ||
          IsInterleaved(run_.Ranges().GapAt(gap), head) != is_interleaved) {
        return;
      }
      gaps_.push_back(gap);
    }
  }

  const GapRun& run_;
  const ColumnContext& region_;
  const float unit_;
  std::vector<int> gaps_;
};

}  // namespace

void CJXQDFLR_MixWMPriority_FOFilter(GapRun& run) {
  // Only blocks that fill the whole height of the region are judged.
  if (!GetBlocksSpan(run.Blocks()).Contains(run.Region().box.Vertical())) return;
  std::vector<int> gaps = run.Find(IsBesideOtherWritingMode);
  if (IsEveryGap(run, gaps)) {
    // When every gap was found, only those between two blocks of mostly turned text stay in the
    // list.
    std::erase_if(gaps, [&](int gap) {
      return !IsMostlyRotatedTextBlock(run.Blocks()[gap]) || !IsMostlyRotatedTextBlock(run.Blocks()[gap + 1]);
    });
  }
  run.Close(gaps);
}

void CJXQDFLR_BugleNBTB_FOFilter(GapRun& run) { run.Close(HeadOverColumns(run).Find()); }

void CJXQDFLR_GridPriority_FOFilter(GapRun& run) {
  // Closes one gap at most; -1 leaves the run as it is.
  if (const int gap = GridBesideText(run).FindGap(); gap >= 0) run.Close(std::array{gap});
}

void CJXQDFLR_BaseLinePriority_FOFilter(GapRun& run) {
  // With a single gap, a find would be every gap and be dropped below, so there is nothing to look
  // for.
  if (run.Ranges().GapCount() < 2) return;
  const std::vector<int> gaps = run.Find([](const Gap& gap) {
    return RangesOverlap(gap.Before().cross_extent, gap.After().cross_extent, Touching::Counts) &&
           AreRowsBaselineAlignedAcrossGap(gap.Region(), gap.RowsAcross(), gap.WithBlocks());
  });
  // Baselines that agree at every gap do not tell one gap from another, so nothing is closed then.
  if (!IsEveryGap(run, gaps)) run.Close(gaps);
}

}  // namespace layout::ColumnSplit
