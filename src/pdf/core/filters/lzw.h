#pragma once

#include <array>

#include "base/bytes.h"

namespace pdf {

// LZW as PDF and TIFF use it, for input that may come in pieces.
class LzwDecoder {
 public:
  explicit LzwDecoder(bool early_change);

  // Appends to `output` and returns how much input it took: less than all only at the end of the data,
  // or when the output has outgrown our limit.
  size_t Decode(base::ByteSpan input, base::Bytes& output);
  bool HasEnded() const { return ended_; }

 private:
  static constexpr unsigned kCodeCount = 4096;
  static constexpr unsigned kClearCode = 256;
  static constexpr unsigned kEndCode = 257;
  static constexpr unsigned kFirstFreeCode = 258;
  static constexpr unsigned kNoCode = kCodeCount;

  struct Entry {
    uint16_t prefix;
    uint16_t length;
    uint8_t first;
    uint8_t last;
  };

  unsigned CodeWidth() const;
  void TakeCode(unsigned code, base::Bytes& output);

  std::array<Entry, kCodeCount> table_;
  unsigned next_code_ = kFirstFreeCode;
  unsigned previous_code_ = kNoCode;
  uint32_t bits_ = 0;
  unsigned bit_count_ = 0;
  bool early_change_;
  bool ended_ = false;
};

}  // namespace pdf
