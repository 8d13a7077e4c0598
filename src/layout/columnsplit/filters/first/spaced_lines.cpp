// Blanks inside lines of text that look like gutters: names and labels spread to one width, a label's colon,
// dates, numbers, brackets, titles set wide.
//
//   Anna      Ben      Carla            Date:   3 May 2021
//   Dorothea  Emil     Fay              Place:  Rome
//
// For each gap the breaks that lines have there are collected. The reasons in `kReasons` judge them all at
// once.

#include <algorithm>
#include <set>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/inline_gap_checks.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/spaced_phrases.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/phrase_segments.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

// It has the form that BreaksAtGap::Share() takes, so DelimiterShare() can count with it.
bool IsDelimitedPair(const ColumnContext& region, const LineGapPair& pair) {
  return TestInlineGap(region, pair, SpaceKind::kPartsTexts);
}

// What the lines have at the gap under test.
struct BreaksAtGap {
  // Gathers the counts once, so that the reasons can compare them without going through the lines
  // again. It keeps a reference to the gap and must not outlive it.
  BreaksAtGap(const Gap& gap, float unit) : gap(gap), unit(unit), width(gap.Width()) {
    const ColumnContext& region = gap.Region();
    LineBreaks breaks = CollectFirstLineGapsAtProbe(region, gap.Range(), gap.RowsAcross());
    // The share is read while `breaks` still holds its pairs, which are moved out below.
    line_share = breaks.Share();
    lines = breaks.lines;
    pairs = std::move(breaks.pairs);
    for (const LineGapPair& pair : pairs) {
      if (IsBracketOrDigitBreak(region, pair)) {
        ++brackets;
        // The limit follows the font of the line, not the unit of the region: at 12 points a blank
        // below 18 is narrow.
        narrow_brackets += pair.Range().Length() < 1.5f * pair.line->font_size;
      }
      // This looks at the end of the text on the left. Each test adds 0 or 1, so a pair with
      // enclosing signs on both sides still counts once in `enclosures`.
      colons += IsBasicColonChar(pair.Left().LastChar());
      joined += IsPairJoinedByKnownGap(region, pair);
      enclosures += IsClosePunctuation(pair.Left().LastChar()) || IsOpenPunctuation(pair.Right().FirstChar());
    }
    near_share = PairsNearGapShare(pairs, gap.Range(), 0.3f * unit);
  }

  int Count() const { return static_cast<int>(pairs.size()); }
  float Share(LineGapTest test) const { return GetMatchingSegmentRatio(gap.Region(), pairs, test).Share(); }
  float DelimiterShare() const { return Share(IsDelimitedPair); }
  // With equal widths this is the block before the gap. Wider() compares addresses and not widths,
  // so the two never return the same block.
  const ColumnBlock& Narrower() const {
    return gap.After().extent.Length() < gap.Before().extent.Length() ? gap.After() : gap.Before();
  }
  const ColumnBlock& Wider() const { return &Narrower() == &gap.Before() ? gap.After() : gap.Before(); }

  const Gap& gap;
  const float unit;
  const float width;
  std::span<const ColumnTextLine> lines;
  LineGapPairs pairs;
  float line_share;  // of the lines that break there
  float near_share;  // of the texts that come near the gap

  // How many of the pairs have that at the gap
  int brackets = 0, narrow_brackets = 0, colons = 0, joined = 0, enclosures = 0;
};

