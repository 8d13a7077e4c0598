#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>

namespace pdf {

// A value per character code, computed on first use. Reading a known value takes no lock, so pages
// on several threads can share a font. Memory comes in blocks of 256 codes.
template <class Value, uint32_t kCodes>
class LazyTable {
 public:
  LazyTable() = default;
  LazyTable(const LazyTable&) = delete;
  LazyTable& operator=(const LazyTable&) = delete;
  ~LazyTable() { Clear(); }

  // `compute` runs without a lock: perhaps on two threads at once, and every time for a code beyond the
  // table.
  template <class Compute>
  Value Get(uint32_t code, Compute compute) const {
    if (code < kCodes) {
      const Block* block = blocks_[code / kBlockSize].load(std::memory_order_acquire);
      if (block && block->known[code % kBlockSize].load(std::memory_order_acquire)) [[likely]] {
        return block->values[code % kBlockSize];
      }
    }
    const Value value = compute();
    if (code < kCodes) Store(code, value);
    return value;
  }

  // May be called only while nobody reads: when an editor has changed the font.
  void Clear() {
    for (std::atomic<Block*>& block : blocks_) {
      if (block.load(std::memory_order_relaxed)) std::unique_ptr<Block> owned(block.exchange(nullptr));
    }
  }

 private:
  static constexpr uint32_t kBlockSize = 256;
  struct Block {
    std::array<std::atomic<bool>, kBlockSize> known{};
    std::array<Value, kBlockSize> values;
  };

  void Store(uint32_t code, const Value& value) const {
    const std::lock_guard lock(mutex_);
    std::atomic<Block*>& slot = blocks_[code / kBlockSize];
    if (!slot.load()) slot.store(std::make_unique<Block>().release());
    Block& block = *slot.load();
    if (block.known[code % kBlockSize].load()) return;  // another thread was first; it may have readers
    block.values[code % kBlockSize] = value;
    block.known[code % kBlockSize].store(true, std::memory_order_release);
  }

  mutable std::array<std::atomic<Block*>, kCodes / kBlockSize> blocks_{};
  mutable std::mutex mutex_;
};

}  // namespace pdf
