#pragma once

#include <memory>
#include <optional>

#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {

// Finds what no reader sees: content off the page, clipped away, hidden, without ink, painted over, or white
// on white. Texts are cut into words on the way, so that each is judged by itself.
class InvisibleContentSearch {
 public:
  InvisibleContentSearch();
  ~InvisibleContentSearch();

  // One step of the search in a block; kDone when the block is finished.
  StageResult SetAsideInvisibleContent(CJXQDFLR_StructureElement& block, const ArtifactFindings& findings,
                                       Partition& partition);

 private:
  struct BlockSearch;

  std::optional<std::vector<ChildRecord>> children_;
  std::unique_ptr<BlockSearch> search_;
};

}  // namespace layout
