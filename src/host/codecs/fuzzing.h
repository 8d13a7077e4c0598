#pragma once

// What the codecs' fuzzers share.

#include <algorithm>

#include "host/codecs/own_codecs.h"

namespace host {

// Reads the first rows, then goes back to the first, which must come out as before.
inline void ExerciseRows(IJXQ_HostScanlineDecoder* decoder) {
  constexpr uint64_t kMaxBytes = 1 << 20;  // more would only slow the search
  if (!decoder) return;
  const uint64_t row_size = decoder->Layout().RowSize();
  const base::Bytes first = base::ToBytes(decoder->GetScanline(0));
  for (int y = 0; y < decoder->GetHeight() && y * row_size < kMaxBytes; ++y) {
    const base::Bytes row = base::ToBytes(decoder->GetScanline(y));
    if (!row.empty() && row.size() != row_size) __builtin_trap();
  }
  decoder->GetConsumedSize();
  if (!std::ranges::equal(decoder->GetScanline(0), first)) __builtin_trap();
}

}  // namespace host
