#pragma once

// How a widget looks, read once from its dictionaries: boxes, colours, border, and how its text is set.

#include "pdf/form/appearance/borders.h"
#include "pdf/form/model/form_control.h"

namespace pdf {

struct WidgetLook {
  CJXQ_FloatRect window;  // the widget as it is written in: at the origin, and upright
  CJXQ_Matrix matrix;     // turns that into the annotation's rectangle
  CJXQ_FloatRect client;  // without the border
  DeviceColor background;
  WidgetBorder border;

  DeviceColor text_color = GrayColor(0);
  float font_size = 0;  // 0: what fits
  TextAlignment alignment = TextAlignment::Left;
};

WidgetLook ReadWidgetLook(const CJXQPDF_FormControl& control);

// Background and border.
void DrawFrame(Canvas& canvas, const WidgetLook& look);

}  // namespace pdf
