#include "layout/elements/layers/color_histogram.h"

namespace layout {

ColorHistogram BuildColorHistogram(const KeyBitmap& picture, const PixelRect& box) {
  ColorHistogram histogram;
  Argb last = kKeyBlank;
  int* count_of_last = nullptr;
  picture.ForEach(box, [&](Argb pixel) {
    ++histogram.total;
    if (IsBlankPixel(pixel)) return;
    if (pixel != last) count_of_last = &histogram.counts[last = pixel];
    ++*count_of_last;
    ++histogram.colored;
  });
  return histogram;
}

}  // namespace layout
