#include "pdf/form/controls/control_timer.h"

#include "pdf/interaction/system_handler.h"

void CPWL_TimerHandler::BeginTimer(int milliseconds) {
  EndTimer();
  timer_system_ = GetSystemHandler();
  if (!timer_system_) return;
  running_ = std::make_shared<CPWL_TimerHandler*>(this);
  timer_ = timer_system_->SetTimer(milliseconds, [running = std::weak_ptr(running_)] {
    if (const auto handler = running.lock()) (*handler)->TimerProc();
  });
}

void CPWL_TimerHandler::EndTimer() {
  if (timer_) timer_system_->KillTimer(*timer_);
  timer_.reset();
  running_.reset();
}
