#pragma once

// Rows that are numbered at their start: A, B, C or 1, 2, 3.

#include <span>
#include <vector>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

struct RowNumbers {
  bool count_up = false;    // by one, from each to the next; there are at least three
  std::vector<int> values;  // letters by their code
  std::vector<int> rows;    // the indices of the rows that have them

  explicit operator bool() const { return count_up; }
};

// Lines that begin further right take no part. Every other line must begin with a lone letter.
RowNumbers AreRowsLetterNumbered(std::span<const TableGridBand> lines);
// Every other line may begin with a number.
RowNumbers AreRowsDigitNumbered(std::span<const TableGridBand> lines);

}  // namespace layout
