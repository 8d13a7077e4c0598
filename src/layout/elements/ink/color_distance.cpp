/*
 * Measures how far apart two colours look, with translucent ones laid over a black, a middle and a
 * white ground. The distance is worked out squared; ArgbColorDistance takes the root, while
 * IsFartherThanThreshold compares squares and needs none.
 */
#include "layout/elements/ink/color_distance.h"

#include <algorithm>
#include <cmath>

#include "graphics/bitmap/pixel_format.h"

namespace layout {
namespace {

// Opacities closer than this count as equal.
constexpr float kSameOpacity = 0.06975f;

float OpacityOf(Argb color) { return static_cast<float>(pdf::AlphaOf(color) / 255.0); }

int ChannelDifference(int a, float opacity_a, int b, float opacity_b) {
  // What is left of the difference after painting both over `ground`. Transparent and opaque black
  // are equal on black, but 255 and 0 on white, so the result is 255.
  const auto on = [&](int ground) {
    return std::abs(static_cast<int>(ground * (1 - opacity_a) + a * opacity_a) -
                    static_cast<int>(ground * (1 - opacity_b) + b * opacity_b));
  };
  return std::max({on((a + b) / 2), on(0), on(255)});
}

bool IsGrey(Argb color) {
  return pdf::RedOf(color) == pdf::GreenOf(color) && pdf::GreenOf(color) == pdf::BlueOf(color);
}

int SquaredDistance(Argb a, Argb b) {
  using pdf::BlueOf, pdf::GreenOf, pdf::RedOf;
  if (a == b) return 0;
  // This alpha is 255 only if both colours are opaque.
  if (pdf::AlphaOf(a & b) == 255) return SquaredDistanceOfOpaque(a, b);
  float opacity_a = OpacityOf(a), opacity_b = OpacityOf(b);
  // Alphas 255 and 240 are 0.059 apart; with their mean for both, equal colours get the distance
  // 0.
  if (std::fabs(opacity_a - opacity_b) < kSameOpacity) opacity_a = opacity_b = (opacity_a + opacity_b) * 0.5f;
  if (IsGrey(a) && IsGrey(b)) {  // as most text is
    const int difference = ChannelDifference(GreenOf(a), opacity_a, GreenOf(b), opacity_b);
    return WeighColorDifference(difference, difference, difference);
  }
  return WeighColorDifference(ChannelDifference(RedOf(a), opacity_a, RedOf(b), opacity_b),
                              ChannelDifference(GreenOf(a), opacity_a, GreenOf(b), opacity_b),
                              ChannelDifference(BlueOf(a), opacity_a, BlueOf(b), opacity_b));
}

}  // namespace

float ArgbColorDistance(Argb a, Argb b) { return std::sqrt(static_cast<float>(SquaredDistance(a, b))); }

bool IsFartherThanThreshold(Argb a, Argb b) {
  // Exactly 25 still counts as alike.
  return SquaredDistance(a, b) > ColorDistanceThreshold * ColorDistanceThreshold;
}

}  // namespace layout
