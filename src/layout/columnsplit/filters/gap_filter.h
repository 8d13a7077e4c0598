#pragma once

// A gap filter knows one thing that leaves a gap without dividing columns or bands: the blank between a
// list's numbers and its text, between the bars of a bar code. It closes such gaps, which joins the blocks
// beside them. Most filters are a test of one gap:
//
//   // The white stripes of a bar code.
//   bool CJXQDFLR_BarCode_FOFilter(const Gap& gap) {
//     return gap.Width() < 6 && IsBarCodeBlock(gap.Region(), gap.Before()) && ...;
//   }
//
// One that looks at all gaps together, or prepares something first, is given the run:
//
//   // Short phrases far apart form one row.
//   void CJXQDFLR_Phrase_SOFilter(GapRun& run) {
//     const CJXQDFLR_RangeList rows = PhraseRows(run);
//     if (!rows.IsEmpty()) run.CloseIf([&](const Gap& gap) { return rows.ContainsRange(gap.Range()); });
//   }
//
// To add one, write it in first/ or second/, declare it in filters.h, and name it in its row of chains.cpp.

#include <span>
#include <vector>

#include "base/function_ref.h"
#include "layout/columnsplit/filters/gap.h"

namespace layout::ColumnSplit {

// Closes gaps, given by their indices in any order, and joins the blocks beside them.
void ApplyCollectedGaps(const ColumnContext& context, CJXQDFLR_RangeList& ranges,
                        std::vector<ColumnBlock>& blocks, std::span<const int> gaps);

// What the filters of a chain work on, one after the other: ranges along an axis, with a block for each.
class GapRun {
 public:
  using Test = base::FunctionRef<bool(const Gap&)>;

  // `unit` is the font size that counts for these gaps.
  GapRun(const ColumnContext& region, CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks,
         float unit)
      : region_(region), ranges_(ranges), blocks_(blocks), unit_(unit) {}

  const ColumnContext& Region() const { return region_; }
  Edition edition() const { return region_.edition(); }
  const CJXQDFLR_RangeList& Ranges() const { return ranges_; }
  const std::vector<ColumnBlock>& Blocks() const { return blocks_; }
  // Serves filters that note something about a block, for those that follow.
  std::vector<ColumnBlock>& EditBlocks() { return blocks_; }
  float Unit() const { return unit_; }
  Gap GapAt(int index) const { return {region_, ranges_, blocks_, index}; }

  // ---- Closing gaps. Claimed ones are not asked about.

  // Tests them in order, while nothing changes. For filters that have a last word on which are closed.
  std::vector<int> Find(Test test) const;
  void Close(std::span<const int> gaps) { ApplyCollectedGaps(region_, ranges_, blocks_, gaps); }
  void CloseIf(Test test) { Close(Find(test)); }
  void CloseAll() {
    CloseIf([](const Gap&) { return true; });
  }
  // Closes each at once and tests what has become of its neighbours, until nothing changes. The test may look
  // at the gaps next to its own, with their blocks.
  void CloseOneByOneIf(
      Test test, base::FunctionRef<void(ColumnBlock& joined)> then = [](ColumnBlock&) {});

  // ---- For the filters that follow

  // Gaps inside these ranges are left alone.
  void Claim(const CJXQDFLR_FloatRange& range) { claimed_.InsertRange(range); }
  // What kind of region it is has been found out: no further filter runs.
  void Settle() { is_settled_ = true; }
  bool IsOver() const { return is_settled_ || ranges_.GapCount() == 0; }

 private:
  bool IsClaimed(int index) const { return claimed_.ContainsRange(ranges_.GapAt(index)); }

  const ColumnContext& region_;
  CJXQDFLR_RangeList& ranges_;
  std::vector<ColumnBlock>& blocks_;
  const float unit_;

  CJXQDFLR_RangeList claimed_;
  bool is_settled_ = false;
};

}  // namespace layout::ColumnSplit
