/*
 * Looks up what rendering shares across a document, creating it on first use; the maps are touched
 * under the mutex alone, and results are handed out as shared pointers that outlive a replaced
 * entry.
 */
#include "pdf/render/page/doc_render_data.h"

#include "pdf/core/objects/document.h"
#include "pdf/render/page/transfer_functions.h"
#include "pdf/render/page/type3_glyph_cache.h"

std::shared_ptr<const CJXQPDF_TransferTables> CJXQPDF_DocRenderData::GetTransferTables(
    const CJXQPDF_Object& function) {
  std::unique_lock lock(mutex_);
  if (const auto known = transfer_tables_.find(&function); known != transfer_tables_.end())
    return known->second;
  lock.unlock();  // reading the function takes the document's lock
  auto tables = CJXQPDF_TransferTables::Load(function);
  lock.lock();
  // Another thread may have loaded the same function meanwhile; the later result replaces the
  // earlier. Null is stored too, so an unusable object is not read twice.
  return transfer_tables_[&function] = std::move(tables);
}

std::shared_ptr<CJXQPDF_Type3GlyphCache> CJXQPDF_DocRenderData::AcquireType3Cache(
    const std::shared_ptr<CJXQPDF_Font>& font) {
  const std::scoped_lock lock(mutex_);
  const auto known = type3_caches_.find(font.get());
  // A new font can get the address of one that has gone, so a matching key is not enough.
  if (known != type3_caches_.end() && !known->second.font.expired()) return known->second.cache;
  std::erase_if(type3_caches_, [](const auto& entry) { return entry.second.font.expired(); });
  return (type3_caches_[font.get()] = {font, std::make_shared<CJXQPDF_Type3GlyphCache>()}).cache;
}

CJXQPDF_DocRenderData& CJXQPDF_Document::GetDocRenderData() {
  const std::scoped_lock lock(GetMutex());
  if (!render_data_) render_data_ = std::make_shared<CJXQPDF_DocRenderData>();
  return *render_data_;
}
