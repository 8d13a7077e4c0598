#pragma once

#include <unordered_map>

#include "editors/table/model/table_edit_handle.h"

namespace editors {

// Finds the paddings and the alignment of the cells of a recognised table. `contents` are the boxes of all
// that lies in them; empty cells have none. Texts that are typed then stay where they are, and wrap at the
// margins that the table has.
void ReadMargins(CJXQPDF_TableEditHandle& table,
                 const std::unordered_map<TableCellPtr, CJXQ_FloatRect>& contents);

}  // namespace editors
