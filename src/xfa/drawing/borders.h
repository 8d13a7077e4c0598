#pragma once

// Frames and grounds of boxes, as "border", "rectangle" and "line" describe them. All boxes are in the space
// of the canvas, where y grows upwards.

#include "pdf/form/appearance/canvas.h"
#include "xfa/fields/property_views.h"

namespace xfa {

pdf::DeviceColor ToCanvasColor(Color color);

// Null draws nothing. `is_round` makes an ellipse of it.
void DrawBorder(pdf::Canvas& canvas, const CXFA_Node* border, const CJXQ_FloatRect& box,
                bool is_round = false);

// "arc" and "line" of a drawing.
void DrawArc(pdf::Canvas& canvas, const CXFA_Node& arc, const CJXQ_FloatRect& box);
void DrawLine(pdf::Canvas& canvas, const CXFA_Node& line, const CJXQ_FloatRect& box);

}  // namespace xfa
