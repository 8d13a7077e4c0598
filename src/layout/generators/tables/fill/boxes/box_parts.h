#pragma once

// Boxes that stand on each other, cut apart and joined again.

#include "layout/generators/tables/fill/box_passes.h"

namespace layout {

inline PixelRect RowsOf(const PixelRect& box, CJXQDFLR_IntRange rows) {
  return {box.x, rows.begin, box.width, rows.Length()};
}
inline PixelRect UnitedBoxes(PixelRect a, const PixelRect& b) {
  a.Union(b);
  return a;
}
inline void AppendIfAny(Boxes& boxes, const PixelRect& box) {
  if (!box.IsEmpty()) boxes.push_back(box);
}

// The box around all, if each begins where the one above it ends.
std::optional<PixelRect> UnionOfStack(const Boxes& boxes);

// Returns whether the upper box is the header of the lower one.
bool IsHeaderOf(const Fill& fill, const Area& upper, const Area& lower);

// Goes down a stack and joins each box with what was joined before it, where `join(upper, lower, both)` says
// so.
template <class Join>
Boxes JoinNeighbours(const Fill& fill, const Boxes& stack, Join join) {
  Boxes joined;
  for (const PixelRect& box : stack) {
    if (!joined.empty()) {
      const PixelRect both = UnitedBoxes(joined.back(), box);
      if (join(fill.At(joined.back()), fill.At(box), fill.At(both))) {
        joined.back() = both;
        continue;
      }
    }
    joined.push_back(box);
  }
  return joined;
}

}  // namespace layout
