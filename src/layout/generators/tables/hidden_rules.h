#pragma once

#include "layout/elements/fwd.h"

namespace layout {

class TableRegion;

// Rules that a later fill hides nearly from end to end. A program that shades the cells of a table often
// leaves its old rules beneath. `elements` is in painting order, and keeps it.
ElementList TakeHiddenRules(ElementList& elements);

// Where a band was painted across the lines between columns, and its text runs across one of them, only those
// lines go on that part its texts.
void EraseLinesUnderBands(TableRegion& region);

// Sets aside from the page what TakeHiddenRules has found. To be called once the section is a table.
void CommitHeldOutElements(TableRegion& region);

}  // namespace layout
