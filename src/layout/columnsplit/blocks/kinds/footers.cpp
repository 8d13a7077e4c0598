// A footer: a short block low on the page, set apart from the text above by a wide gap, by its font size or
// as a lone page number.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kOneFooterLine = 1.2f;  // in font sizes
constexpr float kFootOfPage = 5.5f;     // in units of the region

// Turned into the frame of the region, so lo is the foot of the page for the text as it is read.
CJXQDFLR_FloatRange PageHeight(const ColumnContext& context) {
  return context.frame.Turn(GetContextPageRect(context)).Vertical();
}

// Where the page's footer begins, if one has been found.
float FootOfFoundFooter(const ColumnContext& context) {
  // The page object is used without a check; IsNearPageBottom has made sure that there is one.
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(*GetContextPageObject(context));
  if (!root) return kNaN;
  // Looks at the direct children of the root and takes the first footer among them.
  for (const CJXQDFLR_StructureElement* child : Children(*root)) {
    if (child->Is(StructureType::kDecoration) && HasCode(*child, attr::kDecoration, Decoration::kFooter)) {
      return context.frame.Turn(child->GetBBox()).bottom;
    }
  }
  return kNaN;
}

bool IsNearPageBottom(const ColumnContext& context, const ColumnBlock& block) {
  const CJXQDFLR_StructureElement* section = GetContextPageObject(context);
  if (!IsBandOfLines(block) || !section) return false;
  const float centre = block.extent.Center();
  const CJXQDFLR_Rect page = context.frame.Turn(context.job().GetPageRect());
  const float reach = kFootOfPage * GetContextMinUnit(context);
  // The centre of the block must be low by two measures. On a page 800 high the first allows 160
  // and on one 200 high it allows 60; the second allows 5.5 units, so 55 for a unit of 10.
  if (centre - std::max(page.bottom, 0.0f) > std::max(0.2f * page.Height(), 60.0f) ||
      centre - PageHeight(context).lo > reach) {
    return false;
  }
  if (IsRootStructureElement(*section)) return true;
  const float footer = FootOfFoundFooter(context);
  // No footer found means nothing to compare with. NaN has to be asked for first, because a
  // comparison with it is false and would reject the block.
  return std::isnan(footer) || centre - footer < reach + kEpsilon;
}

// One part of the line is a number, and no other.
bool HasSinglePageNumber(const ColumnContext& context, const ColumnTextLine& line) {
  CJXQDFLR_RangeList parts = GetLinePieces(context, line);
  // A line in one piece is tried again by its phrases, so that a number can be told from the words
  // beside it.
  if (parts.Count() < 2) parts = GetLinePhraseSegments(context, line);
  return std::ranges::count_if(parts, [&](const CJXQDFLR_FloatRange& part) {
           return IsDashWrappedDigits(CollectLineItemsInSpan(line, part));
         }) == 1;
}

// ---- A last line

bool DoesTextReadOnInto(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& block) {
  // One of three signs is enough: both were written as a group, their parts begin or end at the
  // same places, or they lie near each other and their lines fit together.
  const float size = block.font_size;
  if (WereWrittenAsGroup(context, FloatRangeGapBetween(above.extent, block.extent))) return true;
  // The smaller limit serves both blocks, so their parts are joined by the same measure before
  // they are compared.
  const float join_width =
      std::min(GetBlockProfileGapLimit(context, above), GetBlockProfileGapLimit(context, block));
  if (RangeListsMatchAll(WithoutGapsBelow(block.profile, join_width),
                         WithoutGapsBelow(above.profile, join_width), 0.2f * size, Align::StartsOrEnds)) {
    return true;
  }
  const float distance = FloatRangeGapBetween(above.cross_extent, block.cross_extent).Length();
  // Blocks that do not overlap sideways must be 1.2 to 2.5 font sizes apart, so 12 to 25 for a
  // size of 10; closer ones are not taken as near.
  const bool are_near = RangesOverlap(above.cross_extent, block.cross_extent, Touching::Counts) ||
                        (distance >= 1.2f * size && distance <= 2.5f * size);
  return are_near && ApplyToLinesInSpan(context, above.extent.United(block.extent),
                                        above.cross_extent.United(block.cross_extent))
                         .IsValid();
}

