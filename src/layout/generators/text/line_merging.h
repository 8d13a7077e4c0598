#pragma once

// Which lines are one, and in which order do they stand?

#include "layout/generators/text/text_line.h"

namespace layout {

// Lines on one row become one, the first of them; a large initial stays apart from the text beside it, and is
// marked.
void MergeLinesWithin(std::vector<CJXQDFLR_TextLine>& lines);
// Joins rows of readings, small kana above Japanese text, to the lines below them.
void MergeReadings(std::vector<CJXQDFLR_TextLine>& lines);
// Returns true when a line of `others` has gone over into one of `lines`.
bool MergeLinesBetween(std::vector<CJXQDFLR_TextLine>& lines, std::vector<CJXQDFLR_TextLine>& others);
// Judges by their boxes alone, large initials too; without their cells.
void MergeOverlappingLines(std::vector<CJXQDFLR_TextLine>& lines);

// Sorts by rows, then from top to bottom. A line without cells stands before the first that begins lower.
void SortSectionLines(CJXQDFLR_TextSection& section);

// A large initial becomes part of the first line beside it: of the earliest one above it in the list, or else
// of the next. The section's lines are in order.
void MergeMarkedLines(CJXQDFLR_TextSection& section);

}  // namespace layout
