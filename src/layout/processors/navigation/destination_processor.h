#pragma once

#include <optional>
#include <vector>

#include "layout/elements/tree/structure_element.h"
#include "layout/processors/navigation/page_targets.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_DestinationProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  std::vector<LinkDestination> page_links;  // that lead to this page, from anywhere in the document
  std::optional<PageTargets> targets;
};

// Tells the lines that links of the document lead to by which key the links name them.
class CJXQDFLR_DestinationProcessor final : public Step<CJXQDFLR_DestinationProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  void CollectPageDestinations();
  void LinkLines(const LinkDestination& link);
};

// An object's number names it; only without one does the name count.
bool LinkRefListContains(const std::vector<LinkEntry>& references, const LinkEntry& key);

}  // namespace layout
