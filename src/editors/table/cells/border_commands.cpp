// Shows and hides borders in the grid of a table. Adjacent units share a border, so that both must be
// changed.

#include "editors/table/cells/border_commands.h"

#include <algorithm>

#include "editors/table/table_change.h"

using base::Axis;
using base::Side;

namespace {

// The values 1 to 8 are the mask bits of single sides, which IsConcerned compares with
// editors::MaskBit. They cannot be combined here: 3, for left and bottom, is no command, and
// SetBorders rejects it.
enum BorderKind {
  kNoBorders = 0,
  kLeftBorder = 1,
  kBottomBorder = 2,
  kRightBorder = 4,
  kTopBorder = 8,
  kOutsideBorders = 16,
  kInsideBorders = 32,
  kInsideVerticalBorders = 64,
  kInsideHorizontalBorders = 128,
  kAllBorders = 255,
};

// A side of a selected unit of the grid. There is only one edge between two selected units.
struct BorderEdge {
  enum Place {
    kOuter,       // along the selection
    kInner,       // between two of its cells
    kWithinCell,  // within a cell, where no border is ever shown
  };
  TableBorderSide& border() const { return unit->sides[side]; }
  // The same line as seen from the neighbouring unit, whose opposite side holds its own copy of
  // the border.
  TableBorderSide* facing_border() const { return facing ? &facing->sides[base::Opposite(side)] : nullptr; }

  Place place;
  Side side;
  TableGridRecord* unit;
  TableGridRecord* facing;  // null at the edge of the table
};

// Lists the sides of all units that the cells cover, in two passes: the first notes which cell
// owns each unit, the second needs the owners of both units at a side. Two selected units next to
// each other give seven edges, as the one between them is listed once. The edges point into the
// grid, so its rows must not be added or removed while they are in use.
std::vector<BorderEdge> CollectEdges(CJXQPDF_TableEditHandle& table,
                                     const CJXQPDF_TableEditor::Cells& cells) {
  TableBorderGrid& grid = table.grid;
  // The selected cell that covers each unit.
  std::vector<const CJXQPDF_TableDataCell*> owners(static_cast<size_t>(grid.CountRows()) *
                                                   grid.CountColumns());
  const auto owner_at = [&](int row, int column) -> const CJXQPDF_TableDataCell*& {
    // Units are stored row by row: with 4 columns, row 2 and column 1 are at index 9. Units
    // outside the selection stay null.
    return owners[static_cast<size_t>(row) * grid.CountColumns() + column];
  };
  const auto for_each_unit = [&](const auto& visit) {
    for (const TableCellPtr& cell : cells) {
      for (int row = cell->row; row <= cell->LastRow(); ++row) {
        for (int column = cell->column; column <= cell->LastColumn(); ++column) {
          // Skips units of a cell's span for which the grid has no record.
          if (grid.Has(row, column)) visit(*cell, row, column);
        }
      }
    }
  };
  for_each_unit(
      [&](const CJXQPDF_TableDataCell& cell, int row, int column) { owner_at(row, column) = &cell; });

  std::vector<BorderEdge> edges;
  for_each_unit([&](const CJXQPDF_TableDataCell& cell, int row, int column) {
    for (const Side side : base::kSides) {
      // The comparisons count as 0 or 1, so that for Side::Bottom the neighbour is one row further
      // and in the same column.
      const int beside_row = row + (side == Side::Bottom) - (side == Side::Top);
      const int beside_column = column + (side == Side::Right) - (side == Side::Left);
      TableGridRecord* const facing =
          grid.Has(beside_row, beside_column) ? &grid.At(beside_row, beside_column) : nullptr;
      const CJXQPDF_TableDataCell* const other = facing ? owner_at(beside_row, beside_column) : nullptr;
      // The unit on the other side lists this edge as its right or bottom one.
      if (other && (side == Side::Left || side == Side::Top)) continue;
      const BorderEdge::Place place = !other           ? BorderEdge::kOuter
                                      : other == &cell ? BorderEdge::kWithinCell
                                                       : BorderEdge::kInner;
      edges.push_back({place, side, &grid.At(row, column), facing});
    }
  });
  return edges;
}

// Picks the edges that a command applies to. The commands for no and for all borders also take the
// edges within merged cells, which SetBorders then hides in both cases.
bool IsConcerned(int kind, const BorderEdge& edge) {
  const bool is_outer = edge.place == BorderEdge::kOuter, is_inner = edge.place == BorderEdge::kInner;
  // The left and right sides lie apart along the X axis, so their borders are vertical lines.
  const bool is_vertical = base::AxisOf(edge.side) == Axis::X;
  switch (kind) {
    case kNoBorders:
    case kAllBorders:
      return true;
    case kOutsideBorders:
      return is_outer;
    case kInsideBorders:
      return is_inner;
    case kInsideVerticalBorders:
      return is_inner && is_vertical;
    case kInsideHorizontalBorders:
      return is_inner && !is_vertical;
    default:
      // A single side means that side of the whole selection, not of each cell in it.
      return is_outer && kind == editors::MaskBit(edge.side);
  }
}

// Borders of unselected neighbours are ignored.
bool IsBorderShown(const BorderEdge& edge) {
  // An inner edge always has a facing unit, because CollectEdges finds its owner through it.
  return edge.border().shown || (edge.place == BorderEdge::kInner && edge.facing_border()->shown);
}

// Returns the style of an existing border, for borders that have never been shown.
TableBorderSide FindBorderLook(const TableBorderGrid& grid) {
  // Takes the first border with a width, row by row from the start of the grid. A table without
  // one gets a thin line of 0.5.
  for (const TableBorderGrid::Row& row : grid.rows) {
    for (const TableGridRecord& unit : row) {
      for (const Side side : base::kSides) {
        if (unit.sides[side].IsPresent() && unit.sides[side].width > 0) return unit.sides[side];
      }
    }
  }
  return {.width = 0.5f};
}

}  // namespace

