#pragma once

// Draws a missing line at once, and tells the observer which rule has asked for it. Lines between rows of
// text are usually proposed first, see proposals.h.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Adds a separator at a pixel line. Without a place on the page, it follows from the pixel. Returns whether
// there was no separator yet.
bool AddLine(Fill& fill, Axis axis, int position, std::optional<float> page_position, CJXQDFLR_IntRange span,
             std::string_view rule);
// Adds a separator at a place on the page. Returns its pixel line; nothing when it lies outside the picture.
std::optional<int> AddLineAt(Fill& fill, Axis axis, float page_position, CJXQDFLR_IntRange span,
                             std::string_view rule);

inline bool AddRow(Fill& fill, int y, std::optional<float> page_y, CJXQDFLR_IntRange columns,
                   std::string_view rule) {
  return AddLine(fill, kRowLines, y, page_y, columns, rule);
}
inline bool AddColumn(Fill& fill, int x, std::optional<float> page_x, CJXQDFLR_IntRange rows,
                      std::string_view rule) {
  return AddLine(fill, kColumnLines, x, page_x, rows, rule);
}

// The pixel line under a place on the page. A known line beside it that lies at that place is meant.
std::optional<int> PixelLineAt(const CJXQDFLR_BorderInfoData& lines, Axis axis, float page_position);

}  // namespace layout
