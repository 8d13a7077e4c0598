#include "layout/columnsplit/lines/spaces/edge_measures.h"

#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <span>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// The gaps that the probe meets. Those of a line that it only touches count for a mere point.
CJXQDFLR_IntRange GapsMeeting(const CJXQDFLR_RangeList& items, const CJXQDFLR_FloatRange& probe) {
  if (items.GapCount() == 0) return {0, 0};
  // The items of a line go from its start to its end.
  const std::span<const CJXQDFLR_FloatRange> before = items.Stored().first(items.GapCount());
  const std::span<const CJXQDFLR_FloatRange> after = items.Stored().subspan(1);
  const auto ends_before = [&](const CJXQDFLR_FloatRange& item) { return item.lo < probe.lo; };
  const auto starts_in_time = [&](const CJXQDFLR_FloatRange& item) { return item.hi <= probe.hi; };
  int begin = static_cast<int>(std::ranges::partition_point(after, ends_before) - after.begin());
  int end = static_cast<int>(std::ranges::partition_point(before, starts_in_time) - before.begin());
  if (begin < end && !items.GapAt(begin).Intersects(probe)) ++begin;
  if (begin < end && !items.GapAt(end - 1).Intersects(probe)) --end;
  return {begin, std::max(begin, end)};
}

void AppendLineGaps(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& probe,
                    const std::optional<CJXQDFLR_FloatRange>& item_span, bool first, LineGapPairs& pairs) {
  for (const ColumnTextLine& line : lines) {
    const CJXQDFLR_IntRange gaps = GapsMeeting(line.item_ranges, probe);
    for (int i = 0; i < gaps.Length(); ++i) {
      const LineGapPair pair{&line, first ? gaps.begin + i : gaps.end - 1 - i};
      if (item_span &&
          !(pair.Left().extent.Intersects(*item_span) && pair.Right().extent.Intersects(*item_span))) {
        continue;
      }
      pairs.push_back(pair);
      break;
    }
  }
}

// Bands are joined line by line, and each time all their lines are asked again how they break at the same few
// gaps. So the breaks of long bands are kept.
class KnownLineGaps {
 public:
  LineGapPairs Of(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& probe,
                  const std::optional<CJXQDFLR_FloatRange>& item_span, bool first) {
    constexpr size_t kMaxProbes = 64;
    const CJXQDFLR_FloatRange items = item_span.value_or(CJXQDFLR_FloatRange{kAnywhere, kAnywhere});
    if (known_.size() >= kMaxProbes) known_.clear();
    Breaks& breaks = known_[{probe.lo, probe.hi, items.lo, items.hi, first ? 1.0f : 0.0f}];

    const ColumnTextLine *begin = lines.data(), *end = begin + lines.size();
    const bool are_known = breaks.begin <= begin && end <= breaks.end;
    if (breaks.begin != begin && !are_known) breaks = {begin, begin, {}};
    if (breaks.end < end) {
      AppendLineGaps({breaks.end, end}, probe, item_span, first, breaks.pairs);
      breaks.end = end;
    }
    const auto at_line = [&](const ColumnTextLine* line) {
      return std::ranges::lower_bound(breaks.pairs, line, {}, &LineGapPair::line);
    };
    return {at_line(begin), at_line(end)};
  }

 private:
  static constexpr float kAnywhere = std::numeric_limits<float>::infinity();

  struct Breaks {
    const ColumnTextLine *begin = nullptr, *end = nullptr;  // of the lines that have been asked
    LineGapPairs pairs;
  };

  std::map<std::array<float, 5>, Breaks> known_;
};

