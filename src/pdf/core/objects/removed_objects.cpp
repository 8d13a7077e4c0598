#include "pdf/core/objects/removed_objects.h"

#include "pdf/core/objects/document.h"

namespace pdf {

void RemovedObjects::SetDetached(const CJXQPDF_Object& object, bool detached) {
  const std::scoped_lock lock(document_.GetMutex());
  if (detached) {
    detached_.insert(&object);
  } else {
    detached_.erase(&object);
  }
}

void RemovedObjects::Delete(const CJXQPDF_Object& object) {
  const std::scoped_lock lock(document_.GetMutex());
  const uint32_t number = object.GetObjNum();
  if (number == 0) return;
  deleted_.push_back(document_.DetachIndirectObject(number));
  // An empty place would be filled from the file again.
  document_.ReplaceIndirectObject(number, NewPdfNull());
}

}  // namespace pdf
