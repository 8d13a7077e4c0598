#pragma once

// A table without any lines. Its header is cut off first, line by line; then short strokes below titles, and
// between groups of rows, tell how the body is divided:
//
//                 2021            2022
//              -----------    ------------
//   Region     Men   Women    Men    Women
//   North       12      15     14       13
//
// What neither tells is left to the general search for rows and columns.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

struct BorderlessTable {
  BorderlessTable(Fill& fill, const PixelRect& box);

  Area Whole() const { return fill.At(box); }
  void MoveTop(int y) {
    box.height = box.Rows().end - y;
    box.y = y;
  }

  Fill& fill;
  PixelRect box;                   // what is left below the header
  std::vector<GridPlace> strokes;  // thin paths, in drawing order
  LineRuns inferred_rows;  // lines that strokes have told, with the columns that they were drawn under
};

// ---- The first row (first_row.cpp). They add a line at most.

void InferFirstRowSeparator(BorderlessTable& table);
// "(in millions)" between two lines of text is no row.
void RecordBracketedNoteLines(BorderlessTable& table);
void SplitFirstRowBelowWidestLine(BorderlessTable& table);
// Titles in words stand above a line of numbers.
bool SplitHeaderRowByTextClass(Fill& fill, const Area& header);

// ---- The header (header_rows.cpp). Each cuts lines off the top, and wants to be asked again after a yes.

bool SplitTwoPartHeaderLine(BorderlessTable& table);
bool SplitColumnHeaderBlock(BorderlessTable& table);
bool SplitHeaderLines(BorderlessTable& table);
bool DropTitleRow(BorderlessTable& table);

// ---- The body (body_analysis.cpp)

void AnalyseRegion(BorderlessTable& table);

// ---- For them

// A line between two lines of text of a strip of the page, over the width of the box. Returns its row of
// pixels; nothing when there is no room for it.
std::optional<int> AddRowBetween(BorderlessTable& table, const CJXQDFLR_Rect& strip,
                                 const CJXQDFLR_FloatRange& lower, const CJXQDFLR_FloatRange& upper,
                                 std::string_view rule);
// Returns whether strokes run below an eighth of the box, at this height on the page.
bool HasBorderRowAcross(const BorderlessTable& table, const CJXQDFLR_FloatRange& rows);

}  // namespace layout
