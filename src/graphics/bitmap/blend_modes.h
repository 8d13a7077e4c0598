#pragma once

// The blend functions of PDF, on channels of 0 to 255.

#include <cstdint>

#include "graphics/bitmap/fwd.h"

// For their names see pdf/page/state/general_state.cpp. In render/page/transparency_groups.cpp some change.
enum class BlendType : uint8_t {
  Normal = 0,
  Multiply,
  Screen,
  Overlay,
  Darken,
  Lighten,
  ColorDodge,
  ColorBurn,
  HardLight,
  SoftLight,
  Difference,
  Exclusion,  // the numbers up to 20 are free for more modes that treat each channel by itself
  Hue = 21,   // from here on, modes take all channels together
  Saturation,
  Color,
  Luminosity,
};

namespace pdf {

// Returns whether the mode treats each channel by itself.
constexpr bool IsSeparable(BlendType mode) { return mode < BlendType::Hue; }

// Returns `source` for Normal and for modes that are not separable.
int BlendChannel(BlendType mode, int backdrop, int source);

// Does what BlendChannel does, for `count` pairs of bytes.
void BlendBytes(BlendType mode, uint8_t* out, const uint8_t* backdrop, const uint8_t* source, int count);

// Alphas are ignored; the result's is 0.
Argb BlendNonSeparable(BlendType mode, Argb source, Argb backdrop);

}  // namespace pdf
