/*
 * Answers a question about a place along a band by giving AskAt a callback, which picks the test
 * for that question and runs it on the divided form of the band. Blocks whose axis is X are
 * refused first. A new LocalQuestion needs its own case in TestForQuestion before it is asked.
 */
#include "layout/columnsplit/blocks/local/local_contents.h"

#include "layout/columnsplit/blocks/local/local_checks.h"
#include "layout/columnsplit/blocks/local/shared_baselines.h"

namespace layout::ColumnSplit {
namespace {

LocalTest* TestForQuestion(LocalQuestion question) {
  switch (question) {
    case LocalQuestion::kBarCode:
      return FindBarCodeAt;
    case LocalQuestion::kIconBesideText:
      return FindIconsAt;
    case LocalQuestion::kTextReadsOn:
      return FindRunningTextAt;
    case LocalQuestion::kFormula:
      return FindFormulaAt;
    case LocalQuestion::kHighlight:
      return FindHighlightAt;
    case LocalQuestion::kSharedBaselines:
      return FindSharedBaselines;
    case LocalQuestion::kInlineFigure:
      return FindInlineFigureAt;
    case LocalQuestion::kFiguresRunOn:
      return FindRunningFiguresAt;
  }
  return nullptr;
}

}  // namespace

bool Recognize(const ColumnContext& context, const ColumnBlock& block, LocalQuestion question,
               const CJXQDFLR_FloatRange& range) {
  if (block.axis == Axis::X) return false;
  return AskAt(block, question, range, [&](const CJXQDFLR_FloatRange& probe) {
    const ColumnBlock& divided = Divided(context, block);
    const LocalAnswer answer = TestForQuestion(question)(context, divided, probe);
    // What a test noted about icons and highlights sits on the divided block; it is copied over so
    // that a caller finds it on the block it asked about.
    if (&divided != &block) {
      block.local_answers.icons = divided.local_answers.icons;
      block.local_answers.highlights = divided.local_answers.highlights;
    }
    return answer;
  });
}

}  // namespace layout::ColumnSplit
