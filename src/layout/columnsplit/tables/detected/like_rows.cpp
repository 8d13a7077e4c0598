// A first look at the lines around a long table: how far does it go for certain?

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/tables/detected/candidate_boxes.h"
#include "layout/columnsplit/tables/detected/row_fit.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// A share that is rounded up where it is used: of 5 gaps it asks for 4, of 3 gaps for 2.
constexpr float kMostColumns = 0.66f;

enum class Verdict : uint8_t {
  kRow,
  kUndecided,  // it belongs to the table if a row follows
  kStop,
};

// One line beyond the edge, seen together with the table as it was found. The size change and the
// gap are measured against the neighbour on the inside, which may itself be a line that is still
// undecided.
struct LineToMatch {
  const RowFit& fit;
  const TextTableRow& row;
  const TextTableRow& inner;  // its neighbour on the table's side
  bool is_inner_row;          // for which the answer was kRow
  TableEdge edge;

  const CJXQDFLR_RangeList& phrases() const { return row.phrases; }
  float size() const { return row.line->font_size; }
  float SizeChange() const { return std::fabs(size() - inner.line->font_size); }
  CJXQDFLR_FloatRange Gap() const { return FloatRangeGapBetween(inner.extent, row.extent); }
};

int RoundedUp(float share, int count) {
  return static_cast<int>(std::ceil(share * static_cast<float>(count)));
}

int CountColumnGapsIn(const CJXQDFLR_RangeList& phrases, const CJXQDFLR_RangeList& columns) {
  int count = 0;
  // A gap counts when a phrase covers it from end to end; text that merely reaches into it does
  // not.
  for (int gap = 0; gap < columns.GapCount(); ++gap) count += phrases.ContainsRange(columns.GapAt(gap));
  return count;
}

// This can only stop the table or leave the question open. The line must lie in a block, and none
// of the pieces into which that block is divided may be a ruled table.
Verdict MatchRuledTable(const LineToMatch& line) {
  const ColumnContext& context = line.fit.context;
  const ColumnBlock* block = FindSingleBlockOverlapping(context, line.row.extent, Axis::Y);
  if (!block) return Verdict::kStop;
  const ColumnBlock& divided = Divided(context, *block);
  const bool is_ruled = std::ranges::any_of(
      divided.sub_blocks, [&](const ColumnBlock& piece) { return IsRuledTableBlock(context, piece); });
  return is_ruled ? Verdict::kStop : Verdict::kUndecided;
}

// What a single phrase says by its text.
bool EndsTable(const LineToMatch& line, std::u16string_view text, bool crosses_gaps) {
  constexpr std::u16string_view kContinued[] = {u"续表", u"續表", u"接上页"};
  constexpr std::u16string_view kNotes[] = {u"附注", u"附註"};
  const auto has_one_of = [text](const auto& words) {
    return std::ranges::any_of(words, [text](auto word) { return text.find(word) != text.npos; });
  };
  // Text that ends like a sentence stops the table at once if it runs across a gap between
  // columns. Otherwise it does so below the table only, and if the next line is far away: more
  // than 40 at 10 points.
  if (text.empty()) return true;
  if (IsSentenceEndChar(text.back())) {
    if (crosses_gaps) return true;
    // The last line of a paragraph.
    if (line.edge == TableEdge::kBottom && line.row.next &&
        LineRecordGap(line.row, *line.row.next, MeasureFrom::kRules) > std::max(4 * line.size(), 30.0f)) {
      return true;
    }
  }
  // The words for a continued table count wherever they stand in the text, those for notes only if
  // the text ends with a colon.
  return text.size() >= 2 &&
         (has_one_of(kContinued) || (IsBasicColonChar(text.back()) && has_one_of(kNotes)));
}

