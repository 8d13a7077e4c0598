// Putting annotations on pages and taking them off. They are told apart by their dictionaries' addresses,
// since all direct ones have the number 0.

#include <algorithm>

#include "pdf/api/annotation_handle.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/sdk/form_environment.h"

using pdf::KeepRemoved;
using pdf::MarkPartChanged;

namespace {

// Bits of "SigFlags".
constexpr int kSignaturesExist = 1;
// Goes with a signature that has a value, since rewriting the file would break it.
constexpr int kAppendOnly = 2;

// Holds the name that a widget's field is to get when it comes on a page.
constexpr std::string_view kPendingName = "FullNameT";

// References are resolved and addresses compared, so direct and indirect entries are found alike.
// False for a null holder or a missing list.
bool Lists(const CJXQPDF_Dictionary* holder, std::string_view key, const CJXQPDF_Dictionary& entry) {
  const CJXQPDF_Array* list = holder ? holder->GetArrayFor(key) : nullptr;
  return list && std::ranges::any_of(
                     *list, [&](const pdf::ObjectPtr& listed) { return listed->GetDirect() == &entry; });
}

// Wherever it stands in the list. `entry` is numbered, so it lives on.
bool Unlist(CJXQPDF_Dictionary* holder, std::string_view key, const CJXQPDF_Dictionary& entry) {
  if (!Lists(holder, key, entry)) return false;
  CJXQPDF_Array& list = *holder->GetArrayFor(key);
  // Runs backwards, because a removal moves the later entries down: in [x x] a forward loop would
  // step over the second.
  for (size_t i = list.size(); i-- > 0;) {
    if (list.GetDirectObjectAt(i) == &entry) list.RemoveAt(i);
  }
  MarkPartChanged(list, *holder);
  return true;
}

// Makes the list if there is none. It is marked as changed before the caller writes, so this is
// called only where a write follows.
CJXQPDF_Array& ListToWrite(CJXQPDF_Dictionary& holder, std::string_view key) {
  CJXQPDF_Array* present = holder.GetArrayFor(key);
  CJXQPDF_Array& list = present ? *present : *holder.SetFor(key, NewPdfArray());
  MarkPartChanged(list, holder);
  return list;
}

// "Annots" may hold entries that are no annotations, and so have no position in the annotation list.
size_t IndexInAnnots(const CJXQPDF_Array& entries, int position) {
  // Counts dictionaries only: in [a 7 b] position 1 is entry 2. A position past the last
  // annotation gives the size, which appends.
  size_t index = 0;
  for (; index < entries.size(); ++index) {
    if (entries.GetDictObjectAt(index) && position-- == 0) break;
  }
  return index;
}

bool IsSignature(const CJXQPDF_Dictionary* field) { return field && field->GetConstStringFor("FT") == "Sig"; }

CJXQPDF_Dictionary* FormOf(const CJXQPDF_Document& document) {
  return document.GetRoot()->GetDictFor("AcroForm");
}

void AddSignatureField(CJXQPDF_Document& document, const CJXQPDF_Dictionary& field) {
  CJXQPDF_Dictionary& root = *document.GetRoot();
  if (!FormOf(document)) {
    root.SetReferenceFor("AcroForm", &document, document.AddIndirectObject(NewPdfDictionary())->GetObjNum());
    root.MarkChanged();
  }
  // Looked up again, since the form may just have been made.
  CJXQPDF_Dictionary& form = *FormOf(document);
  // The form reaches a field with a parent through that.
  if (Lists(&form, "Fields", field) || Lists(field.GetDictFor("Parent"), "Kids", field)) return;
  ListToWrite(form, "Fields").AddReference(&document, field.GetObjNum());
  // A field with a value sets 2, and one without keeps the flags that are there. With the 1 added,
  // the first gives 3, and the second gives 1 in a form that had no flags.
  const int flags = field.KeyExist("V") ? kAppendOnly : form.GetIntegerFor("SigFlags");
  form.SetIntegerFor("SigFlags", flags | kSignaturesExist);
  MarkPartChanged(form, root);
}

// Acts only if the form's own list had the field, so it has to run before RemoveFieldFromForm
// takes that entry away.
void RemoveSignatureField(CJXQPDF_Document& document, const CJXQPDF_Dictionary& field) {
  CJXQPDF_Dictionary* form = FormOf(document);
  if (!IsSignature(&field) || !Unlist(form, "Fields", field)) return;
  // Worked out anew from the fields that are left, since another one with a value keeps the file
  // append only.
  int flags = 0;
  for (const pdf::ObjectPtr& entry : *form->GetArrayFor("Fields")) {
    if (!IsSignature(entry->GetDict())) continue;
    flags |= kSignaturesExist | (entry->GetDict()->KeyExist("V") ? kAppendOnly : 0);
  }
  if (form->KeyExist("SigFlags")) form->SetIntegerFor("SigFlags", flags);
  MarkPartChanged(*form, *document.GetRoot());
}

// A field may stand under its parent or in the form's own list. Both are tried, and Unlist changes
// nothing where the field is absent.
void RemoveFieldFromForm(CJXQPDF_Document& document, const CJXQPDF_Dictionary& field) {
  Unlist(field.GetDictFor("Parent"), "Kids", field);
  Unlist(FormOf(document), "Fields", field);
}

// Without a form environment there is nothing to reload.
void ReloadFields(const pdf::PagePtr& page) {
  if (const auto environment = page->GetOwner()->ShareFormFillEnvironment()) environment->ReloadFields();
}

}  // namespace

