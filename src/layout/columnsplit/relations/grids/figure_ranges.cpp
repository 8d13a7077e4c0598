/*
 * Decides which ranges are only graphics set within text, and gathers what figures and rules
 * cover. The two functions that drop ranges change the caller's list in place, and the one for
 * columns asks IsInlineGraphicsBlock about each block it finds. FiguresAt changes nothing and
 * keeps a missing block (nullopt) apart from a block without figures (an empty list).
 */
#include "layout/columnsplit/relations/grids/figure_ranges.h"

#include <algorithm>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/content_element.h"

namespace layout::ColumnSplit {

void DropRangesInsideOneLine(const ColumnContext& region, CJXQDFLR_RangeList& rows) {
  // The index moves on only when a range stays, since a removal brings the next one to the same
  // place.
  for (int i = 0; i < rows.Count();) {
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(region, rows.At(i));
    if (line && line->extent.Contains(rows.At(i))) {
      rows.RemoveAt(i);
    } else {
      ++i;
    }
  }
}

bool IsInlineGraphicsBlock(const ColumnContext& region, const ColumnBlock& column) {
  if (column.text_profile.IsEmpty() || column.graphic_profile.IsEmpty()) return false;
  return std::ranges::all_of(column.graphic_elements, [&](const CJXQDFLR_ContentElement* element) {
    if (element->LetsContentShowThrough()) return true;
    const CJXQDFLR_Rect box = BoxOf(region, *element);
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(region, box.Vertical());
    if (!line || !FloatRangesOverlapByRatio(box.Vertical(), line->extent, 0.9f)) return false;
    const CJXQDFLR_IntRange text = UniteLineItemIndexRangesInSpan(*line, box.Horizontal());
    // The graphic must share its width with some text of the line and come no later than that text
    // in page order.
    return text.IsValid() && PageObjectOf(*element).begin <= text.begin;
  });
}

bool DropInlineGraphicsRanges(const ColumnContext& region, CJXQDFLR_RangeList& columns) {
  for (int i = 0; i < columns.Count();) {
    const ColumnBlock* column = FindSingleBlockOverlapping(region, columns.At(i), Axis::X);
    // Columns before this one may be gone already, so after false the list is only half thinned
    // and should not be used.
    if (!column) return false;
    if (IsInlineGraphicsBlock(region, *column)) {
      columns.RemoveAt(i);
    } else {
      ++i;
    }
  }
  return true;
}

std::optional<CJXQDFLR_RangeList> FiguresAt(const ColumnContext& region, const CJXQDFLR_FloatRange& range,
                                            Axis axis, const CJXQDFLR_FloatRange& cross_range) {
  if (!cross_range.IsValid()) return std::nullopt;
  ProfileQuery query;
  query.graphics = query.lines = true;
  query.probe = cross_range;
  const bool has_blocks = ForAllBlocksOverlapping(region, range, axis, [&](const ColumnBlock& block) {
    return CollectSubBlockProfilesInSpan(block, query);
  });
  return has_blocks ? std::optional(std::move(query.covered)) : std::nullopt;
}

}  // namespace layout::ColumnSplit
