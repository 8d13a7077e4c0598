/*
 * Cuts a line into pieces at its wide blanks. SplitAtWideGaps derives a width from the line and
 * lets RegroupLineItems join copies of the items over all narrower gaps; SplitIntoTitles adds to
 * each piece its place in the column and the lead in font size over the lines around.
 */
#include "layout/columnsplit/lines/kinds/line_pieces.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"

namespace layout::ColumnSplit {

// Both arguments are changed: afterwards there is one piece for each remaining range, in the same
// order. Items and ranges must run from left to right, because `next` never goes back. With fewer
// than two ranges nothing is touched.
void RegroupLineItems(CJXQDFLR_RangeList& ranges, std::vector<LineItem>& items, float width) {
  if (ranges.Count() < 2) return;
  RangeListCloseGapsBelow(ranges, width);
  std::vector<LineItem> pieces(ranges.Count());
  size_t next = 0;
  for (int i = 0; i < ranges.Count(); ++i) {
    const CJXQDFLR_FloatRange range = ranges.At(i);
    // The negated comparison also lets an item pass whose start is not a number; otherwise the
    // loop would stop at it for good.
    for (; next < items.size() && !(items[next].extent.lo >= range.hi); ++next) {
      LineItem& item = items[next];
      if (!range.Contains(item.extent)) continue;
      LineItem& piece = pieces[i];
      // The first item is moved in whole and brings all its fields; later ones only extend it.
      if (!piece.extent.HasLength()) {
        piece = std::move(item);
        continue;
      }
      piece.extent.Union(item.extent);
      piece.profile.AddAll(item.profile);
      piece.last_font_size = item.last_font_size;
      piece.text.append(item.text);
    }
  }
  items = std::move(pieces);
}

std::vector<LineItem> SplitAtWideGaps(const ColumnTextLine& line) {
  CJXQDFLR_RangeList ranges = line.item_ranges;
  std::vector<LineItem> pieces = line.items;
  const float size = line.font_size, widest = ranges.ExtremeGap(Extreme::kLargest);
  // At size 10 a widest gap of 60 gives 30, one of 100 gives 40 at most, and one of 12 gives 10.
  // Gaps below the font size are therefore closed in any case.
  RegroupLineItems(ranges, pieces, std::min(4 * size, std::max(size, 0.5f * widest)));
  return pieces;
}

std::vector<TextSegment> SplitIntoTitles(const ColumnContext& context, const ColumnTextLine& line) {
  const float near = std::clamp(5 * GetContextMinUnit(context), 40.0f, 75.0f);
  const ColumnTextLine* above = NeighbourLine(context, line, Neighbour::kBefore);
  const ColumnTextLine* below = NeighbourLine(context, line, Neighbour::kAfter);
  // Measured against the larger neighbour: 14 between 10 and 12 leads by 2. A line without a
  // neighbour on one side has no lead.
  const float lead = above && below ? line.font_size - std::max(above->font_size, below->font_size) : 0;

  std::vector<TextSegment> titles;
  for (LineItem& piece : SplitAtWideGaps(line)) {
    using enum TextSegment::Placement;
    const auto is_near = [&](Align edge) {
      return RangesWithinDistance(piece.extent, context.box.Horizontal(), near, edge);
    };
    // The start is tested first, so a piece that comes near both edges stands at the start.
    titles.push_back({.extent = piece.extent,
                      .index_range = piece.index_range,
                      .text = std::move(piece.text),
                      .placement = is_near(Align::Starts) ? kAtStart
                                   : is_near(Align::Ends) ? kAtEnd
                                                          : kInside,
                      .font_size_lead = std::max(lead, 0.0f)});
  }
  return titles;
}

}  // namespace layout::ColumnSplit
