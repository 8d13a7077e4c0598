// The operations of rectangles and ranges in geometry.h.

#include <algorithm>
#include <cmath>

#include "base/geometry.h"

namespace {

// Whether two ranges share at least `ratio` of the shorter one.
bool RangesShare(float low, float high, float other_low, float other_high, float ratio) {
  const float shared = std::min(high, other_high) - std::max(low, other_low);
  return shared > 0 && shared / std::min(high - low, other_high - other_low) >= ratio;
}

// A range of next to no length stays empty, instead of growing to a whole pixel.
std::pair<int, int> OuterIntRange(float start, float end) {
  constexpr float kNoLength = 0.001f;
  if (std::fabs(end - start) > kNoLength) return {base::FloorToInt(start), base::CeilToInt(end)};
  return {base::ToIntClamped(start), base::ToIntClamped(end)};
}

CJXQ_IntRect FromRanges(std::pair<int, int> x, std::pair<int, int> y) {
  CJXQ_IntRect rect{x.first, y.first, x.second, y.second};
  rect.Normalize();
  return rect;
}

bool ContainsACorner(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& other) {
  return std::ranges::any_of(CJXQ_Quad::FromRect(other).corners,
                             [&](CJXQ_PointF corner) { return rect.ContainsPoint(corner.x, corner.y); });
}

// As the two bars of a plus sign do, which overlap without holding a corner of each other.
bool Crosses(const CJXQ_FloatRect& upright, const CJXQ_FloatRect& level) {
  return upright.left >= level.left && upright.right <= level.right && upright.top >= level.top &&
         upright.bottom <= level.bottom;
}

}  // namespace

void CJXQ_IntRect::Normalize() {
  if (right < left) std::swap(left, right);
  if (bottom < top) std::swap(top, bottom);
}

void CJXQ_IntRect::Intersect(const CJXQ_IntRect& other) {
  CJXQ_IntRect o = other;
  o.Normalize();
  Normalize();
  *this = {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right),
           std::min(bottom, o.bottom)};
  if (right < left || bottom < top) *this = {};
}

void CJXQ_IntRect::Union(const CJXQ_IntRect& other) {
  CJXQ_IntRect o = other;
  o.Normalize();
  Normalize();
  *this = {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right),
           std::max(bottom, o.bottom)};
}

bool CJXQ_FloatRect::ContainsPoint(float x, float y) const {
  const CJXQ_FloatRect rect = Normalized();
  return rect.left <= x && x <= rect.right && rect.bottom <= y && y <= rect.top;
}

bool CJXQ_FloatRect::ContainsRect(const CJXQ_FloatRect& other) const {
  const CJXQ_FloatRect outer = Normalized(), inner = other.Normalized();
  return outer.left <= inner.left && outer.right >= inner.right && outer.bottom <= inner.bottom &&
         outer.top >= inner.top;
}

bool CJXQ_FloatRect::Overlaps(const CJXQ_FloatRect& other) const {
  return ContainsACorner(*this, other) || ContainsACorner(other, *this) || Crosses(other, *this) ||
         Crosses(*this, other);
}

bool CJXQ_FloatRect::VerticalOverlapAtLeast(const CJXQ_FloatRect& other, float ratio) const {
  return !IsEmpty() && !other.IsEmpty() && RangesShare(bottom, top, other.bottom, other.top, ratio);
}

bool CJXQ_FloatRect::HorizontalOverlapAtLeast(const CJXQ_FloatRect& other, float ratio) const {
  return !IsEmpty() && !other.IsEmpty() && RangesShare(left, right, other.left, other.right, ratio);
}

bool CJXQ_FloatRect::HorizontalGapWithinRatio(const CJXQ_FloatRect& other, float ratio) const {
  if (IsEmpty() || other.IsEmpty()) return false;
  const float gap = std::max(left, other.left) - std::min(right, other.right);
  return gap <= 0 || gap / std::max(Height(), other.Height()) <= ratio;
}

void CJXQ_FloatRect::Intersect(const CJXQ_FloatRect& other) {
  const CJXQ_FloatRect o = other.Normalized();
  Normalize();
  *this = {std::max(left, o.left), std::min(right, o.right), std::max(bottom, o.bottom),
           std::min(top, o.top)};
  if (left > right || bottom > top) Reset();
}

void CJXQ_FloatRect::Union(const CJXQ_FloatRect& other) {
  const CJXQ_FloatRect o = other.Normalized();
  Normalize();
  *this = {std::min(left, o.left), std::max(right, o.right), std::min(bottom, o.bottom),
           std::max(top, o.top)};
}

void CJXQ_FloatRect::UnionNonEmpty(const CJXQ_FloatRect& other) {
  if (other.IsEmpty()) return;
  if (IsEmpty()) {
    *this = other;
  } else {
    Union(other);
  }
}

CJXQ_IntRect CJXQ_FloatRect::GetOuterRect() const {
  return FromRanges(OuterIntRange(left, right), OuterIntRange(bottom, top));
}

CJXQ_IntRect CJXQ_FloatRect::ToRoundedIntRect() const {
  return FromRanges(FitIntRange(left, right), FitIntRange(bottom, top));
}

CJXQ_FloatRect BoundingRectOfPoints(std::span<const CJXQ_PointF> points) {
  if (points.empty()) return {};
  CJXQ_FloatRect rect{points[0].x, points[0].x, points[0].y, points[0].y};
  for (const CJXQ_PointF point : points.subspan(1)) rect.UpdateRect(point.x, point.y);
  return rect;
}

std::pair<int, int> FitIntRange(float start, float end) {
  const float length = std::trunc(end - start + 0.95f);  // up to 0.05 beyond a whole number does not count
  const auto error = [&](float candidate) {
    return std::fabs(start - candidate) + std::fabs(end - candidate - length);
  };
  const float low = std::floor(start), high = std::ceil(start);
  const double best = error(low) <= error(high) ? low : high;
  return {base::ToIntClamped(best), base::ToIntClamped(best + length)};
}
