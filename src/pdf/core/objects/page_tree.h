#pragma once

// Pages by index. It loads only the nodes that a question needs, and remembers what it has passed, so that
// going through all pages is linear. The caller holds the document's lock.

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/work_limits.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

class PageTree {
 public:
  // Counts the pages, and mends a senseless "Count" in memory.
  explicit PageTree(CJXQPDF_Document& document);

  int GetPageCount() const { return static_cast<int>(page_numbers_.size()); }
  CJXQPDF_Dictionary* GetPage(int index);
  int GetPageIndex(uint32_t object_number);

 private:
  CJXQPDF_Dictionary* RootNode() const;
  int CountPages();
  int CountPagesInTree(CJXQPDF_Dictionary& node, int depth);
  CJXQPDF_Dictionary* FindPageInTree(int index);
  CJXQPDF_Dictionary* FindKid(const CJXQPDF_Dictionary& node, const CJXQPDF_Array& kids, int& index);

  CJXQPDF_Document& document_;
  base::WorkBudget budget_;
  std::unordered_set<const CJXQPDF_Dictionary*> counted_;
  // Tells for the kids looked at so far how many pages the node has up to and including each.
  std::unordered_map<const CJXQPDF_Array*, std::vector<int>> running_counts_;
  std::vector<uint32_t> page_numbers_;  // 0 until found

  std::unordered_map<uint32_t, int> indices_;  // of the first `indexed_` pages, by object number
  int indexed_ = 0;
};

}  // namespace pdf
