#pragma once

#include "layout/processors/separate/separate_recognizer.h"

namespace layout {

// Turns a section whose children carry row numbers into lines, one a row:
//
//   [see] row 0, [fig. 1 and its logo] row 0, [below] row 1
//   becomes  line: span "see", span "fig. 1 and its", figure;  line: span "below"
class CJXQDFLR_LineRecognizer final : public CJXQDFLR_SeparateRecognizer {
 public:
  using CJXQDFLR_SeparateRecognizer::CJXQDFLR_SeparateRecognizer;

  bool Recognize(CJXQDFLR_StructureElement& section) override;

 private:
  StructureList MakeLines(CJXQDFLR_StructureElement& section, StructureList& numbered, int row_count);
};

}  // namespace layout
