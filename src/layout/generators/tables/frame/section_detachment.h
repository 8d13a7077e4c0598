#pragma once

namespace layout {

class TableRegion;

// Serves a drawing that lies beneath other graphics and is no table: its content is set aside, and the
// section leaves the tree. A group of which only one part remains dissolves. Returns false, and changes
// nothing, for a section that is part of nothing.
bool DetachSectionFromParent(TableRegion& region);

}  // namespace layout
