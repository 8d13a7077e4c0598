#pragma once

// Does the text of a group run in horizontal or in vertical lines?
//
// Horizontal is kLeftToRight, also for Arabic, and vertical is kVerticalRightToLeft, also for Mongolian. The
// answer is kUndetermined without text, and kNone for a filled grid of cells that could be read either way;
// callers take that as horizontal.

#include <optional>

#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

struct GroupAnalysis {
  WritingDirection direction = WritingDirection::kUndetermined;
  std::optional<CJXQDFLR_PixelGrid> grid{};  // over the text, if there is any; a cell is the mean font size
};

GroupAnalysis AnalyseElementsToBitmap(ElementSpan elements,
                                      const std::optional<ElementRectRotation>& rotation = {});

inline WritingDirection DetectGroupWritingDirection(ElementSpan elements,
                                                    const std::optional<ElementRectRotation>& rotation = {}) {
  return AnalyseElementsToBitmap(elements, rotation).direction;
}

// Returns whether the text of the group runs in vertical lines. Mostly it has nothing that such lines are
// made of: then the answer is quick.
bool RunsDown(ElementSpan elements);

}  // namespace layout