bool IsFooterApartFromFlow(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& block) {
  constexpr float kSameSize = 2;  // points
  const float size = block.font_size;
  if (block.extent.Length() > kOneFooterLine * size) return false;
  // Nearly the same size, almost no space between and a shared width: this is simply the next line
  // of the text above.
  if (std::fabs(size - above.font_size) < kSameSize &&
      std::fabs(block.extent.hi - above.extent.lo) < std::max(0.2f * context.line_gap, 2.0f) &&
      above.cross_extent.Intersects(block.cross_extent)) {
    return false;
  }
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(above.extent, block.extent);
  // A change of font size or a large gap sets the block apart by itself. Whether the text reads on
  // is asked only when both are missing.
  if (!IsFontSizeDiffRelation(context, gap) && !IsLargeGapRelation(context, gap) &&
      DoesTextReadOnInto(context, above, block)) {
    return false;
  }
  // With a size of 10 this is at most 30 of text within a width of 50, about what a page number
  // takes. Anything longer must be a single line with exactly one number in it.
  if (block.covered_length <= 3 * size && block.cross_extent.Length() <= 5 * size) return true;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  return line && HasSinglePageNumber(context, *line);
}

bool IsBottomLineFooter(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& block) {
  const float size = block.font_size;
  // For a size of 10 the block may be 12 high, and its centre may lie at most 6 above the foot of
  // the page.
  if (block.extent.Length() > kOneFooterLine * size ||
      block.extent.Center() - PageHeight(context).lo > 0.6f * size) {
    return false;
  }
  if (IsFooterApartFromFlow(context, above, block)) return true;

  // Two or more short texts far apart.
  if (!block.graphic_profile.IsEmpty() || block.profile.Count() < 2 ||
      block.profile.ExtremeGap(Extreme::kLargest) < 1.5f * size || block.profile.CoverageRatio() > 0.7f) {
    return false;
  }
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(above.extent, block.extent);
  // The gap above has to be large, and it must also pass against the blocks on both sides of it.
  if (gap.Length() < GetLargeGapThreshold(context) ||
      !TestSpanAgainstBlockProfile(context, block.axis, gap, GapSides::kBoth, 1.5f, /*fallback=*/true)) {
    return false;
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  if (!line) return false;
  const ColumnTextLine* previous = NeighbourLine(context, *line, Neighbour::kBefore);
  // Without a line above there is nothing to join with. Phrases that line up across the gap speak
  // against a footer.
  return (!previous || !CanJoinLinesAcrossGap(context, *previous, *line)) &&
         !BandPairPhrasesAligned(context, gap);
}

// ---- Up to three lines with one page number

bool IsFooterAfterLargeGap(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& block) {
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(above.extent, block.extent);
  if (!IsLargeGapRelation(context, gap)) return false;
  // Reaches from the foot of the page to the top of the block, so what stands below the block is
  // judged with it. With a unit of 10 this may be 35 high.
  const CJXQDFLR_FloatRange foot = {PageHeight(context).lo, block.extent.hi};
  if (!foot.IsValid() || foot.Length() > 3.5f * GetContextMinUnit(context)) return false;

  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, foot);
  if (lines.size() > 3) return false;
  const ColumnTextLine* numbered = nullptr;
  for (size_t i = 0; i < lines.size(); ++i) {
    // The lines must belong together: a second large gap among them means that they are not one
    // footer.
    if (i > 0 && IsLargeGapRelation(context, FloatRangeGapBetween(lines[i - 1].extent, lines[i].extent))) {
      return false;
    }
    if (!HasSinglePageNumber(context, lines[i])) continue;
    // A second line with a number ends the search, since a footer has one page number.
    if (numbered) return false;
    numbered = &lines[i];
  }
  // A numbered line that is a single phrase suffices. If it has more phrases, the font size must
  // change across the gap as well.
  return numbered &&
         (GetLinePhraseSegments(context, *numbered).Count() == 1 || IsFontSizeDiffRelation(context, gap));
}

}  // namespace

bool IsPageFooter(const ColumnContext& context, const ColumnBlock& block) {
  // A block without a font size holds no text to judge. It is also turned away first because the
  // limits that follow are multiples of that size.
  if (block.font_size < kEpsilon || !IsNearPageBottom(context, block)) return false;
  const ColumnStrips& bands = GapContextStrips(context, block.axis);
  const int index = RangeListFindOverlapping(bands.ranges, block.extent);
  // Below zero the block is in no band, and at zero it is the first one, with nothing above to be
  // set apart from. Past this check index - 1 is a valid band.
  if (index <= 0) return false;
  const ColumnBlock& above = bands.items[index - 1];
  return IsBottomLineFooter(context, above, block) || IsFooterAfterLargeGap(context, above, block);
}

}  // namespace layout::ColumnSplit
