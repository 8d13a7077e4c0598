#pragma once

#include "layout/framework/model_modules.h"
#include "layout/processors/detected_headings/heading_candidate.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_HeadingDetectionProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList sections;
  HeadingCandidates candidates;
  std::vector<HeadingCandidate*> numbered_items;  // that are no headings
};

// Finds headings by their look where the document has no bookmarks, and gives them levels that agree from
// page to page. It needs a model, which decides where no rule does; without one it leaves the page as it is.
class CJXQDFLR_HeadingDetectionProcessor final : public Step<CJXQDFLR_HeadingDetectionProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  StageResult FindSections();
  void CollectCandidates();
  void MakeHeadings();
  void AssignLevels();

  CJXQDF_MachineLearning_Module* Model() const;
};

// Finds headings without a number where neither a model nor bookmarks tell: bold or larger lines over running
// text. Their type size gives their level, as it does for numbered ones.
class PlainHeadingProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

// Adds the sections of a page or a part of it, outside tables and figures.
void CollectTextSections(CJXQDFLR_StructureElement& element, StructureList& sections);

}  // namespace layout