// Puts the annotation into the annotation list and "Annots", then into the form, and last gives a
// widget its pending name. If the name is refused, the annotation comes off the page again and the
// result is -1. The checks at the start return before anything has changed.
int CVQZ_PDFAnnotHandle::Insert(const pdf::PagePtr& page, int index) {
  if (!page || page_ || !HasDictionary()) return -1;
  const std::scoped_lock lock(page->GetMutex());
  CJXQPDF_AnnotList* list = page->GetAnnotList();
  CJXQPDF_Document& document = *GetOwnerDocument();
  CJXQPDF_Dictionary& dictionary = *GetDict();
  // The references made below go by object number, which means something only within one document.
  if (!list || list->GetDocument() != &document) return -1;
  // A copy of this handle may have deleted the annotation, or put it on a page.
  if (dictionary.GetObjNum() == 0 || Lists(dictionary.GetDictFor("P"), "Annots", dictionary)) return -1;
  // The check above relies on "P", which may be missing, so the page itself is asked too.
  if (list->Find(&dictionary)) return -1;

  const int count = page->GetAnnotCount();
  // On a page with two annotations, -1 and 5 both become 2. The steps below use the position that
  // comes back, not the index that was asked for.
  const int position = AnnotListInsertAt(*list, annot_, index < 0 || index > count ? count : index);
  CJXQPDF_Array& entries = ListToWrite(*page->GetDict(), "Annots");
  // `entries` lacks the new annotation so far, so the index found is that of the one it goes
  // before, or the end.
  entries.InsertAt(IndexInAnnots(entries, position), NewPdfReference(&document, dictionary.GetObjNum()));
  const uint32_t page_number = page->GetDict()->GetObjNum();
  // A page dictionary with the number 0 is direct, and no reference can lead to it.
  dictionary.SetFor("P", page_number != 0 ? NewPdfReference(&document, page_number) : nullptr);
  dictionary.MarkChanged();
  // Set before the steps on the form, since ApplyPendingName and TakeOffPage read it.
  page_ = page;

  // Asked before the lines below may add the field, so that a refusal removes only an entry made
  // here.
  const bool was_top_field = Lists(FormOf(document), "Fields", dictionary);
  if (IsSignature(&dictionary)) AddSignatureField(document, dictionary);
  if (const auto environment = page->GetOwner()->ShareFormFillEnvironment()) {
    CJXQPDF_Dictionary* const group = IsWidget() ? dictionary.GetDictFor("Parent") : nullptr;
    if (group && !Lists(group, "Kids", dictionary))  // it has been detached
      ListToWrite(*group, "Kids").AddReference(&document, dictionary.GetObjNum());
    if (IsWidget()) environment->AddField(dictionary);
    environment->OnAnnotInserted(*page->GetSdkKey(), *annot_, position);
  }
  // The pending name stays in the dictionary, so the widget can be renamed and inserted again.
  // `page_` is let go last, because ReloadFields still needs it.
  if (!ApplyPendingName()) {
    TakeOffPage(KeepRemoved::No);
    if (!was_top_field) Unlist(FormOf(document), "Fields", dictionary);
    ReloadFields(page_);
    page_.reset();
    return -1;
  }
  // Done only now, so that an annotation whose name is refused keeps its marks as a detached one.
  document.GetService<pdf::RemovedObjects>().SetDetached(dictionary, false);
  RegisterMediaObjects(/*excluded=*/false);
  return position;
}

