/*
 * Decides whether the line just beyond a table's outermost row belongs to the table. The rules
 * compare how phrases line up or centre, what rules are drawn by them, their font sizes, the order
 * in which they were written and how far apart they stand. Nothing here changes the table; a
 * caller builds a RowPair, asks, and moves the edge itself. Lines with one phrase and lines with
 * several have rules of their own, and tests on counts come before the calls that pick out a
 * phrase by its place. The rules for headings and for subtotals measure no distance.
 */
#include "layout/columnsplit/tables/detected/row_joins.h"

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

float SizeOf(const TextTableRow& row) { return row.line->font_size; }
float SizeDifference(const TextTableRow& a, const TextTableRow& b) {
  return std::fabs(SizeOf(a) - SizeOf(b));
}

CJXQ_WideString TextOver(const TextTableRow& row, const CJXQDFLR_FloatRange& span) {
  return CollectLineItemsInSpan(*row.line, span);
}

bool AreCentredWithin(float tolerance, const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return RangesWithinDistance(a, b, tolerance, Align::Centres);
}

float MeanGap(const CJXQDFLR_RangeList& list) {
  return list.GapCount() > 0 ? list.TotalGap() / static_cast<float>(list.GapCount()) : 0;
}
// What the list covers, with as much before it as parts its ranges.
CJXQDFLR_FloatRange ExtentWithLeadingGap(const CJXQDFLR_RangeList& list, float behind) {
  // Cells at 100–140, 160–200 and 240–300 have gaps of 20 and 40, so the start moves out by 30 and
  // the centre from 200 to 185, if `behind` is 0. A single range has no gap, and its start stays.
  return list.Extent().Inflated(MeanGap(list), behind);
}

// There must be more than `count` columns. The callers ask for 3 before they leave out one, and
// for 6 before they leave out two.
CJXQDFLR_FloatRange ExtentWithoutFirst(const CJXQDFLR_RangeList& columns, int count) {
  return columns.At(count).United(columns.Back());
}

bool HasOnePieceOfRule(const TextTableRow& row) { return row.rule && row.rule->profile.Count() == 1; }

// False when either row has no rule, before a band is read.
bool AreRulesParallel(const RowPair& pair, Counts counts) {
  return pair.edge.rule && pair.next.rule &&
         AreBlockRecordsParallel(pair.context, *pair.next.rule->band, *pair.edge.rule->band, counts);
}

// Whether the texts over two stretches were written one after the other.
bool AreTextsAdjacent(const RowPair& pair, const CJXQDFLR_FloatRange& in_edge,
                      const CJXQDFLR_FloatRange& in_next) {
  const std::optional<LineItem> a = MergeLineItemsInSpan(*pair.edge.line, in_edge);
  const std::optional<LineItem> b = MergeLineItemsInSpan(*pair.next.line, in_next);
  // A stretch without text gives no item and so the answer no. What counts is the place of the
  // texts in the order of writing, not on the page.
  return a && b && AreRangesJoinedByKnownGap(pair.context, a->index_range, b->index_range);
}

// ---- A single phrase

