#pragma once

// Where text may run from one block into the next as from column to column.

#include <optional>

#include "layout/elements/element_access.h"

namespace layout {

struct ColumnBlocks {
  CJXQDFLR_StructureElement *tail, *head;
};
using ColumnLocator = std::optional<ColumnBlocks>(CJXQDFLR_StructureElement& first,
                                                  CJXQDFLR_StructureElement& second);

// A narrow column, and a wide block in which columns of its width go on below a wide text.
ColumnLocator LocateLColumns;
// Two plain columns.
ColumnLocator LocateColumns;
// Either may be the only column within its block.
ColumnLocator LocateCoverColumns;

}  // namespace layout
