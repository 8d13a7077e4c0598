#pragma once

// The colours of controls: a kind and its components, each from 0 to 1. Kind None is transparent.

#include <cstdint>
#include <span>

#include "pdf/form/model/default_appearance.h"

using CPWL_Color = pdf::DAColor;

namespace pdf {

constexpr CPWL_Color GrayColor(float gray) { return {DAColorType::Gray, {gray}}; }
constexpr CPWL_Color RgbColor(float red, float green, float blue) {
  return {DAColorType::Rgb, {red, green, blue}};
}

// As operands: one, three or four; none for a transparent colour.
inline std::span<const float> ComponentsOf(const CPWL_Color& colour) {
  constexpr size_t kCounts[] = {0, 1, 3, 4};
  return std::span(colour.components).first(kCounts[static_cast<int>(colour.type)]);
}

}  // namespace pdf

// From 0 to 255.
CPWL_Color ColorFromBytes(int red, int green, int blue);

// Components outside their range stay as they are; so does everything on the way from or to transparency.
CPWL_Color ConvertColorType(const CPWL_Color& colour, DAColorType type);

// Shades. A transparent colour counts as white.
CPWL_Color ColorDivide(const CPWL_Color& colour, float divisor);
CPWL_Color ColorSubtract(const CPWL_Color& colour, float amount);

uint32_t ColorToArgb(const CPWL_Color& colour, uint8_t alpha = UINT8_MAX);  // 0 if transparent
