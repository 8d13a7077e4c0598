#pragma once

// What is a block? Each question is decided once for a block.

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

bool TestBlockType(ColumnContext& context, ColumnBlock& block, BlockKind kind);

// Whether the blocks that share one of the `figures`, ranges on the block's axis, are pieces of one figure.
bool IsFragFigureBlock(ColumnContext& context, ColumnBlock& block, const CJXQDFLR_RangeList& figures);

inline bool IsInspDiagramBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kInspectionDiagram);
}
inline bool IsPhraseBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kPhrase);
}
inline bool IsFooterBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kFooter);
}
inline bool IsBarCodeBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kBarCode);
}
inline bool IsMusicChordsOnlyBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kMusicChords);
}
inline bool IsSeperateHeaderBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kSeparateHeader);
}
// Lines of music, and the lines of text and headers that belong to them.
inline bool IsMusicChordsBlock(ColumnContext& context, ColumnBlock& block) {
  return IsMusicChordsOnlyBlock(context, block) || IsSeperateHeaderBlock(context, block) ||
         TestBlockType(context, block, BlockKind::kSpacedTextLine);
}
inline bool IsListItemBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kListItem);
}
inline bool IsSectTBHeaderBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kTableHeader);
}
inline bool IsFormulaBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kFormula);
}
inline bool IsBorderTBBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kBorderedTable);
}
inline bool IsPureWhiteBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kPureWhite);
}
inline bool IsParalColumnBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kParallelColumn);
}
inline bool IsDiffWMBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kOtherWritingMode);
}
inline bool IsDiscreteTBRowBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kLooseTableRow);
}
inline bool IsExclusiveInBlockDirBlock(ColumnContext& context, ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kAloneInItsBand);
}

}  // namespace layout::ColumnSplit
