#pragma once

#include <optional>

#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/invisible_content_rule.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_ArtifactProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  // One rule on its way through the page.
  struct Pass {
    StructureList blocks;
    size_t next = 0;
    Partition partition = {};
  };

  std::optional<Pass> pass;
  ArtifactFindings findings;
  CompoundPathSplitter compound_paths;
  InvisibleContentSearch invisible;
};

// Parts the content of a page from what is none: what cannot be seen, drawings of thousands of strokes, and
// headers, footers and watermarks that are easily told. The steps after it see the rest.
class CJXQDFLR_ArtifactProcessor final : public Step<CJXQDFLR_ArtifactProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
