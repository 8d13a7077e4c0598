#include "layout/elements/layers/colour_histogram.h"

namespace layout {

ColourHistogram BuildColourHistogram(const KeyBitmap& picture, const PixelRect& box) {
  ColourHistogram histogram;
  Argb last = kKeyBlank;
  int* count_of_last = nullptr;
  picture.ForEach(box, [&](Argb pixel) {
    ++histogram.total;
    if (IsBlankPixel(pixel)) return;
    if (pixel != last) count_of_last = &histogram.counts[last = pixel];
    ++*count_of_last;
    ++histogram.coloured;
  });
  return histogram;
}

}  // namespace layout
