#pragma once

// How boxes on a page lie to each other, in the axes of a text.

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/geometry.h"

namespace editors {

// Text may be so much wider than its words, whose places are rounded.
inline constexpr float kRoundedPlaces = 0.05f;
inline constexpr float kTightLines = 6;  // how far the boxes of two lines may overlap
inline constexpr float kTouching = 1;    // what touches may overlap or part by so much
inline constexpr float kTallestLine = 20;
// The cells of a row may differ by so much.
inline constexpr float kSameHeight = 1.5f;
inline constexpr float kAnyHeight = std::numeric_limits<float>::max();  // of a line, where that is unknown

inline float SharedWidth(const CJXQ_FloatRect& rect, float left, float right) {
  return std::min(rect.right, right) - std::max(rect.left, left);
}

inline bool IsBelow(const CJXQ_FloatRect& next, const CJXQ_FloatRect& text) {
  return next.top <= std::min(text.bottom + kTightLines, text.Center().y) && next.Center().y < text.bottom;
}

// Texts of one row stand on one line; accents and fonts make some of them taller.
inline bool AreInOneRow(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kTaller = 0.25f;  // of the height
  const float top = std::abs(a.top - b.top), bottom = std::abs(a.bottom - b.bottom);
  return top < kSameHeight || (bottom < kSameHeight && top < kTaller * std::min(a.Height(), b.Height()));
}

}  // namespace editors
