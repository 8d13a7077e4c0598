/*
 * Records which objects are excluded, by number, and which are detached, by address, and takes
 * deleted ones out of the document. Each change is made under the document's mutex.
 */
#include "pdf/api/removed_objects.h"

#include "pdf/core/objects/document.h"

namespace pdf {
namespace {

template <class T>
void SetMember(std::set<T>& set, const T& value, bool is_member) {
  if (is_member) {
    set.insert(value);
  } else {
    set.erase(value);
  }
}

}  // namespace

void RemovedObjects::SetExcluded(const CJXQPDF_Object* object, bool excluded) {
  const std::scoped_lock lock(document_.GetMutex());
  // Number 0 marks a direct object, which a set of numbers could not tell from others.
  if (object && object->GetObjNum() != 0) SetMember(excluded_, object->GetObjNum(), excluded);
}

void RemovedObjects::SetDetached(const CJXQPDF_Object& object, bool detached) {
  const std::scoped_lock lock(document_.GetMutex());
  SetMember(detached_, &object, detached);
}

void RemovedObjects::Delete(const CJXQPDF_Object& object) {
  const std::scoped_lock lock(document_.GetMutex());
  const uint32_t number = object.GetObjNum();
  if (number == 0) return;
  // What the document gives up is kept here rather than dropped.
  deleted_.push_back(document_.DetachIndirectObject(number));
  // An empty place would be filled from the file again.
  document_.ReplaceIndirectObject(number, NewPdfNull());
}

}  // namespace pdf
