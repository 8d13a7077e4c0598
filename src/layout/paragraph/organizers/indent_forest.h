#pragma once

#include <vector>

#include "layout/paragraph/paragraph_record.h"

namespace layout {

// Records of one type, each nested in the last one before it that is less indented.
struct CJXQDFLR_IndentLevelNode {
  RecordRef record;
  int level;  // of its indent
  int depth;  // 0 for a record that starts a root, or stands beside it
};

// Its roots follow each other; each is less indented than the one before it.
class CJXQDFLR_IndentLevelForest {
 public:
  void AddRecord(RecordRef record, int level);

  // Every node before those that it contains.
  const std::vector<CJXQDFLR_IndentLevelNode>& nodes() const { return nodes_; }
  // Returns where the roots begin.
  const std::vector<int>& roots() const { return roots_; }

 private:
  std::vector<CJXQDFLR_IndentLevelNode> nodes_;
  std::vector<int> roots_;
  std::vector<int> levels_above_;  // of the last node and those that contain it
};

}  // namespace layout
