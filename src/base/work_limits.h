#pragma once

// The three guards against files that ask for endless work: too much of it, too deep, or in a circle.

#include <algorithm>
#include <cstdint>
#include <vector>

namespace base {

// An amount of work, in a unit of its owner's choice. Once overdrawn it stays so.
class WorkBudget {
 public:
  explicit constexpr WorkBudget(int64_t units) : left_(units) {}

  // False when there is not that much left: then the work is not to be done.
  constexpr bool Spend(int64_t units = 1) {
    Charge(units);
    has_refused_ |= IsExhausted();
    return !IsExhausted();
  }
  // For work that is done in any case. It leaves less for what comes after.
  constexpr void Charge(int64_t units) { left_ = units > left_ ? -1 : left_ - units; }
  constexpr bool IsExhausted() const { return left_ < 0; }

  // Whether anything was left undone: for want of budget, or for another limit that its owner noted here.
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

  // True outside of all scopes.
  static bool Spend(int64_t units) { return !current_ || current_->Spend(units); }
  static void Charge(int64_t units) {
    if (current_) current_->Charge(units);
  }

 private:
  static inline thread_local WorkBudget* current_ = nullptr;

  WorkBudget* const outer_;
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

  // Refused for a key that is on the path already, and beyond `max_depth` keys.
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
