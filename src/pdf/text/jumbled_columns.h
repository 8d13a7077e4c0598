#pragma once

#include <span>
#include <vector>

namespace base {
class WorkBudget;
}

namespace pdf {

struct LinePiece;

enum class ColumnPart { Above, Left, Right, Below };

// Design programs may paint the texts of columns in any order, so that it doesn't tell how they are read.
// Returns where each piece belongs, or nothing if there are no such columns. The pieces come as painted.
std::vector<ColumnPart> FindJumbledColumns(std::span<const LinePiece* const> pieces, base::WorkBudget& looks);

}  // namespace pdf