// The digits in running text: their blanks differ from those of the other lines.
bool IsInlineDigitBreakGap(const BreaksAtGap& breaks) {
  const ColumnContext& region = breaks.gap.Region();
  CJXQDFLR_FloatRange widest_digit, narrowest_other, left, right, rows;
  for (const LineGapPair& pair : breaks.pairs) {
    const CJXQDFLR_FloatRange space = pair.Range();
    // The comparison binds before the `&&`: exactly one side must be such a character, and the
    // pair must be joined as well. A pair with such characters on both sides goes to the others.
    if (IsPunctuationOrEnclosedNumberChar(pair.Left().LastChar()) !=
            IsPunctuationOrEnclosedNumberChar(pair.Right().FirstChar()) &&
        IsPairJoinedByKnownGap(region, pair)) {
      // The negated comparison also takes the blank when the length so far is NaN, where a plain
      // `>` would be false. The same holds for the narrowest blank below.
      if (!(space.Length() <= widest_digit.Length())) widest_digit = space;
    } else if (!(space.Length() >= narrowest_other.Length())) {
      narrowest_other = space;
    }
    left.Union(pair.Left().extent);
    right.Union(pair.Right().extent);
    rows.Union(pair.line->extent);
  }
  // The comparison needs a blank of each kind, and the widest one at a digit may not exceed the
  // unit.
  if (!widest_digit.HasLength() || !narrowest_other.HasLength() || widest_digit.Length() > breaks.unit) {
    return false;
  }
  // Either too few pairs are joined, as with 2 of 4, or the two kinds of blanks differ too much to
  // be merged. With 3 of 4 joined the first test fails and the blanks decide.
  if (breaks.joined < 0.75f * breaks.Count() ||
      !RangesMergeableWithGap(widest_digit, narrowest_other, breaks.unit, 0.5f)) {
    return true;
  }
  // At least three quarters are joined here and there is a pair of each kind, so fewer than three
  // joined means exactly two pairs, both joined. That is too few to judge edges by, and the
  // distance of the blanks decides instead.
  if (breaks.joined < 3) {
    const float near = IsContextHorizontal(region) ? 17 : 16;
    return RangesWithinDistance(widest_digit, narrowest_other, near, Align::StartsOrEnds);
  }
  const auto in_line = [&](const CJXQDFLR_FloatRange& texts, Align edge) {
    return LineEdgeAlignRatio(region, texts, rows, edge, 0.2f * breaks.unit).Share();
  };
  // Straight edges on either side speak for a real column, so both shares must stay below the
  // limit.
  return in_line(left, Align::Ends) < 0.67f && in_line(right, Align::Starts) < 0.67f;
}

// The last line stands apart, and is in line with the one before it on neither side: a signature, a date.
bool IsDetachedLastLineBreak(const BreaksAtGap& breaks) {
  const LineGapPairs& pairs = breaks.pairs;
  // Two pairs are needed for a line before the last, and the second test makes sure that `lines`
  // has two entries as well, which the index below relies on.
  if (pairs.size() < 2 || breaks.lines.size() < pairs.size()) return false;
  const ColumnTextLine &last = *pairs.back().line, &before = *pairs[pairs.size() - 2].line;
  const float size = last.font_size;
  // The distance is taken from the last but one of all lines, not from the last but one that
  // breaks at the gap.
  const float distance = std::fabs(breaks.lines[breaks.lines.size() - 2].extent.lo - last.extent.lo);
  // The last line must break at the gap itself, with a modest blank and a short text on one side.
  // At a font size of 10 the blank may be up to 15 wide and the shorter text up to 40.
  if (distance < GetWideGapThreshold(breaks.gap.Region()) ||
      !breaks.lines.back().extent.Intersects(last.extent) || pairs.back().Range().Length() > 1.5f * size ||
      std::min(pairs.back().Left().extent.Length(), pairs.back().Right().extent.Length()) > 4 * size) {
    return false;
  }
  const CJXQDFLR_FloatRange a = before.profile.Extent(), b = last.profile.Extent();
  // Sides count as in line when both ends fall into the widened common part. At size 10, lines at
  // 0 to 100 and 3 to 40 give -2 to 45, which holds 0 and 3, so they align at the start and the
  // line is not detached.
  const CJXQDFLR_FloatRange common = a.Intersection(b).Inflated(0.5f * size, 0.5f * size);
  return !(common.ContainsValue(a.lo) && common.ContainsValue(b.lo)) &&
         !(common.ContainsValue(a.hi) && common.ContainsValue(b.hi));
}

// What holds for all gaps of a run.
class SpacedLines {
 public:
  // `unit_` is computed from `region_`, so `region_` must stay declared before it.
  explicit SpacedLines(GapRun& run) : run_(run), region_(run.Region()), unit_(GetContextMinUnit(region_)) {}

