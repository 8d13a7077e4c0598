#pragma once

// Do the rulings of a key-colour picture enclose anything? Lines along X are its rows.

#include <map>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// By the index of a line: its runs of rule pixels, and the length of the longest.
using SegmentMap = std::map<int, CJXQDFLR_IntRangeSet>;
using RunMap = std::map<int, int>;

// Returns whether two row segments and two column segments all meet. One that begins in the picture's first
// pixel meets nothing, so the frame around a trimmed picture is no grid by itself.
bool SegmentGridDecision(const SegmentMap& rows, const SegmentMap& columns);
// The same for the picture's runs of at least two rule pixels.
bool SegmentGridTest(const KeyBitmap& picture);

// Returns whether the rulings make a grid of mostly thin lines whose top or bottom ruling alone juts out at
// the sides.
bool IsGridBox(const KeyBitmap& picture, const PerAxis<RunMap>& runs);

}  // namespace layout
