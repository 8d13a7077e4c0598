// Lines that head what follows: a table, a contents page, a page, a section on a coloured strip.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_gaps.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kOneHeaderLine = 1.2f;    // in font sizes
constexpr float kClearlyWiderGap = 1.5f;  // than the gaps around

// Closes the gaps below the block's own limit, so that the ranges left are separate texts rather
// than words or letters.
CJXQDFLR_RangeList ProfileInWords(const ColumnContext& context, const ColumnBlock& block) {
  return WithoutGapsBelow(block.profile, GetBlockProfileGapLimit(context, block));
}

bool IsWiderThanGapsAround(const ColumnContext& context, const ColumnBlock& block,
                           const CJXQDFLR_FloatRange& gap, GapSides sides, bool fallback) {
  return TestSpanAgainstBlockProfile(context, block.axis, gap, sides, kClearlyWiderGap, fallback);
}

// ---- Above the rows of a table

// Where the font size does not tell, the gaps must.
bool StandsApartByGaps(const ColumnContext& context, const ColumnBlock& block) {
  // A gap after the block is required, as a block at the end of the region heads nothing.
  const auto gaps = RangeListNeighbours(GapContextRangesForAxis(context, block.axis), block.extent);
  if (!gaps || !gaps->after.IsValid()) return false;
  // A gap must pass both tests: it is longer than one font size, and clearly wider than the gaps
  // around.
  const auto is_wide = [&](const CJXQDFLR_FloatRange& gap, GapSides side) {
    return gap.Length() > block.font_size &&
           IsWiderThanGapsAround(context, block, gap, side, /*fallback=*/true);
  };
  // The first block of the region has no gap before it, and needs none. After the block, a gap
  // that fails IsSameColorTextRelation will do even if it is narrow.
  return (!gaps->before.IsValid() || is_wide(gaps->before, GapSides::kBefore)) &&
         (is_wide(gaps->after, GapSides::kAfter) || !IsSameColorTextRelation(context, gaps->after));
}

bool IsHeaderBeforeRows(const ColumnContext& context, const ColumnBlock& block,
                        const CJXQDFLR_FloatRange& region) {
  constexpr float kOtherSize = 1.5f;
  const ColumnBlock* after = FindBlockBesideBlock(context, block, Neighbour::kAfter);
  if (!after || after->text_profile.IsEmpty()) return false;
  const ColumnBlock* before = FindBlockBesideBlock(context, block, Neighbour::kBefore);
  const auto is_size_alike = [&](const ColumnBlock& other) {
    return !IsFontSizeChangeAtGap(context, FloatRangeGapBetween(other.extent, block.extent), block.axis,
                                  kOtherSize);
  };
  // One neighbour of like size is enough to make the gaps decide. A block that differs from both
  // neighbours skips that test.
  if (((before && is_size_alike(*before)) || is_size_alike(*after)) && !StandsApartByGaps(context, block)) {
    return false;
  }

  // Rows that precede the block are preferred, and those that follow are asked for only if there
  // are none.
  std::optional<BandGroup> rows = ExtendGroupAcrossBands(context, block.extent, Neighbour::kBefore);
  if (!rows) rows = ExtendGroupAcrossBands(context, block.extent, Neighbour::kAfter);
  if (!rows) return false;
  // The gaps of the rows cut the region into columns, and the block's own column is taken. With
  // gaps at 100–110 and 200–210 in a region of 0–300, a block at 0–60 belongs to 0–100.
  const CJXQDFLR_FloatRange column =
      RangeListSpanOverlapping(RangeListSplitByGaps({region}, rows->gaps), block.cross_extent);
  return !ApplyToLinesInSpan(context, rows->extent, column).IsValid();
}