Verdict MatchOnePhrase(const LineToMatch& line) {
  constexpr float kMostChange = 3;  // points by which the type may change
  // Written as a negation so that a size that is not a number stops as well. A change between 1.9
  // and 3 points passes only if this function answers kRow, since MatchSeveralPhrases has the
  // lower limit and tests it before it counts phrases.
  if (!(line.SizeChange() <= kMostChange)) return Verdict::kStop;
  if (line.phrases().Count() != 1) return Verdict::kUndecided;
  const ColumnContext& context = line.fit.context;
  const CJXQDFLR_RangeList& columns = line.fit.columns();
  const CJXQDFLR_FloatRange phrase = line.phrases().Front();
  const int column = RangeListFindOverlapping(columns, phrase);
  const int crossed = CountColumnGapsIn(line.phrases(), columns);
  if (column < 0 || IsTableTitleLine(context, *line.row.line) ||
      crossed >= RoundedUp(kMostColumns, columns.GapCount()) ||
      (crossed > 0 && line.SizeChange() > 1 && IsLargeGapRelation(context, line.Gap())) ||
      EndsTable(line, CollectLineItemsInSpan(*line.row.line, phrase), crossed > 0)) {
    return Verdict::kStop;
  }
  // These lines wait for a row to follow. A phrase in the last column, or one beside a line that
  // is undecided itself, is not proof enough.
  if (crossed > 0 || column == columns.Count() - 1 || !line.is_inner_row) return Verdict::kUndecided;

  // It goes on with the text of the cell next to it.
  const CJXQDFLR_FloatRange span = RangeListSpanOverlapping(columns, phrase).United(phrase);
  const CJXQDFLR_FloatRange band = line.inner.extent.United(line.row.extent);
  return ApplyToLinesInSpan(context, band, span).IsValid() ? Verdict::kRow : Verdict::kUndecided;
}

// "1.   Income", or a list beside the first column.
bool IsListOrLeaderRow(const LineToMatch& line) {
  const CJXQDFLR_RangeList &phrases = line.phrases(), &columns = line.fit.columns();
  if (phrases.Count() != 2 || phrases.Extent().lo > columns.Front().hi) return false;
  if (IsListLine(line.fit.context, *line.row.line)) return true;
  if (columns.Count() < 3 || phrases.Front().Length() >= std::min(2 * line.size(), 18.0f)) return false;
  const CJXQ_WideString text = CollectLineItemsInSpan(*line.row.line, phrases.Front());
  // Two characters, the second a dot, as in "1."; a number such as "12." is too long for this test
  // and is left to IsListLine.
  return text.GetLength() == 2 && IsLeaderDotChar(text.back());
}

// Latin text whose words stand evenly apart, across the blanks between columns.
bool IsSpacedText(const LineToMatch& line) {
  if (!line.row.line->is_latin) return false;
  const auto usual = RangeListDominantGapRange(line.phrases(), 0.25f * line.size());
  // Without a usual blank nothing is joined. If the usual blank is wider than 1.25 times the type
  // size, it is taken for one between columns and not between words.
  const float widest = usual ? usual->hi : 0;
  if (widest > 1.25f * line.size()) return false;
  const CJXQDFLR_RangeList joined = RangeListCopyClosingGaps(line.phrases(), widest);
  return CountColumnGapsIn(joined, line.fit.columns()) >= RoundedUp(0.5f, line.fit.columns().GapCount());
}

Verdict MatchSeveralPhrases(const LineToMatch& line) {
  const TextTable& table = line.fit.table;
  const CJXQDFLR_RangeList &phrases = line.phrases(), &columns = table.columns;
  constexpr float kMostChange = 1.9f;  // points by which the type may change
  if (!(line.SizeChange() <= kMostChange)) return Verdict::kStop;
  // Two of the separators are the outer ones, so three mean at least one inside the table.
  if (phrases.Count() < 2 || table.separators.size() < 3) return Verdict::kUndecided;
  if (IsSpacedText(line) || IsListOrLeaderRow(line) || IsTableTitleLine(line.fit.context, *line.row.line)) {
    return Verdict::kStop;
  }
  const int crossed = CountColumnGapsIn(phrases, columns);
  const int at_separators = CountSingleSeparatorGaps(phrases, table);
  // Phrases that cover many gaps are running text. If no separator lies in a blank of the line,
  // one covered gap is enough to stop.
  if (crossed >= RoundedUp(kMostColumns, columns.GapCount()) || (at_separators == 0 && crossed > 0)) {
    return Verdict::kStop;
  }
  if (crossed > 0) return Verdict::kUndecided;
  const int inner_separators = static_cast<int>(table.separators.size()) - 2;
  // With four inner separators three must lie in blanks of the line, and never fewer than two.
  if (at_separators > 0 && at_separators >= std::max(2, RoundedUp(kMostColumns, inner_separators))) {
    return Verdict::kRow;
  }

  const CJXQDFLR_RangeList aligned =
      RangeListKeepMatched(columns, phrases, 0.25f * line.fit.unit, Align::StartsOrEnds);
  // Columns that the line meets, together with the phrases that meet none. If three of four
  // phrases match a column, `all` has four ranges, three are asked for, and the line can pass;
  // with two of four it stays undecided.
  const CJXQDFLR_RangeList all = UniteRangeLists(aligned, phrases);
  const int least = RoundedUp(kMostColumns, all.Count());
  if (aligned.Count() < least) return Verdict::kUndecided;
  if (at_separators > 0 && least > 2) return Verdict::kRow;
  const CJXQDFLR_FloatRange gap = line.Gap();
  // From here on the evidence is weaker, so the line must also be near. With a unit of 10 the
  // limit is 70.
  if (IsLargeGapRelation(line.fit.context, gap) || gap.Length() >= std::max(6 * line.fit.unit, 70.0f)) {
    return Verdict::kUndecided;
  }
  if (at_separators > 0 && least == 2 && columns.Count() > 2) return Verdict::kRow;
  // Without a separator each range must match, and there must be at least two of them.
  return least > 1 && aligned.Count() == all.Count() ? Verdict::kRow : Verdict::kUndecided;
}

