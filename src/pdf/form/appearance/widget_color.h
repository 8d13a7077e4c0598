#pragma once

// The colours of controls.

#include "pdf/core/objects/device_color.h"

using CPWL_Color = pdf::DeviceColor;

namespace pdf {

constexpr CPWL_Color GrayColor(float gray) { return {DAColorType::Gray, {gray}}; }
constexpr CPWL_Color RgbColor(float red, float green, float blue) {
  return {DAColorType::Rgb, {red, green, blue}};
}

}  // namespace pdf

// From 0 to 255.
CPWL_Color ColorFromBytes(int red, int green, int blue);

// Shades. A transparent colour counts as white.
CPWL_Color ColorDivide(const CPWL_Color& color, float divisor);
CPWL_Color ColorSubtract(const CPWL_Color& color, float amount);
