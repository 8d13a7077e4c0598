#pragma once

#include "base/pause.h"

namespace test {

// Says yes to every question, and counts them.
class AlwaysPause final : public IJXQ_Pause {
 public:
  bool NeedToPauseNow() override {
    ++questions;
    return true;
  }

  int questions = 0;
};

}  // namespace test
