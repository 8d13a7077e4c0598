#include "layout/columnsplit/lines/kinds/contents_lines.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_queries.h"

namespace layout::ColumnSplit {

bool HasMisalignedLineItems(ColumnTextLine& line) {
  return AskOnce(line.kinds, LineKind::kUnevenItems, [&] {
    if (line.items.empty()) return false;
    CJXQDFLR_RangeList rows = line.items.front().profile;
    for (size_t i = 1; i < line.items.size(); ++i) {
      const CJXQDFLR_RangeList& profile = line.items[i].profile;
      if (!IntervalListsCorrespond(rows, profile, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed))
        return true;
      rows.AddAll(profile);
    }
    return false;
  });
}

// Contents entries are not told apart yet.
bool IsCatalogLine(ColumnContext&, ColumnTextLine&) { return false; }

}  // namespace layout::ColumnSplit
