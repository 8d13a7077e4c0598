/*
 * Compares rows and phrases with the columns of a table that has no rules of its own, and looks at
 * the shading and rules drawn around them. Answers about a single row are worked out on first use
 * and stored in that row, while the phrase checks keep nothing and work on plain lists of ranges.
 * Rows are taken from the region's common list, which runs from top to bottom. Most tolerances
 * grow with the font size or the region's unit, so that the same checks serve small and large
 * type.
 */
#include "layout/columnsplit/tables/row_checks.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/elements/ink/element_color.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// Lists with fewer than two ranges have no gap and give 0, which also avoids a division by zero.
float AverageGapOf(const CJXQDFLR_RangeList& list) {
  return list.GapCount() > 0 ? list.TotalGap() / list.GapCount() : 0;
}

bool AreCentred(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance) {
  return RangesWithinDistance(a, b, tolerance, Align::Centres);
}

// ---- Rows

bool HasColumnsOf(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& columns, float tolerance) {
  return RangeListsCorrespond(phrases, columns, Counts::kMayDiffer, 0.9f, Unmatched::kRefused) ||
         RangeListsMatchAll(phrases, columns, tolerance, Align::Any);
}

// A row fits if enough of its gaps hold exactly one separator, or if its phrases match the
// columns. The separators include the two outer ones, hence the - 2: seven leave five inner ones,
// and 0.66 * 5 is cut to 3 gaps. With a single inner separator the floor of 2 still holds, so a
// row of two phrases has to match the columns instead.
bool FitsTable(const TextTableRow& row, const CJXQDFLR_RangeList& columns, const TextTable& table) {
  if (table.columns.Count() < 2 || row.extent.Length() < 1 || row.phrases.Count() < 2) return false;
  const int inner = static_cast<int>(table.separators.size()) - 2;
  const int least = std::max(2, static_cast<int>(0.66f * inner));
  const float tolerance = 0.5f * row.line->font_size;
  if (CountSingleSeparatorGaps(row.phrases, table) >= least ||
      HasColumnsOf(row.phrases, columns, tolerance)) {
    return true;
  }

  // Rules under the row stand for the cells that are empty.
  if (!row.rule || row.rule->profile.TotalLength() >= 0.8f * columns.Extent().Length()) return false;
  // Only rules that cover less than 80% of the columns' width get here. A longer one, such as 250
  // points under columns 300 wide, would close the gaps between the phrases when joined with them,
  // and tell nothing about empty cells.
  const CJXQDFLR_RangeList phrases = UniteRangeLists(row.phrases, row.rule->profile);
  return HasColumnsOf(phrases, columns, tolerance) || PhraseGroupsFitList(phrases, columns, tolerance);
}

// Table words and continuation marks count at the start only, but the marks listed here are
// searched for anywhere in the text. A colon at the end means that something follows.
bool IsPlainText(std::u16string_view text) {
  constexpr std::u16string_view kContinued[] = {u"续表", u"續表", u"接上页"};
  return !text.empty() && !MatchesTableWord(text, WideStringStartsWith) &&
         !MatchesContinuedMark(text, WideStringStartsWith) &&
         std::ranges::none_of(kContinued, [&](auto mark) { return text.find(mark) != text.npos; }) &&
         !IsBasicColonChar(text.back());
}

// ---- What is drawn

// Whether what stands over the span reaches from its one end to the other without a break.
CJXQDFLR_FloatRange FilledSpan(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& span,
                               float unit) {
  const CJXQDFLR_RangeList there = RangesMeeting(profile, span);
  // Breaks of up to a fifth of the unit are overlooked, so with a unit of 10 pieces may lie 2
  // apart. An invalid range stands for "not filled".
  if (there.IsEmpty() || there.ExtremeGap(Extreme::kLargest) > 0.2f * unit) return {};
  const CJXQDFLR_FloatRange extent = there.Extent();
  const bool fills =
      extent.Contains(span) || RangesWithinDistance(extent, span, 0.5f * unit, Align::StartsAndEnds);
  return fills ? extent : CJXQDFLR_FloatRange{};
}

bool IsThinBar(const ColumnContext& context, const ColumnBlock& block, const CJXQDFLR_FloatRange& span,
               float unit) {
  // Graphics and lines are joined first, since a bar may be pieced together from both.
  const CJXQDFLR_FloatRange filled =
      FilledSpan(UniteRangeLists(block.graphic_profile, block.line_profile), span, unit);
  if (!filled.IsValid()) return false;
  // The height comes from the pieces of the divided block, not from its whole extent. With a unit
  // of 10 it may be 5 at most, and the bar must also have the proportions of a rule.
  const ColumnBlock& divided = Divided(context, block);
  CJXQDFLR_FloatRange height;
  for (const ColumnBlock& piece : divided.sub_blocks) {
    height.Union(piece.graphic_profile.Extent());
    height.Union(piece.line_profile.Extent());
  }
  return height.Length() <= 0.5f * unit &&
         CJXQDFLR_Rect::FromRanges(Axis::X, filled, height).IsRuleLike(/*max_thickness=*/-1);
}

}  // namespace