// The mean over the characters of a line that stand over a stretch; 0 without any.
float SizeOfTextOver(const ColumnContext& context, const TextTableRow& row, const CJXQDFLR_FloatRange& span) {
  // Each element weighs as much as it has characters: nine characters of size 10 and one of size 5
  // give 9.5, so a small mark hardly moves the result.
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : row.line->elements) {
    if (!IsContentClassElement(context, *element) ||
        !RangesOverlap(Along(BoxOf(context, *element), Axis::X), span, Touching::DoesNotCount)) {
      continue;
    }
    const float size = GetElementCachedValue(context, *element);
    const int characters = GetElementSourceInfo(context, *element);
    // An element without a size would pull the mean down, and one without characters has no weight
    // to give.
    if (size <= kEpsilon || characters <= 0) continue;
    sum += size * static_cast<float>(characters);
    count += characters;
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

// A row may have larger or smaller text beside the phrase that goes on.
bool HasSizeOfRow(const RowPair& pair, const CJXQDFLR_FloatRange& span) {
  constexpr float kUnlikeFontSize = 1.5f;  // points
  const float difference = SizeDifference(pair.edge, pair.next);
  // A difference under 1.25 passes, and so does any difference from an edge row less than 1 high.
  // From there to 1.5 the text of the edge row over the phrase decides. With a row of size 10 and
  // a phrase of 8.6, that text must itself be about 8.6.
  if (pair.edge.extent.Length() < 1 || difference < kLikeFontSize) return true;
  return difference < kUnlikeFontSize &&
         std::fabs(SizeOfTextOver(pair.context, pair.edge, span) - SizeOf(pair.next)) < kSameFontSize;
}

// Whether the phrase reads on from a cell that is not the first on the side from which the text comes.
bool PhraseItemsAdjacent(const RowPair& pair) {
  const CJXQDFLR_FloatRange phrase = pair.next.phrases.Front();
  const CJXQDFLR_RangeList& cells = pair.edge.phrases;
  const CJXQDFLR_RangeList met = RangesMeeting(cells, phrase);
  const bool above = pair.side == TableEdge::kTop;
  const int cell = RangeListFindOverlapping(cells, phrase, /*first=*/above);
  // Where text is written row by row, the line above leads into the first cell and the last cell
  // leads into the line below, whatever they hold. Being adjacent there proves nothing, so with
  // three cells index 0 is refused above and index 2 below.
  if (met.IsEmpty() || cell < 0 || cell == (above ? 0 : cells.Count() - 1)) return false;
  return AreTextsAdjacent(pair, met.Extent(), phrase);
}

// Whether it is in line with one cell. In the first column, where all texts begin in line, it must go on with
// a word.
bool FirstPhraseLinksToColumn(const RowPair& pair) {
  const float size = SizeOf(pair.next);
  const CJXQDFLR_FloatRange phrase = pair.next.phrase_extent;
  const CJXQDFLR_RangeList met = RangesMeeting(pair.edge.phrases, phrase);
  if (met.Count() != 1) return false;
  const CJXQDFLR_FloatRange cell = met.Front();
  // Any column but the first comes here, and so does a phrase over no column at all. Starts, ends
  // or centres may agree, within 9 at font size 12 and never less than 7.5.
  if (RangeListFindOverlapping(pair.columns, phrase) != 0) {
    return RangesWithinDistance(cell, phrase, std::max(0.75f * size, 7.5f), Align::Any);
  }
  if (!RangesWithinDistance(cell, phrase, std::max(0.35f * size, 3.5f), Align::Starts)) return false;
  const CJXQ_WideString text = TextOver(pair.edge, cell), more = TextOver(pair.next, phrase);
  if (text.IsEmpty() || more.IsEmpty()) return false;
  // A cell that begins with a letter does not go on with a digit: "Revenue" next to "2019" is
  // refused, "Revenue" next to "from sales" is not. If the cell itself begins with something else,
  // a digit may follow.
  return (!IsLatinLetterOrFullwidth(text.front()) && !IsCjkScriptChar(text.front())) ||
         !IsUnicodeDigit(more.front());
}

// Looks for evidence that is strong enough to allow a wider blank. When one of the three ways
// holds, IsOnePhraseRowContinuation asks for the loose distance and leaves out JoinsInLine.
bool JoinsLoosely(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  // A rule that meets only some of the columns groups them, as one under a heading does. One that
  // meets all of them tells nothing about columns and does not count.
  if (HasOnePieceOfRule(next) &&
      RangesMeeting(pair.columns, next.rule->profile.Front()).Count() < pair.columns.Count() &&
      AreRulesParallel(pair, Counts::kMayDiffer)) {
    return true;
  }
  if (PhraseItemsAdjacent(pair)) return true;
  // Two lines of one phrase each have little shape to compare, so all the rest must agree: size,
  // alignment, order of writing and distance.
  return IsPlainOnePhraseLine(edge) && IsPlainOnePhraseLine(next) && SizeDifference(edge, next) <= 1 &&
         RangesWithinDistance(next.phrases.Front(), edge.phrases.Front(),
                              1.2f * GetContextMinUnit(pair.context), Align::Any) &&
         AreRangesJoinedByKnownGap(pair.context, edge.line->index_range, next.line->index_range) &&
         pair.Distance() <= std::max(1.5f * SizeOf(next), GetLargeGapThreshold(pair.context));
}

// The stricter way, for a phrase without such evidence. `cells` are the cells of the edge row that
// the phrase meets; there is at least one.
bool JoinsInLine(const RowPair& pair, const CJXQDFLR_RangeList& cells) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  const CJXQDFLR_FloatRange phrase = next.phrases.Front(), width = pair.columns.Extent();
  const float size = SizeOf(edge);
  const bool above = pair.side == TableEdge::kTop;
  // A centred title above another single phrase need not link to a column, provided that shading
  // reaches behind it over the full width of the table.
  const bool is_shaded_title = above && IsPlainOnePhraseLine(edge) &&
                               AreCentredWithin(std::min(0.5f * size, 4.0f), phrase, edge.phrases.Front()) &&
                               IsAreaCoveredByLikeElements(pair.context, next.extent, width);
  if (!is_shaded_title && !FirstPhraseLinksToColumn(pair)) return false;

  const CJXQDFLR_RangeList columns = RangesMeeting(pair.columns, phrase);
  if (!above) {
    // Below the table the phrase must fit into one column, with a quarter of the font size to
    // spare on either side: 2.5 at size 10.
    if (columns.Count() != 1 || !columns.Front().Inflated(0.25f * size, 0.25f * size).Contains(phrase)) {
      return false;
    }
  } else if (columns.Count() == 1 && cells.Count() == 1 &&
             phrase.Length() > 1.5f * columns.Front().Length() &&
             phrase.Length() > 3 * cells.Front().Length()) {
    // Too wide for a cell, so more likely a title: a phrase of 200 over a column of 120 and a cell
    // of 60 exceeds both limits, which are 180 each.
    return false;
  }
  // A rule along more than nine tenths of the table's width stands against the join. In a table
  // 400 wide, one of 360 still lets it pass.
  return !edge.rule || edge.rule->profile.TotalLength() <= 0.9f * width.Length();
}

