#pragma once

// The frames of controls, and rectangles around them.

#include <algorithm>
#include <optional>

#include "base/geometry.h"
#include "pdf/edit/text/records.h"
#include "pdf/form/appearance/canvas.h"

enum class CPWL_BorderStyle : uint8_t { Solid, Dashed, Beveled, Inset, Underline };

struct CPWL_Dash {
  int dash = 3, gap = 3, phase = 0;
};

namespace pdf {

// Where a form wants the text of a field to stand.
struct TextPlacement {
  float left = 0, right = 0;  // kept free at the sides of the widget, if that is more than the border
  std::optional<VerticalAlignment> vertical = std::nullopt;  // nothing: the usual

  VerticalAlignment GetVertical(bool has_lines) const {
    return vertical.value_or(has_lines ? VerticalAlignment::Top : VerticalAlignment::Middle);
  }

  // Returns what is left of the `client` area of the widget's window; all of it if that would be little.
  CJXQ_FloatRect ApplyTo(CJXQ_FloatRect client, const CJXQ_FloatRect& window) const {
    if (left + right >= client.Width() / 2) return client;
    client.left = std::max(client.left, window.left + left);
    client.right = std::min(client.right, window.right - right);
    return client;
  }
};

struct WidgetBorder {
  CPWL_BorderStyle style = CPWL_BorderStyle::Solid;
  float width = 1;  // with the bevel
  DeviceColor color;
  DeviceColor left_top, right_bottom;  // of the bevel
  CPWL_Dash dash;

  bool HasBevel() const { return style == CPWL_BorderStyle::Beveled || style == CPWL_BorderStyle::Inset; }
  // Returns the border while the mouse button is down.
  WidgetBorder Pressed() const;
};

void DrawBorder(Canvas& canvas, const CJXQ_FloatRect& rect, const WidgetBorder& border);
// Draws the border of a round radio button.
void DrawCircleBorder(Canvas& canvas, const CJXQ_FloatRect& rect, const WidgetBorder& border);

}  // namespace pdf

// An empty rectangle stays as it is.
CJXQ_FloatRect FloatRectDeflatedCopy(const CJXQ_FloatRect& rect, float by);
CJXQ_FloatRect FloatRectScaledAboutCenter(const CJXQ_FloatRect& rect, float scale);
// The largest square in its middle.
CJXQ_FloatRect FloatRectCenterSquare(const CJXQ_FloatRect& rect);
