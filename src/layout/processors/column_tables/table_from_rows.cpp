// Builds the table element from the rows and columns that were found.

#include <algorithm>
#include <unordered_set>

#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/column_tables/row_grid.h"

namespace layout {
namespace {

using enum StructureType;

// What the set holds besides the lines that are in cells now.
struct RestOfSet {
  StructureList kept;       // has content: stays beside the table
  StructureList dissolved;  // groups and columns
};

// Walks the set level by level and leaves out the lines that the grid has placed. What is kept is
// not entered, so its children stay with it; the children of a dissolved element are looked at in
// turn.
RestOfSet CollectRest(const CJXQDFLR_StructureElement& set, const RowGrid& grid) {
  std::unordered_set<const CJXQDFLR_StructureElement*> placed;
  for (const TableRow& row : grid.rows) {
    for (const auto& [column, cell] : row.cells) placed.insert(cell.begin(), cell.end());
  }
  RestOfSet rest;
  StructureList open(Children(set).begin(), Children(set).end());
  // Goes by index because `open` grows inside the loop, which would invalidate iterators.
  for (size_t next = 0; next < open.size(); ++next) {
    CJXQDFLR_StructureElement& element = *open[next];
    if (placed.contains(&element)) continue;
    // A figure is kept even if it has no content of its own.
    if (!Content(element).empty() || element.Is(kFigure)) {
      rest.kept.push_back(&element);
      continue;
    }
    rest.dissolved.push_back(&element);
    open.insert(open.end(), Children(element).begin(), Children(element).end());
  }
  return rest;
}

// Halfway between the text of two rows, from the top of the set to its bottom.
std::vector<float> ComputeRowBounds(const CJXQDFLR_StructureElement& set, const TableRows& rows) {
  // Gives one bound more than there are rows, falling from top to bottom, as the cell boxes below
  // need row + 1. This relies on every row having a cell.
  const CJXQDFLR_Rect box = BoxOf(set);
  std::vector<float> bounds{box.top};
  CJXQDFLR_FloatRange above;
  for (const TableRow& row : rows) {
    CJXQDFLR_FloatRange extent;
    for (const auto& [column, cell] : row.cells) extent.Union(BoxOf(cell).Vertical());
    // Text that ends at 690 above text that begins at 680 gives a bound at 685. The first row has
    // nothing above it and uses the top of the set.
    if (!above.IsNull()) bounds.push_back((above.lo + extent.hi) / 2);
    above = extent;
  }
  bounds.push_back(box.bottom);
  return bounds;
}

// Neighbours of one type stand in a group of their own.
StructureList GroupCellItems(CJXQDFLR_RecognizeContext& context, StructureList items, float line_height) {
  NumberRows(items);
  StructureList groups;
  for (StructureList& run : SplitWhere(
           items, [](const auto*above, const auto*below) { return above->GetType() != below->GetType(); })) {
    // The run is of one type, but its first item alone decides whether it is graphic.
    const bool is_graphic = IsSmallInlineItem(*run.front(), line_height);
    // A single small group can stand in the cell as it is; wrapping it would only add a level.
    if (is_graphic && run.size() == 1 && run.front()->Is(kGroup)) {
      groups.push_back(run.front());
    } else {
      groups.push_back(
          &NewGroup(context, is_graphic ? kGroup : kSection, std::move(run), ContentsKind::kFlow));
    }
  }
  return groups;
}

}  // namespace

CJXQDFLR_StructureElement* BuildTableFromGrid(CJXQDFLR_StructureElement& set, const RowGrid& grid,
                                              float line_height) {
  constexpr size_t kMaxCells = 1 << 16;
  const int column_count = grid.ColumnCount();
  // Stands before any change, so that null leaves the set untouched. 1000 rows of 65 columns fit
  // within 65536 cells, 1000 rows of 66 do not.
  if (grid.rows.empty() || column_count < 1 || grid.rows.size() * column_count > kMaxCells) return nullptr;

  CJXQDFLR_RecognizeContext& context = set.GetRecognizeContext();
  const BlockOrientation orientation = set.GetOrientation();
  const std::vector<float> row_bounds = ComputeRowBounds(set, grid.rows);
  // The bounds and the rest have to be read while the set still has its old children; the new
  // groups below take the lines away.
  const RestOfSet rest = CollectRest(set, grid);

  StructureList rows;
  for (int row = 0; row < std::ssize(grid.rows); ++row) {
    StructureList cells;
    for (int column = 0; column < column_count; ++column) {
      const auto found = grid.rows[row].cells.find(column);
      // A missing cell becomes an empty one, so each row has the same number of cells.
      StructureList items = found == grid.rows[row].cells.end() ? StructureList{} : found->second;
      SortElementsByOrientation(items, ReadingFrame(), kHead);
      CJXQDFLR_StructureElement& cell =
          NewGroup(context, kTableCell, GroupCellItems(context, std::move(items), line_height),
                   ContentsKind::kStacked, orientation);
      // A cell takes up exactly one row and one column; this grid has no spans.
      cell.SetAttr(attr::kRowColSpan,
                   {.rows = CJXQDFLR_IntRange::At(row), .columns = CJXQDFLR_IntRange::At(column)});
      // The sides are given as left, right, bottom, top. The row bounds fall, so the bottom is the
      // one at row + 1.
      cell.SetRect(
          {grid.column_bounds[column], grid.column_bounds[column + 1], row_bounds[row + 1], row_bounds[row]});
      PerSide<BorderStyle>& borders = cell.GetOrCreateAttr(attr::kBorderStyle);
      for (const Side side : base::kSides) borders[side] = BorderStyle::kHidden;
      cells.push_back(&cell);
    }
    rows.push_back(&NewGroup(context, kTableRow, std::move(cells), ContentsKind::kSideBySide, orientation));
  }

  // The old children must be detached before the dissolved ones are destroyed, and before the set
  // gets new children. The lines are in the cells by now.
  TakeChildren(set);
  DestroyDetachedElements(rest.dissolved);
  CJXQDFLR_StructureElement* table = &set;
  // With something to keep, the set becomes an unordered group and the table a new element, put
  // last after the kept parts. Otherwise the set itself turns into the table, and pointers to it
  // then point to the table.
  if (!rest.kept.empty()) {
    table = &NewStructure(context, kTable);
    StructureList parts = rest.kept;
    parts.push_back(table);
    set.SetType(kGroup);
    set.SetAttr(attr::kPlacement, Placement::kUnordered);
    set.GetContents().SetStructureChildren(std::move(parts), ContentsKind::kComposed, orientation);
  }
  table->SetType(kTable);
  table->SetAttr(attr::kDecoration, Decoration::kColumnTable);
  // The rows are attached at the end, to whichever element became the table.
  table->GetContents().SetStructureChildren(std::move(rows), ContentsKind::kStacked, orientation);
  return table;
}

}  // namespace layout