// ---- Several phrases

// Text that begins left of the table, or a line of running text.
bool IsNoRow(const RowPair& pair) {
  const TextTableRow& next = pair.next;
  const float size = SizeOf(next);
  const CJXQDFLR_FloatRange width = pair.columns.Extent(), extent = next.phrases.Extent();
  if (width.lo - extent.lo > 2 * size) return true;
  // Closing gaps of up to half the font size joins words but leaves the blanks between cells open.
  const CJXQDFLR_RangeList joined = RangeListCopyClosingGaps(next.phrases, 0.5f * size);
  // A row with long cells can fill the width too, so filling it is not enough: the line must also
  // begin where the table does and pass the test on its inline gaps.
  return (next.phrases.CoverageRatio() > 0.9f || joined.Count() == 1) &&
         RangesWithinDistance(extent, width, size, Align::Starts) &&
         LineHasRObjSucInlineGap(pair.context, *next.line);
}

// Two ways to be alike. The first is open on one side of the table only, by the order of the two
// extents. The second needs at least three cells that overlap, and allows some phrases to stay
// without a partner.
bool HaveLikeShape(const RowPair& pair, const CJXQDFLR_RangeList& own, const CJXQDFLR_RangeList& cells) {
  const float tolerance = 0.5f * SizeOf(pair.next);
  return (pair.edge.extent.lo < pair.next.extent.lo && PhrasesCoverListGroups(own, cells, tolerance)) ||
         (RangeListKeepOverlapping(cells, own).Count() >= 3 &&
          RangeListsCorrespond(own, cells, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed));
}

// Rules under a row stand for the cells that are empty.
bool AddRule(const TextTableRow& row, float width, float size, CJXQDFLR_RangeList& phrases) {
  if (!row.rule) return false;
  const CJXQDFLR_RangeList& pieces = row.rule->profile;
  // One rule across the whole table would hide where its cells are. At a width of 500, a single
  // piece helps only below 400. Several pieces help only if even the smallest gap between them is
  // wider than the font size.
  const bool helps = pieces.Count() == 1 ? pieces.TotalLength() < 0.8f * width
                                         : pieces.Count() > 1 && pieces.ExtremeGap(Extreme::kSmallest) > size;
  if (helps) phrases.AddAll(pieces);
  return helps;
}

