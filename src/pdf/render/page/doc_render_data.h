#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "pdf/core/objects/fwd.h"
#include "pdf/render/page/fwd.h"

class CJXQPDF_Font;

// What rendering keeps for as long as the document is open. Any thread may use it.
class CJXQPDF_DocRenderData {
 public:
  // Returns null if the object is no transfer function.
  std::shared_ptr<const CJXQPDF_TransferTables> GetTransferTables(const CJXQPDF_Object& function);

  // The cache is forgotten some time after its font has gone.
  std::shared_ptr<CJXQPDF_Type3GlyphCache> AcquireType3Cache(const std::shared_ptr<CJXQPDF_Font>& font);

 private:
  struct Type3Entry {
    std::weak_ptr<CJXQPDF_Font> font;
    std::shared_ptr<CJXQPDF_Type3GlyphCache> cache;
  };

  std::mutex mutex_;
  std::unordered_map<const CJXQPDF_Object*, std::shared_ptr<const CJXQPDF_TransferTables>> transfer_tables_;
  std::unordered_map<const CJXQPDF_Font*, Type3Entry> type3_caches_;
};