// The second of two bands begins with a larger line.
bool IsLastBandHeader(const ColumnContext& context, const ColumnBlock& block) {
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  // This needs exactly two bands, with the block in the second. The edition is tested first, so
  // Lite never gets an answer of true here.
  if (context.edition() == Edition::Lite || bands.Count() != 2 || !bands.At(1).Contains(block.extent) ||
      IsSameColorTextRelation(context, bands.GapAt(0))) {
    return false;
  }
  const ColumnTextLine* above = FindLineAtPosition(context, bands.GapAt(0), Neighbour::kBefore);
  const ColumnTextLine* below = FindLineAtPosition(context, bands.GapAt(0), Neighbour::kAfter);
  if (!above || !below) return false;
  const std::optional<float> size_above = GetLineFontSize(context, *above);
  const std::optional<float> size_below = GetLineFontSize(context, *below);
  // With 10 above the gap, the line below must have at least 11. A line whose size cannot be told
  // refuses the block, as does a gap across which the text was written as a group.
  return size_above && size_below && *size_below >= *size_above + 1 &&
         LineHasRObjSucInlineGap(context, *below) && !WereWrittenAsGroup(context, bands.GapAt(0)) &&
         !ApplyToLinesInSpan(context, above->extent.United(below->extent), below->cross_extent).IsValid();
}

// ---- Other headers

// A title on a coloured strip, with one line below it.
bool IsBackgroundTitle(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  const CJXQDFLR_FloatRange text = block.text_profile.Extent();
  const float hair = std::min(0.1f * size, 1.0f);
  // At a size of 10 the strip is at most 25 high, its text at most 60 wide, and no gap in it
  // exceeds 1. The drawing must cover the text, with a tolerance of 2.
  if (block.text_profile.IsEmpty() || block.graphic_profile.IsEmpty() ||
      block.extent.Length() > 2.5f * size || text.Length() > 6 * size ||
      block.graphic_profile.ExtremeGap(Extreme::kLargest) > hair ||
      block.profile.ExtremeGap(Extreme::kLargest) > hair ||
      !RangeListCoversAll(block.graphic_profile, block.text_profile, 0.2f * size)) {
    return false;
  }

  const auto around = RangeListNeighbourValues(GapContextRangesForAxis(context, Axis::Y), block.extent);
  if (!around || !around->after.IsValid()) return false;
  // Being first in the region is fine, but a block that stands before the strip must keep some
  // distance from it.
  if (around->before.IsValid() && FloatRangeGapBetween(around->before, block.extent).Length() <
                                      GetScaledGapTolerance(size, GapTolerance::kNarrow)) {
    return false;
  }
  const ColumnBlock* next = FindSingleBlockOverlapping(context, around->after, block.axis);
  // What follows must be a single line without any drawing of its own, and must overlap the
  // title's text in width.
  if (!next || next->extent.Length() > kOneHeaderLine * next->font_size || !next->graphic_profile.IsEmpty() ||
      next->text_profile.IsEmpty() || !RangesOverlap(next->text_profile.Extent(), text, Touching::Counts)) {
    return false;
  }
  const ColumnBlock& divided = Divided(context, *next);
  // Each part of the next line is compared with the one before it. A line that is not divided has
  // no pairs, and passes.
  for (size_t i = 1; i < divided.sub_blocks.size(); ++i) {
    if (!AreBlocksLineAligned(divided.sub_blocks[i - 1], divided.sub_blocks[i], 0.85f,
                              {.allow_unmatched = true})) {
      return false;
    }
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, divided.extent);
  if (!line || !LineHasRObjSucInlineGap(context, *line)) return false;
  // Lite accepts the title here, without asking how the line below was written.
  if (context.edition() == Edition::Lite) return true;
  const std::optional<LineSegment> run =
      FindLineSegmentSpan(context, *line, line->cross_extent, Neighbour::kAfter, IndexJoin::kFlow);
  // The run that goes on from the line must form a single range. Two or more would be columns, and
  // the strip would then head them rather than stand as a title.
  return run && BuildLineRangesInSpan(context, run->extent).Count() < 2;
}

