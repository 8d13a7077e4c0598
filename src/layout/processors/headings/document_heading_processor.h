#pragma once

#include <optional>
#include <vector>

#include "layout/processors/headings/heading_blocks.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_DocHeadingProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  std::optional<HeadingPage> page;
  std::vector<int> likely_blocks;  // indices, ascending: those that stand where titles stand
  int candidate = -1;
};

// Gives a document its title: one block of the first page becomes a heading of the first level, and headings
// before it become paragraphs.
class CJXQDFLR_DocHeadingProcessor final : public Step<CJXQDFLR_DocHeadingProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  StageResult MeasurePage();
  StageResult SelectLikelyBlocks();
  void SelectHeadingCandidate();
  void ApplyDocumentHeading();

  std::optional<int> FindBlockOfOutline() const;
  int FindBestBlock() const;
  bool PrefixHasHeading(int index) const;
};

}  // namespace layout
