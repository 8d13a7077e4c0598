/*
 * Follows one stretch of a text line into the lines above or below and judges by the order of page
 * objects whether those lines read on together. The segment walks take their pieces from
 * JoinLineItemsWhere and gather one extent across the lines and one along them. RunJoiner tests a
 * whole set of lines for being one text, and the paragraph walk uses it to confirm the lines
 * between a first and a last one. An invalid range or an empty optional means no answer. The same
 * index is used for context.lines and context.text_extents.y, so the two must stay parallel.
 */
#include "layout/columnsplit/lines/line_walks.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// The page objects of a piece that goes down several lines, and of the text on its left and right.
struct PieceIndices {
  // Each is one hull over all lines taken so far, so it also covers the objects painted between
  // two lines' parts. IsInterleaved relies on that.
  CJXQDFLR_IntRange before, inside, after;

  void Add(const CJXQDFLR_IntRange& more_before, const CJXQDFLR_IntRange& more_inside,
           const CJXQDFLR_IntRange& more_after) {
    before.Union(more_before);
    inside.Union(more_inside);
    after.Union(more_after);
  }
  // With objects 0 and 1 on the first line and 2 and 3 on the second, the left part covers 0 to 2
  // and the piece 1 to 3, so they overlap. Painted by columns, the left has 0 and 1, the piece 2
  // and 3, and they stay apart.
  bool IsInterleaved() const { return DoIndexRangesMeet(before, inside) || DoIndexRangesMeet(after, inside); }
};

// Visits the lines on which the piece at `span` goes on, with what it covers there; ends when `visit` says
// so.
template <class Visit>
void ForEachLineOfPiece(const ColumnContext& context, const ColumnTextLine& first,
                        const CJXQDFLR_FloatRange& span, Neighbour direction, IndexJoin join, Visit visit) {
  int visited = 0;
  for (const ColumnTextLine* line = &first; line && visited < kFarthestLine;
       line = NeighbourLine(context, *line, direction), ++visited) {
    // Each line is compared with the span the walk began with, not with the piece found on the
    // line before, so the walk cannot drift sideways.
    const CJXQDFLR_FloatRange piece =
        RangeListSpanOverlapping(JoinLineItemsWhere(context, *line, join), span);
    // A line with nothing at the span is passed over, though it still counts towards the limit. A
    // piece of zero length ends the walk.
    if (!piece.IsValid()) continue;
    if (!piece.HasLength() || !visit(*line, piece)) return;
  }
}

std::optional<LineSegment> IfValid(const LineSegment& segment) {
  if (!segment.extent.IsValid() || !segment.cross_extent.IsValid()) return std::nullopt;
  return segment;
}

// For a row of several: the context of the section around, if its text runs the same way.
const ColumnContext* EnclosingContext(const ColumnContext& context) {
  const ColumnContext* enclosing = LookupColumnContext(&GetSpannedRegionAnchor(context));
  // The lookup may give nothing, or this very context. Both count as no enclosing one, and the
  // caller then stays with its own lines.
  const bool is_usable =
      enclosing && enclosing != &context && enclosing->frame.orientation() == context.frame.orientation();
  return is_usable ? enclosing : nullptr;
}

// ---- Lines that were written as one text

struct LineRun {
  // Half-open: the line at `end` is no longer part of the run.
  int first, end;  // lines
  CJXQDFLR_IntRange index_range{};
  CJXQDFLR_FloatRange cross_extent{};

  bool IsFilled() const { return index_range.IsValid() && cross_extent.IsValid(); }
  void Add(const LineRun& next) {
    first = std::min(first, next.first);
    end = std::max(end, next.end);
    index_range.Union(next.index_range);
    cross_extent.Union(next.cross_extent);
  }
};

class RunJoiner {
 public:
  RunJoiner(const ColumnContext& context, std::span<const ColumnTextLine> lines, LineClip clip)
      : context_(context), lines_(lines), clip_(clip) {}

