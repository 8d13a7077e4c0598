#pragma once

// Points, rectangles and transformations: plain values in single precision.

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>

#include "base/numbers.h"

struct CJXQ_Matrix;

struct CJXQ_PointF {
  float x = 0, y = 0;

  bool operator==(const CJXQ_PointF&) const = default;
  friend constexpr CJXQ_PointF operator+(CJXQ_PointF a, CJXQ_PointF b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr CJXQ_PointF operator-(CJXQ_PointF a, CJXQ_PointF b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr CJXQ_PointF operator*(CJXQ_PointF p, float factor) { return {p.x * factor, p.y * factor}; }
};

// Device pixels; `top` is the smaller y. Right and bottom lie outside.
struct CJXQ_IntRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  bool operator==(const CJXQ_IntRect&) const = default;

  // Both saturate: boxes from files reach from one end of the integers to the other.
  constexpr int Width() const { return Saturate(int64_t{right} - left); }
  constexpr int Height() const { return Saturate(int64_t{bottom} - top); }
  constexpr bool IsEmpty() const { return left >= right || top >= bottom; }
  constexpr bool Contains(int x, int y) const { return x >= left && x < right && y >= top && y < bottom; }
  constexpr bool Contains(const CJXQ_IntRect& other) const {
    return other.left >= left && other.right <= right && other.top >= top && other.bottom <= bottom;
  }

  void Normalize();
  void Intersect(const CJXQ_IntRect& other);  // all zero when they are apart
  void Union(const CJXQ_IntRect& other);
  constexpr void Offset(int64_t dx, int64_t dy) {
    *this = {Saturate(left + dx), Saturate(top + dy), Saturate(right + dx), Saturate(bottom + dy)};
  }

  [[nodiscard]] CJXQ_IntRect Intersected(CJXQ_IntRect other) const {
    other.Intersect(*this);
    return other;
  }

 private:
  static constexpr int Saturate(int64_t value) {
    return static_cast<int>(value < INT32_MIN ? INT32_MIN : value > INT32_MAX ? INT32_MAX : value);
  }
};

// User space, y upwards. Mind the order of the members: it is not that of a PDF array (see FromCorners).
struct CJXQ_FloatRect {
  float left = 0, right = 0, bottom = 0, top = 0;

  static constexpr CJXQ_FloatRect FromCorners(float left, float bottom, float right, float top) {
    return {left, right, bottom, top};
  }
  // The smaller y stays the smaller y: the pixel rectangle's top becomes the bottom.
  static constexpr CJXQ_FloatRect FromIntRect(const CJXQ_IntRect& rect) {
    return {static_cast<float>(rect.left), static_cast<float>(rect.right), static_cast<float>(rect.top),
            static_cast<float>(rect.bottom)};
  }

  bool operator==(const CJXQ_FloatRect&) const = default;

  constexpr float Width() const { return right - left; }
  constexpr float Height() const { return top - bottom; }
  constexpr CJXQ_PointF Center() const { return {(left + right) * 0.5f, (bottom + top) * 0.5f}; }
  constexpr bool IsEmpty() const { return left >= right || bottom >= top; }

  // Edges count as inside, and reversed rectangles are read as normalised.
  bool ContainsPoint(float x, float y) const;
  bool ContainsRect(const CJXQ_FloatRect& other) const;
  bool Overlaps(const CJXQ_FloatRect& other) const;

  // Returns whether the two share at least `ratio` of the smaller one's height, or width.
  bool VerticalOverlapAtLeast(const CJXQ_FloatRect& other, float ratio) const;
  bool HorizontalOverlapAtLeast(const CJXQ_FloatRect& other, float ratio) const;
  // Returns whether the gap between the two is at most `ratio` of the greater height.
  bool HorizontalGapWithinRatio(const CJXQ_FloatRect& other, float ratio) const;

  constexpr void Reset() { *this = {}; }
  constexpr void Normalize() {
    if (left > right) std::swap(left, right);
    if (bottom > top) std::swap(bottom, top);
  }
  void Intersect(const CJXQ_FloatRect& other);  // all zero when they are apart
  void Union(const CJXQ_FloatRect& other);
  void UnionPoint(float x, float y) { Union({x, x, y, y}); }
  void UnionNonEmpty(const CJXQ_FloatRect& other);  // an empty rectangle takes no part
  constexpr void UpdateRect(float x, float y) {     // UnionPoint without normalising
    left = x < left ? x : left;
    right = x > right ? x : right;
    bottom = y < bottom ? y : bottom;
    top = y > top ? y : top;
  }
  constexpr void Inflate(float dx, float dy) { *this = {left - dx, right + dx, bottom - dy, top + dy}; }
  constexpr void Translate(float dx, float dy) { *this = {left + dx, right + dx, bottom + dy, top + dy}; }
  void Transform(const CJXQ_Matrix& matrix);

  [[nodiscard]] constexpr CJXQ_FloatRect Normalized() const {
    CJXQ_FloatRect rect = *this;
    rect.Normalize();
    return rect;
  }
  [[nodiscard]] CJXQ_FloatRect Intersected(CJXQ_FloatRect other) const {
    other.Intersect(*this);
    return other;
  }

