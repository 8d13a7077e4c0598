// Rows that a detected box has missed, taken in one by one from the edges of the table.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/tables/detected/row_fit.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"

namespace layout::ColumnSplit {
namespace {

float TextSizeOf(const TextTableRow& row) { return row.line->font_size; }

// Pairs the row at the edge with the one just outside it. The result is empty when there is no
// such row, which ends the loop in AddWhile and makes the single-step methods return false.
std::optional<RowPair> NextTo(const RowFit& fit, TableEdge edge) {
  const TextTableRow* next = fit.RowFromEdge(edge, 1);
  if (!next) return {};
  return RowPair{fit.context, fit.columns(), *fit.RowFromEdge(edge, 0), *next, edge};
}

// The pair is built anew in each pass, because a row that was taken in becomes the edge row by
// which the next is judged. The first row that does not join ends the growth, even if later ones
// would fit.
bool AddWhile(RowFit& fit, TableEdge edge, bool (*joins)(const RowPair& pair)) {
  bool has_grown = false;
  while (const std::optional<RowPair> pair = NextTo(fit, edge)) {
    if (!joins(*pair)) break;
    has_grown = fit.MoveEdge(edge, 1);
  }
  return has_grown;
}

bool IsTitle(const RowPair& pair) { return IsTableTitleLine(pair.context, *pair.next.line); }

// ---- Several phrases

// A line of running text beside a row of a few short cells.
bool IsLineOfText(const RowPair& pair) {
  // The next row must be filled to more than 0.8 while the edge row is filled to less than half,
  // and its widest gap must stay under 1.25 font sizes, which is 12.5 points for 10-point text. A
  // row of cells would normally show a wider gap.
  const CJXQDFLR_RangeList& phrases = pair.next.phrases;
  return phrases.CoverageRatio() > 0.8f && pair.edge.phrases.CoverageRatio() < 0.5f &&
         phrases.ExtremeGap(Extreme::kLargest) < 1.25f * TextSizeOf(pair.next);
}

// How much proof is asked depends on how many phrases of the edge row the next row meets. Two or
// more allow growth at both edges; a single one is accepted at the bottom edge alone, and none
// refuses the row. Rows of four or more phrases skip the title test.
bool IsRowOfPhrases(const RowPair& pair) {
  if (pair.next.phrases.Count() < 4 && IsTitle(pair)) return false;
  const int met = RangeListKeepOverlapping(pair.edge.phrases, pair.next.phrases).Count();
  if (met >= 2) {
    return !IsLineOfText(pair) && (IsRowContinuation(pair) || HaveMatchingLeadPhrases(pair) ||
                                   (pair.side == TableEdge::kBottom && AreSingleBlockLinesJoined(pair)));
  }
  return met == 1 && pair.side == TableEdge::kBottom &&
         (HaveMatchingLeadPhrases(pair) || IsSubtotalRow(pair) ||
          (pair.edge.phrases.Count() == 1 && AreSingleBlockLinesJoined(pair)));
}

// ---- A single phrase

// The rules under the phrase stand for the cells beside it.
bool IsCompletedByRule(const RowPair& pair) {
  // Pieces of the rule are united with the phrase, so that empty cells get a place as well. A
  // phrase at 0 to 40 over pieces at 0 to 50 and 60 to 90 gives the cells 0 to 50 and 60 to 90,
  // which are then compared with the edge row.
  if (pair.edge.phrases.Count() < 2 || !pair.next.rule || pair.next.rule->profile.Count() < 2) return false;
  const CJXQDFLR_RangeList cells = UniteRangeLists(pair.next.phrases, pair.next.rule->profile);
  return cells.Count() >= 2 && PhrasesAlignWithList(pair.edge.phrases, cells, 0.5f * TextSizeOf(pair.next));
}

// Continuation is accepted at both edges. Failing that, the top edge looks for a pointer cell and
// the bottom edge for a rule that completes the row.
bool IsRowOfOnePhrase(const RowPair& pair) {
  return IsPlainOnePhraseLine(pair.next) && !IsTitle(pair) &&
         (IsOnePhraseRowContinuation(pair) ||
          (pair.side == TableEdge::kTop ? IsPointerCellContinuation(pair) : IsCompletedByRule(pair)));
}

// ---- Headings

enum class Heading : uint8_t { kNone, kLoose, kStrict };  // how far it may stand from its columns

// The rules of the table whose pieces are its columns.
const TextTableRule* FindColumnRules(const RowFit& fit) {
  // Returns the first rule that fits, or null, which FindHeadings has to test for. A rule without
  // a match to the separators counts as 0 and is passed over.
  for (const TextTableRule& rule : GetContextCommonANAData(fit.context).rules) {
    if (rule.profile.Count() >= 4 && rule.extent.Intersects(fit.table.extent) &&
        MatchBlockToSeparators(fit.context, rule, fit.table).value_or(0) > 1) {
      return &rule;
    }
  }
  return nullptr;
}

// Judges a row of several phrases as headings over groups of columns. The tests run in order and
// the first that decides wins, so a row over the outer columns is loose even if a later test would
// call it strict.
Heading FindHeadings(const RowFit& fit, const RowPair& pair) {
  const CJXQDFLR_RangeList& headings = pair.next.phrases;
  const float size = TextSizeOf(pair.next);
  // The tolerance is a quarter of the font size up to 2 points: 6-point text allows 1.5, 10-point
  // text allows 2.
  const auto starts_over = [&](const CJXQDFLR_FloatRange& heading, const CJXQDFLR_FloatRange& column) {
    return RangesWithinDistance(heading, column, std::min(0.25f * size, 2.0f), Align::Starts);
  };
  // Two headings over the first and the last of three or more columns leave the middle ones
  // without a heading of their own.
  if (pair.columns.Count() >= 3 && headings.Count() == 2 &&
      starts_over(headings.Front(), pair.columns.Front()) &&
      starts_over(headings.Back(), pair.columns.Back())) {
    return Heading::kLoose;
  }
  if (IsTwoPhraseHeaderOverColumns(pair)) return Heading::kStrict;
  // This refusal must stay ahead of the tests for column pairs, which could otherwise accept a row
  // whose phrases simply start where the columns do.
  if (ListFirstsStartTogether(headings, pair.columns, 2 * size)) return Heading::kNone;
  const TextTableRule* rules = FindColumnRules(fit);
  // Three ideas of the columns are tried: the pieces of a rule, the phrases of the edge row and
  // the columns found so far. One match is enough.
  const bool spans_pairs = (rules && PhrasesSpanColumnPairs(pair.next, rules->profile)) ||
                           PhrasesSpanColumnPairs(pair.next, pair.edge.phrases) ||
                           PhrasesSpanColumnPairs(pair.next, pair.columns);
  return spans_pairs ? Heading::kLoose : Heading::kNone;
}

// Takes the first phrase for the whole row, so the caller must have made sure that there is just
// one. AddCentredHeading does so with IsPlainOnePhraseLine.
Heading FindCentredHeading(const RowPair& pair) {
  const CJXQDFLR_FloatRange phrase = pair.next.phrases.Front();
  const std::span<const LineItem> items = ItemsOver(*pair.next.line, phrase);
  if (items.empty()) return Heading::kNone;
  // The text of the first item alone is searched, so the words are missed if they begin in a later
  // one.
  const std::u16string_view text = items.front().text;
  if (text.find(u"截至") != text.npos) return Heading::kLoose;  // "as of" a date
  if (IsHeaderCentredOnBlockColumns(pair)) return Heading::kLoose;
  // Centring on a pair is strict, but it is reached only after centring on block columns has
  // failed; swapping the two would ask for a shorter distance in cases that meet both.
  if (IsPhraseCentredOnListPair(pair.next, pair.edge.phrases) ||
      IsPhraseCentredOnListPair(pair.next, pair.columns)) {
    return Heading::kStrict;
  }
  return IsHeaderCentredOnPhrasesOrColumns(pair) ? Heading::kLoose : Heading::kNone;
}

// ---- Cells whose lines stand between those of their row
//
//   Region       Population
//   North and                      <- one half
//                    12,000
//   the islands                    <- the other

float BlankBetween(const TextTableRow& a, const TextTableRow& b) {
  return LineRecordGap(a, b, MeasureFrom::kText);
}

// Whether one of the two is a single phrase, and the other has it at the same place, among others.
bool IsOnePhraseOfOther(const TextTableRow& a, const TextTableRow& b) {
  // If both rows are single phrases, the first is taken as the single one. With 10-point text the
  // tolerance is 2.5, so a phrase at 61 to 99 matches a cell at 60 to 100 in a row that also has
  // one at 0 to 50.
  const bool a_is_single = a.phrases.Count() == 1;
  if (!a_is_single && b.phrases.Count() != 1) return false;
  const TextTableRow &single = a_is_single ? a : b, &other = a_is_single ? b : a;
  const CJXQDFLR_RangeList met = RangesMeeting(other.phrases, single.phrase_extent);
  return !met.IsEmpty() && RangesWithinDistance(met.Extent(), single.phrase_extent,
                                                std::max(0.25f * TextSizeOf(a), 2.0f), Align::StartsAndEnds);
}

// Both texts are taken from the extent of the first row, so swapping the arguments can change the
// result. Matching first and last characters in texts of more than two are enough: "(12)" and
// "(34)" are alike.
bool HaveLikeTexts(const TextTableRow& a, const TextTableRow& b) {
  const CJXQ_WideString text = CollectLineItemsInSpan(*a.line, a.phrase_extent);
  const CJXQ_WideString other = CollectLineItemsInSpan(*b.line, a.phrase_extent);
  return text.GetLength() > 2 && other.GetLength() > 2 && text.front() == other.front() &&
         text.back() == other.back();
}

// Tests whether two rows are halves of one cell with another row between them. Size, distance and
// overlap are required of both kinds of row; after that, the halves must follow each other in the
// text or look alike, except for the shortcut at the bottom edge.
bool AreWrappedCellHalves(const RowFit& fit, TableEdge edge, const TextTableRow& a,
                          const TextTableRow& between, const TextTableRow& b) {
  const float size = TextSizeOf(a);
  // The negated comparison also refuses a size that is not a number, for which a plain "greater
  // than 1" would be false.
  if (!(std::fabs(size - TextSizeOf(b)) <= 1)) return false;
  const bool are_single = a.phrases.Count() == 1 && b.phrases.Count() == 1;
  const float widest = std::max(a.phrase_extent.Length(), b.phrase_extent.Length());
  // Applies when a row has several phrases and the wider one is at least 4.5 font sizes long, up
  // to 40 points: 36 points for 8-point text, 40 for 10-point text. Such rows must then pass
  // IsOnePhraseOfOther.
  const bool are_aligned = !are_single && widest >= std::min(4.5f * size, 40.0f);
  if ((are_aligned && !IsOnePhraseOfOther(a, b)) || BlankBetween(a, b) > std::min(2.25f * size, 20.0f) ||
      !RangesOverlap(a.phrase_extent, b.phrase_extent, Touching::DoesNotCount)) {
    return false;
  }
  // Without that alignment, the row between must be blank over the whole width of both halves, or
  // its text would stand inside the cell.
  if (!are_aligned) {
    const CJXQDFLR_FloatRange both = a.phrase_extent.United(b.phrase_extent);
    if (!RangesMeeting(between.phrases, both).IsEmpty()) return false;
    // At the bottom edge, halves that start and end together need no further proof from their
    // text.
    if (edge == TableEdge::kBottom &&
        RangesWithinDistance(a.phrase_extent, b.phrase_extent, std::min(0.45f * size, 4.5f),
                             Align::StartsAndEnds)) {
      return true;
    }
  }
  const std::optional<LineItem> first = MergeLineItemsInSpan(*a.line, a.phrase_extent);
  const std::optional<LineItem> second = MergeLineItemsInSpan(*b.line, b.phrase_extent);
  return (first && second &&
          AreRangesJoinedByKnownGap(fit.context, first->index_range, second->index_range)) ||
         HaveLikeTexts(a, b);
}

// The name of a row in two lines, above and below the rest of it.
bool IsCentredLabelRow(const TextTableRow& above, const TextTableRow& row, const TextTableRow& below) {
  constexpr float kEqualSize = 0.1f, kClearlyLarger = 2.75f;  // points between font sizes
  const float size = TextSizeOf(above), in_line = std::min(0.2f * size, 1.5f);
  // The label must overlap the first phrase of the row and yet not start level with it: for
  // 10-point text, starts within 4.8 points are refused, as lines of an ordinary column would have
  // them.
  if (row.phrases.Count() < 2 || above.phrases.Count() != 1 || below.phrases.Count() != 1 ||
      !(std::fabs(size - TextSizeOf(below)) <= kEqualSize) ||
      !RangesWithinDistance(above.phrase_extent, below.phrase_extent, in_line, Align::Starts) ||
      !row.phrases.Front().Intersects(above.phrase_extent) ||
      RangesWithinDistance(above.phrase_extent, row.phrases.Front(), std::max(0.4f * size, 4.8f),
                           Align::Starts)) {
    return false;
  }
  // Means that the two label lines end at different places, not that their font is larger. In that
  // case the font must also exceed that of the row by more than 2.75 points: 12 over 9 passes, 12
  // over 10 does not.
  const bool is_larger =
      !RangesWithinDistance(above.phrase_extent, below.phrase_extent, in_line, Align::Ends);
  if (is_larger && !(size - TextSizeOf(row) > kClearlyLarger)) return false;

  const float gap_above = BlankBetween(row, above), gap_below = BlankBetween(row, below);
  const float difference = std::fabs(gap_above - gap_below), near = std::min(size, 10.0f);
  // With 10-point text, gaps of 5 above and 4 below pass, since they differ by less than 1.5. A
  // gap below of 10 or more is accepted only for lines with different ends, if it is under 20 and
  // the two differ by less than 10.
  const bool are_even = gap_below < near
                            ? difference < in_line
                            : is_larger && gap_below < std::min(2 * size, 22.5f) && difference < near;
  const auto has_text = [](const TextTableRow& label) {
    return CollectLineItemsInSpan(*label.line, label.phrase_extent).GetLength() > 2;
  };
  return are_even && has_text(above) && has_text(below);
}

// Two lines of a heading that stands over a rule, and that over some of the columns.
bool IsSpanningHeaderPair(const RowFit& fit, const TextTableRow& row, const TextTableRow& next,
                          const TextTableRow& outer) {
  // Both rows need a rule, and the outer one must be in a single piece. The row between holds one
  // phrase, and the outer heading may be no further away than 20 points or 2.25 font sizes,
  // whichever is less.
  const float size = TextSizeOf(row);
  if (fit.columns().Count() < 2 || next.phrases.Count() != 1 || outer.phrases.Count() != 1 || !row.rule ||
      !outer.rule || outer.rule->profile.Count() != 1 || !(std::fabs(size - TextSizeOf(outer)) <= 1) ||
      BlankBetween(row, outer) > std::min(2.25f * size, 20.0f)) {
    return false;
  }
  const CJXQDFLR_FloatRange rule = outer.rule->profile.Front(), heading = outer.phrases.Front();
  const float tolerance = std::min(0.5f * size, 4.0f);
  // The pieces of the inner rule that meet the outer one must together start and end with it:
  // pieces at 100 to 145 and 155 to 200 fit an outer rule at 100 to 200. A heading as wide as the
  // table is refused.
  const CJXQDFLR_RangeList pieces = RangesMeeting(row.rule->profile, rule);
  return rule.HasLength() && RangesWithinDistance(heading, rule, tolerance, Align::Centres) &&
         !heading.Contains(fit.width()) && !pieces.IsEmpty() &&
         RangesWithinDistance(pieces.Extent(), rule, tolerance, Align::StartsAndEnds);
}

// ---- Rows below a blank

bool IsShortTrailingBlock(const RowFit& fit, std::span<const TextTableRow> tail) {
  // An empty tail has to be refused here, because the last row is read below and the caller relies
  // on it before moving the edge.
  if (fit.columns().Count() < 4 || tail.empty() || tail.size() > 3) return false;
  const float tolerance = std::min(0.3f * fit.unit, 3.5f);
  const CJXQDFLR_FloatRange width = fit.width().Inflated(tolerance, tolerance);
  const float size = TextSizeOf(fit.rows[fit.table.last_row]);
  const bool is_like_table = std::ranges::all_of(tail, [&](const TextTableRow& row) {
    return width.Contains(row.line->cross_extent) && std::fabs(TextSizeOf(row) - size) <= 1;
  });
  // Just the last row is tested for its cells: two phrases, the first longer than 25 points or
  // 2.25 units, parted at one separator, and one of them starting with a column.
  const CJXQDFLR_RangeList& phrases = tail.back().phrases;
  return is_like_table && phrases.Count() == 2 &&
         phrases.Front().Length() > std::max(2.25f * fit.unit, 25.0f) &&
         CountSingleSeparatorGaps(phrases, fit.table) == 1 &&
         std::ranges::any_of(phrases, [&](const CJXQDFLR_FloatRange& phrase) {
           return std::ranges::any_of(fit.columns(), [&](const CJXQDFLR_FloatRange& column) {
             return RangesWithinDistance(phrase, column, tolerance, Align::Starts);
           });
         });
}

}  // namespace

bool AddRowsOfPhrases(RowFit& fit, TableEdge edge) { return AddWhile(fit, edge, IsRowOfPhrases); }
bool AddSinglePhrases(RowFit& fit, TableEdge edge) { return AddWhile(fit, edge, IsRowOfOnePhrase); }

// Takes in one row at most, unlike the methods that go through AddWhile. Headings found loosely
// may stand further off, but an edge row of a single phrase gives little to compare with, so the
// shorter distance is asked there too.
bool AddHeadings(RowFit& fit, TableEdge edge) {
  const std::optional<RowPair> pair = NextTo(fit, edge);
  if (!pair || pair->next.phrases.Count() < 2 ||
      !(std::fabs(TextSizeOf(pair->edge) - TextSizeOf(pair->next)) <= kLikeFontSize) || IsTitle(*pair)) {
    return false;
  }
  const Heading heading = FindHeadings(fit, *pair);
  return heading != Heading::kNone &&
         pair->IsNear(heading == Heading::kStrict || pair->edge.phrases.Count() == 1) &&
         fit.MoveEdge(edge, 1);
}

// A phrase that meets the first column, index 0, is refused before any centring is tested, so the
// labels of rows do not pass as headings.
bool AddCentredHeading(RowFit& fit, TableEdge edge) {
  const std::optional<RowPair> pair = NextTo(fit, edge);
  if (!pair || !IsPlainOnePhraseLine(pair->next) ||
      !(std::fabs(TextSizeOf(pair->edge) - TextSizeOf(pair->next)) <= kLikeFontSize) ||
      RangeListFindOverlapping(fit.columns(), pair->next.phrases.Front()) == 0 || IsTitle(*pair)) {
    return false;
  }
  const Heading heading = FindCentredHeading(*pair);
  return heading != Heading::kNone && pair->IsNear(heading == Heading::kStrict) && fit.MoveEdge(edge, 1);
}

// Looks past the next row, because a cell whose lines enclose a row can only be recognised from
// three rows at once. With two rows outside the edge, both are taken in together; if the edge row
// is itself the middle one, the row inside it is the other half and the edge moves by one.
bool AddWrappedRows(RowFit& fit, TableEdge edge) {
  const TextTableRow *row = fit.RowFromEdge(edge, 0), *next = fit.RowFromEdge(edge, 1);
  if (!next) return false;
  const TextTableRow *outer = fit.RowFromEdge(edge, 2), *inner = fit.RowFromEdge(edge, -1);
  const bool above = edge == TableEdge::kTop;
  if (outer && (AreWrappedCellHalves(fit, edge, *row, *next, *outer) ||
                (above && IsSpanningHeaderPair(fit, *row, *next, *outer)))) {
    return fit.MoveEdge(edge, 2);
  }
  if (inner &&
      (AreWrappedCellHalves(fit, edge, *inner, *row, *next) || IsCentredLabelRow(*inner, *row, *next))) {
    return fit.MoveEdge(edge, 1);
  }
  // A single phrase between two rows that are alike.
  return !above && outer && next->phrases.Count() == 1 && row->phrases.Count() == outer->phrases.Count() &&
         std::fabs(TextSizeOf(*row) - TextSizeOf(*outer)) <= 1 &&
         BlankBetween(*row, *outer) <= std::min(1.75f * TextSizeOf(*row), 15.0f) &&
         IsRowContinuation({fit.context, fit.columns(), *row, *outer, edge}) && fit.MoveEdge(edge, 2);
}

bool AddShortTail(RowFit& fit) {
  constexpr int kShort = 10;  // rows
  const TextTable& table = fit.table;
  // The last row is part of the table, so a difference of 10 means that at least 11 rows are
  // needed.
  if (table.last_row - table.first_row < kShort) return false;
  const CJXQDFLR_RangeList blocks = FindRowBlocks(fit.context, fit.rows);
  const int index = RangeListFindOverlapping(blocks, table.extent);
  const CJXQDFLR_FloatRange block = blocks.At(index);
  // The block of rows must hold the whole table and must not reach up to the row before it.
  // Otherwise the tail might belong to something that began above the table.
  if (!block.Contains(table.extent) ||
      (table.first_row > 0 && block.Contains(fit.rows[table.first_row - 1].extent))) {
    return false;
  }
  // The tail runs to the first row that leaves the block, and it is added whole or not at all.
  const auto begin = fit.rows.begin() + table.last_row + 1;
  const auto end = std::find_if(begin, fit.rows.end(),
                                [&](const TextTableRow& row) { return !block.Contains(row.extent); });
  return IsShortTrailingBlock(fit, {begin, end}) &&
         fit.MoveEdge(TableEdge::kBottom, static_cast<int>(end - begin));
}

}  // namespace layout::ColumnSplit
