/*
 * Sorts rules into bands by their place on an axis and decides which gaps between the pieces of a
 * band are closed, so that a dashed or dotted line ends up as one piece. BuildCrossBands settles
 * the places first, fills the bands next, and asks ComputeProfileMergeWidth for a width only when
 * the bands are complete, since the answer rests on a band's whole profile and its elements. That
 * width stays small unless the pieces look like dashes. Upright pieces that follow the lines of
 * text are kept apart, by a test that differs between the two editions.
 */
#include "layout/columnsplit/rules/element_bands.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"

namespace layout::ColumnSplit {
namespace {

// How wide the gaps may be of a row of dots, or of dashes of one length.
float WidestDashGap(const CJXQDFLR_RangeList& dashes, Axis axis, float unit, Edition edition) {
  constexpr int kManyDashes = 8;
  const float usual = std::max(1.2f * unit, 7.5f);
  if (axis == Axis::X) return usual;
  const float longest = dashes.ExtremeLength(Extreme::kLargest);
  const bool is_long = longest >= std::max(0.5f * unit, 4.5f);
  const bool is_uneven = longest - dashes.ExtremeLength(Extreme::kSmallest) >= 0.2f * unit;
  const bool is_spaced_unevenly =
      edition == Edition::Lite &&
      dashes.ExtremeGap(Extreme::kLargest) - dashes.ExtremeGap(Extreme::kSmallest) >= 0.2f * unit;
  // Among up to 8 pieces a single oddity rules out dashes. With more, length alone does so only
  // from 1.2 units on: at a unit of 10, nine even pieces of 6 still count as dashes, eight do not.
  const bool are_no_dashes = dashes.Count() <= kManyDashes ? is_long || is_uneven || is_spaced_unevenly
                                                           : is_long && (is_uneven || longest >= 1.2f * unit);
  // At a unit of 10 a largest gap of 18 raises the limit from 12 to 19.8, and no gap raises it
  // beyond 25.
  return are_no_dashes ? usual
                       : std::max(usual, std::min(2.5f * unit, 1.1f * dashes.ExtremeGap(Extreme::kLargest)));
}

// The same question as below for the lite edition, which compares the pieces with the lines alone.
bool DoPiecesFollowLines(const ColumnContext& context, const CJXQDFLR_RangeList& pieces, Axis axis,
                         float widest_gap, float unit) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  if (axis == Axis::Y || pieces.Count() < 3 || lines.IsEmpty()) return false;
  const auto corresponds = [&](const CJXQDFLR_RangeList& list, float share) {
    return RangeListsCorrespond(list, lines, Counts::kMayDiffer, share, Unmatched::kRefused);
  };
  const float even = 0.2f * unit;
  if (widest_gap > 0.8f * unit &&
      pieces.ExtremeGap(Extreme::kLargest) - pieces.ExtremeGap(Extreme::kSmallest) < even &&
      corresponds(pieces, 0.7f)) {
    return true;
  }
  // Pieces beside no line are left out of the comparison, but what remains must hold over 85% of
  // the length, or a few chance matches would decide.
  const CJXQDFLR_RangeList beside = RangeListKeepOverlapping(pieces, lines);
  const float longest = beside.ExtremeLength(Extreme::kLargest);
  return longest - beside.ExtremeLength(Extreme::kSmallest) < even && longest < 1.5f * unit &&
         corresponds(beside, 0.75f) && beside.TotalLength() > 0.85f * pieces.TotalLength();
}

}  // namespace

bool IsProfileAlignedWithContent(const ColumnContext& context, const RuleBand& band, Axis axis) {
  const CJXQDFLR_RangeList& pieces = band.profile;
  if (axis == Axis::Y || pieces.Count() < 2 ||
      pieces.ExtremeLength(Extreme::kLargest) > 2.1f * GetContextMinUnit(context)) {
    return false;
  }
  // Rounded down: of 10 pieces 8 must stand beside the lines, of 2 pieces only one.
  const int least = static_cast<int>(0.85f * pieces.Count());
  const auto corresponds = [&](const CJXQDFLR_RangeList& lines) {
    const CJXQDFLR_RangeList beside = RangeListKeepOverlapping(pieces, lines);
    return beside.Count() >= least &&
           RangeListsCorrespond(beside, lines, Counts::kMayDiffer, 0.55f, Unmatched::kRefused);
  };
  if (corresponds(context.text_extents.y)) return true;
  CJXQDFLR_RangeList bands;
  ForAllBlocksOverlapping(context, pieces.Extent(), Axis::Y,
                          [&](const ColumnBlock& block) { return CollectSubBlockProfiles(block, bands); });
  return !bands.IsEmpty() && corresponds(bands);
}

