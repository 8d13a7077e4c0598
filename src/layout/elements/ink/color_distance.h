#pragma once

// Whether two colours look alike.

#include <cstdlib>

#include "graphics/bitmap/pixel_format.h"
#include "layout/elements/fwd.h"

namespace layout {

inline constexpr Argb kWhite = 0xFFFFFFFF;
// The colour of what paints nothing.
inline constexpr Argb kNoInk = 0x00FFFFFF;

// Colours no further apart are the same to a reader.
inline constexpr float ColorDistanceThreshold = 25;

// The eye tells greens apart best, blues worst.
constexpr int WeighColorDifference(int red, int green, int blue) {
  return 3 * red * red + 4 * green * green + 2 * blue * blue;
}
constexpr int SquaredDistanceOfOpaque(Argb a, Argb b) {
  return WeighColorDifference(pdf::RedOf(a) - pdf::RedOf(b), pdf::GreenOf(a) - pdf::GreenOf(b),
                              pdf::BlueOf(a) - pdf::BlueOf(b));
}

// Returns 0 to 765, which is black against white. Translucent colours are compared on the ground that sets
// them apart most.
float ArgbColorDistance(Argb a, Argb b);
inline float ColorDistance(Argb a, Argb b) { return ArgbColorDistance(a, b); }
bool IsFartherThanThreshold(Argb a, Argb b);
inline bool ColorsDiffer(Argb a, Argb b) {
  if (pdf::AlphaOf(a & b) == 255)
    return SquaredDistanceOfOpaque(a, b) > ColorDistanceThreshold * ColorDistanceThreshold;
  // Most pairs are shades of a glyph's soft edge, and their opacities tell. Far apart, each channel is off by
  // half the difference on black or on white, which is always too much; close together, they count as equal.
  constexpr int kFarApart = 22, kClose = 17;
  const int difference = std::abs(pdf::AlphaOf(a) - pdf::AlphaOf(b));
  if (difference >= kFarApart) return true;
  if (difference <= kClose && pdf::WithAlpha(a, 0) == pdf::WithAlpha(b, 0)) return false;
  return IsFartherThanThreshold(a, b);
}

// Returns whether it is white. The alpha does not count; so kNoInk is white too.
inline bool IsWhite(Argb color) { return !ColorsDiffer(color | 0xFF000000, kWhite); }

// Returns 0 for few, 1 for some, 2 for many.
constexpr int CountGrade(int count) { return count < 20 ? 0 : count <= 70 ? 1 : 2; }

}  // namespace layout
