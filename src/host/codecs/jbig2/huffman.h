#pragma once

// The Huffman tables of Annex B.

#include <array>
#include <optional>
#include <vector>

#include "base/bit_cursor.h"
#include "host/codecs/jbig2/input.h"

namespace host::jbig2 {

// Canonical codes for the numbers from 0 up.
class PrefixCode {
 public:
  // A length of 0 gives that number no code.
  explicit PrefixCode(base::ByteSpan lengths);

  uint32_t Read(pdf::BitCursor& bits) const;

 private:
  static constexpr size_t kLongestCode = 32;

  std::array<uint32_t, kLongestCode + 1> count_of_length_{};
  std::vector<uint32_t> numbers_by_code_;
};

// A prefix chooses a range, and the bits after it a value in that range.
class HuffmanTable {
 public:
  struct Line {
    uint8_t prefix_length;
    uint8_t range_bits;
  };

  // The lines' ranges follow each other from `least` on; values below and above them have a prefix each.
  struct Description {
    int64_t least;
    std::vector<Line> lines;
    uint8_t below_prefix_length = 0;
    uint8_t above_prefix_length = 0;
    uint8_t out_of_band_prefix_length = 0;
    std::optional<int64_t> least_above = std::nullopt;  // if not where the last range ends
  };

  explicit HuffmanTable(const Description& description);

  static const HuffmanTable& Standard(int number);  // B.1 to B.15
  static HuffmanTable FromSegment(ByteReader segment, Budget& budget);

  // Nothing stands for "out of band", which ends a list.
  std::optional<int64_t> Read(pdf::BitCursor& bits) const;

 private:
  struct Range {
    int64_t start;
    int8_t direction;
    uint8_t bits;
  };

  PrefixCode code_;
  std::vector<Range> ranges_;  // the code after the last one is "out of band"
};

// The code for symbol ids that a text region brings along.
PrefixCode ReadSymbolIdCode(pdf::BitCursor& bits, size_t symbol_count);

}  // namespace host::jbig2
