// The document wrapper's pages. Wrappers are released outside the page lock, since that calls the forms.

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "pdf/api/document_loader.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/sdk/xfa_document.h"

using pdf::PagePtr;

// Wrappers are made on demand. In a document of 10 pages the first GetPage(3) makes 10 slots and
// fills only slot 3. Rearranging comes before the lock is taken, because it releases wrappers.
PagePtr CVQZ_PDFDocument::GetPage(int index) {
  if (!GetDocument() || index < 0) return nullptr;
  if (IsOutOfDate(index)) RearrangePages();

  const std::scoped_lock lock(page_mutex_);
  if (index >= GetPageCount()) return nullptr;
  if (index >= std::ssize(pages_)) pages_.resize(GetPageCount());
  PagePtr& page = pages_[index];
  if (!page) {
    page = std::make_shared<CVQZ_PDFPageImp>(
        *this, index, IsXfaDocument() ? loader_->GetXfaDocument()->GetPage(index) : nullptr);
  }
  return page;
}

void CVQZ_PDFDocument::ReloadPages() {
  if (!GetDocument()) return;
  GetDocument()->ReloadPages();
  RearrangePages();
  // Walks a copy, which keeps the wrappers alive and the loop valid if a call changes pages_.
  for (const PagePtr& page : std::vector(pages_)) {
    if (page) page->FollowDictionary();
  }
}

// Whether the pages have changed without anybody telling.
bool CVQZ_PDFDocument::IsOutOfDate(int index) {
  // Only the slot asked for is compared by dictionary, and one without a wrapper counts as
  // current. Laid out pages are judged by their number alone.
  const std::scoped_lock lock(page_mutex_);
  if (pages_.empty()) return false;
  if (std::ssize(pages_) != GetPageCount()) return true;
  if (index >= std::ssize(pages_) || HasLaidOutPages()) return false;
  return pages_[index] && pages_[index]->GetDict() != GetDocument()->GetPage(index);
}

bool CVQZ_PDFDocument::HasLaidOutPages() const { return loader_->GetXfaDocument()->IsDynamic(); }

void CVQZ_PDFDocument::RearrangePages() {
  std::vector<PagePtr> former;
  {
    const std::scoped_lock lock(page_mutex_);
    // Whatever is still in `former` after the moves has lost its page and is released once the
    // lock is gone. If a laid out form shrinks from 5 pages to 3, wrappers 0 to 2 move and 3 and 4
    // are released.
    former = std::exchange(pages_, std::vector<PagePtr>(GetPageCount()));
    if (HasLaidOutPages()) {  // such pages are known by their index only
      for (size_t i = 0; i < former.size() && i < pages_.size(); ++i) pages_[i] = std::move(former[i]);
    } else {
      MoveToTheirPages(former);
    }
  }
  for (const PagePtr& gone : former) {
    if (gone) ReleasePage(*gone);
  }
}

// Leaves those in `wrappers` whose pages are gone.
void CVQZ_PDFDocument::MoveToTheirPages(std::vector<PagePtr>& wrappers) {
  // Matches wrappers to pages by dictionary. If A, B, C becomes D, A, C, then A moves to slot 1, C
  // stays at 2, slot 0 is left empty for D, and B remains behind. The map points into `wrappers`,
  // which must not be resized meanwhile.
  std::unordered_multimap<const CJXQPDF_Dictionary*, PagePtr*> waiting;
  for (PagePtr& wrapper : wrappers) {
    if (wrapper && wrapper->GetDict()) waiting.emplace(wrapper->GetDict(), &wrapper);
  }
  std::vector<std::shared_ptr<CPDFXFA_Page>> xfa_pages(pages_.size());
  for (int index = 0; index < std::ssize(pages_) && !waiting.empty(); ++index) {
    const auto found = waiting.find(GetDocument()->GetPage(index));
    if (found == waiting.end()) continue;
    // The move empties the caller's entry, so that a page which is still there is not released.
    pages_[index] = std::move(*found->second);
    pages_[index]->index_ = index;
    xfa_pages[index] = pages_[index]->GetXfaPage();
    waiting.erase(found);
  }
  loader_->GetXfaDocument()->RearrangePages(xfa_pages);
}

void CVQZ_PDFDocument::ReleasePage(CVQZ_PDFPage& page) {
  page.Release();
  const std::scoped_lock lock(pin_mutex_);
  pinned_pages_.erase(&page);
}

// Whoever is told that a page goes may ask for further ones.
void CVQZ_PDFDocument::ReleasePages() {
  // A wrapper made during a round still has an owner, so another round takes it. The list is
  // cleared only when no wrapper in it has one.
  while (!pages_.empty()) {
    for (const PagePtr& page : std::vector(pages_)) {
      if (page) ReleasePage(*page);
    }
    if (std::ranges::none_of(pages_, [](const PagePtr& page) { return page && page->GetOwner(); }))
      pages_.clear();
  }
}

void CVQZ_PDFDocument::PinPage(const PagePtr& page) {
  const std::scoped_lock lock(pin_mutex_);
  // Null is accepted because callers pass on what GetPage returns. A released page no longer
  // belongs here and is not pinned.
  if (!page || page->GetOwner() != this || pinned_pages_.contains(page.get())) return;
  // Loading may pin the page as well; then this load is given back.
  auto load = std::make_unique<pdf::PageLoad>(page);
  pinned_pages_.try_emplace(page.get(), std::move(load));
}

void CVQZ_PDFDocument::PinLoadedPages() {
  for (const PagePtr& page : std::vector(pages_)) {
    if (page && page->GetEnginePage()) PinPage(page);
  }
}
