#pragma once

// The first page of a document as the search for its title sees it: blocks with their places and type sizes.
// All boxes are turned so that text runs right and lines go down, whatever the page's direction.

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/wide_string.h"
#include "layout/basics/orientation.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"
#include "layout/framework/recognize_context.h"

namespace layout {

struct CJXQDFLR_DocHeadingTextMetrics {
  float mean_size = 0, largest_size = 0;  // of its lines
  int line_count = 0;
};

// What score and checks know of a block.
struct HeadingBlock {
  CJXQDFLR_StructureElement* element;
  CJXQDFLR_Rect box;
  CJXQDFLR_DocHeadingTextMetrics text;
  WritingDirection direction;

  bool IsTextBlock() const;  // a paragraph or a heading
  bool IsBold() const;       // all of its text
};

class HeadingPage {
 public:
  // The sections of the page whose title is sought; slanted ones have been left out.
  HeadingPage(CJXQDFLR_RecognizeContext& context, StructureList sections);

  CJXQDFLR_RecognizeContext& context;
  const StructureList sections;
  ReadingFrame frame;                // in which most of the text is read
  std::vector<HeadingBlock> blocks;  // what the sections hold, in reading order

  CJXQDFLR_Rect BoxOnPage(const CJXQDFLR_StructureElement& element) const;
  const CJXQDFLR_DocHeadingTextMetrics& MetricsOf(const CJXQDFLR_StructureElement& element) const;

  // heading_regions.cpp

  CJXQDFLR_Rect page_box, sections_box;
  // Returns how much of the page's height holds text.
  CJXQDFLR_RangeList SectionsProjection() const;
  // The part of the page in which a title may stand; null when there is none.
  CJXQDFLR_Rect HeadingBand() const;
  // What a banner takes up at the head of the page, or a table or figure there; null when there is none.
  CJXQDFLR_Rect head_exclusion_region;
  // Returns whether a block stands beside the main column, or in that region. Such blocks don't compete.
  bool IsIgnored(const HeadingBlock& block) const;

 private:
  void ListBlocks();
  void MeasureHead();
  void ListSideColumns();

  mutable std::unordered_map<const CJXQDFLR_StructureElement*, CJXQDFLR_DocHeadingTextMetrics> metrics_;
  std::unordered_set<const CJXQDFLR_StructureElement*> side_blocks_;
};

// The text of all lines at or below an element.
CJXQ_WideString TextOfLines(const CJXQDFLR_StructureElement& element);

}  // namespace layout
