#pragma once

// How lines of text are made of elements: each line is a stretch that their boxes cover from top to bottom,
// and holds the elements that lie in it.

#include "layout/basics/range_places.h"
#include "layout/generators/tables/fill/measure/char_size.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

struct ElementRow {
  CJXQDFLR_FloatRange rows;  // by which it is put into a line
  CJXQDFLR_ContentElement* element;
};

inline void TakeExtents(CharMetrics metrics, TableGridBand& band) {
  band.cross_extents = std::move(metrics.extents[Axis::X]);
  band.along_extents = std::move(metrics.extents[Axis::Y]);
}

// Makes the bands from the top. `fill` measures a line and answers whether there is anything in it; lines
// without content leave a hole in the numbering.
template <class Fill>
std::vector<TableGridBand> MakeBands(const CJXQDFLR_RangeList& lines, std::span<const ElementRow> elements,
                                     Fill fill) {
  std::vector<TableGridBand> bands(elements.empty() ? 0 : lines.Count());
  for (size_t i = 0; i < bands.size(); ++i) {
    bands[i].key = static_cast<int>(i) + 1;
    bands[i].extent = lines.Stored()[bands.size() - 1 - i];
  }
  for (const ElementRow& element : elements) {
    const int line = IndexOfRangeHolding(lines, element.rows);
    if (line >= 0) bands[bands.size() - 1 - line].elements.push_back(element.element);
  }
  std::erase_if(bands, [&](TableGridBand& band) { return band.elements.empty() || !fill(band); });
  return bands;
}

}  // namespace layout
