#pragma once

// Bytes spelled in ASCII. The decoders take their input in pieces: Decode appends to `output` and returns
// how much input it took, which is less than all only at the end of the data; Finish appends an
// incomplete last group.

#include "base/bytes.h"

namespace pdf {

// What a decoder does at a byte that is no digit, no white space and no end marker.
enum class StrayBytes { Skip, EndData };

class HexDecoder {
 public:
  explicit HexDecoder(StrayBytes stray_bytes) : stray_bytes_(stray_bytes) {}

  size_t Decode(base::ByteSpan input, base::Bytes& output);
  void Finish(base::Bytes& output);
  bool HasEnded() const { return ended_; }

 private:
  StrayBytes stray_bytes_;
  int high_digit_ = -1;
  bool ended_ = false;
};

class Ascii85Decoder {
 public:
  explicit Ascii85Decoder(StrayBytes stray_bytes) : stray_bytes_(stray_bytes) {}

  size_t Decode(base::ByteSpan input, base::Bytes& output);
  void Finish(base::Bytes& output);
  bool HasEnded() const { return state_ == State::Ended; }

 private:
  enum class State { Digits, Closing, Ended };

  void EmitGroup(int byte_count, base::Bytes& output);

  StrayBytes stray_bytes_;
  State state_ = State::Digits;
  uint32_t group_ = 0;
  int digits_ = 0;
};

}  // namespace pdf
