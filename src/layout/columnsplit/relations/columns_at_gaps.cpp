// Lines in columns on one side of a wide gap: do they belong to the line on its other side?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/kinds/parallel_columns.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

constexpr Neighbour Opposite(Neighbour side) {
  return side == Neighbour::kAfter ? Neighbour::kBefore : Neighbour::kAfter;
}

// The line on one side of a gap between lines, seen from the line on the other side.
struct FacingLines {
  // Both refer to lines of the context. Tests written in terms of near and far work unchanged for
  // either side of the gap.
  const ColumnTextLine &near, &far;
  Neighbour direction;  // from the near one to the far one, and on
};

template <class Test>
bool EitherWay(const ColumnContext& context, int above, Test test) {
  // `above` must be a valid index with a line after it; the callers leave early when LineAbove
  // finds none.
  const ColumnTextLine &upper = context.lines[above], &lower = context.lines[above + 1];
  return test(FacingLines{upper, lower, Neighbour::kAfter}) ||
         test(FacingLines{lower, upper, Neighbour::kBefore});
}

// Whether a gap between bands lies where drawn columns go on.
bool IsInDrawnColumns(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  const int index = RangeListFindOverlappingGap(bands, gap);
  // A gap that meets no gap between bands counts as inside drawn columns. Callers take true as a
  // reason to give up, so they go on only with a gap that was found.
  return index < 0 || IsGBValueAlignedRelation(context, bands.GapAt(index));
}

// ---- Blanks that go on

