#pragma once

// From the box of the table to the boxes that become grids: each pass cuts one box, or joins some. Boxes are
// pixels only, since a pass may add to `fill.content`; `fill.At(box)` gives the area.
//
//   constexpr BoxPass kBoxes[] = {
//       {"charts and notes", Each<SplitBoxAtSpecialBands>},
//       {"stacked boxes", MergeStackedBoxes},
//       {"a hanging column", Only<SplitCellBelowHangingColumns>},
//   };

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

using Boxes = std::vector<PixelRect>;
using BoxPass = Rule<Boxes(Fill&, const Boxes&)>;

// Takes all boxes, one by one. Empty ones are dropped.
template <Boxes (*kCut)(Fill&, const PixelRect&)>
Boxes Each(Fill& fill, const Boxes& boxes) {
  Boxes all;
  for (const PixelRect& box : boxes) {
    if (box.IsEmpty()) continue;
    const Boxes parts = kCut(fill, box);
    all.insert(all.end(), parts.begin(), parts.end());
  }
  return all;
}
// Takes a box that is the only one.
template <Boxes (*kCut)(Fill&, const PixelRect&)>
Boxes Only(Fill& fill, const Boxes& boxes) {
  return boxes.size() == 1 ? kCut(fill, boxes.front()) : boxes;
}

// Tells the observer which passes have changed the boxes.
Boxes RunBoxPasses(Fill& fill, std::span<const BoxPass> passes, Boxes boxes);

// ---- Cuts

// Splits at charts, figures and notes.
Boxes SplitBoxAtSpecialBands(Fill& fill, const PixelRect& box);
Boxes SplitOffSourceNote(Fill& fill, const PixelRect& box);
// Splits around images, and at shaded rows.
Boxes SplitBoxAroundImageBlocks(Fill& fill, const PixelRect& box);
Boxes SplitCellByFillBands(Fill& fill, const PixelRect& box);
// Splits at rows that lines set apart.
Boxes SplitCellAtRuledBands(Fill& fill, const PixelRect& box);
// Splits where column lines end, and below a header over even rows.
Boxes SplitCellBelowHangingColumns(Fill& fill, const PixelRect& box);
Boxes SplitHeaderFromUniformRows(Fill& fill, const PixelRect& box);
// A tall box without column lines, at its columns of text.
Boxes SplitTallCellColumns(Fill& fill, const PixelRect& box);

// ---- Joins

// Merges thin rows between tall ones of running text.
Boxes MergeAlternatingBands(Fill& fill, const Boxes& boxes);
// All boxes that stand on each other have the same columns; then one box is left.
Boxes MergeStackedBoxes(Fill& fill, const Boxes& boxes);
// The same but for the header.
Boxes MergeStackedBoxesSplittingHeader(Fill& fill, const Boxes& boxes);
// Groups of rows below shaded titles.
Boxes MergeShadedGroups(Fill& fill, const Boxes& boxes);

}  // namespace layout
