#pragma once

// The tests behind Recognize, which keeps their answers. The block is a band of lines and has its pieces;
// `probe` is a place along them.

#include "layout/columnsplit/context/column_context.h"

namespace layout::ColumnSplit {

using LocalTest = LocalAnswer(const ColumnContext& context, const ColumnBlock& block,
                              const CJXQDFLR_FloatRange& probe);

LocalTest FindBarCodeAt;
LocalTest FindIconsAt;           // a bullet or a symbol beside the text that it belongs to
LocalTest FindRunningTextAt;     // most lines read on there
LocalTest FindFormulaAt;         // the pieces there are one formula
LocalTest FindHighlightAt;       // one colour lies behind the lines there
LocalTest FindInlineFigureAt;    // a figure stands in lines that run through the place
LocalTest FindRunningFiguresAt;  // a figure, or the blank between two that are one

}  // namespace layout::ColumnSplit
