/*
 * Treats columns that stand side by side, where pieces set higher or lower split one line of text
 * into several bands. BridgeStaggeredBands changes the profiles of two columns, adding a common
 * band where theirs overlap too little. RecordInLinePieceGroups leaves the profiles alone and
 * stores boxes in the PieceGroups kept by the context; InLinePieceGroups reads them, so it finds
 * what was recorded before. Both steps accept a line by AreAllJoinedByKnownGaps and do nothing
 * when the context has no lines.
 */
#include "layout/columnsplit/blocks/neighbour_joins.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/band_joins.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

struct PieceGroups {
  std::vector<CJXQDFLR_Rect> boxes;  // from the bottom up, by their lower edges
  float greatest_height = 0;

  // Unites the box with all that it meets.
  void Add(CJXQDFLR_Rect box) {
    const auto absorb = [&](const CJXQDFLR_Rect& other) {
      if (!other.HasArea() || !other.Intersects(box)) return false;
      box.Union(other);
      return true;
    };
    // A box that has grown may meet others it missed before, so the sweep repeats until nothing
    // more is absorbed.
    while (std::erase_if(boxes, absorb) > 0) {
    }
    boxes.insert(std::ranges::upper_bound(boxes, box.bottom, {}, &CJXQDFLR_Rect::bottom), box);
    greatest_height = std::max(greatest_height, box.Height());
  }

  std::span<const CJXQDFLR_Rect> Near(const CJXQDFLR_FloatRange& rows) const {
    // The list is sorted by lower edges alone, so the search starts lower by the greatest height.
    // For rows 100-120 and a height of 30 it starts at 69.9 and may include a box 80-90 that does
    // not reach them: the caller has to check.
    const auto first =
        std::ranges::lower_bound(boxes, rows.lo - greatest_height - kRounding, {}, &CJXQDFLR_Rect::bottom);
    return {first, std::ranges::upper_bound(first, boxes.end(), rows.hi, {}, &CJXQDFLR_Rect::bottom)};
  }
  static constexpr float kRounding = 0.1f;
};

struct StaggeredPair {
  CJXQDFLR_FloatRange band_a, band_b;
};

// Bands that overlap by little more than half of the shorter one, or less.
std::vector<StaggeredPair> FindStaggeredBands(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  std::vector<StaggeredPair> pairs;
  const auto lies_before = [&](const CJXQDFLR_FloatRange& first, const CJXQDFLR_FloatRange& second) {
    return a.forward ? first.hi <= second.lo : first.lo >= second.hi;
  };
  // The cursor does not go back, which needs both lists in the same order; BridgeStaggeredBands
  // checks that.
  int cursor = 0;
  for (const CJXQDFLR_FloatRange& band : a) {
    for (; cursor < b.Count(); ++cursor) {
      const CJXQDFLR_FloatRange other = b.At(cursor);
      if (lies_before(other, band)) continue;
      if (lies_before(band, other)) break;
      const float common = band.Intersection(other).Length();
      // Bands 10 and 20 high make a pair with 5 in common (under 5.5), but not with 6. Bands that
      // just touch are passed over above.
      if (common < 0.55f * std::min(band.Length(), other.Length())) pairs.push_back({band, other});
      if (a.forward ? other.hi >= band.hi : other.lo <= band.lo) break;  // it may meet the next band too
    }
  }
  return pairs;
}

// The band that both columns get for a staggered pair; null when it is no pair of one line.
CJXQDFLR_FloatRange BridgeOver(const ColumnContext& context, const StaggeredPair& pair,
                               const ElementsByLine& elements_a, const ElementsByLine& elements_b) {
  const bool a_is_shorter = pair.band_a.Length() < pair.band_b.Length();
  const CJXQDFLR_FloatRange shorter = a_is_shorter ? pair.band_a : pair.band_b;
  const CJXQDFLR_FloatRange longer = a_is_shorter ? pair.band_b : pair.band_a;
  if (shorter.ContainsValue(longer.Center())) return {};

  const CJXQDFLR_FloatRange both = shorter.United(longer);
  const ColumnTextLine* line = LineAround(context, both);
  if (!line || !AreAllJoinedByKnownGaps(context, line->index_set)) return {};
  const std::optional<float> size = GetLineFontSize(context, *line);
  // At size 12 the heights must differ by 3 or more, and both bands together may cover 21.6 at
  // most.
  if (!size || longer.Length() - shorter.Length() < std::max(0.25f * *size, 2.0f) ||
      both.Length() > 1.8f * *size) {
    return {};
  }
  // A shorter band above half the size could be ordinary text, so its characters are examined;
  // lower ones pass without that.
  if (shorter.Length() > 0.5f * *size) {
    const ElementList small =
        ElementsOver(context, (a_is_shorter ? elements_a : elements_b).Of(*line), both, Axis::Y);
    if (small.empty() || AverageOverElementsBy(small, IsDigitMathLowerOrPunctChar).share < 0.75f) return {};
  }
  // Bands 100-114 and 112-118 cover 18, so 3.6 is taken off both ends, which leaves 103.6-114.4.
  // The overlap is united with it so that the bridge still meets both bands when they overlap near
  // an end.
  return both.Deflate(0.2f * both.Length(), 0.2f * both.Length()).United(shorter.Intersection(longer));
}

}  // namespace

