// Where exactly do columns part that strokes have told? In the gaps of the text.

#include <algorithm>

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/borderless/column_blocks.h"

namespace layout {
namespace {

using Places = std::map<int, std::optional<float>>;

// A place at a side of the region has no coordinate of its own.
constexpr std::optional<float> kAtSide = std::nullopt;

// Collects proposed columns with their places on the page. A place is a number, kAtSide for a side
// of the region, or NaN for an edge that fits no gap of the text, which later marks the proposal
// as incomplete. The region, the text and the map are held by reference and must outlive the
// placer.
class ColumnPlacer {
 public:
  ColumnPlacer(const PixelRect& region, const BlockSurroundings& text, Places& places)
      : region_(region), text_(text), all_text_(text.columns.Extent()), places_(places) {}

  // The first place given to a column stays; emplace ignores a later one.
  void Add(int column, std::optional<float> place) { places_.emplace(column, place); }

  // The edge of a stroke, in the gap that it stands in or nearly so.
  bool SnapEdgeToContentGap(int column, float place) {
    const float pixel = text_.pixel;
    if (!all_text_.ContainsValue(place)) return false;
    // An edge less than a pixel inside the text's extent goes to the side of the region: with a
    // pixel of 6 and text from 100 to 500, an edge at 104 moves to the left side and one at 497 to
    // the right.
    if (all_text_.lo > place - pixel) {
      Add(region_.x, kAtSide);
      return true;
    }
    if (place + pixel > all_text_.hi) {
      Add(region_.Columns().end, kAtSide);
      return true;
    }
    CJXQDFLR_RangeList near;
    for (int i = 0; i < text_.columns.GapCount(); ++i) {
      const CJXQDFLR_FloatRange gap = text_.columns.GapAt(i);
      const bool is_near =
          FloatNearlyEqual(gap.lo, place, pixel / 2) || FloatNearlyEqual(gap.hi, place, pixel / 2);
      if (gap.Length() >= pixel / 2 && (is_near || gap.ContainsValue(place))) near.InsertRange(gap);
    }
    if (near.IsEmpty()) return false;
    if (near.FindContainingRange(CJXQDFLR_FloatRange::At(place)) >= 0) {
      Add(column, place);
      return true;
    }
    // The edge lies beside the near gaps, not in one, so its place moves to the centre of the
    // widest while the column stays: with a pixel of 6, an edge at 204 beside a gap from 206 to
    // 214 is placed at 210. Among several gaps, the widest must exceed a pixel.
    const CJXQDFLR_FloatRange widest = near.At(near.ExtremeLengthIndex(Extreme::kLargest));
    if (near.Count() > 1 && !(widest.Length() > pixel)) return false;
    Add(column, widest.Center());
    return true;
  }

  void PlaceEdge(int column, int column_if_none, float place) {
    if (!SnapEdgeToContentGap(column, place)) Add(column_if_none, kNaN);
  }

  // Which ends of the gap between two spans lie in a gap of the text. Of two in the same, the better centred.
  struct GapEnds {
    bool first, second;
  };
  GapEnds ClassifyGapEnds(float first, float second) const {
    const int gap = UsableGapAt(first), other = UsableGapAt(second);
    if (gap < 0 || other < 0 || gap != other) return {gap >= 0, other >= 0};
    const CJXQDFLR_FloatRange range = text_.columns.GapAt(gap);
    const auto off_centre = [&](float place) { return std::fabs((range.hi - place) - (place - range.lo)); };
    // In a gap from 100 to 120, an end at 104 is off by 12 and one at 112 by 4, so the second is
    // taken, as it is in a tie. Ends in different gaps are judged separately above, so both can be
    // taken.
    const bool takes_second = off_centre(second) <= off_centre(first);
    return {!takes_second, takes_second};
  }

  // Null when no gap of the text lies between the spans.
  CJXQDFLR_FloatRange ChooseContentGapBetween(const CJXQDFLR_FloatRange& between, int span_gaps) const {
    constexpr int kManyGaps = 7;
    const float pixel = text_.pixel;
    CJXQDFLR_RangeList inside;
    for (int i = 0; i < text_.columns.GapCount(); ++i) {
      if (between.Contains(text_.columns.GapAt(i))) inside.InsertRange(text_.columns.GapAt(i));
    }
    if (!inside.IsEmpty()) {
      const CJXQDFLR_FloatRange widest = inside.At(std::max(inside.ExtremeLengthIndex(Extreme::kLargest), 0));
      if (widest.Length() > pixel || (widest.Length() > pixel / 2 && widest.Contains(between.Subrange(0.6f))))
        return widest;
    }
    for (int i = 0; i < text_.columns.GapCount(); ++i) {
      const CJXQDFLR_FloatRange gap = text_.columns.GapAt(i), common = gap.Intersection(between);
      // Settles for a gap that merely overlaps, and returns the shared part so that its centre
      // stays between the spans. From seven span gaps on, an overlap of any length will do if the
      // ends are more than a quarter of a pixel apart.
      if (common.HasLength() &&
          ((span_gaps >= kManyGaps && between.Length() > pixel / 4) || common.Length() > pixel ||
           (common.Length() > pixel / 2 && between.Length() > pixel && between.Contains(gap)))) {
        return common;
      }
    }
    return {};
  }

 private:
  int UsableGapAt(float place) const {
    const int gap = RangeListIndexAt(text_.columns, place);
    return gap >= 0 && text_.columns.GapAt(gap).Length() >= text_.pixel / 2 ? gap : -1;
  }

