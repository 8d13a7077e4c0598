/*
 * Records what editing removes in three ways: detached objects by address, excluded ones by
 * number, and deleted ones by taking over their ownership. Changes are made under the document's
 * mutex, which must allow the same thread to lock it again, because SetResourceExcluded() holds it
 * while calling SetExcluded().
 */
#include "pdf/core/objects/removed_objects.h"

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

void RemovedObjects::SetDetached(const CJXQPDF_Object& object, bool detached) {
  const std::scoped_lock lock(document_.GetMutex());
  SetMember(detached_, &object, detached);
}

void RemovedObjects::SetExcluded(const CJXQPDF_Object* object, bool excluded) {
  const std::scoped_lock lock(document_.GetMutex());
  if (object && object->GetObjNum() != 0) SetMember(excluded_, object->GetObjNum(), excluded);
}

void RemovedObjects::SetResourceExcluded(const CJXQPDF_Object& resource, bool excluded) {
  const std::scoped_lock lock(document_.GetMutex());
  if (!excluded && excluded_.empty()) return;  // without loading anything
  SetExcluded(&resource, excluded);
  const CJXQPDF_Dictionary* const dictionary = resource.GetDict();
  if (!dictionary) return;
  SetExcluded(dictionary->GetStreamFor("SMask"), excluded);
  const CJXQPDF_Object* const function = dictionary->GetDirectObjectFor("Function");
  SetExcluded(function, excluded);
  // A function may be put together from others listed under "Functions". These are noted too, one
  // level deep.
  const CJXQPDF_Dictionary* const stitching = function ? function->GetDict() : nullptr;
  const CJXQPDF_Array* const parts = stitching ? stitching->GetArrayFor("Functions") : nullptr;
  for (size_t i = 0; parts && i < parts->size(); ++i) SetExcluded(parts->GetDirectObjectAt(i), excluded);
}

void RemovedObjects::Delete(const CJXQPDF_Object& object) {
  const std::scoped_lock lock(document_.GetMutex());
  // Read first, because detaching takes the number away and the null below still needs it.
  const uint32_t number = object.GetObjNum();
  if (number == 0) return;
  // Keeping the detached object here is what leaves pointers to it valid.
  deleted_.push_back(document_.DetachIndirectObject(number));
  // An empty place would be filled from the file again.
  document_.ReplaceIndirectObject(number, NewPdfNull());
}

}  // namespace pdf
