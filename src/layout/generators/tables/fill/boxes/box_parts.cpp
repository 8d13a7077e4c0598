/*
 * Joins stacked boxes into one and tells whether a box is the header of the one below it.
 */
#include "layout/generators/tables/fill/boxes/box_parts.h"

#include "layout/generators/tables/fill/checks/cell_checks.h"

namespace layout {

std::optional<PixelRect> UnionOfStack(const Boxes& boxes) {
  if (boxes.empty()) return std::nullopt;
  PixelRect all = boxes.front();
  for (const PixelRect& box : std::span(boxes).subspan(1)) {
    // A gap or overlap of a single pixel already means there is no union.
    if (box.y != all.y + all.height) return std::nullopt;
    all.Union(box);
  }
  return all;
}

bool IsHeaderOf(const Fill& fill, const Area& upper, const Area& lower) {
  const bool is_first = upper.box().y == fill.fill_box.y;
  // The first check counts only for a box at the top of the fill box, the ruled one at any height.
  return (is_first && DoesHeaderRowMatchBody(upper, lower)) || DoesRuledHeaderMatchBody(upper, lower);
}

}  // namespace layout
