/*
 * Walks each polyline while keeping a place in a repeating pattern of dashes and gaps, and writes
 * the dashes to a vertex store as polylines of their own. Dash goes back to the pattern's start
 * and then takes one segment at a time; index_ and rest_ carry the place over, so a dash can bend
 * round a corner. AddDash has to come first, since Dash reads the first length at once.
 */
#include "graphics/raster/dasher.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/limits.h"
#include "graphics/raster/vertex_store.h"

namespace {

constexpr size_t kMaxLengths = 32;

// Narrows [begin, end], shares of a segment, to where it lies between two bounds along one axis.
void KeepBetween(double from, double to, double low, double high, double& begin, double& end) {
  if (from == to) {
    if (from < low || from > high) end = begin;
    return;
  }
  // The shares swap places when the segment runs backwards, hence the min and max. From 10 to 0
  // between 2 and 5, at_low is 0.8 and at_high 0.5, which leaves 0.5 to 0.8.
  const double at_low = (low - from) / (to - from), at_high = (high - from) / (to - from);
  begin = std::max(begin, std::min(at_low, at_high));
  end = std::min(end, std::max(at_low, at_high));
}

}  // namespace

void CJXQ_Dasher::AddDash(double dash, double gap) {
  if (lengths_.size() == kMaxLengths) return;
  lengths_.insert(lengths_.end(), {dash, gap});
  period_ += dash + gap;
}

void CJXQ_Dasher::Dash(std::span<const CJXQ_PointF> points, bool closed, CJXQ_VertexStore& dashes) {
  index_ = 0;
  rest_ = lengths_[0];
  drawing_ = false;
  if (std::isfinite(start_)) Skip(std::abs(start_));
  for (size_t i = 1; i < points.size(); ++i) DashSegment(points[i - 1], points[i], dashes);
  if (closed && points.size() > 1) DashSegment(points.back(), points.front(), dashes);
}

void CJXQ_Dasher::NextLength() {
  index_ = (index_ + 1) % lengths_.size();
  rest_ = lengths_[index_];
  drawing_ = false;
}

void CJXQ_Dasher::Skip(double distance) {
  if (distance <= 0) return;
  drawing_ = false;
  // Whole periods lead back to the same place, so fmod bounds the loop. With lengths 3 and 2 and
  // rest_ at 3, a distance of 14 becomes 4, uses up the dash and leaves rest_ at 1 in the gap.
  for (distance = std::fmod(distance, period_); distance > rest_; NextLength()) distance -= rest_;
  rest_ -= distance;
}

void CJXQ_Dasher::DashSegment(CJXQ_PointF from, CJXQ_PointF to, CJXQ_VertexStore& dashes) {
  const double dx = to.x - from.x, dy = to.y - from.y;
  const double length = std::sqrt(dx * dx + dy * dy);
  double begin = 0, end = 1;
  KeepBetween(from.x, to.x, visible_.left, visible_.right, begin, end);
  KeepBetween(from.y, to.y, visible_.bottom, visible_.top, begin, end);
  if (begin >= end) return Skip(length);

  const auto point_at = [&](double distance) {
    if (distance >= length) return to;
    return CJXQ_PointF{static_cast<float>(from.x + dx * distance / length),
                       static_cast<float>(from.y + dy * distance / length)};
  };
  double done = begin * length;
  const double goal = end * length;
  Skip(done);
  while (done < goal && dashes.polyline_count() < base::limits::kMaxPathDashes) {
    // A dash that reached the end of the last segment still has drawing_ set and goes on in its
    // polyline. Skip clears it where a hidden part lies between.
    if (InDash() && !std::exchange(drawing_, true)) dashes.StartPolyline(point_at(done));
    const bool ends_here = rest_ <= goal - done;
    const double reached = ends_here ? done + rest_ : goal;
    if (InDash()) dashes.AddVertex(point_at(reached));
    rest_ -= reached - done;
    done = reached;
    if (ends_here) {
      NextLength();
    }
  }
  Skip(length - goal);
}
