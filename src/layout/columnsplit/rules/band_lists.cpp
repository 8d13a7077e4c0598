// Finds the bands of rules in a region.
//
//   Text text text | text text      The rule between the columns lies in a gap, and
//   text text text | text text.     is one of the bands on the x axis. The one below
//   ---------------------------     lies across them, and frames them if they meet.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/line_extents.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/band_kinds.h"
#include "layout/columnsplit/rules/element_bands.h"
#include "layout/columnsplit/rules/stray_rules.h"
#include "layout/elements/element_boxes.h"

namespace layout::ColumnSplit {
namespace {

// Holds the result for one axis. The flag tells a finished search that found nothing from one that
// has not run, as both leave the lists empty.
struct RuleBandLists {
  bool is_built = false;
  std::vector<RuleBand> bands, cross_bands;
};
struct KeptRuleBands {
  PerAxis<RuleBandLists> of;
};

// Used when rules are dealt out to the pieces of a split band, so that rounding at the edge of a
// piece does not lose its rule.
constexpr float kSliver = 0.005f;  // elements may stand out of their band by that

// What the text covers of the axis, and the gaps and margins between, in reading order. Gaps have the even
// places.
std::vector<RuleBand> BuildBlockRecords(const ColumnContext& context, const CJXQDFLR_RangeList& text,
                                        Axis axis) {
  if (text.IsEmpty()) return {};
  // Three stretches of text give 7 bands: the stretches take places 1, 3 and 5, the margins and
  // gaps 0, 2, 4 and 6.
  std::vector<RuleBand> bands(2 * text.Count() + 1);
  for (RuleBand& band : bands) {
    band.axis = axis;
    // A profile lies across the axis of its band, so bands on the y axis have one that runs
    // forward along x.
    band.profile.forward = axis == Axis::Y;
  }
  const CJXQDFLR_FloatRange region = Along(context.box, axis), covered = text.Extent();
  const CJXQDFLR_FloatRange low_margin{region.lo, covered.lo}, high_margin{covered.hi, region.hi};
  // The front band is the margin met first in reading. In a region from 0 to 100 with text from 10
  // to 90, that is 0 to 10 for a forward list and 90 to 100 for one that runs down the page.
  bands.front().extent = text.forward ? low_margin : high_margin;
  bands.back().extent = text.forward ? high_margin : low_margin;
  for (int i = 0; i < text.Count(); ++i) {
    bands[2 * i + 1].extent = text.At(i);
    bands[2 * i + 1].is_content = true;
    if (i < text.GapCount()) bands[2 * i + 2].extent = text.GapAt(i);
  }
  return bands;
}

// The first gap, or the first stretch of text, that holds the rule or its middle.
RuleBand* FindBandFor(std::vector<RuleBand>& bands, bool of_text, const CJXQDFLR_FloatRange& rule,
                      float tolerance) {
  // Needs at least one band, as the direction of the search is taken from the first one.
  const float middle = rule.Center();
  const bool is_forward = bands.front().IsUpright();
  const auto wide = [&](int i) { return bands[i].extent.Inflated(tolerance, tolerance); };
  // Bands before the rule, by binary search.
  int low = 0, high = static_cast<int>(bands.size()) / 2 + !of_text;
  // Of 7 bands, 4 are gaps or margins and 3 are text. The number is kept here because the search
  // lowers high.
  const int count = high;
  while (low < high) {
    const int probe = (low + high) / 2;
    const CJXQDFLR_FloatRange extent = wide(2 * probe + of_text);
    // Skips bands that end before the middle of the rule even when widened. On the y axis the
    // values fall in reading order, so the test turns round.
    if (is_forward ? extent.hi < middle : extent.lo > middle) {
      low = probe + 1;
    } else {
      high = probe;
    }
  }
  // Widened neighbours can overlap, so the band the search stops at need not be the one that fits.
  // The walk goes on until a band begins beyond the middle.
  for (; low < count; ++low) {
    RuleBand& band = bands[2 * low + of_text];
    const CJXQDFLR_FloatRange extent = wide(2 * low + of_text);
    if (is_forward ? extent.lo > middle : extent.hi < middle) break;
    // With a tolerance of 1, a gap from 100 to 110 takes a rule from 99.5 to 110.5 as a whole. It
    // also takes one from 104 to 114, whose middle, 109, lies in the gap itself.
    if (extent.Contains(rule) || band.extent.ContainsValue(middle)) return &band;
  }
  return nullptr;
}

// Each rule goes to one band at most. The list of bands must not be empty.
void AssignRules(const ColumnContext& context, std::vector<RuleBand>& bands, ElementSpan rules) {
  const float unit = context.base_unit, tolerance = GetClampedTenth(unit);
  const Axis axis = bands.front().axis;
  for (CJXQDFLR_ContentElement* element : rules) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const CJXQDFLR_FloatRange along = Along(box, axis), across = Across(box, axis);
    // Leaves out rules that mainly run along the axis: one of 5 by 2 is skipped, one of 4 by 2 is
    // kept. A square one therefore counts on both axes.
    if (box.IsInvalid() || along.Length() > 2 * across.Length()) continue;
    RuleBand* band = FindBandFor(bands, /*of_text=*/false, along, tolerance);
    // Text is tried only after the gaps, so a rule within tolerance of both counts as standing in
    // the gap.
    if (!band) band = FindBandFor(bands, /*of_text=*/true, along, tolerance);
    if (!band) continue;
    band->elements.push_back(element);
    band->profile.InsertRange(across);
  }
  for (RuleBand& band : bands) {
    if (band.elements.empty()) continue;
    // Done once all rules are in, since a later rule may still fill a gap in the profile.
    RangeListCloseGapsBelow(band.profile, ComputeProfileMergeWidth(context, band, axis, unit));
  }
}

// ---- A band for each place where rules stand

std::vector<RuleBand> SplitRecordByRanges(const ColumnContext& context, RuleBand band,
                                          const CJXQDFLR_RangeList& places) {
  // With one place the band shrinks from the whole gap to where its rules stand. With none it is
  // handed back with its extent unchanged.
  if (places.Count() == 1) band.extent = band.element_extent = places.At(0);
  if (places.Count() < 2) return {std::move(band)};

  // The parts take over only axis, kind and the content flag. Any other field added to a band
  // starts from its default here unless it is copied too.
  std::vector<RuleBand> parts(places.Count());
  for (int i = 0; i < places.Count(); ++i) {
    parts[i].axis = band.axis;
    parts[i].kind = band.kind;
    parts[i].is_content = band.is_content;
    parts[i].extent = parts[i].element_extent = places.At(i);
  }
  for (CJXQDFLR_ContentElement* element : band.elements) {
    const int place = IndexOfRangeHolding(places, Along(BoxOf(context, *element), band.axis));
    // An element that no place holds is dropped from the band.
    if (place >= 0) parts[place].elements.push_back(element);
  }
  for (RuleBand& part : parts) {
    // The old profile mixes the rules of all places, so each part gets one from its own elements.
    part.profile = ProjectElementsOnAxis(context, part.elements, base::Other(band.axis));
    RangeListCloseGapsBelow(part.profile, GetClampedTenth(context.base_unit));
  }
  return parts;
}

// Kind, axis and content flag stay those of the first band; what the second one says of them is
// lost.
void UniteBands(RuleBand& into, const RuleBand& from) {
  into.extent.Union(from.extent);
  into.element_extent.Union(from.element_extent);
  into.profile.AddAll(from.profile);
  into.elements.insert(into.elements.end(), from.elements.begin(), from.elements.end());
}

// Whether two stretches of text lie between the rules, each with one of them.
bool AreTextsBesideGap(const ColumnContext& context, const RuleBand& a, const RuleBand& b,
                       const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& content = GapContextRangesForAxis(context, a.axis);
  const int index = IndexOfGapHolding(content, gap);
  if (index < 0) return false;
  const CJXQDFLR_FloatRange before = content.At(index), after = content.At(index + 1);
  // With a unit of 10, both stretches must be longer than 6.5. A rule that spans its whole stretch
  // does not count as standing beside text there.
  const float least = 0.65f * context.base_unit;
  return before.Contains(a.element_extent) && after.Contains(b.element_extent) && before.Length() > least &&
         after.Length() > least && !a.element_extent.Contains(before) && !b.element_extent.Contains(after);
}

// Whether two rules next to each other are one that was drawn in pieces.
bool ArePiecesOfOneRule(const ColumnContext& context, const RuleBand& a, const RuleBand& b,
                        const CJXQDFLR_FloatRange& gap) {
  const bool is_lite = context.edition() == Edition::Lite;
  const CJXQDFLR_IntRange painted_a = ElementIndexRange(a.elements),
                          painted_b = ElementIndexRange(b.elements);
  // Rules painted one after the other, or joinable by their places in that order, skip the
  // comparison of profiles and go straight to the last test.
  if (!painted_a.Intersects(painted_b) && !AreRangesJoinableByGap(context, painted_a, painted_b)) {
    const CJXQDFLR_RangeList common = IntersectRangeLists(a.profile, b.profile);
    if (!common.IsEmpty()) {
      const float tolerance = is_lite ? 0.1f * context.base_unit : GetClampedTenth(context.base_unit);
      const auto sticks_out = [&](const CJXQDFLR_RangeList& profile) {
        return !RangeListCoversAll(common, RangeListKeepOverlapping(profile, common), tolerance);
      };
      // Profiles 0 to 60 and 50 to 100 share 50 to 60 and both reach beyond it, so they are pieces
      // of one rule. Two profiles of 0 to 100 share everything, as in a double rule, and stay
      // apart.
      return sticks_out(a.profile) && sticks_out(b.profile);
    }
  }
  return is_lite || !AreTextsBesideGap(context, a, b, gap);
}

// Place i and part i must belong together throughout, which is why both lists are merged in one
// call.
void MergeSplitBands(const ColumnContext& context, CJXQDFLR_RangeList& places, std::vector<RuleBand>& parts) {
  const float touching = GetClampedTenth(context.base_unit);
  // United bands have new profiles and painting ranges, so pairs are compared again until none
  // qualifies.
  while (true) {
    std::vector<int> gaps;
    for (const RangeGap& gap : Gaps(places)) {
      if (gap.Width() <= touching &&
          ArePiecesOfOneRule(context, parts[gap.index], parts[gap.index + 1], gap.range)) {
        gaps.push_back(gap.index);
      }
    }
    if (gaps.empty()) return;
    MergeAcross(places, parts, gaps, UniteBands);
  }
}

void SplitRecordsByElements(const ColumnContext& context, std::vector<RuleBand>& bands) {
  std::vector<RuleBand> result;
  for (RuleBand& band : bands) {
    // The places must be read before the next statement moves the band away.
    CJXQDFLR_RangeList places = ProjectElementsOnAxis(context, band.elements, band.axis);
    std::vector<RuleBand> parts = SplitRecordByRanges(context, std::move(band), places);
    MergeSplitBands(context, places, parts);
    std::ranges::move(parts, std::back_inserter(result));
  }
  bands = std::move(result);
}

// Gives each long piece of a band a band of its own.
std::vector<RuleBand> SplitBandsAtWideRanges(const ColumnContext& context, std::vector<RuleBand> bands) {
  std::vector<RuleBand> result;
  for (RuleBand& band : bands) {
    if (band.profile.Count() < 2) {
      result.push_back(std::move(band));
      continue;
    }
    // Marks where the parts of this band begin, so that its elements cannot land in the part of an
    // earlier band.
    const size_t first = result.size();
    for (const CJXQDFLR_FloatRange& piece : band.profile) {
      // Shorter pieces get no band, and a rule that fits in no other piece is lost with them.
      if (piece.Length() < GetClampedTenth(context.base_unit)) continue;
      RuleBand& part = result.emplace_back();
      part.axis = band.axis;
      // All parts keep the full extent of the band; only their profiles differ.
      part.extent = part.element_extent = band.extent;
      part.profile = CJXQDFLR_RangeList({piece}, band.profile.forward);
    }
    for (CJXQDFLR_ContentElement* element : band.elements) {
      const CJXQDFLR_FloatRange across = Across(BoxOf(context, *element), band.axis);
      const auto holds = [&](const RuleBand& part) {
        return part.profile.At(0).Inflated(kSliver, kSliver).Contains(across);
      };
      const auto found = std::find_if(result.begin() + first, result.end(), holds);
      if (found != result.end()) found->elements.push_back(element);
    }
  }
  return result;
}

// ----

bool HasRuleBands(const ColumnContext& context) {
  return context.base_unit >= kEpsilon || IsContextInTableBlock(context);
}

// Bands come back even where no rule was assigned, unless the removal steps take them out. Without
// text there are none.
std::vector<RuleBand> FindBands(const ColumnContext& context, ElementSpan rules, CJXQDFLR_RangeList text,
                                Axis axis) {
  std::vector<RuleBand> bands = BuildBlockRecords(context, text, axis);
  if (bands.empty()) return bands;
  AssignRules(context, bands, rules);
  RemoveNoiseRecords(context, bands);
  SplitRecordsByElements(context, bands);
  // The split has made new, smaller bands, so the check is repeated on them.
  RemoveNoiseRecords(context, bands);
  return bands;
}

RuleBandLists& ListsOf(const ColumnContext& context, Axis axis) {
  RuleBandLists& lists = context.Keep<KeptRuleBands>().of[axis];
  if (lists.is_built || !HasRuleBands(context)) return lists;
  // Set before the early returns below, so an empty outcome is remembered too. A context that
  // fails the test above is not marked and is asked again next time.
  lists.is_built = true;
  const ElementList rules = CollectElementsOfClass(context, context.elements, ElementClass::kRule);
  if (rules.empty()) return lists;

  CJXQDFLR_RangeList text = context.text_extents[axis];
  // Works on a copy, so the text extents of the context stay as they are.
  if (axis == Axis::X) CollectUnseparatedLineExtents(context, text);
  std::vector<RuleBand> bands = FindBands(context, rules, std::move(text), axis);
  if (bands.empty()) return lists;
  const float unit = context.base_unit;
  std::vector<RuleBand> cross_bands =
      SplitBandsAtWideRanges(context, BuildCrossBands(context, rules, base::Other(axis), unit));
  // Kinds come first, and both lists must already have their final size and order, as the bands
  // refer to each other from here on.
  AnalyseRecordKinds(context, bands, cross_bands, unit);
  MarkRecordRuns(context, bands, cross_bands, unit);
  // Bands point at each other: the vectors keep their storage.
  lists.bands = std::move(bands);
  lists.cross_bands = std::move(cross_bands);
  return lists;
}

}  // namespace

// The span points into lists kept with the context and does not own them. It is empty where there
// are no rules, no text or no usable unit.
std::span<const RuleBand> GetContextBlockList(const ColumnContext& context, Axis axis) {
  return ListsOf(context, axis).bands;
}

// Takes the same axis as the call above, yet the bands returned are those of the other axis.
std::span<const RuleBand> GetCrossBands(const ColumnContext& context, Axis axis) {
  return ListsOf(context, axis).cross_bands;
}

// Keeps nothing in the context and stops before kinds and runs are worked out, so callers must not
// rely on those fields. On the x axis the extents of lines are not added to the text either.
std::vector<RuleBand> FindRulesAtFirstLook(const ColumnContext& scratch, ElementSpan rules, Axis axis) {
  if (rules.empty() || !HasRuleBands(scratch)) return {};
  return FindBands(scratch, rules, scratch.text_extents[axis], axis);
}

}  // namespace layout::ColumnSplit
