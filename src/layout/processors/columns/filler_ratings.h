#pragma once

#include <unordered_map>

#include "layout/processors/columns/column_facts.h"

namespace layout {

// Which elements are the text that makes a column, and which only fill the space beside it: pictures, tables,
// rules, small boxes.
class FillerRatings {
 public:
  // Small is what is small beside `page`. Without one, the first ground that is met takes its place.
  void RateColumnFiller(CJXQDFLR_StructureElement& element, WritingDirection direction,
                        const CJXQDFLR_StructureElement* page);
  // Returns whether it is filler. Rates it first if that has not been done.
  bool GetColumnFiller(CJXQDFLR_StructureElement& element, WritingDirection direction,
                       const CJXQDFLR_StructureElement* page);

 private:
  // Returns nothing when that depends on its children.
  std::optional<bool> RateByItself(CJXQDFLR_StructureElement& element, WritingDirection direction,
                                   const CJXQDFLR_StructureElement*& page, bool is_nested);
  bool RateCellFiller(CJXQDFLR_StructureElement& group, WritingDirection direction,
                      const CJXQDFLR_StructureElement* page);

  std::unordered_map<const CJXQDFLR_StructureElement*, bool> ratings_;
};

// Returns whether it is narrower than a tenth of the page, or lower than a twelfth, and in the other
// direction half of that.
bool IsSmallRelativeTo(const CJXQDFLR_StructureElement& element, const CJXQDFLR_StructureElement* page);

}  // namespace layout
