/*
 * Closes gaps either in one batch, picked while nothing changes, or one at a time with new tests
 * nearby; both ways end in the same merge of ranges and blocks.
 */
#include "layout/columnsplit/filters/gap_filter.h"

#include <algorithm>
#include <array>

#include "layout/columnsplit/blocks/block_merge.h"

namespace layout::ColumnSplit {

void ApplyCollectedGaps(const ColumnContext& context, CJXQDFLR_RangeList& ranges,
                        std::vector<ColumnBlock>& blocks, std::span<const int> gaps) {
  if (gaps.empty() || blocks.empty()) return;
  MergeAcross(ranges, blocks, gaps,
              [&](ColumnBlock& into, const ColumnBlock& from) { MergeColumnBlockInto(context, into, from); });
}

std::vector<int> GapRun::Find(Test test) const {
  std::vector<int> found;
  for (int i = 0; i < ranges_.GapCount(); ++i) {
    if (!IsClaimed(i) && test(GapAt(i))) found.push_back(i);
  }
  return found;
}

void GapRun::CloseOneByOneIf(Test test, base::FunctionRef<void(ColumnBlock&)> then) {
  // Tests look no farther than to the blocks next to those beside the gap. While these stay, so does the
  // answer.
  std::vector<bool> stays_open(ranges_.GapCount());
  for (bool changed = true; changed;) {
    changed = false;
    for (int i = 0; i < ranges_.GapCount();) {
      if (stays_open[i] || IsClaimed(i) || !test(GapAt(i))) {
        stays_open[i++] = true;
        continue;
      }
      Close(std::array{i});
      then(blocks_[i]);
      changed = true;
      // Later gaps move down by one, so their flags must too; `i` stays, as it now names the next
      // gap.
      stays_open.erase(stays_open.begin() + i);
      // After gap 3 is closed the joined block is block 3, which the tests of gaps 1 to 4 may look
      // at. Gaps 1 and 2 lie behind `i`, so they wait for another pass.
      for (int near = std::max(i - 2, 0); near <= std::min(i + 1, ranges_.GapCount() - 1); ++near) {
        stays_open[near] = false;
      }
    }
  }
}

}  // namespace layout::ColumnSplit
