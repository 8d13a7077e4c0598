#pragma once

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_scaler.h"
#include "graphics/bitmap/scanline_composer.h"

// Makes a bitmap in device space of a source that fills the unit square under a matrix.
//
// The source is first scaled to its size on the device, so that turning it only meets neighbours.
class CJXQ_DIBTransformer {
 public:
  // Returns false if nothing of the picture lies in the clip. The source must live until Continue is done.
  bool Start(const CJXQ_DIBSource& source, const CJXQ_Matrix& matrix, pdf::ScaleOptions options,
             const CJXQ_IntRect* clip);
  // Returns true while work remains.
  bool Continue(IJXQ_Pause* pause);
  // The bitmap is null after a failure.
  pdf::PlacedBitmap TakeResult() { return {storer_.Detach(), result_box_.left, result_box_.top}; }

  // The colour of the corners that a turned picture leaves free; transparent unless set.
  void set_background(pdf::Argb color) { background_ = color; }

 private:
  enum class Method { None, QuarterTurn, ScaleOnly, General };

  bool StartGeneral(const CJXQ_DIBSource& source);
  std::unique_ptr<CJXQ_DIBitmap> Slanted(CJXQ_DIBitmap& scaled) const;

  Method method_ = Method::None;
  CJXQ_Matrix matrix_;
  pdf::ScaleOptions options_;
  pdf::Argb background_ = 0;
  CJXQ_IntRect result_box_;
  CJXQ_Matrix result_to_scaled_;
  CJXQ_BitmapStorer storer_;
  CJXQ_DIBScaler scaler_;
};

// Returns where a rectangle of a picture of `width` by `height` lies before the picture went through SwapXY.
CJXQ_IntRect QuarterTurnRect(const CJXQ_IntRect& rect, int width, int height, bool flip_x, bool flip_y);

namespace pdf {

// Returns whether the matrix lays a picture's rows along the device's columns.
bool IsQuarterTurn(const CJXQ_Matrix& matrix);

// The pixels that the unit square touches under the matrix. Far edges are drawn in, so that sizes fit an int.
CJXQ_IntRect ImageBox(const CJXQ_Matrix& matrix);

}  // namespace pdf
