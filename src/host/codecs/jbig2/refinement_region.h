#pragma once

// Bitmaps coded by their difference from a similar one (6.3).

#include "host/codecs/jbig2/generic_region.h"

namespace host::jbig2 {

struct RefinementTemplate {
  static RefinementTemplate Read(bool is_small, ByteReader& header);

  bool is_small = true;  // template 1, which has no movable pixels
  Offset movable_in_bitmap{-1, -1};
  Offset movable_in_reference{-1, -1};
};

// The similar bitmap, and where its top left corner lies in the new one.
struct Reference {
  const Bitmap& bitmap;
  int64_t x = 0;
  int64_t y = 0;
};

// Both fill a white bitmap. In a predicted row, pixels amid a uniform part of the reference are not coded.
void DecodeRefinementRegion(ArithmeticDecoder& decoder, Contexts& contexts,
                            const RefinementTemplate& neighbours, const Reference& reference,
                            bool marks_predicted_rows, Bitmap& bitmap);
void DecodeRefinementSegment(ByteReader segment, const Reference& reference, Bitmap& bitmap);

}  // namespace host::jbig2