float ComputeProfileMergeWidth(const ColumnContext& context, const RuleBand& band, Axis axis, float unit) {
  constexpr int kLeastGaps = 6;
  const float touching = std::clamp(0.1f * unit, 1.1f, 2.0f);
  const CJXQDFLR_RangeList& pieces = band.profile;
  if (pieces.Count() < 2 || Along(BoxOf(context, band.elements), axis).Length() > 0.3f * unit) {
    return touching;
  }

  const float widest_dash_gap = WidestDashGap(pieces, axis, unit, context.edition());
  float widest = 0, total = 0;
  int count = 0;
  for (const RangeGap& gap : Gaps(pieces)) {
    if (gap.Width() > widest_dash_gap) continue;
    widest = std::max(widest, gap.Width());
    total += gap.Width();
    ++count;
  }
  // Fails when wide gaps, which were not counted, take much of the extent: of 200, with pieces of
  // 60 and counted gaps of 80, neither reaches 100.
  const float half = 0.5f * pieces.Extent().Length();
  if (count < kLeastGaps || (total < half && pieces.TotalLength() < half)) return touching;

  if (widest > 0.5f * unit) {
    // Squares far apart are bullets.
    const auto is_compact = [&](const CJXQDFLR_ContentElement* element) {
      const CJXQDFLR_Rect box = BoxOf(context, *element);
      const float thickness = Along(box, axis).Length();
      return box.HasArea() && thickness >= std::max(0.1f * unit, 1.5f) &&
             thickness >= 0.75f * Across(box, axis).Length();
    };
    if (std::ranges::count_if(band.elements, is_compact) > 0.5f * band.elements.size()) return touching;
  }
  const bool is_aligned = context.edition() == Edition::Full
                              ? IsProfileAlignedWithContent(context, band, axis)
                              : DoPiecesFollowLines(context, pieces, axis, widest, unit);
  // The small excess puts the widest counted gap itself below the returned width, so that it is
  // closed too.
  return is_aligned ? touching : widest + kEpsilon;
}

std::vector<RuleBand> BuildCrossBands(const ColumnContext& context, ElementSpan elements, Axis axis,
                                      float unit) {
  ElementList rules;
  CJXQDFLR_RangeList places(/*forward=*/axis == Axis::X);
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // A box may be up to twice as thick as it is long, which lets dots and short dashes in. On Y,
    // one 9 high and 4 wide is skipped.
    if (GetElementCacheEntry(context, *element) != ElementClass::kRule || box.IsInvalid() ||
        Along(box, axis).Length() > 2 * Across(box, axis).Length()) {
      continue;
    }
    rules.push_back(element);
    places.InsertRange(Along(box, axis));
  }

  // The rules are handed out in a second pass, because the number of bands and their extents are
  // read from the finished list of places.
  std::vector<RuleBand> bands(places.Count());
  for (int i = 0; i < places.Count(); ++i) {
    bands[i].axis = axis;
    bands[i].extent = bands[i].element_extent = places.At(i);
    bands[i].profile.forward = axis == Axis::Y;
  }
  for (CJXQDFLR_ContentElement* element : rules) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    RuleBand& band = bands[IndexOfRangeHolding(places, Along(box, axis))];
    band.profile.InsertRange(Across(box, axis));
    band.elements.push_back(element);
  }
  for (RuleBand& band : bands) {
    RangeListCloseGapsBelow(band.profile, ComputeProfileMergeWidth(context, band, axis, unit));
  }
  return bands;
}

}  // namespace layout::ColumnSplit
