#include "pdf/form/controls/control_timer.h"

#include "pdf/interaction/system_handler.h"

void CPWL_TimerHandler::BeginTimer(int milliseconds) {
  EndTimer();
  timer_system_ = GetSystemHandler();
  if (timer_system_) timer_ = timer_system_->SetTimer(milliseconds, [this] { TimerProc(); });
}

void CPWL_TimerHandler::EndTimer() {
  if (timer_) timer_system_->KillTimer(*timer_);
  timer_.reset();
}
