#pragma once

// How large is the text, in page units? Producers write size 1 and scale the glyphs, or the reverse, so the
// stated size is checked against the font's box, its face, and the span and line that hold the text.

#include <optional>
#include <vector>

#include "layout/elements/fwd.h"

namespace layout {

// Measures text that has a font, and a path or image in which characters have been recognised.
std::optional<float> GetElementFontSize(const CJXQDFLR_ContentElement& element);

// Collects from those elements that have one.
std::vector<float> CollectElementFontSizes(ElementSpan elements);

// The plain mean of the same sizes below these elements, and of the lines recognised in graphics that stand
// for text. 0 when there are none.
float AverageElementSize(StructureSpan elements);

// The mean of the middle 70 % of the sizes; for a structure element, of all content below it.
std::optional<float> MeanFontSize(ElementSpan elements);
std::optional<float> MeanFontSize(const CJXQDFLR_StructureElement& element);

}  // namespace layout