  // True closes the gap. Gaps whose lines do not align are left open without a look at their
  // breaks.
  bool operator()(const Gap& gap) {
    if (!gap.LinesAlign()) return false;
    const BreaksAtGap breaks(gap, unit_);
    // Without pairs there is nothing to judge, and a reason that asks for all pairs would hold by
    // default. In the Full edition a single joined pair with a delimiter also keeps its gap.
    if (breaks.pairs.empty() || (run_.edition() == Edition::Full && breaks.Count() == 1 &&
                                 breaks.joined == 1 && breaks.DelimiterShare() > 0)) {
      return false;
    }
    if (AnyOf(region_.job(), kReasons, *this, breaks)) return true;
    // Reached only when no reason closes the gap. Gap i lies between blocks i and i + 1, so both
    // of its neighbours are marked.
    if (region_.in_table_cell && DoesPartSections(breaks)) {
      run_.EditBlocks()[gap.Index()].marks_section = run_.EditBlocks()[gap.Index() + 1].marks_section = true;
    }
    return false;
  }

 private:
  // The size must match the number of rows in the definition below, so a new reason needs it
  // raised.
  static const Rule<bool(SpacedLines&, const BreaksAtGap&)> kReasons[15];

  // Worked out on first use and kept for the whole run. The answer thus rests on the ranges and
  // blocks as they are at that first call.
  bool IsColumnOfSeveral() {
    if (!is_column_) is_column_ = FollowsParentColumns(region_, run_.Ranges(), run_.Blocks(), /*loose=*/true);
    return *is_column_;
  }

  // ---- Brackets, digits and signs at the gap

  bool IsBetweenBrackets(const BreaksAtGap& breaks) {
    const bool is_full = run_.edition() == Edition::Full;
    const int count = breaks.Count();
    // More than 60 percent of the pairs must have a bracket or digit: 4 of 6 pass, 3 of 6 do not.
    // The header keys are looked up only if an enclosing sign, or outside the Full edition a
    // colon, is there.
    if (breaks.brackets <= 0.6f * count || breaks.width >= 1.5f * unit_ ||
        ((is_full ? breaks.enclosures : breaks.colons) > 0 &&
         IsInHeaderKeyRange(region_, breaks.gap.RowsAcross(), breaks.gap.Range()))) {
      return false;
    }
    // With all pairs joined, the gap closes at once unless the enclosing signs (colons outside the
    // Full edition) are as many as the brackets. The Full edition also wants at least one narrow
    // blank.
    if (breaks.joined == count && (is_full ? breaks.enclosures : breaks.colons) != breaks.brackets &&
        (!is_full || breaks.narrow_brackets > 0)) {
      return true;
    }
    const MatchCount wide = CountLinePairsPassing(
        region_, breaks.gap.Range(), breaks.gap.RowsAcross(),
        [&](const CJXQDFLR_FloatRange& space) { return space.Length() > 1.5f * unit_; });
    // Otherwise wide blanks must stay below half the number of pairs, and the Full edition further
    // demands few delimiters and no IsDiffWMBlock() on either side.
    return wide.matched < 0.5f * count &&
           (!is_full || (breaks.DelimiterShare() < 0.5f && !IsDiffWMBlock(region_, breaks.gap.Before()) &&
                         !IsDiffWMBlock(region_, breaks.gap.After())));
  }

  // Takes the case that IsBetweenBrackets() does not close at once in the Full edition: all pairs
  // joined and as many enclosing signs as brackets.
  bool IsBesideEnclosedText(const BreaksAtGap& breaks) {
    const int count = breaks.Count();
    if (breaks.brackets <= 0.6f * count || breaks.joined != count || breaks.enclosures != breaks.brackets ||
        IsColumnOfSeveral()) {
      return false;
    }
    // Either the gap is narrow with few delimiters, or each pair has its bracket and passes the
    // tail test. The epsilon lets a share just under 1 through when rounding has lowered it.
    return (breaks.width < 1.5f * unit_ && breaks.DelimiterShare() < 0.5f) ||
           (breaks.brackets == count && breaks.Share(IsBracketedTailWithoutDelmGap) + kEpsilon > 1);
  }

