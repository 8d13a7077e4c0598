#pragma once

// Where the content of a table lies on the page. Text is measured by its characters, all else by its box.

#include "layout/elements/element_access.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/measure/char_size.h"

namespace layout {

// A picture counts with the labels beside it, where these are known.
inline CJXQDFLR_Rect ContentBoxOf(const CJXQDFLR_BorderInfoData& lines,
                                  const CJXQDFLR_ContentElement& element) {
  const auto with_labels = lines.share.element_boxes.find(&element);
  return with_labels == lines.share.element_boxes.end() ? BoxOf(element) : with_labels->second;
}

// All that may lie in the area. Lines on the page and rows of pixels can be a few pixels apart.
inline ElementList ElementsAround(const Area& area) {
  constexpr int kApart = 4;  // pixels
  const CJXQDFLR_IntRange rows = area.Span(Axis::Y);
  return area.content().ElementsIn({rows.begin - kApart, rows.end + kApart});
}

// Collects what the elements that belong to the cell cover along an axis.
void CollectExtentsInRect(const CJXQDFLR_BorderInfoData& lines, ElementSpan elements,
                          const CJXQDFLR_Rect& cell, Axis axis, CJXQDFLR_RangeList& extents);

}  // namespace layout
