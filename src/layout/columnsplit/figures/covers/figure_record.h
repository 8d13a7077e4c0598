#pragma once

// Figures that stand in a region's columns without being one: pictures over several columns, and pictures
// that text flows around.

#include <vector>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

enum class FigureKind : uint8_t { kCoversColumns, kFloatsInText };

struct FigureRecord {
  CJXQDFLR_FloatRange extent;  // across the lines
  ElementList elements;
  bool is_confirmed = false;  // it is to be a section of its own
};

// Those of a kind, in painting order. They are looked for when first asked about.
std::vector<const FigureRecord*> CollectFigureCoversByFlags(ColumnContext& context, FigureKind kind,
                                                            bool only_confirmed);

}  // namespace layout::ColumnSplit
