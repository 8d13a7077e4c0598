#pragma once

// Drawings that rulings make up, and that are no tables.

#include "layout/generators/cascade.h"

namespace layout {

// Two staves of five lines, joined by bar lines. They become one figure.
namespace CJXQDFLR_SheetMusicGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_SheetMusicGenerator

// Two or more boxes with text, apart from each other and joined by lines or arrows. Every box is looked into
// by itself.
namespace CJXQDFLR_JoinedBoxesGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_JoinedBoxesGenerator

// Four or more boxes within a frame, each with something in it. Every box is looked into by itself.
namespace CJXQDFLR_FlowDiagramGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_FlowDiagramGenerator

}  // namespace layout
