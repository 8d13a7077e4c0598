#pragma once

// Missing rows. A row of the table may hold several lines of text: columns whose lines agree tell where rows
// begin, and so do numbers, and the first column.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- The fillers

// Finds the rows of a part of the table.
void FillRows(Fill& fill, const Area& part);
// Leaves the first column out, when it holds the titles of rows.
void FillBesideRowHeaderColumn(Fill& fill, const Area& table);
// Fills only the parts whose rows are known already. `parts` are the columns that have been filled, `rest`
// all others.
void FillRecordedBands(Fill& fill, const Area& table, std::span<const CJXQDFLR_IntRange> parts,
                       CJXQDFLR_IntRange rest);

// Returns whether the texts of all cells run on from line to line: these reach over most of their columns,
// but for the last ones.
bool HaveOnlyLongTexts(const std::vector<Area>& cells);
// Returns whether all columns have the same rows. Else the first column only heads them.
bool ShouldFillWholeTable(const Fill& fill, const Area& table);
// Rows that are numbered 1, 2, 3 or a, b, c in the first column.
bool AddRowRulingsFromFirstColumn(Fill& fill, const Area& table);

// Parts the lines of text that begin a row from those that go on in it.
struct RowStarts {
  explicit operator bool() const { return are_clear; }

  TextRows starts, others;
  bool are_clear = false;  // there are enough that begin one
};
RowStarts SplitSpanningBands(Fill& fill, const Area& part);
// Returns whether a line stands alone in the middle of the strip, and is not set like the text above it:
//
//   Chair            57 %     18
//             2023
//   Clock            86 %     10
bool IsTitleOfRows(const Area& strip, const TextRows& lines, size_t index);

// Proposes the rows of a strip between two lines. A strip may turn out to be one row but for its last column:
// then the answer is the part that still has to be filled, and the strip is to be finished after that.
std::optional<Area> BuildStripRowSeparators(Fill& fill, const Area& strip);

// ---- Tables that are ruled both ways but for some rows

// Returns whether the general fill is still needed.
bool CompleteRulings(Fill& fill);
// Rows from lines that each have a label and a number, where most columns hold numbers; some cells may be
// empty.
bool AddRowsBetweenNumbers(Fill& fill, const Area& part);
// Rows from lines of text that stand side by side in all columns. With `guard`, only where that is plausible.
bool InsertRowSeparatorsByTextLines(Fill& fill, const Area& part, bool guard);

}  // namespace layout
