#pragma once

// Where the controls around an edited object lie. They keep their size on the screen, so they depend on the
// scale: device pixels per unit of the page.

#include <array>
#include <optional>

#include "base/geometry.h"
#include "pdf/sdk/fwd.h"

namespace editors {

// The resize grips, counter-clockwise from the lower left corner. Even indices are corners, odd ones sides.
using GripRects = std::array<CJXQ_FloatRect, 8>;

// Two coordinates that differ by less are the same.
inline constexpr float kTolerance = 0.0001f;
constexpr bool IsNearZero(float value) { return value < kTolerance && value > -kTolerance; }

}  // namespace editors

// Returns nothing at scale 0. The rectangles of side grips are empty where a side has no room for them.
std::optional<editors::GripRects> BuildGripRects(const CJXQ_FloatRect& rect, float scale);
// Returns the grip for turning, which lies above the object as the page is shown.
std::optional<CJXQ_FloatRect> RotateGripRect(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                             float scale);

// Returns the grip whose cursor fits a grip of an object that is turned by `degrees` on a turned page.
int GripIndexForAngle(const CPDFSDK_ViewPage& page, float degrees, int grip);
int GripCursor(int grip);
