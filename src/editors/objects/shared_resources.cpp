/*
 * Finds out whether resources and forms are used in more than one place, so that an edit in one
 * place does not alter another. The questions are answered by walking over the pages of the
 * document and comparing resolved objects by address. Entries are removed only from resources that
 * are not shared, and added only if no name for the object exists yet. GiveOwnForm combines a
 * search of the document's resources with one of the objects on the page, and replaces a shared
 * form stream by a copy before its content is changed.
 */
#include "editors/objects/shared_resources.h"

#include <algorithm>

#include "editors/manager/editor_base.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/form_rebinding.h"

namespace {

// Resources may be inherited from a parent in the page tree, so several pages can yield the same
// dictionary.
CJXQPDF_Dictionary* ResourcesOfPage(CJXQPDF_Document& document, int index) {
  CJXQPDF_Dictionary* const page = document.GetPage(index);
  CJXQPDF_Object* const resources = page ? CJXQPDF_Page::GetInheritableAttr(page, "Resources") : nullptr;
  return resources ? resources->GetDict() : nullptr;
}

// Objects without an object number are compared by their address.
bool Matches(const CJXQPDF_Object& entry, const CJXQPDF_Object& object) {
  return entry.GetDirect() == &object;
}

int CountMatches(const CJXQPDF_Dictionary* entries, const CJXQPDF_Object& object) {
  if (!entries) return 0;
  return static_cast<int>(
      std::ranges::count_if(*entries, [&](const auto& entry) { return Matches(*entry.value, object); }));
}

}  // namespace

// ---- Questions about the whole document ----

bool IJXQPDF_EditorBase::IsResourcesShared(const CJXQPDF_PageObjects* holder) {
  const CJXQPDF_Dictionary* const resources = holder ? holder->GetPageResources() : nullptr;
  // A dictionary without an object number can't be referred to from elsewhere.
  if (!resources || resources->GetObjNum() == 0) return false;
  CJXQPDF_Document& document = GetEnvironment().EnvGetPDFDocument();
  const int pages = document.GetPageCount();
  // The remembered answers hold for one page count; adding or removing a page discards them all.
  if (pages != shared_resources_pages_) {
    shared_resources_.clear();
    shared_resources_pages_ = pages;
  }
  // One lookup both finds an earlier answer and reserves the place for a new one. The `false` is
  // provisional and is overwritten at the end.
  const auto [answer, is_new] = shared_resources_.try_emplace(resources->GetObjNum(), false);
  if (!is_new) return answer->second;
  int users = 0;
  for (int i = 0; i < pages && users < 2; ++i) {
    if (ResourcesOfPage(document, i) == resources) ++users;
  }
  return answer->second = users >= 2;
}

bool IJXQPDF_EditorBase::IsResourceObjectShared(const CJXQPDF_Object* object, std::string_view category,
                                                bool any_use) {
  if (!object) return false;
  CJXQPDF_Document& document = GetEnvironment().EnvGetPDFDocument();
  // With `any_use` a single use is enough. Otherwise it takes two, which may be two names in one
  // dictionary, or one entry that two pages inherit.
  const int limit = any_use ? 1 : 2;
  int uses = 0;
  for (int i = 0; i < document.GetPageCount(); ++i) {
    const CJXQPDF_Dictionary* const resources = ResourcesOfPage(document, i);
    if (!resources) continue;
    uses += CountMatches(resources->GetDictFor(category), *object);
    const CJXQPDF_Dictionary* const xobjects = resources->GetDictFor("XObject");
    if (!xobjects) continue;
    for (const auto& [key, value] : *xobjects) {
      if (uses >= limit) break;
      const CJXQPDF_Dictionary* const form = value->GetDict();
      if (!form || form->GetConstStringFor("Subtype") != "Form") continue;
      const CJXQPDF_Dictionary* const inner = form->GetDictFor("Resources");
      // A form that refers to the page's own dictionary would have its entries counted a second
      // time.
      if (inner && inner != resources) uses += CountMatches(inner->GetDictFor(category), *object);
    }
    if (uses >= limit) return true;
  }
  return uses >= limit;
}

// ---- Entries ----

void IJXQPDF_EditorBase::RemoveResourceEntry(CJXQPDF_PageObjects* holder, const CJXQPDF_Object* object,
                                             std::string_view category) {
  if (!object || !holder || IsResourcesShared(holder)) return;
  CJXQPDF_Dictionary* entries = nullptr;
  // The holder's own resources come first; those of the page are used if they lack the category.
  for (const CJXQPDF_Dictionary* const resources : {holder->GetResources(), holder->GetPageResources()}) {
    if (!entries && resources) entries = resources->GetDictFor(category);
  }
  if (!entries) return;
  const auto found =
      std::ranges::find_if(*entries, [&](const auto& entry) { return Matches(*entry.value, *object); });
  if (found == entries->end()) return;
  // The key is copied, since the original belongs to the entry that is being erased.
  entries->RemoveFor(std::string(found->key));
  entries->MarkChanged();
}

std::string IJXQPDF_EditorBase::AddPageResource(CJXQPDF_PageObjects& holder, const CJXQPDF_Object& object,
                                                std::string_view category) {
  const std::string known = CJXQPDF_ContentGenerator::FindResourceName(&holder, category, object);
  return known.empty() ? CJXQPDF_ContentGenerator::RealizeResource(holder, object, category) : known;
}

// ---- Forms ----

namespace editors {

bool IsShownOnPage(const CJXQPDF_PageObjects& page, const CJXQPDF_Stream* stream,
                   const CJXQPDF_PageObject* except) {
  return stream && std::ranges::any_of(page.GetObjects(), [&](const auto& object) {
           // Tested before descending, so the content of the excepted form is skipped as well.
           if (object.get() == except) return false;
           if (object->GetSourceStream() == stream) return true;
           const CJXQPDF_FormObject* const form = object->AsForm();
           return form && form->form && IsShownOnPage(*form->form, stream, except);
         });
}

void GiveOwnForm(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle) {
  CJXQPDF_FormObject* const object = handle.GetParentFormObject();
  CJXQPDF_Page* const page = handle.GetPDFPage();
  CJXQPDF_Stream* const shared = object && page ? object->GetSourceStream() : nullptr;
  if (!shared || !page->GetDocument()) return;
  // Both questions are needed: a form drawn twice on one page through a single resource entry
  // counts as one use, and only the search of the page's objects finds the second drawing.
  if (!editor.IsResourceObjectShared(shared, "XObject") && !IsShownOnPage(*page, shared, object)) {
    return;
  }
  // The document takes ownership of the copy and numbers it as a new object, to which this form
  // alone is then bound. Other users keep the old stream.
  pdf::ObjectPtr copy = shared->Clone();
  pdf::RebindForm(*object,
                  *static_cast<CJXQPDF_Stream*>(page->GetDocument()->AddIndirectObject(std::move(copy))));
}

}  // namespace editors
