#pragma once

// How many pixels of a key-colour picture have which colour.

#include <map>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

struct ColourHistogram {
  template <class Test>
  int CountWhere(Test test) const {
    int sum = 0;
    for (const auto& [colour, count] : counts) sum += test(colour) ? count : 0;
    return sum;
  }
  // The painted pixels that have any of these bits, such as those of kRuleChannel.
  int CountWithAny(Argb bits) const {
    return CountWhere([bits](Argb colour) { return (colour & bits) != 0; });
  }

  int total = 0;
  int coloured = 0;            // those that are not blank
  std::map<Argb, int> counts;  // of these
};

ColourHistogram BuildColourHistogram(const KeyBitmap& picture, const PixelRect& box);
inline ColourHistogram BuildColourHistogram(const KeyBitmap& picture) {
  return BuildColourHistogram(picture, picture.Bounds());
}

}  // namespace layout
