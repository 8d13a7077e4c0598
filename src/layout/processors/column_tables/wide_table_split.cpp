// Parts a wide table from the narrow columns beside it.

#include <algorithm>

#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/column_tables/row_grid.h"
#include "layout/processors/column_tables/table_gate.h"

namespace layout {
namespace {

// The first or the last column, if it takes much of the region and is a table.
CJXQDFLR_StructureElement* FindWideTable(CJXQDFLR_StructureElement& set) {
  const CJXQDFLR_StructureElement* const section = ClimbToSectionLevel(set);
  if (!section || Children(set).empty()) return nullptr;
  // In a region 200 wide the floor of 100 decides, as 40 percent would be 80; in one 500 wide the
  // bound is 200.
  const float least_width = std::max(0.4f * BoxOf(*section).Width(), 100.0f);
  // The first wide column settles it: if the front one is wide but no table, the last is not
  // tried.
  for (CJXQDFLR_StructureElement* column : {Children(set).front(), Children(set).back()}) {
    if (BoxOf(*column).Width() > least_width) return column->Is(StructureType::kTable) ? column : nullptr;
  }
  return nullptr;
}

}  // namespace

// On success the set holds two children, the table and a new column set of all the others, which
// is returned with its grid. Otherwise the set gets back its former children in their order.
std::optional<SplitColumns> SplitWideTableColumnSet(CJXQDFLR_StructureElement& set,
                                                    const CJXQDFLR_StructureElement& page,
                                                    float line_height) {
  if (!set.Is(StructureType::kColumnSet) || GetColumnWritingMode(set) != WritingDirection::kLeftToRight)
    return std::nullopt;
  CJXQDFLR_StructureElement* const table = FindWideTable(set);
  if (!table) return std::nullopt;
  const StructureList before(Children(set).begin(), Children(set).end());
  StructureList others = before;
  std::erase(others, table);
  const float table_width = BoxOf(*table).Width();
  // Beside a table 300 wide, one column wider than 150 is enough to refuse.
  if (others.empty() || std::ranges::any_of(others, [&](const auto* column) {
        return BoxOf(*column).Width() > 0.5f * table_width;
      })) {
    return std::nullopt;
  }

  // The narrow columns are judged as if they stood alone.
  const ContentsKind kind = set.GetContentsKind();
  // Read before the children are replaced, since both ways out below store the set with the same
  // kind and orientation.
  const BlockOrientation orientation = set.GetOrientation();
  CJXQDFLR_StructureElement& inner = NewGroup(set.GetRecognizeContext(), StructureType::kColumnSet,
                                              std::move(others), ContentsKind::kSideBySide);
  // The table is out of the set while the rest is judged, so measuring the set does not include
  // it.
  set.GetContents().SetStructureChildren({&inner}, kind, orientation);
  std::optional<RowGrid> grid;
  if (IsTableLikeColumnSet({inner, WritingDirection::kLeftToRight, page, line_height}))
    grid = RecognizeRowGrid(inner, line_height);
  if (!grid) {
    // The columns must leave the temporary set before they return to the old one and it is
    // retired.
    TakeChildren(inner);
    set.GetContents().SetStructureChildren(before, kind, orientation);
    Retire(inner);
    return std::nullopt;
  }
  StructureList pair{table, &inner};
  // The table may have stood first or last, so the pair is put in order before it is numbered.
  SortElementsByOrientation(pair, ReadingFrame(), kLineStart);
  NumberColumns(pair);
  set.GetContents().SetStructureChildren(std::move(pair), kind, orientation);
  inner.SetAttr(attr::kLRMode, LRMode::kColumn);
  return SplitColumns{&inner, std::move(*grid)};
}

}  // namespace layout