class BlanksAcross {
 public:
  BlanksAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& gap)
      : context_(context),
        gap_(gap),
        unit_(GetContextMinUnit(context)),
        tolerance_(std::min(0.1f * unit_, 2.0f)),
        is_full_(context.edition() == Edition::Full) {}

  // Compares the pieces of the near line with the columns on the far side. It holds if at least
  // one piece that meets a far column has a run of its own, passes the check on the gaps, and
  // reads on across the gap.
  bool GoOn(const FacingLines& lines) {
    const PlainLineBox box = FindFirstPlainLineBox(context_, lines.far, lines.direction);
    // Without a closed box on the far side there are no dependable rows to take columns from.
    if (!box.is_closed) return false;
    CJXQDFLR_FloatRange rows = lines.far.extent.United(box.extent);
    CJXQDFLR_RangeList beyond = BuildLineRangesInSpan(context_, rows);
    if (is_full_) TakeInColumnsFrom(lines, rows, beyond);

    const CJXQDFLR_RangeList here = GetLinePieces(context_, lines.near);
    const CJXQDFLR_RangeList both = UniteRangeLists(here, beyond);
    // One united range means that no blank is open on both sides. It would also leave CoversGaps
    // with no gap to check, and that would then hold by itself.
    if (both.Count() < 2) return false;
    return std::ranges::any_of(RangeListKeepOverlapping(here, beyond), [&](const CJXQDFLR_FloatRange& piece) {
      CJXQDFLR_FloatRange run = RunOfPiece(lines, piece);
      if (!run.IsValid()) return false;
      // Outside the full edition the gaps are checked against the far lines as well; in the full
      // edition against the run on the near side alone.
      if (!is_full_) run.Union(box.extent);
      return CoversGaps(run, both) && ReadsOn(lines, rows, RangeListSpanOverlapping(both, piece));
    });
  }

 private:
  // The columns beyond may reach farther than to the first plain line.
  void TakeInColumnsFrom(const FacingLines& lines, CJXQDFLR_FloatRange& rows, CJXQDFLR_RangeList& columns) {
    // Follows each column on its own and joins how far they get. Both arguments are changed in
    // place, and GoOn goes on with the wider rows.
    CJXQDFLR_FloatRange reached;
    for (const CJXQDFLR_FloatRange& column : columns) {
      const auto segment =
          FindLineSegmentSpan(context_, lines.far, column, lines.direction, IndexJoin::kKnownGap);
      if (segment) reached.Union(segment->extent);
    }
    if (!reached.IsValid() || rows.Contains(reached)) return;
    rows.Union(reached);
    const CJXQDFLR_RangeList all = BuildLineRangesInSpan(context_, rows);
    // The rows stay widened in either case, while the columns are replaced only if this check
    // finds no gap. Text that meets none of the earlier columns is left out of the new list.
    if (!RangeListAnyGapNear(columns, all, tolerance_)) {
      columns = RangeListKeepOverlapping(all, columns);
    }
  }

  // How far a piece of the near line reads on, away from the gap, among lines that read on too.
  CJXQDFLR_FloatRange RunOfPiece(const FacingLines& lines, const CJXQDFLR_FloatRange& piece) {
    // An empty range means that the piece has no run, and GoOn then turns to the next piece.
    const Neighbour away = Opposite(lines.direction);
    CJXQDFLR_FloatRange run, column = piece;
    if (is_full_) {
      run = LinesThatReadOn(lines.near, away);
      if (!run.IsValid()) return {};
      // Lines farther from the gap may be wider than the piece, so the column grows to the text of
      // the run that it meets. With a piece at 10 to 40 and text at 5 to 60, the segment is looked
      // for over 5 to 60.
      column = RangeListSpanOverlapping(BuildLineRangesInSpan(context_, run), piece);
    } else {
      run = ExtendLineRunToLargeGap(context_, gap_, away);
      if (!run.IsValid()) {
        // If no run reaches a large gap, the box of the nearest plain line stands in for it,
        // provided that it is closed.
        const PlainLineBox box = FindFirstPlainLineBox(context_, lines.near, away);
        if (box.is_closed) run = box.extent;
      }
      if (!run.IsValid()) return {};
    }
    auto segment = FindLineSegmentSpan(context_, lines.near, column, away, IndexJoin::kKnownGap);
    // The widened column can fail where the piece itself would not, so the piece gets a second
    // try.
    if (!segment && is_full_) {
      segment = FindLineSegmentSpan(context_, lines.near, piece, away, IndexJoin::kKnownGap);
    }
    // A segment that merely touches the run at an edge shares no lines with it. Otherwise only the
    // rows that both have are returned.
    if (!segment || !RangesOverlap(segment->extent, run, Touching::DoesNotCount)) return {};
    return segment->extent.Intersection(run);
  }

  // Walks from the first line until one has no suitable gap within it, a large gap follows, or
  // kFarthestLine lines are done. If the first line already fails, the range stays invalid and
  // RunOfPiece gives up.
  CJXQDFLR_FloatRange LinesThatReadOn(const ColumnTextLine& first, Neighbour direction) {
    const float width = gap_.Length();
    // A wide gap is allowed to have smaller large gaps beyond it. For a gap of 40 and a unit of 10
    // the limit is min(20, 15) = 15, so a large gap of 12 does not end the walk. At a narrow gap
    // each large gap does.
    const float large = std::min(0.5f * width, 1.5f * unit_);
    const bool is_narrow = width <= GetWideGapThreshold(context_);
    CJXQDFLR_FloatRange run;
    int walked = 0;
    for (const ColumnTextLine* line = &first; line && walked < kFarthestLine; ++walked) {
      if (!LineHasRObjSucInlineGap(context_, *line)) break;
      run.Union(line->extent);
      const ColumnTextLine* next = NeighbourLine(context_, *line, direction);
      if (!next) break;
      const CJXQDFLR_FloatRange between = FloatRangeGapBetween(line->extent, next->extent);
      if (IsLargeGapRelation(context_, between) && (is_narrow || between.Length() >= large)) break;
      line = next;
    }
    return run;
  }

  bool CoversGaps(const CJXQDFLR_FloatRange& rows, const CJXQDFLR_RangeList& columns) {
    const CJXQDFLR_RangeList text = BuildLineRangesInSpan(context_, rows);
    // All gaps must pass, as one that fails shows that the columns differ in these rows.
    return std::ranges::all_of(
        Gaps(columns), [&](const RangeGap& gap) { return RangeNearList(gap.range, text, tolerance_); });
  }

  // Whether the text over `column` was written on across the gap.
  bool ReadsOn(const FacingLines& lines, const CJXQDFLR_FloatRange& rows, const CJXQDFLR_FloatRange& column) {
    // First the near line and all far rows are asked at once. The full edition has a second,
    // shorter try with only the two lines at the gap, for which the next gap between bands must
    // not be large.
    if (ApplyToLinesInSpan(context_, lines.near.extent.United(rows), column).IsValid()) return true;
    if (!is_full_) return false;
    const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context_, Axis::Y);
    const int here = IndexOfGapHolding(bands, gap_);
    if (here < 0) return false;
    // Gap 4 lies between bands 4 and 5, so the next one is gap 5 downwards and gap 3 upwards. At
    // the end of the list there is no such gap and the answer is no.
    const int next = lines.direction == Neighbour::kAfter ? here + 1 : here - 1;
    return next >= 0 && next < bands.GapCount() && !IsLargeGapRelation(context_, bands.GapAt(next)) &&
           ApplyToLinesInSpan(context_, lines.near.extent.United(lines.far.extent), column).IsValid();
  }

  const ColumnContext& context_;
  const CJXQDFLR_FloatRange gap_;
  const float unit_, tolerance_;
  const bool is_full_;
};

