/*
 * Places a shared image resource on the page. The painted box is derived from the matrix and
 * recomputed after a transform, while GetBBox applies the clip path on each call.
 */
#include "pdf/page/images/image_object.h"

#include "pdf/page/images/image_resource.h"

CJXQPDF_ImageObject::CJXQPDF_ImageObject() : CJXQPDF_PageObject(pdf::PageObjectType::Image) {
  CalcBoundingBox();
}

void CJXQPDF_ImageObject::Transform(const CJXQ_Matrix& by) {
  matrix.Concat(by);
  CalcBoundingBox();
}

CJXQPDF_Stream* CJXQPDF_ImageObject::GetSourceStream() const { return image ? image->GetStream() : nullptr; }

CJXQ_FloatRect CJXQPDF_ImageObject::GetBBox(const CJXQ_Matrix* to_target) const {
  if (!image) return {};
  CJXQ_FloatRect box = GetPaintedBox().Normalized();
  // An empty clip box counts as no clipping, not as an image that is wholly hidden.
  if (const CJXQ_FloatRect clip = clip_path.GetClipBox(); !clip.IsEmpty()) box.Intersect(clip);
  return to_target ? to_target->TransformRect(box) : box;
}

void CJXQPDF_ImageObject::CalcBoundingBox() { SetPaintedBox(matrix.GetUnitRect()); }

void CJXQPDF_ImageObject::CopyFrom(const CJXQPDF_PageObject& other) {
  // The cast is unchecked, so the other object must be an image too.
  const auto& source = static_cast<const CJXQPDF_ImageObject&>(other);
  image = source.image ? source.image->Clone() : nullptr;
  matrix = source.matrix;
}
