#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Makes tables of sections in which some rulings are missing: three rules, an open frame, a shaded head.
// Often such a section is a table with something beside it; then it is split, and the parts are looked at
// again.
namespace CJXQDFLR_BorderHalfTableGenerator {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_BorderHalfTableGenerator

}  // namespace layout
