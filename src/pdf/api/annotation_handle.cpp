/*
 * Keeps an annotation within reach while its page is loaded anew or goes away. The getters go
 * through HasDictionary, which asks the weak reference to the file and then the page, if there is
 * one, before the dictionary is touched. GetAnnot goes on to find the object that the present
 * annotation list holds for that dictionary. New appearances come from one of three places: the
 * editor for free text, the form environment for form widgets, and the document's helpers for the
 * rest.
 */
#include "pdf/api/annotation_handle.h"

#include "pdf/annot/annotation_entries.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/document_loader.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"

// `file_` is declared before `page_`, so it reads `page` before that is moved from.
CVQZ_PDFAnnotHandle::CVQZ_PDFAnnotHandle(pdf::PagePtr page, pdf::AnnotPtr annot)
    : file_(page->GetOwner()->loader_), page_(std::move(page)), annot_(std::move(annot)) {}

CVQZ_PDFAnnotHandle CVQZ_PDFAnnotHandle::Create(CVQZ_PDFDocument& document,
                                                std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  CVQZ_PDFAnnotHandle handle;
  if (!document.GetDocument() || !dictionary) return handle;
  handle.file_ = document.loader_;
  // The document owns the dictionary from here on. With no page and no owner list,
  // GenerateAppearance returns false before Insert.
  handle.annot_ = std::make_shared<CJXQPDF_Annot>(
      nullptr, *document.GetDocument()->AddIndirectObject(std::move(dictionary)));
  return handle;
}

// A direct annotation may have gone with its page.
bool CVQZ_PDFAnnotHandle::HasDictionary() const {
  return annot_ && !file_.expired() && (!page_ || page_->IsValid());
}

// Two empty handles are not equal. Handles from different loads of a page are, since they share
// the dictionary.
bool CVQZ_PDFAnnotHandle::Equals(const CVQZ_PDFAnnotHandle& other) const {
  return GetDict() && GetDict() == other.GetDict();
}

CJXQPDF_Dictionary* CVQZ_PDFAnnotHandle::GetDict() const {
  return HasDictionary() ? &annot_->GetDict() : nullptr;
}

// Every load of the page makes new annotation objects over the same dictionaries.
pdf::AnnotPtr CVQZ_PDFAnnotHandle::GetAnnot() const {
  if (!HasDictionary()) return nullptr;
  if (!page_) return annot_;
  // TakeOffPage calls this with the lock already held, so the mutex has to allow that.
  const std::scoped_lock lock(page_->GetMutex());
  const CJXQPDF_AnnotList* list = page_->GetAnnotList();
  // The kept object will do while the list holds it, or while there is no list. After a reload
  // another object stands for the same dictionary, and that one is given instead.
  if (!list || AnnotListIndexOf(*list, annot_.get()) >= 0) return annot_;
  const pdf::AnnotPtr present = list->Find(GetDict());
  return present ? present : annot_;
}

CJXQPDF_Document* CVQZ_PDFAnnotHandle::GetOwnerDocument() const {
  return HasDictionary() ? file_.lock()->GetDocument() : nullptr;
}

CJXQ_ByteString CVQZ_PDFAnnotHandle::GetSubtype() const {
  return HasDictionary() ? AnnotGetSubtype(*annot_) : CJXQ_ByteString();
}

// A screen annotation counts only if its action plays a rendition; one whose action is a URI does
// not.
bool CVQZ_PDFAnnotHandle::IsMultimedia() const {
  if (!IsScreen()) return IsSound() || IsMovie() || IsRichMedia();
  const CJXQPDF_Dictionary* action = GetDict()->GetDictFor("A");
  return action && action->GetConstStringFor("S") == "Rendition";
}

pdf::FieldType CVQZ_PDFAnnotHandle::GetFieldType() const {
  return FieldTypeOfDictionary(IsWidget() ? GetDict() : nullptr);
}

int CVQZ_PDFAnnotHandle::GetFlags() const { return HasDictionary() ? AnnotGetFlags(*annot_) : 0; }

void CVQZ_PDFAnnotHandle::SetFlags(int flags) {
  if (!HasDictionary()) return;
  GetDict()->SetIntegerFor("F", flags);
  GetDict()->MarkChanged();
}

float CVQZ_PDFAnnotHandle::GetBorderWidth() const {
  // An empty handle gives 1, which is also PDF's default width.
  return HasDictionary() ? AnnotGetBorderWidth(*annot_) : 1;
}

bool CVQZ_PDFAnnotHandle::HasNormalAppearance() const {
  return HasDictionary() && AnnotHasNormalAppearance(*annot_);
}

bool CVQZ_PDFAnnotHandle::GenerateAppearance(pdf::CaretRect caret) {
  const pdf::AnnotPtr annot = GetAnnot();
  if (!annot || !page_ || !annot->GetOwnerList()) return false;
  if (annot->GetDict().GetConstStringFor("Subtype") == "FreeText") return RefreshFreeText(*annot);
  if (AnnotIsFormControlWidget(*annot)) return RegenerateWidgetAppearance();
  return page_->GetOwner()->GetHelpers().GenerateAppearance(*annot, caret);
}

// The editor of free text writes its appearance.
bool CVQZ_PDFAnnotHandle::RefreshFreeText(CJXQPDF_Annot& annot) {
  CPDFSDK_Annot* const shown = page_->GetSdkAnnot(annot);
  if (!shown) return false;
  CPDFSDK_ViewPage& view = shown->GetPageView();
  view.GetEnvironment().GetAnnotHandlerMgr().Forward(&IPDFSDK_AnnotHandler::RefreshAnnotEditor, view, *shown);
  return true;
}

bool CVQZ_PDFAnnotHandle::RegenerateWidgetAppearance() {
  if (!IsWidget() || !page_) return false;
  const auto environment = page_->GetOwner()->ShareFormFillEnvironment();
  if (!environment) return false;
  const bool has_typed_value = pdf::HasTypedValue(GetFieldType());
  // IsWidget has shown that the handle is not empty, so there is an object to lock.
  const pdf::AnnotPtr annot = GetAnnot();
  const std::scoped_lock lock(annot->GetMutex());
  return environment->RegenerateWidgetAppearance(annot->GetDict(), has_typed_value);
}
