#pragma once

// How the four process inks look on coated paper, without colour management.

#include <cstdint>

#include "base/bytes.h"
#include "graphics/bitmap/fwd.h"

// An opaque colour.
pdf::Argb CmykToRgb(uint8_t cyan, uint8_t magenta, uint8_t yellow, uint8_t black);

namespace pdf {

// Cyan is in the top byte, black in the lowest.
inline Argb CmykWordToRgb(uint32_t inks) {
  return CmykToRgb(inks >> 24, inks >> 16 & 0xFF, inks >> 8 & 0xFF, inks & 0xFF);
}

// Turns four bytes into three (blue, green, red), for as many pixels as both hold.
void CmykRowToBgr(base::MutableByteSpan bgr, base::ByteSpan cmyk);

}  // namespace pdf
