#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

struct LineSegment;

// How much lines read as the rows of a table without rules.
struct TableRows {
  float share = 0;             // of the lines that have the table's columns
  CJXQDFLR_RangeList columns;  // empty when there is no table
};

// Finds the row whose texts best fit the columns that lines have in common, and compares lines with it. With
// a span only what stands there counts.
class CJXQDFLR_NBTBLineParse {
 public:
  using Span = std::optional<CJXQDFLR_FloatRange>;

  explicit CJXQDFLR_NBTBLineParse(const ColumnContext& context) : context_(context) {}

  // Returns false when the lines are no rows; then there is no best one either.
  bool Evaluate(std::span<const ColumnTextLine> lines, const Span& span = {});
  bool LineMatchesBestRow(const ColumnTextLine& line, const Span& span = {}) const;

  const TableRows& Rows() const { return rows_; }

 private:
  struct Row {
    const ColumnTextLine* line;
    CJXQDFLR_RangeList texts;
    int aligned = 0;
  };

  bool BuildColumnModel(std::span<const ColumnTextLine> lines, const Span& span);
  CJXQDFLR_RangeList RefineEdgeClusters(CJXQDFLR_RangeList edges, Align edge,
                                        const CJXQDFLR_RangeList& columns,
                                        std::span<const int> rows_by_column) const;
  bool CheckColumns() const;
  bool AreNarrowColumnsWrittenOn(float narrow) const;
  bool HasNoProseRows() const;
  bool SharesColumn(const Row& row, int text) const;
  LineSegment TextAround(const Row& row, int text) const;
  bool IsProseInColumn(const LineSegment& text) const;
  float GetColumnWidthLimit(float most) const;

  const ColumnContext& context_;
  std::vector<Row> lines_;
  CJXQDFLR_RangeList best_;  // the texts of the best row
  TableRows rows_;
};

// Many rules ask about the same lines: the answer is kept.
TableRows ReadTableRows(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                        const CJXQDFLR_NBTBLineParse::Span& span = {});
// Must be called when the phrases of a line have changed.
void ForgetTableRows(ColumnContext& context);

}  // namespace layout::ColumnSplit
