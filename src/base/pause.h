#pragma once

#include <atomic>
#include <cstdint>
#include <limits>

// Asked between the steps of long work. On "yes" the work returns, and goes on where it was when
// it is continued.
class IJXQ_Pause {
 public:
  virtual ~IJXQ_Pause() = default;
  virtual bool NeedToPauseNow() = 0;
};

using IJX_Pause = IJXQ_Pause;

// Asks for a pause once its time is up; never before a time is set. Any thread may use it.
class CJX_Pause final : public IJXQ_Pause {
 public:
  void SetTimeout(int milliseconds);  // counted from now
  bool NeedToPauseNow() override;

 private:
  std::atomic<int64_t> deadline_ = std::numeric_limits<int64_t>::max();
};

namespace base {

inline bool ShouldPause(IJXQ_Pause* pause) { return pause && pause->NeedToPauseNow(); }

}  // namespace base
