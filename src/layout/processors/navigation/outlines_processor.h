#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "layout/elements/document_outline.h"
#include "layout/processors/navigation/page_targets.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_OutlinesProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  std::vector<CJXQDFLR_OutlineEntry> page_outlines;  // those that lead to this page
  std::optional<PageTargets> targets;
  // How well the title of a printed table of contents fits a line, for the best one so far.
  std::unordered_map<const CJXQDFLR_StructureElement*, float> scores;
};

// Tells the lines that bookmarks and printed tables of contents lead to that they are titles, and of which
// level. First it settles the pages that the printed numbers mean.
class CJXQDFLR_OutlinesProcessor final : public Step<CJXQDFLR_OutlinesProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  void CollectPageEntries();
  void AssignOutlineEntry(const CJXQDFLR_OutlineEntry& entry);
};

}  // namespace layout
