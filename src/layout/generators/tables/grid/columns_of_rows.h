#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Draws column lines into rows that have none, where those of another row divide their texts:
//
//   Item │ Price │ Stock      Item │ Price │ Stock
//   ─────┴───────┴──────      ─────┼───────┼──────
//   Bolt   12.5      340  ->  Bolt │ 12.5  │   340
//   Nut    12.7      344      Nut  │ 12.7  │   344
//   ────────────────────      ─────┴───────┴──────
//
// To be called before rulings are looked for. `has_even_rows`: the table is one that FindRuledRows knows.
// Returns whether titles without a frame now have the lines of the box below them.
bool CompleteColumnsOfRows(TableRegion& region, bool has_even_rows);

}  // namespace layout
