#pragma once

// Boxes, points and segments of the layout engine: floats in page space, y upwards.
//
// A box is *null* when all its edges are NaN, as it is by default; *empty* when it is null or inverted;
// *invalid* when it is inverted or any edge is NaN. A line or a point is a valid box. So a union starts from
// the null box, and what has no box fails every comparison.

#include "base/axis.h"
#include "base/geometry.h"
#include "layout/basics/ranges.h"

namespace layout {

using base::Axis;
using base::PerAxis;
using base::PerSide;
using base::Side;

// The size of body text, where a page gives no hint at its own.
inline constexpr float kDefaultFontSize = 10.5f;
// A line that is less than this off an axis runs along it.
inline constexpr float kSinTenDegrees = 0.1736f;

struct CJXQDFLR_Point {
  float x = kNaN, y = kNaN;

  bool operator==(const CJXQDFLR_Point&) const = default;
  bool IsNull() const { return std::isnan(x) && std::isnan(y); }
  constexpr float operator[](Axis axis) const { return axis == Axis::X ? x : y; }
};

struct CJXQDFLR_Segment {
  CJXQDFLR_Point start, end;

  float Length() const;
  bool IsNearHorizontal(float max_sine, float min_length) const;
  bool IsNearVertical(float max_sine, float min_length) const;
  // Returns whether it is long enough to have a direction, and within ten degrees of the axis.
  bool IsHorizontalLine() const;
  bool IsVerticalLine() const;
};

struct CJXQDFLR_Rect {
  float left = kNaN, right = kNaN, bottom = kNaN, top = kNaN;

  // Outside the layout engine "no box" is all zero; that becomes the null box.
  static CJXQDFLR_Rect FromFloatRect(const CJXQ_FloatRect& rect) {
    return CJXQDFLR_Rect{rect.left, rect.right, rect.bottom, rect.top}.NullIfZero();
  }
  static constexpr CJXQDFLR_Rect FromCorners(float left, float bottom, float right, float top) {
    return {left, right, bottom, top};
  }
  // `along` becomes its extent on `axis`.
  static constexpr CJXQDFLR_Rect FromRanges(Axis axis, CJXQDFLR_FloatRange along,
                                            CJXQDFLR_FloatRange across) {
    if (axis == Axis::Y) std::swap(along, across);
    return {along.lo, along.hi, across.lo, across.hi};
  }
  constexpr CJXQ_FloatRect ToFloatRect() const { return {left, right, bottom, top}; }

  bool operator==(const CJXQDFLR_Rect&) const = default;  // a null box equals nothing

  // ---- State and measures

  bool IsNull() const { return Horizontal().IsNull() && Vertical().IsNull(); }
  bool HasNaN() const { return std::isunordered(left, right) || std::isunordered(bottom, top); }
  constexpr bool IsInvalid() const { return !(left <= right && bottom <= top); }
  bool IsEmpty() const { return IsInvalid() && (IsNull() || !HasNaN()); }
  constexpr bool HasArea() const { return left < right && bottom < top; }

  constexpr float Width() const { return right - left; }
  constexpr float Height() const { return top - bottom; }
  constexpr float Area() const { return IsInvalid() ? 0 : Width() * Height(); }
  constexpr float ShortSide() const { return std::min(Width(), Height()); }
  constexpr float LongSide() const { return std::max(Width(), Height()); }
  constexpr CJXQDFLR_FloatRange Horizontal() const { return {left, right}; }
  constexpr CJXQDFLR_FloatRange Vertical() const { return {bottom, top}; }
  constexpr float Edge(Side side) const { return base::EdgeOf(*this, side); }
  constexpr CJXQDFLR_Point Center() const {
    return {static_cast<float>((double{left} + right) / 2), static_cast<float>((double{bottom} + top) / 2)};
  }

  // ---- Changes, and changed copies

  constexpr void SetNull() { *this = {}; }
  void Union(const CJXQDFLR_Rect& other) {
    if (other.IsEmpty()) return;
    if (IsEmpty()) {
      *this = other;
      return;
    }
    left = other.left > left ? left : other.left;
    right = right > other.right ? right : other.right;
    bottom = other.bottom > bottom ? bottom : other.bottom;
    top = top > other.top ? top : other.top;
  }
  constexpr void Intersect(const CJXQDFLR_Rect& other) { *this = Intersection(other); }
  void AddPoint(float x, float y);
  void RecentreAt(float x, float y);

  // The result is inverted when the two are apart, null when either is invalid.
  [[nodiscard]] constexpr CJXQDFLR_Rect Intersection(const CJXQDFLR_Rect& other) const {
    if (IsInvalid() || other.IsInvalid()) return {};
    return {std::max(left, other.left), std::min(right, other.right), std::max(bottom, other.bottom),
            std::min(top, other.top)};
  }
  [[nodiscard]] CJXQDFLR_Rect United(const CJXQDFLR_Rect& other) const {
    CJXQDFLR_Rect both = *this;
    both.Union(other);
    return both;
  }
  [[nodiscard]] constexpr CJXQDFLR_Rect Inflated(float dx, float dy) const {
    return {left - dx, right + dx, bottom - dy, top + dy};
  }
  [[nodiscard]] CJXQDFLR_Rect NullIfZero() const {
    const auto zero = [](float edge) { return std::fabs(edge) < kEpsilon; };
    return zero(left) && zero(right) && zero(bottom) && zero(top) ? CJXQDFLR_Rect{} : *this;
  }
  // The box around the transformed corners. An empty box stays as it is.
  [[nodiscard]] CJXQDFLR_Rect Transformed(const CJXQ_Matrix& matrix) const;