// ---- One row

bool IsLineTableRow(const TextTableRow& row, const CJXQDFLR_RangeList& columns, const TextTable& table) {
  // The answer is kept under the table's number alone, so the columns passed for one number must
  // stay the same. A row that is asked about another table is measured again and forgets the
  // earlier answer.
  if (!row.in_table || row.in_table->table != table.number) {
    row.in_table = {table.number, FitsTable(row, columns, table)};
  }
  return row.in_table->is_row;
}

bool IsPlainOnePhraseLine(const TextTableRow& row) {
  // This depends on nothing but the row, so it is kept without a key. The count is tested first
  // because Front() needs a phrase.
  if (!row.is_plain_text) {
    row.is_plain_text =
        row.phrases.Count() == 1 && IsPlainText(CollectLineItemsInSpan(*row.line, row.phrases.Front()));
  }
  return *row.is_plain_text;
}

std::span<const TextTableRow> CollectLineRecordsInSpan(const ColumnContext& context,
                                                       const CJXQDFLR_FloatRange& band) {
  const std::vector<TextTableRow>& rows = GetContextCommonANAData(context).rows;
  if (!band.IsValid()) return {};
  // Both searches halve the list and so rely on rows that run downwards, with falling coordinates.
  // For a band of 100–200, a row at 200–212 and one at 88–100 are both included, as touching is
  // enough. The result points into the context's own rows and is valid only as long as these are
  // left alone.
  const auto begin =
      std::ranges::partition_point(rows, [&](const TextTableRow& row) { return row.extent.lo > band.hi; });
  const auto end = std::partition_point(begin, rows.end(),
                                        [&](const TextTableRow& row) { return row.extent.hi >= band.lo; });
  return {begin, end};
}

// ---- Phrases and columns

bool PhrasesAlignWithList(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list,
                          float tolerance) {
  return !phrases.IsEmpty() && !list.IsEmpty() &&
         RangeListsCorrespond(phrases, list, Counts::kMayDiffer, 0.55f, Unmatched::kRefused) &&
         RangeListsMatchAll(phrases, list, tolerance, Align::Any);
}

bool PhrasesCoverListGroups(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list,
                            float tolerance) {
  // No phrases at all pass, unlike in PhrasesAlignWithList, which refuses an empty list.
  return std::ranges::all_of(phrases, [&](const CJXQDFLR_FloatRange& phrase) {
    const CJXQDFLR_RangeList group = RangesMeeting(list, phrase);
    if (group.IsEmpty()) return false;
    const CJXQDFLR_FloatRange extent = group.Extent();
    // A phrase over one column may line up at any place, but one over several must be centred. The
    // second try widens the group at one end by its average gap, so columns 20 apart move the
    // centre by 10.
    return (group.Count() == 1 && RangesWithinDistance(phrase, extent, tolerance, Align::Any)) ||
           AreCentred(phrase, extent, tolerance) ||
           AreCentred(phrase, extent.Inflated(AverageGapOf(group), 0), tolerance);
  });
}

bool PhraseGroupsFitList(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& list, float tolerance) {
  // Here the phrase has to hold the columns it meets completely, apart from the tolerance;
  // centring plays no part. An empty list of phrases passes.
  return std::ranges::all_of(phrases, [&](const CJXQDFLR_FloatRange& phrase) {
    const CJXQDFLR_RangeList group = RangesMeeting(list, phrase);
    return !group.IsEmpty() && phrase.Inflated(tolerance, tolerance).Contains(group.Extent());
  });
}

bool IsPhraseCentredOnColumnPair(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& phrase,
                                 float tolerance) {
  constexpr float kBeyond = 2.5f;  // points
  const CJXQDFLR_RangeList met = RangesMeeting(columns, phrase);
  if (met.Count() > 2) return false;
  CJXQDFLR_FloatRange pair = met.Extent();
  float blank = AverageGapOf(met);
  // A phrase may stand over the blank between two columns and touch one of them or neither. The
  // pair is then taken from that gap, where gap i lies between columns i and i + 1.
  if (met.Count() < 2) {
    const int gap = RangeListFindOverlappingGap(columns, phrase, /*first=*/false);
    if (gap < 0) return false;
    pair = columns.At(gap).United(columns.At(gap + 1));
    blank = columns.GapAt(gap).Length();
  }
  return AreCentred(phrase, pair, tolerance) || AreCentred(phrase, pair.Inflated(blank, kBeyond), tolerance);
}

