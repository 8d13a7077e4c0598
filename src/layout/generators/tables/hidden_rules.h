#pragma once

#include "layout/elements/fwd.h"

namespace layout {

class TableRegion;

// Rules that a later fill hides nearly from end to end. A program that shades the cells of a table often
// leaves its old rules beneath. `elements` is in painting order, and keeps it.
ElementList TakeHiddenRules(ElementList& elements);

// Sets aside from the page what TakeHiddenRules has found. To be called once the section is a table.
void CommitHeldOutElements(TableRegion& region);

}  // namespace layout
