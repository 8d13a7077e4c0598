#include "layout/columnsplit/tables/header_keys.h"

namespace layout::ColumnSplit {

// No heads are found yet.
CJXQDFLR_RangeList GetHeaderRanges(ColumnContext&) { return {}; }

bool IsHeaderKeyBand(ColumnContext&, const CJXQDFLR_FloatRange&) { return false; }

bool IsInHeaderKeyRange(ColumnContext&, const CJXQDFLR_FloatRange&, const CJXQDFLR_FloatRange&) {
  return false;
}

}  // namespace layout::ColumnSplit