// Whether most of the values stand at one place.
bool IsEdgeSetAligned(const std::vector<float>& edges, float unit) {
  if (edges.empty()) return false;
  CJXQDFLR_RangeList clusters;
  for (const float edge : edges) clusters.InsertRange(CJXQDFLR_FloatRange::At(edge));
  const float tolerance = std::min(0.65f * unit, 6.5f);
  clusters.MergeCloserThan(tolerance);
  if (clusters.Count() < 3 && clusters.ExtremeLength(Extreme::kLargest) < tolerance) return true;

  std::vector<int> counts(clusters.Count());
  for (const float edge : edges) {
    if (const int cluster = IndexOfRangeHolding(clusters, {edge, edge}); cluster >= 0) ++counts[cluster];
  }
  return std::ranges::max(counts) > 0.75f * edges.size();
}

bool IsWithin(const CJXQDFLR_FloatRange& range, float value) {
  return range.Contains(CJXQDFLR_FloatRange::At(value));
}

}  // namespace

// ---- Breaks

LineGapPairs CollectLineGapsAtProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                    const std::optional<CJXQDFLR_FloatRange>& item_span,
                                    const CJXQDFLR_FloatRange& band, bool first) {
  constexpr size_t kLongBand = 16;
  LineGapPairs pairs;
  if (!probe.IsValid() || (item_span && !item_span->IsValid())) return pairs;
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, band);
  if (lines.size() >= kLongBand) return context.Keep<KnownLineGaps>().Of(lines, probe, item_span, first);
  pairs.reserve(lines.size());
  AppendLineGaps(lines, probe, item_span, first, pairs);
  return pairs;
}

MatchCount LineGapPredicateRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                 const std::optional<CJXQDFLR_FloatRange>& item_span,
                                 const CJXQDFLR_FloatRange& band, LineGapTest test) {
  return GetMatchingSegmentRatio(context, CollectLineGapsAtProbe(context, probe, item_span, band), test);
}

LineBreaks CollectFirstLineGapsAtProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                       const CJXQDFLR_FloatRange& band) {
  return {CollectLinePairsAcrossGap(context, probe, band), CollectLinesOverlappingSpan(context, band)};
}

MatchCount FlowJoinedPairRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                               const CJXQDFLR_FloatRange& band, bool or_mixed) {
  return GetMatchingSegmentRatio(context, CollectLinePairsAcrossGap(context, probe, band),
                                 or_mixed ? DoPairIndexRangesMeet : IsPairJoinedByKnownGap);
}

MatchCount ParentSectionFlowJoinedRatio(const ColumnContext& context) {
  if (!IsInColumnSection(context)) return {};
  const ColumnContext* parent = LookupColumnContext(context.region.GetOwner());
  if (!parent) return {};
  const CJXQDFLR_Rect cut = GetSplitRegionRect(*parent, parent->split_result);
  return FlowJoinedPairRatio(*parent, cut.Horizontal(), parent->box.Vertical(), /*or_mixed=*/true);
}

MatchCount SubBlockSuccessionRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                   const CJXQDFLR_FloatRange& band) {
  MatchCount count;
  for (const ColumnBlock& block : CollectBlocksOverlapping(context, band, Axis::Y)) {
    const ColumnBlock& divided = Divided(context, block);
    const int gap = IndexOfGapHolding(divided.profile, probe);
    if (gap < 0) continue;
    const CJXQDFLR_IntRange before = divided.sub_blocks[gap].index_range;
    const CJXQDFLR_IntRange after = divided.sub_blocks[gap + 1].index_range;
    ++count.total;
    count.matched += context.edition() == Edition::Full
                         ? SpanCoveredByContent(context.job(), before.end - 1, after.begin)
                         : AreRangesJoinableByGap(context, before, after);
  }
  return count;
}

