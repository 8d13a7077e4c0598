#pragma once

// Short strokes among the lines of a table: are they rulings, or part of what is written? What is kept in
// these maps is content.

#include <set>

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Stretches of pixel lines that are strokes of the content.
using StrokeRuns = PerAxis<LineRuns>;

// Collects short stretches that no crossing line explains.
StrokeRuns CollectShortLineRuns(const Fill& fill);
// Strokes within the height of a text: struck-out words, leaders.
void AddInTextStrokeRuns(Fill& fill, LineRuns& rows);
// Adds underlines, and blanks to be filled in after a label.
void AddUnderlineRuns(Fill& fill, LineRuns& rows);
// Rows that may hold one of these, which `known` does not have yet.
LineRuns CollectStrokeCandidateRows(Fill& fill, const LineRuns& known);
// Drops rows of which nothing is drawn but one long stretch, or one that is repeated on other rows: these are
// the short rules of a column.
void DropStackedRunLines(int picture_width, LineRuns& rows);

// ---- Paths

// By their page objects.
struct DrawnObjects {
  bool IsContent(const CJXQDFLR_ContentElement& path) const {
    return symbols.contains(path.GetPageObjectIndex()) || composites.contains(path.GetPageObjectIndex());
  }

  std::set<const CJXQDFLR_ContentElement*> white_fills;
  std::set<int> symbols;     // pictures, symbols, marks in boxes
  std::set<int> composites;  // of several paths, and none of them a rule
};
DrawnObjects SortDrawnObjects(Fill& fill);
// A path that fills its cell is noted as finished.
std::set<int> CollectContentPathObjects(
    Fill& fill, const std::map<int, std::vector<const CJXQDFLR_PathElement*>>& objects);

// ---- Where lines lie on the page

void RecordRulingCoordinates(Fill& fill, const StrokeRuns& strokes, const DrawnObjects& drawn);
// Takes the place of a new line from a thin path that is neither a known line nor beside one. The path counts
// as content.
bool RecordThinPathRuling(Fill& fill, Axis axis, const CJXQDFLR_Rect& rect, const PixelRect& box);

}  // namespace layout
