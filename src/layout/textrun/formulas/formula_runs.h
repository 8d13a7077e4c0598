#pragma once

// Which parts of what has been taken for a formula really are one? Text that stands above or below other
// text, mathematical characters with what is raised beside them, and what stands between brackets. Boxes are
// turned, so that the text runs right.

#include "layout/elements/element_access.h"

namespace layout {

struct FormulaRun {
  ElementList elements;
  bool is_formula = false;
};

// The content of one formula from left to right, its texts cut into characters (see JoinPieces).
std::vector<FormulaRun> BuildCandidateRuns(ElementList content, const ReadingFrame& frame);

enum class CharsOfElement : uint8_t {
  kSymbols,  // digits, signs and brackets, or a drawn stroke
  kMath,     // at least one Greek letter or operator
  kText,     // mostly letters; also what is neither text nor stroke
};
CharsOfElement ClassifyElementChars(const CJXQDFLR_ContentElement& element);

}  // namespace layout
