// Was the text on both sides of a gap between lines written as one?
//
// Two lines often do not tell. So ever longer runs of lines around the gap are tried: a column among others
// shows by pieces that were written one below the other, apart from what stands beside them.

#include <algorithm>
#include <cmath>

#include "base/limits.h"
#include "base/work_limits.h"
#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/trial_budget.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

using Lines = std::span<const ColumnTextLine>;

// What the longer trials may still spend, counted in line items. GroupSearch::Try draws on it
// through SpendOnTrial.
struct GroupBudget {
  base::WorkBudget left{base::limits::kGroupedItemsPerPage};
};

// Page objects of the items before, over and behind a stretch of the lines.
struct ObjectsAt {
  CJXQDFLR_IntRange before, inside, after;
};

// Each result is one range from the lowest to the highest index over the lines, so it can also
// take in objects that stand elsewhere. The callers therefore compare whole ranges by order and
// contact.
ObjectsAt ObjectsAround(Lines lines, const CJXQDFLR_FloatRange& span) {
  ObjectsAt objects;
  for (const ColumnTextLine& line : lines) {
    const IndicesAtSpan here = SplitLineItemIndicesBySpan(line, span);
    objects.before.Union(here.before);
    objects.inside.Union(here.across.Extent());
    objects.after.Union(here.after);
  }
  return objects;
}

// With something written between them.
bool Precedes(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) { return a.end < b.begin; }

// Whether what the lines have at `span` was written one below the other, with nothing from beside it.
bool IsWrittenDownwardsAt(const ColumnContext& context, Lines lines, const CJXQDFLR_FloatRange& span) {
  CJXQDFLR_IntRange above;
  bool has_pair = false;
  for (const ColumnTextLine& line : lines) {
    const IndicesAtSpan here = SplitLineItemIndicesBySpan(line, span);
    // A line with nothing at the span is skipped and does not break the chain; the next one is
    // compared with the last line that had something.
    if (here.across.IsEmpty()) continue;
    if (!AreAllJoinedByKnownGaps(context, here.across)) return false;
    const CJXQDFLR_IntRange inside = here.across.Extent();
    if (above.HasLength()) {
      // The piece must follow the one above it across a known gap, and neither side of its own
      // line may touch it in the writing order. The first line found is not tested against its
      // neighbours, as there is nothing above it yet.
      if (!AreRangesJoinedByKnownGap(context, above, inside) || DoIndexRangesMeet(here.before, inside) ||
          DoIndexRangesMeet(here.after, inside)) {
        return false;
      }
      has_pair = true;
    }
    above = inside;
  }
  // One line alone proves nothing, so at least one pair is needed.
  return has_pair;
}

// ---- Sentences

// Whether the last sentence has no end.
bool GoesOn(const CJXQ_WideString& text) { return !text.empty() && !IsSentenceEndChar(text.back()); }

// How a text begins, for a sentence that may run on into it.
struct SentenceStart {
  // first_end is the place of the first sentence end, or the length if there is none. "of it.
  // Then" gives 5 with a length of 11: it begins inside a sentence that ends. An empty text gives
  // 0 and 0, so it has no end and does not begin inside.
  explicit SentenceStart(const CJXQ_WideString& text)
      : length(text.size()), first_end(std::ranges::find_if(text, IsSentenceEndChar) - text.begin()) {}
  bool IsInside() const { return first_end > 0; }
  bool HasNoEnd() const { return first_end == length; }

  size_t length, first_end;
};

// The texts of the lines, joined over each of the columns.
std::vector<LineItem> JoinTexts(std::span<const ColumnTextLine> lines, const CJXQDFLR_RangeList& columns) {
  // One text for each column, in the same order. A column over which the lines have nothing keeps
  // an empty text.
  std::vector<LineItem> texts(columns.Count());
  for (const ColumnTextLine& line : lines) {
    for (int i = 0; i < columns.Count(); ++i) {
      LineItem& text = texts[i];
      for (const LineItem& item : ItemsOver(line, columns.At(i))) {
        text.index_range.Union(item.index_range);
        text.extent.Union(item.extent);
        // Nothing is put between the texts of two lines, so the last character seen by GoesOn is
        // that of the last item.
        text.text += item.text;
        // The first size comes from the first item that has one, the last size from the last item
        // whatever it holds.
        if (text.first_font_size < kEpsilon) text.first_font_size = item.first_font_size;
        text.last_font_size = item.last_font_size;
      }
    }
  }
  return texts;
}

