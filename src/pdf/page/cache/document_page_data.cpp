// Gives a document its cache of fonts, images and colour spaces.

#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"

CJXQPDF_DocPageData& CJXQPDF_Document::GetDocPageData() {
  const std::scoped_lock lock(GetMutex());
  if (!page_data_) page_data_ = std::make_shared<CJXQPDF_DocPageData>(*this);
  return *page_data_;
}
