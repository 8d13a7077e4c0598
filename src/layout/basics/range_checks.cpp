/*
 * Judges how two ranges on one axis lie to each other: in line, one reaching beyond the other, or
 * near enough to count as the same. The margin checks share one helper and differ only in the test
 * they hand to it. The switches leave one mode to the code after them, so that an unlisted number
 * acts like that mode.
 */
#include "layout/basics/range_checks.h"

#include <tuple>

#include "layout/basics/geometry.h"

namespace layout {
namespace {

template <class Passes>
bool MarginPasses(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, Margin margin,
                  Passes passes) {
  // How far `outer` reaches past `inner` at this end; negative where `inner` sticks out.
  const auto lower = [&] { return passes(inner.lo - outer.lo); };
  const auto upper = [&] { return passes(outer.hi - inner.hi); };
  switch (margin) {
    case Margin::Upper:
      return upper();
    case Margin::Both:
      return upper() && lower();
    case Margin::Either:
      return upper() || lower();
    case Margin::Lower:
      break;
  }
  return lower();
}

}  // namespace

bool RangesWithinDistance(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance,
                          Align align) {
  const bool starts = FloatNearlyEqual(a.lo, b.lo, tolerance);
  const bool ends = FloatNearlyEqual(a.hi, b.hi, tolerance);
  const bool centres = FloatNearlyEqual(a.Center(), b.Center(), tolerance);
  switch (align) {
    case Align::Starts:
      return starts;
    case Align::Ends:
      return ends;
    case Align::Centres:
      return centres;
    case Align::StartsAndEnds:
      return starts && ends;
    case Align::Any:
      return starts || ends || centres;
    case Align::StartsOrEnds:
      break;
  }
  return starts || ends;
}

bool GapAtLeast(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, float width,
                Margin margin) {
  return MarginPasses(inner, outer, margin, [width](float reach) { return reach >= width; });
}

bool GapWithinRange(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer,
                    const CJXQDFLR_FloatRange& widths, Margin margin) {
  // Inner 12..18 in outer 10..30 leaves 2 below and 12 above. Widths 1..5 accept that for Lower
  // and Either, but not for Upper or Both.
  return MarginPasses(inner, outer, margin, [&](float reach) { return widths.ContainsValue(reach); });
}

bool RangesMergeableWithGap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float size,
                            float ratio) {
  constexpr float kMutualCover = 0.9f;
  if (!a.HasLength() || !b.HasLength()) return false;
  const float shorter = std::min(a.Length(), b.Length());
  // 15% of the shorter range, but at least 2 and at most half of `size`, the upper limit winning.
  // At size 10, a length of 40 gives 5 and a length of 8 gives 2.
  const float end_tolerance = std::min(size * 0.5f, std::max(shorter * 0.15f, 2.0f));
  const float least_length = std::min(size * 1.5f, std::max(size * 0.5f, 6.0f));
  // Catches pairs that the ratio below would refuse: at size 10, 0..20 and 0..60 start level and
  // one covers the other, though they share only a third of their union.
  if (shorter > least_length && RangesWithinDistance(a, b, end_tolerance, Align::StartsOrEnds) &&
      (FloatRangesOverlapByRatio(a, b, kMutualCover) || FloatRangesOverlapByRatio(b, a, kMutualCover))) {
    return true;
  }
  return a.Intersection(b).Length() > a.United(b).Length() * ratio;
}

void SortRangesWithComparator(std::vector<CJXQDFLR_FloatRange>& ranges) {
  std::ranges::stable_sort(ranges, [](const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
    return std::tie(a.hi, a.lo) > std::tie(b.hi, b.lo);
  });
}

}  // namespace layout
