#pragma once

#include <span>
#include <unordered_map>

#include "layout/steps/processor.h"
#include "layout/textrun/text_run_organizer.h"

namespace layout {

// All passes, in order.
std::span<const CJXQDFLR_TextRunOrganizer> TextRunOrganizers();

struct CJXQDFLR_TextRunProcessorState : CJXQDFLR_ElementAggregateProcessorState {
  // Elements whose children are lines: what stands inside another comes before it.
  StructureList flows;
  // What comes next in the first of them.
  size_t organizer = 0, line = 0;
  std::unordered_map<const CJXQDFLR_StructureElement*, LineTraits> traits;  // of lines that have not changed
};

// Puts the runs of all lines of a section in order.
class CJXQDFLR_TextRunProcessor final : public Step<CJXQDFLR_TextRunProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;

  // Lets one pass work on one line of the section. kDone when all passes have seen all lines.
  StageResult OrganizeNextLine(CJXQDFLR_StructureElement& flow);
  // Returns false when it has no work there.
  bool Organize(const CJXQDFLR_TextRunOrganizer& organizer, CJXQDFLR_StructureElement& flow, size_t index);
};

}  // namespace layout
