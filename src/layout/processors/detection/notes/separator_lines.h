#pragma once

#include "layout/elements/element_access.h"

namespace layout {

// A short rule above the footnotes of a page or a column.
struct SeparatorLine {
  ElementList elements;
  CJXQDFLR_Rect box;
};
std::vector<SeparatorLine> FindSeparatorLines(ElementSpan elements, const CJXQDFLR_Rect& page);

// The rules themselves, what lies below the highest of them, and the rest of the lower half, without images.
struct FootnoteArea {
  ElementList rules, below, between;
};
FootnoteArea DivideAtSeparators(ElementSpan elements, std::span<const SeparatorLine> separators);

// Grids of the searches for footnotes have this many cells along their longer side.
inline constexpr float kFootnoteRaster = 415.999f;

}  // namespace layout
