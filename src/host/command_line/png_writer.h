#pragma once

#include <string>

#include "graphics/bitmap/fwd.h"

class IJXQ_FileWrite;

namespace host {

// Writes a DIB_Rgb32 whole or not at all; in grey if it has no colours. Uses the bitmap up, since a large one
// hardly fits into memory twice.
void WritePng(CJXQ_DIBitmap bitmap, const std::string& path);  // throws a Failure that says why it cannot
bool WritePng(CJXQ_DIBitmap bitmap, IJXQ_FileWrite& file);

}  // namespace host