  const PixelRect& region_;
  const BlockSurroundings& text_;
  const CJXQDFLR_FloatRange all_text_;
  Places& places_;
};

// False when the block says nothing about columns.
bool PlaceColumns(const TableRegion& table, const PixelRect& region, const BlockSurroundings& text,
                  const CJXQDFLR_IntRangeSet& spans, ColumnPlacer& placer) {
  const auto place_of = [&](int column) {
    const auto found = text.places.find(column);
    return found == text.places.end() ? std::nullopt : std::optional(found->second);
  };
  const CJXQDFLR_FloatRange all_text = text.columns.Extent();
  // Front and Back need at least one span, which the caller has checked. Whenever this function
  // returns false, the caller discards the places added so far.
  const int left = spans.Front().begin, right = spans.Back().end, region_end = region.Columns().end;
  if (left > region.x) {
    const std::optional<float> place = place_of(left);
    if (!place) return false;
    if (all_text.lo > *place) {
      placer.Add(region.x, kAtSide);
    } else {
      placer.PlaceEdge(left, left, *place);
    }
  }
  if (right < region_end) {
    const std::optional<float> place = place_of(right);
    if (!place) return false;
    if (*place > all_text.hi) {
      placer.Add(region_end, kAtSide);
    } else {
      // Unlike on the left, an edge that finds no gap is noted at the region's end and not at its
      // own column.
      placer.PlaceEdge(right, region_end, *place);
    }
  }
  for (int i = 0; i < spans.GapCount(); ++i) {
    const CJXQDFLR_IntRange gap = spans.GapAt(i);
    if (!gap.HasLength()) continue;
    const std::optional<float> first = place_of(gap.begin), second = place_of(gap.end);
    if (!first && !second) return false;
    if (!first || !second) {
      const int column = first ? gap.begin : gap.end;
      placer.PlaceEdge(column, column, first ? *first : *second);
      continue;
    }
    const auto [takes_first, takes_second] = placer.ClassifyGapEnds(*first, *second);
    if (takes_first) placer.Add(gap.begin, *first);
    if (takes_second) placer.Add(gap.end, *second);
    if (takes_first || takes_second) continue;
    const CJXQDFLR_FloatRange between = placer.ChooseContentGapBetween({*first, *second}, spans.GapCount());
    if (!between.HasLength()) return false;
    const float middle = between.Center();
    // Only x of the result is used; the vertical centre just keeps the point inside the grid.
    // Subtracting the offset turns the grid's pixel into a column of the region's picture.
    const auto pixel = PixelGridPointToPixel(table.grid(), {middle, table.grid().rect.Vertical().Center()});
    if (!pixel) return false;
    placer.Add(pixel->x - table.offset().x, middle);
  }
  return true;
}

}  // namespace

ProposedColumns CollectBlockColumnSeparators(const TableRegion& table, const PixelRect& region,
                                             const BlockSurroundings& text,
                                             const CJXQDFLR_IntRangeSet& spans) {
  ProposedColumns columns;
  if (spans.IsEmpty()) return columns;
  ColumnPlacer placer(region, text, columns.places);
  if (!PlaceColumns(table, region, text, spans, placer)) return {};
  // Sides without a coordinate do not make the columns incomplete; a NaN left by PlaceEdge does.
  columns.are_complete = std::ranges::none_of(
      columns.places, [](const auto& entry) { return entry.second && std::isnan(*entry.second); });
  return columns;
}

// Moves proposed columns onto a separator that the table already has in the same gap between
// spans. With a gap from 40 to 48 and a known line at 46, a column at 42 becomes 46 and takes that
// line's place. Several columns in one gap can fall together this way.
void SnapColumnSeparators(const CJXQDFLR_BorderInfoData& lines, const PixelRect& region,
                          const BorderlessBlock& block, const CJXQDFLR_RangeList& columns, Places& places) {
  if (block.IsEmpty()) return;
  const auto is_drawn = [&](int column) {
    return std::ranges::any_of(lines.Records(kColumnLines), [&](const RulingRecord& record) {
      return std::abs(record.position - column) <= 1 && record.segments.ContainsRange(region.Rows());
    });
  };
  // Between two spans; its end counts.
  const auto lies_in = [](CJXQDFLR_IntRange gap, int column) {
    return gap.HasLength() && gap.begin <= column && column <= gap.end;
  };
  Places snapped;
  for (const auto& [column, place] : places) {
    CJXQDFLR_IntRange gap;
    for (int i = block.spans.GapCount() - 1; i >= 0; --i) {
      if (lies_in(block.spans.GapAt(i), column)) gap = block.spans.GapAt(i);
    }
    const std::vector<int>& known = lines.Separators(kColumnLines);
    const auto line = std::ranges::find_if(known, [&](int position) { return lies_in(gap, position); });
    // A column stays as proposed if a recorded line runs within a pixel of it over the region's
    // full height, or if there is no known line to move to, as for a column outside the gaps.
    if (is_drawn(column) || line == known.end() || *line == column) {
      snapped.emplace(column, place);
      continue;
    }
    const std::optional<float> x = lines.PagePosition(kColumnLines, *line);
    const int text_gap = x ? RangeListIndexAt(columns, *x) : -1;
    // The known line must stand in a text gap at least a section pixel wide. If it does not, or
    // its place is unknown, the column is dropped and not put back where it was.
    if (text_gap >= 0 && columns.GapAt(text_gap).Length() >= lines.section_pixel()) snapped.emplace(*line, x);
  }
  places = std::move(snapped);
}

}  // namespace layout