  bool IsLoneBracket(const BreaksAtGap& breaks) {
    // One break says little by itself, so the line share must show that a good part of the other
    // lines does not break here.
    return breaks.brackets > 0 && breaks.width < 1.5f * unit_ && breaks.Count() == 1 &&
           breaks.line_share < 0.6f && breaks.joined == 1 && breaks.DelimiterShare() < 0.5f;
  }

  // ---- "Name:   Ann"

  bool IsBehindColons(const BreaksAtGap& breaks) {
    // With three pairs two colons are enough, as 2 > 1.8. If the gap is 2.5 units or wider, two of
    // the three must also be joined, as 2 > 1.98.
    const int count = breaks.Count();
    return breaks.colons > 0.6f * count && !IsColumnOfSeveral() &&
           (breaks.width < 2.5f * unit_ || breaks.joined > 0.66f * count);
  }

  bool IsBehindSomeColons(const BreaksAtGap& breaks) {
    const int count = breaks.Count();
    if (breaks.colons == 0 || IsColumnOfSeveral()) return false;
    // One colon is enough here, so the joins must make up for it. One or two pairs must all be
    // joined. Of three pairs all three are needed, since 2 is not above 2.01, and then few texts
    // may come near the gap and the block after it may not have straight edges.
    return (breaks.joined == count && count < 3) ||
           (breaks.joined > 0.67f * count && breaks.near_share < 0.66f &&
            LineEdgeAlignRatio(region_, breaks.gap.After().extent, breaks.gap.RowsAcross(),
                               Align::StartsOrEnds, 0.25f * unit_)
                    .Share() < 0.66f);
  }

  // ---- Names

  bool IsBehindSurnames(const BreaksAtGap& breaks) {
    // At least two pairs are needed, since a single line may end in such a character by chance.
    // The blank is measured against the font of the sign just before it.
    return !IsColumnOfSeveral() && breaks.Count() >= 2 && breaks.near_share + kEpsilon >= 1 &&
           std::ranges::all_of(breaks.pairs, [](const LineGapPair& pair) {
             return pair.Range().Length() <= 2 * pair.Left().last_font_size &&
                    IsCommonSurnameChar(pair.Left().LastChar());
           });
  }

  // Two signs spread to the width of a longer label, or a name over two or three columns.
  bool IsSpacedNameOrLabelGap(const BreaksAtGap& breaks) {
    if (breaks.near_share < 1 || IsColumnOfSeveral()) return false;
    const bool is_narrow = breaks.Narrower().extent.Length() < 3 * unit_;
    CJXQDFLR_FloatRange left_ends, right_starts;
    int labels = 0, surnames = 0, colons = 0, joinable = 0;
    for (const LineGapPair& pair : breaks.pairs) {
      const LineItem &left = pair.Left(), &right = pair.Right();
      // One pair from a thicker line rejects the whole gap, whatever has been counted so far.
      if (!LineIsOneLineThick(region_, *pair.line)) return false;
      left_ends.AddValue(left.extent.hi);
      right_starts.AddValue(right.extent.lo);
      // The signs on both sides of the blank are put together and looked up as one word of two
      // characters, as if the blank were not there.
      const char16_t characters[] = {left.LastChar(), right.FirstChar()};
      labels +=
          IsPairJoinedByKnownGap(region_, pair) && MatchesFieldLabelWord({characters, 2}, run_.edition());
      surnames += IsCommonSurnameChar(left.LastChar());
      // The two counts below are only for short texts: the narrower block must be under 3 units
      // and the left text at most 1.2. For other pairs they stay at 0, and the tests built on them
      // fail.
      if (!is_narrow || left.extent.Length() > 1.2f * unit_) continue;
      // Here the colon ends the text on the right, as when a label is spread and its last part
      // carries the colon. `breaks.colons` looks at the left text instead.
      colons += IsBasicColonChar(right.LastChar());
      joinable += right.extent.Length() < 1.2f * unit_ &&
                  AreRangesJoinableByGap(region_, left.index_range, right.index_range);
    }

    const bool is_full = run_.edition() == Edition::Full;
    const int count = breaks.Count();
    // The spread of the values measures alignment. With a unit of 10, ends at 50, 51 and 50.5
    // spread by 1, which is below 2. A single pair has no spread and so aligns on both sides.
    const bool ends_align = left_ends.Length() < 0.2f * unit_,
               starts_align = right_starts.Length() < 0.2f * unit_;
    if (breaks.width < 2.5f * unit_ && colons > 0.5f * count) return true;
    if ((ends_align || starts_align) && labels > 0) return true;
    // As a single pair always aligns, it counts only in the Full edition. Others need a second
    // pair as evidence.
    if (ends_align && starts_align && (is_full || count > 1) &&
        (breaks.width < 0.5f * unit_ || joinable > 0.5f * count)) {
      return true;
    }
    if (!is_full || breaks.joined != count || breaks.width >= 2.5f * unit_) return false;
    const int gap = breaks.gap.Index();
    if (ends_align && surnames == count) {
      // Noted for the gap that follows, which may lie behind the second sign of the same name.
      if (joinable > 0 || starts_align) name_gaps_.insert(gap);
      return true;
    }
    // Closes gap 1 if gap 0 was noted as a name gap and the block between them is about one sign
    // wide. This works only if the gaps are judged in ascending order.
    return starts_align && breaks.gap.Before().extent.Length() < 1.2f * unit_ && name_gaps_.contains(gap - 1);
  }

