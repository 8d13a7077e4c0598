// Feeds the JPEG decoder with arbitrary bytes.

#include "host/codecs/fuzzing.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Width 1 and 0 components turn few images away, and 40 is the height for headers that lack one.
  const host::ScanlineDecoderPtr decoder = host::kJpegCodec.CreateDecoder({data, size}, 1, 40, 0, size % 2);
  if (!decoder || decoder->Layout().RowSize() * decoder->GetHeight() > 16 << 20) return 0;
  host::ExerciseRows(decoder.get());
  // Makes the second round start over from the header.
  decoder->DownScale(8, 8);
  host::ExerciseRows(decoder.get());
  return 0;
}