bool IsWordSpacingGap(const ColumnContext& context, const ColumnTextLine& line,
                      const CJXQDFLR_FloatRange& gap) {
  const float width = gap.Length();
  const float narrowest = std::max(0.65f * line.char_width, 0.4f * line.font_size);
  if (narrowest > width) return false;

  const auto count = static_cast<float>(line.item_ranges.GapCount());
  float needed = std::max(3.0f, 0.3f * count);
  if (count < needed) {
    if (!line.is_latin || !LineHasRObjSucInlineGap(context, line) || width >= 1.2f * line.char_width)
      return false;
    needed = std::max(count, 1.0f);
  }
  const float tolerance = std::clamp(0.33f * width, 2.0f, 5.0f);
  int alike = 0;
  for (const RangeGap& other : Gaps(line.item_ranges)) {
    alike += other.Width() >= narrowest && std::fabs(other.Width() - width) <= tolerance &&
             IsRObjSucInlineGapAt(context, line, other.index);
  }
  return alike + kEpsilon > needed;
}

// ---- Edges

MatchCount LineEdgeAlignRatio(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                              const CJXQDFLR_FloatRange& band, Align edge, float tolerance) {
  const CJXQDFLR_FloatRange start_window = CJXQDFLR_FloatRange::At(probe.lo).Inflated(0, tolerance);
  const CJXQDFLR_FloatRange end_window = CJXQDFLR_FloatRange::At(probe.hi).Inflated(tolerance, 0);
  const CJXQDFLR_FloatRange centre_window =
      CJXQDFLR_FloatRange::At(probe.Center()).Inflated(tolerance / 2, tolerance / 2);

  int starts = 0, ends = 0, centres = 0, both = 0, total = 0;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    const CJXQDFLR_FloatRange text = RangeListSpanOverlapping(line.item_ranges, probe);
    if (!text.HasLength()) continue;
    const bool at_start = IsWithin(start_window, text.lo), at_end = IsWithin(end_window, text.hi);
    ++total;
    starts += at_start;
    ends += at_end;
    both += at_start && at_end;
    centres += IsWithin(centre_window, text.Center());
  }
  switch (edge) {
    case Align::Starts:
      return {starts, total};
    case Align::Ends:
      return {ends, total};
    case Align::Centres:
      return {centres, total};
    case Align::StartsOrEnds:
      return {std::max(starts, ends), total};
    case Align::StartsAndEnds:
      return {both, total};
    case Align::Any:
      return {std::max({starts, ends, centres}), total};
  }
  return {};
}

bool AreLineEdgesAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                         const CJXQDFLR_FloatRange& band, LineClip clip, Align edge) {
  std::vector<float> starts, centres, ends;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    const CJXQDFLR_FloatRange part = clip(context, line, probe);
    if (!part.IsValid()) continue;
    if (IsWithin(probe, part.lo)) starts.push_back(part.lo);
    if (IsWithin(probe, part.Center())) centres.push_back(part.Center());
    if (IsWithin(probe, part.hi)) ends.push_back(part.hi);
  }
  const float unit = GetContextMinUnit(context);
  const bool any = edge == Align::Any;
  return ((any || edge == Align::Starts) && IsEdgeSetAligned(starts, unit)) ||
         ((any || edge == Align::Ends) && IsEdgeSetAligned(ends, unit)) ||
         ((any || edge == Align::Centres) && IsEdgeSetAligned(centres, unit));
}

// ---- Texts

bool HasFormLabelTexts(std::span<const CJXQ_WideString> texts, Edition edition, WordTest test) {
  const auto labels = std::ranges::count_if(
      texts, [&](const CJXQ_WideString& text) { return MatchesFieldLabelWord(text, edition, test); });
  return labels >= std::clamp<ptrdiff_t>(std::ssize(texts), 1, 2);
}

bool AreTableFigureCaptions(std::span<const CJXQ_WideString> texts) {
  return texts.size() >= 2 && std::ranges::all_of(texts, [](std::u16string_view text) {
           return text.starts_with(u"表") || text.starts_with(u"图") || text.starts_with(u"table");
         });
}

bool IsShortSurnameText(const CJXQ_WideString& text) {
  return !text.IsEmpty() && text.GetLength() <= 4 && IsCommonSurnameChar(text.front());
}

}  // namespace layout::ColumnSplit
