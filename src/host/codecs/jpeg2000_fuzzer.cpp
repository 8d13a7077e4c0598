// Feeds the JPEG 2000 decoder with arbitrary bytes.

#include "host/codecs/own_codecs.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // The size of the input chooses the options, so one corpus covers them: 15 bytes ask for a least
  // size of 16 and for indices, 16 bytes for neither.
  const int least = size % 2 * 16;
  const auto image = host::kJpeg2000Codec.Open({data, size}, {size % 5 == 0, least, least});
  if (!image) return 0;
  constexpr uint8_t kOffsets[] = {2, 1, 0, 3};
  const size_t pitch = sizeof kOffsets * image->GetInfo().width;
  // Keeps runs short by leaving out images above 4 MiB of pixels.
  if (pitch * image->GetInfo().height > 4 << 20) return 0;
  base::Bytes pixels(pitch * image->GetInfo().height);
  image->Decode(pixels, pitch, kOffsets);
  return 0;
}
