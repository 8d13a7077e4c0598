#include "scripting/engine/run_limits.h"

#include <time.h>

#include <algorithm>
#include <chrono>
#include <utility>

namespace scripting {
namespace {

// A second after it was told to end, a script can only be in an operation that can't be interrupted.
constexpr double kSecondsToEnd = 1;

double ReadClock(clockid_t clock) {
  timespec time = {};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

}  // namespace

RunLimits::RunLimits(v8::Isolate* isolate, TimeLimits seconds, std::function<void()> on_stuck)
    : isolate_(isolate), seconds_(seconds), on_stuck_(std::move(on_stuck)) {
  isolate->AddNearHeapLimitCallback(&OnNearHeapLimit, this);
}

RunLimits::~RunLimits() {
  {
    const std::lock_guard lock(mutex_);
    is_over_ = true;
  }
  changed_.notify_one();
  if (watcher_.joinable()) watcher_.join();
  isolate_->RemoveNearHeapLimitCallback(&OnNearHeapLimit, 0);
}

void RunLimits::Drop(std::unique_ptr<RunLimits> limits) {
  if (limits->AreWatched()) return;
  // By the locks, the thread that is not here still waits, so they can't be destroyed.
  RunLimits* const kept = limits.release();
  kept->isolate_->RemoveNearHeapLimitCallback(&OnNearHeapLimit, 0);
}

void RunLimits::Begin(uint64_t event) {
  const std::lock_guard lock(mutex_);
  if (std::exchange(event_, event) != event) used_in_event_ = 0;
  allowed_ = std::min(seconds_.of_run, seconds_.of_event - used_in_event_);
  if (allowed_ <= 0) is_out_of_time_ = true;
  pthread_getcpuclockid(pthread_self(), &clock_);
  start_ = ReadClock(clock_);
  is_running_ = true;
  if (!watcher_.joinable()) watcher_ = std::thread(&RunLimits::Watch, this);
  if (is_idle_) changed_.notify_one();
}

void RunLimits::End() {
  const std::lock_guard lock(mutex_);
  is_running_ = false;
  used_in_event_ += SecondsUsed();
}

double RunLimits::SecondsUsed() const { return ReadClock(clock_) - start_; }

// Wakes up every few seconds while scripts are running, however many there are.
void RunLimits::Watch() {
  std::unique_lock lock(mutex_);
  while (!is_over_) {
    if (!is_running_) {
      is_idle_ = true;
      changed_.wait(lock, [&] { return is_running_ || is_over_; });
      is_idle_ = false;
      continue;
    }
    const double left = std::max(allowed_, 0.0) + (is_out_of_time_ ? kSecondsToEnd : 0) - SecondsUsed();
    if (left > 0) {
      // Told once, a script could go on: native code ignores what goes wrong while it converts a value.
      if (is_out_of_time_) isolate_->TerminateExecution();
      const double pause = is_out_of_time_ ? 0.02 : std::max(left, 0.005);
      changed_.wait_for(lock, std::chrono::duration<double>(pause), [&] { return is_over_; });
    } else if (!is_out_of_time_) {
      is_out_of_time_ = true;
    } else {
      lock.unlock();
      if (on_stuck_) on_stuck_();
      return;
    }
  }
}

// The allocation under way must succeed, or the engine ends the process.
size_t RunLimits::OnNearHeapLimit(void* self, size_t present_limit, size_t first_limit) {
  auto& limits = *static_cast<RunLimits*>(self);
  limits.is_out_of_memory_ = true;
  limits.isolate_->TerminateExecution();
  return std::min(present_limit + first_limit / 4, 2 * first_limit);
}

}  // namespace scripting
