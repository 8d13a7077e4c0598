#include "layout/columnsplit/blocks/kinds/list_section.h"

namespace layout::ColumnSplit {

// Such lists are not found yet.
std::vector<ListSectionColumn> ParseListSection(ColumnContext&, const CJXQDFLR_FloatRange&) { return {}; }

}  // namespace layout::ColumnSplit