bool HaveRowsLikeShape(const RowPair& pair) {
  const float size = SizeOf(pair.next), width = pair.columns.Extent().Length();
  // These are copies, because AddRule adds pieces to them, and the rows must keep their phrases as
  // they are.
  CJXQDFLR_RangeList own = pair.next.phrases, cells = pair.edge.phrases;
  if ((own.ExtremeLength(Extreme::kLargest) < 0.55f * width &&
       PhrasesAlignWithList(own, cells, 0.5f * size)) ||
      HaveLikeShape(pair, own, cells)) {
    return true;
  }
  // Both calls are made before their results are combined. Within one `||`, a success of the first
  // would leave the cells of the edge row without their rules.
  const bool own_rule = AddRule(pair.next, width, size, own);
  const bool other_rule = AddRule(pair.edge, width, size, cells);
  return (own_rule || other_rule) &&
         (PhrasesAlignWithList(own, cells, 0.5f * size) || HaveLikeShape(pair, own, cells));
}

// Each cell of one line has a text in brackets in the other: "1,200" above "(1,150)".
bool EveryPhraseHasTwoItems(const RowPair& pair) {
  if (pair.next.phrases.Count() < 2 || pair.edge.extent.Length() < 1 || pair.next.extent.Length() < 1) {
    return false;
  }
  const CJXQDFLR_FloatRange band = pair.edge.extent.United(pair.next.extent);
  // The band covers both lines, so each phrase must find exactly two parts over its stretch, and
  // both of them have to pass IsInBrackets. A single phrase that fails settles the answer.
  return std::ranges::all_of(pair.next.phrases, [&](const CJXQDFLR_FloatRange& phrase) {
    const std::vector<LineItem> items = CollectLinePartsInSpan(pair.context, phrase, band);
    return items.size() == 2 && std::ranges::all_of(items, IsInBrackets, &LineItem::text);
  });
}

// At least two pieces are asked for, since a single unbroken rule does not show columns.
bool AreLineBlockRecordsParallel(const RowPair& pair) {
  return pair.edge.rule && pair.edge.rule->profile.Count() >= 2 &&
         AreRulesParallel(pair, Counts::kMustBeEqual);
}

// ---- Distances

// What rows may be apart, if those before them are not farther apart still.
float AllowanceByNeighbour(const RowPair& pair, float usual, float more) {
  const std::optional<float> gap = OuterNeighbourGap(pair.edge, pair.next, MeasureFrom::kRules);
  // The neighbour can only raise the limit. With a usual 15, a gap of 20 and 3.5 more, the choice
  // is between 15, 22 and 23.5, so 23.5 is allowed. At a gap of 50 the tenth part wins, with 55
  // over 53.5. A row without a neighbour keeps the usual limit.
  return gap ? std::max({usual, 1.1f * *gap, *gap + more}) : usual;
}

bool IsNearOnShading(const RowPair& pair, bool tight) {
  const float usual =
      std::max((tight ? 1.25f : 1.5f) * SizeOf(pair.next), GetLargeGapThreshold(pair.context));
  const float distance = LineRecordGap(pair.edge, pair.next, MeasureFrom::kRules);
  const std::optional<float> gap = OuterNeighbourGap(pair.edge, pair.next, MeasureFrom::kRules);
  if (!gap) return distance < usual;
  const float by_neighbour = std::max(1.1f * *gap, *gap + (tight ? 3.5f : 7.0f));
  // Asked tightly, the smaller limit counts, otherwise the larger. If the usual limit is 15 and
  // the neighbour gap 6, a tight question allows 9.5 and a loose one 15.
  return distance < (tight ? std::min(usual, by_neighbour) : std::max(usual, by_neighbour));
}

}  // namespace

// Measured between the extents of the two lines, without regard to rules. IsNear and most limits
// on distance here measure from the rules instead.
float RowPair::Distance() const { return FloatRangeGapBetween(edge.extent, next.extent).Length(); }

