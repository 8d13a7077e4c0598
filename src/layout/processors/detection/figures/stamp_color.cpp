/*
 * Sorts a pixel into red, blue, black or other by its hue, and lets the counts of many pixels
 * decide on one colour. ColorOfElement and ColorOfMark ask for red first, then blue, then black,
 * so this order settles cases where two colours reach their thresholds. The thresholds are derived
 * from the total, kOther votes included.
 */
#include "layout/processors/detection/figures/stamp_color.h"

#include <algorithm>

#include "graphics/bitmap/pixel_format.h"

namespace layout {

// By hue (0 to 180), saturation and value (0 to 255).
StampColor ClassifyStampColor(Argb pixel) {
  constexpr float kNothing = 0.001f;
  const float red = static_cast<float>(pdf::RedOf(pixel)) / 255,
              green = static_cast<float>(pdf::GreenOf(pixel)) / 255,
              blue = static_cast<float>(pdf::BlueOf(pixel)) / 255;
  const float most = std::max({red, green, blue}), span = most - std::min({red, green, blue});
  // Greys have no span and end here as black, before span and most serve as divisors.
  if (span <= kNothing || most <= kNothing) return StampColor::kBlack;
  float hue = most == red     ? 60 * (green - blue) / span
              : most == green ? 120 + 60 * (blue - red) / span
                              : 240 + 60 * (red - green) / span;
  // Red lies at both ends of the circle: (255, 0, 128) gives about -30, then 330, and 165 once
  // halved.
  if (hue < 0) hue += 360;
  hue /= 2;
  const float saturation = 255 * span / most, value = 255 * most;
  if (saturation >= 43 && value >= 46) {
    if (hue <= 10 || hue >= 156) return StampColor::kRed;
    if (hue >= 100 && hue <= 124) return StampColor::kBlue;
  }
  const bool is_dark = value <= 46, is_grey = saturation <= 43 && value <= 220;
  return is_dark || is_grey ? StampColor::kBlack : StampColor::kOther;
}

StampColor ColorVotes::ColorOfElement(Edition edition) const {
  const bool is_full = edition == Edition::Full;
  const int total = Total(), half = 1 + total / 2;
  // Above a total of from, a share of half is enough: of 1000 pixels, half is 501 and 386 red ones
  // do in the lite edition.
  const auto wanted = [&](int from, float share, int otherwise) {
    return total > from ? share * static_cast<float>(half) : static_cast<float>(otherwise);
  };
  const auto votes = [&](StampColor color) { return static_cast<float>(Of(color)); };
  const bool is_red = is_full ? votes(StampColor::kRed) + 1 >= wanted(450, 0.77f, half)
                              : votes(StampColor::kRed) >= wanted(450, 0.77f, half + 1);
  if (is_red) return StampColor::kRed;
  if (is_full ? votes(StampColor::kBlue) >= wanted(5000, 0.33f, half + 1) : Of(StampColor::kBlue) >= half)
    return StampColor::kBlue;
  return Of(StampColor::kBlack) >= half ? StampColor::kBlack : StampColor::kOther;
}

StampColor ColorVotes::ColorOfMark(Edition edition) const {
  constexpr PerEdition<float> kLeastRed{.full = 0.61f, .lite = 0.65f}, kLeastBlue{.full = 0.65f, .lite = 1};
  constexpr Editions kMayBeBlack = kLiteOnly;
  const int total = Total();
  const auto least = static_cast<float>(1 + static_cast<int>(0.4f * static_cast<float>(total)));
  const auto prevails = [&](StampColor color, int from, float share) {
    // The share applies only once the colour itself has more than from votes: of 4000, 1001 red
    // ones do in the full edition, but 1000 would need to be 1601.
    return static_cast<float>(Of(color)) >= (Of(color) > from ? share * least : least);
  };
  if (prevails(StampColor::kRed, 1000, kLeastRed[edition])) return StampColor::kRed;
  if (prevails(StampColor::kBlue, 2000, kLeastBlue[edition])) return StampColor::kBlue;
  if (kMayBeBlack[edition] && prevails(StampColor::kBlack, 0, 1)) return StampColor::kBlack;
  return StampColor::kOther;
}

}  // namespace layout
