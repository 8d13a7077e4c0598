// What the bands over a range hold, joined: the last part of question_checks.h.

#include <map>
#include <tuple>

#include "base/limits.h"
#include "base/work_limits.h"
#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/trial_budget.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// Kept with the context, so that ranges over the same bands share one answer for each look.
struct JoinedForQuestions {
  // By the first band and the one after the last.
  std::map<std::tuple<int, int, JoinedLook>, CJXQDFLR_RangeList> gaps;
  // Handed to the merges of all looks but kFirst, which lets them share it across calls.
  JoinedStart start;
};

struct QuestionJoinBudget {
  base::WorkBudget left{base::limits::kTrialJoinsPerPage};
};

// The cost of a merge, as the number of ranges to join: pieces with 3, 4 and 5 ranges cost 12.
int64_t CountPieces(const ColumnContext& context, std::span<const ColumnBlock> bands) {
  int64_t pieces = 0;
  for (const ColumnBlock& band : bands) {
    const ColumnBlock& divided = Divided(context, band);
    for (const ColumnBlock& piece : divided.sub_blocks) pieces += piece.profile.Count();
  }
  return pieces;
}

}  // namespace

// Returns nothing if no block lies over the range, but an empty list if blocks do and none of them
// adds a profile.
std::optional<CJXQDFLR_RangeList> FiguresOver(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                              Axis axis) {
  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, range, axis);
  if (blocks.empty()) return std::nullopt;
  CJXQDFLR_RangeList covered;
  for (const ColumnBlock& block : blocks) {
    // Bands without graphics or rules are passed over before they have to be divided; columns are
    // divided in any case.
    if (axis == Axis::Y && !HasGraphicsOrRules(block)) continue;  // most bands
    const ColumnBlock& divided = Divided(context, block);
    CollectSubBlockProfiles(divided, covered);
  }
  return covered;
}

// The reference points into the map kept with the context. Entries of a std::map stay in place
// when others are added, so later calls don't disturb it.
const CJXQDFLR_RangeList& WideGapsOfBands(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                          JoinedLook look) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const CJXQDFLR_IntRange over = IndicesOver(bands.ranges, range);
  auto& [known, start] = context.Keep<JoinedForQuestions>();
  const auto [found, is_new] = known.try_emplace({over.begin, over.end, look});
  if (is_new) {
    const std::span<const ColumnBlock> blocks = std::span(bands.items).subspan(over.begin, over.Length());
    // The entry exists before the budget is asked. If the budget refuses, the list stays empty,
    // and later calls with the same key get that empty list without another try.
    if (SpendOnTrial<QuestionJoinBudget>(context, CountPieces(context, blocks))) {
      found->second = look == JoinedLook::kFirst ? MergedBlocksGaps(context, blocks)
                                                 : MergeBlocksRangesInto(context, blocks, &start);
    }
  }
  return found->second;
}

}  // namespace layout::ColumnSplit
