#pragma once

// Timers for XFA forms, run by the host. Start, stop and deliver them on one thread.

#include <cstdint>
#include <functional>
#include <optional>

namespace xfa {

// Never reused, so stopping a timer twice cannot hit another one.
enum class TimerHandle : uint64_t {};

// The host's side; either entry may be missing.
struct HostTimers {
  std::function<int(int period_in_milliseconds, void (*procedure)(int id))> set_timer;  // answers the id
  std::function<void(int id)> kill_timer;
};

}  // namespace xfa

class AdapterTimerHandler {
 public:
  virtual ~AdapterTimerHandler() = default;
  virtual void OnTimer(xfa::TimerHandle timer) = 0;
};

// Timers belong to the thread, not to the manager that started them: they outlive it, and any other
// manager can stop them.
class CXFA_FWLAdapterTimerMgr {
 public:
  // Null stands for a document without a form-fill environment; then nothing starts or stops.
  explicit CXFA_FWLAdapterTimerMgr(const xfa::HostTimers* host) : host_(host) {}

  // The handler must live until the timer is stopped. Without `set_timer` the timer never fires.
  std::optional<xfa::TimerHandle> StartTimer(AdapterTimerHandler& handler, int period_in_milliseconds);

  // True also for a timer that is stopped already.
  bool StopTimer(xfa::TimerHandle timer);

 private:
  const xfa::HostTimers* host_;
};

// What the host calls when a timer has elapsed.
void AdapterTimerProc(int id);
