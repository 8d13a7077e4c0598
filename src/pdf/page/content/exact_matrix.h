#pragma once

#include "base/geometry.h"

namespace pdf {

// The matrices of content are followed in double precision too. Other programs draw by doubles, and a letter
// or a rule on the edge of a pixel comes to stand on its other side for a hundred-thousandth of a point.
struct ExactMatrix {
  static ExactMatrix Of(const CJXQ_Matrix& m) { return {m.a, m.b, m.c, m.d, m.e, m.f}; }

  // This one first, then `next`.
  ExactMatrix operator*(const ExactMatrix& next) const {
    return {a * next.a + b * next.c, a * next.b + b * next.d,          c * next.a + d * next.c,
            c * next.b + d * next.d, e * next.a + f * next.c + next.e, e * next.b + f * next.d + next.f};
  }
  ExactMatrix Plus(const CJXQ_Matrix& m) const {
    return {a + m.a, b + m.b, c + m.c, d + m.d, e + m.e, f + m.f};
  }
  // What becomes this one when `last` follows, which must have an inverse.
  ExactMatrix Before(const ExactMatrix& last) const {
    const double determinant = last.a * last.d - last.b * last.c;
    const auto x = [&](double u, double v) { return (u * last.d - v * last.c) / determinant; };
    const auto y = [&](double u, double v) { return (v * last.a - u * last.b) / determinant; };
    return {x(a, b), y(a, b), x(c, d), y(c, d), x(e - last.e, f - last.f), y(e - last.e, f - last.f)};
  }
  CJXQ_Matrix Rounded() const {
    const auto round = [](double number) { return static_cast<float>(number); };
    return {round(a), round(b), round(c), round(d), round(e), round(f)};
  }
  // What `rounded` lacks.
  CJXQ_Matrix Beyond(const CJXQ_Matrix& rounded) const {
    const auto rest = [](double exact, float near) { return static_cast<float>(exact - double{near}); };
    return {rest(a, rounded.a), rest(b, rounded.b), rest(c, rounded.c),
            rest(d, rounded.d), rest(e, rounded.e), rest(f, rounded.f)};
  }

  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
};

// The CTM of a piece of content. Objects keep it to be written back with the numbers that they were read
// with.
struct MatrixAsRead {
  CJXQ_Matrix rounded;
  ExactMatrix exact;
};

struct ExactPoint {
  double x = 0, y = 0;
};

}  // namespace pdf
