#pragma once

#include <memory>
#include <unordered_map>

#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_SectionReverseProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList sections;
  std::unordered_map<const CJXQDFLR_StructureElement*, int> times_listed;
  std::unique_ptr<CJXQDFLR_ElementAggregateProcessor> current;
};

// Runs a fresh step on every section of the page, in document order. Then come the sections found in those
// that are done, which the step may have made or changed; none is visited more than twice.
class SectionWalk : public Step<CJXQDFLR_SectionReverseProcessorState> {
 private:
  virtual std::unique_ptr<CJXQDFLR_ElementAggregateProcessor> MakeStep() const = 0;

  Status Run(IJXQDFLR_CallBack* callback) final;
  Status RunOn(CJXQDFLR_StructureElement& section, IJXQDFLR_CallBack* callback);
  void ListSectionsIn(const CJXQDFLR_StructureElement& element);
};

template <class SectionStep>
class CJXQDFLR_SectionReverseProcessor final : public SectionWalk {
  std::unique_ptr<CJXQDFLR_ElementAggregateProcessor> MakeStep() const override {
    return std::make_unique<SectionStep>();
  }
};

}  // namespace layout
