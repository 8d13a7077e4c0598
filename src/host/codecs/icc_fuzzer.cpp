// Feeds the colour conversion with arbitrary ICC profiles.

#include "host/codecs/own_codecs.h"

// The same bytes serve as profile and as pixels. The -3 lies outside 0 to 1, so TranslateColor
// must clamp it unless the profile is Lab.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto transform = host::kIccCodec.CreateTransform({data, size});
  if (!transform) return 0;
  transform->TranslateColor(std::array{0.2f, 1.0f, -3.0f, 0.5f});
  std::array<uint8_t, 3 * 16> pixels;
  transform->TransformPixels(pixels, {data, size}, pixels.size() / 3);
  return 0;
}