// The first that has an answer gives it.
Verdict MatchLine(const LineToMatch& line) {
  // The order matters: a ruled table nearby stops the line before its phrases can make it a row.
  for (const auto match : {MatchRuledTable, MatchOnePhrase, MatchSeveralPhrases}) {
    const Verdict verdict = match(line);
    if (verdict != Verdict::kUndecided) return verdict;
  }
  return Verdict::kUndecided;
}

// How many lines beyond the edge belong to the table.
int CountLikeRows(const RowFit& fit, TableEdge edge) {
  int farthest = 0;
  bool is_inner_row = true;
  for (int i = 1; const TextTableRow* row = fit.RowFromEdge(edge, i); ++i) {
    const Verdict verdict = MatchLine({fit, *row, *fit.RowFromEdge(edge, i - 1), is_inner_row, edge});
    if (verdict == Verdict::kStop) break;
    is_inner_row = verdict == Verdict::kRow;
    if (is_inner_row) farthest = i;
  }
  return farthest;
}

// The lines may belong to the next table.
bool IsBandFreeOfOtherRects(const RowFit& fit, TableEdge edge, int lines) {
  // Needs at least one line, which the caller makes sure of before it asks.
  const CJXQDFLR_FloatRange band =
      fit.RowFromEdge(edge, 1)->extent.United(fit.RowFromEdge(edge, lines)->extent);
  const float centre = fit.table.extent.Center();
  return std::ranges::none_of(GetAcceptedTableBoxes(fit.context), [&](const TableBox& found) {
    // A box that holds the centre of this table is taken for its own and does not count as another
    // one.
    const CJXQDFLR_FloatRange other = Along(found.box, Axis::Y);
    return !other.ContainsValue(centre) && RangesOverlap(other, band, Touching::DoesNotCount);
  });
}

}  // namespace

bool StretchToLikeRows(RowFit& fit) {
  constexpr int kFewRows = 4;
  // A difference of more than four means at least six rows; with fewer there is too little to
  // compare a line with.
  if (fit.table.kind == TextTable::Kind::kDetectedUnsure ||
      fit.table.last_row - fit.table.first_row <= kFewRows) {
    return false;
  }
  // Both ends are judged by the table as it was found.
  constexpr TableEdge kEdges[] = {TableEdge::kTop, TableEdge::kBottom};
  // Filled for both edges before either is moved, since MoveEdge changes the table that
  // CountLikeRows reads. If another box lies in the way, that side gets no lines at all, not just
  // fewer.
  int added[] = {0, 0};
  for (const TableEdge edge : kEdges) {
    const int lines = CountLikeRows(fit, edge);
    if (lines > 0 && IsBandFreeOfOtherRects(fit, edge, lines)) added[static_cast<int>(edge)] = lines;
  }
  bool has_grown = false;
  for (const TableEdge edge : kEdges) {
    if (fit.MoveEdge(edge, added[static_cast<int>(edge)])) has_grown = true;
  }
  return has_grown;
}

}  // namespace layout::ColumnSplit
