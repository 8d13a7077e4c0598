/*
 * Computes the colour that a blend mode makes of a backdrop and a source; alpha takes no part in
 * it. BlendChannel covers the modes that work on one channel at a time, and BlendBytes applies it
 * to runs of bytes. BlendNonSeparable unpacks whole colours for BlendRgb, which builds the other
 * modes from two steps: setting a colour's saturation and setting its luminosity. The arithmetic
 * is on integers, and divisions drop the remainder.
 */
#include "graphics/bitmap/blend_modes.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "graphics/bitmap/pixel_format.h"
#include "graphics/bitmap/vectors.h"

namespace pdf {
namespace {

// What soft light lifts a backdrop towards: a cubic in the darkest quarter, then the rounded square root.
constexpr std::array<uint8_t, 256> kSoftLightTable = [] {
  std::array<uint8_t, 256> table = {0,   3,   7,   11,  15,  18,  22,  25,  29,  32,  35,  38,  41,
                                    44,  47,  50,  53,  55,  58,  60,  63,  65,  67,  70,  72,  74,
                                    76,  78,  80,  82,  84,  86,  87,  89,  91,  92,  94,  96,  97,
                                    99,  100, 101, 103, 104, 105, 107, 108, 109, 110, 112, 113, 114,
                                    115, 116, 117, 118, 119, 120, 121, 122, 123, 124, 125, 126};
  // Finds the rounded root of 255 * i. For 64 that is 16320: 127 * 128 falls short and 128 * 129
  // does not, so the entry is 128. The root never shrinks as i grows, so the search goes on from
  // the last one.
  for (int i = 64, root = 0; i < 256; ++i) {
    while (root * (root + 1) < 255 * i) ++root;
    table[i] = root;
  }
  return table;
}();

int Screen(int backdrop, int source) { return backdrop + source - backdrop * source / 255; }

// Multiplies for dark sources and screens for light ones, with the source's range doubled in each
// half. On a backdrop of 200, a source of 64 gives 100 and one of 192 gives 228.
int HardLight(int backdrop, int source) {
  return source < 128 ? backdrop * source * 2 / 255 : Screen(backdrop, 2 * source - 255);
}

// Sources below 128 darken the backdrop and others lift it towards the table's value. A backdrop
// of 128 falls to 65 under a source of 0 and barely changes near the middle.
int SoftLight(int backdrop, int source) {
  if (source < 128) return backdrop - (255 - 2 * source) * (255 - backdrop) * backdrop / (255 * 255);
  return backdrop + (2 * source - 255) * (kSoftLightTable[backdrop] - backdrop) / 255;
}

using Rgb = std::array<int, 3>;

int Luminosity(const Rgb& color) { return GrayOf(color[0], color[1], color[2]); }
int Saturation(const Rgb& color) { return std::ranges::max(color) - std::ranges::min(color); }

// Shifts all channels equally, then pulls them towards the grey level if any left the range, which
// keeps the luminosity. Red (255, 0, 0) has level 76; for 200 it shifts to (379, 124, 124) and is
// pulled back to (255, 177, 177).
Rgb WithLuminosity(Rgb color, int wanted) {
  const int shift = wanted - Luminosity(color);
  for (int& channel : color) channel += shift;
  const int level = Luminosity(color);
  // Both are copies taken before the loop, so changing the channels does not disturb the scale for
  // those that follow.
  const auto [least, most] = std::ranges::minmax(color);
  for (int& channel : color) {
    if (least < 0) channel = level + (channel - level) * level / (level - least);
    if (most > 255) channel = level + (channel - level) * (255 - level) / (most - level);
  }
  return color;
}

// Stretches the channels so that the least becomes 0 and the greatest `wanted`: (50, 100, 200)
// with 75 gives (0, 25, 75). Greys have no hue to stretch and would divide by zero, so they become
// black.
Rgb WithSaturation(Rgb color, int wanted) {
  const auto [least, most] = std::ranges::minmax(color);
  if (least == most) return {};
  for (int& channel : color) channel = (channel - least) * wanted / (most - least);
  return color;
}

// Hue, Saturation and Color keep the backdrop's luminosity; Luminosity takes the source's and
// keeps the backdrop's colour.
Rgb BlendRgb(BlendType mode, const Rgb& source, const Rgb& backdrop) {
  switch (mode) {
    case BlendType::Hue:
      return WithLuminosity(WithSaturation(source, Saturation(backdrop)), Luminosity(backdrop));
    case BlendType::Saturation:
      return WithLuminosity(WithSaturation(backdrop, Saturation(source)), Luminosity(backdrop));
    case BlendType::Color:
      return WithLuminosity(source, Luminosity(backdrop));
    case BlendType::Luminosity:
      return WithLuminosity(backdrop, Luminosity(source));
    default:
      return {};
  }
}

}  // namespace

int BlendChannel(BlendType mode, int backdrop, int source) {
  switch (mode) {
    case BlendType::Multiply:
      return backdrop * source / 255;
    case BlendType::Screen:
      return Screen(backdrop, source);
    case BlendType::Overlay:
      // Overlay is hard light with the roles exchanged: the backdrop decides between multiplying
      // and screening.
      return HardLight(source, backdrop);
    case BlendType::Darken:
      return std::min(backdrop, source);
    case BlendType::Lighten:
      return std::max(backdrop, source);
    case BlendType::ColorDodge:
      // The test for 255 avoids a division by zero, as the one for 0 does in ColorBurn. A backdrop
      // of 100 under a source of 128 gives 25500 / 127 = 200.
      return source == 255 ? 255 : std::min(backdrop * 255 / (255 - source), 255);
    case BlendType::ColorBurn:
      return source == 0 ? 0 : 255 - std::min((255 - backdrop) * 255 / source, 255);
    case BlendType::HardLight:
      return HardLight(backdrop, source);
    case BlendType::SoftLight:
      return SoftLight(backdrop, source);
    case BlendType::Difference:
      return std::abs(backdrop - source);
    case BlendType::Exclusion:
      return backdrop + source - 2 * backdrop * source / 255;
    default:
      return source;
  }
}

// `out` must not overlap the inputs: __restrict lets the compiler read many bytes ahead of writing
// any.
PDF_WIDE_LOOPS void BlendBytes(BlendType mode, uint8_t* __restrict out, const uint8_t* backdrop,
                               const uint8_t* source, int count) {
  const auto blend_all = [&](BlendType known_mode) {
    for (int i = 0; i < count; ++i) out[i] = BlendChannel(known_mode, backdrop[i], source[i]);
  };
  // With its mode a constant, the compiler makes the loop one of vectors. These are the modes in common use.
  switch (mode) {
    case BlendType::Multiply:
      return blend_all(BlendType::Multiply);
    case BlendType::Screen:
      return blend_all(BlendType::Screen);
    case BlendType::Overlay:
      return blend_all(BlendType::Overlay);
    case BlendType::Darken:
      return blend_all(BlendType::Darken);
    default:
      return blend_all(mode);
  }
}

// The source comes first here but second in BlendChannel. Exchanging them would take hue or
// luminosity from the wrong colour.
Argb BlendNonSeparable(BlendType mode, Argb source, Argb backdrop) {
  const Rgb result = BlendRgb(mode, {RedOf(source), GreenOf(source), BlueOf(source)},
                              {RedOf(backdrop), GreenOf(backdrop), BlueOf(backdrop)});
  return MakeArgb(0, std::clamp(result[0], 0, 255), std::clamp(result[1], 0, 255),
                  std::clamp(result[2], 0, 255));
}

}  // namespace pdf