  // ---- Phrases far apart

  bool HasUnmatchedSpacedLines(const BreaksAtGap& breaks) {
    if (!region_.single_line_bands || IsColumnOfSeveral()) return false;
    for (size_t i = 1; i < breaks.lines.size(); ++i) {
      const ColumnTextLine &a = breaks.lines[i - 1], &b = breaks.lines[i];
      // Only neighbouring lines are compared. The match is asked in both directions, because gaps
      // of one line may all be found in the other while that one has more.
      if (IsDispersePhraseLine(region_, a) && IsDispersePhraseLine(region_, b) &&
          (!AreWideLineGapsMatched(region_, a, b) || !AreWideLineGapsMatched(region_, b, a))) {
        return true;
      }
    }
    return false;
  }

  // A line of short phrases has gaps that are none of the region's.
  bool HasStrayPhraseGap(const BreaksAtGap& breaks) {
    if (!region_.single_line_bands || IsColumnOfSeveral()) return false;
    const Gap& gap = breaks.gap;
    const float size = gap.FontSize(), longest = GetGapLimitByType(size, ShortText::kLoose);
    // Besides a stray line, two things must be absent: a long narrower block that most texts come
    // near to, and pairs with delimiters.
    if (!HasStrayLine(breaks, size, longest) ||
        (breaks.Narrower().extent.Length() > longest && breaks.near_share > 0.7f) ||
        breaks.DelimiterShare() > 0) {
      return false;
    }
    const TableRows rows = ReadTableRows(region_, breaks.lines);
    // Lines that do not read as table rows need no more proof. If they do, one of their column
    // gaps must lie near the crossing block profile, within a tenth of the font size but at least
    // 0.5: 1.2 at size 12, and 0.5 at size 4.
    if (rows.share <= 0.67f) return true;
    return RangeListAnyGapNear(rows.columns,
                               BuildOverlappingBlockProfile(region_, GetBlocksSpan(run_.Blocks()), Axis::Y),
                               std::max(0.1f * size, 0.5f));
  }

  bool HasStrayLine(const BreaksAtGap& breaks, float size, float longest) {
    for (const ColumnTextLine& line : breaks.lines) {
      if (line.item_ranges.GapCount() < 2 || !line.cross_extent.Contains(breaks.gap.Range())) continue;
      // A phrase that is too long ends the search in the Lite edition, even if a later line would
      // qualify. Otherwise only this line is passed over.
      if (GetLinePhraseSegments(region_, line).ExtremeLength(Extreme::kLargest) > longest) {
        if (run_.edition() == Edition::Lite) return false;
      } else if (LineHasRObjSucInlineGap(region_, line) && HasStrayGap(line, size)) {
        return true;
      }
    }
    return false;
  }

