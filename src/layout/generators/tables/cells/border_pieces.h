#pragma once

// The pieces of rulings that draw the borders of cells, found by where they lie. A table may be drawn with
// one rule for each line, one for each cell, or all in one path.

#include <unordered_map>

#include "layout/basics/box_grid.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns the elements from the first to the last: those that draw columns from the left, then those that
// draw rows from the bottom. Each comes once.
ElementList ElementsOfLines(const LineMembers& members);

// Looks at the lines around the cell, in the region's picture.
int GetBorderLine(const RulingGrid& rulings, const CJXQDFLR_TableCell& cell, Side side);
// Returns whether any element draws one of them.
bool HasBorderElements(const TableRegion& region, const CJXQDFLR_TableCell& cell);

// The rulings that one mark stands for. A large filled path is one only in parts, or because a stage of the
// region has found it to be.
std::span<const GridPlace> RulingsIn(const CJXQDFLR_ContentElement& element, const ElementMark& mark);

struct BorderPiece {
  const CJXQDFLR_ContentElement* element;
  GridPlace place;
};

class BorderPieces {
 public:
  BorderPieces(const TableRegion& region, ElementSpan elements);

  // Returns those that lie in the box or at most two pixels beside it, element by element.
  std::vector<const BorderPiece*> Near(const PixelRect& box) const;
  // Returns how many pieces draw the line of pixels, or the ones beside it, from one end of the table to the
  // other.
  int CountOnLine(Axis axis, int line) const;

 private:
  std::vector<BorderPiece> pieces_;
  BoxGrid boxes_;
  PerAxis<std::unordered_map<int, int>> counts_;  // by line of pixels
};

}  // namespace layout
