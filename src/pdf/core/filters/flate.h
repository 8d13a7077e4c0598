#pragma once

// zlib streams. Checksums are not looked at: files with wrong ones are common, and their data is good.

#include <memory>
#include <optional>

#include "services/filter_types.h"

struct z_stream_s;

namespace pdf {

// Damaged data yields what comes before the damage. Nothing if the output is beyond our limit, or
// `most_bytes`.
std::optional<Decoded> Inflate(base::ByteSpan input, size_t estimated_size, size_t most_bytes = SIZE_MAX);

// Several times faster than an Inflater, but only for a sound stream that fits into `output`.
struct InflatedSizes {
  size_t consumed;
  size_t produced;
};
std::optional<InflatedSizes> InflateAtOnce(base::ByteSpan input, base::MutableByteSpan output);

base::Bytes Deflate(base::ByteSpan input);

// A damaged stream made anew from what can be read of it. Nothing for a sound one, or if nothing can be read.
std::optional<base::Bytes> MendFlate(base::ByteSpan input);

// Inflates piece by piece.
class Inflater {
 public:
  Inflater();
  ~Inflater();

  // Takes from the front of `input` and returns how much it wrote: less than fits only if the input is
  // used up or the data has ended.
  size_t Read(base::ByteSpan& input, base::MutableByteSpan output);
  bool HasEnded() const { return ended_; }
  // Returns whether all was read, with the checksum behind it, and nothing was damaged.
  bool IsComplete() const { return is_complete_; }

 private:
  std::unique_ptr<z_stream_s> stream_;
  bool ended_ = false;
  bool is_complete_ = false;
};

}  // namespace pdf
