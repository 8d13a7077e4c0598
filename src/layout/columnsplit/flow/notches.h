#pragma once

// Where do the lines of a text make room for something? Text that flows around a picture has a notch there:
//
//   The quick brown fox jumps
//   over the       ..........
//   lazy dog       .  notch .
//   and then       ..........
//   it runs on and on and on.

#include <span>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

struct Notch {
  // On which sides of the text around it, seen in reading direction.
  enum Sides : uint8_t { kEnd = 1, kStart = 2, kAbove = 4, kBelow = 8 };

  CJXQDFLR_Rect box;             // in the reading frame of the page's section: see GetPageSectionContext
  CJXQDFLR_IntRangeSet indices;  // the page objects of the lines around it
  uint8_t sides = 0;

  bool IsValid() const { return !box.IsInvalid() && !indices.IsEmpty(); }
};

// Returns those of the page's section around the region, worked out once.
std::span<const Notch> FindNotches(const ColumnContext& context);

}  // namespace layout::ColumnSplit
