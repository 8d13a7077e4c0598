#pragma once

#include "layout/elements/fwd.h"

namespace layout {

// What the ink of stamps and codes is told apart by. Greys count as black.
enum class StampColor : uint8_t { kOther, kRed, kBlue, kBlack };
StampColor ClassifyStampColor(Argb pixel);

// How many pixels show which colour.
struct ColorVotes {
  int& Of(StampColor color) { return counts[static_cast<size_t>(color)]; }
  int Of(StampColor color) const { return counts[static_cast<size_t>(color)]; }
  int Total() const { return counts[0] + counts[1] + counts[2] + counts[3]; }
  ColorVotes& operator+=(const ColorVotes& other) {
    for (size_t i = 0; i < 4; ++i) counts[i] += other.counts[i];
    return *this;
  }

  // Return kOther where none prevails. A whole mark needs less of its colour than an element, and is black
  // only in the lite edition.
  StampColor ColorOfElement(Edition edition) const;
  StampColor ColorOfMark(Edition edition) const;

  int counts[4] = {};
};

}  // namespace layout
