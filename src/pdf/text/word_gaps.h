#pragma once

#include <vector>

#include "pdf/text/measured_text.h"

namespace pdf {

// A character of a text object, and whether a word begins there though no blank is written before it.
struct DrawnItem {
  int index = 0;
  bool is_apart = false;  // from the one drawn before it
};

// Returns the object's characters in the order in which they are read: as they are written, or from left to
// right if they were drawn backwards.
std::vector<DrawnItem> FindWordGaps(const MeasuredText& text, GlyphTable& glyphs);

}  // namespace pdf
