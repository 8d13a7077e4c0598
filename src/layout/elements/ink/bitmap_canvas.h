#pragma once

#include <optional>
#include <vector>

#include "layout/elements/ink/bitmap_metric.h"

namespace layout {

// Merges pictures with a place into one, each over those that were added before.
class CJXQDFTR_BitmapCanvas {
 public:
  // The canvas grows to hold the tile. A tile without a bitmap changes nothing.
  void Add(CJXQDFTR_BitmapMetric tile);
  // Returns all that was added, in one tile; the canvas is empty again. Returns nothing if there was none, or
  // if the tiles lay too far apart for one bitmap.
  std::optional<CJXQDFTR_BitmapMetric> TakeBitmap();

 private:
  void CompositeIntoBase(const CJXQDFTR_BitmapMetric& tile);
  void Flatten();

  std::optional<CJXQDFTR_BitmapMetric> base_;
  std::vector<CJXQDFTR_BitmapMetric> pending_;  // since the first that stuck out of the base
  bool too_large_ = false;
};

}  // namespace layout
