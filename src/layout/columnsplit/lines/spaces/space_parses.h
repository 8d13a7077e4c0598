/*
 * The tests share one signature, so that TestOf can return any of them as a function pointer. A
 * direct call goes past the kept answers, so rules should ask through TestInlineGap.
 */
#pragma once

// The tests behind TestInlineGap, which keeps their answers.

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

bool IsRObjSucGap(const ColumnContext& context, const LineGapPair& space);
bool IsCompositeDelmGap(const ColumnContext& context, const LineGapPair& space);
bool IsFontDiffGap(const ColumnContext& context, const LineGapPair& space);
bool IsRotationDiffGap(const ColumnContext& context, const LineGapPair& space);
bool IsFormularGap(const ColumnContext& context, const LineGapPair& space);
bool IsSemanticSucGap(const ColumnContext& context, const LineGapPair& space);

}  // namespace layout::ColumnSplit
