#pragma once

#include "base/pause.h"

namespace layout {

// What Start and Continue answer. Failure and success are final.
enum Status : int { kNew = 0, kToBeContinued = 1, kFailure = 4, kFinished = 5 };

// The caller's side of a running job. There is no cancelling: ask for a pause and do not continue.
class IJXQDFLR_CallBack : public IJXQ_Pause {
 public:
  bool NeedToPauseNow() override { return false; }
  // The clockwise quarter turns that make the page upright, as soon as they are known.
  virtual void Report(int /*quarter_turns*/) {}
  // At the end: what kinds of content the page has. See event_report.h.
  virtual void ReportEventFlags(int /*flags*/) {}
};

}  // namespace layout