// ---- One run of lines

class LineGroup {
 public:
  LineGroup(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& rows)
      : context_(context),
        gap_(gap),
        rows_(rows),
        unit_(GetContextMinUnit(context)),
        is_full_(context.edition() == Edition::Full),
        lines_(CollectLinesOverlappingSpan(context, rows)) {}

  // Ask this once for each object, because it adds to count_above_, above_ and below_. With fewer
  // than two columns just the sentences can tell. Otherwise the sentence across the gap, then each
  // column, then each gutter is tried, and the first yes ends it.
  bool IsOneText() {
    if (lines_.empty()) return false;
    for (const ColumnTextLine& line : lines_) {
      const bool lies_above = line.extent.hi > gap_.hi;
      count_above_ += lies_above;
      (lies_above ? above_ : below_).AddAll(GetLinePieces(context_, line));
    }
    columns_ = UniteRangeLists(above_, below_);
    if (columns_.Count() < 2) return DoesSomeSentenceGoOn();
    // Both extents must be set before the tests that follow, which all read them.
    extent_above_ = above_.Extent();
    extent_below_ = below_.Extent();
    if (DoesSentenceGoOn()) return true;
    for (int i = 0; i < columns_.Count(); ++i) {
      if (IsColumnWrittenOn(i)) return true;
    }
    for (const RangeGap& gutter : Gaps(columns_)) {
      if (IsGutterWrittenPast(gutter)) return true;
    }
    return false;
  }

 private:
  // The count works as a split point because the lines run from top to bottom, so those above the
  // gap come first.
  Lines LinesAbove() const { return lines_.first(count_above_); }
  Lines LinesBelow() const { return lines_.subspan(count_above_); }

  // Text beside each other that reads on from the upper lines to the lower ones.
  bool DoesSentenceGoOn() {
    // Overlapping extents mean that the texts stand below each other, which is not this case. A
    // large gap or lines without a common font also rule out a running sentence.
    if (RangesOverlap(extent_above_, extent_below_, Touching::DoesNotCount) ||
        IsLargeGapRelation(context_, gap_) || !IsSimilarFontRelation(context_, gap_)) {
      return false;
    }
    const CJXQDFLR_FloatRange both = extent_above_.United(extent_below_);
    const LineItem upper = JoinOver(LinesAbove(), both), lower = JoinOver(LinesBelow(), both);
    if (!AreRangesJoinableByGap(context_, upper.index_range, lower.index_range)) return false;
    const SentenceStart start(lower.text);
    // "The old" above and "oak fell. It" below pass: the upper text has no end, and the lower one
    // ends a sentence after its start. With "oak fell" the lower text never ends, and the answer
    // is no.
    return GoesOn(upper.text) && start.IsInside() && !start.HasNoEnd() &&
           AreLinesJoinedInSpan(context_, lines_, both).IsValid();
  }
  static LineItem JoinOver(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& span) {
    // A list of one span gives exactly one text, so front() is there. It is moved out into the
    // returned value before the vector goes.
    return std::move(JoinTexts(lines, CJXQDFLR_RangeList({span})).front());
  }

  // The same for texts that stand below each other.
  bool DoesSomeSentenceGoOn() {
    if (IsLargeGapRelation(context_, gap_) || !IsSimilarFontRelation(context_, gap_)) return false;
    const std::vector<LineItem> uppers = JoinTexts(LinesAbove(), above_);
    const std::vector<LineItem> lowers = JoinTexts(LinesBelow(), below_);
    // Pairs are made in order, and each lower text is used at most once. An upper text without a
    // partner leaves the place unchanged, so the next one searches from the same lower text.
    auto next = lowers.begin();
    for (const LineItem& upper : uppers) {
      const auto lower = std::find_if(next, lowers.end(), [&](const LineItem& candidate) {
        return RangesOverlap(upper.extent, candidate.extent) &&
               AreRangesJoinedByKnownGap(context_, upper.index_range, candidate.index_range);
      });
      if (lower == lowers.end()) continue;
      if (IsOneSentence(upper, *lower)) return true;
      next = lower + 1;
    }
    return false;
  }

