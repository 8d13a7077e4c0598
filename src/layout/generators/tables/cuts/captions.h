#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// The caption of a table between its rules, or directly above or below: where it parts from the rows.
std::optional<SectionCut> FindCaptionSplit(const TableRegion& region);

// Returns whether a text in lower case and without spaces begins with a word for a table or figure and a
// number.
bool HasCaptionNumber(std::u16string_view text);

}  // namespace layout
