#pragma once

// Ends scripts that run too long or need too much memory.

#include <pthread.h>
#include <unistd.h>
#include <v8-isolate.h>

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

namespace scripting {

// Seconds of the processor.
struct TimeLimits {
  double of_run = 3;
  double of_event = 10;  // all runs while the host handles one event
};

class RunLimits {
 public:
  // `on_stuck` is called from another thread when a script goes on a second after it was told to end.
  RunLimits(v8::Isolate* isolate, TimeLimits seconds, std::function<void()> on_stuck);
  ~RunLimits();

  // Must be called around the outermost script. What the thread does not spend computing, such as the time in
  // which somebody reads a message, does not count. `event` tells which runs belong together.
  void Begin(uint64_t event);
  void End();

  // Returns false in a copy of the process, which has no thread that watches: there it takes new limits.
  bool AreWatched() const { return process_ == getpid(); }
  static void Drop(std::unique_ptr<RunLimits> limits);

  bool IsOutOfTime() const { return is_out_of_time_; }
  bool IsOutOfMemory() const { return is_out_of_memory_; }
  bool IsOut() const { return is_out_of_time_ || is_out_of_memory_; }

 private:
  void Watch();
  double SecondsUsed() const;
  static size_t OnNearHeapLimit(void* self, size_t present_limit, size_t first_limit);

  v8::Isolate* const isolate_;
  const TimeLimits seconds_;
  const std::function<void()> on_stuck_;
  std::atomic<bool> is_out_of_time_ = false, is_out_of_memory_ = false;

  std::mutex mutex_;
  std::condition_variable changed_;
  bool is_running_ = false, is_idle_ = false, is_over_ = false;
  clockid_t clock_ = 0;  // of the running thread
  double start_ = 0;
  uint64_t event_ = 0;
  double used_in_event_ = 0;  // by the runs that have ended
  double allowed_ = 0;        // to the present run
  std::thread watcher_;
  const pid_t process_ = getpid();
};

}  // namespace scripting
