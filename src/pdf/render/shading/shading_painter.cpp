/*
 * Paints a shading into the wanted parts of a canvas, choosing the method by the shading's type.
 * Function and mesh shadings are handed on to their own painters; axial and radial ones are done
 * here. For these a Gradient first samples the colours into a table, then ForEachPixel takes each
 * pixel centre back into the shading's space, where a formula finds its position s along the
 * gradient. Pixels that the gradient does not cover keep what they held. All the work draws on the
 * one budget of the canvas.
 */
#include "pdf/render/shading/shading_painter.h"

#include <array>
#include <cmath>
#include <optional>

#include "pdf/core/functions/function.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/color/pattern.h"
#include "pdf/render/shading/function_shading.h"
#include "pdf/render/shading/mesh_shadings.h"

namespace pdf {
namespace {

// What a pixel costs, in units of the budget.
constexpr int kAxialWork = 2;
constexpr int kRadialWork = 8;

// In doubles, because ForEachPixel moves along a row by repeated addition, where rounding errors
// pile up.
struct Point {
  double x, y;
};

// Calls `paint(point, pixel)` for the centre of every wanted pixel, taken into the shading's space.
template <class Paint>
void ForEachPixel(const ShadingCanvas& canvas, int work, Paint paint) {
  // A matrix that flattens the plane has no inverse, and nothing is painted.
  const std::optional<CJXQ_Matrix> back = canvas.matrix.Inverse();
  if (!back) return;
  const Point step{back->a, back->b};
  for (const CJXQ_IntRect& part : canvas.parts) {
    // A part is paid for as a whole before its first pixel: 100 by 50 pixels of axial shading cost
    // 10000 units. If the budget refuses, this part and those after it stay unpainted. The product
    // is formed in 64 bits so that it can't overflow an int.
    if (!canvas.budget.Spend(int64_t{part.Width()} * part.Height() * work)) return;
    const double first_x = part.left + 0.5;
    for (int y = part.top; y < part.bottom; ++y) {
      // Each row starts afresh from the matrix, so the errors of one row don't carry over to the
      // next.
      Point point{back->a * first_x + back->c * (y + 0.5) + back->e,
                  back->b * first_x + back->d * (y + 0.5) + back->f};
      uint32_t* row = canvas.Row(y);
      for (int x = part.left; x < part.right; ++x) {
        paint(point, row[x]);
        point = {point.x + step.x, point.y + step.y};
      }
    }
  }
}

Interval DomainAt(const CJXQPDF_Dictionary& dictionary, size_t axis) {
  const CJXQPDF_Array* domain = dictionary.GetArrayFor("Domain");
  // Axis 0 reads entries 0 and 1, axis 1 entries 2 and 3.
  return domain ? Interval{domain->GetNumberAt(2 * axis), domain->GetNumberAt(2 * axis + 1)} : Interval{0, 1};
}

// The colours of an axial or radial shading, from its start (0) to its end (1).
class Gradient {
 public:
  Gradient(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading,
           const CJXQPDF_Dictionary& dictionary) {
    const Interval domain = DomainAt(dictionary, 0);
    for (int i = 0; i <= kLast; ++i) {
      // With a domain from 0 to 2, entry 51 holds the colour at 2 * 51 / 255 = 0.4.
      const float t = domain.min + domain.Width() * i / kLast;
      colors_[i] = canvas.Pixel(shading.ColorAt({&t, 1}));
    }
    // The table is made in any case, so its cost is booked without asking: 255 * 64 = 16320 units.
    canvas.budget.Charge(kLast * kFunctionWork);
    if (const CJXQPDF_Array* extend = dictionary.GetArrayFor("Extend")) {
      // An extended end covers everything beyond it, and At gives its end colour there.
      if (extend->GetIntegerAt(0) != 0) first_ = -HUGE_VAL;
      if (extend->GetIntegerAt(1) != 0) last_ = HUGE_VAL;
    }
  }

  bool Covers(double s) const { return s >= first_ && s <= last_; }
  // The ends are handled first, since s may be far too large to convert to int. Between them the
  // nearest entry counts: 0.5 gives 128.
  Argb At(double s) const { return colors_[s <= 0 ? 0 : s >= 1 ? kLast : static_cast<int>(s * kLast + 0.5)]; }

 private:
  static constexpr int kLast = 255;

