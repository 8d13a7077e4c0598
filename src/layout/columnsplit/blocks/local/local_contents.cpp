#include "layout/columnsplit/blocks/local/local_contents.h"

namespace layout::ColumnSplit {

// None of the questions has its test yet, so nothing is found anywhere.
bool Recognize(ColumnContext&, ColumnBlock&, LocalQuestion, const CJXQDFLR_FloatRange&) { return false; }

}  // namespace layout::ColumnSplit
