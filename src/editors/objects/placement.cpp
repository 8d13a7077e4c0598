/*
 * Changes the matrix of an object by steps that are given in page space, and keeps its clip path,
 * its box and the box of its form in agreement. TransformOnPage finds the matrix, converts the
 * step into the space of the form, and stores the result once all its numbers are known to be
 * finite. ObjectState takes a copy of an object together with the stream and box of its form, and
 * has to be taken before either changes.
 */
#include "editors/objects/placement.h"

#include <cmath>

#include "editors/objects/shared_resources.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/form_rebinding.h"

namespace editors {

CJXQ_Matrix* MatrixForChange(CJXQPDF_PageObject& object) {
  if (object.IsImage()) return &object.AsImage()->matrix;
  if (object.IsPath()) return &object.AsPath()->matrix;
  if (object.IsShading()) return &object.AsShading()->matrix;
  return nullptr;
}

CJXQ_FloatRect BoxUnder(const CJXQPDF_PageObject& object, const CJXQ_Matrix& then) {
  if (object.IsImage()) return (object.AsImage()->matrix * then).GetUnitRect();
  if (const CJXQPDF_PathObject* const path = object.AsPath()) {
    const CJXQ_Matrix matrix = path->matrix * then;
    // A stroke reaches beyond the outline, so its style has to enter the measurement.
    if (path->stroke && path->stroke_style) return path->path.GetStrokeBox(&matrix, path->stroke_style.Get());
    return path->path ? matrix.TransformRect(path->path->GetBoundingBox()) : CJXQ_FloatRect();
  }
  if (object.IsShading() && object.clip_path) {
    // A copy is transformed, which leaves the clip path of the object as it is.
    CJXQPDF_ClipPath clip = object.clip_path;
    clip.Transform(then);
    return clip.GetClipBox();
  }
  return then.TransformRect(object.GetPaintedBox());
}

std::optional<CJXQ_Matrix> StepInObjectSpace(const CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step) {
  if (!handle.GetParentFormObject()) return page_step;
  const std::optional<CJXQ_Matrix> to_form = handle.GetFormMatrix().Inverse();
  if (!to_form) return std::nullopt;
  // Applied from left to right: from the form to the page, the step, and back. In a form that
  // doubles sizes, a page step of 10 takes x = 3 to 6, 16 and 8, which is a step of 5 in the form.
  return handle.GetFormMatrix() * page_step * *to_form;
}

void RefreshForm(CJXQPDF_EditHandle& handle) {
  if (CJXQPDF_FormObject* const form = handle.GetParentFormObject())
    CJXQPDF_ContentGenerator::UpdateFormBBox(*form);
}

void MakeRoomInForm(CJXQPDF_EditHandle& handle) {
  CJXQPDF_FormObject* const form = handle.GetParentFormObject();
  if (!form || !form->form || !form->form->GetDict()) return;
  const CJXQPDF_Dictionary& dictionary = *form->form->GetDict();
  // BBox is stated before the form's Matrix is applied, so the painted box is taken back through
  // that matrix to be comparable.
  const CJXQ_Matrix to_form = dictionary.GetMatrixFor("Matrix").InverseOrIdentity();
  const CJXQ_FloatRect box = to_form.TransformRect(handle.GetPageObject()->GetPaintedBox());
  if (!dictionary.GetRectFor("BBox").Normalized().ContainsRect(box)) return RefreshForm(handle);
  form->CalcBoundingBox();
}

bool TransformOnPage(CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step) {
  CJXQPDF_PageObject* const object = handle.GetPageObject();
  CJXQ_Matrix* const matrix = object ? MatrixForChange(*object) : nullptr;
  const std::optional<CJXQ_Matrix> step = matrix ? StepInObjectSpace(handle, page_step) : std::nullopt;
  if (!step) return false;
  const CJXQ_Matrix after = *matrix * *step;
  // Checked before the matrix is stored, since a large step can overflow and a refusal must leave
  // the object unchanged.
  for (const float number : {after.a, after.b, after.c, after.d, after.e, after.f}) {
    if (!std::isfinite(number)) return false;
  }
  *matrix = after;
  if (object->clip_path) object->clip_path.Transform(*step);
  object->RecalcBBox();
  RefreshForm(handle);
  return true;
}

ObjectState ObjectState::Of(const CJXQPDF_EditHandle& handle) {
  ObjectState state;
  if (const CJXQPDF_PageObject* const object = handle.GetPageObject()) state.object = object->Clone();
  const CJXQPDF_FormObject* const form = handle.GetParentFormObject();
  if (form && form->form && form->form->GetDict()) {
    state.form_stream = form->GetSourceStream();
    state.form_box = form->form->GetDict()->GetRectFor("BBox");
  }
  return state;
}

void ObjectState::Restore(CJXQPDF_EditHandle& handle) const {
  CJXQPDF_PageObject* const target = handle.GetPageObject();
  if (!target || !object) return;
  target->CopyObject(*object);
  CJXQPDF_FormObject* const form = handle.GetParentFormObject();
  if (!form || !form_stream || !form->form) return;
  // The stream differs if GiveOwnForm has replaced it since the snapshot. Rebinding comes first,
  // so that the box below is written to the dictionary of the restored stream.
  if (form->GetSourceStream() != form_stream) pdf::RebindForm(*form, *form_stream);
  // The box has a value here, because Of sets it in the same block as the stream.
  form->form->GetDict()->SetRectFor("BBox", *form_box);
  form->CalcBoundingBox();
}

}  // namespace editors
