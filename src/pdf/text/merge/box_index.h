#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "base/work_limits.h"

namespace pdf {

// Finds the first of many boxes that lies in a region, without looking at all of them. The merges ask
// "which comes next near here?" once for every object or line of a page.
class BoxIndex {
 public:
  // Empty boxes are never found.
  explicit BoxIndex(std::vector<CJXQ_FloatRect> boxes);

  // The lowest number from `from` on whose box touches `region` and that `accept`s, which may be asked in
  // any order. Nothing is found any more once many millions of boxes have been looked at: a page has piled
  // them up in one place.
  std::optional<size_t> FindFirst(const CJXQ_FloatRect& region, size_t from,
                                  base::FunctionRef<bool(size_t)> accept) const;
  void Remove(size_t number);
  bool IsRemoved(size_t number) const { return removed_[number]; }

 private:
  // The children of node i are 2i and 2i + 1.
  struct Node {
    CJXQ_FloatRect bounds;
    size_t begin = 0, end = 0;  // in order_
    size_t lowest = 0;          // of the numbers that are still there
    size_t highest = 0;
  };
  struct Query;

  void Build(size_t node, size_t begin, size_t end);
  void UpdateLowest(size_t node);
  void Search(size_t node, Query& query) const;

  std::vector<CJXQ_FloatRect> boxes_;
  std::vector<bool> removed_;
  std::vector<size_t> order_;
  std::vector<size_t> leaf_of_;  // 0 for an empty box
  std::vector<Node> nodes_;
  mutable base::WorkBudget looks_;
};

}  // namespace pdf
