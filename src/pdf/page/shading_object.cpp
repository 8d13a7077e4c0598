/*
 * Moves a shading along with its clip, then takes the moved clip's box, or without a clip its own
 * moved box, as the painted box.
 */
#include "pdf/page/shading_object.h"

void CJXQPDF_ShadingObject::Transform(const CJXQ_Matrix& by) {
  clip_path.Transform(by);
  matrix.Concat(by);
  SetPaintedBox(clip_path ? clip_path.GetClipBox() : by.TransformRect(GetPaintedBox()));
}

void CJXQPDF_ShadingObject::CopyFrom(const CJXQPDF_PageObject& other) {
  shading = other.AsShading()->shading;
  matrix = other.AsShading()->matrix;
}
