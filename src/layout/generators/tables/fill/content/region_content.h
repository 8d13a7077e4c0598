#pragma once

// What of a table region is content, and what draws the table itself? Rules, frames and shaded areas are no
// content; underlines, symbols, and lines that are to be written on are.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

enum class Images : uint8_t { kTaken, kLeftOut };

// Fills `content`, `images`, `shaded_areas` and `turned_texts`, and tells the lines where the strokes that
// draw them lie on the page. False when there is no content.
bool BuildElementRowMap(Fill& fill, Images images = Images::kTaken);

// A part of the region with all that was painted there, lines too. For questions before the content is known.
Area PaintedAt(const Fill& fill, const PixelRect& box);

}  // namespace layout
