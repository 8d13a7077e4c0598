#pragma once

#include <cstddef>

#include "pdf/page/cache/document_resource_cache.h"

namespace layout {

// Keeps a walk through the whole document from leaving the resources of every page in its cache. It remembers
// the moment of its making, and on request drops what has been loaded since and is held by nobody.
class CJXQDFLR_DocDataRevert {
 public:
  explicit CJXQDFLR_DocDataRevert(CJXQPDF_Document& document) { SetDocument(document); }

  void SetDocument(CJXQPDF_Document& document);  // and remembers anew

  // Does nothing, and returns false, unless more than `threshold` objects have been loaded since.
  bool Revert(size_t threshold);
  // The same, unless the document keeps more than `threshold` fonts.
  bool RevertCaches(int threshold);

 private:
  CJXQPDF_Document* document_;
  size_t loaded_objects_;
  CJXQPDF_DocPageData::Moment moment_;
};

}  // namespace layout
