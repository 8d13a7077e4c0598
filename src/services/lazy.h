#pragma once

#include <atomic>
#include <memory>
#include <mutex>

namespace host {

// A service that is made when it is first asked for. Only the code that asks needs T's header.
template <class T>
class Lazy {
 public:
  T* operator->() { return &Get(); }
  T& operator*() { return Get(); }

  // `arguments` go to T's constructor, if this is the first call.
  template <class... Arguments>
  T& Get(Arguments&... arguments) {
    if (T* service = ready_.load(std::memory_order_acquire)) return *service;
    const std::lock_guard lock(mutex_);
    if (!owner_) owner_ = std::make_shared<T>(arguments...);
    ready_.store(owner_.get(), std::memory_order_release);
    return *owner_;
  }

 private:
  std::atomic<T*> ready_ = nullptr;
  std::shared_ptr<T> owner_;  // unlike unique_ptr, it can end an incomplete T
  std::mutex mutex_;
};

}  // namespace host
