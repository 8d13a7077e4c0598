#pragma once

// What editing has taken out of a document. Reached as `document.GetService<pdf::RemovedObjects>()`.

#include <set>
#include <vector>

#include "pdf/core/objects/object.h"

namespace pdf {

class RemovedObjects {
 public:
  explicit RemovedObjects(CJXQPDF_Document& document) : document_(document) {}

  // Annotations that have been taken off their page, and may come back. Saving leaves them out
  // (host/file_writer.cpp), though replies and the structure tree may still name them.
  void SetDetached(const CJXQPDF_Object& object, bool detached);
  bool IsDetached(const CJXQPDF_Object& object) const { return detached_.contains(&object); }

  // References to the object lead to null from now on, and it loses its number. It stays in memory for as
  // long as the document does, since lists and handles may still point to it.
  void Delete(const CJXQPDF_Object& object);

 private:
  CJXQPDF_Document& document_;
  std::set<const CJXQPDF_Object*> detached_;
  std::vector<ObjectPtr> deleted_;
};

}  // namespace pdf
