#pragma once

#include <vector>

#include "layout/elements/element_access.h"

namespace layout {

// The rectangles that thin paths and images close on all four sides.
std::vector<CJXQDFLR_Rect> FindRuledFrames(ElementSpan elements);

// Parts the rules around a region from what is in it: those that span most of it and meet, and long
// horizontal ones that close no box. Both lists are in the order of `elements`.
struct FrameLines {
  ElementList frame, others;
};
FrameLines SplitFrameLines(ElementSpan elements);

}  // namespace layout
