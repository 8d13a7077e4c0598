#pragma once

// The marks in check boxes and radio buttons.

#include "pdf/form/appearance/canvas.h"

enum class CPWL_GlyphStyle : uint8_t { Check, Circle, Cross, Diamond, Square, Star };

CJXQ_PathData BuildCheckPath(const CJXQ_FloatRect& rect);
CJXQ_PathData BuildCirclePath(const CJXQ_FloatRect& rect);
CJXQ_PathData BuildCrossPath(const CJXQ_FloatRect& rect);
CJXQ_PathData BuildDiamondPath(const CJXQ_FloatRect& rect);
CJXQ_PathData BuildSquarePath(const CJXQ_FloatRect& rect);
CJXQ_PathData BuildStarPath(const CJXQ_FloatRect& rect);
// The upper half of the ellipse, turned about its centre.
CJXQ_PathData BuildHalfCirclePath(const CJXQ_FloatRect& rect, float radians);

namespace pdf {

// Draws the mark of a check box, or of a radio button, whose dot is smaller. A transparent colour counts as
// black.
void DrawMark(Canvas& canvas, const CJXQ_FloatRect& rect, CPWL_GlyphStyle style, DeviceColor color,
              bool is_radio_button);

}  // namespace pdf