  // CollectRuns builds the runs, the sweeps join them, and IndicesOfAll checks what is left. A
  // sweep that joins nothing leaves the runs unchanged, so one the other way would fail on the
  // same pairs and the loop can stop. The runs are not cleared, so an object serves for one call.
  CJXQDFLR_IntRange Join(const CJXQDFLR_FloatRange& span) {
    if (!CollectRuns(span)) return {};
    for (bool downwards = true; !is_refused_ && JoinNeighbours(downwards); downwards = !downwards) {
    }
    return is_refused_ ? CJXQDFLR_IntRange{} : IndicesOfAll();
  }

 private:
  // What the lines have at `span`; false when one of them has nothing.
  bool Fill(LineRun& run, const CJXQDFLR_FloatRange& span) {
    for (int i = run.first; i < run.end; ++i) {
      const CJXQDFLR_FloatRange part = clip_(context_, lines_[i], span);
      CJXQDFLR_FloatRange covered;
      // Items are taken whole, so the cross extent can reach past `span`. TryJoin later looks for
      // text under that wider extent.
      for (const LineItem& item : ItemsOver(lines_[i], part)) {
        run.index_range.Union(item.index_range);
        covered.Union(item.extent);
      }
      if (!covered.HasLength()) return false;
      run.cross_extent.Union(covered);
    }
    return true;
  }

  bool CollectRuns(const CJXQDFLR_FloatRange& span) {
    int filled = 0;
    for (int i = 0; i < static_cast<int>(lines_.size()); ++i) {
      LineRun run{i, i + 1};
      const bool is_filled = Fill(run, span);
      filled += is_filled;
      if (is_filled && !runs_.empty() && runs_.back().IsFilled()) {
        // Two filled lines in direct succession must pass this test, or the whole set fails.
        // Filled lines with an empty one between them are left to the sweeps.
        if (!AreRangesJoinedByKnownGap(context_, runs_.back().index_range, run.index_range)) return false;
        runs_.back().Add(run);
      } else {
        // A fresh run drops the objects that a failed Fill may have added. Runs without text thus
        // stay single lines with unset ranges.
        runs_.push_back(is_filled ? run : LineRun{i, i + 1});
      }
    }
    // Counts lines and not runs: two lines already merged into one run are enough.
    return filled >= 2;
  }

  // A run without text at the span may have some where its neighbour has: a line that is indented, or short.
  bool TryJoin(LineRun& run, LineRun next) {
    // Works on copies, since Fill can add objects before it fails; `run` changes once the join is
    // certain. Two runs without text do not join, as neither has an extent at which to search the
    // other.
    LineRun first = run;
    if (!first.IsFilled() && !(next.IsFilled() && Fill(first, next.cross_extent))) return false;
    if (!next.IsFilled() && !Fill(next, first.cross_extent)) return false;
    if (!AreRangesJoinableByGap(context_, first.index_range, next.index_range)) {
      // In the Lite edition one pair that cannot be joined ends the sweeps and makes Join return
      // null. Elsewhere the pair stays apart and may be tried again after its neighbours have
      // grown.
      is_refused_ = context_.edition() == Edition::Lite;
      return false;
    }
    first.Add(next);
    run = first;
    return true;
  }

  // One sweep over all neighbours; false when none were joined. Sweeps go both ways, so that a run takes in
  // all lines above it as fast as those below.
  bool JoinNeighbours(bool downwards) {
    const size_t count = runs_.size();
    for (size_t i = downwards ? 1 : count - 1; i > 0 && i < runs_.size() && !is_refused_;) {
      if (TryJoin(runs_[i - 1], runs_[i])) {
        // Going down, `i` now names the run after the erased one, which is tried next against the
        // grown run. Going up, `i` must step back so that the grown run is tried against the one
        // above it.
        runs_.erase(runs_.begin() + i);
        if (!downwards) --i;
      } else {
        i += downwards ? 1 : -1;
      }
    }
    return runs_.size() < count;
  }

