#pragma once

// The tests behind TestBlockType, which keeps their answers.

#include "layout/columnsplit/context/column_context.h"

namespace layout::ColumnSplit {

using BlockTest = bool(const ColumnContext& context, const ColumnBlock& block);

BlockTest IsDispersedPhrases;      // short phrases far apart, in all of its lines
BlockTest IsNumberedLine;          // one line that begins with a number: "3. Results"
BlockTest IsSpacedTitle;           // a large title with wide spaces between its characters
BlockTest IsPageFooter;            // low on the page, and apart from what stands above
BlockTest IsHeaderOfTableSection;  // one short line above the rows of a table
BlockTest IsHeaderApart;           // heads what follows without belonging to its columns
BlockTest HoldsFormula;

BlockTest IsWhiteOnly;
BlockTest IsBarCodeBand;
BlockTest IsLineDiagram;  // text, and the rules and paths that cover most of the same place
BlockTest IsSheetMusic;

BlockTest IsInRuledTable;
BlockTest IsRowBetweenRules;  // cells parted by short vertical rules
BlockTest HasParallelColumns;
BlockTest IsWrittenTheOtherWay;  // vertical text among horizontal text
BlockTest IsInWideTextFlow;      // a line of a text that runs through nearly the whole region

// ---- What several of them ask

inline bool IsBandOfLines(const ColumnBlock& block) { return block.axis == Axis::Y; }
inline CJXQDFLR_FloatRange ExtentAcrossLines(const ColumnBlock& block) {
  return IsBandOfLines(block) ? block.extent : block.cross_extent;
}
inline CJXQDFLR_FloatRange ExtentAlongLines(const ColumnBlock& block) {
  return IsBandOfLines(block) ? block.cross_extent : block.extent;
}

// Returns whether these are the bars of a bar code: at least six, narrow, equally high and close together.
bool AreBarsOfCode(const ColumnContext& context, ElementSpan elements);

}  // namespace layout::ColumnSplit
