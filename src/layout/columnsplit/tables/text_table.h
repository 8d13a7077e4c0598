#pragma once

// A table that only its text shows: no rules, but rows whose phrases stand below each other. Places lie in
// the region's reading frame, rows come from the top down.

#include <optional>
#include <span>
#include <vector>

#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// The rules at one height, which may lie under the rows.
struct TextTableRule {
  const RuleBand* band = nullptr;
  CJXQDFLR_FloatRange extent;          // across the lines
  CJXQDFLR_FloatRange profile_extent;  // along them
  CJXQDFLR_RangeList profile;          // without short ones
};

// A line of the region, seen as the row of a table.
struct TextTableRow {
  const ColumnTextLine* line = nullptr;
  CJXQDFLR_FloatRange extent;         // across the line
  CJXQDFLR_FloatRange phrase_extent;  // along it, before narrow gaps were closed
  CJXQDFLR_RangeList phrases;         // the texts of its cells
  const TextTableRow* previous = nullptr;
  const TextTableRow* next = nullptr;
  const TextTableRule* rule = nullptr;  // the one under it

  // ---- What rules have found out

  struct InTable {
    int table;  // its number
    bool is_row;
  };
  mutable std::optional<InTable> in_table;    // see IsLineTableRow
  mutable std::optional<bool> is_plain_text;  // see IsPlainOnePhraseLine
};

// All lines of a region as rows; row i is line i. Made once.
struct TextTableRows {
  explicit TextTableRows(const ColumnContext& context);
  TextTableRows(const TextTableRows&) = delete;
  TextTableRows& operator=(const TextTableRows&) = delete;

  std::vector<TextTableRule> rules;
  std::vector<TextTableRow> rows;
  mutable int table_count = 0;  // numbers the tables that are built from them
};
const TextTableRows& GetContextCommonANAData(const ColumnContext& context);

struct TextTable {
  enum class Kind : uint8_t { kFromText, kDetected, kDetectedUnsure };

  Kind kind = Kind::kFromText;
  int number = 0;                               // among the tables of the region
  CJXQDFLR_FloatRange extent;                   // across the lines
  int first_row = 0, last_row = 0;              // of the region's rows, both included
  CJXQDFLR_RangeList columns;                   // along the lines
  std::vector<CJXQDFLR_FloatRange> separators;  // the blanks around the columns, both margins included
};

// Returns what the lines over `band` have in common, if that makes a table of two columns or more.
std::optional<TextTable> BuildBorderlessTable(const ColumnContext& context, const CJXQDFLR_FloatRange& band);

}  // namespace layout::ColumnSplit
