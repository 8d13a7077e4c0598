/*
 * Sets the decoder's allowances: work grows with the image's pixels, memory has a fixed limit.
 */
#include "host/codecs/jbig2/input.h"

#include "base/limits.h"

namespace host::jbig2 {

Budget::Budget(uint64_t image_pixels)
    : work_(base::limits::kJbig2BaseWork + base::limits::kJbig2WorkPerPixel * image_pixels),
      memory_(base::limits::kMaxJbig2Bytes) {}

}  // namespace host::jbig2
