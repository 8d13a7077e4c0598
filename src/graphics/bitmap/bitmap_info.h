#pragma once

#include "base/bytes.h"
#include "graphics/bitmap/fwd.h"

// Returns the header and palette by which Windows, its clipboard and BMP files know a bitmap's rows: those of
// the bitmap from top to bottom, each padded to four bytes. For bitmaps of 1, 8, 24 and 32 bits.
base::Bytes BuildBitmapInfo(const CJXQ_DIBSource& bitmap);
