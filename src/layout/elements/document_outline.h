#pragma once

// The document's bookmarks, as evidence of which lines are headings.

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "base/wide_string.h"
#include "layout/elements/link_destinations.h"

namespace layout {

struct CJXQDFLR_OutlineEntry {
  uint32_t object_number = 0;  // of the item
  int level = 0;               // from 1
  CJXQ_WideString title;       // in lower case and without blanks
  CJXQDFLR_DestInfo destination;

  // Of a line of a printed table of contents: the name of its link, where it begins, and its height.
  std::string name{};
  float start = 0, height = 0;
};

// Shared by the jobs of a document's pages.
class CJXQDFLR_OutlineData {
 public:
  // Whether the document itself says which lines are headings.
  bool HasOutlines() const { return is_frozen && !entries.empty(); }

  std::mutex mutex;  // for all below
  bool is_read = false;
  // Bookmarks or a printed table of contents say which lines are headings. Without them, the headings that
  // are found on the pages are gathered here.
  bool is_frozen = false;
  // Level by level. An item that leads to no page is left out, but not its children.
  std::vector<CJXQDFLR_OutlineEntry> entries;
};

// The caller holds the lock.
void ReadDocumentOutlines(CJXQPDF_Document& document, CJXQDFLR_OutlineData& outline);

}  // namespace layout
