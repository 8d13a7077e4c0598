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
  // Unless a form says otherwise, text keeps as far from a border as that is wide.
  CJXQ_FloatRect ApplyTo(CJXQ_FloatRect client, const CJXQ_FloatRect& window, bool has_lines) const {
    const float usual = vertical ? 0 : 2 * (client.left - window.left);
    const float at_left = std::max(left, usual), at_right = std::max(right, usual);
    if (at_left + at_right >= client.Width() / 2) return client;
    client.left = std::max(client.left, window.left + at_left);
    client.right = std::min(client.right, window.right - at_right);
    if (has_lines && usual < client.Height() / 2) client.top = std::min(client.top, window.top - usual);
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
