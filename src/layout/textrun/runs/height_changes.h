#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Parts a run where neighbours differ in size or stand at another height. Brackets stay with what they
// enclose, leaders with the text before them, and the pieces of one text object together.
void CutAtHeightChanges(LineEdit& line, CJXQDFLR_StructureElement& run);

}  // namespace layout