// True also if there is no name to give. The entry goes only after the helpers have taken the
// name, and they get this handle, so `page_` has to be set.
bool CVQZ_PDFAnnotHandle::ApplyPendingName() {
  if (!IsWidget()) return true;
  const CJXQ_WideString name = GetDict()->GetUnicodeTextFor(kPendingName);
  if (!name.empty() && !page_->GetOwner()->GetHelpers().SetFieldFullName(*this, name)) return false;
  GetDict()->RemoveFor(kPendingName);
  return true;
}

// With the page's lock held. False, and nothing changed, unless the page is loaded and has the annotation.
bool CVQZ_PDFAnnotHandle::TakeOffPage(KeepRemoved keep) {
  CJXQPDF_AnnotList* list = page_->GetAnnotList();
  CJXQPDF_Dictionary& dictionary = *GetDict();
  if (!list || !list->Find(&dictionary)) return false;
  list->NumberDirectAnnots();  // or this one would go with its entry
  // The page may have been loaded again since the handle was made, so it takes the object that the
  // list holds now.
  annot_ = GetAnnot();
  Unlist(page_->GetDict(), "Annots", dictionary);
  RemoveSignatureField(*GetOwnerDocument(), dictionary);

  const auto environment = page_->GetOwner()->ShareFormFillEnvironment();
  // The dictionary may stand in the list more than once, so this goes on until none is found. The
  // form is told while the annotation is still listed, and `listed` keeps the object alive past
  // its removal.
  while (const pdf::AnnotPtr listed = list->Find(&dictionary)) {
    if (environment) environment->OnAnnotRemoved(*page_->GetSdkKey(), *listed);
    AnnotListRemove(*list, listed.get(), keep);
  }
  return true;
}

bool CVQZ_PDFAnnotHandle::Detach(KeepRemoved keep) {
  if (!GetPage()) return false;
  // Keeps the page, and with it the locked mutex, alive after `page_` is let go below.
  const pdf::PagePtr page = page_;
  const std::scoped_lock lock(page->GetMutex());
  if (!TakeOffPage(keep)) return false;
  CJXQPDF_Dictionary& dictionary = *GetDict();
  dictionary.MarkChanged();
  // The number stops at 65535, the highest generation that PDF allows.
  if (dictionary.GetGenNum() < UINT16_MAX) dictionary.SetGenNum(dictionary.GetGenNum() + 1);
  GetOwnerDocument()->GetService<pdf::RemovedObjects>().SetDetached(dictionary, true);
  // Comes before `page_` is reset, without which it would return false and exclude nothing.
  RegisterMediaObjects(/*excluded=*/true);
  // A widget without "T" holds no name that another field could want.
  if (IsWidget() && dictionary.KeyExist("T") && page->GetOwner()->ShareFormFillEnvironment()) {
    RemoveFieldFromForm(*GetOwnerDocument(), dictionary);  // another may take its name
    ReloadFields(page);
  }
  page_.reset();
  return true;
}

// The popup goes first, then the entries that lead to the widget, and the dictionary last, since
// the steps before still read it through GetDict. Resetting `annot_` then makes the handle empty,
// although `page_` stays set.
bool CVQZ_PDFAnnotHandle::Delete() {
  if (!GetPage()) return false;
  const std::scoped_lock lock(page_->GetMutex());
  if (!TakeOffPage(KeepRemoved::No)) return false;
  CJXQPDF_Document& document = *GetOwnerDocument();
  auto& removed = document.GetService<pdf::RemovedObjects>();

  const CJXQPDF_Dictionary* popup = GetDict()->GetDictObjectFor("Popup");
  // "Popup" may lead to something else, which is then left alone.
  if (popup && popup->GetConstStringFor("Subtype") == "Popup") {
    // The popup need not be listed on this page. If it is, it leaves the page first; either way it
    // is deleted.
    if (CVQZ_PDFAnnotHandle listed = page_->FindAnnot(*popup); listed.HasDictionary()) {
      listed.TakeOffPage(KeepRemoved::No);
    }
    removed.Delete(*popup);
  }
  ExcludeIcon();
  if (IsWidget()) {
    RemoveFieldFromForm(document, *GetDict());
    // "CO" is the form's calculation order, which lists fields a second time.
    Unlist(FormOf(document), "CO", *GetDict());
    ReloadFields(page_);
  }
  removed.Delete(*GetDict());
  annot_.reset();
  return true;
}
