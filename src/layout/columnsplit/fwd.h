/*
 * Lets headers name these types without including their definitions.
 */
#pragma once

namespace layout::ColumnSplit {

class ColumnContext;
class Gap;
struct ColumnBlock;
struct ColumnSplitResult;
struct ColumnTextLine;
struct LineItem;

}  // namespace layout::ColumnSplit
