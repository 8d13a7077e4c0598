#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Cuts a section at the one band that crosses all of it:
//
//   heading over both columns         [heading]
//   left column | right column   ->   [left column | right column]
//   foot under both columns           [foot]
//
// In horizontal text a rule or a gap between columns tells how high the band is. In vertical text it is a
// figure, and the parts lie side by side.
namespace CJXQDFLR_SplitGenerator {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_SplitGenerator

}  // namespace layout
