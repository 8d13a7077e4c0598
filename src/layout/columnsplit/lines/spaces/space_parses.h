#pragma once

// The tests behind TestInlineGap, which keeps their answers.

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

bool IsRObjSucGap(ColumnContext& context, const LineGapPair& space);
bool IsCompositeDelmGap(ColumnContext& context, const LineGapPair& space);
bool IsFontDiffGap(ColumnContext& context, const LineGapPair& space);
bool IsRotationDiffGap(ColumnContext& context, const LineGapPair& space);
bool IsFormularGap(ColumnContext& context, const LineGapPair& space);
bool IsSemanticSucGap(ColumnContext& context, const LineGapPair& space);

}  // namespace layout::ColumnSplit