bool RowPair::IsNear(bool strict) const {
  return LineRecordGap(edge, next, MeasureFrom::kRules) <=
         RowGapAllowance(context, edge, next, strict, MeasureFrom::kRules);
}

// ---- A row of several phrases

bool IsRowContinuation(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  // Written as a negated comparison, the size test also refuses a size that is not a number.
  if (edge.phrases.Count() < 2 || next.phrases.Count() < 2 ||
      !(SizeDifference(edge, next) <= kLikeFontSize) || IsNoRow(pair) || !HaveRowsLikeShape(pair)) {
    return false;
  }
  const float size = SizeOf(next), large = GetLargeGapThreshold(pair.context);
  const bool are_alike = EveryPhraseHasTwoItems(pair) || AreLineBlockRecordsParallel(pair);
  // Lines that are surely of one kind may stand about twice as far apart. At font size 10 and a
  // threshold of 12, the limit is 30 instead of 15.
  const float usual = are_alike ? std::max(3 * size, 2 * large) : std::max(1.5f * size, large);
  // A next line less than 1 high is let off one font size of the distance, as its own text takes
  // up no room.
  const float distance =
      LineRecordGap(edge, next, MeasureFrom::kRules) - (next.extent.Length() < 1 ? size : 0);
  return AllowanceByNeighbour(pair, usual, are_alike ? 7 : 3.5f) > distance;
}

bool HaveMatchingLeadPhrases(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  if (edge.phrases.Count() < 2 || next.phrases.Count() < 2 ||
      !(SizeDifference(edge, next) <= kSameFontSize)) {
    return false;
  }
  const float size = SizeOf(edge), least = std::max(2.5f * size, 30.0f);
  const CJXQDFLR_FloatRange a = edge.phrases.Front(), b = next.phrases.Front();
  // Short texts line up by chance, so both must be at least 30 long, or 35 at font size 14. As
  // starts and ends must both agree, the texts are also about equally long.
  if (a.Length() < least || b.Length() < least ||
      !RangesWithinDistance(a, b, std::min(0.55f * size, 5.0f), Align::StartsAndEnds)) {
    return false;
  }
  const CJXQ_WideString text = TextOver(edge, a), other = TextOver(next, b);
  // Keeps the look at the last character but one in bounds.
  if (std::min(text.GetLength(), other.GetLength()) < 3) return false;
  const auto before_last = [](const CJXQ_WideString& string) { return string[string.GetLength() - 2]; };
  // "Loans to banks:" and "Loans to others:" share their last character and their first. Two texts
  // that both end in a colon pass whatever else they hold, even if the colons are different
  // characters.
  const bool end_alike = text.back() == other.back() &&
                         (text.front() == other.front() || before_last(text) == before_last(other));
  return (end_alike || (IsBasicColonChar(text.back()) && IsBasicColonChar(other.back()))) &&
         pair.IsNear(/*strict=*/false);
}

bool AreSingleBlockLinesJoined(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  // The row with more phrases must have exactly two: this is for a line of text that one wide
  // blank has split, not for real rows of cells.
  if (!(SizeDifference(edge, next) <= 1) || std::max(edge.phrases.Count(), next.phrases.Count()) != 2) {
    return false;
  }
  // One measure serves three times: as the widest blank to close, as the tolerance for both ends,
  // and as the largest distance between the lines. At font size 10 it is 12.5.
  const float size = SizeOf(edge), narrow = std::min(1.25f * size, 15.0f);
  const CJXQDFLR_RangeList a = RangeListCopyClosingGaps(edge.phrases, narrow);
  const CJXQDFLR_RangeList b = RangeListCopyClosingGaps(next.phrases, narrow);
  const float least = std::max(6 * size, 50.0f);
  return a.Count() == 1 && b.Count() == 1 && a.Front().Length() >= least && b.Front().Length() >= least &&
         RangesWithinDistance(a.Front(), b.Front(), narrow, Align::StartsAndEnds) &&
         AreTextsAdjacent(pair, a.Front(), b.Front()) &&
         LineRecordGap(edge, next, MeasureFrom::kRules) <= narrow;
}

