#pragma once

// The patterns that the rulings of a table make in its key-colour picture. `runs` are those of FindRunMaps,
// `rows` their rows.

#include "layout/basics/edition.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

// Shaded stripes between a rule at the top and one at the bottom.
bool LayerHasStripedRows(const KeyBitmap& bitmap, const RunMap& rows);
// A ruled head, and below it no rule but a shaded column.
bool LayerHasHeadAndShadedColumn(const KeyBitmap& bitmap, const RunMaps& runs);
// A shaded head, and a single rule at the bottom.
bool LayerHasTopBandAndBottomRule(const KeyBitmap& bitmap, const RunMap& rows, Edition edition);

// Evenly spaced rulings in both directions, of which many may be partial.
bool LayerIsRegularRuledGrid(const KeyBitmap& bitmap, const RunMaps& runs);
// Thin rulings with text between each two; or a ruled table with a narrower box attached to one side.
bool LayerIsRuledTextTable(const KeyBitmap& bitmap, const RunMaps& runs);
// A frame between two combs, as in a form whose boxes for digits are open to the outside.
bool LayerHasSeparatedOuterBands(const KeyBitmap& bitmap, const RunMaps& runs);
// Thin rulings that hang together from a full one at the top or bottom to all four edges.
bool LayerRulesConnected(const KeyBitmap& bitmap, const RunMaps& runs);

}  // namespace layout
