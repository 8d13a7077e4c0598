#pragma once

// The owner of a document's numbered objects: those loaded from the file on demand, and those added since.
// References resolve through it. Several threads may use it at once.

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/object_number_map.h"

class CJXQPDF_IndirectObjects {
 public:
  explicit CJXQPDF_IndirectObjects(IJXQPDF_DocParser* parser = nullptr);
  CJXQPDF_IndirectObjects(const CJXQPDF_IndirectObjects&) = delete;
  CJXQPDF_IndirectObjects& operator=(const CJXQPDF_IndirectObjects&) = delete;
  ~CJXQPDF_IndirectObjects();

  // Returns null for a number that is free, unreadable, or just being loaded.
  // The context, which may be null, learns where an object lies that has to be read from the file. Of one
  // that is loaded already it learns the type. Streams are always read whole.
  CJXQPDF_Object* GetIndirectObject(uint32_t number, CJXQPDF_ParseContext* context = nullptr);
  // Returns null also for what has not been loaded yet.
  CJXQPDF_Object* GetLoadedObject(uint32_t number) const;

  // Gives the object the next free number, and returns the object.
  template <class T>
  T* AddIndirectObject(std::unique_ptr<T> object) {
    T* const added = object.get();
    Append(std::move(object));
    return added;
  }
  // Returns false, and drops the object, if one of the same or a higher generation is loaded under the
  // number.
  bool ReplaceIndirectObject(uint32_t number, pdf::ObjectPtr object);
  // After these two, an object of the file can be loaded afresh. A detached object is direct.
  void DeleteIndirectObject(uint32_t number) { DetachIndirectObject(number); }
  pdf::ObjectPtr DetachIndirectObject(uint32_t number);

  uint32_t GetLastObjNum() const;
  std::vector<uint32_t> GetLoadedObjectNumbers() const;  // ascending
  IJXQPDF_DocParser* GetParser() const { return parser_; }

  // The one lock of a document: for its objects, its parser, its page list and its caches.
  std::recursive_mutex& GetMutex() const { return mutex_; }

 protected:
  // Forgets all objects, and numbers on from the parser's last.
  void ResetObjects();

 private:
  void Append(pdf::ObjectPtr object);
  CJXQPDF_Object* Store(uint32_t number, pdf::ObjectPtr object);

  mutable std::recursive_mutex mutex_;
  IJXQPDF_DocParser* const parser_;
  pdf::ObjectNumberMap<pdf::ObjectPtr> objects_;
  uint32_t last_number_ = 0;
  base::ActivePath<uint32_t> loading_;
};
