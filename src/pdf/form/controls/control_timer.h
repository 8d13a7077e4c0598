#pragma once

#include <memory>
#include <optional>

class CJXQ_SystemHandler;

// Something that the application's timer wakes again and again. The timer ends with it.
class CPWL_TimerHandler {
 public:
  CPWL_TimerHandler() = default;
  CPWL_TimerHandler(const CPWL_TimerHandler&) = delete;
  CPWL_TimerHandler& operator=(const CPWL_TimerHandler&) = delete;
  virtual ~CPWL_TimerHandler() { EndTimer(); }

  virtual void TimerProc() {}
  virtual CJXQ_SystemHandler* GetSystemHandler() const = 0;

  // Replaces a timer that runs already.
  void BeginTimer(int milliseconds);
  void EndTimer();

 private:
  CJXQ_SystemHandler* timer_system_ = nullptr;  // where the timer runs
  std::optional<int> timer_;
  // A tick may wait in the application's queue until the timer has ended, and its owner has gone.
  std::shared_ptr<CPWL_TimerHandler*> running_;
};
