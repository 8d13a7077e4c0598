#include "layout/columnsplit/filters/gap_filter.h"

#include <array>

#include "layout/columnsplit/blocks/block_merge.h"

namespace layout::ColumnSplit {

void ApplyCollectedGaps(ColumnContext& context, CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks,
                        std::span<const int> gaps) {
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
  for (bool changed = true; changed;) {
    changed = false;
    for (int i = 0; i < ranges_.GapCount();) {
      if (IsClaimed(i) || !test(GapAt(i))) {
        ++i;
        continue;
      }
      Close(std::array{i});
      then(blocks_[i]);
      changed = true;
    }
  }
}

}  // namespace layout::ColumnSplit
