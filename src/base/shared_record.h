#pragma once

#include <atomic>
#include <utility>

namespace base {

// A record that many holders share until one of them changes it: copy on write. Page objects hold
// their graphic states this way. A new holder is null; T may be incomplete wherever the holder is
// neither made to hold a record nor written through.
template <class T>
class SharedRecord {
 public:
  SharedRecord() = default;
  SharedRecord(const SharedRecord& other) noexcept : counted_(other.counted_) {
    if (counted_) counted_->holders.fetch_add(1, std::memory_order_relaxed);
  }
  SharedRecord(SharedRecord&& other) noexcept : counted_(std::exchange(other.counted_, nullptr)) {}
  SharedRecord& operator=(SharedRecord other) noexcept {
    std::swap(counted_, other.counted_);
    return *this;
  }
  ~SharedRecord() { Release(); }

  bool IsNull() const { return !counted_; }
  explicit operator bool() const { return counted_; }

  // Whether both hold the very same record; contents are not compared.
  bool operator==(const SharedRecord&) const = default;

  const T* Get() const { return counted_ ? &Record() : nullptr; }
  const T* operator->() const { return &Record(); }
  const T& operator*() const { return Record(); }

  // The record for changing: a default one for a null holder, a private copy of a shared one.
  T& GetModify() {
    if (!counted_) return Emplace();
    if (counted_->holders.load(std::memory_order_acquire) > 1) return Emplace(std::as_const(Record()));
    return Record();
  }

  // Holds a new record from now on.
  template <class... Arguments>
  T& Emplace(Arguments&&... arguments) {
    Count* const fresh = new Counted(std::forward<Arguments>(arguments)...);
    Release();
    counted_ = fresh;
    return Record();
  }

  void Release() noexcept {
    Count* const old = std::exchange(counted_, nullptr);
    if (old && old->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) delete old;
  }

 private:
  struct Count {
    virtual ~Count() = default;
    std::atomic<int> holders = 1;
  };
  struct Counted final : Count {
    template <class... Arguments>
    explicit Counted(Arguments&&... arguments) : record(std::forward<Arguments>(arguments)...) {}
    T record;
  };

  T& Record() const { return static_cast<Counted*>(counted_)->record; }

  Count* counted_ = nullptr;
};

}  // namespace base
