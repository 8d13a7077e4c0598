#pragma once

// Short strokes among text, such as the lines under titles, and what they say about columns:
//
//        2021        2022       -> two spans, on one row of pixels
//      --------    --------
//
// Rows of strokes with the same spans are one block.

#include <optional>

#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// Where strokes lie in a part of the table.
struct BorderEntries {
  SpanTable<CJXQDFLR_IntRangeSet> spans;     // by the rows of pixels that they cover
  SpanTable<CJXQDFLR_FloatRange> page_rows;  // likewise
  std::map<int, float> columns;              // where they begin and end on the page
};
// Returns nothing without any. Those in the first row of pixels don't count.
std::optional<BorderEntries> CollectBorderEntries(std::span<const GridPlace> strokes,
                                                  const PixelRect& region);

struct BorderlessBlock {
  CJXQDFLR_IntRangeSet spans, rows;

  bool IsEmpty() const { return spans.IsEmpty() || rows.IsEmpty(); }
};
using BorderlessBlocks = std::vector<BorderlessBlock>;

BorderlessBlocks BuildBorderBlocks(const PixelRect& region, const SpanTable<CJXQDFLR_IntRangeSet>& rows);

// What the strokes mean, seen with the text: `columns` and `rows` are what it covers. `pixel` is about the
// size of a character.
struct BlockSurroundings {
  CJXQDFLR_RangeList columns;
  const std::map<int, float>& places;  // BorderEntries::columns
  float pixel;

  // Returns null unless both ends are known.
  CJXQDFLR_FloatRange SpanToPageRange(CJXQDFLR_IntRange span) const;
};

// The topmost block, if others divide one of its spans.
std::optional<BorderlessBlock> FindStackedHeader(const PixelRect& region, const BorderlessBlocks& blocks);
// Its spans reach as far as those below, unless text stands in between.
void WidenHeaderSpans(const BlockSurroundings& text, const BorderlessBlocks& blocks, BorderlessBlock& header);

// Spans grow to the wider ones of other blocks, as far as no wide gap lies in between. Blocks whose spans are
// all in another one then belong to it.
void WidenBlockLayouts(const BlockSurroundings& text, BorderlessBlocks& blocks);
void MergeContainedBlocks(BorderlessBlocks& blocks);

// ---- Lines from a block

// By their pixel. One without a place lies at the side of the region; NaN stands for a place that was not
// found.
struct ProposedColumns {
  std::map<int, std::optional<float>> places;
  bool are_complete = false;
};
ProposedColumns CollectBlockColumnSeparators(const TableRegion& table, const PixelRect& region,
                                             const BlockSurroundings& text,
                                             const CJXQDFLR_IntRangeSet& spans);
// Where lines exist between the same two spans, these are meant.
void SnapColumnSeparators(const CJXQDFLR_BorderInfoData& lines, const PixelRect& region,
                          const BorderlessBlock& block, const CJXQDFLR_RangeList& columns,
                          std::map<int, std::optional<float>>& places);

// The strokes of the block that lie between rows of text, each with its place on the page. Nothing when one
// cuts through text.
std::optional<std::map<int, CJXQDFLR_FloatRange>> CollectBlockRowSeparators(
    const SpanTable<CJXQDFLR_FloatRange>& page_rows, const CJXQDFLR_RangeList& text_rows,
    const CJXQDFLR_IntRangeSet& rows);

}  // namespace layout
