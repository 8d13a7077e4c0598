/*
 * Expands run-length data piece by piece; the state of the current run lives in members, so a run
 * may be split between calls.
 */
#include "pdf/core/filters/run_length.h"

#include <algorithm>
#include <utility>

namespace pdf {

size_t RunLengthDecoder::Decode(base::ByteSpan input, base::Bytes& output, size_t enough) {
  constexpr uint8_t kEndMarker = 128;
  size_t position = 0;
  while (!ended_ && position < input.size() && output.size() < enough) {
    if (missing_ == 0) {
      const uint8_t header = input[position++];
      ended_ = header == kEndMarker;
      repeats_ = header > kEndMarker;
      // Header 2 announces 3 literal bytes, header 254 announces 3 copies of the next byte.
      if (!ended_) missing_ = repeats_ ? 257 - header : header + 1;
    } else if (repeats_) {
      // A run is written whole, so `output` may pass `enough` by up to 127 bytes.
      output.insert(output.end(), std::exchange(missing_, 0), input[position++]);
    } else {
      const size_t count = std::min(missing_, input.size() - position);
      base::Append(output, input.subspan(position, count));
      position += count;
      missing_ -= count;
    }
  }
  return position;
}

void RunLengthDecoder::Finish(base::Bytes& output) {
  output.resize(output.size() + std::exchange(missing_, 0));
}

}  // namespace pdf
