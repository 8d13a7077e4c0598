#pragma once

#include <cstdint>

#include "base/bytes.h"

// `count` bits (1 to 32) from a bit position on, most significant first. They must lie inside `data`.
inline uint32_t ReadSampleBits(base::ByteSpan data, uint64_t position, int count) {
  const uint64_t end = position + count;
  const uint64_t bytes = base::BigEndian(data.subspan(position / 8, (end + 7) / 8 - position / 8));
  return static_cast<uint32_t>(bytes >> (-end % 8) & ((uint64_t{1} << count) - 1));
}

namespace pdf {

// The largest value of that many bits (0 to 32).
constexpr uint32_t MaxSample(int bits) { return static_cast<uint32_t>((uint64_t{1} << bits) - 1); }

}  // namespace pdf
