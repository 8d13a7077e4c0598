#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "base/geometry.h"

namespace pdf {

// Something that is moved or reshaped while the mouse button is down. What it becomes follows from what it
// was and from how far the pointer has come, so that steps do not add up their rounding.
template <class Geometry>
class Drag {
 public:
  using Reshape = std::function<Geometry(const Geometry& start, CJXQ_PointF moved_by)>;
  Drag(Geometry start, CJXQ_PointF point, Reshape reshape)
      : start_(std::move(start)), present_(start_), point_(point), reshape_(std::move(reshape)) {}

  const Geometry& Start() const { return start_; }
  const Geometry& Present() const { return present_; }

  const Geometry& Step(CJXQ_PointF point) {
    has_moved_ = has_moved_ || point != point_;
    present_ = reshape_(start_, point - point_);
    return present_;
  }
  // Returns nothing after a mere click.
  std::optional<Geometry> Finish(CJXQ_PointF point) {
    Step(point);
    return has_moved_ ? std::optional(present_) : std::nullopt;
  }
  const Geometry& Cancel() {
    has_moved_ = false;
    return present_ = start_;
  }

 private:
  const Geometry start_;
  Geometry present_;
  const CJXQ_PointF point_;
  const Reshape reshape_;
  bool has_moved_ = false;
};

}  // namespace pdf
