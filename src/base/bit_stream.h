#pragma once

#include <cstdint>

#include "base/bytes.h"

// Reads bit fields from borrowed bytes, most significant bit first.
class CJXQ_BitStream {
 public:
  CJXQ_BitStream() = default;
  explicit CJXQ_BitStream(base::ByteSpan data) : data_(data) {}
  void Init(base::ByteSpan data) { *this = CJXQ_BitStream(data); }

  // Reads up to 32 bits. With fewer than `count` left it returns 0 and stays where it is, so loops ask
  // BitsLeft.
  uint32_t GetBits(unsigned count) {
    if (count == 0 || count > 32 || count > BitsLeft()) return 0;
    const uint64_t end = position_ + count;
    const uint64_t bytes = base::BigEndian(data_.subspan(position_ / 8, (end + 7) / 8 - position_ / 8));
    position_ = end;
    return static_cast<uint32_t>(bytes >> (-end % 8) & ((uint64_t{1} << count) - 1));
  }

  void SkipBits(uint64_t count) { position_ += count < BitsLeft() ? count : BitsLeft(); }
  void ByteAlign() { position_ = (position_ + 7) / 8 * 8; }

  uint64_t GetPosition() const { return position_; }
  uint64_t BitsLeft() const { return uint64_t{data_.size()} * 8 - position_; }
  bool IsEOF() const { return BitsLeft() == 0; }

 private:
  base::ByteSpan data_;
  uint64_t position_ = 0;
};
