#pragma once

// What the generators of tables ask of a region.

#include "layout/generators/tables/element_tests.h"

namespace layout {

// The rulings that run through the picture nearly from end to end, without a break.
std::vector<int> CollectFullSpanLines(const TableRegion& region, Axis axis);
// Around the rulings. Empty when there are none.
PixelRect MeasureGridExtent(const TableRegion& region);
// Where rulings lie on the page, as exactly as the elements tell: rows by their middle, columns by the ends
// of rows.
PerAxis<std::map<int, float>> MapRulingPixelsToPage(const TableRegion& region);
// False for a drawing whose outer lines are scales with ticks.
bool HasTickMarkedOuterLines(const TableRegion& region);

enum class TextDecoration : uint8_t { kUnderline, kRedLineThroughText };
// Whether a rule belongs to text, and is no ruling. `box` is its place in the picture.
bool IsTextDecorationLine(const TableRegion& region, const RuleNeighbours& rules,
                          const CJXQDFLR_ContentElement& element, const PixelRect& box,
                          TextDecoration decoration);

// The elements that draw the four lines around the cell. Collects them if that has not been done.
const ElementList& CollectCellBorderElements(const TableRegion& region, CJXQDFLR_TableCell& cell);

}  // namespace layout
