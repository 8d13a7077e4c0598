/*
 * Converts colours between grey, RGB and CMYK, derives shades from them and packs them into 32
 * bits. Conversion is guarded by a check of the range, and packing goes through RGB whatever the
 * kind, clamping at the end because unchecked components may arrive there.
 */
#include "pdf/form/appearance/widget_colour.h"

#include <algorithm>

#include "base/numbers.h"

using enum DAColorType;

namespace {

// A component that is not a number fails both comparisons and so counts as out of range.
bool AreInRange(std::span<const float> components) {
  return std::ranges::all_of(components, [](float c) { return c >= 0 && c <= 1; });
}

CPWL_Color RgbFromCmyk(const CPWL_Color& colour) {
  // Black is added to each ink, and the sum is capped at 1 so that no result is negative: cyan 0.2
  // and black 0.5 leave 0.3 of red.
  const auto& [cyan, magenta, yellow, black] = colour.components;
  return pdf::RgbColor(1 - std::min(1.0f, cyan + black), 1 - std::min(1.0f, magenta + black),
                       1 - std::min(1.0f, yellow + black));
}

CPWL_Color Converted(const CPWL_Color& colour, DAColorType type) {
  const auto& [c1, c2, c3, c4] = colour.components;
  if (colour.type == Gray && type == Rgb) return pdf::RgbColor(c1, c1, c1);
  if (colour.type == Gray && type == Cmyk) return {Cmyk, {0, 0, 0, 1 - c1}};
  // The weights add up to 1, so white stays 1.
  if (colour.type == Rgb && type == Gray) return pdf::GrayColor(0.3f * c1 + 0.59f * c2 + 0.11f * c3);
  if (colour.type == Rgb && type == Cmyk)
    return {Cmyk, {1 - c1, 1 - c2, 1 - c3, std::min({1 - c1, 1 - c2, 1 - c3})}};
  if (colour.type == Cmyk && type == Gray)
    return pdf::GrayColor(1 - std::min(1.0f, 0.3f * c1 + 0.59f * c2 + 0.11f * c3 + c4));
  if (colour.type == Cmyk && type == Rgb) return RgbFromCmyk(colour);
  // Reached for equal kinds and for transparency on either side: only the label changes.
  return {type, colour.components};
}

template <class Change>
CPWL_Color Shaded(const CPWL_Color& colour, Change change) {
  CPWL_Color shaded = colour.type == None ? pdf::RgbColor(1, 1, 1) : colour;
  for (size_t i = 0; i < pdf::ComponentsOf(shaded).size(); ++i)
    shaded.components[i] = change(shaded.components[i]);
  return shaded;
}

}  // namespace

CPWL_Color ColorFromBytes(int red, int green, int blue) {
  constexpr float kMost = 255;
  return pdf::RgbColor(static_cast<float>(red) / kMost, static_cast<float>(green) / kMost,
                       static_cast<float>(blue) / kMost);
}

CPWL_Color ConvertColorType(const CPWL_Color& colour, DAColorType type) {
  return AreInRange(pdf::ComponentsOf(colour)) ? Converted(colour, type)
                                               : CPWL_Color{type, colour.components};
}

CPWL_Color ColorDivide(const CPWL_Color& colour, float divisor) {
  return Shaded(colour, [divisor](float component) { return component / divisor; });
}

CPWL_Color ColorSubtract(const CPWL_Color& colour, float amount) {
  return Shaded(colour, [amount](float component) { return std::max(component - amount, 0.0f); });
}

uint32_t ColorToArgb(const CPWL_Color& colour, uint8_t alpha) {
  if (colour.type == None) return 0;
  // Alpha starts in the lowest byte, and three shifts by 8 bits move it to the top, above red,
  // green and blue.
  uint32_t argb = alpha;
  const CPWL_Color rgb = colour.type == Rgb ? colour : ConvertColorType(colour, Rgb);
  for (const float component : std::span(rgb.components).first(3))
    argb = argb << 8 | base::ToIntClamped(std::clamp(component, 0.0f, 1.0f) * UINT8_MAX);
  return argb;
}