  bool HasStrayGap(const ColumnTextLine& line, float size) {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(region_, line);
    const float longest_here = phrases.ExtremeLength(Extreme::kLargest), word = 1.5f * line.font_size;
    const float clearance = GetScaledGapTolerance(region_.base_unit, GapTolerance::kWide);
    return std::ranges::any_of(Gaps(phrases), [&](const RangeGap& space) {
      // Two kinds of blanks are no strays: one between two short words in a line that also has a
      // longer phrase, and one that fits into a gap of the run.
      if ((longest_here > word && space.before.Length() <= word && space.after.Length() <= word) ||
          RangeFitsInGap(run_.Ranges(), space.range, clearance, BeyondEnds::kIsGap)) {
        return false;
      }
      // Only a blank narrower than the font size is looked up among the items, where a bracket or
      // digit can excuse it. A wider blank, or one that is not found, gets -1 and is a stray.
      const int item = space.Width() < size ? IndexOfGapHolding(line.item_ranges, space.range) : -1;
      return item < 0 || !IsBracketOrDigitBreak(region_, {&line, item});
    });
  }

  // "T  I  T  L  E"
  bool IsSpacedCharacterRowGap(const BreaksAtGap& breaks) {
    if (IsColumnOfSeveral()) return false;
    const Gap& gap = breaks.gap;
    // The title is sought as a block of the other axis that covers the gap, since this run cuts
    // its characters apart.
    return std::ranges::any_of(CollectBlocksOverlapping(region_, gap.RowsAcross(), Other(gap.Before().axis)),
                               [&](const ColumnBlock& row) {
                                 const float size = row.font_size;
                                 const CJXQDFLR_RangeList& signs = row.profile;
                                 const float narrowest = signs.ExtremeGap(Extreme::kSmallest),
                                             widest = signs.ExtremeGap(Extreme::kLargest);
                                 // At size 10 this means three or more signs of at most 12 each,
                                 // blanks of at least 4.5, and blanks that differ by no more than
                                 // 5. The fixed 5 rules up to size 25, and from there a fifth of
                                 // the size does.
                                 return row.axis == Axis::Y && row.cross_extent.Contains(gap.Range()) &&
                                        row.extent.Length() <= 1.2f * size && row.graphic_profile.IsEmpty() &&
                                        row.line_profile.IsEmpty() && signs.Count() >= 3 &&
                                        signs.ExtremeLength(Extreme::kLargest) <= 1.2f * size &&
                                        narrowest >= 0.45f * size &&
                                        widest - narrowest <= std::max(0.2f * size, 5.0f) &&
                                        RangeListAnyGapNear(signs, run_.Ranges(), 0.2f * size);
                               });
  }

  // ---- Narrow pieces

  bool IsNarrowBesideWide(const BreaksAtGap& breaks) {
    const ColumnBlock &narrower = breaks.Narrower(), &wider = breaks.Wider();
    // The narrower block must be under 3 units and less than half as wide as the other, and the
    // gap under one unit. The low line share shows that many lines do not break here.
    if (breaks.line_share >= 0.6f || narrower.extent.Length() >= 3 * unit_ ||
        wider.extent.Length() <= 2 * narrower.extent.Length() || breaks.width >= unit_ ||
        IsWithoutText(narrower) || IsWithoutText(wider)) {
      return false;
    }
    CJXQDFLR_RangeList all = narrower.text_profile;
    all.AddAll(wider.text_profile);
    // Measured against the rows of both blocks together. If the narrower one has 30 of text rows,
    // all within 36 of the wider one, 30 > 27 closes the gap. Text rows that only one of them has
    // count against it.
    return IntersectRangeLists(narrower.text_profile, wider.text_profile).TotalLength() >
           0.75f * all.TotalLength();
  }

  bool IsBlankOfLooseLines(const BreaksAtGap& breaks) {
    // The larger covered length is tested, so both blocks must be short. More than 60 percent of
    // the lines must also have a join limit of their own above the width of this gap.
    return breaks.width < 0.75f * unit_ &&
           std::max(breaks.gap.Before().covered_length, breaks.gap.After().covered_length) < 5.5f * unit_ &&
           ShareWhere(breaks.lines,
                      [&](const ColumnTextLine& line) { return line.join_gap_limit > breaks.width; }) > 0.6f;
  }

