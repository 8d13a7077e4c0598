#pragma once

// The three guards against files that ask for endless work: too much of it, too deep, or in a circle.

#include <time.h>

#include <algorithm>
#include <cstdint>
#include <vector>

namespace base {

// An amount of work, in a unit of its owner's choice. Once overdrawn it stays so.
class WorkBudget {
 public:
  explicit constexpr WorkBudget(int64_t units) : left_(units) {}

  // Returns false when there is not that much left: then the work is not to be done.
  constexpr bool Spend(int64_t units = 1) {
    Charge(units);
    has_refused_ |= IsExhausted();
    return !IsExhausted();
  }
  // Pays for work that is done in any case. It leaves less for what comes after.
  constexpr void Charge(int64_t units) { left_ = units > left_ ? -1 : left_ - units; }
  constexpr bool IsExhausted() const { return left_ < 0; }
  constexpr int64_t left() const { return std::max<int64_t>(left_, 0); }

  // Returns whether anything was left undone: for want of budget, or for another limit that its owner noted
  // here.
  constexpr bool HasRefused() const { return has_refused_; }
  constexpr void NoteRefusal() { has_refused_ = true; }

 private:
  int64_t left_;
  bool has_refused_ = false;
};

// The budget that bears the work of helpers far below whoever set it, such as the programs that compute
// colours. For the length of a scope it is this thread's:
//   const base::BudgetScope scope(run.budget);
class [[nodiscard]] BudgetScope {
 public:
  explicit BudgetScope(WorkBudget& budget) : outer_(current_) { current_ = &budget; }
  BudgetScope(const BudgetScope&) = delete;
  BudgetScope& operator=(const BudgetScope&) = delete;
  ~BudgetScope() { current_ = outer_; }

  // Returns true outside of all scopes.
  static bool Spend(int64_t units) { return !current_ || current_->Spend(units); }
  static void Charge(int64_t units) {
    if (current_) current_->Charge(units);
  }
  static void NoteRefusal() {
    if (current_) current_->NoteRefusal();
  }
  static int64_t Left() { return current_ ? current_->left() : INT64_MAX; }

 private:
  static inline thread_local WorkBudget* current_ = nullptr;

  WorkBudget* const outer_;
};

// A budget for a part of the work that the thread's budget bears: no larger than what that has left, and
// charged to it in the end.
class PartialBudget : public WorkBudget {
 public:
  explicit PartialBudget(int64_t units)
      : WorkBudget(std::min(units, BudgetScope::Left())), granted_(left()) {}
  PartialBudget(const PartialBudget&) = delete;
  PartialBudget& operator=(const PartialBudget&) = delete;
  ~PartialBudget() {
    BudgetScope::Charge(granted_ - left());
    if (HasRefused()) BudgetScope::NoteRefusal();
  }

 private:
  const int64_t granted_;
};

// Returns what the thread has taken so far, in nanoseconds.
inline int64_t ProcessorTime() {
  timespec now = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return int64_t{now.tv_sec} * 1'000'000'000 + now.tv_nsec;
}

// Charges the thread's budget with the processor time of a scope: for codecs, whose work cannot be told from
// the size of their data.
class [[nodiscard]] MeasuredWork {
 public:
  MeasuredWork() = default;
  MeasuredWork(const MeasuredWork&) = delete;
  MeasuredWork& operator=(const MeasuredWork&) = delete;
  ~MeasuredWork() { BudgetScope::Charge(ProcessorTime() - start_); }

 private:
  const int64_t start_ = ProcessorTime();
};

// Counts one level of nesting for the length of a scope:
//   const DepthGuard level(depth_, limits::kMaxNesting);
//   if (!level) return nullptr;
class [[nodiscard]] DepthGuard {
 public:
  DepthGuard(int& depth, int limit) : depth_(depth), allowed_(++depth <= limit) {}
  DepthGuard(const DepthGuard&) = delete;
  DepthGuard& operator=(const DepthGuard&) = delete;
  ~DepthGuard() { --depth_; }

  explicit operator bool() const { return allowed_; }

 private:
  int& depth_;
  bool allowed_;
};

// The things that a recursion is inside of, such as the forms being drawn:
//   const auto visit = open_forms_.Enter(&stream);
//   if (!visit) return;  // it contains itself
template <class Key>
class ActivePath {
 public:
  class [[nodiscard]] Visit {
   public:
    Visit(const Visit&) = delete;
    Visit& operator=(const Visit&) = delete;
    ~Visit() {
      if (path_) path_->keys_.pop_back();
    }
    explicit operator bool() const { return path_; }

   private:
    friend ActivePath;
    explicit Visit(ActivePath* path) : path_(path) {}
    ActivePath* path_;
  };

  // The visit is refused for a key that is on the path already, and beyond `max_depth` keys.
  Visit Enter(const Key& key, size_t max_depth = SIZE_MAX) {
    if (keys_.size() >= max_depth || Contains(key)) return Visit(nullptr);
    keys_.push_back(key);
    return Visit(this);
  }

  bool Contains(const Key& key) const { return std::find(keys_.begin(), keys_.end(), key) != keys_.end(); }
  size_t Depth() const { return keys_.size(); }

 private:
  std::vector<Key> keys_;
};

}  // namespace base
