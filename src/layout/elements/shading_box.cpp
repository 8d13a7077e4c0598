// The area that a shading paints, from its dictionary alone. Where it has no end the box reaches to the
// greatest float, and the page or a clip bounds it later.

#include "layout/elements/page_object_boxes.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/color/mesh_reader.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/shading_object.h"

namespace layout {
namespace {

// Finite on purpose: infinity would become NaN when subtracted from itself or multiplied by zero.
constexpr float kFar = std::numeric_limits<float>::max();
constexpr CJXQDFLR_FloatRange kEndless{-kFar, kFar};
// The order is left and right, then the two ends in y.
constexpr CJXQDFLR_Rect kWholePlane{-kFar, kFar, -kFar, kFar};

CJXQDFLR_FloatRange Between(float a, float b) { return {std::min(a, b), std::max(a, b)}; }

// Whether the gradient goes on before its start, and beyond its end.
struct Extension {
  bool before = false, beyond = false;
};

Extension ExtensionOf(const CJXQPDF_Dictionary& shading) {
  const CJXQPDF_Array* flags = shading.GetArrayFor("Extend");
  // Without the entry the gradient stops at both ends.
  return flags ? Extension{flags->GetIntegerAt(0) != 0, flags->GetIntegerAt(1) != 0} : Extension{};
}

CJXQDFLR_FloatRange Extended(float start, float end, Extension extension) {
  // Outwards is the direction from start to end. From 10 to 50 with `beyond` the range is 10 to
  // kFar; from 50 to 10 it is -kFar to 50.
  const float outwards = start <= end ? kFar : -kFar;
  return Between(extension.before ? -outwards : start, extension.beyond ? outwards : end);
}

CJXQDFLR_Rect GetFunctionShadingBBox(const CJXQPDF_Dictionary& shading) {
  // The unit square holds where no domain is given. A given one lists both x values before the y
  // values.
  CJXQDFLR_Rect domain{0, 1, 0, 1};
  if (const CJXQPDF_Array* given = shading.GetArrayFor("Domain")) {
    domain = CJXQDFLR_Rect::FromRanges(Axis::X, Between(given->GetNumberAt(0), given->GetNumberAt(1)),
                                       Between(given->GetNumberAt(2), given->GetNumberAt(3)));
  }
  // The domain is in the function's own coordinates, so the matrix has to be applied before the
  // box can be cut with others.
  return domain.Transformed(shading.GetMatrixFor("Matrix"));
}

// How far along `axis` the band across a slanted gradient reaches within `bounds`.
CJXQDFLR_FloatRange ReachOfBand(const CJXQDFLR_Segment& gradient, Extension extension,
                                const CJXQDFLR_Rect& bounds, Axis axis) {
  const Axis other = Other(axis);
  // The divisor is not zero, because GetAxialShadingBBox handles gradients along an axis before it
  // comes here.
  const double slope =
      (double{gradient.end[other]} - gradient.start[other]) / (gradient.end[axis] - gradient.start[axis]);
  CJXQDFLR_FloatRange reach;
  for (const float edge : {Across(bounds, axis).lo, Across(bounds, axis).hi}) {
    const auto crossing = [&](CJXQDFLR_Point p) {
      // Where the line through `p`, at right angles to the gradient, meets this edge of the
      // bounds. For a gradient from (0, 0) to (10, 10) and the edge y = 20, the start gives x =
      // -20 and the end x = 0. Doubles and the clamp keep a slope that is nearly flat or steep
      // within the range of a float.
      return static_cast<float>(std::clamp<double>(p[axis] - slope * (double{edge} - p[other]), -kFar, kFar));
    };
    reach.Union(Extended(crossing(gradient.start), crossing(gradient.end), extension));
  }
  return reach;
}

CJXQDFLR_Rect GetAxialShadingBBox(const CJXQPDF_Dictionary& shading, const CJXQDFLR_Rect& bounds) {
  const CJXQPDF_Array* coords = shading.GetArrayFor("Coords");
  if (!coords) return {};
  const CJXQDFLR_Segment gradient{{coords->GetNumberAt(0), coords->GetNumberAt(1)},
                                  {coords->GetNumberAt(2), coords->GetNumberAt(3)}};
  const Extension extension = ExtensionOf(shading);
  // An upright gradient has equal x at both ends: it is limited in y and endless in x. A level one
  // is the reverse. If both points coincide, Y is taken.
  for (const Axis axis : {Axis::Y, Axis::X}) {
    if (!FloatNearlyEqual(gradient.start[Other(axis)], gradient.end[Other(axis)])) continue;
    return CJXQDFLR_Rect::FromRanges(axis, Extended(gradient.start[axis], gradient.end[axis], extension),
                                     kEndless);
  }
  // A slanted band without bounds runs on for ever in both directions, so its box is the whole
  // plane.
  if (bounds == kWholePlane) return bounds;
  return CJXQDFLR_Rect::FromRanges(Axis::X, ReachOfBand(gradient, extension, bounds, Axis::X),
                                   ReachOfBand(gradient, extension, bounds, Axis::Y));
}

CJXQDFLR_Rect GetRadialShadingBBox(const CJXQPDF_Dictionary& shading) {
  const CJXQPDF_Array* coords = shading.GetArrayFor("Coords");
  if (!coords) return {};
  const float x0 = coords->GetNumberAt(0), y0 = coords->GetNumberAt(1), r0 = coords->GetNumberAt(2);
  const float x1 = coords->GetNumberAt(3), y1 = coords->GetNumberAt(4), r1 = coords->GetNumberAt(5);
  if (r0 <= 0 && r1 <= 0) return {};
  const Extension extension = ExtensionOf(shading);
  // Extended on the wider side, or with equal radii, the circles go on without end, and the whole
  // plane is taken as a generous box.
  if ((extension.beyond && r1 >= r0) || (extension.before && r0 >= r1)) return kWholePlane;

  CJXQDFLR_Rect box = CJXQDFLR_Rect{x0, x0, y0, y0}.Inflated(r0, r0);
  box.Union(CJXQDFLR_Rect{x1, x1, y1, y1}.Inflated(r1, r1));
  if (extension.before || extension.beyond) {  // on the narrow side, up to the tip of the cone
    // The radius falls to zero here, measured in steps from the first centre to the second: radii
    // 10 and 5 give 2, twice the way. Equal radii with an extension have returned above, so there
    // is no division by zero.
    const float tip = r0 / (r0 - r1);
    box.AddPoint(x0 + tip * (x1 - x0), y0 + tip * (y1 - y0));
  }
  return box;
}

// Built from the coordinate ranges of the stream and not from its vertices, so it may be larger
// than the mesh.
CJXQDFLR_Rect GetMeshDecodeBox(const CJXQPDF_ShadingPattern& shading) {
  CJXQPDF_MeshStream mesh;
  if (!mesh.Load(shading)) return {};
  return CJXQDFLR_Rect::FromRanges(Axis::X, Between(mesh.x_range().min, mesh.x_range().max),
                                   Between(mesh.y_range().min, mesh.y_range().max));
}

CJXQDFLR_Rect GetShadingBBox(const CJXQPDF_ShadingPattern& shading) {
  const CJXQPDF_Dictionary& dictionary = *shading.shading_object()->GetDict();
  CJXQDFLR_Rect bounds = CJXQDFLR_Rect::FromFloatRect(dictionary.GetRectFor("BBox").Normalized());
  // A missing or empty box sets no limit.
  if (bounds.IsEmpty()) bounds = kWholePlane;

  switch (shading.shading_type()) {
    case ShadingType::FunctionBased:
      return GetFunctionShadingBBox(dictionary).Intersection(bounds);
    case ShadingType::Axial:
      return GetAxialShadingBBox(dictionary, bounds).Intersection(bounds);
    case ShadingType::Radial:
      return GetRadialShadingBBox(dictionary).Intersection(bounds);
    // Every other type is read as a mesh.
    default:
      return GetMeshDecodeBox(shading).Intersection(bounds);
  }
}

}  // namespace

CJXQDFLR_Rect MeasureShadingObject(const CJXQPDF_ShadingObject& shading) {
  // Loading comes first, and a shading that is absent or fails to load has the null box.
  return shading.shading && shading.shading->Load() ? GetShadingBBox(*shading.shading) : CJXQDFLR_Rect{};
}

}  // namespace layout
