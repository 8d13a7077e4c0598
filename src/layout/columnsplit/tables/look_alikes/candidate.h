#pragma once

// What may be a table, as the rules see it that know what else it could be.

#include <deque>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

class Candidate {
 public:
  Candidate(const ColumnContext& context, const TextTable& table);

  const ColumnContext& context;
  const TextTable& table;
  const float unit;                          // the region's font size
  const std::span<const TextTableRow> rows;  // all lines that it meets
  const CJXQDFLR_FloatRange width;           // around its columns
  const CJXQDFLR_FloatRange inside;          // from the first blank between columns to the last

  int RowCount() const { return static_cast<int>(rows.size()); }
  int ColumnCount() const { return table.columns.Count(); }
  // Does not count the two margins.
  int InnerSeparatorCount() const { return static_cast<int>(table.separators.size()) - 2; }
  // A share of the rows, rounded down, but at least so many.
  int RowShare(float share, int least) const {
    return std::max(least, static_cast<int>(share * static_cast<float>(rows.size())));
  }

  // Returns what the lines have over a stretch, one item for each. Collected once for each stretch.
  std::span<const LineItem> TextsOver(const CJXQDFLR_FloatRange& span) const;
  int CountTexts(const CJXQDFLR_FloatRange& span, TextTest test) const {
    return CountLineItemsMatching(TextsOver(span), test);
  }
  float ShareOfTexts(const CJXQDFLR_FloatRange& span, TextTest test) const {
    return ShareOfItemsMatching(TextsOver(span), test);
  }

 private:
  struct Texts {
    CJXQDFLR_FloatRange span;
    std::vector<LineItem> items;
  };
  mutable std::deque<Texts> texts_;
};

// ---- What can it be?

bool IsContents(const Candidate& table);
bool IsList(const Candidate& table);
bool IsForm(const Candidate& table);
bool IsTextAcrossColumns(const Candidate& table);
bool IsArticlePage(const Candidate& table);
bool AreOptions(const Candidate& table);
bool AreNames(const Candidate& table);
bool AreNumberedFormulas(const Candidate& table);
bool HasUprightRule(const Candidate& table);
bool AreTitles(const Candidate& table);

// ---- Only asked of what stands in a box that looks like a table

bool HasNoRegularRows(const Candidate& table);
bool IsPageHeader(const Candidate& table);
// Returns whether its rules or its shading show that it is a table.
bool IsConfirmedByDrawing(const Candidate& table);

}  // namespace layout::ColumnSplit
