#pragma once

// What editing has taken out of a document. Reached as `document.GetService<pdf::RemovedObjects>()`.

#include <cstdint>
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

  // The numbers of files, media, pictures and shadings that edits have given up, until something uses them
  // again. An application that writes files by its own means can leave them out; ours finds out by itself
  // what is still referred to. Objects without a number are passed over.
  void SetExcluded(const CJXQPDF_Object* object, bool excluded);
  bool IsExcluded(uint32_t number) const { return excluded_.contains(number); }
  // Notes the same of a picture with its soft mask, or a shading with its functions.
  void SetResourceExcluded(const CJXQPDF_Object& resource, bool excluded);

  // References to the object lead to null from now on, and it loses its number. It stays in memory for as
  // long as the document does, since lists and handles may still point to it.
  void Delete(const CJXQPDF_Object& object);

 private:
  CJXQPDF_Document& document_;
  std::set<const CJXQPDF_Object*> detached_;
  std::set<uint32_t> excluded_;
  std::vector<ObjectPtr> deleted_;
};

}  // namespace pdf
