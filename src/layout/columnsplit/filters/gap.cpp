/*
 * Tells a gutter between two text columns from a mere blank: the gap must be at least one font
 * size wide, break more than three lines, and have running text on both sides.
 */
#include "layout/columnsplit/filters/gap.h"

#include <algorithm>
#include <array>

#include "layout/basics/running_text.h"

namespace layout::ColumnSplit {

bool Gap::PartsRunningText() const {
  constexpr size_t kFewBreaks = 3;
  constexpr float kNarrowColumn = 10;  // font sizes
  const float size = FontSize();
  if (Width() < size || Spaces().size() <= kFewBreaks) return false;
  return std::ranges::all_of(std::array{&Before(), &After()}, [&](const ColumnBlock* column) {
    const float width = column->extent.Length();
    // At font size 12 a column narrower than 120 fails before its lines are collected.
    if (width < kNarrowColumn * size) return false;
    std::vector<float> lengths;
    for (const LineItem& line : CollectLinePartsInSpan(region_, column->extent, column->cross_extent))
      lengths.push_back(line.extent.Length());
    return IsRunningText(lengths, width);
  });
}

}  // namespace layout::ColumnSplit
