#pragma once

#include "layout/processors/column_tables/row_grid.h"

namespace layout {

// A row with a single text is the first or last line of the row beside it, or stands for itself:
//
//   Expenses                      names the rows below it
//   Goods and services   12.50
//   Interest and other            goes on
//   income                3.20
class LoneTexts {
 public:
  // Takes the rows before any are joined, and keeps them by reference.
  explicit LoneTexts(const TableRows& rows);

  // Returns whether one of two neighbouring rows has a single text that stands for itself.
  bool StandForThemselves(const TableRow& upper, const TableRow& lower) const;

 private:
  bool HasCapitalsWithinLines(int column) const;

  const TableRows& rows_;
  float row_step_ = std::numeric_limits<float>::max();
};

}  // namespace layout
