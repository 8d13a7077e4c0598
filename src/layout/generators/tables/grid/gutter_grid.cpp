#include "layout/generators/tables/grid/gutter_grid.h"

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/line_flags.h"
#include "layout/generators/tables/grid/line_repair.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr int kThickestLine = 4;  // pixels: two rules, each of which may lie on two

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
  const auto add = [&](const GridPlace& rule) {
    const bool runs_along = Along(rule.box, axis).Length() > Across(rule.box, axis).Length();
    if (runs_along) places.push_back(Across(rule.rect, axis));
  };
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (mark.HasSegments()) {
        std::ranges::for_each(mark.segments, add);
      } else if (mark.IsRule()) {
        add(mark.place);
      }
    }
  }
  std::ranges::sort(places, {}, &CJXQDFLR_FloatRange::lo);  // then each is inserted at the end
  CJXQDFLR_RangeList merged;
  for (const CJXQDFLR_FloatRange& place : places) merged.InsertRange(place);
  return merged;
}

// One line of the table. All lines of the picture in `band` are its own: the two rules of a gutter, or the
// side of an outermost frame.
struct GutterLine {
  int line;
  CJXQDFLR_IntRange band;
};
using GutterLines = std::vector<GutterLine>;

// Nothing when a gutter has no line, or they are of different width, or there are lines elsewhere.
std::optional<GutterLines> FindGutterLines(const TableRegion& region, Axis axis) {
  constexpr float kWidest = 4.25f, kUsual = 3, kMostUneven = 1.25f, kNarrowest = 0.05f;
  const CJXQDFLR_RangeList rules = CollectRulePlaces(region, axis);
  const std::vector<int>& lines = region.rulings.positions[axis];
  GutterLines found;
  const auto pixels_of = [&](int rule) {
    const std::optional<PixelRect> place =
        region.PixelBox(CJXQDFLR_Rect::FromRanges(axis, Along(region.content_rect, axis), rules.At(rule)));
    return place ? Across(*place, axis) : CJXQDFLR_IntRange();
  };
  // The line is that nearest to the middle of the two.
  const auto add = [&](int first_rule, int last_rule) {
    const CJXQDFLR_IntRange a = pixels_of(first_rule), b = pixels_of(last_rule);
    if (!a.HasLength() || !b.HasLength()) return false;
    const CJXQDFLR_IntRange band{std::min(a.begin, b.begin), std::max(a.end, b.end)};
    const auto distance = [&](int line) { return std::abs(2 * line - (band.begin + band.end - 1)); };
    int nearest = kNoIndex;
    for (const int line : lines) {
      if (band.ContainsValue(line) && (nearest == kNoIndex || distance(line) < distance(nearest)))
        nearest = line;
    }
    if (nearest != kNoIndex) found.push_back({nearest, band});
    return nearest != kNoIndex;
  };

  const int last = rules.Count() - 1;
  float narrowest = kUsual, widest = 0;
  bool first_is_gutter = false, last_is_gutter = false;
  for (int i = 0; i < last; ++i) {
    const float width = rules.GapAt(i).Length();
    if (!(width < kWidest)) continue;
    if (!add(i, i + 1)) return std::nullopt;
    first_is_gutter |= i == 0;
    last_is_gutter |= i + 1 == last;
    narrowest = std::min(narrowest, width);
    widest = std::max(widest, width);
  }
  if (widest - narrowest > kMostUneven || widest < narrowest || (axis == Axis::X && widest < kNarrowest) ||
      first_is_gutter != last_is_gutter) {
    return std::nullopt;
  }
  // Without a frame around the table, its sides are those of the outermost cells.
  if (!first_is_gutter && (!add(0, 0) || !add(last, last))) return std::nullopt;

  std::ranges::sort(found, {}, &GutterLine::line);
  const auto has_its_place = [&](int line) {
    return std::ranges::any_of(found,
                               [&](const GutterLine& gutter) { return gutter.band.ContainsValue(line); });
  };
  return std::ranges::all_of(lines, has_its_place) ? std::optional(found) : std::nullopt;
}