  CJXQ_IntRect GetOuterRect() const;      // rounded outwards
  CJXQ_IntRect ToRoundedIntRect() const;  // the nearest box of whole pixels
};

// x' = a x + c y + e, y' = b x + d y + f. In A * B, a point goes through A first. Operations with
// `prepend` put their transformation before this one instead of behind it.
struct CJXQ_Matrix {
  float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  bool operator==(const CJXQ_Matrix&) const = default;
  friend CJXQ_Matrix operator*(const CJXQ_Matrix& first, const CJXQ_Matrix& second);

  constexpr void Set(float a, float b, float c, float d, float e, float f) { *this = {a, b, c, d, e, f}; }
  void Concat(const CJXQ_Matrix& m, bool prepend = false) { *this = prepend ? m * *this : *this * m; }
  void ConcatInverse(const CJXQ_Matrix& m, bool prepend = false) { Concat(m.InverseOrIdentity(), prepend); }

  std::optional<CJXQ_Matrix> Inverse() const;  // nothing for a singular matrix
  CJXQ_Matrix InverseOrIdentity() const { return Inverse().value_or(CJXQ_Matrix{}); }

  void Translate(float x, float y, bool prepend = false);
  void Scale(float sx, float sy, bool prepend = false);
  void Rotate(float radians, bool prepend = false);  // counter-clockwise
  // Turns about (x, y) with `prepend`, but about (-x, -y) without.
  void RotateAt(float radians, float x, float y, bool prepend = false);
  // Slants y along x by the first angle, and x along y by the second.
  void Shear(float alpha_radians, float beta_radians, bool prepend = false);
  // Becomes the scaling and shift that lays `source` on `dest`.
  void MatchRect(const CJXQ_FloatRect& dest, const CJXQ_FloatRect& source);

  [[nodiscard]] constexpr CJXQ_PointF Transform(CJXQ_PointF p) const {
    return {static_cast<float>(double{a} * p.x + double{c} * p.y + e),
            static_cast<float>(double{b} * p.x + double{d} * p.y + f)};
  }
  constexpr void TransformPoint(float& x, float& y) const {
    const CJXQ_PointF p = Transform({x, y});
    x = p.x;
    y = p.y;
  }
  // The box around the transformed corners.
  [[nodiscard]] CJXQ_FloatRect TransformRect(const CJXQ_FloatRect& rect) const;
  CJXQ_FloatRect GetUnitRect() const { return TransformRect({0, 1, 0, 1}); }

  // The lengths that the unit vectors get.
  float GetXUnit() const;
  float GetYUnit() const;
  float TransformDistance(float t) const { return t * (GetXUnit() + GetYUnit()) * 0.5f; }
  float TransformXDistance(float t) const;
  float TransformYDistance(float t) const;

  constexpr bool IsIdentity() const { return *this == CJXQ_Matrix{}; }
  bool IsDiagonalDominant() const;     // scales, and hardly turns
  bool IsOffDiagonalDominant() const;  // a quarter turn

  struct Mirroring {
    bool x = false, y = false;
  };
  // Returns which axis an unscaled, unturned matrix mirrors. A half turn mirrors neither.
  Mirroring DetectAxisMirroring() const;
};

inline void CJXQ_FloatRect::Transform(const CJXQ_Matrix& matrix) { *this = matrix.TransformRect(*this); }

// A quadrilateral, its corners in order around it. The edge from corner 0 to corner 1 is the
// baseline of a glyph box.
struct CJXQ_Quad {
  std::array<CJXQ_PointF, 4> corners{};

  static constexpr CJXQ_Quad FromRect(const CJXQ_FloatRect& r) {
    return {{{{r.left, r.bottom}, {r.right, r.bottom}, {r.right, r.top}, {r.left, r.top}}}};
  }

  bool operator==(const CJXQ_Quad&) const = default;

  void Transform(const CJXQ_Matrix& matrix);
  CJXQ_FloatRect GetBoundingRect() const;
  float GetAngleDegrees() const;  // of the baseline, counter-clockwise, 0 to 360
  bool IsDegenerate() const;

  // Grows this quad around another of the same direction; with `across_only`, only in height.
  // False when the directions differ or one of them is degenerate.
  bool MergeAligned(const CJXQ_Quad& other, bool across_only = false);
};

struct CJXQ_Vector3 {
  float x = 0, y = 0, z = 0;
};

// For colour spaces; row by row.
struct CJXQ_Matrix3x3 {
  std::array<float, 9> m{};

  CJXQ_Matrix3x3 Multiply(const CJXQ_Matrix3x3& other) const;
  CJXQ_Matrix3x3 Inverse() const;  // all zero for a nearly singular matrix
  CJXQ_Vector3 TransformVector(const CJXQ_Vector3& column) const;
};

// All zero without points.
CJXQ_FloatRect BoundingRectOfPoints(std::span<const CJXQ_PointF> points);

// The angle runs counter-clockwise from the positive x axis, 0 to 360.
float VectorAngleDegrees(CJXQ_PointF vector);

// A counter-clockwise turn about the rectangle's centre; clockwise with `reverse`.
CJXQ_Matrix MakeRectCenterRotationMatrix(const CJXQ_FloatRect& rect, float degrees, bool reverse = false);

// The whole numbers {start, end} that lie nearest to a range and keep its length.
std::pair<int, int> FitIntRange(float start, float end);

namespace base {

float DegreesToRadians(float degrees);

}  // namespace base
