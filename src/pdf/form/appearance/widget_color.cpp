/*
 * Shades a colour by changing each component in use and keeping its kind, which darkens Gray and
 * Rgb but takes ink away from Cmyk.
 */
#include "pdf/form/appearance/widget_color.h"

#include <algorithm>

using enum DAColorType;

namespace {

template <class Change>
pdf::DeviceColor Shaded(const pdf::DeviceColor& color, Change change) {
  pdf::DeviceColor shaded = color.type == None ? pdf::RgbColor(1, 1, 1) : color;
  for (size_t i = 0; i < pdf::ComponentsOf(shaded).size(); ++i)
    shaded.components[i] = change(shaded.components[i]);
  return shaded;
}

}  // namespace

pdf::DeviceColor ColorDivide(const pdf::DeviceColor& color, float divisor) {
  return Shaded(color, [divisor](float component) { return component / divisor; });
}

pdf::DeviceColor ColorSubtract(const pdf::DeviceColor& color, float amount) {
  // Stops at 0, so 0.1 less 0.25 gives 0.
  return Shaded(color, [amount](float component) { return std::max(component - amount, 0.0f); });
}
