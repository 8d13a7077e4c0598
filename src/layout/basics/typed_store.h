#pragma once

// One object of each type asked for, made on first use: caches and services that hang on a page or a region
// without its knowing them.

#include <concepts>
#include <memory>
#include <vector>

namespace layout {

class TypedStore {
 public:
  TypedStore() = default;
  TypedStore(const TypedStore&) = delete;
  TypedStore& operator=(const TypedStore&) = delete;
  ~TypedStore() { Clear(); }

  // Makes the value from the owner, if it takes one. Its making may ask for others.
  template <class T, class Owner>
  T& Get(Owner& owner) {
    if (T* found = Find<T>()) return *found;
    std::shared_ptr<T> made;
    if constexpr (std::constructible_from<T, Owner&>) {
      made = std::make_shared<T>(owner);
    } else {
      made = std::make_shared<T>();
    }
    entries_.push_back({&kTypeTag<T>, made});
    return *made;
  }

  template <class T>
  T* Find() const {
    for (const Entry& entry : entries_) {
      if (entry.type == &kTypeTag<T>) return static_cast<T*>(entry.object.get());
    }
    return nullptr;
  }

  template <class T>
  void Forget() {
    std::erase_if(entries_, [](const Entry& entry) { return entry.type == &kTypeTag<T>; });
  }
  // The last made goes first.
  void Clear() {
    while (!entries_.empty()) entries_.pop_back();
  }

 private:
  template <class T>
  static inline char kTypeTag = 0;  // its address stands for T
  struct Entry {
    const char* type;
    std::shared_ptr<void> object;
  };

  std::vector<Entry> entries_;
};

}  // namespace layout
