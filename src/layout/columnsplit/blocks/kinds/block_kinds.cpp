#include "layout/columnsplit/blocks/kinds/block_kinds.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// One line that begins with a number: "3. Results".
bool IsListItem(ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  if (block.axis != Axis::Y || block.extent.Length() > 1.2f * size || block.profile.CoverageRatio() < 0.7f ||
      block.profile.ExtremeGap(Extreme::kLargest) > size) {
    return false;
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  return line && !line->items.empty() && IsNumberingChar(line->items.front().FirstChar());
}

}  // namespace

bool TestBlockType(ColumnContext& context, ColumnBlock& block, BlockKind kind) {
  return AskOnce(block.kinds, kind, [&] {
    switch (kind) {
      case BlockKind::kListItem:
        return IsListItem(context, block);
      default:
        return false;  // the other kinds have no test yet
    }
  });
}

}  // namespace layout::ColumnSplit
