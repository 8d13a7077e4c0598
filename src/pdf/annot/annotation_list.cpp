#include "pdf/annot/annotation_list.h"

#include <algorithm>

#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance_maker.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

using pdf::AnnotPtr;

namespace {

CJXQPDF_Array* AnnotsOf(const CJXQPDF_Page& page) {
  return page.GetDict() ? page.GetDict()->GetArrayFor("Annots") : nullptr;
}

}  // namespace

CJXQPDF_AnnotList::CJXQPDF_AnnotList(CJXQPDF_Page& page, int display_context)
    : page_(page), display_context_(display_context) {
  Load();
}

CJXQPDF_AnnotList::~CJXQPDF_AnnotList() {
  for (const AnnotPtr& annot : annots_) LetGo(*annot);
  for (const AnnotPtr& annot : removed_) LetGo(*annot);
}

void CJXQPDF_AnnotList::Load() {
  const CJXQPDF_Array* entries = AnnotsOf(page_);
  if (!entries) return;
  for (size_t i = 0; i < entries->size(); ++i) {
    CJXQPDF_Dictionary* dictionary = entries->GetDictObjectAt(i);
    if (!dictionary) continue;
    annots_.push_back(std::make_shared<CJXQPDF_Annot>(&page_, *dictionary));
    annots_.back()->owner_ = this;
  }
}

void CJXQPDF_AnnotList::NumberDirectAnnots() {
  CJXQPDF_Array* entries = AnnotsOf(page_);
  CJXQPDF_Document* document = GetDocument();
  if (!entries || !document) return;
  for (size_t i = 0; i < entries->size(); ++i) {
    if (!entries->GetObjectAt(i)->IsDictionary()) continue;
    // Moved, not copied: other lists of this page point to it.
    const uint32_t number = document->AddIndirectObject(entries->TakeAt(i))->GetObjNum();
    entries->SetAt(i, NewPdfReference(document, number));
  }
}

AnnotPtr CJXQPDF_AnnotList::Find(const CJXQPDF_Dictionary* dictionary) const {
  const std::scoped_lock lock(mutex_);
  const auto found =
      std::ranges::find(annots_, dictionary, [](const AnnotPtr& annot) { return &annot->GetDict(); });
  return found == annots_.end() ? nullptr : *found;
}

CJXQPDF_Document* CJXQPDF_AnnotList::GetDocument() const { return page_.GetDocument(); }

// An annotation has one list at a time.
void CJXQPDF_AnnotList::Adopt(CJXQPDF_Annot& annot) {
  if (CJXQPDF_AnnotList* former = annot.owner_) {
    const std::scoped_lock lock(former->mutex_);
    const auto is_it = [&](const AnnotPtr& held) { return held.get() == &annot; };
    std::erase_if(former->annots_, is_it);
    std::erase_if(former->removed_, is_it);
    if (former != this) LetGo(annot);
  }
  annot.owner_ = this;
  annot.page_ = &page_;
}

// Somebody else may hold the annotation for longer than the page and the document last.
void CJXQPDF_AnnotList::LetGo(CJXQPDF_Annot& annot) {
  const std::scoped_lock lock(annot.GetMutex());
  annot.appearances = {};
  annot.owner_ = nullptr;
  annot.page_ = nullptr;
}

int AnnotListInsertAt(CJXQPDF_AnnotList& list, AnnotPtr annot, int position) {
  if (!annot) return -1;
  const std::scoped_lock lock(list.mutex_);
  if (const int present = AnnotListIndexOf(list, annot.get()); present >= 0) return present;
  list.Adopt(*annot);
  const bool is_inside = position >= 0 && position < std::ssize(list.annots_);
  list.annots_.insert(is_inside ? list.annots_.begin() + position : list.annots_.end(), std::move(annot));
  return position;
}

int AnnotListAppend(CJXQPDF_AnnotList& list, AnnotPtr annot) {
  const std::scoped_lock lock(list.mutex_);
  return AnnotListInsertAt(list, std::move(annot), static_cast<int>(list.annots_.size()));
}

int AnnotListIndexOf(const CJXQPDF_AnnotList& list, const CJXQPDF_Annot* annot) {
  const std::scoped_lock lock(list.mutex_);
  const auto found = std::ranges::find(list.annots_, annot, &AnnotPtr::get);
  return found == list.annots_.end() ? -1 : static_cast<int>(found - list.annots_.begin());
}

void AnnotListRemove(CJXQPDF_AnnotList& list, const CJXQPDF_Annot* annot, pdf::KeepRemoved keep) {
  const std::scoped_lock lock(list.mutex_);
  const int position = AnnotListIndexOf(list, annot);
  if (position < 0) return;
  AnnotPtr removed = std::move(list.annots_[position]);
  list.annots_.erase(list.annots_.begin() + position);
  if (keep == pdf::KeepRemoved::Yes) {
    list.removed_.push_back(std::move(removed));
  } else {
    CJXQPDF_AnnotList::LetGo(*removed);
  }
}
