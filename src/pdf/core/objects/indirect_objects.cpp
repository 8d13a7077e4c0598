/*
 * Maps numbers to owned objects and asks the parser for those not there yet. Objects enter through
 * Store, which keeps an object's own number, its place in the map and the highest number in step.
 * The lock is recursive because methods call one another while holding it, and the parser is
 * handed this object during a load.
 */
#include "pdf/core/objects/indirect_objects.h"

#include <algorithm>
#include <new>

#include "base/limits.h"
#include "pdf/core/objects/doc_parser.h"

CJXQPDF_IndirectObjects::CJXQPDF_IndirectObjects(IJXQPDF_DocParser* parser) : parser_(parser) {
  ResetObjects();
}

CJXQPDF_IndirectObjects::~CJXQPDF_IndirectObjects() = default;

CJXQPDF_Object* CJXQPDF_IndirectObjects::GetIndirectObject(uint32_t number, CJXQPDF_ParseContext* context) {
  const std::scoped_lock lock(mutex_);
  // A detached object leaves an empty entry behind, which counts as not loaded.
  if (const pdf::ObjectPtr* loaded = objects_.Find(number); loaded && *loaded) {
    if (context) context->type = (*loaded)->GetType();
    return loaded->get();
  }
  if (number == 0 || !parser_) return nullptr;

  // Refuses a number whose load is already under way, as when an object needs itself to be read,
  // and loads nested too deeply. The guard must live until parsing is over.
  const auto load = loading_.Enter(number, base::limits::kMaxNestedLoads);
  if (!load) return nullptr;
  if (context) context->no_stream = false;  // the dictionary would take the stream's place for good
  try {
    pdf::ObjectPtr object = parser_->ParseIndirectObject(*this, number, context);
    return object ? Store(number, std::move(object)) : nullptr;
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

CJXQPDF_Object* CJXQPDF_IndirectObjects::GetLoadedObject(uint32_t number) const {
  const std::scoped_lock lock(mutex_);
  const pdf::ObjectPtr* loaded = objects_.Find(number);
  return loaded ? loaded->get() : nullptr;
}

void CJXQPDF_IndirectObjects::Append(pdf::ObjectPtr object) {
  if (!object) return;
  const std::scoped_lock lock(mutex_);
  // Only added objects are marked here; those loaded or replaced are stored unmarked.
  Store(last_number_ + 1, std::move(object))->MarkChanged();
}

bool CJXQPDF_IndirectObjects::ReplaceIndirectObject(uint32_t number, pdf::ObjectPtr object) {
  if (number == 0 || !object) return false;
  const std::scoped_lock lock(mutex_);
  const CJXQPDF_Object* present = GetLoadedObject(number);
  // With generation 0 loaded, another 0 is dropped and a 1 gets in. Replacing destroys the old
  // object, so pointers to it must not be used afterwards.
  if (present && present->GetGenNum() >= object->GetGenNum()) return false;
  Store(number, std::move(object));
  return true;
}

pdf::ObjectPtr CJXQPDF_IndirectObjects::DetachIndirectObject(uint32_t number) {
  const std::scoped_lock lock(mutex_);
  if (!GetLoadedObject(number)) return nullptr;
  if (parser_) parser_->ReleaseObjectStream(number);
  // The highest number stays as it is, so Append does not hand this number out again.
  pdf::ObjectPtr object = std::move(objects_[number]);
  object->object_number_ = 0;
  return object;
}

uint32_t CJXQPDF_IndirectObjects::GetLastObjNum() const {
  const std::scoped_lock lock(mutex_);
  return last_number_;
}

std::vector<uint32_t> CJXQPDF_IndirectObjects::GetLoadedObjectNumbers() const {
  const std::scoped_lock lock(mutex_);
  return objects_.UsedNumbers();
}

void CJXQPDF_IndirectObjects::ResetObjects() {
  const std::scoped_lock lock(mutex_);
  objects_ = {};
  last_number_ = parser_ ? parser_->GetLastObjNum() : 0;
}

CJXQPDF_Object* CJXQPDF_IndirectObjects::Store(uint32_t number, pdf::ObjectPtr object) {
  object->object_number_ = number;
  last_number_ = std::max(last_number_, number);
  return (objects_[number] = std::move(object)).get();
}
