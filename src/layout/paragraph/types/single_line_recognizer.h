#pragma once

#include "layout/paragraph/types/recognizer.h"

namespace layout {

// Takes any single line for a paragraph, with a low score, so that every line of a block can be covered. It
// also sees to it that no line is used twice.
class CJXQDFLR_TBPDumbRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  using CJXQDFLR_TBPRecognizer::CJXQDFLR_TBPRecognizer;

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) override;
  bool GivesUp() const override { return true; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;
};

}  // namespace layout
