// Feeds the JBIG2 decoder with arbitrary bytes.

#include "host/codecs/own_codecs.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr int kWidth = 203, kHeight = 150, kPitch = 26;
  base::Bytes pixels(kPitch * kHeight);
  host::kJbig2Codec.CreateDecoder({data, size}, {}, {kWidth, kHeight, pixels, kPitch})->Continue(nullptr);
  return 0;
}
