/*
 * Decodes LZW by collecting input bits until a whole code is there and then writing the string it
 * stands for. Each code after the first also adds an entry, the previous string plus one byte, and
 * the number of entries sets the width of the next code. All state is kept between calls, so a
 * code may be split between two inputs.
 */
#include "pdf/core/filters/lzw.h"

#include <algorithm>
#include <bit>

#include "base/limits.h"

namespace pdf {

LzwDecoder::LzwDecoder(bool early_change) : early_change_(early_change) {
  // Only the single bytes need entries at the start; the others are written before they are read.
  for (unsigned code = 0; code < kClearCode; ++code) {
    const auto byte = static_cast<uint8_t>(code);
    table_[code] = {.prefix = 0, .length = 1, .first = byte, .last = byte};
  }
}

size_t LzwDecoder::Decode(base::ByteSpan input, base::Bytes& output) {
  size_t position = 0;
  while (!ended_ && position < input.size() && output.size() <= base::limits::kMaxDecodedStreamBytes) {
    bits_ = bits_ << 8 | input[position++];
    bit_count_ += 8;
    const unsigned width = CodeWidth();
    // One byte completes at most one code, as codes have 9 bits or more. At most 7 bits are left
    // after a code, so 32 bits suffice and old ones may fall off the top.
    if (bit_count_ < width) continue;
    bit_count_ -= width;
    TakeCode(bits_ >> bit_count_ & ((1u << width) - 1), output);
  }
  return position;
}

unsigned LzwDecoder::CodeWidth() const {
  // With early change the width becomes 10 bits at next_code_ 511, without it at 512. The cap
  // keeps it at 12 once the table is full.
  return std::bit_width(std::min(next_code_ + early_change_, kCodeCount - 1));
}

void LzwDecoder::TakeCode(unsigned code, base::Bytes& output) {
  if (code == kClearCode) {
    next_code_ = kFirstFreeCode;
    previous_code_ = kNoCode;
    return;
  }
  // Right after a clear only single bytes make sense, so a higher code ends the data.
  if (code == kEndCode || (code > kEndCode && previous_code_ == kNoCode)) {
    ended_ = true;
    return;
  }

  if (previous_code_ != kNoCode && next_code_ < kCodeCount) {
    // A code that is not in the table yet can only mean the entry that it brings about.
    code = std::min(code, next_code_);
    const Entry& previous = table_[previous_code_];
    // If the code is the new entry itself, its last byte equals its first: after "ab" it means
    // "aba".
    table_[next_code_] = {.prefix = static_cast<uint16_t>(previous_code_),
                          .length = static_cast<uint16_t>(previous.length + 1),
                          .first = previous.first,
                          .last = code == next_code_ ? previous.first : table_[code].first};
    ++next_code_;
  }
  previous_code_ = code;

  const size_t start = output.size();
  output.resize(start + table_[code].length);
  // The prefixes lead from the last byte to the first, so the string is filled from its end.
  for (uint8_t *first = &output[start], *at = first + table_[code].length; at != first;) {
    *--at = table_[code].last;
    code = table_[code].prefix;
  }
}

}  // namespace pdf
