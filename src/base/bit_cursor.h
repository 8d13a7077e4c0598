#pragma once

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/bytes.h"

namespace pdf {

// Reads eight bytes as one number, the first byte on top.
inline uint64_t LoadBigEndian64(const uint8_t* bytes) {
  uint64_t word;
  std::memcpy(&word, bytes, sizeof word);
  return std::endian::native == std::endian::little ? __builtin_bswap64(word) : word;
}

// The same for any place: what lies beyond the end reads as 0.
inline uint64_t LoadBigEndian64(base::ByteSpan bytes, size_t at) {
  if (at + 8 <= bytes.size()) [[likely]]
    return LoadBigEndian64(&bytes[at]);
  return at < bytes.size() ? base::BigEndian(bytes.subspan(at)) << (at + 8 - bytes.size()) * 8 : 0;
}

// Reads prefix codes: it can look ahead, and may run past the end, where all bits are 0.
class BitCursor {
 public:
  explicit BitCursor(base::ByteSpan bytes, size_t position = 0) : bytes_(bytes), position_(position) {}

  // Takes 0 to 32 bits.
  uint32_t Peek(unsigned count) const {
    return LoadBigEndian64(bytes_, position_ / 8) << position_ % 8 >> 32 >> (32 - count);
  }
  uint32_t Read(unsigned count) {
    const uint32_t value = Peek(count);
    Skip(count);
    return value;
  }
  void Skip(size_t count) { position_ += count; }
  void AlignToByte() { position_ = (position_ + 7) / 8 * 8; }

  base::ByteSpan Bytes() const { return bytes_; }
  size_t Position() const { return position_; }
  size_t BitsLeft() const { return AtEnd() ? 0 : bytes_.size() * 8 - position_; }
  bool AtEnd() const { return position_ >= bytes_.size() * 8; }
  bool IsPastEnd() const { return position_ > bytes_.size() * 8; }
  size_t BytesTouched() const { return std::min(bytes_.size(), (position_ + 7) / 8); }

 private:
  base::ByteSpan bytes_;
  size_t position_;
};

}  // namespace pdf