  bool IsOneSentence(const LineItem& upper, const LineItem& lower) {
    const CJXQDFLR_FloatRange common = upper.extent.Intersection(lower.extent);
    // For a unit of 10 the two must share a width of at least 12, and the lines must be joined
    // within it.
    if (common.Length() < 1.2f * unit_ ||
        !AreLinesJoinedInSpan(context_, lines_, common, ClipToLinePieces).IsValid()) {
      return false;
    }
    const SentenceStart start(lower.text);
    const bool goes_on = GoesOn(upper.text), begins_inside = start.IsInside(), has_no_end = start.HasNoEnd();
    // The clearest case: an open sentence above that finds its end below. It is accepted before
    // the font sizes are compared, while the weaker signs after it need sizes less than 1 apart.
    if (goes_on && begins_inside && !has_no_end) return true;
    if (std::fabs(upper.last_font_size - lower.first_font_size) >= 1) return false;

    const float close = 0.2f * unit_;
    // Just one side suggests a running sentence: the upper text is open but the lower one has no
    // words before its first end, or the upper text is closed but the lower one holds an end
    // farther on.
    const bool is_one_open = goes_on ? !begins_inside : begins_inside && !has_no_end;
    // Such a weak sign needs support from the layout. For a unit of 10, starts or ends must agree
    // within 2, or the lower margins must differ by 12 to 25.
    if (is_one_open &&
        (RangesWithinDistance(upper.extent, lower.extent, close, Align::StartsOrEnds) ||
         GapWithinRange(upper.extent, lower.extent, {1.2f * unit_, 2.5f * unit_}, Margin::Lower))) {
      return true;
    }
    // No end below and an open text above, as in a list of short entries. This counts if the
    // starts line up and the upper text has no sentence end at all, or its last one is a colon.
    if (has_no_end && goes_on && RangesWithinDistance(upper.extent, lower.extent, close, Align::Starts)) {
      const auto last_end = std::find_if(upper.text.rbegin(), upper.text.rend(), IsSentenceEndChar);
      if (last_end == upper.text.rend() || IsBasicColonChar(*last_end)) return true;
    }
    // Longer texts that close with their first end were accepted earlier, so this now holds for a
    // lower text of a single end mark: first_end 0, length 1.
    return goes_on && start.first_end + 1 == start.length;
  }

  // Whether a column was written on from the upper lines to the lower ones, in whatever order it comes among
  // its neighbours.
  bool IsColumnWrittenOn(int index) {
    const CJXQDFLR_FloatRange column = columns_.At(index);
    const CJXQDFLR_FloatRange upper = RangeListSpanOverlapping(above_, column);
    const CJXQDFLR_FloatRange lower = RangeListSpanOverlapping(below_, column);
    // Both sides need text in the column, and its pieces must follow each other downwards. Without
    // that the order of the neighbours says nothing.
    if (!upper.HasLength() || !lower.HasLength() || !IsWrittenDownwardsAt(context_, lines_, column)) {
      return false;
    }
    if (RangesWithinDistance(upper, lower, 0.2f * unit_, Align::StartsOrEnds)) return true;

    const ObjectsAt objects = ObjectsAround(lines_, column);
    const CJXQDFLR_FloatRange gap_before = columns_.GapAt(index - 1), gap_after = columns_.GapAt(index);
    // The full edition asks whether a side's extent reaches over the gutters, any other edition
    // whether it reaches over the neighbouring columns.
    const CJXQDFLR_FloatRange before = is_full_ ? gap_before : columns_.At(index - 1);
    const CJXQDFLR_FloatRange after = is_full_ ? gap_after : columns_.At(index + 1);
    // Precedes asks for something written in between, so both directions can be false at once.
    // Objects 5 to 10 precede 20 to 30, but 5 to 20 do not.
    const bool follows_before = Precedes(objects.before, objects.inside);
    const bool precedes_before = Precedes(objects.inside, objects.before);
    const bool precedes_after = Precedes(objects.inside, objects.after);
    const bool follows_after = Precedes(objects.after, objects.inside);
    if ((extent_below_.Contains(before) && follows_before) ||
        (extent_above_.Contains(before) && precedes_before) ||
        (extent_above_.Contains(after) && precedes_after) ||
        (extent_below_.Contains(after) && follows_after)) {
      return true;
    }
    const CJXQDFLR_FloatRange from_before =
        is_full_ ? gap_before : CJXQDFLR_FloatRange{columns_.At(index - 1).lo, column.lo};
    // Here the order of writing is the reverse of the one accepted above. It counts just when the
    // column also reads on past the run, on the side named by the direction, and leaves that
    // gutter free.
    return (extent_below_.Contains(from_before) && precedes_before &&
            GoesOnWithout(column, Neighbour::kAfter, gap_before)) ||
           (extent_above_.Contains(gap_after) && follows_after &&
            GoesOnWithout(column, Neighbour::kBefore, gap_after)) ||
           (extent_above_.Contains(gap_before) && follows_before &&
            GoesOnWithout(column, Neighbour::kBefore, gap_before)) ||
           (extent_below_.Contains(gap_after) && precedes_after &&
            GoesOnWithout(column, Neighbour::kAfter, gap_after));
  }

