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
#include "layout/elements/tree/kinds_and_codes.h"
#include "layout/framework/heading_record.h"

namespace layout {

struct DocumentMemory;

struct CJXQDFLR_OutlineEntry {
  uint32_t object_number = 0;  // of the item
  int level = 0;               // from 1
  CJXQ_WideString title;       // in lower case and without blanks
  CJXQDFLR_DestInfo destination;

  // Of the line, for an entry of a printed table of contents: the name of its link, where it starts and how
  // high it is.
  std::string name{};
  float start = 0, height = 0;
};

// Shared by the jobs of a document's pages.
class CJXQDFLR_OutlineData {
 public:
  // Returns whether the document itself says which lines are headings.
  bool HasOutlines() const { return is_frozen && !entries.empty(); }

  std::mutex mutex;  // for all below
  bool is_read = false;
  bool is_frozen = false;  // bookmarks or a printed table of contents say which lines are headings
  // Level by level. An item that leads to no page is left out, but not its children.
  std::vector<CJXQDFLR_OutlineEntry> entries;

  // The type sizes of headings, each with its level.
  std::vector<std::pair<float, int>> heading_sizes;

  // These belong to a document without bookmarks: headings that a model has found by their look, on pages of
  // such a document.
  using LastHeadings = std::array<std::optional<JXQDFLR_HeadingCandidate>, 7>;
  LastHeadings last_headings;  // the newest one of each level, from 1
  std::vector<JXQDFLR_HeadingCandidate> headings, numbered_items;
  bool has_too_many_headings = false;  // so that none are kept any more
};

// The caller holds the lock.
void ReadDocumentOutlines(CJXQPDF_Document& document, CJXQDFLR_OutlineData& outline);

// A heading without a level, from the seventh on.
StructureType HeadingOfLevel(int level);

// The type of a heading that the outline names at this level.
StructureType HeadingOfOutline(const DocumentMemory* memory, std::optional<float> size, int level);

// The type of a heading that no outline names: others have its level (see GetRangeOutlineLevel), and the
// title of the document always the first. Headings of one type size have one level in the whole document,
// whatever they say and wherever they stand, and smaller ones a deeper level. For a caller that keeps no
// memory, the size alone decides.
StructureType HeadingOfSize(const DocumentMemory* memory, std::optional<float> size);
// Gives all sizes clearly below that of the document's title, which is found last, the next lower level.
void LowerHeadingsBelowTitle(const DocumentMemory* memory, float size);

}  // namespace layout
