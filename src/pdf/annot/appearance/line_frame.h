#pragma once

#include <optional>

#include "base/geometry.h"

namespace pdf {

// Places along a line and beside it.
class LineFrame {
 public:
  // Returns nothing where the points coincide.
  static std::optional<LineFrame> Between(CJXQ_PointF start, CJXQ_PointF end);

  float length() const { return length_; }
  // `across` counts to the left of the line.
  CJXQ_PointF At(float along, float across = 0) const { return origin_ + along_ * along + across_ * across; }
  // Makes `across` count to the right from now on.
  void Mirror() { across_ = across_ * -1; }

 private:
  CJXQ_PointF origin_, along_, across_;
  float length_ = 0;
};

}  // namespace pdf
