#pragma once

#include "pdf/page/color/fwd.h"

namespace host {

// DeviceGray, DeviceRGB, DeviceCMYK and the Pattern space without a base; null for other families. They hold
// no state, so all threads and documents share them.
const CJXQPDF_ColorSpace* FindStockColorSpace(ColorSpaceFamily family);

}  // namespace host