// ---- Lines in columns

// Whether all above the gap was written before all below it.
bool IsWrittenDownwards(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  int last_above = kNoIndex, first_below = kNoIndex;
  for (const ColumnTextLine& line : context.lines) {
    if (line.index_range.IsEmpty()) continue;
    // Positions grow upwards, so a line whose upper edge is higher than that of the gap counts as
    // above it. Lines without indices were skipped, as they have no place in the order of writing.
    if (line.extent.hi > gap.hi) {
      last_above = last_above == kNoIndex ? line.index_range.end : std::max(last_above, line.index_range.end);
    } else {
      first_below = std::min(first_below, line.index_range.begin);
    }
  }
  // Equal values pass: indices up to 40 above and from 40 below are in order, while a line below
  // that begins at 30 is not.
  return first_below >= last_above;
}

// The lines beyond stand in columns that read on downwards, with no text across their gaps.
bool AreColumnsBeyond(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                      const FacingLines& lines) {
  if (!LineHasRObjSucInlineGap(context, lines.near)) return false;
  const PlainLineBox box = FindFirstPlainLineBox(context, lines.far, lines.direction);
  if (!box.is_closed) return false;
  const CJXQDFLR_RangeList columns = BuildLineRangesInSpan(context, lines.far.extent.United(box.extent));
  if (columns.Count() < 2) return false;
  // The text on both sides of each gutter is checked, as one side in the flow is enough to show
  // that the gutter does not part columns.
  for (const RangeGap& gutter : Gaps(columns)) {
    if (IsGapInFlow(context, gap, gutter.before, gutter.range) ||
        IsGapInFlow(context, gap, gutter.after, gutter.range)) {
      return false;
    }
  }

  CJXQDFLR_FloatRange common, all;
  CJXQDFLR_RangeList reached;
  for (int i = 0; i < columns.Count(); ++i) {
    const auto segment =
        FindLineSegmentSpan(context, lines.far, columns.At(i), lines.direction, IndexJoin::kKnownGap);
    // A segment that spans the gap beside its column has run into the neighbouring column, so the
    // columns do not stay apart.
    if (!segment || segment->cross_extent.Contains(columns.GapAt(i)) ||
        segment->cross_extent.Contains(columns.GapAt(i - 1))) {
      return false;
    }
    // `all` takes in the rows of any segment, `common` narrows to those they share. Segments over
    // 100 to 200 and 120 to 260 give 100 to 260 and 120 to 200.
    all.Union(segment->extent);
    if (common.HasLength()) {
      common.Intersect(segment->extent);
    } else {
      common.Union(segment->extent);
    }
    // The segments can be wider or narrower than the columns they started from, so the later
    // checks use the widths that were really reached.
    reached.InsertRange(segment->cross_extent);
  }
  if (common.IsValid() && all.IsValid()) {
    for (const RangeGap& gutter : Gaps(reached)) {
      // Columns of unequal length may have other text under the shorter one, so a gutter fails
      // only if it is crossed in the shared rows and also in all rows.
      if (!IsGapCleanAcrossLines(context, common, gutter.range) &&
          !IsGapCleanAcrossLines(context, all, gutter.range)) {
        return false;
      }
    }
  }
  // Only spaces that are open in the near line and beyond it matter here. A single one that the
  // near line marks as composite rules the columns out.
  const CJXQDFLR_RangeList both = UniteRangeLists(lines.near.item_ranges, reached);
  return std::ranges::none_of(Gaps(both), [&](const RangeGap& space) {
    return IsCompositeDelmInlineGapOver(context, lines.near, space.range);
  });
}

}  // namespace

