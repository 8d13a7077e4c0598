#pragma once

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

struct TextBlockInProgress : CJXQDFLR_TextBlockProcessorState {
  StructureList line_elements;
  RecordTable records;
};

// Turns the lines of one text block into paragraphs, lists and whatever else the recognisers find in them.
class CJXQDFLR_TextBlockProcessor final : public Step<TextBlockInProgress> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;

  void CreateSubProcessors();
  void AddLine(CJXQDFLR_StructureElement& element);
  // Offers all ranges that begin with this line to the recognisers.
  void RecognizeFrom(int first_line);
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) const;
  void ApplyBestSegmentation();
};

}  // namespace layout
