/*
 * Decides whether one of the two bands at a gap is a short, centred line that stands by itself,
 * and describes the columns next to it. FindCentredTitle takes the narrower band as the candidate
 * and checks its thickness, its width, its place in the region and its ties to neighbouring lines.
 * It then gathers bands away from the title until they are wide and high enough to judge by.
 * StandsOverGutter works on the columns found that way.
 */
#include "layout/columnsplit/relations/centred_title.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"

namespace layout::ColumnSplit {
namespace {

// A line that is joined to none beside it.
bool IsLineOfItsOwn(const ColumnContext& context, const ColumnBlock& band) {
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.extent);
  return line && std::ranges::none_of(std::initializer_list<Neighbour>{Neighbour::kBefore, Neighbour::kAfter},
                                      [&](Neighbour side) {
                                        // A side without a neighbour counts as not joined, so the
                                        // first and the last line can pass.
                                        const ColumnTextLine* next = NeighbourLine(context, *line, side);
                                        return next && CanJoinLinesAcrossGap(context, *next, *line);
                                      });
}

// The band above a gap. A thin rule belongs to what it stands under; null when that is nothing.
const ColumnBlock* TextAbove(const ColumnContext& context, const ColumnBlock& above) {
  const float unit = GetContextMinUnit(context);
  // A band with text, or one thick enough, stands for itself. With a unit of 10, a band without
  // text is passed over below 3.5, and the band before it must then lie within 7.5.
  if (!above.text_profile.IsEmpty() || above.extent.Length() >= std::max(0.35f * unit, 3.0f)) return &above;
  const ColumnBlock* text = FindAdjacentBlock(context, above.extent, Axis::Y, Neighbour::kBefore);
  const float near = std::max(0.75f * unit, 5.0f);
  return text && FloatRangeGapBetween(text->extent, above.extent).Length() <= near ? text : nullptr;
}

}  // namespace

bool CentredTitle::StandsOverGutter() const {
  // Any gutter will do, in one of three ways: its centre is within a font size of the title's, it
  // holds the title, or the title spans it.
  return std::ranges::any_of(Gaps(columns), [&](const RangeGap& gutter) {
    return RangesWithinDistance(extent, gutter.range, font_size, Align::Centres) ||
           gutter.range.Contains(extent) || extent.Contains(gutter.range);
  });
}

std::optional<CentredTitle> FindCentredTitle(const ColumnContext& context, const ColumnStrips& bands,
                                             int gap) {
  if (gap < 0) return std::nullopt;
  const ColumnBlock *above = TextAbove(context, bands.items[gap]), &below = bands.items[gap + 1];
  if (!above) return std::nullopt;
  // When both are equally wide the lower band is the candidate.
  const bool is_above = above->cross_extent.Length() < below.cross_extent.Length();
  const ColumnBlock& title = is_above ? *above : below;
  if (title.text_profile.IsEmpty() || !BlockIsOneLineThick(context, title)) return std::nullopt;

  const CJXQDFLR_FloatRange width = context.box.Horizontal(), extent = title.cross_extent;
  const float size = title.font_size;
  // In a region from 0 to 400 with a font size of 10, the margin is 80 and the title may be 200
  // long. One from 110 to 290 passes: it leaves 110 on both sides and holds the centre at 200.
  const float margin = std::max(0.2f * width.Length(), 1.5f * size);
  const float word_gap = GetScaledGapTolerance(size, GapTolerance::kWide);
  if (!GapAtLeast(extent, width, margin, Margin::Both) ||
      extent.Length() > std::max(0.5f * width.Length(), 5 * size) || !extent.ContainsValue(width.Center()) ||
      title.profile.ExtremeGap(Extreme::kLargest) > word_gap || !IsLineOfItsOwn(context, title)) {
    return std::nullopt;
  }

  CentredTitle found{.extent = extent, .font_size = size, .rows = {}, .columns = {}, .is_centred = false};
  CJXQDFLR_FloatRange reach;
  const int step = is_above ? 1 : -1;
  // One band may be too narrow or too low to tell, so more are added until they reach past both
  // ends of the title and are higher than 1.5 font sizes, 15 for a size of 10. If the bands run
  // out first there is no title.
  for (int i = gap + step; !reach.Contains(extent) || !(found.rows.Length() > 1.5f * size); i += step) {
    if (i < 0 || i >= bands.Count()) return std::nullopt;
    found.columns.AddAll(bands.items[i].profile);
    reach.Union(bands.items[i].cross_extent);
    found.rows.Union(bands.items[i].extent);
  }
  // The first checks were against the region; here the title must also be centred over the
  // gathered bands and leave the same margin within them.
  found.is_centred = RangesWithinDistance(extent, reach, size, Align::Centres) &&
                     GapAtLeast(extent, reach, margin, Margin::Both);
  // This has to wait until all bands are in, as each can fill gaps of the others. With a word gap
  // of 6 and a largest gap of 40, gaps below 10 are closed.
  RangeListCloseGapsBelow(found.columns,
                          std::max(word_gap, 0.25f * found.columns.ExtremeGap(Extreme::kLargest)));
  return found;
}

}  // namespace layout::ColumnSplit
