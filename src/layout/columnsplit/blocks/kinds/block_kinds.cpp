#include "layout/columnsplit/blocks/kinds/block_kinds.h"

namespace layout::ColumnSplit {

// No kind has its test yet, so every block is plain.
bool TestBlockType(ColumnContext&, ColumnBlock&, BlockKind) { return false; }

}  // namespace layout::ColumnSplit
