#pragma once

#include "layout/processors/separate/separate_recognizer.h"

namespace layout {

// Turns the cells of a table, so far one flat list, into rows:
//
//   [rulings] [cell of rows 0 and 1] [cell of row 1] [cell of row 0]  becomes
//   [rulings] [row: first, third cell] [row: second cell]
//
// A ground that lies under the table, and whatever else has been placed with it, ends up beside it in a
// group.
class CJXQDFLR_TableRowRecognizer final : public CJXQDFLR_SeparateRecognizer {
 public:
  using CJXQDFLR_SeparateRecognizer::CJXQDFLR_SeparateRecognizer;

  bool Recognize(CJXQDFLR_StructureElement& table) override;
};

}  // namespace layout