  // In a cell of a table: whether the blocks are sections of their own where they are cut.
  bool DoesPartSections(const BreaksAtGap& breaks) {
    // First way: most lines break here, one block is narrow, and the lines read like a table of
    // contents.
    if (breaks.line_share > 0.5f && breaks.Narrower().extent.Length() < 4 * unit_ &&
        ContentsLineShare(region_, breaks.lines) > 0.6f) {
      return true;
    }
    const ColumnBlock &a = breaks.gap.Before(), &b = breaks.gap.After();
    // Second way: a wide gap that few lines break at, between blocks that share little. With
    // covered lengths of 100 and 70 an overlap of 50 is below 60 and passes.
    return breaks.width > 2.5f * unit_ && breaks.line_share < 0.6f &&
           IntersectRangeLists(a.profile, b.profile).TotalLength() <
               0.6f * std::max(a.covered_length, b.covered_length);
  }

  GapRun& run_;
  const ColumnContext& region_;
  const float unit_;
  std::optional<bool> is_column_;  // of several
  // Filled and read by IsSpacedNameOrLabelGap(), so it must live as long as the run is being
  // judged.
  std::set<int> name_gaps_;        // behind the first sign of a name, where another gap may follow
};

// Each row pairs a label with a lambda that captures nothing. The object and the breaks are handed
// in, so the table can be constant and shared by all runs.
constexpr Rule<bool(SpacedLines&, const BreaksAtGap&)> SpacedLines::kReasons[] = {
    {"brackets and digits", [](auto& self, auto& breaks) { return self.IsBetweenBrackets(breaks); }},
    {"text in brackets", [](auto& self, auto& breaks) { return self.IsBesideEnclosedText(breaks); }},
    {"colons", [](auto& self, auto& breaks) { return self.IsBehindColons(breaks); }},
    {"some colons", [](auto& self, auto& breaks) { return self.IsBehindSomeColons(breaks); }},
    {"a bracket", [](auto& self, auto& breaks) { return self.IsLoneBracket(breaks); }},
    {"digits in text",
     [](auto&, auto& breaks) { return breaks.brackets > 0 && IsInlineDigitBreakGap(breaks); }},
    {"characters that belong together",
     [](auto&, auto& breaks) {
       // This holds for an empty list too, so it relies on the call operator having turned away
       // gaps without pairs.
       return std::ranges::all_of(
           breaks.pairs, [](const LineGapPair& pair) { return IsJoinedCharPair(pair.Left(), pair.Right()); });
     }},
    {"surnames", [](auto& self, auto& breaks) { return self.IsBehindSurnames(breaks); }},
    {"last line apart", [](auto&, auto& breaks) { return IsDetachedLastLineBreak(breaks); }},
    {"uneven phrases", [](auto& self, auto& breaks) { return self.HasUnmatchedSpacedLines(breaks); }},
    {"stray phrases", [](auto& self, auto& breaks) { return self.HasStrayPhraseGap(breaks); }},
    {"spaced characters", [](auto& self, auto& breaks) { return self.IsSpacedCharacterRowGap(breaks); }},
    {"spaced names and labels", [](auto& self, auto& breaks) { return self.IsSpacedNameOrLabelGap(breaks); }},
    {"narrow beside wide", [](auto& self, auto& breaks) { return self.IsNarrowBesideWide(breaks); }},
    {"loose lines", [](auto& self, auto& breaks) { return self.IsBlankOfLooseLines(breaks); }},
};

}  // namespace

// One object serves the whole run, so that the column answer and the noted name gaps carry over
// from gap to gap. The lambda refers to it instead of passing it on, which keeps that state in one
// place.
void CJXQDFLR_InlineDisperseGapFitler(GapRun& run) {
  SpacedLines lines(run);
  run.CloseIf([&](const Gap& gap) { return lines(gap); });
}

}  // namespace layout::ColumnSplit
