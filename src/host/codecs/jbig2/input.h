#pragma once

// What all parts of the JBIG2 decoder (ITU-T T.88) share: how they read, fail and count their work.

#include <cstdint>

#include "base/bytes.h"

namespace host::jbig2 {

// Thrown wherever the data proves unusable; caught where the decoder is entered.
struct BadData {};

inline void Require(bool condition) {
  if (!condition) [[unlikely]]
    throw BadData();
}

// The fields of headers.
class ByteReader {
 public:
  explicit ByteReader(base::ByteSpan bytes) : rest_(bytes) {}

  base::ByteSpan Take(size_t count) {
    Require(count <= rest_.size());
    const base::ByteSpan taken = rest_.first(count);
    rest_ = rest_.subspan(count);
    return taken;
  }
  uint32_t Unsigned(size_t size) { return base::BigEndian(Take(size)); }
  int8_t Signed8() { return static_cast<int8_t>(Unsigned(1)); }
  int32_t Signed32() { return static_cast<int32_t>(Unsigned(4)); }
  base::ByteSpan Rest() const { return rest_; }

 private:
  base::ByteSpan rest_;
};

// A word of flags, whose fields are taken in their order from the lowest bit up.
class Flags {
 public:
  explicit Flags(uint32_t word) : word_(word) {}

  unsigned Take(unsigned bits) {
    const unsigned field = word_ & ((1u << bits) - 1);
    word_ >>= bits;
    return field;
  }
  bool TakeBit() { return Take(1); }

 private:
  uint32_t word_;
};

// Arithmetic coding can spell any amount of work in a few bytes.
class Budget {
 public:
  explicit Budget(uint64_t image_pixels);

  void SpendWork(uint64_t pixels) { Spend(work_, pixels); }
  void SpendMemory(uint64_t bytes) { Spend(memory_, bytes); }

 private:
  static void Spend(uint64_t& left, uint64_t amount) {
    Require(amount <= left);
    left -= amount;
  }

  uint64_t work_;
  uint64_t memory_;
};

}  // namespace host::jbig2
