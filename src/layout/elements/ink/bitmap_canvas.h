#pragma once

// Pictures with a place, and a canvas that merges them. Places count pixels with y upwards, as the page does;
// within a bitmap the rows run downwards.

#include <optional>
#include <vector>

#include "graphics/bitmap/bitmap.h"

namespace layout {

// One tile.
struct CJXQDFTR_BitmapMetric {
  CJXQ_DIBitmap bitmap;                 // DIB_Argb32
  int x = 0, y = 0;                     // of its lower left corner
  BlendType blend = BlendType::Normal;  // with what lies beneath it
};

class CJXQDFTR_BitmapCanvas {
 public:
  // The canvas grows to hold it.
  void Add(CJXQDFTR_BitmapMetric tile);
  // All that was added, in one tile; the canvas is empty again. Nothing if there was none, or if the tiles
  // lay too far apart for one bitmap.
  std::optional<CJXQDFTR_BitmapMetric> TakeBitmap();

 private:
  void CompositeIntoBase(const CJXQDFTR_BitmapMetric& tile);
  void Flatten();

  std::optional<CJXQDFTR_BitmapMetric> base_;
  std::vector<CJXQDFTR_BitmapMetric> pending_;  // since the first that stuck out of the base
  bool too_large_ = false;
};

}  // namespace layout

namespace JXQDFTR_11 = layout;
namespace JXQDFTR_LT = layout;
