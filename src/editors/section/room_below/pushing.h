#pragma once

// Pushes down what is in the way of a text that grows, and what is in the way of that in turn, while the
// white space between them gives way.

#include <span>
#include <vector>

#include "base/geometry.h"
#include "editors/section/room_below/moving_together.h"

namespace editors {

inline constexpr float kLeastGapAboveFoot = 6;
inline constexpr float kWidestGap = 36;  // wider ones make room for what stands above them
inline constexpr float kUsualGap = 12;   // white space gives way down to this
inline constexpr float kLeastGap = 6;    // and to this on a full page

// How white space gives way.
struct Shrinking {
  // Returns what is left of a gap at least.
  float Keep(float gap, bool is_above_foot) const;

  float foot;                // single lines that begin below it are the foot of the page
  float least;               // down to so much
  float enough = kUsualGap;  // the rest stays where gaps are at least so wide without that
  float share = 1;           // by so much of what could give way
};

class Pushing {
 public:
  Pushing(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
          float line_height);

  // Pushes those in `order`, which goes from top to bottom.
  std::vector<float> Push(float growth, std::span<const size_t> order, const Shrinking& gaps) const;

  // Whether it is the foot of a page, whose texts end above `foot`. That stands at the same height on all
  // pages, and stays there as long as it can.
  bool IsFoot(const CJXQ_FloatRect& rect, float foot) const;

 private:
  // The texts that stand beside this one at the same height.
  std::vector<size_t> RowOf(std::span<const size_t> order, size_t k) const;

  const CJXQ_FloatRect text_;
  const std::vector<CJXQ_FloatRect> neighbours_;
  const size_t text_count_;
  float line_height_;  // of labels, at most
  float usual_line_height_;
  const std::vector<bool> is_number_;  // that stands beside an entry, and moves with it
  bool is_in_row_ = false;             // then rows stay together
  PageColumn column_;                  // within it
};

}  // namespace editors
