#pragma once

#include <vector>

#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// A program may write the lines of two columns as one text each. So while a region is looked at, its texts
// are in words, which can go to either side of a cut. Afterwards only those stay in words that the cut runs
// through.
class CJXQDFLR_TextEleSplitor {
 public:
  explicit CJXQDFLR_TextEleSplitor(const ColumnContext& context) : context_(context) {}

  // These change the content of all sections below the region. Each leaves it in painting order.
  void SplitTextElements();
  // Follows the context's split result; without a cut, all texts are whole again.
  void RestoreTextElements();

 private:
  struct SplitText {
    CJXQDFLR_TextElement* text;  // has its first word
    ElementList others;
  };
  struct TextSplitRecord {
    CJXQDFLR_StructureElement* section;
    std::vector<SplitText> texts;
  };

  void SplitSection(CJXQDFLR_StructureElement& section);

  const ColumnContext& context_;
  std::vector<TextSplitRecord> records_;
};

}  // namespace layout::ColumnSplit
