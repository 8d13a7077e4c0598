#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Measures the baseline from the glyphs. Characters count for more the closer their height is to the line's;
// where nothing can be measured, the middle of the box stands in. Slanted lines get no baseline.
void ComputeLineBaselines(LineEdit& line);

// Words over one underline stand on the lowest of their baselines.
void CorrectBaselineUnderUnderlines(LineEdit& line);

}  // namespace layout
