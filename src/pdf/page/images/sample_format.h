#pragma once

#include <vector>

#include "pdf/page/color/color_space.h"

class CJXQPDF_Dictionary;

namespace pdf {

struct ComponentRecord {
  // Sample s stands for the colour component minimum + s * step.
  float minimum = 0;
  float step = 0;
  // A pixel is transparent when all its samples lie in their key ranges.
  int key_min = 0;
  int key_max = 0;

  float Decode(uint32_t sample) const { return minimum + static_cast<float>(sample) * step; }
  bool IsInKey(uint32_t sample) const {
    return static_cast<int>(sample) >= key_min && static_cast<int>(sample) <= key_max;
  }
};

// What the packed samples of an image mean.
struct SampleFormat {
  // Reads "Decode" and a "Mask" array. A stencil mask has no space, and one component.
  static SampleFormat Read(const CJXQPDF_Dictionary& image, ColorSpacePtr space, int bits);

  bool is_stencil() const { return !space; }
  bool is_indexed() const { return space && space->family() == ColorSpaceFamily::Indexed; }
  int component_count() const { return static_cast<int>(components.size()); }
  int bits_per_pixel() const { return bits * component_count(); }
  // Returns whether samples may be averaged before they are interpreted, as decoders do at a reduced size.
  bool AllowsAveraging() const { return !is_indexed() && !has_color_key; }

  ColorSpacePtr space;
  int bits = 0;  // per component: 1, 2, 4, 8 or 16
  std::vector<ComponentRecord> components;
  bool has_color_key = false;
};

}  // namespace pdf

// The bytes of one row of packed samples.
constexpr size_t PackedPitch(int bits, int components, int width) {
  return (static_cast<size_t>(bits) * components * width + 7) / 8;
}
