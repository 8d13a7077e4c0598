/*
 * Keeps the catalog, info dictionary, page tree and caches of one document on top of its indirect
 * objects. A new document gets an empty page tree at once; one with a parser has neither catalog
 * nor pages until LoadDocument succeeds, and until then page queries answer 0, null or -1.
 * LoadDocument holds the mutex while ReloadPages locks it again, so the mutex must be recursive.
 */
#include "pdf/core/objects/document.h"

#include <algorithm>
#include <iterator>

#include "pdf/core/objects/doc_parser.h"
#include "pdf/core/objects/page_tree.h"

CJXQPDF_Document::CJXQPDF_Document() {
  root_ = AddIndirectObject(NewPdfDictionary());
  root_->SetNameFor("Type", "Catalog");
  CJXQPDF_Dictionary* pages = root_->GetOrCreateDictFor("Pages", this);
  pages->SetNameFor("Type", "Pages");
  pages->SetFor("Kids", NewPdfArray());
  ReloadPages();
}

CJXQPDF_Document::CJXQPDF_Document(IJXQPDF_DocParser& parser) : CJXQPDF_IndirectObjects(&parser) {}

CJXQPDF_Document::~CJXQPDF_Document() { ReleaseCaches(); }

void CJXQPDF_Document::ReleaseCaches() {
  // Services go one by one, each off the list before it is destroyed, so that GetService can still
  // search the rest.
  while (!services_.empty()) {
    const Service newest = std::move(services_.back());  // its destructor may ask for an older one
    services_.pop_back();
  }
  page_data_.reset();  // first: fonts that go tell the render data
  render_data_.reset();
}

void CJXQPDF_Document::Unload() {
  const std::scoped_lock lock(GetMutex());
  // The caches go before the objects that they may still point to.
  ReleaseCaches();
  pages_.reset();
  root_ = info_ = nullptr;
  identifiers_ = {};
  ResetObjects();
}

bool CJXQPDF_Document::LoadDocument() {
  const std::scoped_lock lock(GetMutex());
  const IJXQPDF_DocParser* parser = GetParser();
  // Without a parser there is nothing to read, and a document made here already has its catalog.
  if (!parser) return root_ != nullptr;

  root_ = pdf::As<CJXQPDF_Dictionary>(GetIndirectObject(parser->GetRootObjNum()));
  if (!root_) return false;
  info_ = CJXQPDF_Reference(this, parser->GetInfoObjNum()).GetDict();
  if (const CJXQPDF_Array* id = parser->GetIDArray()) identifiers_ = {id->GetStringAt(0), id->GetStringAt(1)};
  ReloadPages();
  return true;
}

void CJXQPDF_Document::ReloadPages() {
  const std::scoped_lock lock(GetMutex());
  pages_ = std::make_unique<pdf::PageTree>(*this);
}

int CJXQPDF_Document::GetPageCount() const {
  const std::scoped_lock lock(GetMutex());
  return pages_ ? pages_->GetPageCount() : 0;
}

CJXQPDF_Dictionary* CJXQPDF_Document::GetPage(int index) {
  const std::scoped_lock lock(GetMutex());
  return pages_ ? pages_->GetPage(index) : nullptr;
}

int CJXQPDF_Document::GetPageIndex(uint32_t object_number) {
  const std::scoped_lock lock(GetMutex());
  return pages_ ? pages_->GetPageIndex(object_number) : -1;
}

int64_t CJXQPDF_Document::GetFileSize() const { return GetParser() ? GetParser()->GetFileSize() : 0; }

// Without a parser there is no file that could restrict anything, so all permissions are granted.
uint32_t CJXQPDF_Document::GetUserPermissions(bool check_revision) const {
  return GetParser() ? GetParser()->GetPermissions(check_revision) : pdf::kAllPermissions;
}

bool CJXQPDF_Document::IsOwner() const { return !GetParser() || GetParser()->IsOwner(); }

// A number that does not belong to a stream gives false.
bool CJXQPDF_Document::IsFormStream(uint32_t object_number) {
  const auto* stream = pdf::As<CJXQPDF_Stream>(GetIndirectObject(object_number));
  return stream && stream->GetDict()->GetConstStringFor("Subtype") == "Form";
}
