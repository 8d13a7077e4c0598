/*
 * Walks the structure tree one element per call, keeping its place in a queue, and chains such
 * walks into a list of passes.
 */
#include "layout/steps/tree_passes.h"

#include "base/limits.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

StageResult TreeWalk::Next(CJXQDFLR_StructureElement& root,
                           base::FunctionRef<Visit(CJXQDFLR_StructureElement&)> visit) {
  if (queue_.empty()) queue_.push_back(&root);
  CJXQDFLR_StructureElement& element = *queue_.front();
  const Visit answer = element.IsRetired() ? Visit::kSkip : visit(element);
  // The element stays in front for the next call. Once the limit is reached, kAgain acts like
  // kDescend, so a visit that never settles cannot hold up the walk.
  if (answer == Visit::kAgain && ++repeats_ < base::limits::kMaxRepeatedVisits) return kMore;

  repeats_ = 0;
  queue_.pop_front();
  if (answer != Visit::kSkip) queue_.insert(queue_.end(), Children(element).begin(), Children(element).end());
  return queue_.empty() ? kDone : kMore;
}

StageResult TreePasses::Next(CJXQDFLR_StructureElement& root, std::span<const TreePass> passes) {
  while (pass_ < passes.size() && !passes[pass_].editions[root.GetVersion()]) ++pass_;
  if (pass_ < passes.size() && walk_.Next(root, passes[pass_].visit) == kDone) {
    AssertSoundTree(&root, passes[pass_++].name);
  }
  // If only passes for another edition remain, the next call skips them and returns kDone without
  // a visit.
  if (pass_ < passes.size()) return kMore;
  pass_ = 0;
  return kDone;
}

}  // namespace layout
