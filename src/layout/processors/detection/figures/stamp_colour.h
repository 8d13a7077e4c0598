#pragma once

#include "layout/elements/fwd.h"

namespace layout {

// What the ink of stamps and codes is told apart by. Greys count as black.
enum class StampColour : uint8_t { kOther, kRed, kBlue, kBlack };
StampColour ClassifyStampColour(Argb pixel);

// How many pixels show which colour.
struct ColourVotes {
  int& Of(StampColour colour) { return counts[static_cast<size_t>(colour)]; }
  int Of(StampColour colour) const { return counts[static_cast<size_t>(colour)]; }
  int Total() const { return counts[0] + counts[1] + counts[2] + counts[3]; }
  ColourVotes& operator+=(const ColourVotes& other) {
    for (size_t i = 0; i < 4; ++i) counts[i] += other.counts[i];
    return *this;
  }

  // kOther where none prevails. A whole mark needs less of it; in the full edition none is black.
  StampColour ColourOfElement(bool is_lite) const;
  StampColour ColourOfMark(bool is_lite) const;

  int counts[4] = {};
};

}  // namespace layout
