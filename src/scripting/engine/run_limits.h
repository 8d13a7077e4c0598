#pragma once

// Ends scripts that run too long or need too much memory.

#include <pthread.h>
#include <v8-isolate.h>

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace scripting {

class RunLimits {
 public:
  // `on_stuck` is called from another thread when a script goes on a second after it was told to end.
  RunLimits(v8::Isolate* isolate, double seconds, std::function<void()> on_stuck);
  ~RunLimits();

  // Around the outermost script. What the thread does not spend computing, such as the time in which somebody
  // reads a message, does not count.
  void Begin();
  void End();

  bool IsOutOfTime() const { return is_out_of_time_; }
  bool IsOutOfMemory() const { return is_out_of_memory_; }

 private:
  void Watch();
  double SecondsUsed() const;
  static size_t OnNearHeapLimit(void* self, size_t present_limit, size_t first_limit);

  v8::Isolate* const isolate_;
  const double seconds_;
  const std::function<void()> on_stuck_;
  std::atomic<bool> is_out_of_time_ = false, is_out_of_memory_ = false;

  std::mutex mutex_;
  std::condition_variable changed_;
  bool is_running_ = false, is_idle_ = false, is_over_ = false;
  clockid_t clock_ = 0;  // of the running thread
  double start_ = 0;
  std::thread watcher_;
};

}  // namespace scripting
