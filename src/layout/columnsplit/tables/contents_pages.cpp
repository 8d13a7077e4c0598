// A table of contents lines up in columns too:
//
//   1    Introduction          3
//   1.1  What this is about    4

#include <algorithm>

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/tables/look_alikes.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/columnsplit/tables/row_tests.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

bool ContainsWord(std::u16string_view text, std::u16string_view word) { return text.find(word) != text.npos; }

// A null row counts as no title, so the caller can pass the row before the first one without
// testing it. The word may stand anywhere in the text, but the text must have 2 to 8 characters,
// which keeps out a sentence that merely mentions a preface.
bool IsContentsTitle(const TextTableRow* row) {
  constexpr std::u16string_view kTitles[] = {u"目录", u"目錄", u"前言"};
  if (!row) return false;
  const CJXQ_WideString text = CollectLineItemsInSpan(*row->line, row->phrase_extent);
  return text.size() >= 2 && text.size() <= 8 &&
         std::ranges::any_of(kTitles, [&](auto title) { return ContainsWord(text, title); });
}

// Heads over the numbers of articles and pages, as in a code of law.
bool HasHeadsOfLawIndex(const TextTableRow& row) {
  // The count is tested first because both phrases are then read by index. Four characters leave
  // room for two more beside each of the two-character words.
  if (row.phrases.Count() != 2) return false;
  const CJXQ_WideString article = CollectLineItemsInSpan(*row.line, row.phrases.At(0));
  const CJXQ_WideString page = CollectLineItemsInSpan(*row.line, row.phrases.At(1));
  return article.size() <= 4 && ContainsWord(article, u"條次") && page.size() <= 4 &&
         ContainsWord(page, u"頁次");
}

// Whether the text of an inner cell goes on in the next line, which has nothing else.
bool HasWrappedCatalogCell(const ColumnContext& context, const TextTable& table,
                           std::span<const TextTableRow> rows) {
  if (table.columns.Count() != 3 && table.columns.Count() != 4) return false;
  // Half the unit, but at least 5: a unit of 12 gives 6, a unit of 8 gives 5.
  const float tolerance = std::max(0.5f * GetContextMinUnit(context), 5.0f);
  for (size_t i = 1; i < rows.size(); ++i) {
    const TextTableRow &row = rows[i], &above = rows[i - 1];
    const ContentsMarks& marks = above.line->contents;
    // The row must be a lone phrase under a row of another count, and the line above must have a
    // number at one of its ends, as an entry has.
    if (row.phrases.Count() != 1 || above.phrases.Count() == 1 ||
        !(marks.number_first || marks.number_last)) {
      continue;
    }
    const CJXQDFLR_IntRange met = IntervalListIndexRangeOverlapping(above.phrases, row.phrase_extent);
    // The phrase has to meet exactly one cell above, and neither the first nor the last. Of three
    // cells that leaves index 1; a row of two cells has no inner one and drops out.
    if (met.Length() != 1 || met.begin <= 0 || met.begin >= above.phrases.Count() - 1) continue;
    const CJXQDFLR_FloatRange cell = above.phrases.At(met.begin);
    if (!IntervalsWithinDistance(cell, row.phrase_extent, tolerance, Align::Starts)) continue;
    const auto first = MergeLineItemsInSpan(*above.line, cell);
    const auto second = MergeLineItemsInSpan(*row.line, row.phrase_extent);
    if (first && second && AreRangesJoinedByKnownGap(context, first->index_range, second->index_range)) {
      return true;
    }
  }
  return false;
}

// Whether more than half of the rows are entries that reach over most of the columns, in few phrases.
bool HasCatalogRows(ColumnContext& context, const TextTable& table, std::span<const TextTableRow> rows) {
  // The first and last separators are the outer sides, so they are left out here and in the count
  // below. Returning early also keeps begin() + 1 and end() - 1 within the list.
  const int inner = static_cast<int>(table.separators.size()) - 2;
  if (inner <= 0) return false;
  // The product is cut down to a whole number: 5 inner separators ask for 3, while 3 give 1.98 and
  // so ask for 1. One is the least in any case.
  const int most = static_cast<int>(0.66f * inner);
  const int least = most < 2 ? 1 : most;
  const auto entries = std::ranges::count_if(rows, [&](const TextTableRow& row) {
    const auto over = std::count_if(
        table.separators.begin() + 1, table.separators.end() - 1,
        [&](const CJXQDFLR_FloatRange& separator) { return row.line->cross_extent.Contains(separator); });
    return over >= least && row.phrases.Count() <= 3 && IsCatalogLine(context, *row.line);
  });
  return entries > 0 && entries > static_cast<int>(0.5f * rows.size());
}

}  // namespace

// The signs are tried from the plainest to the weakest: a title in or just before the table, then
// leaders, then a majority of entries with numbers at their ends. Tests further down rely on the
// earlier ones having failed, so their order matters.
bool IsContentsPage(ColumnContext& context, const TextTable& table) {
  const std::span<TextTableRow> rows = CollectLineRecordsInSpan(context, table.extent);
  if (rows.empty()) return false;
  if (IsContentsTitle(&rows.front()) || IsContentsTitle(rows.front().previous)) return true;

  int entries = 0, with_leaders = 0, number_first = 0, number_last = 0, headings = 0;
  for (const TextTableRow& row : rows) {
    if (!IsCatalogLine(context, *row.line)) continue;
    const ContentsMarks& marks = row.line->contents;
    ++entries;
    with_leaders += marks.leaders;
    number_first += marks.number_first;
    number_last += marks.number_last;
    headings += IsTocHeadingText(CollectLineItemsInSpan(*row.line, row.line->cross_extent));
  }
  const int count = static_cast<int>(rows.size());
  // At least 2, so three entries are needed to get past the majority test, even in a table of
  // three rows.
  const int half = std::max(2, static_cast<int>(0.5f * count));
  const bool has_few_columns = table.separators.size() < 5;
  // Five lines with leaders are enough however long the table is; 6 rows need 3.
  if (has_few_columns && with_leaders >= std::min(half, 5)) return true;
  if (entries <= half) return false;

  // Tables may have numbers at their ends, too: these have a head, or cells of several lines.
  const bool has_numbers = number_first > half || number_last > half;
  // This refusal has to come before the test of leaders and headings, which would otherwise accept
  // the same table.
  if (has_numbers && count >= 8 &&
      (HasHeadsOfLawIndex(rows.front()) ||
       (!IsCatalogLine(context, *rows.front().line) &&
        IsAreaCoveredByLikeElements(context, rows.front().extent, table.columns.Extent()))) &&
      HasWrappedCatalogCell(context, table, rows)) {
    return false;
  }
  if (with_leaders > half || headings > 0) return true;
  if (!has_numbers || (!has_few_columns && !HasCatalogRows(context, table, rows))) return false;
  const int inner = static_cast<int>(table.separators.size()) - 2;
  // One row that has a gap for each inner separator and passes the test of like elements is enough
  // to refuse the page, since it looks like a filled row of data.
  return std::ranges::none_of(rows, [&](const TextTableRow& row) {
    return CountSingleSeparatorGaps(row.phrases, table) >= inner &&
           IsAreaCoveredByLikeElements(context, row.extent, row.line->cross_extent);
  });
}

}  // namespace layout::ColumnSplit