std::optional<PerAxis<GutterLines>> FindGutterGrid(const TableRegion& region) {
  const auto& [rows, columns] = region.rulings.positions;
  if (rows.size() < 2 || columns.size() < 2 || std::max(rows.size(), columns.size()) < 3 ||
      HasThickLine(rows) || HasThickLine(columns)) {
    return std::nullopt;
  }
  PerAxis<GutterLines> gutters;
  for (const Axis axis : base::kAxes) {
    std::optional<GutterLines> lines = FindGutterLines(region, axis);
    if (!lines) return std::nullopt;
    gutters[axis] = std::move(*lines);
  }
  return gutters;
}

// Notices that stand side by side, each in its frame, are no cells: none of their rows is short, as one of
// titles would be.
bool AreFramesOfTexts(const TableRegion& region, const PerAxis<GutterLines>& gutters) {
  constexpr int kFewestLines = 3;
  std::vector<int> rows;
  for (const GutterLine& gutter : gutters.x) rows.push_back(gutter.line);
  return std::ranges::min(CountTextLines(region, rows)) >= kFewestLines;
}

// The rules of a gutter end where another crosses it, and lie now on this pixel, now on that.
void DrawOnOneLine(TableRegion& region, const PerAxis<GutterLines>& gutters) {
  const KeyBitmap picture = region.picture(), drawn = region.pristine();
  for (const Axis axis : base::kAxes) {
    for (const auto& [line, band] : gutters[axis]) {
      CJXQDFLR_IntRangeSet runs;
      for (int near = band.begin; near < band.end; ++near) {
        CJXQDFLR_IntRangeSet ruled = drawn.Runs<IsRulePixel>(axis, near);
        ruled.RemoveShorterThan(kShortestRuling);
        runs.AddAll(ruled);
      }
      for (const GutterLine& crossing : gutters[Other(axis)]) {
        const auto meets = [&](CJXQDFLR_IntRange run) {
          return run.begin <= crossing.band.end && crossing.band.begin <= run.end;
        };
        if (std::ranges::any_of(runs.Stored(), meets)) runs.Insert(crossing.band);
      }
      for (const CJXQDFLR_IntRange& run : runs)
        MarkRectRuling(picture, PixelRect::FromRanges(axis, run, CJXQDFLR_IntRange::At(line)));
    }
  }
}

bool HasLinesEachWay(const TableRegion& region) {
  return region.rulings.rows().size() >= 2 && region.rulings.columns().size() >= 2;
}

}  // namespace

bool TryGutterGrid(TableRegion& region) {
  std::optional<PerAxis<GutterLines>> gutters = FindGutterGrid(region);
  if (gutters && AreFramesOfTexts(region, *gutters)) gutters.reset();
  region.gutter_grid = gutters.has_value();
  if (!gutters) return false;
  for (const Axis axis : base::kAxes) {
    std::vector<int>& lines = region.rulings.positions[axis];
    lines.clear();
    for (const GutterLine& gutter : (*gutters)[axis]) lines.push_back(gutter.line);
  }
  if (HasLinesEachWay(region)) {
    DrawOnOneLine(region, *gutters);
    CloseCrossings(region);
    RebuildSegments(region);
    if (HasLinesEachWay(region)) return true;
  }
  region.rulings.positions = region.rulings.extracted_positions;
  region.segments = {};
  return false;
}

bool TryOpenGutterGrid(TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const int last = LastLine(picture, Axis::X);
  const auto is_open = [&](int row) { return !picture.AllMatch<IsRulePixel>(picture.Line(Axis::X, row)); };
  if (is_open(0) || !is_open(last) || !is_open(last - 1) || !TryGutterGrid(region)) return false;
  for (const int column : region.rulings.columns()) {
    if (!IsRulePixel(picture.At(column, last))) return false;
  }
  MarkRectRuling(picture, picture.Line(Axis::X, last));
  region.rulings.positions.x.push_back(last);
  RebuildSegments(region);
  return HasLinesEachWay(region);
}

}  // namespace layout
