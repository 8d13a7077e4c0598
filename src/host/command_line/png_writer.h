#pragma once

#include <string>

#include "graphics/bitmap/fwd.h"

namespace host {

// Writes a DIB_Rgb32 whole or not at all. The pixels are stored as they are: compressing them would take
// longer than drawing most pages.
bool WritePng(const CJXQ_DIBitmap& bitmap, const std::string& path);

}  // namespace host
