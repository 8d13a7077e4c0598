#pragma once

// The document's bookmarks, as evidence of which lines are headings.

#include <array>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/wide_string.h"
#include "layout/elements/link_destinations.h"
#include "layout/framework/heading_record.h"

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

  // Headings that were found by their look, on pages of a document without bookmarks.
  using LastHeadings = std::array<std::optional<JXQDFLR_HeadingCandidate>, 7>;
  LastHeadings last_headings;  // the newest one of each level, from 1
  std::vector<JXQDFLR_HeadingCandidate> headings, numbered_items;
  bool has_too_many_headings = false;  // so that none are kept any more
};

// The caller holds the lock.
void ReadDocumentOutlines(CJXQPDF_Document& document, CJXQDFLR_OutlineData& outline);

}  // namespace layout