  CJXQDFLR_IntRange IndicesOfAll() {
    CJXQDFLR_IntRange all;
    for (const LineRun& run : runs_) {
      if (!run.IsFilled()) continue;
      // Runs that no sweep could join must still fit the objects gathered above them. Lite takes
      // no second filled run at all.
      if (all.IsValid() &&
          (context_.edition() == Edition::Lite || !AreRangesJoinableByGap(context_, all, run.index_range))) {
        return {};
      }
      all.Union(run.index_range);
    }
    return all;
  }

  const ColumnContext& context_;
  const std::span<const ColumnTextLine> lines_;
  // Refers to the caller's function without owning it, so the joiner must not outlive that
  // function.
  const LineClip clip_;
  std::vector<LineRun> runs_;
  bool is_refused_ = false;
};

}  // namespace

// ---- Pieces

bool AreRangesJoined(const ColumnContext& context, IndexJoin join, const CJXQDFLR_IntRange& a,
                     const CJXQDFLR_IntRange& b) {
  return join == IndexJoin::kFlow ? AreRangesJoinedInFlow(context, a, b)
                                  : AreRangesJoinedByKnownGap(context, a, b);
}

const CJXQDFLR_RangeList& JoinLineItemsWhere(const ColumnContext& context, const ColumnTextLine& line,
                                             IndexJoin join) {
  // Each kind of join has its own store in the line, because the two tests can merge different
  // gaps of the same items.
  const Kept<CJXQDFLR_RangeList>& kept = join == IndexJoin::kFlow ? line.flow_ranges : line.inline_gap_ranges;
  return kept.Get([&] {
    std::vector<int> joined;
    for (int i = 0; i < line.item_ranges.GapCount(); ++i) {
      // Gap `i` lies between items `i` and `i + 1`. With three items and only gap 0 joined, the
      // result is two pieces: the first two items together, and the third.
      if (AreRangesJoined(context, join, line.items[i].index_range, line.items[i + 1].index_range)) {
        joined.push_back(i);
      }
    }
    CJXQDFLR_RangeList pieces = line.item_ranges;
    RangeListMergeAtGaps(pieces, joined);
    return pieces;
  });
}

std::optional<LineSegment> FindLineSegmentSpan(const ColumnContext& context, const ColumnTextLine& first,
                                               const CJXQDFLR_FloatRange& span, Neighbour direction,
                                               IndexJoin join, std::optional<int> count) {
  LineSegment segment;
  PieceIndices indices;
  int taken = 0;
  ForEachLineOfPiece(
      context, first, span, direction, join,
      [&](const ColumnTextLine& line, const CJXQDFLR_FloatRange& piece) {
        const IndicesAtSpan here = SplitLineItemIndicesBySpan(line, piece);
        const CJXQDFLR_IntRange inside = here.across.Extent();
        // The pieces were joined item by item, but the objects across this one are tested again
        // here, pair by pair, before the line is taken.
        const bool reads_on = AllAdjacentRangesSatisfy(
            context, here.across,
            [&](const auto& a, const auto& b) { return AreRangesJoined(context, join, a, b); });
        if (!reads_on) return false;
        if (indices.inside.HasLength() && !AreRangesJoined(context, join, indices.inside, inside))
          return false;
        // The new line is added before the test, so that it can reveal the interleaving itself.
        // The segment is not yet extended, so a refused line stays out of the result.
        indices.Add(here.before, inside, here.after);
        if (indices.IsInterleaved()) return false;

        segment.extent.Union(line.extent);
        segment.cross_extent.Union(piece);
        // Without a `count` the comparison with an empty optional is true, and the walk goes on.
        // With a count of 3 the third line taken returns false and ends it.
        return ++taken != count;
      });
  if (count && taken < *count) return std::nullopt;
  return IfValid(segment);
}