  std::array<Argb, kLast + 1> colors_;
  double first_ = 0;
  double last_ = 1;
};

void DrawAxialShading(const ShadingCanvas& canvas, const Gradient& gradient, const CJXQPDF_Array& coords) {
  const Point start{coords.GetNumberAt(0), coords.GetNumberAt(1)};
  const Point axis{coords.GetNumberAt(2) - start.x, coords.GetNumberAt(3) - start.y};
  const double length_squared = axis.x * axis.x + axis.y * axis.y;
  const double per_length = length_squared > 0 ? 1 / length_squared : 0;
  ForEachPixel(canvas, kAxialWork, [&](Point point, uint32_t& pixel) {
    // The projection onto the axis, as a share of its length. From (10, 0) to (110, 0), the point
    // (35, 7) gives 25 * 100 / 10000 = 0.25.
    const double s = ((point.x - start.x) * axis.x + (point.y - start.y) * axis.y) * per_length;
    if (gradient.Covers(s)) pixel = gradient.At(s);
  });
}

// A point lies on up to two of the circles between start and end: where a s^2 - 2 b s + c is 0.
// The later circle is painted over the earlier.
void DrawRadialShading(const ShadingCanvas& canvas, const Gradient& gradient, const CJXQPDF_Array& coords) {
  const Point start{coords.GetNumberAt(0), coords.GetNumberAt(1)};
  const double radius = coords.GetNumberAt(2);
  const Point move{coords.GetNumberAt(3) - start.x, coords.GetNumberAt(4) - start.y};
  const double growth = coords.GetNumberAt(5) - radius;
  // Circle s has its centre at start + s * move and the radius radius + s * growth. Setting the
  // distance of a point from that centre equal to that radius gives the equation above. `a` is 0
  // when the centres lie exactly as far apart as the radii differ.
  const double a = move.x * move.x + move.y * move.y - growth * growth;
  const double per_a = a != 0 ? 1 / a : 0;

  ForEachPixel(canvas, kRadialWork, [&](Point point, uint32_t& pixel) {
    const auto paints = [&](double s) {
      // A root with a negative radius solves the equation but belongs to no circle.
      if (!gradient.Covers(s) || radius + s * growth < 0) return false;
      pixel = gradient.At(s);
      return true;
    };
    const Point p{point.x - start.x, point.y - start.y};
    const double b = p.x * move.x + p.y * move.y + radius * growth;
    const double c = p.x * p.x + p.y * p.y - radius * radius;
    if (a == 0) {
      // Without its square term the equation is linear, and one circle at most remains.
      if (b != 0) paints(c / (2 * b));
    } else if (const double discriminant = b * b - a * c; discriminant >= 0) {
      // `a` is negative when one circle lies inside the other, so abs makes sure that the greater
      // s is tried first. For radii 0 and 10 around one centre, a point 5 away has a = -100, b = 0
      // and c = 25, so the spread is 50 / 100 and s = 0.5.
      const double spread = std::abs(std::sqrt(discriminant) * per_a);
      if (!paints(b * per_a + spread)) paints(b * per_a - spread);
    }
  });
}

}  // namespace

void PaintShading(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading) {
  const CJXQPDF_Dictionary& dictionary = *shading.shading_object()->GetDict();
  const CJXQPDF_Array* coords = dictionary.GetArrayFor("Coords");
  switch (shading.shading_type()) {
    case ShadingType::None:
      break;
    case ShadingType::FunctionBased:
      return DrawFunctionShading(canvas, shading, {DomainAt(dictionary, 0), DomainAt(dictionary, 1)},
                                 dictionary.GetMatrixFor("Matrix"));
    case ShadingType::Axial:
      // The gradient is sampled only once the coordinates are known to exist; without them nothing
      // is painted or charged.
      if (coords) DrawAxialShading(canvas, {canvas, shading, dictionary}, *coords);
      break;
    case ShadingType::Radial:
      if (coords) DrawRadialShading(canvas, {canvas, shading, dictionary}, *coords);
      break;
    case ShadingType::FreeFormMesh:
      return DrawFreeFormMesh(canvas, shading);
    case ShadingType::LatticeMesh:
      return DrawLatticeMesh(canvas, shading, dictionary.GetIntegerFor("VerticesPerRow"));
    // Both kinds share one painter, which asks the type again to see whether the inner control
    // points come from the file or must be worked out.
    case ShadingType::CoonsPatchMesh:
    case ShadingType::TensorPatchMesh:
      return DrawPatchMesh(canvas, shading);
  }
}

}  // namespace pdf