  // ---- Two boxes

  // Edges count as inside. False when either is invalid.
  constexpr bool Contains(const CJXQDFLR_Rect& other) const {
    return Horizontal().Contains(other.Horizontal()) && Vertical().Contains(other.Vertical());
  }
  constexpr bool ContainsPoint(CJXQDFLR_Point p) const { return Contains({p.x, p.x, p.y, p.y}); }
  // Boxes that only share an edge do not intersect, unless one of them is a line or a point.
  constexpr bool Intersects(const CJXQDFLR_Rect& other) const {
    const CJXQDFLR_Rect common = Intersection(other);
    return common.HasArea() || (!common.IsInvalid() && !(HasArea() && other.HasArea()));
  }
  // Returns whether they share any point.
  constexpr bool Meets(const CJXQDFLR_Rect& other) const { return !Intersection(other).IsInvalid(); }
  // Returns whether `other` sticks out on no side by more than (1 - ratio) of its own size, or 2.5 units.
  bool NearlyContains(const CJXQDFLR_Rect& other, float ratio) const;
  // Returns whether the two overlap so little that they count as apart: lines that meet end to end or in a
  // corner, boxes that share a narrow strip.
  bool OverlapIsMarginal(const CJXQDFLR_Rect& other) const;

  // ---- Shapes. A negative size means the default.

  // Returns whether it is thin and long enough to stand for a ruling line.
  bool IsRuleLike(float max_thickness = kDefaultFontSize) const;
  // Returns whether it is a compact mark, not a line, of less than half the font size.
  bool IsDotLike(float font_size = kDefaultFontSize) const;
};

// NearlyContains for ranges.
bool FloatRangesOverlapByRatio(CJXQDFLR_FloatRange outer, CJXQDFLR_FloatRange inner, float ratio);

constexpr CJXQDFLR_FloatRange Along(const CJXQDFLR_Rect& rect, Axis axis) {
  return axis == Axis::X ? rect.Horizontal() : rect.Vertical();
}
constexpr CJXQDFLR_FloatRange Across(const CJXQDFLR_Rect& rect, Axis axis) {
  return Along(rect, Other(axis));
}

// Pixels of an analysis bitmap, y downwards.
struct PixelPoint {
  int x = 0, y = 0;

  bool operator==(const PixelPoint&) const = default;
  friend constexpr PixelPoint operator+(PixelPoint a, PixelPoint b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr PixelPoint operator-(PixelPoint a, PixelPoint b) { return {a.x - b.x, a.y - b.y}; }
};

struct PixelRect {
  int x = 0, y = 0, width = 0, height = 0;

  static constexpr PixelRect FromRanges(Axis axis, CJXQDFLR_IntRange along, CJXQDFLR_IntRange across) {
    if (axis == Axis::Y) std::swap(along, across);
    return {along.begin, across.begin, along.Length(), across.Length()};
  }

  bool operator==(const PixelRect&) const = default;

  constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }
  constexpr int64_t Area() const { return IsEmpty() ? 0 : int64_t{width} * height; }
  constexpr CJXQDFLR_IntRange Columns() const { return {x, x + width}; }
  constexpr CJXQDFLR_IntRange Rows() const { return {y, y + height}; }
  constexpr bool Contains(PixelPoint p) const {
    return Columns().ContainsValue(p.x) && Rows().ContainsValue(p.y);
  }
  constexpr bool Contains(const PixelRect& other) const {
    return Columns().Contains(other.Columns()) && Rows().Contains(other.Rows());
  }

  [[nodiscard]] constexpr PixelRect Moved(PixelPoint by) const { return {x + by.x, y + by.y, width, height}; }
  // All zero when they share no pixel.
  [[nodiscard]] constexpr PixelRect Intersection(const PixelRect& other) const {
    const CJXQDFLR_IntRange columns = Columns().Intersection(other.Columns());
    const CJXQDFLR_IntRange rows = Rows().Intersection(other.Rows());
    return columns.HasLength() && rows.HasLength() ? FromRanges(Axis::X, columns, rows) : PixelRect{};
  }
  void Union(const PixelRect& other);  // an empty one takes no part
};

constexpr CJXQDFLR_IntRange Along(const PixelRect& rect, Axis axis) {
  return axis == Axis::X ? rect.Columns() : rect.Rows();
}
constexpr CJXQDFLR_IntRange Across(const PixelRect& rect, Axis axis) { return Along(rect, Other(axis)); }

}  // namespace layout
