#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "layout/steps/processor.h"

namespace layout {

struct PipelineStep {
  std::string_view name;  // as an observer is told it
  std::unique_ptr<CJXQDFLR_ContextAggregateProcessor> (*make)();
};

template <class Processor>
std::unique_ptr<CJXQDFLR_ContextAggregateProcessor> Make() {
  return std::make_unique<Processor>();
}

// The steps that these options ask for, in order.
std::span<const PipelineStep> StepsFor(const CJXQDFLR_RecognizeOptions& options);

// Runs the steps of one pipeline. Builds with assertions check the tree after each.
class CJXQDFLR_TreeBuildProcessor final : public CJXQDFLR_CompositeProcessor {
 public:
  explicit CJXQDFLR_TreeBuildProcessor(std::span<const PipelineStep> steps) : steps_(steps) {}

  Status Start(ContextRef context) override;

 private:
  bool OnChildFinished(size_t index) override;

  std::span<const PipelineStep> steps_;
};

// Starts `job` afresh with the pipeline of the context's edition. The lite edition overrules some options.
void BuildTreePipeline(const ContextRef& context, CJXQDFLR_CompositeProcessor& job);

}  // namespace layout