// The head of a table, on a strip as wide as the region. Its columns are not those of the text below.
bool IsTableHeaderRow(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size, unit = GetContextMinUnit(context);
  const float height = block.extent.Length();
  // At a size of 10 the strip is 5 to 55 high, since the fixed limit of 55 comes before six font
  // sizes. It also needs a gap of at least 30, so a row of evenly spaced words fails.
  if (height < 0.5f * size || height > std::min(6 * size, 55.0f) || block.graphic_profile.IsEmpty() ||
      block.text_profile.IsEmpty() || block.profile.CoverageRatio() > 0.75f ||
      block.profile.ExtremeGap(Extreme::kLargest) < 3 * size ||
      block.cross_extent.Length() < 0.85f * RegionLengthAcross(context, block.axis) ||
      !RangesWithinDistance(block.graphic_profile.Extent(), block.profile.Extent(), 0.3f * size,
                            Align::StartsOrEnds)) {
    return false;
  }
  // The space before the strip matters only if something stands there. It must then be large in
  // itself and also wider than the gaps around.
  if (const ColumnBlock* before = FindBlockBesideBlock(context, block, Neighbour::kBefore)) {
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(before->extent, block.extent);
    if (gap.Length() < GetLargeGapThreshold(context) ||
        !IsWiderThanGapsAround(context, block, gap, GapSides::kBefore, /*fallback=*/true)) {
      return false;
    }
  }
  const ColumnBlock* next = FindBlockBesideBlock(context, block, Neighbour::kAfter);
  if (!next) return false;

  // Both profiles are joined with the same width, so that their gap counts can be compared below.
  const float join_width = GetBlockPairProfileGapLimit(context, block, *next);
  const CJXQDFLR_RangeList head = WithoutGapsBelow(block.profile, join_width);
  const CJXQDFLR_RangeList rows = WithoutGapsBelow(next->profile, join_width);
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(block.extent, next->extent);
  // A head of three columns has two gaps and is refused at once. The other conditions look for
  // columns shared with the next block. Only the first of these can be outweighed by a wide gap
  // between the two blocks.
  if (head.GapCount() > 1 ||
      (rows.GapCount() >= head.GapCount() && RangeListsMatchAll(rows, head, unit, Align::Any) &&
       !IsWiderThanGapsAround(context, block, gap, GapSides::kEither, /*fallback=*/false)) ||
      (head.GapCount() == rows.GapCount() && RangeListAnyGapWiderThan(head, rows, join_width)) ||
      (rows.GapCount() >= head.GapCount() &&
       RangeListsMatchAll(head, rows, 1.5f * unit, Align::StartsOrEnds))) {
    return false;
  }

  // A gap in the united profile is one that runs through both blocks. Small ones are closed first,
  // as they part words and not columns.
  CJXQDFLR_RangeList both = UniteRangeLists(block.profile, next->profile);
  both.MergeCloserThan(GetProfileGapLimit(context, both, block.axis));
  for (const RangeGap& shared : Gaps(both)) {
    // A gap counts only if it lies within both blocks, because space beyond the end of the shorter
    // one parts nothing there.
    if (block.cross_extent.Contains(shared.range) && next->cross_extent.Contains(shared.range) &&
        IsRowWiseReadingAcrossSpan(context, block, *next, shared.range)) {
      return false;
    }
    // If the edges agree at the gap, and the parts on either side of it can be joined downwards,
    // the strip belongs to the columns below and does not stand apart.
    if (RangeListsAlignAt(head, rows, shared.range, 0.2f * unit) &&
        (AreBlockPartsJoinableInSpan(context, block, *next, shared.before) ||
         AreBlockPartsJoinableInSpan(context, block, *next, shared.after))) {
      return false;
    }
  }
  // Text written in one go with what follows may still be a head, if a large gap or a change of
  // font size parts them.
  return !WereWrittenAsGroup(context, gap) || IsLargeGapRelation(context, gap) ||
         IsFontSizeDiffRelation(context, gap);
}

// "目      录", above entries in two columns.
bool IsSpreadContentsHeading(const ColumnContext& context, const ColumnBlock& block) {
  const CJXQDFLR_FloatRange region = Across(context.box, block.axis);
  if (!region.HasLength()) return false;
  const float centre = region.Center();
  // The centre of the region must fall into a gap of the block, or the title is not spread over
  // both halves.
  if (RangeListIndexAt(block.profile, centre) < 0) return false;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  if (!line) return false;
  const int before = RangeListIndexAt(line->item_ranges, centre);
  if (before < 0) return false;
  // The index is that of the gap at the centre, so item "before" ends ahead of it and the next
  // item begins after it. Only these two characters are compared with a contents heading.
  const char16_t title[] = {line->items[before].LastChar(), line->items[before + 1].FirstChar()};
  if (!IsContentsHeadingText({title, 2})) return false;

  // The entries are looked for below the heading first, and then above it. In either case both
  // halves of that line, parted at the centre, must read as contents lines.
  const ColumnTextLine* entries = NeighbourLine(context, *line, Neighbour::kAfter);
  if (entries && AreLineHalvesContentsLines(context, *entries, CJXQDFLR_FloatRange::At(centre))) return true;
  entries = NeighbourLine(context, *line, Neighbour::kBefore);
  return entries && AreLineHalvesContentsLines(context, *entries, CJXQDFLR_FloatRange::At(centre));
}

