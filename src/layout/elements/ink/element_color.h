#pragma once

// The one colour that elements show on the page.
//
// There is none where they show several, as most text does with the paper between its strokes. What paints
// nothing, or next to nothing, has the colour kNoInk. Where a clip is given, the null box is no clip.

#include <optional>

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/ink/dominant_color.h"

namespace layout {

// The element keeps the answer about all of it. Statistics are filled only if it had to be rendered.
std::optional<Argb> GetElementColorInRect(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip,
                                          ColorStatistics statistics = {});
inline std::optional<Argb> GetElementColor(const CJXQDFLR_ContentElement& element,
                                           ColorStatistics statistics = {}) {
  return GetElementColorInRect(element, {}, statistics);
}
// The same without asking or telling the element.
std::optional<Argb> ComputeElementColor(const CJXQDFLR_ContentElement& element,
                                        const CJXQDFLR_Rect& clip = {}, ColorStatistics statistics = {});

// Several are rendered together, each time anew. For `test_edges` see ColorQuestion.
std::optional<Argb> GetElementsColorByRendering(ElementSpan elements, const CJXQDFLR_Rect& clip,
                                                bool test_edges, ColorStatistics statistics = {});
inline std::optional<Argb> GetElementsColor(ElementSpan elements, bool test_edges) {
  return GetElementsColorByRendering(elements, {}, test_edges);
}

// The same, but nothing too where they leave the paper bare.
inline std::optional<Argb> InkColor(ElementSpan elements, const CJXQDFLR_Rect& clip = {}) {
  const std::optional<Argb> color = GetElementsColorByRendering(elements, clip, /*test_edges=*/false);
  return color == kNoInk ? std::nullopt : color;
}

}  // namespace layout