// The walk ends with the first line at which the text on the left leads into the piece, or the
// piece into the text on the right. That line is part of the result; without such a link there is
// none.
std::optional<LineSegment> FindLineSegmentRun(const ColumnContext& context, const ColumnTextLine& first,
                                              const CJXQDFLR_FloatRange& span, Neighbour direction,
                                              IndexJoin join) {
  const auto follows = [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
    return AreRangesJoined(context, join, a, b);
  };
  LineSegment segment;
  PieceIndices indices;
  CJXQDFLR_IntRange first_inside, last_before, last_after;
  ForEachLineOfPiece(context, first, span, direction, join,
                     [&](const ColumnTextLine& line, const CJXQDFLR_FloatRange& piece) {
                       const IndicesAtSpan here = SplitLineItemIndicesBySpan(line, piece);
                       const CJXQDFLR_IntRange inside = here.across.Extent();
                       if (!first_inside.IsValid()) first_inside = inside;
                       // Noted before the tests below, so these describe the last line visited
                       // even when that line is refused.
                       last_before = here.before;
                       last_after = here.after;
                       if (indices.inside.HasLength() && !follows(indices.inside, inside)) return false;
                       indices.Add(here.before, inside, here.after);
                       if (indices.IsInterleaved()) return false;

                       segment.extent.Union(line.extent);
                       segment.cross_extent.Union(piece);
                       return !follows(indices.before, indices.inside) &&
                              !follows(indices.inside, indices.after);
                     });
  // The ends must link as well as the hulls. With objects 0 to 2 in the left column and 3 to 5 in
  // the right, a walk down the right one starts at 3 and finds 2 beside its last line. A walk up
  // the left one starts at 2 and finds 3.
  const bool continues_before = follows(last_before, first_inside) && follows(indices.before, indices.inside);
  const bool goes_on_after = follows(first_inside, last_after) && follows(indices.inside, indices.after);
  return continues_before || goes_on_after ? IfValid(segment) : std::nullopt;
}

// ---- Lines of a kind

PlainLineBox FindFirstPlainLineBox(const ColumnContext& context, const ColumnTextLine& first,
                                   Neighbour direction) {
  PlainLineBox box;
  int count = 0;
  for (const ColumnTextLine* line = &first; line && !box.is_closed && count < kFarthestLine;
       line = NeighbourLine(context, *line, direction), ++count) {
    // Added before the test, so the box includes the line that closes it.
    box.extent.Union(line->extent);
    box.is_closed = !LineHasRObjSucInlineGap(context, *line);
  }
  return box;
}

CJXQDFLR_FloatRange ExtendLineRunToLargeGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                            Neighbour side) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int start = IndexOfGapHolding(lines, gap);
  if (start < 0) return {};
  const int step = side == Neighbour::kAfter ? 1 : -1;
  CJXQDFLR_FloatRange run = lines.At(side == Neighbour::kAfter ? start + 1 : start);
  for (int i = start + step; i >= 0 && i < lines.GapCount() && std::abs(i - start) < kFarthestLine &&
                             !IsLargeGapRelation(context, lines.GapAt(i));
       i += step) {
    run.Union(lines.At(i).United(lines.At(i + 1)));
  }
  return run;
}

