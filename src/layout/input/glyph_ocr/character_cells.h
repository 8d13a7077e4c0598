#pragma once

// From the reading of a pictured line back to characters on the page, each with its box and colour.

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "layout/elements/element_parts.h"
#include "layout/elements/ink/argb_pixels.h"
#include "layout/elements/ink/element_rendering.h"

namespace layout {

// A cell of columns for each expected span, from left to right. A model tells only roughly where a character
// is; the cells follow the ink. The picture lies on white. Nothing when the ink cannot be shared out.
std::optional<std::vector<CJXQDFLR_IntRange>> AssignInkColumnsToCells(
    ArgbPixels pixels, std::span<const CJXQDFLR_FloatRange> expected);

// `pixels` has rows counting downwards, and `bottom` is the last row within it.
CJXQDFLR_Rect PixelRectToPageRect(const ElementPicture& picture, float scale, const CJXQDFLR_Rect& pixels);

// Returns those cells in page space.
std::optional<std::vector<CJXQDFLR_Rect>> SplitGlyphBitmapIntoCells(
    const ElementPicture& picture, float scale, std::span<const CJXQDFLR_FloatRange> expected);

// The commonest colour that is not the paper's, or the mean of them all if none stands out or `scale` is not
// given. Black without ink.
Argb GetDominantInkColor(ArgbPixels pixels, std::optional<float> scale);

// One part for each character and its box. `source` shows the elements. Nothing if they have no area, or if
// there are not as many boxes as characters.
std::optional<std::vector<CJXQDFLR_ElementPart>> BuildOcrCharItems(ArgbPixels source, ElementSpan elements,
                                                                   std::u16string_view text,
                                                                   std::span<const CJXQDFLR_Rect> boxes);

}  // namespace layout
