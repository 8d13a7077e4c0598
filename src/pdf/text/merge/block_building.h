#pragma once

#include <cstddef>
#include <span>

#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Returns whether a block that has grown to `block` would swallow some of `other`.
bool Intrudes(const CJXQ_FloatRect& other, const CJXQ_FloatRect& block);

// The lines that no block has taken yet.
class FreeLines {
 public:
  explicit FreeLines(std::span<const TextBoxLine> lines);

  bool IsTaken(size_t line) const { return free_.IsRemoved(line); }
  void Take(size_t line);
  std::optional<size_t> FindFirst(const CJXQ_FloatRect& region, size_t from,
                                  base::FunctionRef<bool(size_t)> accept) const {
    return free_.FindFirst(region, from, accept);
  }
  // Returns whether another free line is in the way of a block that takes `line`.
  bool IsAnyInTheWay(const CJXQ_FloatRect& block, size_t line) const;

 private:
  std::span<const TextBoxLine> lines_;
  std::vector<CJXQ_FloatRect> bodies_;
  BoxIndex free_;
  BoxIndex obstacles_;  // without those that lie exactly on a taken line
};

struct LineSpacing {
  float gap_limit = 0;  // twice the usual gap between rows
  size_t rows = 1;
};

}  // namespace pdf

pdf::LineSpacing MedianLineGap(std::span<const TextBoxLine> lines);