CJXQDFLR_FloatRange FindNextSameSizeLine(const ColumnContext& context, const ColumnTextLine& line,
                                         Neighbour direction) {
  const ColumnContext* const enclosing = EnclosingContext(context);
  const ColumnContext& searched = enclosing ? *enclosing : context;
  // The walk needs a line of the context it searches, so the given line is replaced by the one of
  // the section that overlaps it.
  const ColumnTextLine* const start =
      enclosing ? FindSingleLineOverlappingSpan(searched, line.extent) : &line;
  if (!start) return {};
  const std::optional<float> size = GetLineFontSize(searched, *start);
  if (!size) return {};

  const ColumnTextLine* passed = nullptr;
  for (const ColumnTextLine* next = NeighbourLine(searched, *start, direction); next;
       next = NeighbourLine(searched, *next, direction)) {
    const std::optional<float> next_size = GetLineFontSize(searched, *next);
    if (next_size && std::fabs(*next_size - *size) < kSameFontSize) {
      // In the section, lines of another or unknown size may be passed only while the last of them
      // still overlaps this row's box. Once the walk has left the box that way, a line of equal
      // size is no answer.
      const bool is_in_reach = !enclosing || !passed ||
                               RangesOverlap(passed->extent, context.box.Vertical(), Touching::DoesNotCount);
      return is_in_reach ? next->extent : CJXQDFLR_FloatRange{};
    }
    passed = next;
  }
  return {};
}

// ---- Paragraphs

namespace {

class ParagraphWalk {
 public:
  ParagraphWalk(const ColumnContext& context, const ColumnTextLine& start, const CJXQDFLR_FloatRange& span)
      : context_(context), start_(start), span_(span), unit_(GetContextMinUnit(context)) {}

  CJXQDFLR_FloatRange Find() {
    const ColumnTextLine* const first = FindFirst();
    // Asked even when no first line was found, since this call also moves next_to_ask_ forward.
    const ColumnTextLine* const last = FindLast();
    if (!first || !last) return {};
    const CJXQDFLR_FloatRange last_run = *RunOf(*last);
    // When both lines fill the span, neither an indent nor a short end marks a paragraph.
    if (FillsSpan(*RunOf(*first)) && FillsSpan(last_run)) return {};
    const CJXQ_WideString end = CollectLineItemsInSpan(*last, last_run);
    if (end.IsEmpty() || !IsSentenceEndChar(end.back())) return {};
    const CJXQDFLR_FloatRange extent = first->extent.United(last->extent);
    // The lines must also be one text in the span. As that takes two filled lines, a single line
    // is never a paragraph.
    return ApplyToLinesInSpan(context_, extent, span_).IsValid() ? extent : CJXQDFLR_FloatRange{};
  }
  // The next line for which the answer may be another: those between stand in the same paragraph.
  int NextToAsk() const { return next_to_ask_; }

 private:
  // The one stretch of text that the line has there; nothing when it is parted, or blank.
  std::optional<CJXQDFLR_FloatRange> RunOf(const ColumnTextLine& line) {
    const CJXQDFLR_RangeList runs = RangesMeeting(GetLinePieces(context_, context_.lines[line.index]), span_);
    if (runs.Count() != 1) return std::nullopt;
    return runs.Front();
  }
  float Indent(const CJXQDFLR_FloatRange& run) const { return run.lo - span_.lo; }
  float Shortness(const CJXQDFLR_FloatRange& run) const { return span_.hi - run.hi; }
  bool IsIndented(const CJXQDFLR_FloatRange& run) const {
    // With a unit of 10, indents from 10 to 28 count. FindFirst gives up on any deeper one.
    return Indent(run) >= unit_ && Indent(run) <= kMostIndent * unit_;
  }
  bool FillsSpan(const CJXQDFLR_FloatRange& run) const {
    return RangesWithinDistance(run, span_, unit_, Align::StartsAndEnds);
  }