bool IsSubtotalRow(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  if (next.phrases.Count() < 2 || pair.columns.Count() < 2 ||
      !(SizeDifference(edge, next) <= kSameFontSize)) {
    return false;
  }
  const float tolerance = std::min(0.35f * SizeOf(edge), 2.5f);
  const auto start_in_line = [tolerance](const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
    return RangesWithinDistance(a, b, tolerance, Align::Starts);
  };
  const CJXQDFLR_FloatRange first = next.phrases.Front(), second = next.phrases.At(1);
  // The second phrase has to meet a single column and begin where that does, which shows that the
  // line follows the columns and is not running text.
  const CJXQDFLR_RangeList met = RangesMeeting(pair.columns, second);
  // The first phrase must hold the Chinese word for a subtotal, anywhere in it. The view is used
  // within this expression only, while the string it looks at still exists.
  return start_in_line(first, edge.phrase_extent) && start_in_line(first, pair.columns.Front()) &&
         met.Count() == 1 && start_in_line(met.Front(), second) &&
         std::u16string_view(TextOver(next, first)).find(u"小计") != std::u16string_view::npos;
}

// ---- A single phrase

bool IsOnePhraseRowContinuation(const RowPair& pair) {
  // The next line must have a phrase. Below the table, one that runs under two or more cells is
  // refused, since it is not the second line of any one of them.
  const CJXQDFLR_RangeList cells = RangesMeeting(pair.edge.phrases, pair.next.phrases.Front());
  if (cells.IsEmpty() || !HasSizeOfRow(pair, cells.Extent()) ||
      (pair.side == TableEdge::kBottom && cells.Count() >= 2)) {
    return false;
  }
  const bool strict = !JoinsLoosely(pair);
  if (strict && !JoinsInLine(pair, cells)) return false;
  // A blank of up to one font size is accepted in any case, even where the strict allowance is
  // smaller.
  return pair.IsNear(strict) || LineRecordGap(pair.edge, pair.next, MeasureFrom::kRules) <= SizeOf(pair.edge);
}

bool IsPointerCellContinuation(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  // With exactly three phrases and three columns, the places 1 and 2 used further down exist.
  if (next.phrases.Count() != 1 || edge.phrases.Count() != 3 || pair.columns.Count() != 3 ||
      !(SizeDifference(edge, next) <= 1)) {
    return false;
  }
  const float size = SizeOf(edge);
  const CJXQDFLR_FloatRange phrase = next.phrases.Front(), sign = edge.phrases.At(1),
                            meaning = edge.phrases.At(2);
  const auto holds = [&](const CJXQDFLR_FloatRange& place) {
    return place.Inflated(0.5f * size, 0.5f * size).Contains(phrase);
  };
  // The phrase may lie within the meaning as far as that reaches in the edge row, or anywhere in
  // the third column, because the first line of a meaning can be shorter than the next.
  return sign.Length() <= 2 * size && TextOver(edge, sign) == u"指" &&
         RangesWithinDistance(phrase, meaning, 16, Align::StartsOrEnds) &&
         (holds(meaning) || holds(pair.columns.At(2))) &&
         pair.Distance() <= std::max(1.5f * size, GetLargeGapThreshold(pair.context));
}

