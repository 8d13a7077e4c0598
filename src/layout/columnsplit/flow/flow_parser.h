#pragma once

// The order in which a page was written, as far as it runs down the page: text whose lines were painted one
// after the other, each below the last, is read as one, even where a blank or a picture interrupts it.
//
// There is one flow for each section of the page, in the reading frame of that section.

#include <optional>
#include <vector>

#include "base/function_ref.h"
#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// A line, or several.
struct FlowItem {
  CJXQDFLR_FloatRange extent;        // across the lines
  CJXQDFLR_FloatRange cross_extent;  // along them
  CJXQDFLR_IntRange indices;         // of the page objects
  CJXQDFLR_RangeList profile;        // what the elements cover across the lines

  void Add(const FlowItem& other);
};

struct FlowText : FlowItem {
  std::vector<FlowItem> lines;                        // in reading order
  std::optional<CJXQDFLR_RangeList> refined_profile;  // see RefineItemProfile
};

class CJXQDFLR_RObjIdxFlowParser {
 public:
  explicit CJXQDFLR_RObjIdxFlowParser(const ColumnContext& section) : section_(section) {}

  // All queries below do this first. A query made while it goes on sees what is there.
  void EnsureFlowBuilt();

  const CJXQDFLR_IntRangeSet& flow_ranges() const { return flow_ranges_; }
  std::vector<FlowText>& texts() { return texts_; }

  // Returns whether a stretch across the lines is a mere hole in a text: nothing else is written beside it.
  bool IsSpanInItemFlow(const FlowText& text, const CJXQDFLR_FloatRange& span) const;
  // Returns whether that holds for a text that runs over part of `along`, but not over all of `excluded`.
  bool IsGapInFlow(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& along,
                   const CJXQDFLR_FloatRange& excluded);
  // The only text that has this hole, cut to the lines that stand together there.
  std::optional<FlowItem> FindGapFlowItem(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& along);

 private:
  void BuildWorkItems(ElementSpan elements, std::vector<FlowItem>& lines) const;
  void BuildFlowItems(std::vector<FlowItem> lines);
  void SortTexts();
  bool AnyTextOver(const CJXQDFLR_FloatRange& range, base::FunctionRef<bool(const FlowText&)> test) const;

  const ColumnContext& section_;
  bool is_built_ = false;
  CJXQDFLR_IntRangeSet flow_ranges_;  // the page objects of all texts
  std::vector<FlowText> texts_;
  CJXQDFLR_RangeList text_extents_;
  std::vector<int> by_low_end_;  // the texts, by the low ends of their extents
  std::vector<float> reach_;     // the highest end of each and all before it
};

// Returns the parser of the page's section around the region, with its context; null when the region hangs in
// no page.
CJXQDFLR_RObjIdxFlowParser* GetOrCreateRObjIdxFlowParser(const ColumnContext& context);
// The context of that section, which has been prepared before.
const ColumnContext* GetPageSectionContext(const ColumnContext& context);

}  // namespace layout::ColumnSplit
