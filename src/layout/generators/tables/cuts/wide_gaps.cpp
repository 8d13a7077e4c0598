/*
 * Looks for the place where a region falls into two blocks, in one of two ways. Where rulings in
 * both directions nearly span the region, it measures gaps between the elements in page space and
 * sets the cut's line. Where rulings run in one direction at most, it projects pixels onto an axis
 * and sets the cut's band. FindGapSplit chooses by the number of rulings, and the order of its
 * searches matters, since the first gap found is returned.
 */
#include "layout/generators/tables/cuts/wide_gaps.h"

#include "layout/generators/tables/cuts/blank_ranges.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr float kNearlyWhole = 0.95f;

int LongestRun(const RunMap& lengths) {
  int longest = 0;
  for (const auto& [line, length] : lengths) longest = std::max(longest, length);
  return longest;
}

// Also true for an axis without rulings, so the caller asks only when both axes have some.
bool HasOnlyDottedLines(const RulingGrid& rulings, Axis axis) {
  return std::ranges::all_of(rulings.positions[axis], [&](int line) {
    return std::ranges::find(rulings.dotted[axis], line) != rulings.dotted[axis].end();
  });
}

// ---- A region with long rulings both ways: gaps between what lies on the page

struct GapSearch {
  // Settled with no cut is a final no; unsettled leaves the decision to the tests after this
  // search.
  bool is_settled = false;
  std::optional<SectionCut> cut = {};
};

GapSearch SearchBetweenLongRulings(const TableRegion& region) {
  constexpr float kLeastGap = 2;  // points
  // too_small carries a cut with nothing filled in, which differs from finding no cut at all.
  const GapSearch none{true}, too_small{true, SectionCut{}};
  const int width = region.width(), height = region.height();
  const int row = LongestRun(region.rulings.lengths.x), column = LongestRun(region.rulings.lengths.y);
  // The smaller limit counts: a region of 100 pixels needs a run of 95, one of 10 pixels needs 9
  // rather than 9.5.
  const auto is_long = [](int run, int whole) {
    return static_cast<float>(run) >=
           std::min(static_cast<float>(whole - 1), kNearlyWhole * static_cast<float>(whole));
  };
  if (!is_long(row, width) || !is_long(column, height)) return {};
  const PixelRect lines = MeasureGridExtent(region.picture(), region.rulings.positions);
  // The rulings together must fill the region to within a pixel, otherwise the search ends without
  // a cut.
  if (lines.width < width - 1 || lines.height < height - 1) return none;

  const CJXQDFLR_Rect whole = region.grid().rect;
  const float thickness = region.section_pixel_size();
  const auto widest = [](const CJXQDFLR_RangeList& covered) {
    return covered.GapAt(covered.ExtremeGapIndex(Extreme::kLargest));
  };
  if (const CJXQDFLR_FloatRange gap = widest(region.Spans(Axis::X)); gap.Length() > kLeastGap) {
    if (!HasRoomForCells(region)) return too_small;
    CJXQDFLR_Rect left = whole, right = whole, between = whole;
    left.right = between.left = gap.lo;
    right.left = between.right = gap.hi;
    // A part as thin as a rule is only a border beside the gap, not a block, so the search goes on
    // between the rows.
    if (!left.IsRuleLike(thickness) && !right.IsRuleLike(thickness))
      return {true, SectionCut{.axis = Axis::Y, .line = between}};
  }

  const CJXQDFLR_FloatRange gap = widest(region.Spans(Axis::Y));
  if (!(gap.Length() > kLeastGap)) return none;
  CJXQDFLR_Rect between = whole, upper = whole, lower = whole;
  upper.bottom = between.bottom = gap.lo;
  lower.top = between.top = gap.hi;
  // Where rulings fill both directions completely, a gap between rows counts only with rules along
  // both of its sides.
  if (row >= width - 1 && column >= height - 1 &&
      !IsRectFramedOnTwoSides(region.elements, between, thickness))
    return none;
  if (!HasRoomForCells(region)) return too_small;
  if (upper.IsRuleLike(thickness) || lower.IsRuleLike(thickness)) return none;
  return {true, SectionCut{.axis = Axis::X, .line = between}};
}

// ---- Blank bands of pixels

class BlankBandSearch {
 public:
  // A single ground behind the region would fill the projections and hide the gaps, so graphic
  // pixels are then left out, except in a half-shaded region.
  explicit BlankBandSearch(const TableRegion& region)
      : region_(region),
        picture_(region.picture()),
        ignores_ground_(region.kind != TableKind::kHalfShaded && HasOneGround(region)) {}

  std::optional<CJXQDFLR_IntRange> BetweenRows() const { return FirstWideGap(Axis::Y); }

  std::optional<CJXQDFLR_IntRange> BetweenColumns() const {
    constexpr float kFull = 0.98f;
    const std::vector<int>& rows = region_.rulings.rows();
    const int ruled = rows.empty() ? 0 : CountOnLine<IsRulePixel>(picture_, Axis::X, rows.front());
    if (static_cast<float>(ruled) > kFull * static_cast<float>(picture_.width())) {
      if (const auto gap = FirstWideGap(Axis::X)) return gap;
    }
    const CJXQDFLR_IntRangeSet ink = Ink(Axis::X);
    // Failing that, two blocks will do if both the pixels and the page-space spans show them and
    // the gap lies in the middle third: of 90 columns, it must begin after 30 and end before 60.
    if (ink.Count() != 2 || region_.Spans(Axis::X).Count() != 2) return std::nullopt;
    const CJXQDFLR_IntRange gap = ink.GapAt(0);
    const bool is_in_middle = 3 * gap.begin > picture_.width() && 3 * gap.end < 2 * picture_.width();
    return is_in_middle ? std::optional(gap) : std::nullopt;
  }

