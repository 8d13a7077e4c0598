#pragma once

// Shades of the colours of controls. A transparent colour counts as white.

#include "pdf/core/objects/device_color.h"

pdf::DeviceColor ColorDivide(const pdf::DeviceColor& color, float divisor);
pdf::DeviceColor ColorSubtract(const pdf::DeviceColor& color, float amount);
