#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Cuts a section once: into columns, into bands of lines, at a figure or a rule. What it is cut into is
// looked at by all generators again, so a page falls apart step by step:
//
//   [heading over two columns] [left column | right column]  ->  [left column] [right column]
//
// Its context stays for the sections inside, which ask how their parent was cut.
namespace CJXQDFLR_ColumnSectGenerator_Dispatcher {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_ColumnSectGenerator_Dispatcher

}  // namespace layout
