// Narrow blanks at which the lines break and read on. The section around the region may show them too.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// The gaps of a list fall into clusters by their widths.
struct GapWidths {
  // Keeps two of the clusters, the one that starts lowest as narrow and the one that ends highest
  // as wide. The comparisons are negated so that a cluster is also taken over when the bound held
  // so far is not a number.
  GapWidths(const CJXQDFLR_RangeList& list, float tolerance) : gap_count(list.GapCount()) {
    for (const auto& [number, widths] : RangeListGapClusterRanges(list, tolerance)) {
      if (!(widths.lo >= narrow.lo)) narrow = widths;
      if (!(widths.hi <= wide.hi)) wide = widths;
    }
  }
  // With one cluster, narrow and wide are the same range, so equal lower ends tell it. A single
  // gap has nothing to be like and does not count.
  bool AreAlike() const { return gap_count > 1 && narrow.lo == wide.lo; }
  bool IsNarrow(float width) const { return narrow.lo <= width && width <= narrow.hi; }
  // Narrow wins where the two overlap, so when all gaps are alike none of them is wide.
  bool IsWide(float width) const { return !IsNarrow(width) && wide.lo <= width && width <= wide.hi; }

  int gap_count;
  CJXQDFLR_FloatRange narrow, wide;
};

// Some options of a question break here.
bool IsOptionListGap(const ColumnContext& region, const LineBreaks& breaks) {
  // The share must stay under one half by kEpsilon, so a share of exactly 0.5 is refused.
  return breaks.Share() + kEpsilon <= 0.5f &&
         std::ranges::any_of(breaks.pairs,
                             [&](const LineGapPair& pair) {
                               const LineItem &left = pair.Left(), &right = pair.Right();
                               // Both sides must stand in a single row of their own. With a
                               // character width of 6, a blank up to 3 then passes by width alone,
                               // and a wider one has to pass IsSemanticSucInlineGapPair.
                               return left.profile.Count() == 1 && right.profile.Count() == 1 &&
                                      IsPairJoinedInFlow(region, pair) &&
                                      RangeListsCorrespond(left.profile, right.profile, Counts::kMustBeEqual,
                                                           0.75f, Unmatched::kRefused) &&
                                      (pair.Range().Length() <= 0.5f * pair.line->char_width ||
                                       IsSemanticSucInlineGapPair(region, pair));
                             }) &&
         CountOptionLines(region, breaks.lines).matched > 0;
}

// The walk starts at the owner, so the region never finds itself. The nearest owner that has a
// context decides.
const ColumnContext* FindEnclosingContext(const ColumnContext& region) {
  for (const CJXQDFLR_StructureElement* section = region.region.GetOwner(); section;
       section = section->GetOwner()) {
    if (const ColumnContext* found = LookupColumnContext(section)) {
      // Ranges of the two contexts are compared directly later on, which makes sense only in one
      // orientation. The search does not go further up past a turned one.
      return found->frame.orientation() == region.frame.orientation() ? found : nullptr;
    }
  }
  return nullptr;
}

// Not between single characters, nor between the dots that lead to a page number. A digit beside a word may
// be all of a number.
bool StandsBetweenWords(const LineGapPair& pair) {
  const auto is_word = [&](const LineItem& item) {
    return item.extent.Length() > 0.9f * pair.line->font_size;
  };
  const LineItem &left = pair.Left(), &right = pair.Right();
  // Two short items are refused even if both are digits; at least one side must be longer than 0.9
  // of the font size.
  return is_word(left) ? is_word(right) || IsUnicodeDigit(right.FirstChar())
                       : is_word(right) && IsUnicodeDigit(left.FirstChar());
}

