#pragma once

#include "base/geometry.h"

namespace pdf {

// The matrices of text are followed in double precision too. Other programs draw by doubles, and a letter on
// the edge of a pixel comes to stand on its other side for a hundred-thousandth of a point.
struct ExactMatrix {
  static ExactMatrix Of(const CJXQ_Matrix& m) { return {m.a, m.b, m.c, m.d, m.e, m.f}; }

  // This one first, then `next`.
  ExactMatrix operator*(const ExactMatrix& next) const {
    return {a * next.a + b * next.c, a * next.b + b * next.d,          c * next.a + d * next.c,
            c * next.b + d * next.d, e * next.a + f * next.c + next.e, e * next.b + f * next.d + next.f};
  }
  // What `rounded` lacks.
  CJXQ_Matrix Beyond(const CJXQ_Matrix& rounded) const {
    const auto rest = [](double exact, float near) { return static_cast<float>(exact - double{near}); };
    return {rest(a, rounded.a), rest(b, rounded.b), rest(c, rounded.c),
            rest(d, rounded.d), rest(e, rounded.e), rest(f, rounded.f)};
  }

  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
};

struct ExactPoint {
  double x = 0, y = 0;
};

}  // namespace pdf