  // One gap between rows that is far wider than all others, with rulings close to both of its ends.
  std::optional<CJXQDFLR_IntRange> BetweenRuledBlocks() const {
    constexpr int kLeastGap = 6, kMuchWider = 5;
    constexpr float kNear = 0.8f;
    const CJXQDFLR_IntRangeSet ink = Ink(Axis::Y);
    const int widest = ink.ExtremeGapIndex(Extreme::kLargest);
    if (widest < 0) return std::nullopt;
    const CJXQDFLR_IntRange gap = ink.GapAt(widest);
    int second = 0;
    for (int i = 0; i < ink.GapCount(); ++i) {
      if (i != widest) second = std::max(second, ink.GapAt(i).Length());
    }
    // If the next widest gap has 2 rows, this one must exceed 10; if there is no other, it must
    // exceed 6.
    if (gap.Length() <= std::max(kLeastGap, kMuchWider * second)) return std::nullopt;

    const int last = picture_.height() - 1;
    // Walks outwards from the gap to the nearest ruled row on each side. Arriving at the first or
    // last row counts as finding none.
    int above = gap.begin - 1, below = gap.end;
    while (above > 0 && !IsRuled(above)) --above;
    while (below < last && !IsRuled(below)) ++below;
    // Nearness is relative to the size of the block: if the gap begins at row 51, the ruling above
    // it must lie at row 41 or later.
    const bool is_near =
        above > 0 && below<last&& static_cast<float>(above)> kNear * static_cast<float>(gap.begin - 1) &&
        static_cast<float>(last + 1 - below) > kNear * static_cast<float>(last + 1 - gap.end);
    return is_near ? std::optional(gap) : std::nullopt;
  }

 private:
  static constexpr bool IsTextOrRulePixel(Argb pixel) { return IsTextPixel(pixel) || IsRulePixel(pixel); }

  static bool HasOneGround(const TableRegion& region) {
    constexpr float kMost = 0.9f;
    // Exactly one such area is asked for; with two of them the ground still counts as ink.
    return std::ranges::count_if(GroupAreaElements(region, /*only_boxes=*/false), [&](const GridPlace& area) {
             return static_cast<float>(area.box.width) > kMost * static_cast<float>(region.width()) &&
                    static_cast<float>(area.box.height) > kMost * static_cast<float>(region.height());
           }) == 1;
  }

  CJXQDFLR_IntRangeSet Ink(Axis axis) const {
    return ignores_ground_ ? picture_.Project<IsTextOrRulePixel>(picture_.Bounds(), axis)
                           : picture_.Project<IsPaintedPixel>(picture_.Bounds(), axis);
  }
  std::optional<CJXQDFLR_IntRange> FirstWideGap(Axis axis) const {
    constexpr int kNarrow = 2;  // pixels
    const CJXQDFLR_IntRangeSet ink = Ink(axis);
    for (int i = 0; i < ink.GapCount(); ++i) {
      if (ink.GapAt(i).Length() > kNarrow) return ink.GapAt(i);
    }
    return std::nullopt;
  }
  bool IsRuled(int row) const {
    constexpr float kFull = 0.97f;
    // Where the ground counts as ink, a shaded row is as good as a ruled one.
    const int count = ignores_ground_ ? CountOnLine<IsRulePixel>(picture_, Axis::X, row)
                                      : CountOnLine<IsGraphicOrRulePixel>(picture_, Axis::X, row);
    return static_cast<float>(count) > kFull * static_cast<float>(picture_.width());
  }

  // Held by reference, so the region must outlive the search.
  const TableRegion& region_;
  const KeyBitmap picture_;
  const bool ignores_ground_;
};

}  // namespace

std::optional<SectionCut> FindGapSplit(const TableRegion& region) {
  const RulingGrid& rulings = region.rulings;
  const size_t rows = rulings.rows().size(), columns = rulings.columns().size();
  if (region.kind != TableKind::kHalfShaded && rows < 2 && columns < 2) return std::nullopt;
  if (rows > 0 && columns > 0 && !region.text_only && !HasOnlyDottedLines(rulings, Axis::X) &&
      !HasOnlyDottedLines(rulings, Axis::Y)) {
    if (const GapSearch search = SearchBetweenLongRulings(region); search.is_settled) return search.cut;
  }
  if (rows > 0 && columns > 0) return std::nullopt;

  const BlankBandSearch bands(region);
  // Blank rows decide at once only in a region without row rulings. The two searches further down
  // need a region without column rulings.
  if (rows == 0) {
    if (const auto gap = bands.BetweenRows()) return SectionCut{.axis = Axis::X, .band = *gap};
  }
  if (columns > 0) return std::nullopt;
  if (const auto gap = bands.BetweenColumns()) return SectionCut{.axis = Axis::Y, .band = *gap};
  if (const auto gap = bands.BetweenRuledBlocks()) return SectionCut{.axis = Axis::X, .band = *gap};
  return std::nullopt;
}

}  // namespace layout
