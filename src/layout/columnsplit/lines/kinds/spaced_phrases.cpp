/*
 * Decides which lines are one text although wide gaps break them into phrases. The first question
 * about an unsettled line starts a pass over all lines of the context, and the answers stay in
 * each line's kinds. In the pass a line must first fit by the lengths and gaps of its phrases, or
 * by those of a neighbour. Then the lines its pieces run on into are gathered, and the group is
 * refused if its gaps look like borders between columns of text. Groups that contradict each other
 * turn every answer to no.
 */
#include "layout/columnsplit/lines/kinds/spaced_phrases.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// The tests ask about blocks, whose filters may ask about lines again.
struct IsFindingSpacedPhrases {
  // Kept in the context, so it holds for every call made about the same context while a pass runs.
  bool now = false;
};

// Lines are judged in groups: those whose texts go on in each other. A group is accepted or refused as a
// whole.
class SpacedPhraseFinder {
 public:
  explicit SpacedPhraseFinder(const ColumnContext& context)
      : context_(context), fits_(context.lines.size()), is_punctuated_(context.lines.size()) {}

  void ClassifyContextLines() {
    for (const ColumnTextLine& line : context_.lines) {
      // Lines settled with an earlier group are not judged again, though a later group may still
      // take them in and reach another answer.
      if (line.kinds.IsKnown(LineKind::kSpacedPhrases)) continue;
      // A line that does not fit forms a group of its own and is answered no, without the cost of
      // gathering its surroundings.
      const std::span<const ColumnTextLine> group =
          FitsSpacedPhrases(line) ? GroupAround(line) : std::span<const ColumnTextLine>(&line, 1);
      // IsGroupAccepted reads pieces_, which GroupAround has just filled. The first condition
      // keeps it from running on the pieces of an earlier group when no group was gathered.
      const bool is_accepted = FitsSpacedPhrases(line) && IsGroupAccepted(group);
      for (const ColumnTextLine& member : group) {
        if (Answer(member, is_accepted && FitsSpacedPhrases(member))) continue;
        for (const ColumnTextLine& any : context_.lines) any.kinds.Set(LineKind::kSpacedPhrases, false);
        return;
      }
    }
  }

 private:
  // False when another group has found the contrary.
  static bool Answer(const ColumnTextLine& line, bool is_spaced) {
    if (line.kinds.IsKnown(LineKind::kSpacedPhrases) &&
        line.kinds.IsYes(LineKind::kSpacedPhrases) != is_spaced) {
      return false;
    }
    line.kinds.Set(LineKind::kSpacedPhrases, is_spaced);
    return true;
  }

  // ---- Groups

