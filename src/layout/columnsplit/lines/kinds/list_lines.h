#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns whether it begins with a label or a bullet, and so do lines around it; or it holds several labelled
// pieces.
bool IsListLine(const ColumnContext& context, const ColumnTextLine& line);

// Returns whether it names the table below: "表3", "续表", "单位：元", or text larger than that around it.
bool IsTableTitleLine(const ColumnContext& context, const ColumnTextLine& line);

}  // namespace layout::ColumnSplit
