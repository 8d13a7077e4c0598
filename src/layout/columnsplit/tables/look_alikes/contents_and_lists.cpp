// Printed contents and lists that look like a table: see candidate.h.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/page_numbers.h"

namespace layout::ColumnSplit {
namespace {

// ---- Contents

bool ContainsWord(std::u16string_view text, std::u16string_view word) { return text.find(word) != text.npos; }

// "目录", also with a few characters around it.
bool IsContentsTitleRecord(const TextTableRow* row) {
  if (!row) return false;
  constexpr std::u16string_view kTitles[] = {u"目录", u"目錄", u"前言"};
  const CJXQ_WideString text = CollectLineItemsInSpan(*row->line, row->phrase_extent);
  return text.size() >= 2 && text.size() <= 8 && ContainsAny(text, kTitles);
}

// "12.5", "$1,250", "8 %"
bool IsAmount(std::u16string_view text) {
  return std::ranges::any_of(text, IsUnicodeDigit) && std::ranges::none_of(text, [](char32_t c) {
           return IsLatinLetterOrFullwidth(c) || IsCjkScriptChar(c);
         });
}

// "Bolt    12.5    340": an entry has its title next to the page number, and only a label before that.
bool HasAmountBeforeLastCell(const TextTableRow& row) {
  const int cells = row.phrases.Count();
  return cells >= 3 && IsAmount(CollectLineItemsInSpan(*row.line, row.phrases.At(cells - 2)));
}

// What the entries of a table of contents are known by, counted over the rows.
struct EntryCounts {
  int entries = 0, with_leaders = 0, number_first = 0, number_last = 0, headings = 0;
};
EntryCounts CountEntries(const Candidate& table) {
  EntryCounts counts;
  for (const TextTableRow& row : table.rows) {
    if (!IsContentsLine(table.context, *row.line)) continue;
    const ContentsMarks& marks = row.line->contents;
    if (!marks.leaders && HasAmountBeforeLastCell(row)) continue;
    ++counts.entries;
    counts.with_leaders += marks.leaders;
    counts.number_first += marks.number_first;
    counts.number_last += marks.number_last;
    counts.headings += marks.is_heading;
  }
  return counts;
}

bool DoLastNumbersGoUpAndDown(const Candidate& table) {
  std::vector<int> numbers;
  for (const TextTableRow& row : table.rows) {
    if (row.phrases.IsEmpty()) continue;
    const std::optional<int> number = NumberAtEnd(CollectLineItemsInSpan(*row.line, row.phrases.Back()));
    if (number) numbers.push_back(*number);
  }
  return DoNumbersGoUpAndDown(numbers);
}

// The heads of a register of law: "條次 … 頁次", number of the article and of the page.
bool HasArticleAndPageHeads(const TextTableRow& row) {
  const auto is_head = [&](int phrase, std::u16string_view word) {
    const CJXQ_WideString text = CollectLineItemsInSpan(*row.line, row.phrases.At(phrase));
    return text.size() <= 4 && ContainsWord(text, word);
  };
  return row.phrases.Count() == 2 && is_head(0, u"條次") && is_head(1, u"頁次");
}

// Real tables of many rows have a shaded header, or heads of their own.
bool HasTableHeader(const Candidate& table) {
  if (table.RowCount() < 8) return false;
  const TextTableRow& first = table.rows.front();
  return HasArticleAndPageHeads(first) ||
         (!IsContentsLine(table.context, *first.line) &&
          IsAreaCoveredByLikeElements(table.context, first.extent, table.width));
}

// A cell that goes on in the next line, which entries of contents do not do in the middle of a row:
//
//   1    Length of the    12
//        first part
bool HasWrappedContentsCell(const Candidate& table) {
  if (table.ColumnCount() != 3 && table.ColumnCount() != 4) return false;
  const float tolerance = std::max(0.5f * table.unit, 5.0f);
  for (int i = 1; i < table.RowCount(); ++i) {
    const TextTableRow &row = table.rows[i], &above = table.rows[i - 1];
    if (row.phrases.Count() != 1 || above.phrases.Count() == 1 ||
        !(above.line->contents.number_first || above.line->contents.number_last)) {
      continue;
    }
    const CJXQDFLR_IntRange met = RangeListIndexRangeOverlapping(above.phrases, row.phrase_extent);
    if (met.Length() != 1 || met.begin <= 0 || met.begin >= above.phrases.Count() - 1) continue;
    const CJXQDFLR_FloatRange cell = above.phrases.At(met.begin);
    if (!RangesWithinDistance(cell, row.phrase_extent, tolerance, Align::Starts)) continue;
    const auto upper = MergeLineItemsInSpan(*above.line, cell);
    const auto lower = MergeLineItemsInSpan(*row.line, row.phrase_extent);
    if (upper && lower && AreRangesJoinedByKnownGap(table.context, upper->index_range, lower->index_range)) {
      return true;
    }
  }
  return false;
}

// Whether most rows are entries that reach over most columns.
bool HasContentsRows(const Candidate& table) {
  const int inner = table.InnerSeparatorCount();
  if (inner <= 0) return false;
  const int least = std::max(1, static_cast<int>(0.66f * inner));
  const std::span separators = std::span(table.table.separators).subspan(1, inner);
  const auto entries = std::ranges::count_if(table.rows, [&](const TextTableRow& row) {
    const auto covered = std::ranges::count_if(separators, [&](const CJXQDFLR_FloatRange& separator) {
      return row.line->cross_extent.Contains(separator);
    });
    return covered >= least && row.phrases.Count() <= 3 && IsContentsLine(table.context, *row.line);
  });
  return entries > 0 && entries > table.RowShare(0.5f, 0);
}

// A row with all columns, on shading of its own.
bool HasShadedFullRow(const Candidate& table) {
  return std::ranges::any_of(table.rows, [&](const TextTableRow& row) {
    return CountSingleSeparatorGaps(row.phrases, table.table) >= table.InnerSeparatorCount() &&
           IsAreaCoveredByLikeElements(table.context, row.extent, row.line->cross_extent);
  });
}

// ---- Lists

bool HasListLines(const Candidate& table) {
  // Lines that hold several items: so many are a list, however long the table is.
  constexpr int kManyLists = 7;
  constexpr size_t kFewSeparators = 4;
  int lists = 0, with_marks = 0, with_several_labels = 0, reading_on = 0;
  for (const TextTableRow& row : table.rows) {
    if (!IsListLine(table.context, *row.line)) continue;
    ++lists;
    with_marks += row.line->labels.have_marks;
    with_several_labels += row.line->labels.are_several;
    reading_on += LineHasRObjSucInlineGap(table.context, *row.line);
  }
  const float half = std::ceil(0.5f * static_cast<float>(table.rows.size()));
  if (table.rows.empty() || (with_several_labels <= kManyLists && lists < half)) return false;
  if (with_several_labels > 2) return true;
  if (lists < 2 || with_several_labels > 0 || table.table.separators.size() > kFewSeparators) return false;
  return lists == with_marks || reading_on >= half;
}

// A narrow column of equal signs beside a wide one:
//
//   •  The first item of the list
//   •  The second one
bool HasMarkerColumn(const Candidate& table) {
  const CJXQDFLR_RangeList& columns = table.table.columns;
  if (columns.Count() != 2 && columns.Count() != 3) return false;
  const CJXQDFLR_FloatRange markers = columns.At(columns.Count() - 2);
  if (columns.Back().Length() < std::max(10 * table.unit, 0.75f * table.width.Length()) ||
      markers.Length() > std::min(1.25f * table.unit, 15.0f)) {
    return false;
  }
  const std::span<const LineItem> items = table.TextsOver(markers);
  const int count = static_cast<int>(items.size());
  const int lines = table.table.last_row - table.table.first_row;
  if (static_cast<float>(count) < std::max(3.0f, 0.65f * lines) || items.front().text.size() != 1) {
    return false;
  }
  const auto equal = std::ranges::count(items, items.front().text, &LineItem::text);
  return equal == count || equal >= std::max(26, static_cast<int>(0.8f * count));
}

bool HasBulletPrefixLines(const Candidate& table) {
  static constexpr std::u16string_view kListBullets = u"#;・；";
  const std::span<const LineItem> items = table.TextsOver(table.width);
  const auto first = std::ranges::find_if(items, [](const LineItem& item) {
    return !item.text.IsEmpty() && kListBullets.find(item.FirstChar()) != kListBullets.npos;
  });
  if (items.size() <= 1 || first == items.end()) return false;
  const auto marked = std::ranges::count(items, first->FirstChar(), &LineItem::FirstChar);
  return marked >= std::max(3, static_cast<int>(0.65f * static_cast<float>(items.size())));
}

}  // namespace

// Titles with page numbers. Tables of numbers can look the same, but for their headers and shaded rows.
bool IsContents(const Candidate& table) {
  if (table.rows.empty()) return false;
  const TextTableRow& first = table.rows.front();
  if (IsContentsTitleRecord(&first) || IsContentsTitleRecord(first.previous)) return true;

  const EntryCounts counts = CountEntries(table);
  const bool has_few_columns = table.table.separators.size() < 5;
  const int half = table.RowShare(0.5f, 2);
  if (has_few_columns && counts.with_leaders >= std::min(half, 5)) return true;
  if (counts.entries <= half) return false;

  const bool has_numbers = counts.number_first > half || counts.number_last > half;
  if (has_numbers && HasTableHeader(table) && HasWrappedContentsCell(table)) return false;
  if (counts.with_leaders > half || counts.headings > 0) return true;
  if (counts.number_last > half && DoLastNumbersGoUpAndDown(table)) return false;
  return has_numbers && (has_few_columns || HasContentsRows(table)) && !HasShadedFullRow(table);
}

bool IsList(const Candidate& table) {
  return HasListLines(table) || HasMarkerColumn(table) || HasBulletPrefixLines(table);
}

}  // namespace layout::ColumnSplit
