#pragma once

// A gap filter knows one thing that leaves a gap without dividing columns or bands: the blank between a
// list's numbers and its text, between the bars of a bar code. It closes such gaps, and joins the blocks
// beside them.

#include <memory>
#include <vector>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// What the filters of a chain tell those after them.
struct ChainRun {
  bool finished = false;       // the region is settled: no further filter runs
  CJXQDFLR_RangeList claimed;  // gaps inside these are left alone
};

class IJXQDFLR_GapFilterBase {
 public:
  virtual ~IJXQDFLR_GapFilterBase() = default;

  // `blocks` has one entry for each range, in walking order, and keeps it so. False when the filter had
  // nothing to do: no gap, or a finished chain.
  virtual bool Run(CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks, ChainRun& run) = 0;

 protected:
  explicit IJXQDFLR_GapFilterBase(ColumnContext& context) : context_(context) {}

  ColumnContext& context_;
};

// Tests gap by gap, and closes them all at the end. A filter overrides TestGap, seldom more.
class CJXQDFLR_GapFilterBase : public IJXQDFLR_GapFilterBase {
 public:
  bool Run(CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks, ChainRun& run) override;

 protected:
  using IJXQDFLR_GapFilterBase::IJXQDFLR_GapFilterBase;

  // Whether gap `i`, between block i and the next, separates nothing. Asked in order, on unchanged blocks.
  virtual bool TestGap(int i) = 0;
  // Whether the filter takes part at all; also the place to prepare its tests.
  virtual bool IsApplicable() { return true; }
  // Has the last word on which gaps are closed.
  virtual void PostProcess(std::vector<int>& /*gaps*/) {}
  // Called at the end of a run, applicable or not.
  virtual void Finish() {}

  // ---- During a run

  const CJXQDFLR_RangeList& ranges() const { return *ranges_; }
  std::vector<ColumnBlock>& blocks() const { return *blocks_; }
  ChainRun& run() const { return *run_; }
  Gap GapAt(int i) const;  // complete with filters/gap.h

 private:
  friend class CJXQDFLR_Instant_GapFilterBase;

  bool Begin(CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks, ChainRun& run);

  CJXQDFLR_RangeList* ranges_ = nullptr;
  std::vector<ColumnBlock>* blocks_ = nullptr;
  ChainRun* run_ = nullptr;
};

// Closes each gap at once and tests what has become of its neighbours, until nothing changes.
class CJXQDFLR_Instant_GapFilterBase : public CJXQDFLR_GapFilterBase {
 public:
  bool Run(CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks, ChainRun& run) override;

 protected:
  using CJXQDFLR_GapFilterBase::CJXQDFLR_GapFilterBase;

  virtual void AfterClose(int /*i*/) {}  // block i holds both now
};

// Runs others, if it applies itself.
class CJXQDFLR_CompositeGapFilterBase : public IJXQDFLR_GapFilterBase {
 public:
  using Children = std::vector<std::unique_ptr<IJXQDFLR_GapFilterBase>>;

  CJXQDFLR_CompositeGapFilterBase(ColumnContext& context, Children children)
      : IJXQDFLR_GapFilterBase(context), children_(std::move(children)) {}

  bool Run(CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks, ChainRun& run) override;

 protected:
  virtual bool IsApplicable(const CJXQDFLR_RangeList& /*ranges*/, std::vector<ColumnBlock>& /*blocks*/) {
    return true;
  }

 private:
  Children children_;
};

// Closes gaps, given by their indices in any order, and joins the blocks beside them.
void ApplyCollectedGaps(ColumnContext& context, CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks,
                        std::span<const int> gaps);

}  // namespace layout::ColumnSplit
