// Compiled by itself, without run-time type information: the engine's library has none for the base class.

#include "scripting/engine/array_buffers.h"

#include <atomic>
#include <cstdlib>

namespace scripting {
namespace {

// `free_` is what remains of the limit. Each block must be freed with the length it was allocated
// with, or the count drifts.
class JXQJS_ArrayBufferAllocator final : public v8::ArrayBuffer::Allocator {
 public:
  explicit JXQJS_ArrayBufferAllocator(size_t most_bytes) : free_(most_bytes) {}

  void* Allocate(size_t length) override {
    size_t free = free_;
    do {
      // Checked before subtracting, since an unsigned count would wrap. With 40 bytes left, a
      // request for 50 gets null. A failed exchange reloads `free`, and the check is repeated.
      if (length > free) return nullptr;
    } while (!free_.compare_exchange_weak(free, free - length));
    void* const data = std::calloc(length, 1);
    if (!data) free_ += length;
    return data;
  }
  void* AllocateUninitialized(size_t length) override { return Allocate(length); }
  void Free(void* data, size_t length) override {
    std::free(data);
    free_ += length;
  }

 private:
  std::atomic<size_t> free_;
};

}  // namespace

std::unique_ptr<v8::ArrayBuffer::Allocator> MakeBufferAllocator(size_t most_bytes) {
  return std::make_unique<JXQJS_ArrayBufferAllocator>(most_bytes);
}

}  // namespace scripting
