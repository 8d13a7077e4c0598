#include "pdf/form/appearance/widget_color.h"

#include <algorithm>

using enum DAColorType;

namespace {

template <class Change>
CPWL_Color Shaded(const CPWL_Color& color, Change change) {
  CPWL_Color shaded = color.type == None ? pdf::RgbColor(1, 1, 1) : color;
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

CPWL_Color ColorDivide(const CPWL_Color& color, float divisor) {
  return Shaded(color, [divisor](float component) { return component / divisor; });
}

CPWL_Color ColorSubtract(const CPWL_Color& color, float amount) {
  return Shaded(color, [amount](float component) { return std::max(component - amount, 0.0f); });
}
