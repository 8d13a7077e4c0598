#pragma once

// The fields of a row without rules between its columns.

#include "editors/table/model/table_edit_handle.h"

namespace editors {

// A row may have texts for some of its columns only, and a single cell for all of them. Returns the nearest
// cell above or below with a text in the column at `point`, if no text of `cell` stands there. Returns null
// if rules part the columns elsewhere, which says that this cell was joined, or if a text runs across several
// columns.
TableCellPtr FindModelOfEmptyField(const CJXQPDF_TableEditHandle& table, const CJXQPDF_TableDataCell& cell,
                                   CJXQ_PointF point);

}  // namespace editors