  std::span<const ColumnTextLine> GroupAround(const ColumnTextLine& line) {
    // The band grows until a whole round adds nothing. Each round takes the pieces of the present
    // band and follows each of them both ways; longer reach brings in new lines, whose pieces may
    // lead further still. When it stops, pieces_ belongs to the final band, which IsGroupAccepted
    // needs.
    CJXQDFLR_FloatRange band = line.extent;
    for (;;) {
      pieces_ = BuildLineRangesInSpan(context_, band);
      CJXQDFLR_FloatRange grown = band;
      for (const CJXQDFLR_FloatRange& piece : pieces_) {
        for (const Neighbour direction : {Neighbour::kBefore, Neighbour::kAfter}) {
          const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context_, grown);
          // When the budget is spent the band no longer grows, so the loop ends with the lines
          // found so far.
          if (lines.empty() || !context_.job().budget.Spend(std::ssize(lines))) continue;
          // The walk backwards starts at the last line of the band and the walk forwards at the
          // first, so each passes through the whole band before it leaves it.
          const ColumnTextLine& start = direction == Neighbour::kBefore ? lines.back() : lines.front();
          grown.Union(LinesOfPiece(start, piece, direction));
        }
      }
      if (band.Contains(grown)) return CollectLinesOverlappingSpan(context_, band);
      band = grown;
    }
  }

  // The last line that a walk from this one can reach.
  const ColumnTextLine& FarthestLine(const ColumnTextLine& line, Neighbour direction) const {
    constexpr int kReach = kFarthestLine - 1;
    const int farthest = line.index + (direction == Neighbour::kAfter ? kReach : -kReach);
    // Near the ends of the context the reach is cut to the first or last line.
    return context_.lines[std::clamp(farthest, 0, static_cast<int>(context_.lines.size()) - 1)];
  }

  CJXQDFLR_FloatRange LinesOfPiece(const ColumnTextLine& line, const CJXQDFLR_FloatRange& piece,
                                   Neighbour direction) {
    const std::optional<LineSegment> segment =
        FindLineSegmentSpan(context_, line, piece, direction, IndexJoin::kKnownGap);
    return segment ? segment->extent : CJXQDFLR_FloatRange();
  }

  bool IsGroupAccepted(std::span<const ColumnTextLine> group) {
    const CJXQDFLR_RangeList pieces = pieces_;
    // Members that do not fit have no say here. One fitting member with covered gaps or a
    // punctuated break is enough to refuse the group.
    return std::ranges::all_of(group, [&](const ColumnTextLine& line) {
      return !FitsSpacedPhrases(line) ||
             (!AreItsGapsCovered(line, pieces) && !HasPunctuatedColumnBreak(line));
    });
  }

  // Whether other lines of the group have text where this one has gaps.
  bool AreItsGapsCovered(const ColumnTextLine& line, const CJXQDFLR_RangeList& pieces) {
    if (pieces.GapCount() == 0) return false;
    // The stricter of the two measures holds: at font size 10 and character width 5 it is the
    // lesser of 2 and 1.75.
    const float tolerance = std::min(0.2f * line.font_size, 0.35f * line.char_width);
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line);
    int covered = 0;
    for (const RangeGap& gap : Gaps(phrases)) covered += RangeNearList(gap.range, pieces, tolerance);
    // More than half of the gaps must be covered. Of three gaps two are enough, but of two gaps
    // one is not.
    return covered > 0.5f * phrases.GapCount();
  }

  // Columns of text have sentences in them.
  bool HasPunctuatedColumnBreak(const ColumnTextLine& line) {
    const CJXQDFLR_RangeList own = GetLinePieces(context_, line);
    if (own.Count() == 1) return false;
    // In this mode a line of more than one piece is taken as columns outright, with no search for
    // punctuation.
    if (context_.edition() == Edition::Lite && context_.job().options.lite_mode == LiteMode::kTextOnly)
      return true;

    const ColumnTextLine& first = FarthestLine(line, Neighbour::kBefore);
    const ColumnTextLine& last = FarthestLine(line, Neighbour::kAfter);
    // A cheap way out: if no line within reach has punctuation, the walks below are not needed.
    // The span relies on first and last being elements of the same list of lines.
    if (!IsAnyPunctuated(std::span(&first, &last + 1))) return false;

    CJXQDFLR_FloatRange band;
    for (const CJXQDFLR_FloatRange& piece : own) {
      for (const Neighbour direction : {Neighbour::kBefore, Neighbour::kAfter}) {
        // A walk is skipped once the band already takes in the farthest line it could reach.
        if (!band.Contains((direction == Neighbour::kBefore ? first : last).extent))
          band.Union(LinesOfPiece(line, piece, direction));
      }
    }
    // Lines of the same columns tend to yield the same band, so the last result is reused for
    // them.
    if (band != punctuation_band_) {
      punctuation_band_ = band;
      has_punctuation_ = HasPunctuatedBreakIn(band);
    }
    return has_punctuation_;
  }

  bool HasPunctuatedBreakIn(const CJXQDFLR_FloatRange& band) {
    const CJXQDFLR_RangeList columns = BuildLineRangesInSpan(context_, band);
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context_, band);
    if (!IsAnyPunctuated(lines)) return false;
    const auto has_punctuation = [&](const LineGapPair& pair) {
      // The kept answer for the whole line is asked first, and the texts on both sides of the gap
      // are looked at only if it is yes.
      return IsPunctuated(*pair.line) && (IsCjkClosingOrSeparatorText(pair.Left().text) ||
                                          IsCjkClosingOrSeparatorText(pair.Right().text));
    };
    for (const RangeGap& gap : Gaps(columns)) {
      // Running out of budget counts as a punctuated break, so the group is refused rather than
      // accepted untested.
      if (!context_.job().budget.Spend(std::ssize(lines))) return true;
      const LineGapPairs breaks =
          CollectLineGapsAtProbe(context_, gap.range, gap.before.United(gap.after), band);
      // One line with a gap here proves no column. At least two must break at this place, and one
      // of them must have punctuation next to the gap.
      if (breaks.size() >= 2 && std::ranges::any_of(breaks, has_punctuation)) return true;
    }
    return false;
  }

  // Each line of a long column asks about all the others.
  bool IsPunctuated(const ColumnTextLine& line) {
    std::optional<bool>& known = is_punctuated_[line.index];
    if (!known) {
      known = std::ranges::any_of(
          line.items, [](const LineItem& item) { return IsCjkClosingOrSeparatorText(item.text); });
    }
    return *known;
  }
  bool IsAnyPunctuated(std::span<const ColumnTextLine> lines) {
    return std::ranges::any_of(lines, [&](const ColumnTextLine& line) { return IsPunctuated(line); });
  }

  // ---- Lines

  bool FitsSpacedPhrases(const ColumnTextLine& line) {
    std::optional<bool>& fits = fits_[line.index];
    // The cheaper source of evidence is the line itself; a neighbour is asked only if the line's
    // own phrases do not decide.
    if (!fits) fits = HasSpacedPhrases(line) || IsSinglePhraseBesideSpacedOnes(line);
    return *fits;
  }

  bool HasSpacedPhrases(const ColumnTextLine& line) {
    // A contents line needs no test of its phrases, neither of their number nor of their lengths.
    if (IsContentsLine(context_, line)) return true;
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line);
    return phrases.Count() >= 2 && (HasEvenPhraseLayout(line, phrases) || HasShortEvenPhrases(line, phrases));
  }

  bool HasEvenPhraseLayout(const ColumnTextLine& line, const CJXQDFLR_RangeList& phrases) {
    const float short_text = GetGapLimitByType(line.font_size, ShortText::kUsual);
    const float wide = GetSizeScaledGapLimit(line.font_size);
    // Of two phrases at least one must be short. The loop below has nothing to look at in that
    // case, since neither is an inner one.
    if (phrases.Count() == 2 && phrases.ExtremeLength(Extreme::kSmallest) > short_text) return false;
    // Only inner phrases must be short, with wide gaps on both sides; the first and last may have
    // any length. With four phrases this looks at the second and third, and so at all three gaps.
    for (int i = 1; i + 1 < phrases.Count(); ++i) {
      if (phrases.At(i).Length() > short_text || phrases.GapAt(i - 1).Length() < wide ||
          phrases.GapAt(i).Length() < wide) {
        return false;
      }
    }
    return NeighbourAllowsSpacing(line, phrases, Neighbour::kBefore, short_text) &&
           NeighbourAllowsSpacing(line, phrases, Neighbour::kAfter, short_text);
  }

  // False when the two lines show the columns of a text.
  bool NeighbourAllowsSpacing(const ColumnTextLine& line, const CJXQDFLR_RangeList& phrases, Neighbour side,
                              float short_text) {
    const ColumnTextLine* other = NeighbourLine(context_, line, side);
    // A missing neighbour is no evidence against the line, nor is one already accepted.
    if (!other || other->kinds.IsYes(LineKind::kSpacedPhrases)) return true;
    const CJXQDFLR_RangeList& others = GetLinePhraseSegments(context_, *other);
    // Only a neighbour whose phrases are all long can stand for columns of text; if they also
    // share edges with this line's phrases, the line is refused.
    if (others.ExtremeLength(Extreme::kSmallest) < short_text) return true;
    if (RangeListsMatchAll(others, phrases, 0.3f * line.font_size, Align::StartsOrEnds)) return false;

    const ColumnBlock* band = FindSingleBlockOverlapping(context_, line.extent, Axis::Y);
    const ColumnBlock* other_band = FindSingleBlockOverlapping(context_, other->extent, Axis::Y);
    if (!band || !other_band) return true;
    const CJXQDFLR_RangeList both = UniteRangeLists(others, phrases);
    return std::ranges::none_of(Gaps(both), [&](const RangeGap& gap) {
      // The gap must lie within both lines. Empty space beside the end of a shorter line is no gap
      // between columns.
      return line.cross_extent.Contains(gap.range) && other->cross_extent.Contains(gap.range) &&
             IsRowWiseReadingAcrossSpan(context_, *band, *other_band, gap.range);
    });
  }

  // All gaps must be wide, but a few phrases may be long. Of five phrases four short ones are
  // enough, since 4 reaches 0.8 * 5; of four all must be short, since 3 is less than 3.2.
  static bool HasShortEvenPhrases(const ColumnTextLine& line, const CJXQDFLR_RangeList& phrases) {
    if (phrases.ExtremeGap(Extreme::kSmallest) < GetSizeScaledGapLimit(line.font_size)) return false;
    const float short_text = GetGapLimitByType(line.font_size, ShortText::kLoose);
    const auto is_short = [&](const CJXQDFLR_FloatRange& phrase) { return phrase.Length() < short_text; };
    return std::ranges::count_if(phrases.Stored(), is_short) + kEpsilon > 0.8f * phrases.Count();
  }

  // A lone phrase has no gaps to judge, so it borrows the evidence of a line directly before or
  // after it, as the last name under rows of names would.
  bool IsSinglePhraseBesideSpacedOnes(const ColumnTextLine& line) {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line);
    if (phrases.Count() != 1 ||
        phrases.At(0).Length() > GetGapLimitByType(line.font_size, ShortText::kLoose)) {
      return false;
    }
    for (const Neighbour side : {Neighbour::kBefore, Neighbour::kAfter}) {
      const ColumnTextLine* other = NeighbourLine(context_, line, side);
      if (!other) continue;
      const float size = other->font_size;
      const float tolerance =
          std::max(GetScaledGapTolerance(line.font_size, GapTolerance::kWide), 0.65f * size);
      // The neighbour must have spaced phrases of its own. Asking FitsSpacedPhrases instead would
      // let two lone phrases ask about each other without end.
      if (HasSpacedPhrases(*other) &&
          !HasUnmatchedGap(other->item_ranges, phrases, GetSizeScaledGapLimit(size), 1.5f * size,
                           tolerance) &&
          RangeListsMatchAll(phrases, other->item_ranges, 0.3f * size, Align::StartsOrEnds)) {
        return true;
      }
    }
    return false;
  }

  const ColumnContext& context_;
  std::vector<std::optional<bool>> fits_;  // by line
  CJXQDFLR_RangeList pieces_;              // of the last group, along its lines
  CJXQDFLR_FloatRange punctuation_band_;   // the last that was looked at
  bool has_punctuation_ = false;
  std::vector<std::optional<bool>> is_punctuated_;  // by line
};

}  // namespace

bool IsDispersePhraseLine(const ColumnContext& context, const ColumnTextLine& line) {
  if (line.index < 0) return false;  // part of a line
  if (!line.kinds.IsKnown(LineKind::kSpacedPhrases)) {
    bool& is_running = context.Keep<IsFindingSpacedPhrases>().now;
    // A question from within the pass is answered no but not stored, so the pass can still settle
    // the line itself.
    if (is_running) return false;
    is_running = true;
    // The finder and what it remembers last for this pass only. Afterwards every line of the
    // context has an answer, so the next question does not start another pass.
    SpacedPhraseFinder(context).ClassifyContextLines();
    is_running = false;
  }
  return line.kinds.IsYes(LineKind::kSpacedPhrases);
}

// All lines are cleared together, because a pass skips known lines, and old answers left among
// them could clash with new groups and turn everything to no.
void ForgetDispersePhraseLines(const ColumnContext& context) {
  for (const ColumnTextLine& line : context.lines) line.kinds.Forget(LineKind::kSpacedPhrases);
}

}  // namespace layout::ColumnSplit
