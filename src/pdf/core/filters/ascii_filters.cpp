/*
 * Turns hexadecimal and base-85 text back into bytes, piece by piece. Both decoders keep an
 * unfinished group between calls of Decode, so a group may be split over two pieces. Finish pads
 * what is left and belongs after the last piece.
 */
#include "pdf/core/filters/ascii_filters.h"

#include "base/ascii.h"

namespace pdf {
namespace {

constexpr uint32_t kBase = 85;
constexpr int kDigitsPerGroup = 5;

bool IsWhiteSpace(uint8_t byte) { return byte == 0 || base::IsAsciiSpace(byte); }

}  // namespace

size_t HexDecoder::Decode(base::ByteSpan input, base::Bytes& output) {
  size_t position = 0;
  while (!ended_ && position < input.size()) {
    const uint8_t byte = input[position++];
    const int digit = base::HexDigitValue(byte);
    if (digit < 0) {
      // The byte that ends the data has been counted in `position` already, so the caller sees it
      // as consumed.
      ended_ = byte == '>' || (stray_bytes_ == StrayBytes::EndData && !IsWhiteSpace(byte));
    } else if (high_digit_ < 0) {
      high_digit_ = digit;
    } else {
      output.push_back(high_digit_ << 4 | digit);
      high_digit_ = -1;
    }
  }
  return position;
}

void HexDecoder::Finish(base::Bytes& output) {
  if (high_digit_ >= 0) output.push_back(high_digit_ << 4);
  high_digit_ = -1;
}

size_t Ascii85Decoder::Decode(base::ByteSpan input, base::Bytes& output) {
  size_t position = 0;
  while (state_ == State::Digits && position < input.size()) {
    const uint8_t byte = input[position++];
    if (byte >= '!' && byte <= 'u') {
      group_ = group_ * kBase + (byte - '!');
      if (++digits_ == kDigitsPerGroup) EmitGroup(4, output);
    } else if (byte == 'z') {
      // Digits of an unfinished group before the z are dropped.
      group_ = 0;
      EmitGroup(4, output);
    } else if (byte == '~' || (stray_bytes_ == StrayBytes::EndData && !IsWhiteSpace(byte))) {
      state_ = State::Closing;
    }
  }
  while (state_ == State::Closing && position < input.size()) {
    // Under EndData a byte other than '>' ends the data and stays unconsumed; under Skip the
    // search for '>' goes on, into the next piece if need be.
    const bool is_marker = input[position] == '>';
    if (is_marker || stray_bytes_ == StrayBytes::EndData) state_ = State::Ended;
    if (is_marker || stray_bytes_ == StrayBytes::Skip) ++position;
  }
  return position;
}

void Ascii85Decoder::Finish(base::Bytes& output) {
  // n digits give n - 1 bytes, and none give none. "5l" is 20 * 85 + 75 = 1775, which three digits
  // of 84 pad to 0x41028C2F, so the byte is 'A'; padding with zeros would yield 0x40.
  const int byte_count = digits_ - 1;
  for (; digits_ < kDigitsPerGroup; ++digits_) group_ = group_ * kBase + (kBase - 1);
  EmitGroup(byte_count, output);
}

void Ascii85Decoder::EmitGroup(int byte_count, base::Bytes& output) {
  for (int i = 0; i < byte_count; ++i) output.push_back(group_ >> (24 - 8 * i));
  group_ = 0;
  digits_ = 0;
}

}  // namespace pdf