// Rules out titles first, then asks for evidence from strongest to weakest: text that reads on, a
// cell in line, a heading over some columns. The first that applies gives the answer by its own
// distance, and no later one is tried.
bool IsBackgroundRowContinuation(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  if (!IsPlainOnePhraseLine(next) || !(SizeDifference(edge, next) <= kLikeFontSize) ||
      edge.phrases.IsEmpty()) {
    return false;
  }
  const bool above = pair.side == TableEdge::kTop;
  const CJXQDFLR_RangeList& columns = pair.columns;
  const CJXQDFLR_FloatRange phrase = next.phrases.Front(), width = columns.Extent();
  const float size = SizeOf(next), loosely = 1.2f * size;
  const auto is_in_line = [&](const CJXQDFLR_FloatRange& range) {
    return RangesWithinDistance(range, phrase, 0.25f * size, Align::Any);
  };
  const auto is_centred = [&](float tolerance, const CJXQDFLR_FloatRange& range) {
    return AreCentredWithin(tolerance, range, phrase);
  };
  const bool is_in_first = RangeListFindOverlapping(columns, phrase) == 0;

  if (above && is_in_first) {
    const CJXQDFLR_FloatRange cell = edge.phrases.Front();
    // Texts at the start of the first column line up with nearly anything there, so that proves
    // nothing. What remains are indented or centred ones, and these must be in line with the cell.
    if (RangesWithinDistance(columns.Front(), cell, loosely, Align::Starts) ||
        RangesWithinDistance(columns.Front(), phrase, loosely, Align::Starts) || !is_in_line(cell)) {
      return false;
    }
  }
  const CJXQDFLR_RangeList cells = RangeListKeepOverlapping(edge.phrases, next.phrases);
  if (cells.IsEmpty()) return false;
  const CJXQDFLR_FloatRange extent = cells.Extent();
  if (!above && (cells.Count() != 1 || phrase.Length() > 2 * extent.Length())) return false;
  const bool is_centred_on_all = is_centred(2 * size, width);
  // Centred on the whole table but not in line with the cells under or over it, it is a title or a
  // note.
  if (is_centred_on_all && !is_in_line(extent)) return false;

  const bool is_part_of_row = cells.Count() != edge.phrases.Count();
  // As in PhraseItemsAdjacent, the end at which lines follow each other anyway is left out. With
  // three cells, a phrase that reaches column index 2 gives 3 == 1 + 2 and may not read on; at
  // index 1 it may.
  const bool may_read_on =
      is_part_of_row && above
          ? !is_in_first
          : edge.phrases.Count() != 1 + RangeListFindOverlapping(columns, phrase, /*first=*/false);
  if (may_read_on && AreTextsAdjacent(pair, extent, phrase)) return IsNearOnShading(pair, /*tight=*/false);
  if (cells.Count() == 1 && is_in_line(extent)) return IsNearOnShading(pair, /*tight=*/is_in_first);
  // What is left to ask is about headings, and those stand above.
  if (!above) return false;

  // A heading over some of the columns.
  const bool is_over_rule = HasOnePieceOfRule(next) && is_centred(loosely, next.rule->profile.Front()) &&
                            RangeListKeepOverlapping(columns, next.rule->profile).Count() < columns.Count();
  if (!is_over_rule) {
    if (is_centred_on_all || is_in_first) return false;
    const bool is_over_cells =
        is_centred(size, extent) ||
        (is_part_of_row && is_centred(2 * size, ExtentWithLeadingGap(edge.phrases, 0)));
    if (!is_over_cells) {
      CJXQDFLR_RangeList values = columns;
      // Takes the names of the rows out of a copy, so that a heading can be centred over the
      // values alone. With fewer than three columns there would be a single column of values, and
      // nothing to head.
      values.RemoveAt(0);
      if (columns.Count() < 3 || !is_centred(2 * size, ExtentWithLeadingGap(values, 0))) return false;
    }
  }
  return IsNearOnShading(pair, /*tight=*/true);
}

// ---- A heading above

bool IsHeaderCentredOnBlockColumns(const RowPair& pair) {
  const TextTableRow &edge = pair.edge, &next = pair.next;
  if (!HasOnePieceOfRule(next)) return false;
  const CJXQDFLR_FloatRange rule = next.rule->profile.Front(), phrase = next.phrases.Front();
  const CJXQDFLR_RangeList met = RangesMeeting(pair.columns, rule);
  // The rule has to group some columns, but neither all of them nor the first.
  if (met.IsEmpty() || met.Count() >= pair.columns.Count() ||
      RangeListFindOverlapping(pair.columns, rule) == 0) {
    return false;
  }
  const float tolerance = std::max(1.25f * SizeOf(next), 10.5f);
  // Centred on its rule is not enough as long as the rule meets fewer than four columns: then the
  // phrase must be centred on those columns as well, or on the cells in them.
  return AreCentredWithin(tolerance, rule, phrase) &&
         (met.Count() >= 4 || AreCentredWithin(tolerance, met.Extent(), phrase) ||
          AreCentredWithin(tolerance, RangesMeeting(edge.phrases, rule).Extent(), phrase));
}

