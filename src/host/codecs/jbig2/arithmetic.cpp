/*
 * Builds the table of rules that the arithmetic encoder and decoder share, encodes bits with it,
 * and reads integers and symbol ids through the decoder. An estimate changes only when the
 * interval is widened again, on both sides alike, which keeps them in step. The encoder gathers
 * bits in code_ until PutByte moves a byte out, and Finish must be the last call, as it gives the
 * bytes away. The two readers choose each bit's context by the bits read before it.
 */
#include "host/codecs/jbig2/arithmetic.h"

#include <algorithm>

namespace host::jbig2 {
namespace {

struct TableRow {
  uint16_t unlikely_share;
  uint8_t after_likely;
  uint8_t after_unlikely;
  // Set where an unlikely bit also makes the other bit the likelier one.
  bool swaps_bits = false;
};

// Table E.1.
constexpr TableRow kRows[] = {
    {0x5601, 1, 1, true}, {0x3401, 2, 6},       {0x1801, 3, 9},   {0x0AC1, 4, 12},  {0x0521, 5, 29},
    {0x0221, 38, 33},     {0x5601, 7, 6, true}, {0x5401, 8, 14},  {0x4801, 9, 14},  {0x3801, 10, 14},
    {0x3001, 11, 17},     {0x2401, 12, 18},     {0x1C01, 13, 20}, {0x1601, 29, 21}, {0x5601, 15, 14, true},
    {0x5401, 16, 14},     {0x5101, 17, 15},     {0x4801, 18, 16}, {0x3801, 19, 17}, {0x3401, 20, 18},
    {0x3001, 21, 19},     {0x2801, 22, 19},     {0x2401, 23, 20}, {0x2201, 24, 21}, {0x1C01, 25, 22},
    {0x1801, 26, 23},     {0x1601, 27, 24},     {0x1401, 28, 25}, {0x1201, 29, 26}, {0x1101, 30, 27},
    {0x0AC1, 31, 28},     {0x09C1, 32, 29},     {0x08A1, 33, 30}, {0x0521, 34, 31}, {0x0441, 35, 32},
    {0x02A1, 36, 33},     {0x0221, 37, 34},     {0x0141, 38, 35}, {0x0111, 39, 36}, {0x0085, 40, 37},
    {0x0049, 41, 38},     {0x0025, 42, 39},     {0x0015, 43, 40}, {0x0009, 44, 41}, {0x0005, 45, 42},
    {0x0001, 45, 43},     {0x5601, 46, 46}};

}  // namespace

constexpr std::array<EstimateRule, 94> kEstimateRules = [] {
  std::array<EstimateRule, 94> rules{};
  for (size_t i = 0; i < rules.size(); ++i) {
    const TableRow& row = kRows[i / 2];
    const unsigned likely_bit = i % 2;
    // Rule 1 is row 0 with likely bit 1: a likely bit leads to 2 * 1 + 1 = 3, an unlikely one to 2
    // * 1 + (1 ^ 1) = 2, which is row 1 with likely bit 0.
    rules[i] = {row.unlikely_share, static_cast<Estimate>(2 * row.after_likely + likely_bit),
                static_cast<Estimate>(2 * row.after_unlikely + (likely_bit ^ row.swaps_bits))};
  }
  return rules;
}();

void ArithmeticEncoder::Encode(Estimate& estimate, unsigned bit) {
  const EstimateRule& rule = RuleOf(estimate);
  const bool is_likely = bit == LikelyBit(estimate);
  interval_ -= rule.unlikely_share;
  // The larger part goes to the likely bit. At the start 0x8000 - 0x5601 leaves 0x29FF, less than
  // the share, so here the likely bit gets the 0x5601.
  if (is_likely == (interval_ < rule.unlikely_share)) {
    interval_ = rule.unlikely_share;
  } else {
    code_ += rule.unlikely_share;
    if (interval_ >= kLeastInterval) return;
  }
  estimate = is_likely ? rule.after_likely : rule.after_unlikely;
  do {
    interval_ <<= 1;
    code_ <<= 1;
    if (--bits_left_ == 0) PutByte();
  } while (interval_ < kLeastInterval);
}

// A byte after 0xFF holds only seven bits, which leaves room for a carry.
void ArithmeticEncoder::PutByte() {
  constexpr uint32_t kCarry = 1 << 27;
  // The carry goes into the byte before. That one is not 0xFF, so it cannot overflow in turn.
  if (bytes_.back() != 0xFF && code_ >= kCarry) {
    ++bytes_.back();
    code_ -= kCarry;
  }
  // Looked up after the carry, which may just have made that byte 0xFF.
  bits_left_ = bytes_.back() == 0xFF ? 7 : 8;
  const int kept_bits = 27 - bits_left_;
  bytes_.push_back(code_ >> kept_bits);
  code_ &= (1 << kept_bits) - 1;
}

base::Bytes ArithmeticEncoder::Finish() {
  const uint32_t end = code_ + interval_;
  // Picks a value inside the final interval that ends in as many ones as possible; if filling 16
  // bits overshoots, one step of 0x8000 back is enough.
  code_ |= 0xFFFF;
  if (code_ >= end) code_ -= kLeastInterval;
  for (int i = 0; i < 2; ++i) {
    code_ <<= bits_left_;
    PutByte();
  }
  // The data ends with the marker 0xFF 0xAC; a last byte of 0xFF already serves as its first half.
  if (bytes_.back() != 0xFF) bytes_.push_back(0xFF);
  bytes_.push_back(0xAC);
  bytes_.erase(bytes_.begin());
  return std::move(bytes_);
}

std::optional<int64_t> DecodeInteger(ArithmeticDecoder& decoder, IntegerContexts& contexts) {
  unsigned history = 1;
  const auto next_bit = [&] {
    const unsigned bit = decoder.Decode(contexts[history]);
    // Up to 255 the leading 1 marks how many bits were read; from then on the last eight bits
    // stay, with 256 set, so the index remains below 512.
    history = history < 256 ? history << 1 | bit : ((history << 1 | bit) & 511) | 256;
    return bit;
  };

  // Each further 1 chooses the next, wider range of magnitudes.
  constexpr int kRangeBits[] = {2, 4, 6, 8, 12, 32};
  const bool is_negative = next_bit();
  int64_t least = 0;
  size_t range = 0;
  while (range + 1 < std::size(kRangeBits) && next_bit()) least += int64_t{1} << kRangeBits[range++];
  int64_t offset = 0;
  // The bits 0, 1, 0 and then 0101 mean positive, second range, offset 5: 4 + 5 = 9.
  for (int i = 0; i < kRangeBits[range]; ++i) offset = offset << 1 | next_bit();

  const int64_t magnitude = least + offset;
  // Minus zero is no number, so it is free to serve as the sign for "out of band".
  if (is_negative && magnitude == 0) return std::nullopt;
  return is_negative ? -magnitude : magnitude;
}

uint32_t DecodeSymbolId(ArithmeticDecoder& decoder, Contexts& contexts) {
  // With 8 contexts, the bits 1, 0, 1 take history from 1 to 3, 6 and 13, and 13 - 8 = 5. A single
  // context reads no bit and gives 0.
  size_t history = 1;
  while (history < contexts.size()) history = history << 1 | decoder.Decode(contexts[history]);
  return history - contexts.size();
}

}  // namespace host::jbig2
