#pragma once

// How the document numbers its pages, as evidence of which text is a page number.

#include <cstddef>
#include <mutex>
#include <vector>

#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

namespace layout {

// The three texts by which print may speak of a page.
struct CJXQDFLR_PageLabelEntry {
  CJXQ_WideString label;
  CJXQ_WideString index;   // from 0
  CJXQ_WideString number;  // from 1
};

// Shared by the jobs of a document's pages.
class CJXQDFLR_PageLabelData {
 public:
  std::mutex mutex;  // for all below
  bool is_read = false;
  std::vector<CJXQDFLR_PageLabelEntry> entries;  // by page; none if the document has no labels
  bool has_custom_labels = false;                // some label is not the page's number
  size_t longest_label = 0;
};

// The caller holds the lock.
void ReadPageLabels(const CJXQPDF_Document& document, CJXQDFLR_PageLabelData& labels);

}  // namespace layout
