/*
 * Lays a frame along a line, with unit vectors along it and a quarter turn anticlockwise from it,
 * or gives none where the line has no usable direction.
 */
#include "pdf/annot/appearance/line_frame.h"

#include <cmath>

namespace pdf {

std::optional<LineFrame> LineFrame::Between(CJXQ_PointF start, CJXQ_PointF end) {
  constexpr double kShortest = 0x1p-23;
  // In double the difference and length of large floats don't overflow.
  const double dx = double{end.x} - start.x, dy = double{end.y} - start.y;
  const double length = std::hypot(dx, dy);
  // Written as a negation so that NaN is turned away as well, before the divisions below.
  if (!(length >= kShortest) || !std::isfinite(length)) return std::nullopt;

  LineFrame frame;
  frame.origin_ = start;
  frame.along_ = {static_cast<float>(dx / length), static_cast<float>(dy / length)};
  frame.across_ = {-frame.along_.y, frame.along_.x};
  frame.length_ = static_cast<float>(length);
  return frame;
}

}  // namespace pdf
