/*
 * Reads colours from number arrays, converts them between grey, RGB and CMYK, and packs them into
 * ARGB. ReadDeviceColor clamps what it reads, but a DeviceColor can also be filled directly, so
 * ConvertColorType checks the range before any arithmetic and ColorToArgb clamps once more. A
 * colour of type None has no components to check.
 */
#include "pdf/core/objects/device_color.h"

#include <algorithm>

#include "base/numbers.h"
#include "pdf/core/objects/object.h"

using enum DAColorType;

namespace {

using pdf::DeviceColor;

// A NaN fails the comparison and so counts as out of range; an empty list passes.
bool AreColorComponents(std::span<const float> components) {
  return std::ranges::all_of(components, [](float c) { return c >= 0 && c <= 1; });
}

DeviceColor RgbFromCmyk(const DeviceColor& color) {
  const auto& [cyan, magenta, yellow, black] = color.components;
  // Black is added to each ink and the sum capped: cyan 0.5 with black 0.75 gives red 0, not
  // -0.25.
  return {Rgb,
          {1 - std::min(1.0f, cyan + black), 1 - std::min(1.0f, magenta + black),
           1 - std::min(1.0f, yellow + black)}};
}

DeviceColor Converted(const DeviceColor& color, DAColorType type) {
  const auto& [c1, c2, c3, c4] = color.components;
  if (color.type == Gray && type == Rgb) return {Rgb, {c1, c1, c1}};
  if (color.type == Gray && type == Cmyk) return {Cmyk, {0, 0, 0, 1 - c1}};
  if (color.type == Rgb && type == Gray) return {Gray, {0.3f * c1 + 0.59f * c2 + 0.11f * c3}};
  if (color.type == Rgb && type == Cmyk)
    return {Cmyk, {1 - c1, 1 - c2, 1 - c3, std::min({1 - c1, 1 - c2, 1 - c3})}};
  if (color.type == Cmyk && type == Gray)
    return {Gray, {1 - std::min(1.0f, 0.3f * c1 + 0.59f * c2 + 0.11f * c3 + c4)}};
  if (color.type == Cmyk && type == Rgb) return RgbFromCmyk(color);
  return {type, color.components};
}

}  // namespace

DeviceColor pdf::ReadDeviceColor(const CJXQPDF_Array* numbers) {
  const size_t count = numbers ? numbers->size() : 0;
  DeviceColor color{count == 1 ? Gray : count == 3 ? Rgb : count == 4 ? Cmyk : None};
  // Without an array the type is None and the loop does not run, so null is never dereferenced.
  for (size_t i = 0; i < ComponentsOf(color).size(); ++i)
    color.components[i] = std::clamp(numbers->GetNumberAt(i), 0.0f, 1.0f);
  return color;
}

DeviceColor ConvertColorType(const DeviceColor& color, DAColorType type) {
  return AreColorComponents(pdf::ComponentsOf(color)) ? Converted(color, type)
                                                      : DeviceColor{type, color.components};
}

uint32_t ColorToArgb(const DeviceColor& color, uint8_t alpha) {
  if (color.type == None) return 0;
  // Alpha goes in first, and three shifts by 8 carry it to the top byte: opaque red becomes
  // 0xFFFF0000.
  uint32_t argb = alpha;
  const DeviceColor rgb = color.type == Rgb ? color : ConvertColorType(color, Rgb);
  for (const float component : std::span(rgb.components).first(3))
    argb = argb << 8 | base::ToIntClamped(std::clamp(component, 0.0f, 1.0f) * UINT8_MAX);
  return argb;
}
