#pragma once

// Lines of a table, typed as they look. Two blanks make a gap; a character is 10 wide and 12 high, and lines
// are 20 apart. They have no elements.
//
//   TypedRows({"Name      Price",
//              "Miller       12"})

#include <string_view>
#include <vector>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace test {

inline constexpr float kTypedWidth = 10, kTypedHeight = 12, kTypedLineHeight = 20;

inline layout::TableGridBand TypedRow(std::string_view text, float top = 1000) {
  layout::TableGridBand row;
  row.char_width = kTypedWidth;
  row.char_height = kTypedHeight;
  row.extent = {top - kTypedHeight, top};
  row.along_extents = {row.extent};
  for (size_t i = 0; i < text.size(); ++i) {
    const bool is_blank = text[i] == ' ';
    const bool joins = is_blank && i > 0 && i + 1 < text.size() && text[i - 1] != ' ' && text[i + 1] != ' ';
    const float left = kTypedWidth * static_cast<float>(i);
    if (!is_blank || joins) row.cross_extents.InsertRange({left, left + kTypedWidth});
  }
  return row;
}

inline std::vector<layout::TableGridBand> TypedRows(const std::vector<std::string_view>& lines) {
  std::vector<layout::TableGridBand> rows;
  for (const std::string_view line : lines) {
    rows.push_back(TypedRow(line, 1000 - kTypedLineHeight * static_cast<float>(rows.size())));
    rows.back().key = static_cast<int>(rows.size());
  }
  return rows;
}

}  // namespace test
