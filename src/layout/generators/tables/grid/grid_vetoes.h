#pragma once

// What has rulings and is no ruled table.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether a graphic that was set aside lies over the whole section, and was painted after it.
bool HasLaterGraphicOverRegion(const TableRegion& region);

// Returns whether two rules, nearly as long as a very small section, enclose its content.
bool HasEnclosingRules(const TableRegion& region);

// Returns whether it is a framed picture, or thousands of elements that make an even pattern of lines and
// hold next to no text.
bool IsTextureRegion(const TableRegion& region);

// Returns false for a dense grid that pictures draw, such as a chart or a pattern.
bool CheckImageGrid(const TableRegion& region);

}  // namespace layout
