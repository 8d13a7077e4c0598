// The operations of matrices in geometry.h.

#include <cmath>

#include "base/geometry.h"

namespace {

// Products are summed in double precision and rounded once.
constexpr float Dot(double a1, double b1, double a2, double b2, double offset = 0) {
  return static_cast<float>(a1 * b1 + a2 * b2 + offset);
}

float Length(double x, double y) { return static_cast<float>(std::sqrt(x * x + y * y)); }

}  // namespace

CJXQ_Matrix operator*(const CJXQ_Matrix& p, const CJXQ_Matrix& q) {
  return {Dot(p.a, q.a, p.b, q.c), Dot(p.a, q.b, p.b, q.d),      Dot(p.c, q.a, p.d, q.c),
          Dot(p.c, q.b, p.d, q.d), Dot(p.e, q.a, p.f, q.c, q.e), Dot(p.e, q.b, p.f, q.d, q.f)};
}

std::optional<CJXQ_Matrix> CJXQ_Matrix::Inverse() const {
  const float det = Dot(a, d, -b, c);
  if (det == 0) return std::nullopt;
  return CJXQ_Matrix{d / det, -b / det, -c / det, a / det, Dot(c, f, -d, e) / det, Dot(b, e, -a, f) / det};
}

void CJXQ_Matrix::Translate(float x, float y, bool prepend) {
  const CJXQ_PointF origin = prepend ? Transform({x, y}) : CJXQ_PointF{e + x, f + y};
  e = origin.x;
  f = origin.y;
}

void CJXQ_Matrix::Scale(float sx, float sy, bool prepend) {
  if (prepend) {
    Set(a * sx, b * sx, c * sy, d * sy, e, f);
  } else {
    Set(a * sx, b * sy, c * sx, d * sy, e * sx, f * sy);
  }
}

void CJXQ_Matrix::Rotate(float radians, bool prepend) {
  const float cosine = std::cos(radians), sine = std::sin(radians);
  Concat({cosine, sine, -sine, cosine, 0, 0}, prepend);
}

void CJXQ_Matrix::RotateAt(float radians, float x, float y, bool prepend) {
  Translate(x, y, prepend);
  Rotate(radians, prepend);
  Translate(-x, -y, prepend);
}

void CJXQ_Matrix::Shear(float alpha_radians, float beta_radians, bool prepend) {
  Concat({1, std::tan(alpha_radians), std::tan(beta_radians), 1, 0, 0}, prepend);
}

void CJXQ_Matrix::MatchRect(const CJXQ_FloatRect& dest, const CJXQ_FloatRect& source) {
  const auto scale = [](float to, float from) { return std::fabs(from) < 0.001f ? 1 : to / from; };
  const float sx = scale(dest.Width(), source.Width()), sy = scale(dest.Height(), source.Height());
  Set(sx, 0, 0, sy, dest.left - sx * source.left, dest.bottom - sy * source.bottom);
}

CJXQ_FloatRect CJXQ_Matrix::TransformRect(const CJXQ_FloatRect& rect) const {
  const CJXQ_PointF first = Transform({rect.left, rect.bottom});
  CJXQ_FloatRect box{first.x, first.x, first.y, first.y};
  for (const CJXQ_PointF corner : {Transform({rect.right, rect.top}), Transform({rect.right, rect.bottom}),
                                   Transform({rect.left, rect.top})}) {
    box.UpdateRect(corner.x, corner.y);
  }
  return box;
}

float CJXQ_Matrix::GetXUnit() const { return Length(a, b); }
float CJXQ_Matrix::GetYUnit() const { return Length(c, d); }
float CJXQ_Matrix::TransformXDistance(float t) const { return Length(t * a, t * b); }
float CJXQ_Matrix::TransformYDistance(float t) const { return Length(t * c, t * d); }

bool CJXQ_Matrix::IsDiagonalDominant() const {
  return std::fabs(a) > std::fabs(1000 * b) && std::fabs(d) > std::fabs(1000 * c);
}

bool CJXQ_Matrix::IsOffDiagonalDominant() const {
  return std::fabs(b) > std::fabs(1000 * a) && std::fabs(c) > std::fabs(1000 * d);
}

CJXQ_Matrix::Mirroring CJXQ_Matrix::DetectAxisMirroring() const {
  constexpr float kTolerance = 0.0001f;
  const auto is_zero = [](float value) { return std::fabs(value) < kTolerance; };
  if (!is_zero(b) || !is_zero(c)) return {};
  return {.x = is_zero(a + 1) && d >= kTolerance, .y = is_zero(a - 1) && d <= -kTolerance};
}

CJXQ_Matrix3x3 CJXQ_Matrix3x3::Multiply(const CJXQ_Matrix3x3& other) const {
  CJXQ_Matrix3x3 product;
  for (size_t column = 0; column < 3; ++column) {
    const CJXQ_Vector3 v = TransformVector({other.m[column], other.m[3 + column], other.m[6 + column]});
    product.m[column] = v.x;
    product.m[3 + column] = v.y;
    product.m[6 + column] = v.z;
  }
  return product;
}

CJXQ_Matrix3x3 CJXQ_Matrix3x3::Inverse() const {
  const auto at = [this](size_t row, size_t column) -> double { return m[row % 3 * 3 + column % 3]; };
  // Taking the other rows and columns in cyclic order gives each cofactor its sign.
  const auto cofactor = [&](size_t r, size_t c) {
    return at(r + 1, c + 1) * at(r + 2, c + 2) - at(r + 1, c + 2) * at(r + 2, c + 1);
  };
  const auto det = static_cast<float>(m[0] * cofactor(0, 0) + m[1] * cofactor(0, 1) + m[2] * cofactor(0, 2));
  if (std::fabs(det) < 1e-7f) return {};

  CJXQ_Matrix3x3 inverse;
  for (size_t i = 0; i < 9; ++i) inverse.m[i] = static_cast<float>(cofactor(i % 3, i / 3) / det);
  return inverse;
}

CJXQ_Vector3 CJXQ_Matrix3x3::TransformVector(const CJXQ_Vector3& v) const {
  const auto row = [&](size_t i) { return Dot(m[i], v.x, m[i + 1], v.y, double{m[i + 2]} * v.z); };
  return {row(0), row(3), row(6)};
}
