#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace pdf {

// A T for every object number, found by direct indexing. Room is taken in small blocks when first written,
// so a few scattered numbers cost little. References to entries stay valid.
template <class T>
class ObjectNumberMap {
 public:
  // Returns null, or an entry that may still be T{}.
  T* Find(uint32_t number) const {
    const size_t block = number / kBlockSize;
    return block < blocks_.size() && blocks_[block] ? &(*blocks_[block])[number % kBlockSize] : nullptr;
  }

  T& operator[](uint32_t number) {
    const size_t block = number / kBlockSize;
    if (block >= blocks_.size()) blocks_.resize(block + 1);
    if (!blocks_[block]) blocks_[block] = std::make_unique<Block>();
    return (*blocks_[block])[number % kBlockSize];
  }

  // The numbers whose entries convert to true, ascending.
  std::vector<uint32_t> UsedNumbers() const {
    std::vector<uint32_t> numbers;
    for (uint32_t block = 0; block < blocks_.size(); ++block) {
      if (!blocks_[block]) continue;
      for (uint32_t i = 0; i < kBlockSize; ++i) {
        if ((*blocks_[block])[i]) numbers.push_back(block * kBlockSize + i);
      }
    }
    return numbers;
  }

 private:
  static constexpr uint32_t kBlockSize = 128;
  using Block = std::array<T, kBlockSize>;

  std::vector<std::unique_ptr<Block>> blocks_;
};

}  // namespace pdf
