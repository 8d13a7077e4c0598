#pragma once

#include "base/byte_string.h"
#include "base/geometry.h"

// "q ... cm" and a line end, which begin one part of an icon: `matrix`, and then the host's turn of all icons
// about the centre of a box of this size at the origin.
CJXQ_ByteString BuildIconMatrixPrefix(const CJXQ_FloatRect& icon_box, const CJXQ_Matrix& matrix);