void BridgeStaggeredBands(const ColumnContext& context, ColumnBlock& a, ColumnBlock& b) {
  if (a.profile.forward != b.profile.forward || context.lines.empty()) return;
  const std::vector<StaggeredPair> pairs = FindStaggeredBands(a.profile, b.profile);
  if (pairs.empty()) return;

  const ElementsByLine elements_a(context, a.elements), elements_b(context, b.elements);
  CJXQDFLR_RangeList bridges;
  for (const StaggeredPair& pair : pairs) {
    bridges.InsertRange(BridgeOver(context, pair, elements_a, elements_b));
  }
  a.profile.AddAll(bridges);
  b.profile.AddAll(bridges);
}

namespace {

// Whether each line's text runs on without other objects between. Long lines cross many columns.
class UnbrokenLines {
 public:
  explicit UnbrokenLines(const ColumnContext& context) : context_(context), known_(context.lines.size()) {}

  bool Contains(const ColumnTextLine& line) {
    const auto ask = [&] { return AreAllJoinedByKnownGaps(context_, line.index_set); };
    // A line with a negative index has no slot in `known_`, so it is asked anew.
    if (line.index < 0) return ask();
    std::optional<bool>& known = known_[line.index];
    if (!known) known = ask();
    return *known;
  }

 private:
  const ColumnContext& context_;
  std::vector<std::optional<bool>> known_;
};

void RecordPieceGroupsBetween(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                              UnbrokenLines& unbroken) {
  const float unit = GetContextMinUnit(context);
  const auto [smaller, larger] = std::minmax(a.font_size, b.font_size);
  const float usual_size = PerEdition<float>{.full = smaller, .lite = larger}[context.edition()];
  const CJXQDFLR_FloatRange gutter = FloatRangeGapBetween(a.extent, b.extent);

  CJXQDFLR_RangeList bands = a.profile;
  bands.AddAll(b.profile);
  std::optional<ElementsByLine> elements_a, elements_b;
  for (const RangeGap& gap : Gaps(bands)) {
    const CJXQDFLR_FloatRange both = gap.before.United(gap.after);
    // With unit 10, two bands that cover 15 pass if they lie in a single line whose size exceeds
    // the usual one by more than kSameFontSize; from 18.5 on they are refused. Lite takes the
    // larger size of the two columns as usual, so it is the stricter.
    if (!IsBelowOneAndQuarterOf(unit, both.Length())) {
      const ColumnTextLine* single = FindSingleLineOverlappingSpan(context, both);
      if (!single || both.Length() >= 1.85f * unit ||
          GetLineFontSize(context, *single).value_or(0) <= usual_size + kSameFontSize) {
        continue;
      }
    }
    const ColumnTextLine* line = LineAround(context, gap.range);
    if (!line || !line->cross_extent.Contains(gutter) || !unbroken.Contains(*line)) continue;

    if (!elements_a) {
      elements_a.emplace(context, a.elements);
      elements_b.emplace(context, b.elements);
    }
    ElementList elements(elements_a->Of(*line).begin(), elements_a->Of(*line).end());
    elements.insert(elements.end(), elements_b->Of(*line).begin(), elements_b->Of(*line).end());
    CJXQDFLR_RangeList pieces = RangesMeeting(a.profile, line->extent);
    pieces.AddAll(RangesMeeting(b.profile, line->extent));
    if (elements.empty() || !AreLineWithSmallPieces(context, elements, pieces)) continue;

    // The box spans both columns and both bands; Add unites it with stored boxes that it meets, so
    // one line across many columns can end up as one group.
    context.Keep<PieceGroups>().Add(CJXQDFLR_Rect::FromRanges(a.axis, a.extent.United(b.extent), both));
  }
}

}  // namespace

void RecordInLinePieceGroups(const ColumnContext& context, std::span<const ColumnBlock> columns) {
  if (context.lines.empty()) return;
  UnbrokenLines unbroken(context);
  for (size_t i = 1; i < columns.size(); ++i) {
    RecordPieceGroupsBetween(context, columns[i - 1], columns[i], unbroken);
  }
}

// The span points into the stored boxes, so a later RecordInLinePieceGroups may make it invalid.
std::span<const CJXQDFLR_Rect> InLinePieceGroups(const ColumnContext& context,
                                                 const CJXQDFLR_FloatRange& rows) {
  return context.Keep<PieceGroups>().Near(rows);
}

}  // namespace layout::ColumnSplit
