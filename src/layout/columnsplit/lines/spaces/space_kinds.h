#pragma once

// What is the blank between two items of a line? A question is decided once for a space, however many rules
// ask it.

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

bool TestInlineGap(const ColumnContext& context, const LineGapPair& space, SpaceKind kind);

// The same for the space with that index, or the one that holds a range. No where there is none.
bool TestInlineGapAt(const ColumnContext& context, const ColumnTextLine& line, int index, SpaceKind kind);
bool TestInlineGapOver(const ColumnContext& context, const ColumnTextLine& line,
                       const CJXQDFLR_FloatRange& range, SpaceKind kind);

inline bool IsRObjSucInlineGapAt(const ColumnContext& context, const ColumnTextLine& line, int index) {
  return TestInlineGapAt(context, line, index, SpaceKind::kReadsOn);
}
inline bool IsRObjSucInlineGapOver(const ColumnContext& context, const ColumnTextLine& line,
                                   const CJXQDFLR_FloatRange& range) {
  return TestInlineGapOver(context, line, range, SpaceKind::kReadsOn);
}
inline bool IsCompositeDelmInlineGapOver(const ColumnContext& context, const ColumnTextLine& line,
                                         const CJXQDFLR_FloatRange& range) {
  return TestInlineGapOver(context, line, range, SpaceKind::kPartsTexts);
}
inline bool IsFontDiffInlineGapAt(const ColumnContext& context, const ColumnTextLine& line, int index) {
  return TestInlineGapAt(context, line, index, SpaceKind::kFontChange);
}

// Serves a copy of the line in a region with other content, which may have other delimiters.
void ForgetPartingSpaces(const ColumnTextLine& line);

}  // namespace layout::ColumnSplit