// Two texts at the ends of the page's first line, one of them short.
bool IsTopPageHeader(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  // Without a font size each limit below would shrink to nothing, so such a block is refused
  // first.
  if (size < kEpsilon || !BlockIsOneLineThick(context, block) || !GetContextPageObject(context)) return false;
  const float centre = block.extent.Center();
  const CJXQDFLR_Rect page = context.frame.Turn(context.job().GetPageRect());
  // On a page 800 high the centre must lie within 160 of the top. On a page 200 high the fixed 60
  // applies, as a fifth would be only 40.
  if (std::fabs(centre - std::max(page.top, 0.0f)) > std::max(0.2f * page.Height(), 60.0f)) return false;
  // It is measured anew after each change of the tree, so only the few blocks at the top may ask.
  const CJXQDFLR_Rect content = context.frame.Turn(GetContextPageRect(context));
  // The block must be the topmost content and reach both sides of it, each within 1.5 font sizes.
  if (content.top - centre > 0.6f * size ||
      !RangesWithinDistance(block.cross_extent, content.Horizontal(), 1.5f * size, Align::StartsAndEnds)) {
    return false;
  }
  const auto gaps = RangeListNeighbours(GapContextRangesForAxis(context, Axis::Y), block.extent);
  // Nothing may stand before the block in its region, and the space after it must be large both in
  // itself and beside the other gaps.
  if (!gaps || gaps->before.IsValid() || !gaps->after.IsValid() ||
      gaps->after.Length() < GetLargeGapThreshold(context) ||
      !IsWiderThanGapsAround(context, block, gaps->after, GapSides::kBoth, /*fallback=*/true)) {
    return false;
  }

  const CJXQDFLR_RangeList texts = ProfileInWords(context, block);
  // At a size of 10, a number 20 wide and a title 200 wide pass if at least 25 lies between them.
  // Two long texts are more like the first line of two columns.
  if (texts.Count() != 2 || texts.ExtremeLength(Extreme::kSmallest) > 2.5f * size ||
      texts.GapAt(0).Length() < 2.5f * size) {
    return false;
  }
  const ColumnBlock* next = FindAdjacentBlock(context, block.extent, block.axis, Neighbour::kAfter);
  if (!next) return false;
  const CJXQDFLR_RangeList below = ProfileInWords(context, *next);
  const CJXQDFLR_RangeList both = UniteRangeLists(texts, below);
  // If the gap between the two texts lines up with the block below, they may head its columns.
  // Where no gap of the united profile lies within the block, nothing speaks against a page
  // header.
  return std::ranges::none_of(Gaps(both), [&](const RangeGap& gap) {
    return block.cross_extent.Contains(gap.range) &&
           RangeListsAlignAt(texts, below, texts.GapAt(0), 0.2f * size, /*alike=*/true);
  });
}

}  // namespace

bool IsHeaderOfTableSection(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  if (IsInColumnSection(context) || block.text_profile.IsEmpty() ||
      block.extent.Length() > kOneHeaderLine * size ||
      block.text_profile.ExtremeGap(Extreme::kLargest) > 2.5f * size) {
    return false;
  }
  const CJXQDFLR_FloatRange region = Across(context.box, block.axis);
  // At a size of 10, in a region 300 wide, the line begins within 20 of the region's start and is
  // at most 180 long. In a narrow region the limit is five font sizes.
  if (!RangesWithinDistance(block.cross_extent, region, 2 * size, Align::Starts) ||
      block.cross_extent.Length() > std::max(5 * size, 0.6f * region.Length()) ||
      !Recognize(context, block, LocalQuestion::kTextReadsOn, block.cross_extent)) {
    return false;
  }
  return IsHeaderBeforeRows(context, block, region) || IsLastBandHeader(context, block);
}

bool IsHeaderApart(const ColumnContext& context, const ColumnBlock& block) {
  // The four tests take the block's extent as its height and look for neighbours above and below,
  // so they hold only for a band of lines.
  return IsBandOfLines(block) && (IsBackgroundTitle(context, block) || IsTableHeaderRow(context, block) ||
                                  IsSpreadContentsHeading(context, block) || IsTopPageHeader(context, block));
}

}  // namespace layout::ColumnSplit
