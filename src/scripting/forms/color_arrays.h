#pragma once

#include "pdf/form/appearance/widget_color.h"
#include "scripting/engine/values.h"

namespace scripting {

// Scripts write colours as ["T"], ["G", 0.5], ["RGB", 1, 0, 0] or ["CMYK", 0, 0, 0, 1]. Anything else leaves
// the colour as it is.
void ArrayToWidgetColor(const CJS_ScriptValue& array, pdf::DeviceColor& color);
CJS_ScriptValue WidgetColorToArray(const pdf::DeviceColor& color);

}  // namespace scripting
