#pragma once

// How many pixels of a key-colour picture have which colour.

#include <map>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

struct ColorHistogram {
  template <class Test>
  int CountWhere(Test test) const {
    int sum = 0;
    for (const auto& [color, count] : counts) sum += test(color) ? count : 0;
    return sum;
  }
  // The painted pixels that have any of these bits, such as those of kRuleChannel.
  int CountWithAny(Argb bits) const {
    return CountWhere([bits](Argb color) { return (color & bits) != 0; });
  }

  int total = 0;
  int colored = 0;             // those that are not blank
  std::map<Argb, int> counts;  // of these
};

ColorHistogram BuildColorHistogram(const KeyBitmap& picture, const PixelRect& box);
inline ColorHistogram BuildColorHistogram(const KeyBitmap& picture) {
  return BuildColorHistogram(picture, picture.Bounds());
}

}  // namespace layout
