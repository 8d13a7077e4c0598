#pragma once

#include <string_view>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Returns whether it is a caption with a number: "Table 3: Results", "图表12". A keyword further inside does
// not count: "续表1" is no caption.
bool IsNumberedCaptionText(std::u16string_view text);
// The same for the first of some lines.
bool IsTableCaptionBand(std::span<const TableGridBand> lines);

}  // namespace layout
