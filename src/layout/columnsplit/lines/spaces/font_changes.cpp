// Spaces at which the looks of the text change, and the one before the number of a formula.

#include <cstdlib>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/space_parses.h"
#include "layout/elements/element_access.h"

namespace layout::ColumnSplit {
namespace {

ElementList ElementsOf(const ColumnContext& context, const ColumnTextLine& line, const LineItem& item) {
  return ElementsOver(context, line.elements, item.extent, Axis::X);
}

}  // namespace

// The sizes on each side are of one kind, or all on one side are larger.
bool IsFontDiffGap(const ColumnContext& context, const LineGapPair& space) {
  const float left_size = space.Left().last_font_size, right_size = space.Right().first_font_size;
  if (std::fabs(left_size - right_size) < 1) return false;
  SizeRange left, right;
  const bool is_left_uniform =
      AreElementSizesUniform(context, ElementsOf(context, *space.line, space.Left()), left_size, &left);
  const bool is_right_uniform =
      AreElementSizesUniform(context, ElementsOf(context, *space.line, space.Right()), right_size, &right);
  return (is_left_uniform && is_right_uniform) || right.smallest - left.largest > 1 ||
         left.smallest - right.largest > 1;
}

bool IsRotationDiffGap(const ColumnContext& context, const LineGapPair& space) {
  // Both lists are in the order of the line.
  const ElementList left = ElementsOf(context, *space.line, space.Left());
  const ElementList right = ElementsOf(context, *space.line, space.Right());
  if (left.empty() || right.empty()) return false;
  constexpr int kLevel = 4;  // degrees
  const int turn = std::abs(MatrixQuarterTurnAngle(left.back()->GetMatrix()) -
                            MatrixQuarterTurnAngle(right.front()->GetMatrix()));
  return std::min(turn, 360 - turn) > kLevel;
}

bool IsFormularGap(const ColumnContext& context, const LineGapPair& space) {
  if (!IsBracketedLineTail(context, space)) return false;
  const ColumnBlock* block = FindSingleBlockOverlapping(context, space.line->extent, Axis::Y);
  return block && (IsFormulaBlock(context, *block) ||
                   Recognize(context, *block, LocalQuestion::kFormula, space.Left().extent));
}

}  // namespace layout::ColumnSplit
