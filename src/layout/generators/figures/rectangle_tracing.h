#pragma once

#include <vector>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// The boxes that the rules of a picture draw. Only the rules that hang together with the first one, in
// reading order, are followed; where lines cross or branch there is no corner, so a grid is traced by its
// outline.
//
//   +---+        +-+-+              +--
//   |   |  one   +-+-+  also one    |    none
//   +---+        +-+-+              |
std::vector<PixelRect> TraceRectangles(const KeyBitmap& picture);

}  // namespace layout