  // Whether the column reads on beyond the lines, and leaves the gutter free.
  bool GoesOnWithout(const CJXQDFLR_FloatRange& column, Neighbour direction,
                     const CJXQDFLR_FloatRange& gutter) {
    // The search leaves the run at its end: from the last line downwards or from the first line
    // upwards. If no segment is found, the answer is no.
    const ColumnTextLine& from = direction == Neighbour::kAfter ? lines_.back() : lines_.front();
    const auto segment = FindLineSegmentSpan(context_, from, column, direction, IndexJoin::kKnownGap, 2);
    return segment && !segment->cross_extent.Contains(gutter);
  }

  // Whether a gutter goes on from the upper lines to the lower ones; or the text flows around its end.
  bool IsGutterWrittenPast(const RangeGap& gutter) {
    const bool is_above = extent_above_.Contains(gutter.range);
    const bool is_below = extent_below_.Contains(gutter.range);
    // A gutter that both sides have and that no line in the run crosses needs no look at the
    // writing order.
    if (is_above && is_below && IsGapCleanAcrossLines(context_, rows_, gutter.range)) return true;

    const ObjectsAt objects = ObjectsAround(lines_, gutter.range);
    // The order can be read just when there are objects on both sides of the gutter and their
    // index ranges stay apart.
    if (!objects.before.HasLength() || !objects.after.HasLength() ||
        DoIndexRangesMeet(objects.before, objects.after)) {
      return false;
    }
    const bool right_first = Precedes(objects.after, objects.before);
    const bool left_first = Precedes(objects.before, objects.after);
    // The gutter exists on one side of the gap, and the text on the other side lies wholly to its
    // left or right. With a gutter at 100 to 110 below and upper text at 0 to 90, the right part
    // must have been written first. For a gutter above, the orders are swapped.
    const auto stands_apart = [&](bool is_here, const CJXQDFLR_FloatRange& other, bool if_left,
                                  bool if_right) {
      return is_here && ((other.Less(gutter.range) && if_left) || (gutter.range.Less(other) && if_right));
    };
    if (!stands_apart(is_below, extent_above_, right_first, left_first) &&
        !stands_apart(is_above, extent_below_, left_first, right_first)) {
      return false;
    }

    CJXQDFLR_FloatRange walked;
    // By now the gutter is on one side of the gap only, since the other side's text lies wholly
    // beside it. The walk leaves the run on the side that has the gutter.
    const bool is_closed = is_below
                               ? WalkToLineOver(lines_.back(), Neighbour::kAfter, gutter.range, walked)
                               : WalkToLineOver(lines_.front(), Neighbour::kBefore, gutter.range, walked);
    // The closing line reaches across the gutter from its first text to its last, yet may still
    // leave it free. So the walked rows must not cover the gutter, and it must stay clean through
    // them and the run together.
    return is_closed && !BuildLineRangesInSpan(context_, walked).ContainsRange(gutter.range) &&
           IsGapCleanAcrossLines(context_, walked.United(rows_), gutter.range) &&
           (IsGapInFlow(context_, gap_, gutter.before, gutter.range) ||
            IsGapInFlow(context_, gap_, gutter.after, gutter.range));
  }

  bool WalkToLineOver(const ColumnTextLine& from, Neighbour direction, const CJXQDFLR_FloatRange& gutter,
                      CJXQDFLR_FloatRange& walked) {
    int count = 0;
    for (const ColumnTextLine* line = NeighbourLine(context_, from, direction); line && count < kFarthestLine;
         line = NeighbourLine(context_, *line, direction), ++count) {
      walked.Union(line->extent);
      // The line that reaches across is already part of `walked`. If the lines or the allowed
      // steps run out first, the answer is no.
      if (line->cross_extent.Contains(gutter)) return true;
    }
    return false;
  }

