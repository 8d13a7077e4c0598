#pragma once

// Rules that part running heads and footnotes from the text, drawn as one object or as many dots and dashes.

#include "layout/processors/detection/analyzer_raster.h"

namespace layout {

// Rules and text this close to each other touch.
inline constexpr float kClose = 2.5f;

struct ObjectPieces {
  ElementList elements;
  CJXQDFLR_Rect box;
};
// The elements of each page object, in painting order; those without an object stand together.
std::vector<ObjectPieces> GroupByPageObject(ElementSpan elements);

// Returns whether it is a rule or a dot, of graphics or of thin characters.
bool MayBeStroke(const ObjectPieces& pieces);

// Paints the elements on the raster and returns the boxes of what is flat and long there.
std::vector<CJXQDFLR_Rect> FindFlatStrokes(ElementSpan elements, const CJXQDFLR_Rect& page,
                                           CJXQDFLR_BaseAnalyzer& raster);

}  // namespace layout
