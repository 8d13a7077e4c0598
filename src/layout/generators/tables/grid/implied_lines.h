#pragma once

// Lines of a table that nobody drew, but that the ends of others show. All are drawn into the region's
// picture before its rulings are looked for.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Spreadsheets leave out the lines between shaded cells. A column line that ends where two of them meet goes
// on between them, if both hold a text.
//
//   Bolt  |  12
//   ######|####
//   #Sum##|#12#
void ContinueColumnsBetweenFills(TableRegion& region);

// Column lines that all begin below the title in the first row part it from the titles of the columns.
//
//   +--------------------+      +--------------------+
//   |      Harbours      |      |      Harbours      |
//   | Name |Boats |Sold  |  ->  +------+------+------+
//   +------+------+------+      | Name |Boats |Sold  |
//   | Hull |  12  |  13  |      +------+------+------+
void DrawLineBelowTitle(TableRegion& region);

// The labels beside boxed totals stand in the rows of these.
//
//   +------+------+------+
//   | Bolt |  12  |  340 |
//   +------+------+------+
//            Sum  |  340 |
//                 +------+
//            Tax  |   12 |
//                 +------+
void LengthenRowsToLabels(TableRegion& region);

}  // namespace layout
