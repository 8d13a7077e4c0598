#pragma once

// Shared ownership within one page job. The counts are not atomic: a job stays on its thread.

#include <memory>
#include <utility>

namespace layout {

// Base of objects that carry their own count, so that a plain reference can be turned back into a counted
// one.
template <class T>
class CJXQDFLR_RefCounted {
 public:
  CJXQDFLR_RefCounted(const CJXQDFLR_RefCounted&) = delete;
  CJXQDFLR_RefCounted& operator=(const CJXQDFLR_RefCounted&) = delete;

 protected:
  CJXQDFLR_RefCounted() = default;
  ~CJXQDFLR_RefCounted() = default;

 private:
  template <class>
  friend class CJXQDFLR_RefCountRef;

  void Retain() const { ++count_; }
  // This is not inlined: in every holder it would be a copy of T's destructor.
  [[gnu::noinline]] void Release() const {
    if (--count_ == 0) delete static_cast<const T*>(this);
  }

  mutable int count_ = 0;
};

template <class T>
class CJXQDFLR_RefCountRef {
 public:
  CJXQDFLR_RefCountRef() = default;
  CJXQDFLR_RefCountRef(std::nullptr_t) {}
  // The target comes from MakeCounted.
  explicit CJXQDFLR_RefCountRef(T* target) : target_(target) {
    if (target_) target_->Retain();
  }
  CJXQDFLR_RefCountRef(const CJXQDFLR_RefCountRef& other) : CJXQDFLR_RefCountRef(other.target_) {}
  CJXQDFLR_RefCountRef(CJXQDFLR_RefCountRef&& other) noexcept
      : target_(std::exchange(other.target_, nullptr)) {}
  template <std::derived_from<T> Derived>
  CJXQDFLR_RefCountRef(const CJXQDFLR_RefCountRef<Derived>& other) : CJXQDFLR_RefCountRef(other.Get()) {}
  ~CJXQDFLR_RefCountRef() {
    if (target_) target_->Release();
  }

  CJXQDFLR_RefCountRef& operator=(CJXQDFLR_RefCountRef other) noexcept {
    std::swap(target_, other.target_);
    return *this;
  }

  bool operator==(const CJXQDFLR_RefCountRef&) const = default;
  explicit operator bool() const { return target_; }
  T* Get() const { return target_; }
  T* operator->() const { return target_; }
  T& operator*() const { return *target_; }

 private:
  T* target_ = nullptr;
};

template <class T, class... Arguments>
CJXQDFLR_RefCountRef<T> MakeCounted(Arguments&&... arguments) {
  return CJXQDFLR_RefCountRef<T>(new T(std::forward<Arguments>(arguments)...));
}

// For objects without a count of their own.
template <class T>
using CJXQDFLR_SharedPointer = std::shared_ptr<T>;
template <class T>
using CJXQDFLR_WeakPointer = std::weak_ptr<T>;

}  // namespace layout
