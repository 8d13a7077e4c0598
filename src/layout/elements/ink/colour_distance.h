#pragma once

// Whether two colours look alike.

#include "layout/elements/fwd.h"

namespace layout {

inline constexpr Argb kWhite = 0xFFFFFFFF;
// The colour of what paints nothing.
inline constexpr Argb kNoInk = 0x00FFFFFF;

// Colours no further apart are the same to a reader.
inline constexpr float ColourDistanceThreshold = 25;

// From 0 to 765, black against white. Translucent colours are compared on the ground that sets them apart
// most.
float ArgbColourDistance(Argb a, Argb b);
inline float ColourDistance(Argb a, Argb b) { return ArgbColourDistance(a, b); }
bool ColoursDiffer(Argb a, Argb b);

// Whatever its alpha; so kNoInk is white too.
inline bool IsWhite(Argb colour) { return !ColoursDiffer(colour | 0xFF000000, kWhite); }

// Whether both pixels of a key picture are blue.
constexpr bool BothStrongBlue(Argb a, Argb b) { return (a & 0xFF) >= 0x7F && (b & 0xFF) >= 0x7F; }

// 0 for few, 1 for some, 2 for many.
constexpr int CountGrade(int count) { return count < 20 ? 0 : count <= 70 ? 1 : 2; }

}  // namespace layout
