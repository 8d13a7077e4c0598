#pragma once

#include <memory>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/scanline_composer.h"

class CJXQ_ScaleEngine;

// Produces a source at another size, row by row, reading it once from top to bottom.
//
// 1-bit sources come out with 8 bits, 8-bit sources that have a palette with 24.
class CJXQ_DIBScaler {
 public:
  CJXQ_DIBScaler();
  ~CJXQ_DIBScaler();

  // A negative size mirrors; the clip counts in pixels of the result. Small sources are done at once.
  // Both answer true while work remains; composer and source must live as long.
  bool Start(IJXQ_ScanlineComposer& composer, const CJXQ_DIBSource& source, int dest_width, int dest_height,
             const CJXQ_IntRect& clip, pdf::ScaleOptions options);
  bool Continue(IJXQ_Pause* pause);

 private:
  std::unique_ptr<CJXQ_ScaleEngine> engine_;
};
