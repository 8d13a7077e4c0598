/*
 * Finds the test that belongs to a kind and asks it through AskOnce, which works on the block's
 * own kinds. The tests are plain functions of a context and a block, so a new kind needs a test
 * and a case in the switch.
 */
#include "layout/columnsplit/blocks/kinds/block_kinds.h"

#include "layout/columnsplit/blocks/kinds/kind_checks.h"

namespace layout::ColumnSplit {
namespace {

// Returns null for a kind that has no test of this form. The switch has no default, so a compiler
// can warn when a new kind is left out.
BlockTest* TestForKind(BlockKind kind) {
  switch (kind) {
    case BlockKind::kInspectionDiagram:
      return IsLineDiagram;
    case BlockKind::kPhrase:
      return IsDispersedPhrases;
    case BlockKind::kFooter:
      return IsPageFooter;
    case BlockKind::kBarCode:
      return IsBarCodeBand;
    case BlockKind::kMusicChords:
      return IsSheetMusic;
    case BlockKind::kSeparateHeader:
      return IsHeaderApart;
    case BlockKind::kListItem:
      return IsNumberedLine;
    case BlockKind::kTableHeader:
      return IsHeaderOfTableSection;
    case BlockKind::kFormula:
      return HoldsFormula;
    case BlockKind::kSpacedTextLine:
      return IsSpacedTitle;
    case BlockKind::kBorderedTable:
      return IsInRuledTable;
    case BlockKind::kPureWhite:
      return IsWhiteOnly;
    case BlockKind::kParallelColumn:
      return HasParallelColumns;
    case BlockKind::kOtherWritingMode:
      return IsWrittenTheOtherWay;
    case BlockKind::kLooseTableRow:
      return IsRowBetweenRules;
    case BlockKind::kAloneInItsBand:
      return IsInWideTextFlow;
    case BlockKind::kFigure:          // asked by IsFigureBand alone
    case BlockKind::kFigureFragment:  // depends on a range too: see IsFragFigureBlock
      break;
  }
  return nullptr;
}

}  // namespace

bool TestBlockType(const ColumnContext& context, const ColumnBlock& block, BlockKind kind) {
  BlockTest* test = TestForKind(kind);
  // Without a test the answer is false and AskOnce is not reached, so nothing is noted for
  // kFigureFragment here. IsFragFigureBlock stores that answer itself, together with its range.
  return test && AskOnce(context, block.kinds, kind, [&] { return test(context, block); });
}

}  // namespace layout::ColumnSplit
