#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Lifts graphics off a section when they lie across the gap between its columns:
//
//   left  ####### right        [left column | right column]
//   left  ####### right   ->
//   left          right        [#######]
//
// The columns are found without them, and cut apart when the first layer is looked into.
namespace CJXQDFLR_ColumnCoverGenerator {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_ColumnCoverGenerator

}  // namespace layout
