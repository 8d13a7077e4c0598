// Reads any bytes as a BMP file, and its last pixel.

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::unique_ptr<CJXQ_DIBitmap> bitmap = pdf::DecodeBmp({data, size});
  if (bitmap) [[maybe_unused]]
    const volatile uint8_t last = bitmap->GetBuffer().back();
  return 0;
}
