#pragma once

// Where the controls around an edited object lie. They keep their size on the screen, so they depend on the
// scale: device pixels per unit of the page.

#include <array>
#include <optional>

#include "base/geometry.h"
#include "pdf/sdk/fwd.h"

namespace editors {

// Counter-clockwise from the lower left corner: even ones are corners, odd ones sides.
using GripRects = std::array<CJXQ_FloatRect, 8>;

// Differences that do not count.
inline constexpr float kTolerance = 0.0001f;
constexpr bool IsNearZero(float value) { return value < kTolerance && value > -kTolerance; }

}  // namespace editors

// Nothing at scale 0. The grips of sides are empty where the rectangle has no room for them.
std::optional<editors::GripRects> BuildGripRects(const CJXQ_FloatRect& rect, float scale);
// Beyond the side that is on top as the page is shown.
std::optional<CJXQ_FloatRect> RotateGripRect(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                             float scale);

// The grip whose cursor a grip shows once its object and the page are turned.
int GripIndexForAngle(const CPDFSDK_ViewPage& page, float degrees, int grip);
int GripCursor(int grip);
