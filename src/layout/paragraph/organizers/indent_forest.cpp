#include "layout/paragraph/organizers/indent_forest.h"

#include <algorithm>

namespace layout {

void CJXQDFLR_IndentLevelForest::AddRecord(RecordRef record, int level) {
  // No honest list is nested as deep. What is further in stays beside the deepest items.
  constexpr size_t kMaxDepth = 64;
  if (levels_above_.empty() || level < levels_above_.front()) {
    roots_.push_back(static_cast<int>(nodes_.size()));
    levels_above_.clear();
  }
  // The levels ascend.
  const auto sibling = std::ranges::lower_bound(levels_above_, level);
  levels_above_.erase(sibling, levels_above_.end());
  if (levels_above_.size() == kMaxDepth) levels_above_.pop_back();
  nodes_.push_back({std::move(record), level, static_cast<int>(levels_above_.size())});
  levels_above_.push_back(level);
}

}  // namespace layout