// Works as a switch: if the borders in question are all shown they are hidden, otherwise all of
// them are shown. With a left border on two of three selected rows, the first kLeftBorder adds the
// third and the next one removes them all. An unknown `kind` is refused before a change is begun.
bool CJXQPDF_TableBorderOperator::SetBorders(CJXQPDF_TableEditHandle* table, int kind) {
  constexpr int kKinds[] = {kNoBorders,
                            kLeftBorder,
                            kBottomBorder,
                            kRightBorder,
                            kTopBorder,
                            kOutsideBorders,
                            kInsideBorders,
                            kInsideVerticalBorders,
                            kInsideHorizontalBorders,
                            kAllBorders};
  if (std::ranges::find(kKinds, kind) == std::end(kKinds)) return false;
  const CJXQPDF_TableEditor::Cells cells = editor_.GetSelectedCells(table);
  TableChange change(editor_, table);
  if (!change) return false;

  std::vector<BorderEdge> edges = CollectEdges(*table, cells);
  std::erase_if(edges, [&](const BorderEdge& edge) { return !IsConcerned(kind, edge); });
  // The command hides borders that are all shown already.
  constexpr int kAllSides = 15;
  // kAllBorders asks the cells for their masks, because its edges include those within merged
  // cells, which are never shown and would keep the command from ever hiding. For other kinds, an
  // empty list counts as shown: kInsideBorders on a single cell has no edges and alters no border.
  const bool hides =
      kind == kNoBorders ||
      (kind == kAllBorders
           ? std::ranges::all_of(cells,
                                 [](const TableCellPtr& cell) { return cell->GetBorderMask() == kAllSides; })
           : std::ranges::all_of(edges, IsBorderShown));
  // Copied before the loop, which overwrites borders in the same grid.
  const TableBorderSide look = FindBorderLook(table->grid);
  for (const BorderEdge& edge : edges) {
    const bool shown = !hides && edge.place != BorderEdge::kWithinCell;
    // Both units at the edge are changed, also where the neighbour is not selected. Otherwise its
    // copy of the border would still be in the old state.
    for (TableBorderSide* const border : {&edge.border(), edge.facing_border()}) {
      if (!border) continue;
      // A border without width or with the hidden style would stay invisible even if shown, so it
      // takes the look found above. Others keep their own width and style.
      if (shown && (border->width <= 0 || border->style == TableBorderSide::kHidden)) *border = look;
      // Must follow the copy, which brings along the `shown` of the border it was taken from.
      border->shown = shown;
    }
  }
  return change.Done();
}

// Reports the first selected cell alone, even if the others differ. There is no value without a
// selection.
std::optional<int> CJXQPDF_TableBorderOperator::GetSelectionBorderMask(
    const CJXQPDF_TableEditHandle& table) const {
  const CJXQPDF_TableEditor::Cells cells =
      editor_.GetSelectedCells(const_cast<CJXQPDF_TableEditHandle*>(&table));
  if (cells.empty()) return {};
  return cells.front()->GetBorderMask();
}
