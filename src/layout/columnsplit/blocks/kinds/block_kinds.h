/*
 * Gives each kind of block a question of its own. The inline functions pass a fixed BlockKind to
 * TestBlockType, and the answer is kept with the block, so asking again is cheap.
 * IsFragFigureBlock stands apart because its answer also depends on the ranges handed in.
 */
#pragma once

// What is a block? Each question is decided once for a block.

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// For kFigure and kFigureFragment this returns false whatever the block holds, so these two must
// be asked elsewhere.
bool TestBlockType(const ColumnContext& context, const ColumnBlock& block, BlockKind kind);

// Returns whether the blocks that share one of the `figures`, ranges on the block's axis, are pieces of one
// figure.
bool IsFragFigureBlock(const ColumnContext& context, const ColumnBlock& block,
                       const CJXQDFLR_RangeList& figures);

inline bool IsInspDiagramBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kInspectionDiagram);
}
inline bool IsPhraseBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kPhrase);
}
// The first band on the block's axis is not a footer, since a footer is judged against the band
// above it.
inline bool IsFooterBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kFooter);
}
// Holds just for a band without text; a code with its digits in the same block gets a no.
inline bool IsBarCodeBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kBarCode);
}
inline bool IsMusicChordsOnlyBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kMusicChords);
}
inline bool IsSeperateHeaderBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kSeparateHeader);
}
// Returns whether it is lines of music, or the lines of text and headers that belong to them.
inline bool IsMusicChordsBlock(const ColumnContext& context, const ColumnBlock& block) {
  // One of the three kinds is enough. The later ones are asked only after a no, so their answers
  // may still be undecided in the block's kinds.
  return IsMusicChordsOnlyBlock(context, block) || IsSeperateHeaderBlock(context, block) ||
         TestBlockType(context, block, BlockKind::kSpacedTextLine);
}
inline bool IsListItemBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kListItem);
}
inline bool IsSectTBHeaderBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kTableHeader);
}
inline bool IsFormulaBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kFormula);
}
inline bool IsRuledTableBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kBorderedTable);
}
// A block without elements is not white.
inline bool IsPureWhiteBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kPureWhite);
}
inline bool IsParalColumnBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kParallelColumn);
}
inline bool IsDiffWMBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kOtherWritingMode);
}
// Answered by IsRowBetweenRules: the rules around the row matter here, not just its text.
inline bool IsDiscreteTBRowBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kLooseTableRow);
}
// The kind is kAloneInItsBand, and the test behind it is IsInWideTextFlow.
inline bool IsExclusiveInBlockDirBlock(const ColumnContext& context, const ColumnBlock& block) {
  return TestBlockType(context, block, BlockKind::kAloneInItsBand);
}

}  // namespace layout::ColumnSplit
