#pragma once

#include "base/work_limits.h"

namespace pdf {

// The work of a codec for the length of a scope. It is charged to the thread's budget, and counted for those
// who keep a further one.
class [[nodiscard]] DecodingWork {
 public:
  DecodingWork() = default;
  DecodingWork(const DecodingWork&) = delete;
  DecodingWork& operator=(const DecodingWork&) = delete;
  ~DecodingWork() { total_ += base::ProcessorTime() - start_; }

  // Returns the work of this thread so far.
  static int64_t Total() { return total_; }

 private:
  static inline thread_local int64_t total_ = 0;

  const base::MeasuredWork charged_;
  const int64_t start_ = base::ProcessorTime();
};

}  // namespace pdf
