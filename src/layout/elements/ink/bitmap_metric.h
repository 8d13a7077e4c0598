#pragma once

#include "graphics/bitmap/bitmap.h"

namespace layout {

// A picture with a place. Places count pixels with y upwards, as the page does; within the bitmap the rows
// run downwards.
struct CJXQDFTR_BitmapMetric {
  CJXQ_DIBitmap bitmap;                 // DIB_Argb32
  int x = 0, y = 0;                     // of its lower left corner
  BlendType blend = BlendType::Normal;  // with what lies beneath it
};

}  // namespace layout

namespace JXQDFTR_11 = layout;
namespace JXQDFTR_LT = layout;
