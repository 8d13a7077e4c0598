#include "layout/generators/tables/grid/gutter_grid.h"

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/line_flags.h"
#include "layout/generators/tables/grid/line_repair.h"

namespace layout {
namespace {

constexpr int kThickestLine = 2;  // pixels

bool HasThickLine(const std::vector<int>& lines) {
  int thickness = 1;
  for (size_t i = 1; i < lines.size(); ++i) {
    thickness = lines[i] == lines[i - 1] + 1 ? thickness + 1 : 1;
    if (thickness > kThickestLine) return true;
  }
  return false;
}

// Where elements that are rules along `axis` lie across it, in page space.
CJXQDFLR_RangeList CollectRulePlaces(const TableRegion& region, Axis axis) {
  std::vector<CJXQDFLR_FloatRange> places;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const bool runs_along = Along(mark.place.box, axis).Length() > Across(mark.place.box, axis).Length();
      if (mark.IsRule() && runs_along) places.push_back(Across(mark.place.rect, axis));
    }
  }
  std::ranges::sort(places, {}, &CJXQDFLR_FloatRange::lo);  // then each is inserted at the end
  CJXQDFLR_RangeList merged;
  for (const CJXQDFLR_FloatRange& place : places) merged.InsertRange(place);
  return merged;
}

// The lines of the grid that lie in gutters. Nothing when a gutter has no line, or they are of different
// width, or there are lines elsewhere.
std::optional<std::vector<int>> FindGutterLines(const TableRegion& region, Axis axis) {
  constexpr float kWidest = 3.05f, kUsual = 3, kMostUneven = 1.25f, kNarrowest = 0.05f;
  const CJXQDFLR_RangeList rules = CollectRulePlaces(region, axis);
  const std::vector<int>& lines = region.rulings.positions[axis];
  float narrowest = kUsual, widest = 0;
  std::vector<int> in_gutters;
  for (int i = 0; i < rules.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gutter = rules.GapAt(i);
    if (!(gutter.Length() < kWidest)) continue;
    const std::optional<PixelRect> place =
        region.PixelBox(CJXQDFLR_Rect::FromRanges(axis, Along(region.content_rect, axis), gutter));
    if (!place || !std::ranges::binary_search(lines, Across(*place, axis).begin)) return std::nullopt;
    in_gutters.push_back(Across(*place, axis).begin);
    narrowest = std::min(narrowest, gutter.Length());
    widest = std::max(widest, gutter.Length());
  }
  if (widest - narrowest > kMostUneven || widest < narrowest || (axis == Axis::X && widest < kNarrowest)) {
    return std::nullopt;
  }
  const LineFlags is_gutter(in_gutters);
  const auto belongs_to_gutter = [&](int line) { return is_gutter[line] || is_gutter.HasNeighbour(line); };
  if (!std::ranges::all_of(lines, belongs_to_gutter)) return std::nullopt;
  std::vector<int> kept;
  std::ranges::copy_if(lines, std::back_inserter(kept), [&](int line) { return is_gutter[line]; });
  return kept;
}

std::optional<BitmapLineSet> FindGutterGrid(const TableRegion& region) {
  const auto& [rows, columns] = region.rulings.positions;
  if (rows.size() < 2 || columns.size() < 2 || std::max(rows.size(), columns.size()) < 3 ||
      HasThickLine(rows) || HasThickLine(columns)) {
    return std::nullopt;
  }
  BitmapLineSet gutters;
  for (const Axis axis : base::kAxes) {
    std::optional<std::vector<int>> lines = FindGutterLines(region, axis);
    if (!lines) return std::nullopt;
    gutters[axis] = std::move(*lines);
  }
  return gutters;
}

bool HasLinesEachWay(const TableRegion& region) {
  return region.rulings.rows().size() >= 2 && region.rulings.columns().size() >= 2;
}

}  // namespace

bool TryGutterGrid(TableRegion& region) {
  std::optional<BitmapLineSet> gutters = FindGutterGrid(region);
  region.gutter_grid = gutters.has_value();
  if (!gutters) return false;
  region.rulings.positions = std::move(*gutters);
  if (HasLinesEachWay(region)) {
    CloseCrossings(region);
    RebuildSegments(region);
    if (HasLinesEachWay(region)) return true;
  }
  region.rulings.positions = region.rulings.extracted_positions;
  region.segments = {};
  return false;
}

}  // namespace layout
