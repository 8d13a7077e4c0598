#include "base/pause.h"

#include "base/clock_and_ids.h"

void CJX_Pause::SetTimeout(int milliseconds) { deadline_ = GetMillisecondClock() + milliseconds; }

bool CJX_Pause::NeedToPauseNow() { return GetMillisecondClock() >= deadline_; }
