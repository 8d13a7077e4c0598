#pragma once

// Columns show in lines of text that begin, or end, at the same place.

#include <span>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

enum class TextEnd : bool { kStart, kEnd };

// Most lines begin at the left edge of all, or end at the right one. Unless gaps are allowed, the lines
// together must leave none.
enum class InnerGaps : bool { kRefused, kAllowed };
bool AreBandsAlignedAtTableEdge(std::span<const TableGridBand> rows, TextEnd end, InnerGaps gaps);
// The same for what lies inside a column. `size` is that of a character.
bool AreBandsAlignedInColumn(std::span<const TableGridBand> rows, const CJXQDFLR_FloatRange& column,
                             float size, TextEnd end);

// Returns whether nearly all of the flags are set, but for clear ones at both ends: of `count`, and in one
// run.
bool IsFlagRunMostlySet(const std::vector<bool>& flags, int count);

}  // namespace layout
