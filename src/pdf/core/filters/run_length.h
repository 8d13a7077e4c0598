#pragma once

#include "base/bytes.h"
#include "base/limits.h"

namespace pdf {

// Run-length data, for input that may come in pieces.
class RunLengthDecoder {
 public:
  // Appends to `output` and returns how much input it took: less than all only at the end of the data,
  // or once `output` has at least `enough` bytes.
  size_t Decode(base::ByteSpan input, base::Bytes& output,
                size_t enough = base::limits::kMaxDecodedStreamBytes);
  // Completes a run that was cut short with zeros.
  void Finish(base::Bytes& output);
  bool HasEnded() const { return ended_; }

 private:
  size_t missing_ = 0;  // bytes of the present run
  bool repeats_ = false;
  bool ended_ = false;
};

}  // namespace pdf
