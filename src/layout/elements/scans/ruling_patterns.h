#pragma once

// The patterns that the rulings of a table make in its key-colour picture. `runs` are those of FindRunMaps,
// `rows` their rows.

#include "layout/basics/edition.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

// Returns whether shaded stripes lie between a rule at the top and one at the bottom.
bool LayerHasStripedRows(const KeyBitmap& bitmap, const RunMap& rows);
// Returns whether there is a ruled head, and below it no rule but a shaded column.
bool LayerHasHeadAndShadedColumn(const KeyBitmap& bitmap, const RunMaps& runs);
// Returns whether the head is shaded, and a single rule lies at the bottom.
bool LayerHasTopBandAndBottomRule(const KeyBitmap& bitmap, const RunMap& rows, Edition edition);

// Returns whether the rulings are evenly spaced in both directions. Many of them may be partial.
bool LayerIsRegularRuledGrid(const KeyBitmap& bitmap, const RunMaps& runs);
// Returns whether there is text between each two thin rulings. A ruled table counts too when a narrower box
// is attached to one of its sides.
bool LayerIsRuledTextTable(const KeyBitmap& bitmap, const RunMaps& runs);
// Returns whether a frame stands between two combs, as in a form whose boxes for digits are open to the
// outside.
bool LayerHasSeparatedOuterBands(const KeyBitmap& bitmap, const RunMaps& runs);
// Returns whether thin rulings hang together from a full one at the top or bottom to all four edges.
bool LayerRulesConnected(const KeyBitmap& bitmap, const RunMaps& runs);

}  // namespace layout