bool DoBlanksGoOnAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // The text must have been written as a group. FacesLinesInColumns asks for the opposite, so the
  // two do not both hold for the same gap.
  if (!IsLargeGapRelation(context, gap) || !WereWrittenAsGroup(context, gap)) return false;
  const int above = LineAbove(context, gap);
  if (above < 0) return false;
  // One object serves both directions, since what it holds depends on the gap and not on the side.
  BlanksAcross blanks(context, gap);
  // First from the upper line to the lower one.
  return EitherWay(context, above, [&](const FacingLines& lines) { return blanks.GoOn(lines); });
}

bool FacesLinesInColumns(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // An aligned gap is not ruled out at once: it can still pass if everything above it was written
  // before everything below it.
  if (!IsLargeGapRelation(context, gap) || WereWrittenAsGroup(context, gap) ||
      IsInDrawnColumns(context, gap) ||
      (IsRGapAlignedRelation(context, gap) && !IsWrittenDownwards(context, gap))) {
    return false;
  }
  const int above = LineAbove(context, gap);
  return above >= 0 && EitherWay(context, above, [&](const FacingLines& lines) {
           return AreColumnsBeyond(context, gap, lines);
         });
}

// The side with the smaller text is the one that may stand in columns.
bool ConnectsTailToHead(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  if (!IsLargeGapRelation(context, gap)) return false;
  const bool sizes_differ = IsFontSizeDiffRelation(context, gap);
  // Equal size alone does not end it. Only text of the same size and colour that was also written
  // as a group is taken as belonging together anyway.
  if (!sizes_differ && IsSameColorTextRelation(context, gap) && WereWrittenAsGroup(context, gap)) {
    return false;
  }
  if (IsMergeableGapRelation(context, gap) || IsInDrawnColumns(context, gap)) return false;

  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  // IsInDrawnColumns holds for a gap that meets no gap between bands, so such a gap has left by
  // now. The early return must stay ahead of this index.
  const int index = RangeListFindOverlappingGap(bands.ranges, gap);
  const float size_above = bands.items[index].font_size, size_below = bands.items[index + 1].font_size;
  // A size of about zero cannot be compared, so no side could be chosen.
  if (size_above < kEpsilon || size_below < kEpsilon) return false;
  // Sizes of 14 above and 10 below choose the lower side. With equal sizes the upper side is
  // taken.
  const Neighbour side = size_above > size_below ? Neighbour::kAfter : Neighbour::kBefore;

  const auto connects = [&](const CJXQDFLR_FloatRange& rows) {
    // The searches below may come back with nothing; the check on validity lets their results be
    // passed in directly.
    return rows.IsValid() && DoColumnsConnect(context, rows, {});
  };
  if (connects(ExtendLineRunToLargeGap(context, gap, side))) return true;
  const ColumnTextLine* line = FindLineAtPosition(context, gap, side);
  if (!line) return false;
  if (sizes_differ) {
    // From the larger line across the gap to the next one like it.
    const ColumnTextLine* larger = NeighbourLine(context, *line, Opposite(side));
    // With a large line, three small ones and another large line, the rows between the two large
    // ones are the three small lines. `next` is valid only if `larger` exists, which the condition
    // below relies on.
    const CJXQDFLR_FloatRange next =
        larger ? FindNextSameSizeLine(context, *larger, side) : CJXQDFLR_FloatRange{};
    if (next.IsValid() && connects(FloatRangeGapBetween(larger->extent, next))) return true;
  }
  CJXQDFLR_FloatRange common;
  const CJXQDFLR_RangeList pieces = GetLinePieces(context, *line);
  // Each piece of the line is followed along the flow, and the rows shared by the runs are tested:
  // 100 to 180 and 120 to 200 give 120 to 180. Pieces without a run are passed over, and if none
  // has one the range stays empty and the answer is no.
  for (const CJXQDFLR_FloatRange& piece : pieces) {
    const auto run = FindLineSegmentRun(context, *line, piece, side, IndexJoin::kFlow);
    if (run) common = common.IsEmpty() ? run->extent : common.Intersection(run->extent);
  }
  return connects(common);
}

}  // namespace layout::ColumnSplit
