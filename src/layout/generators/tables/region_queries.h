#pragma once

// What the generators of tables ask of a region.

#include "layout/generators/tables/element_tests.h"

namespace layout {

// The rulings that run through the picture nearly from end to end, without a break.
std::vector<int> CollectFullSpanLines(const TableRegion& region, Axis axis);
// Around the rulings, from where the first begins to where the last ends. Empty when there are none.
PixelRect MeasureGridExtent(const KeyBitmap& picture, const BitmapLineSet& positions);
// Where rulings lie on the page, as exactly as the elements tell: rows by their middle, columns by the ends
// of rows.
PerAxis<std::map<int, float>> MapRulingPixelsToPage(const TableRegion& region);
// A drawing without text has a scale along its left edge and its bottom.
bool HasTickMarkedOuterLines(const TableRegion& region);

enum class TextDecoration : uint8_t { kUnderline, kLinkUnderline };
// Whether a rule belongs to the text above it, and is no ruling. `paths` are those of the region; `line` is
// the place of the rule in the picture.
bool IsTextDecorationLine(const TableRegion& region, const PathNeighbours& paths,
                          const CJXQDFLR_ContentElement& element, const PixelRect& line,
                          TextDecoration decoration);

}  // namespace layout