// Either little sticks out, or enough is shared. For size 10, less than 5 points outside will do;
// otherwise at least 5 must be shared and no more than 75% lie outside. An inner range of 40 with
// 12 shared passes, as 28 is under 30, but with 8 shared it fails.
bool IsMostlyWithin(const CJXQDFLR_FloatRange& outer, const CJXQDFLR_FloatRange& inner, float size) {
  const CJXQDFLR_FloatRange common = outer.Intersection(inner);
  if (!common.IsValid()) return false;
  const float outside = inner.Length() - common.Length();
  return outside < std::min(0.5f * size, 5.0f) ||
         (common.Length() >= std::max(5.0f, 0.5f * size) && outside <= 0.75f * inner.Length());
}

bool ListFirstsStartTogether(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance) {
  return !a.IsEmpty() && !b.IsEmpty() && RangesWithinDistance(a.Front(), b.Front(), tolerance, Align::Starts);
}

// ---- What is drawn there

bool IsAreaCoveredByLikeElements(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                 const CJXQDFLR_FloatRange& span) {
  std::optional<Argb> color;
  CJXQDFLR_RangeList down, along;
  for (const ColumnBlock& block : CollectBlocksOverlapping(context, band, Axis::Y)) {
    for (CJXQDFLR_ContentElement* element : block.graphic_elements.WrittenOut()) {
      const CJXQDFLR_Rect box = BoxOf(context, *element);
      if (!RangesOverlap(Along(box, Axis::Y), band, Touching::DoesNotCount) ||
          !RangesOverlap(Along(box, Axis::X), span, Touching::DoesNotCount)) {
        continue;
      }
      const std::optional<Argb> own = GetElementColor(*element);
      // Colours are compared with the first one found and not with the previous one, so a gradual
      // change cannot creep through. One element without a colour is enough to refuse the area.
      if (!own || ColorDistance(color.value_or(*own), *own) > ColorDistanceThreshold) return false;
      if (!color) color = own;
      down.InsertRange(Along(box, Axis::Y));
      along.InsertRange(Along(box, Axis::X));
    }
  }
  // A quarter of the unit may be missing between elements and at either end. Where nothing is
  // drawn both lists stay empty and the answer is no.
  const float margin = 0.25f * GetContextMinUnit(context);
  const auto covers = [margin](const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range) {
    return !list.IsEmpty() && list.ExtremeGap(Extreme::kLargest) <= margin &&
           list.Extent().Contains(range.Deflate(margin, margin));
  };
  return covers(down, band) && covers(along, span);
}

bool AreBlocksAlignedInBand(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                            const CJXQDFLR_FloatRange& span) {
  const float unit = GetContextMinUnit(context);
  auto aligned = std::ranges::count_if(GetContextBlockList(context, Axis::Y), [&](const RuleBand& rules) {
    return RangesOverlap(rules.extent, band, Touching::DoesNotCount) &&
           FilledSpan(rules.profile, span, unit).IsValid();
  });
  // Three rules settle it without looking at blocks. With fewer, thin bars are added, and two in
  // all are enough, such as one rule and one bar.
  if (aligned >= 3) return true;
  for (const ColumnBlock& block : CollectBlocksOverlapping(context, band, Axis::Y)) {
    if (IsThinBar(context, block, span, unit)) ++aligned;
  }
  return aligned > 1;
}

// ---- Texts

bool HasBasicColonText(std::u16string_view text) { return std::ranges::any_of(text, IsBasicColonChar); }

bool HasColonOrEqualsText(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t c) { return IsBasicColonChar(c) || IsEqualsSignChar(c); });
}

bool EndsWithSentenceEndChar(std::u16string_view text) {
  return !text.empty() && IsSentenceEndChar(text.back());
}

bool EndsWithClosingBracket(std::u16string_view text) {
  return !text.empty() && IsClosePunctuation(text.back());
}

bool IsInBrackets(std::u16string_view text) {
  // At least one character must stand between the brackets, so an empty pair does not count.
  return text.size() > 2 && IsOpenPunctuation(text.front()) && IsClosePunctuation(text.back());
}

bool MatchesFieldLabelText(std::u16string_view text, Edition edition) {
  return MatchesFieldLabelWord(text, edition);
}

}  // namespace layout::ColumnSplit
