/*
 * Works out the box that a path paints. A stroke of real width is measured around its outline,
 * while a fill or hairline takes the box of the points. The fields are public, so code that sets
 * the path, the matrix or the stroke directly has to call a Calc method before the painted box
 * fits again.
 */
#include "pdf/page/path_object.h"

#include <cmath>

namespace {

constexpr float kHairlineWidth = 0.0001f;
constexpr float kHairlineReach = 0.5f;  // in user space

float StrokeWidth(const CJXQPDF_PathObject& object) {
  return object.stroke && object.stroke_style ? object.stroke_style->line_width : 0;
}

bool HasWideStroke(const CJXQPDF_PathObject& object) {
  return std::abs(StrokeWidth(object)) >= kHairlineWidth;
}

CJXQ_FloatRect BoxOfFillOrHairline(const CJXQPDF_PathObject& object) {
  CJXQ_FloatRect box = object.matrix.TransformRect(object.path->GetBoundingBox());
  // Added after the transform, so it stays half a unit however the matrix scales.
  if (object.stroke) box.Inflate(kHairlineReach, kHairlineReach);
  return box;
}

}  // namespace

void CJXQPDF_PathObject::Transform(const CJXQ_Matrix& by) {
  matrix.Concat(by);
  // Measured anew from the points, since transforming the old box would let it swell with repeated
  // turns.
  CalcBoundingBox();
}

CJXQ_FloatRect CJXQPDF_PathObject::GetBBox(const CJXQ_Matrix* to_device) const {
  if (path.IsNull()) return {};
  const CJXQ_FloatRect box =
      GetPaintedBox().IsEmpty() ? path.GetStrokeBox(&matrix, stroke_style.Get()) : GetPaintedBox();
  return to_device ? to_device->TransformRect(box) : box;
}

void CJXQPDF_PathObject::CalcBoundingBox() {
  if (path.IsNull()) return;
  SetPaintedBox(HasWideStroke(*this) ? path.GetStrokeBox(&matrix, stroke_style.Get())
                                     : BoxOfFillOrHairline(*this));
}

void CJXQPDF_PathObject::CalcBoundingBoxByWidth() {
  if (path.IsNull()) return;
  SetPaintedBox(HasWideStroke(*this) ? matrix.TransformRect(path->GetEndpointBoundingBox(StrokeWidth(*this)))
                                     : BoxOfFillOrHairline(*this));
}

void CJXQPDF_PathObject::CopyFrom(const CJXQPDF_PageObject& other) {
  // `other` must be a path object.
  const CJXQPDF_PathObject& source = *other.AsPath();
  path = source.path;
  fill_rule = source.fill_rule;
  stroke = source.stroke;
  matrix = source.matrix;
}
