#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Marks a line of nothing but one rule, drawn or typed, or one annotation. True when that has got its code,
// and all that a decoration has; it stays the line's only child.
bool MarkSingleDecorationContainer(LineEdit& line);

}  // namespace layout
