#pragma once

// What filters ask about the gap under test. Everything is worked out when first asked for, and only once:
//
//   // The page was written from left to right across the gap, so it lies between words.
//   return gap.LinesAlign() && gap.Share(IsPairJoinedInFlow) > 0.75f;
//
// A gap between columns runs down the page; "rows" and "lines" are those that run across it.

#include <optional>
#include <vector>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/space_checks.h"

namespace layout::ColumnSplit {

class Gap {
 public:
  // The gap is valid while ranges and blocks stay as they are.
  Gap(const ColumnContext& region, const CJXQDFLR_RangeList& ranges, const std::vector<ColumnBlock>& blocks,
      int index)
      : region_(region), ranges_(ranges), blocks_(blocks), index_(index) {}

  const ColumnContext& Region() const { return region_; }
  int Index() const { return index_; }
  bool IsFirst() const { return index_ == 0; }
  bool IsLast() const { return index_ + 1 == ranges_.GapCount(); }
  // All gaps of the run, and the blocks between them.
  const CJXQDFLR_RangeList& Ranges() const { return ranges_; }
  const std::vector<ColumnBlock>& Blocks() const { return blocks_; }
  Gap Other(int index) const { return {region_, ranges_, blocks_, index}; }

  CJXQDFLR_FloatRange Range() const { return ranges_.GapAt(index_); }
  float Width() const { return Range().Length(); }
  const ColumnBlock& Before() const { return blocks_[index_]; }
  const ColumnBlock& After() const { return blocks_[index_ + 1]; }
  // Both blocks with the gap.
  CJXQDFLR_FloatRange WithBlocks() const { return Before().extent.United(After().extent); }
  // Returns how far both reach across: the lines over this band are those that may break at the gap.
  CJXQDFLR_FloatRange RowsAcross() const { return Before().cross_extent.United(After().cross_extent); }

  // Returns the font size that the two blocks have in common.
  float FontSize() const { return GetCommonFontSize(Before(), After()); }

  // Returns whether the text on both sides stands in the same lines.
  bool LinesAlign() const {
    return Once(lines_align_, [&] {
      return AreBlocksLineAligned(Before(), After(), kLineOverlap,
                                  {.allow_unmatched = true, .profile = Profile::kText});
    });
  }
  // The same without annotations, and only for text of similar size.
  bool MainLinesAlign() const {
    return Once(main_lines_align_, [&] {
      return AreBlocksLineAligned(
          Before(), After(), kLineOverlap,
          {.allow_unmatched = true, .profile = Profile::kMainText, .check_sizes = true});
    });
  }

  // Returns where the lines break at the gap: one blank for each line that does.
  const LineGapPairs& Spaces() const {
    if (!spaces_) spaces_ = CollectLinePairsAcrossGap(region_, Range(), RowsAcross());
    return *spaces_;
  }
  // Returns in which share of them the test holds.
  float Share(LineGapTest test) const { return GetMatchingSegmentRatio(region_, Spaces(), test).Share(); }
  // Returns in which share of them the text reads on.
  float FlowJoinShare() const {
    if (!flow_join_share_) flow_join_share_ = Share(IsPairJoinedInFlow);
    return *flow_join_share_;
  }
  // Returns whether it is the gutter between two columns of running text. Then the lines stop there, even if
  // the page was written from one column to the other, line by line.
  bool PartsRunningText() const;

 private:
  static constexpr float kLineOverlap = 0.55f;

  template <class Test>
  static bool Once(std::optional<bool>& answer, Test test) {
    if (!answer) answer = test();
    return *answer;
  }

  const ColumnContext& region_;
  const CJXQDFLR_RangeList& ranges_;
  const std::vector<ColumnBlock>& blocks_;
  const int index_;

  mutable std::optional<bool> lines_align_, main_lines_align_;
  mutable std::optional<LineGapPairs> spaces_;
  mutable std::optional<float> flow_join_share_;
};

}  // namespace layout::ColumnSplit
