/*
 * Gathers what is needed to draw a widget from its dictionaries, and draws the background with the
 * border on top. The widget is described upright and at the origin, and a matrix turns this
 * picture into the annotation's rectangle, so that drawing code need not know about rotation. The
 * background is read before the border, because a bevel takes its dark side from it.
 */
#include "pdf/form/appearance/widget_look.h"

#include <algorithm>
#include <cmath>

#include "pdf/core/objects/object.h"

namespace pdf {
namespace {

constexpr float kAutomaticSize = 0.0001f;  // sizes up to this are none

CPWL_BorderStyle StyleFromName(std::string_view name) {
  // Only the first letter counts, and a missing or unknown name means a solid border.
  switch (name.empty() ? 'S' : name[0]) {
    case 'D':
      return CPWL_BorderStyle::Dashed;
    case 'B':
      return CPWL_BorderStyle::Beveled;
    case 'I':
      return CPWL_BorderStyle::Inset;
    case 'U':
      return CPWL_BorderStyle::Underline;
    default:
      return CPWL_BorderStyle::Solid;
  }
}

CPWL_Dash DashFromArray(const CJXQPDF_Array* lengths) {
  if (!lengths || lengths->empty()) return {};
  const int dash = std::max(lengths->GetIntegerAt(0), 0);
  // A single length serves for the gap too: [3] means 3 on and 3 off. Negative lengths become 0,
  // and if nothing is left the default dash applies.
  const int gap = lengths->size() > 1 ? std::max(lengths->GetIntegerAt(1), 0) : dash;
  return dash + gap > 0 ? CPWL_Dash{dash, gap, 0} : CPWL_Dash{};
}

WidgetBorder ReadBorder(const CJXQPDF_Dictionary& widget, const DeviceColor& background) {
  WidgetBorder border;
  if (const CJXQPDF_Dictionary* const style = widget.GetDictFor("BS")) {
    border.width = style->GetNumberForOr("W", 1);
    border.style = StyleFromName(style->GetConstStringFor("S"));
    border.dash = DashFromArray(style->GetArrayFor("D"));
  } else if (const CJXQPDF_Array* const numbers = widget.GetArrayFor("Border")) {
    // In this older form of the entry, the width is the third number and the dash pattern the
    // fourth element. It is consulted only if there is no BS dictionary.
    border.width = numbers->GetNumberAt(2);
    const CJXQPDF_Array* const dash = numbers->GetArrayAt(3);
    if (dash && !dash->empty()) border.style = CPWL_BorderStyle::Dashed;
    border.dash = DashFromArray(dash);
  }
  // Infinite widths and those that are not numbers become 0, and so do negative ones.
  border.width = std::isfinite(border.width) ? std::max(border.width, 0.0f) : 0;
  if (border.style == CPWL_BorderStyle::Beveled) {
    border.left_top = GrayColor(1);
    border.right_bottom = ColorDivide(background, 2);
  } else if (border.style == CPWL_BorderStyle::Inset) {
    border.left_top = GrayColor(0.5f);
    border.right_bottom = GrayColor(0.75f);
  }
  // A bevel needs room for its rim inside the line, so a stated width of 1 counts as 2 from here
  // on, also for the client box.
  if (border.HasBevel()) border.width *= 2;
  return border;
}

// Takes the size of the rectangle as it lies on the page. For 100 by 30 turned by 90 degrees, the
// upright window is 30 by 100: its origin goes to (100, 0) and its far corner (30, 100) to (0,
// 30), so all of it stays inside.
CJXQ_Matrix MatrixFor(int rotation, float width, float height) {
  switch (rotation) {
    case 90:
      return {0, 1, -1, 0, width, 0};
    case 180:
      return {-1, 0, 0, -1, width, height};
    case 270:
      return {0, -1, 1, 0, 0, height};
    default:
      return {};
  }
}

}  // namespace

WidgetLook ReadWidgetLook(const CJXQPDF_FormControl& control) {
  const CJXQPDF_WidgetCharacteristics characteristics = control.GetCharacteristics();
  // Brings negative angles into range as well: -90 becomes 270. Angles other than quarter turns
  // count as no rotation.
  const int rotation = (characteristics.WidgetCharacteristicsGetRotation() % 360 + 360) % 360;
  const CJXQ_FloatRect rect = control.GetWidget().GetRectFor("Rect").Normalized();
  const bool lies_on_side = rotation == 90 || rotation == 270;

  WidgetLook look;
  look.window = lies_on_side ? CJXQ_FloatRect{0, rect.Height(), 0, rect.Width()}
                             : CJXQ_FloatRect{0, rect.Width(), 0, rect.Height()};
  look.matrix = MatrixFor(rotation, rect.Width(), rect.Height());
  look.background = characteristics.GetColor("BG");
  look.border = ReadBorder(control.GetWidget(), look.background);
  look.border.color = characteristics.GetColor("BC");
  look.client = FloatRectDeflatedCopy(look.window, look.border.width);

  const CJXQPDF_DAString text = control.FormControlGetDefaultAppearance();
  if (text.DAStringHasColor(DAPaint::Fill)) look.text_color = text.DAStringGetColor(DAPaint::Fill);
  look.font_size = text.DAStringGetFont().size;
  // Written as a negation so that a size that is not a number also becomes 0, which means
  // automatic.
  if (!(std::abs(look.font_size) >= kAutomaticSize)) look.font_size = 0;
  const int alignment = control.FormControlGetAlignment();
  look.alignment = alignment == 1   ? TextAlignment::Centre
                   : alignment == 2 ? TextAlignment::Right
                                    : TextAlignment::Left;
  return look;
}

void DrawFrame(Canvas& canvas, const WidgetLook& look) {
  canvas.FillRect(look.window, look.background);
  DrawBorder(canvas, look.window, look.border);
}

}  // namespace pdf