  const ColumnTextLine* FindFirst() {
    const ColumnTextLine* first = nullptr;
    for (const ColumnTextLine* line = &start_; line && start_.index - line->index < kFarthestLine;
         line = NeighbourLine(context_, *line, Neighbour::kBefore)) {
      const std::optional<CJXQDFLR_FloatRange> run = RunOf(*line);
      if (!run || Indent(*run) > kMostIndent * unit_) return nullptr;
      if (line != &start_ && Shortness(*run) >= unit_) return first;  // the end of the paragraph above
      first = line;
      if (IsIndented(*run)) return first;
    }
    return first;
  }
  const ColumnTextLine* FindLast() {
    const ColumnTextLine* last = nullptr;
    for (const ColumnTextLine* line = &start_; line && line->index - start_.index < kFarthestLine;
         line = NeighbourLine(context_, *line, Neighbour::kAfter)) {
      const std::optional<CJXQDFLR_FloatRange> run = RunOf(*line);
      if (!run) return nullptr;
      // The start line is exempt, because it may be the indented first line of its own paragraph.
      if (line != &start_ && IsIndented(*run)) return last;  // the next paragraph
      const bool is_short = Shortness(*run) >= unit_;
      if (line != &start_ && !is_short && !FillsSpan(*run)) return nullptr;
      last = line;
      // Set for accepted lines only, so the line that ended the walk is still asked itself.
      next_to_ask_ = line->index + 1;
      if (is_short) return last;
    }
    return last;
  }

  static constexpr float kMostIndent = 2.8f;

  const ColumnContext& context_;
  const ColumnTextLine& start_;
  const CJXQDFLR_FloatRange span_;
  const float unit_;
  // Initialised from start_, so it must be declared after it.
  int next_to_ask_ = start_.index + 1;
};

}  // namespace

CJXQDFLR_FloatRange FindParagraphAcrossGap(const ColumnContext& context, const ColumnTextLine& line,
                                           const CJXQDFLR_FloatRange& span) {
  return line.index < 0 ? CJXQDFLR_FloatRange{} : ParagraphWalk(context, line, span).Find();
}

bool IsParagraphAcrossGap(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                          const CJXQDFLR_FloatRange& span) {
  // Starting at 0 also passes over lines with a negative index. The lines must come in rising
  // index order, or the skip would leave out some that were not covered.
  int next = 0;
  return std::ranges::any_of(lines, [&](const ColumnTextLine& line) {
    if (line.index < next) return false;
    ParagraphWalk walk(context, line, span);
    const bool is_found = walk.Find().IsValid();
    next = walk.NextToAsk();
    return is_found;
  });
}

// ---- Several lines

bool CanJoinLinesAcrossGap(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b) {
  if (a.profile.IsEmpty() || b.profile.IsEmpty()) return false;
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(a.extent, b.extent);
  if (gap.Length() > GetWideGapThreshold(context)) return false;
  // Lines written as a group need no further proof. Otherwise both must read on across their own
  // gaps, have no misaligned items and be aligned at the gap between them.
  return WereWrittenAsGroup(context, gap) ||
         (LineHasRObjSucInlineGap(context, b) && LineHasRObjSucInlineGap(context, a) &&
          !HasMisalignedLineItems(b) && !HasMisalignedLineItems(a) && IsRGapAlignedRelation(context, gap));
}

bool IsLineGapJoinable(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int above = IndexOfGapHolding(lines, gap);
  // A gap that was found has a line on either side, so `above + 1` is a valid index.
  return above >= 0 && CanJoinLinesAcrossGap(context, context.lines[above], context.lines[above + 1]);
}

CJXQDFLR_FloatRange ClipToPhraseSegments(const ColumnContext& context, const ColumnTextLine& line,
                                         const CJXQDFLR_FloatRange& span) {
  return RangeListSpanOverlapping(GetLinePhraseSegments(context, line), span);
}

CJXQDFLR_FloatRange ClipToLinePieces(const ColumnContext& context, const ColumnTextLine& line,
                                     const CJXQDFLR_FloatRange& span) {
  return RangeListSpanOverlapping(GetLinePieces(context, line), span);
}

CJXQDFLR_IntRange AreLinesJoinedInSpan(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                                       const CJXQDFLR_FloatRange& span, LineClip clip) {
  return RunJoiner(context, lines, clip).Join(span);
}

}  // namespace layout::ColumnSplit
