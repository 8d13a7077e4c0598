#pragma once

// A short line of its own in the middle of the region, over or under several columns:
//
//               Results
//   In the first year,    The second year
//   all went well.        was different.

#include <optional>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

struct CentredTitle {
  CJXQDFLR_FloatRange extent;  // along the line
  float font_size;

  // The bands on the other side of the gap, until they are as wide as the title and more than a line high.
  CJXQDFLR_FloatRange rows;
  CJXQDFLR_RangeList columns;  // what they cover, but for gaps within their words
  bool is_centred;             // the title, above or below them

  // A gap between the columns lies at the title.
  bool StandsOverGutter() const;
};

// Looks above and below a gap between bands, which is given by its index; -1 has no title.
std::optional<CentredTitle> FindCentredTitle(const ColumnContext& context, const ColumnStrips& bands,
                                             int gap);

}  // namespace layout::ColumnSplit
