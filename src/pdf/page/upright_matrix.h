#pragma once

#include "base/geometry.h"

namespace pdf {

// Turns a page clockwise by 0 to 3 quarter turns and puts its lower left corner at the origin. The identity
// for any other number.
inline CJXQ_Matrix UprightPageMatrix(const CJXQ_FloatRect& page_box, int quarter_turns) {
  switch (quarter_turns) {
    case 0:
      return {1, 0, 0, 1, -page_box.left, -page_box.bottom};
    case 1:
      return {0, -1, 1, 0, -page_box.bottom, page_box.right};
    case 2:
      return {-1, 0, 0, -1, page_box.right, page_box.top};
    case 3:
      return {0, 1, -1, 0, page_box.top, -page_box.left};
    default:
      return {};
  }
}

}  // namespace pdf
