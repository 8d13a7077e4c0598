#pragma once

// Measures and tests of a table region that several generators share.

#include "layout/generators/tables/element_checks.h"

namespace layout {

// Returns the rulings that run nearly from end to end of the picture without a break.
std::vector<int> CollectFullSpanLines(const TableRegion& region, Axis axis);
// Returns the box around the rulings, from the beginning of the first to the end of the last. Empty when
// there are none.
PixelRect MeasureGridExtent(const KeyBitmap& picture, const BitmapLineSet& positions);
// Returns where rulings lie on the page, as exactly as their elements tell. A row line lies at its middle, a
// column line at the ends of row lines.
PerAxis<std::map<int, float>> MapRulingPixelsToPage(const TableRegion& region);
// Returns how many lines of text stand between each two of `rows`, which are lines of pixels.
std::vector<int> CountTextLines(const TableRegion& region, std::span<const int> rows);
// Returns whether the region is a chart without text: its left edge and its bottom have tick marks.
bool HasTickMarkedOuterLines(const TableRegion& region);

enum class TextDecoration : uint8_t { kUnderline, kLinkUnderline };
// Returns whether a rule underlines the text above it, so that it is no ruling. `paths` are those of the
// region, `line` is the place of the rule in the picture.
bool IsTextDecorationLine(const TableRegion& region, const PathNeighbours& paths,
                          const CJXQDFLR_ContentElement& element, const PixelRect& line,
                          TextDecoration decoration);

}  // namespace layout
