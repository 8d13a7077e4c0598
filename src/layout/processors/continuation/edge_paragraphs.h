#pragma once

// The paragraphs at the edges of a page that may go on across it.

#include <vector>

#include "layout/processors/continuation/para_line.h"

namespace layout {

struct EdgeParagraphs {
  std::vector<CJXQDFLR_ParaLineArray> heads;  // at the top of the first column, in order
  std::vector<CJXQDFLR_ParaLine> tails;  // the last lines at the foot of the last column, the lowest first
};
EdgeParagraphs CollectEdgeParagraphs(CJXQDFLR_StructureElement& root);

}  // namespace layout
