/*
 * Turns a question about a space into a call of the matching test and keeps the answer in the
 * line, one slot for each space. The forms that take an index or a range first find the space and
 * answer no if there is none. Forgetting clears one kind of answer and leaves the others.
 */
#include "layout/columnsplit/lines/spaces/space_kinds.h"

#include "layout/basics/range_places.h"
#include "layout/columnsplit/lines/spaces/space_parses.h"

namespace layout::ColumnSplit {
namespace {

using SpaceTest = bool(const ColumnContext&, const LineGapPair&);

SpaceTest* TestOf(SpaceKind kind) {
  switch (kind) {
    case SpaceKind::kReadsOn:
      return IsRObjSucGap;
    case SpaceKind::kPartsTexts:
      return IsCompositeDelmGap;
    case SpaceKind::kFontChange:
      return IsFontDiffGap;
    case SpaceKind::kTurnedText:
      return IsRotationDiffGap;
    case SpaceKind::kFormulaNumber:
      return IsFormularGap;
    case SpaceKind::kSameText:
      return IsSemanticSucGap;
  }
  return nullptr;
}

}  // namespace

bool TestInlineGap(const ColumnContext& context, const LineGapPair& space, SpaceKind kind) {
  // A test may ask another question about the same line while its own slot is in use. The count is
  // unchanged then, so this resize moves no slots.
  space.line->spaces.resize(space.line->item_ranges.GapCount());
  return AskOnce(context, space.line->spaces[space.index], kind,
                 [&] { return TestOf(kind)(context, space); });
}

bool TestInlineGapAt(const ColumnContext& context, const ColumnTextLine& line, int index, SpaceKind kind) {
  return index >= 0 && index < line.item_ranges.GapCount() && TestInlineGap(context, {&line, index}, kind);
}

bool TestInlineGapOver(const ColumnContext& context, const ColumnTextLine& line,
                       const CJXQDFLR_FloatRange& range, SpaceKind kind) {
  return TestInlineGapAt(context, line, IndexOfGapHolding(line.item_ranges, range), kind);
}

void ForgetPartingSpaces(const ColumnTextLine& line) {
  for (Answers<SpaceKind>& space : line.spaces) space.Forget(SpaceKind::kPartsTexts);
}

}  // namespace layout::ColumnSplit
