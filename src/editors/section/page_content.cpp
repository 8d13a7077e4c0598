#include "editors/section/page_content.h"

#include <ranges>

#include "editors/section/moving.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page_objects.h"

namespace editors {
namespace {

// Smaller ones are figures, and faint ones watermarks; these stay whole.
bool HoldsPageContent(const CJXQPDF_FormObject& form, const CJXQ_Matrix& to_page,
                      const CJXQ_FloatRect& page) {
  constexpr float kLeastShare = 0.9f, kOpaque = 0.99f;
  const CJXQPDF_Dictionary* const entries = form.form ? form.form->GetDict() : nullptr;
  if (!entries || form.IsWatermarkArtifact() || form.IsHeaderFooterArtifact()) return false;
  if (form.general_state.GetFillAlpha() < kOpaque || form.general_state.GetBlendMode() != BlendType::Normal)
    return false;
  CJXQ_FloatRect box =
      (entries->GetMatrixFor("Matrix") * form.matrix * to_page).TransformRect(entries->GetRectFor("BBox"));
  box.Intersect(page);
  return box.Width() * box.Height() > kLeastShare * page.Width() * page.Height();
}

void AddContent(const CJXQPDF_PageObjects& list, const FormsAround& forms, const CJXQ_FloatRect& page,
                std::vector<PlacedObject>& content) {
  const CJXQ_Matrix to_page = forms.ToPage();
  for (const auto& object : list.GetObjects()) {
    CJXQPDF_FormObject* const form = object->AsForm();
    if (form && HoldsPageContent(*form, to_page, page)) {
      AddContent(*form->form, forms.Within(*form), page, content);
    } else {
      content.push_back({object.get(), &list, forms});
    }
  }
}

}  // namespace

FormsAround FormsAround::Within(CJXQPDF_FormObject& form) const {
  FormsAround inner;
  inner.forms_.push_back(&form);
  inner.forms_.insert(inner.forms_.end(), forms_.begin(), forms_.end());
  return inner;
}

bool FormsAround::Hold(const CJXQPDF_PageObjects& page, const CJXQPDF_PageObject* object) const {
  const CJXQPDF_PageObjects* list = &page;
  for (const CJXQPDF_FormObject* const form : std::views::reverse(forms_)) {
    if (!list->GetObjectIndex(form) || !form->form) return false;
    list = form->form.get();
  }
  return list->GetObjectIndex(object).has_value();
}

CJXQ_Matrix FormsAround::ToPage() const {
  CJXQ_Matrix to_page;
  for (const CJXQPDF_FormObject* const form : forms_) to_page.Concat(form->matrix);
  return to_page;
}

void FormsAround::ForgetBoxes() const {
  for (CJXQPDF_FormObject* const form : forms_) form->CalcBoundingBox();
}

CJXQ_FloatRect PlacedObject::GetShownBox() const {
  CJXQ_FloatRect shown = object->GetPaintedBox();
  if (!object->clip_path.IsNull()) shown.Intersect(object->clip_path.GetClipBox());
  return forms.ToPage().TransformRect(shown);
}

void PlacedObject::Move(CJXQ_PointF by) const {
  MoveObject(*object, TransformWay(forms.ToPage().InverseOrIdentity(), by));
  forms.ForgetBoxes();
}

std::vector<PlacedObject> ContentOf(const CJXQPDF_PageObjects& page) {
  std::vector<PlacedObject> content;
  AddContent(page, {}, page.GetBBox(), content);
  return content;
}

}  // namespace editors