bool IsHeaderCentredOnPhrasesOrColumns(const RowPair& pair) {
  constexpr float kBehind = 2.5f;  // points
  const CJXQDFLR_RangeList &columns = pair.columns, &cells = pair.edge.phrases;
  const CJXQDFLR_FloatRange phrase = pair.next.phrases.Front();
  const float tolerance = std::max(1.5f * SizeOf(pair.next), 15.0f);
  // Tries three stretches: the cells, if they leave a column free; all columns but the first; and,
  // from six columns on, all but the first two, for tables that name their rows in two columns.
  return (cells.Count() >= 2 && RangesMeeting(columns, pair.edge.phrase_extent).Count() < columns.Count() &&
          AreCentredWithin(tolerance, ExtentWithLeadingGap(cells, kBehind), phrase)) ||
         (columns.Count() >= 3 && AreCentredWithin(tolerance, ExtentWithoutFirst(columns, 1), phrase)) ||
         (columns.Count() >= 6 && AreCentredWithin(tolerance, ExtentWithoutFirst(columns, 2), phrase));
}

bool IsPhraseCentredOnListPair(const TextTableRow& heading, const CJXQDFLR_RangeList& list) {
  constexpr float kBehind = 2.5f;  // points
  const CJXQDFLR_FloatRange phrase = heading.phrases.Front();
  const int gap = RangeListFindOverlappingGap(list, phrase);
  // A gap has a range on either side, so once one is found, the ranges at `gap` and `gap + 1` both
  // exist.
  if (RangesMeeting(list, phrase).Count() > 2 || gap < 0) return false;
  const CJXQDFLR_FloatRange two = list.At(gap).United(list.At(gap + 1));
  const float size = SizeOf(heading);
  // Columns of numbers set to the right leave room before them, so a second try widens the pair by
  // its own gap. Neighbours at 100–140 and 180–220 have their centre at 160, and widened to
  // 60–222.5 at 141.25. The second try has twice the tolerance.
  return two.Contains(phrase) && (AreCentredWithin(std::max(0.75f * size, 7.5f), two, phrase) ||
                                  AreCentredWithin(std::max(1.5f * size, 15.0f),
                                                   two.Inflated(list.GapAt(gap).Length(), kBehind), phrase));
}

bool PhrasesSpanColumnPairs(const TextTableRow& headings, const CJXQDFLR_RangeList& list) {
  const float size = SizeOf(headings);
  const CJXQDFLR_RangeList& phrases = headings.phrases;
  // Not every heading has to sit over a pair, but two must, so a single phrase never passes.
  return list.Count() >= 2 * phrases.Count() &&
         phrases.ExtremeGap(Extreme::kSmallest) >= std::min(2.2f * size, 18.0f) &&
         std::ranges::count_if(phrases, [&](const CJXQDFLR_FloatRange& phrase) {
           return IsPhraseCentredOnColumnPair(list, phrase, std::max(2 * size, 18.0f));
         }) > 1;
}

bool IsTwoPhraseHeaderOverColumns(const RowPair& pair) {
  const CJXQDFLR_RangeList &headings = pair.next.phrases, &cells = pair.edge.phrases;
  // The first heading names the column of row names, so the edge row must have no cell under it.
  if (headings.Count() != 2 || cells.Count() < 2 || pair.columns.Count() < 3 ||
      !RangesMeeting(cells, headings.Front()).IsEmpty()) {
    return false;
  }
  const float size = SizeOf(pair.next), tolerance = std::max(0.75f * size, 8.0f);
  // A second heading that ends with the last column may belong to that column alone and is
  // refused.
  return ListFirstsStartTogether(pair.columns, headings, tolerance) &&
         !RangesWithinDistance(pair.columns.Back(), headings.Back(), tolerance, Align::Ends) &&
         IsPhraseCentredOnColumnPair(pair.columns, headings.Back(), std::max(2 * size, 18.0f));
}

}  // namespace layout::ColumnSplit