  const ColumnContext& context_;
  const CJXQDFLR_FloatRange gap_, rows_;
  const float unit_;
  const bool is_full_;
  const Lines lines_;
  int count_above_ = 0;
  CJXQDFLR_RangeList above_, below_, columns_;  // what the lines on each side cover, and both
  CJXQDFLR_FloatRange extent_above_, extent_below_;
};

// ---- Which lines?

int64_t CountItems(Lines lines) {
  int64_t count = 0;
  for (const ColumnTextLine& line : lines) count += std::ssize(line.items);
  return count;
}

class GroupSearch {
 public:
  GroupSearch(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) : context_(context), gap_(gap) {}

  // The runs grow step by step: the two nearest lines, then a longer run on one side with the
  // nearest line of the other, then both longer runs. The first run that reads as one text ends
  // the search.
  bool Find(int above) {
    const ColumnTextLine &upper = context_.lines[above], &lower = context_.lines[above + 1];
    if (Try(upper.extent.United(lower.extent))) return true;
    const CJXQDFLR_FloatRange run_above = FindFirstPlainLineBox(context_, upper, Neighbour::kBefore).extent;
    const CJXQDFLR_FloatRange run_below = FindFirstPlainLineBox(context_, lower, Neighbour::kAfter).extent;
    // Without a longer run on both sides there is nothing more to try.
    if (!run_above.IsValid() || !run_below.IsValid()) return false;
    const CJXQDFLR_FloatRange both = run_above.United(run_below);
    if (Try(run_above.United(lower.extent)) || Try(run_below.United(upper.extent)) || Try(both)) return true;

    // A column that only one side has may go on farther.
    const CJXQDFLR_RangeList text_above = BuildLineRangesInSpan(context_, run_above);
    const CJXQDFLR_RangeList text_below = BuildLineRangesInSpan(context_, run_below);
    const auto try_farther = [&](const CJXQDFLR_RangeList& columns, const ColumnTextLine& from,
                                 Neighbour direction, const CJXQDFLR_FloatRange& run) {
      CJXQDFLR_FloatRange reached;
      for (const CJXQDFLR_FloatRange& column : columns) {
        const auto segment = FindLineSegmentSpan(context_, from, column, direction, IndexJoin::kKnownGap, 2);
        if (segment) reached.Union(segment->extent);
      }
      // Rows already inside both runs would add no lines, so a trial is made just when some column
      // reaches beyond them.
      return reached.IsValid() && !both.Contains(reached) && Try(reached.United(run));
    };
    CJXQDFLR_RangeList beyond_upper = RangeListKeepUnmatched(text_below, text_above);
    CJXQDFLR_RangeList beyond_lower = RangeListKeepUnmatched(text_above, text_below);
    // The full edition looks for a column on the side that lacks it, the lite one on its own side.
    if (context_.edition() == Edition::Lite) std::swap(beyond_upper, beyond_lower);
    // Each search starts at the line next to the gap and goes across it. What it reaches is joined
    // with the run on the side it started from.
    return try_farther(beyond_upper, upper, Neighbour::kAfter, run_above) ||
           try_farther(beyond_lower, lower, Neighbour::kBefore, run_below);
  }

 private:
  // On a page with thousands of lines that read on, what the nearest two don't tell stays together at last.
  bool Try(const CJXQDFLR_FloatRange& rows) {
    // Rows tried before had answered no, or Find would have ended there, so they need no second
    // look.
    if (std::ranges::find(tried_, rows) != tried_.end()) return false;
    const Lines lines = CollectLinesOverlappingSpan(context_, rows);
    // The two nearest lines cost nothing. A longer run pays for each of its items, and once the
    // budget can't pay, the answer is yes.
    if (lines.size() > 2 && !SpendOnTrial<GroupBudget>(context_, CountItems(lines))) return true;
    tried_.push_back(rows);
    return LineGroup(context_, gap_, rows).IsOneText();
  }

  const ColumnContext& context_;
  const CJXQDFLR_FloatRange gap_;
  std::vector<CJXQDFLR_FloatRange> tried_;
};

}  // namespace

bool IsObjectGroup(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const int above = LineAbove(context, gap);
  // A negative index means that no pair of lines lies around the gap, and Find must not be called
  // with it.
  return above >= 0 && GroupSearch(context, gap).Find(above);
}

}  // namespace layout::ColumnSplit
