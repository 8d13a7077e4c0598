/*
 * Places a form's objects in user space through a matrix, measuring the painted box from those
 * objects.
 */
#include "pdf/page/form_object.h"

#include "pdf/core/objects/object.h"

void CJXQPDF_FormObject::Transform(const CJXQ_Matrix& by) {
  matrix.Concat(by);
  CalcBoundingBox();
}

CJXQPDF_Stream* CJXQPDF_FormObject::GetSourceStream() const { return form ? form->GetFormStream() : nullptr; }

CJXQ_PointF CJXQPDF_FormObject::GetScale() const {
  if (!form || !form->GetDict()) return CJXQPDF_PageObject::GetScale();
  const CJXQ_FloatRect box = form->GetDict()->GetRectFor("BBox");
  return {box.Width(), box.Height()};
}

void CJXQPDF_FormObject::CalcBoundingBox() {
  // Only drops the known box; MeasurePaintedBox works out the new one.
  if (form) ForgetPaintedBox();
}

CJXQ_FloatRect CJXQPDF_FormObject::MeasurePaintedBox() const {
  return form ? matrix.TransformRect(form->CalcBoundingBox()) : CJXQ_FloatRect();
}

void CJXQPDF_FormObject::CopyFrom(const CJXQPDF_PageObject& other) {
  // The other object must be a form object. Its content is cloned, so the two can be changed
  // independently.
  const CJXQPDF_FormObject& source = *other.AsForm();
  form = source.form ? source.form->Clone() : nullptr;
  matrix = source.matrix;
}