// In the section around the region the gap is one of the narrow blanks of the lines, and these have their
// blanks elsewhere than the text around them.
bool IsNestedInlineGap(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  if (!gap.MainLinesAlign() || gap.FlowJoinShare() + kEpsilon < 1 ||
      !FollowsParentColumns(region, gap.Ranges(), gap.Blocks(), /*loose=*/false)) {
    return false;
  }
  const ColumnContext* whole = FindEnclosingContext(region);
  const CJXQDFLR_FloatRange rows = gap.RowsAcross();
  if (!whole || IsInHeaderKeyRange(region, rows, gap.Range())) return false;

  // Measured in the unit of the surrounding section, since the gaps compared below are those of
  // its lines.
  const float unit = GetContextMinUnit(*whole), near = 0.2f * unit;
  CJXQDFLR_RangeList texts;
  // The items of all these lines go into one list, so a gap left in it is blank in every one of
  // them.
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(*whole, rows)) texts.AddAll(line.item_ranges);
  const int found = IndexOfGapHolding(texts, gap.Range());
  if (found < 0) return false;
  // With a unit of 10 and a gap 4 wide, near is 2 and the tolerance is min(12, 6) = 6.
  const GapWidths gaps(texts, std::min(1.2f * unit, gap.Width() + near));
  if (!gaps.IsNarrow(texts.GapAt(found).Length())) return false;

  const LineGapPairs breaks = CollectLineGapsAtProbe(*whole, gap.Range(), gap.WithBlocks(), rows);
  // Where all gaps between words are alike, they part the columns of a table.
  const auto between_words = std::ranges::count_if(breaks, StandsBetweenWords);
  // Three of five breaks between words are more than half (6 > 5) and keep the gap open; two of
  // four are not (4 > 4 fails).
  if ((gaps.AreAlike() || gap.Width() > 3 * unit) && between_words > 1 &&
      2 * between_words > std::ssize(breaks))
    return false;
  int agreeing = 0;
  for (const LineGapPair& pair : breaks) {
    const ColumnTextLine& line = *pair.line;
    const float size = line.font_size, width = pair.Range().Length();
    // With size 10, character width 5, width 2 and near 2 this gives max(4, 6) = 6, under the cap
    // of 15.
    const float tolerance =
        std::min(std::max(width + near, std::min(size, 1.2f * line.char_width)), 1.5f * size);
    const GapWidths widths(line.item_ranges, tolerance);
    // One line in which the break is not among the narrow ones is enough to refuse the gap.
    if (!widths.IsNarrow(width)) return false;
    int others = 0, covered = 0;
    for (const RangeGap& other : Gaps(line.item_ranges)) {
      if (other.index == pair.index || widths.IsWide(other.Width())) continue;
      ++others;
      covered += RangeNearList(other.range, texts, near);
    }
    // A line without other narrow blanks agrees, as 0 >= 0. With three others, two must be
    // covered.
    agreeing += covered >= 0.5f * others;
  }
  // An empty list would pass the comparison as well, so it is refused first.
  return !breaks.empty() && agreeing >= 0.5f * breaks.size();
}

}  // namespace

void CJXQDFLR_InlineGapFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const CJXQDFLR_FloatRange rows = GetBlocksSpan(run.Blocks());
  const float narrow = 0.85f * GetContextMinUnit(region);
  run.CloseIf([&](const Gap& gap) {
    const LineBreaks breaks = CollectFirstLineGapsAtProbe(region, gap.Range(), rows);
    // Without this, all_of below would hold for an empty list and a gap that no line breaks at
    // could be closed.
    if (breaks.pairs.empty()) return false;
    if (IsOptionListGap(region, breaks)) return true;
    // The blank is checked in the region's own lines and against the columns of the whole run,
    // loosely. IsNestedInlineGap asks the same of the gap's own ranges, strictly.
    const bool is_blank = gap.Width() <= narrow && gap.MainLinesAlign() &&
                          FollowsParentColumns(region, run.Ranges(), run.Blocks(), /*loose=*/true) &&
                          std::ranges::all_of(breaks.pairs, [&](const LineGapPair& pair) {
                            // With narrow at 8.5 and a character width of 6 the limit is min(8.5,
                            // 7.2) = 7.2. One wider break spoils the case.
                            return pair.Range().Length() <= std::min(narrow, 1.2f * pair.line->char_width) &&
                                   IsPairJoinedInFlow(region, pair) &&
                                   IsWordSpacingGap(region, *pair.line, pair.Range());
                          });
    return is_blank || IsNestedInlineGap(gap);
  });
}

}  // namespace layout::ColumnSplit
