#pragma once

// The formulas of a line and what stands beside them, while the formulas grow.

#include "layout/textrun/line_edit.h"

namespace layout {

struct FormulaCandidates {
  // In which formulas read from left to right, however the line around them is turned or written.
  ReadingFrame frame;
  StructureList formulas{}, others{};

  CJXQDFLR_Rect BoxOf(const CJXQDFLR_StructureElement& element) const {
    return frame.Turn(layout::BoxOf(element));
  }
  void Sort(StructureList& elements) const { SortElementsByOrientation(elements, frame, kLineStart); }
};

// Returns whether the line is formulas for the most part, with no Chinese text in it. Then it is one formula.
bool IsOneFormula(const FormulaCandidates& line);

// Joins formulas that overlap or nearly touch, and gives them what lies over them and the signs right beside
// them, until nothing changes any more.
void ConsolidateFormulas(FormulaCandidates& line);

}  // namespace layout
