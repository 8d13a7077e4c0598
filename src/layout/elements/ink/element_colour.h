#pragma once

// The one colour that elements show on the page.
//
// There is none where they show several, as most text does with the paper between its strokes. What paints
// nothing, or next to nothing, has the colour kNoInk. Where a clip is given, the null box is no clip.

#include <optional>

#include "layout/elements/ink/colour_distance.h"
#include "layout/elements/ink/dominant_colour.h"

namespace layout {

// The element keeps the answer about all of it. Statistics are filled only if it had to be rendered.
std::optional<Argb> GetElementColourInRect(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip,
                                           ColourStatistics statistics = {});
inline std::optional<Argb> GetElementColour(const CJXQDFLR_ContentElement& element,
                                            ColourStatistics statistics = {}) {
  return GetElementColourInRect(element, {}, statistics);
}
// The same without asking or telling the element.
std::optional<Argb> ComputeElementColour(const CJXQDFLR_ContentElement& element,
                                         const CJXQDFLR_Rect& clip = {}, ColourStatistics statistics = {});

// Several are rendered together, each time anew. For `test_edges` see ColourQuestion.
std::optional<Argb> GetElementsColourByRendering(ElementSpan elements, const CJXQDFLR_Rect& clip,
                                                 bool test_edges, ColourStatistics statistics = {});
inline std::optional<Argb> GetElementsColour(ElementSpan elements, bool test_edges) {
  return GetElementsColourByRendering(elements, {}, test_edges);
}

// The same, but nothing too where they leave the paper bare.
inline std::optional<Argb> InkColour(ElementSpan elements, const CJXQDFLR_Rect& clip = {}) {
  const std::optional<Argb> colour = GetElementsColourByRendering(elements, clip, /*test_edges=*/false);
  return colour == kNoInk ? std::nullopt : colour;
}

}  // namespace layout
