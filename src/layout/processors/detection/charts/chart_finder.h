#pragma once

#include "layout/processors/detection/claim.h"

namespace layout {

// Finds charts without a detection service, by the numbers along an axis:
//
//   30 |      /\        the same step from each to the next, upwards
//   20 |  /\_/          a drawing beside them
//   10 | /
//    0 +-----------
//       May June July
//
// Those of bars that lie may stand under the drawing.
// The boxes hold the numbers, what is written under the axis and beside it, and the frame around it all.
DetectedBoxes FindAxisCharts(ElementSpan elements, const CJXQDFLR_Rect& page);

}  // namespace layout
