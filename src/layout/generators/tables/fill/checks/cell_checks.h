#pragma once

// Two cells, or a cell and the table around it: do they have the same columns? Missing lines follow from the
// answers, and boxes are joined or cut.
//
//   Name      Price        a header, and
//   Bolt         12        a body that has its columns
//   sold out today         no more

#include "layout/generators/tables/fill/area.h"

namespace layout {

// ---- One cell (IsSingleColumnCell stands in region_checks.h)

// Returns whether something in it stands further apart than a character is wide.
bool HasWideContentGap(const Area& cell);
// Returns whether two lines run close to each other on all sides.
bool IsDoubleLineFrame(const Area& table);

// ---- A cell in a larger part of the table

// Returns whether the wide gaps of the whole do not go on in the cell.
bool LacksSharedGapsWithSubCell(const Area& whole, const Area& cell);
// Returns whether there is an empty cell at the side, with other column lines above it than below.
bool HasColumnChangeAroundEmptyCell(const Area& whole, const Area& cell);

// ---- Neighbours

// Returns whether the first cell has no columns, or they do not go on in the second.
bool CheckCellSplitAgainstNeighbour(const Area& cell, const Area& neighbour);
// Returns whether both have columns, and not clearly others. Also true below a caption.
bool DoCellGapsAgree(const Area& a, const Area& b);
// Returns whether most gaps of the first end at the second.
bool AreColumnGapsDiscontinued(const Area& cell, const Area& next);
// Returns whether, below a caption, text narrows a gap that goes on from the header down to `below`, from
// both sides.
bool HasSplitColumnGapBelowHeader(const Area& table, const Area& below);

// Returns whether each gap of a thin header without lines inside, right above the body, goes on there.
bool DoesHeaderRowMatchBody(const Area& header, const Area& body);
// The same for the first row of a header that is ruled.
bool DoesRuledHeaderMatchBody(const Area& header, const Area& body);

}  // namespace layout
