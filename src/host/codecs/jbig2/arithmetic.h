#pragma once

// The adaptive binary arithmetic coder of Annex E, and the integers of Annex A on top of it.

#include <array>
#include <bit>
#include <optional>
#include <vector>

#include "base/bytes.h"

namespace host::jbig2 {

// What has been learnt in one context: twice the row of the probability table, plus the likelier bit.
enum class Estimate : uint8_t {};
using Contexts = std::vector<Estimate>;

struct EstimateRule {
  uint16_t unlikely_share;
  Estimate after_likely;
  Estimate after_unlikely;
};

extern const std::array<EstimateRule, 94> kEstimateRules;

inline unsigned LikelyBit(Estimate estimate) { return static_cast<unsigned>(estimate) & 1; }
inline const EstimateRule& RuleOf(Estimate estimate) { return kEstimateRules[static_cast<size_t>(estimate)]; }

inline constexpr uint32_t kLeastInterval = 0x8000;

// Never runs dry: behind the data it reads what an end marker stands for.
class ArithmeticDecoder {
 public:
  explicit ArithmeticDecoder(base::ByteSpan data) : data_(data), code_(ByteAt(0) << 16) {
    TakeByte();
    code_ <<= 7;
    bits_left_ -= 7;
  }

  [[gnu::always_inline]] unsigned Decode(Estimate& estimate) {
    const EstimateRule& rule = RuleOf(estimate);
    const uint32_t share = rule.unlikely_share;
    const unsigned likely_bit = LikelyBit(estimate);
    interval_ -= share;
    bool is_likely = interval_ < share;  // the larger part always stands for the likely bit
    if (code_ >> 16 < share) {
      interval_ = share;
    } else {
      code_ -= share << 16;
      if (interval_ >= kLeastInterval) [[likely]]
        return likely_bit;
      is_likely = !is_likely;
    }
    estimate = is_likely ? rule.after_likely : rule.after_unlikely;
    do {
      if (bits_left_ == 0) TakeByte();
      interval_ <<= 1;
      code_ <<= 1;
      --bits_left_;
    } while (interval_ < kLeastInterval);
    return likely_bit ^ !is_likely;
  }

  // Takes `count` zeros of one context in a single step, if they are there and change no estimate.
  bool SkipZeros(Estimate estimate, unsigned count) {
    const uint32_t share = RuleOf(estimate).unlikely_share * count;
    if (LikelyBit(estimate) != 0 || interval_ < kLeastInterval + share || code_ >> 16 < share) return false;
    interval_ -= share;
    code_ -= share << 16;
    return true;
  }

 private:
  uint32_t ByteAt(size_t position) const { return position < data_.size() ? data_[position] : 0xFF; }

  [[gnu::always_inline]] void TakeByte() {
    bits_left_ = 8;
    if (ByteAt(position_) != 0xFF) {
      code_ += ByteAt(++position_) << 8;
    } else if (ByteAt(position_ + 1) > 0x8F) {  // a marker
      code_ += 0xFF00;
    } else {
      code_ += ByteAt(++position_) << 9;
      bits_left_ = 7;
    }
  }

  base::ByteSpan data_;
  size_t position_ = 0;
  uint32_t code_;
  uint32_t interval_ = kLeastInterval;
  int bits_left_ = 0;
};

class ArithmeticEncoder {
 public:
  void Encode(Estimate& estimate, unsigned bit);
  base::Bytes Finish();

 private:
  void PutByte();

  base::Bytes bytes_{0};  // the first only stands there to be looked back at
  uint32_t code_ = 0;
  uint32_t interval_ = kLeastInterval;
  int bits_left_ = 12;
};

using IntegerContexts = std::array<Estimate, 512>;

// Nothing stands for "out of band", which ends a list.
std::optional<int64_t> DecodeInteger(ArithmeticDecoder& decoder, IntegerContexts& contexts);

// There are as many contexts as possible ids: a power of two.
uint32_t DecodeSymbolId(ArithmeticDecoder& decoder, Contexts& contexts);

}  // namespace host::jbig2
