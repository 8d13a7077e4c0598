#include "layout/elements/annotation_readers.h"

#include <algorithm>

#include "layout/elements/page_object_link.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"

namespace layout {
namespace {

// Whether any object in the form, or in the forms within it, is text; or, with `text` false, is not.
bool HasObject(const CJXQPDF_PageObjects& form, bool text) {
  return std::ranges::any_of(form.GetObjects(), [text](const auto& object) {
    const CJXQPDF_FormObject* inner = object->AsForm();
    return inner ? inner->form && HasObject(*inner->form, text) : object->IsText() == text;
  });
}

// The other annotation of the page that the entry names, or null.
CJXQPDF_Annot* FindRelative(const CJXQPDF_Annot& annot, std::string_view key) {
  const CJXQPDF_Dictionary* relative = annot.GetDict().GetDictFor(key);
  if (!relative || relative == &annot.GetDict() || !annot.GetOwnerList()) return nullptr;
  return annot.GetOwnerList()->Find(relative).get();
}

}  // namespace

std::unique_ptr<CJXQPDF_FormObject> CreateAnnotAppearanceFormObject(const CJXQPDF_Annot& annot,
                                                                    const CJXQPDF_Form& appearance) {
  const CJXQPDF_Dictionary& entries = *appearance.GetDict();
  auto object = std::make_unique<CJXQPDF_FormObject>();
  object->form = appearance.Clone();
  const CJXQ_FloatRect shown = AnnotGetShownRect(annot);
  object->SetPaintedBox(shown);
  object->matrix.MatchRect(shown, entries.GetMatrixFor("Matrix").TransformRect(entries.GetRectFor("BBox")));
  return object;
}

bool FormHasTextObjects(const CJXQPDF_PageObjects& form) { return HasObject(form, /*text=*/true); }

bool FormHasOnlyTextObjects(const CJXQPDF_PageObjects& form) {
  return FormHasTextObjects(form) && !HasObject(form, /*text=*/false);
}

CJXQPDF_Annot* FindParentAnnot(const CJXQDFLR_PageObjectElement& link) {
  return link.GetAnnot() ? FindRelative(*link.GetAnnot(), "Parent") : nullptr;
}

bool IsPopupShown(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Annot* popup = FindRelative(annot, "Popup");
  if (!popup) return false;
  const int flags = popup->GetDict().GetIntegerFor("F");
  // They count only where no other flag is set.
  if (flags == pdf::kAnnotInvisible || flags == pdf::kAnnotHidden) return false;
  return popup->GetDict().GetBooleanForOr("Open", false) ||
         !annot.GetDict().GetStringFor("Contents").empty() ||
         !annot.GetDict().GetUnicodeTextFor("Contents").empty();
}

}  // namespace layout
