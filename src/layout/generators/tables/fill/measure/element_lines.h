#pragma once

// Lines of text made of any elements, before there is an area to ask. All come from the top.

#include "layout/basics/geometry.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Makes bands of text, and of drawings in which characters were recognised. An element that is taller than
// usual does not unite two lines that it only just reaches into.
std::vector<TableGridBand> BuildRowBandsFromElements(ElementSpan elements);
// All must be text.
std::vector<TableGridBand> BuildRowBandsFromTextElements(ElementSpan elements);
// The part of some lines that lies in a box. Lines without characters there are left out. `size` is about
// that of a character.
std::vector<TableGridBand> BuildRowBandsInRect(std::span<const TableGridBand> bands,
                                               const CJXQDFLR_Rect& rect, float size);

}  // namespace layout
