#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Makes the cells of a table that nothing but its text shows; see OpenTable.
namespace OpenTableGenerator {
bool Run(Attempt& attempt);
}  // namespace OpenTableGenerator

// Cuts a section above and below such a table.
namespace OpenTableCut {
bool Run(Attempt& attempt);
}  // namespace OpenTableCut

}  // namespace layout
