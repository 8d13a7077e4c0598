#pragma once

#include <optional>

#include "layout/processors/watermarks/watermark_helpers.h"

namespace layout {

// Returns whether it is translucent, or grey but not black.
bool IsFaint(const PaintColors& colors);
// Returns false for what is no text.
bool IsFaintText(const CJXQDFLR_ContentElement& element);

// How near to the beginning or the end of a page, in page objects, a notice is painted.
struct PaintingReach {
  int from_start, from_end;  // it is looked for so far
  int to_edge;               // and must begin, or end, no further away than this
};

// The faint text that is painted in one go at the beginning of a page, or else at its end, if it is one small
// line. `painted` is in painting order.
std::optional<ElementList> FindFaintLine(const CJXQDFLR_Rect& page, ElementSpan painted,
                                         const PaintingReach& reach);

// Adds the images that stand beside a line. False when there is anything else of its height.
bool AddImagesBesideLine(ElementSpan all, ElementList& line);

}  // namespace layout
