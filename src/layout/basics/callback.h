#pragma once

#include <span>

#include "base/pause.h"

namespace layout {

// What Start and Continue answer. Failure and success are final.
enum Status : int { kNew = 0, kToBeContinued = 1, kFailure = 4, kFinished = 5 };

struct CJXQDFLR_Rect;

// The caller's side of a running job. There is no cancelling: ask for a pause and do not continue.
class IJXQDFLR_CallBack : public IJXQ_Pause {
 public:
  bool NeedToPauseNow() override { return false; }
  // The clockwise quarter turns that make the page upright, as soon as they are known.
  virtual void Report(int /*quarter_turns*/) {}
  // Tells at the end what kinds of content the page has. See event_report.h.
  virtual void ReportEventFlags(int /*flags*/) {}

  // Handouts: with this set, the slides of each page are set apart and reported, in page space. A page that
  // shows anything else clears it.
  bool slide_mode = false;
  virtual void ReportSlideRects(std::span<const CJXQDFLR_Rect> /*slides*/) {}
};

}  // namespace layout
