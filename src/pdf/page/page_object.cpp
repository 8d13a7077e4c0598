/*
 * Covers what the kinds of page objects have in common: creation and downcasts by type tag,
 * copying, boxes and the notice that an object ends. The tag is const and set on construction, so
 * the casts rely on it instead of RTTI. Clone creates an object of the same kind and has
 * CopyObject fill it. The box queries read the stored painted box, which RecalcBBox refreshes.
 */
#include "pdf/page/page_object.h"

#include "pdf/core/objects/object.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/page/text_object.h"

using pdf::PageObjectType;

// Gives null for a number outside the enum. Clone passes the tag of an existing object and uses
// the result unchecked.
std::unique_ptr<CJXQPDF_PageObject> CJXQPDF_PageObject::CreatePageObject(PageObjectType type) {
  switch (type) {
    case PageObjectType::Text:
      return std::make_unique<CJXQPDF_TextObject>();
    case PageObjectType::Path:
      return std::make_unique<CJXQPDF_PathObject>();
    case PageObjectType::Image:
      return std::make_unique<CJXQPDF_ImageObject>();
    case PageObjectType::Shading:
      return std::make_unique<CJXQPDF_ShadingObject>();
    case PageObjectType::Form:
      return std::make_unique<CJXQPDF_FormObject>();
  }
  return nullptr;
}

// The end isn't reported here: the derived part is already gone, so a callback would no longer
// find the object whole.
CJXQPDF_PageObject::~CJXQPDF_PageObject() = default;

// An empty function is stored as null, so ReportEnd has only the pointer to test.
void CJXQPDF_PageObject::SetDestroyCallback(DestroyCallback callback) {
  destroy_callback_ = callback ? std::make_unique<DestroyCallback>(std::move(callback)) : nullptr;
}

void CJXQPDF_PageObject::CallDestroyCallback() {
  // Moved to a local first, so that a callback that calls SetDestroyCallback doesn't destroy the
  // function that is running.
  const std::unique_ptr<DestroyCallback> callback = std::move(destroy_callback_);
  (*callback)(*this);
}

CJXQPDF_TextObject* CJXQPDF_PageObject::AsText() {
  return IsText() ? static_cast<CJXQPDF_TextObject*>(this) : nullptr;
}
CJXQPDF_PathObject* CJXQPDF_PageObject::AsPath() {
  return IsPath() ? static_cast<CJXQPDF_PathObject*>(this) : nullptr;
}
CJXQPDF_ImageObject* CJXQPDF_PageObject::AsImage() {
  return IsImage() ? static_cast<CJXQPDF_ImageObject*>(this) : nullptr;
}
CJXQPDF_ShadingObject* CJXQPDF_PageObject::AsShading() {
  return IsShading() ? static_cast<CJXQPDF_ShadingObject*>(this) : nullptr;
}
CJXQPDF_FormObject* CJXQPDF_PageObject::AsForm() {
  return IsForm() ? static_cast<CJXQPDF_FormObject*>(this) : nullptr;
}
const CJXQPDF_TextObject* CJXQPDF_PageObject::AsText() const {
  return IsText() ? static_cast<const CJXQPDF_TextObject*>(this) : nullptr;
}
const CJXQPDF_PathObject* CJXQPDF_PageObject::AsPath() const {
  return IsPath() ? static_cast<const CJXQPDF_PathObject*>(this) : nullptr;
}
const CJXQPDF_ImageObject* CJXQPDF_PageObject::AsImage() const {
  return IsImage() ? static_cast<const CJXQPDF_ImageObject*>(this) : nullptr;
}
const CJXQPDF_ShadingObject* CJXQPDF_PageObject::AsShading() const {
  return IsShading() ? static_cast<const CJXQPDF_ShadingObject*>(this) : nullptr;
}
const CJXQPDF_FormObject* CJXQPDF_PageObject::AsForm() const {
  return IsForm() ? static_cast<const CJXQPDF_FormObject*>(this) : nullptr;
}

const CJXQPDF_Object* CJXQPDF_PageObject::GetResource() const {
  if (!IsShading()) return GetSourceStream();
  const CJXQPDF_ShadingPattern* const pattern = AsShading()->shading.get();
  return pattern ? pattern->shading_object() : nullptr;
}

std::unique_ptr<CJXQPDF_PageObject> CJXQPDF_PageObject::Clone() const {
  std::unique_ptr<CJXQPDF_PageObject> copy = CreatePageObject(type_);
  copy->CopyObject(*this);
  return copy;
}

void CJXQPDF_PageObject::CopyObject(const CJXQPDF_PageObject& other) {
  if (other.type_ != type_ || &other == this) return;
  CopyFrom(other);
  CopyStates(other);
  matrix_as_read = other.matrix_as_read;
  // Asking for the source's box measures it if need be. This comes after CopyFrom, so whatever
  // that does to the copy's box is overwritten.
  painted_box_ = other.GetPaintedBox();
  visible_ = other.visible_;
}

CJXQ_FloatRect CJXQPDF_PageObject::GetBBox(const CJXQ_Matrix* matrix) const {
  return matrix ? matrix->TransformRect(GetPaintedBox()) : GetPaintedBox();
}

CJXQ_IntRect CJXQPDF_PageObject::GetBBoxRect(const CJXQ_Matrix* matrix) const {
  // The qualified call bypasses overrides of GetBBox: a text gives its painted box too, not the
  // one from ascent and descent.
  return CJXQPDF_PageObject::GetBBox(matrix).GetOuterRect();
}

void CJXQPDF_PageObject::RecalcBBox() {
  switch (type_) {
    case PageObjectType::Text:
      AsText()->CalcPositions();
      break;
    case PageObjectType::Path:
      AsPath()->CalcBoundingBox();
      break;
    case PageObjectType::Image:
      AsImage()->CalcBoundingBox();
      break;
    case PageObjectType::Shading:
      SetBBoxFromClip();
      break;
    // A form keeps the box it has.
    case PageObjectType::Form:
      break;
  }
}

void CJXQPDF_PageObject::SetBBoxFromClip() {
  // Without a clip the former box stays.
  if (clip_path) SetPaintedBox(clip_path.GetClipBox());
}
