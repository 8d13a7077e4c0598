/*
 * Turns the ruled pixels of a region into a grid that tells which stretches between neighbouring
 * crossings are drawn, and keeps the line positions in step with it. BuildSegmentGrid judges the
 * inner lines by their pixels, and RebuildSegments stores the result and prunes what is left
 * unused. Segments are addressed by the index of a line in the positions, so whoever removes a
 * line must remove it from both, as DropUnconnectedLines does. MarkRulingLinesInBitmap goes the
 * other way, from records to pixels, and has to run before a rebuild that is to see those lines.
 */
#include "layout/generators/tables/grid/drawn_segments.h"

#include "layout/basics/grid_links.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Whether all pixels between the two outermost lines on each side look the same. Corners do not count, nor do
// lines that lie side by side.
bool IsOuterBandUniform(const KeyBitmap& bitmap, const BitmapLineSet& lines) {
  // With three lines the second is also the last but one, and the range between them would be
  // empty.
  constexpr size_t kLeastLines = 4;
  if (lines.x.size() < kLeastLines || lines.y.size() < kLeastLines) return false;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>&across = lines[axis], &along = lines[Other(axis)];
    const CJXQDFLR_IntRange inner{along[1], along[along.size() - 2]};
    // Only the first and the last band are looked at. With lines at 0, 20, 40 and 60 these are 0
    // to 20 and 40 to 60.
    return std::ranges::all_of(std::array{size_t{0}, across.size() - 2}, [&](size_t line) {
      const PixelRect band = PixelRect::FromRanges(axis, inner, {across[line], across[line + 1]});
      if (band.width < 2 || band.height < 2) return true;
      if (!bitmap.Bounds().Contains(band)) return false;
      bool uniform = true;
      bitmap.ForEach(band, [&, first = bitmap.At(band.x, band.y)](Argb pixel) { uniform &= pixel == first; });
      return uniform;
    });
  });
}

// Whether `line` is drawn from one crossing to the next. `may_be_short` is for lines so close to each other
// that the pixels beside the crossings say nothing.
bool IsStretchDrawn(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange between,
                    bool may_be_short) {
  constexpr int kWidestGap = 2;  // pixels
  const int last = LineLength(bitmap, axis) - 1;
  // A stretch shorter than the shortest ruling cannot hold a run of that length, so it has to be
  // ruled over its own length instead.
  const int least_run = std::min(between.Length(), kShortestRuling);
  if (FindBitmapRunsInRange(bitmap, axis, line, between).length < least_run) return false;

  const auto is_ruled = [&](int along) {
    return IsRulePixel(axis == Axis::X ? bitmap.At(along, line) : bitmap.At(line, along));
  };
  // A thick frame is shading whose outer edge is the table's: rules end at its inner one.
  const auto is_frame = [&](int along) {
    const Argb pixel = axis == Axis::X ? bitmap.At(along, line) : bitmap.At(line, along);
    return between.Length() > 2 * kWidestGap && IsGraphicPixel(pixel);
  };
  // The rule must start right beside each crossing. At the picture's edge one pixel of frame may
  // come first: with the crossing at 0, pixel 1 may be shading if pixel 2 is ruled.
  const bool leaves_both_crossings =
      (is_ruled(between.begin + 1) || (between.begin == 0 && is_frame(1) && is_ruled(2))) &&
      (is_ruled(between.end - 1) || (between.end == last && is_frame(last - 1) && is_ruled(last - 2)));
  // Closeness excuses a missing start or end only where a run of at most two pixels was asked for.
  if (!leaves_both_crossings && !(least_run <= 2 && may_be_short)) return false;
  return MeasureInk(bitmap, axis, line, between).widest_gap <= kWidestGap;
}

}  // namespace

SegmentGrid BuildSegmentGrid(const KeyBitmap& bitmap, const BitmapLineSet& lines) {
  const int rows = static_cast<int>(lines.x.size()), columns = static_cast<int>(lines.y.size());
  SegmentGrid segments(rows, columns);
  const bool is_uniform = IsOuterBandUniform(bitmap, lines);
  for (const Axis axis : base::kAxes) {
    const std::vector<int>&own = lines[axis], &across = lines[Other(axis)];
    for (size_t line = 0; line < own.size(); ++line) {
      const bool is_edge = line == 0 || line + 1 == own.size();
      for (size_t next = 1; next < across.size(); ++next) {
        // If the outer bands are uniform, short stretches within them get no allowance and must
        // leave both crossings. Inner stretches get it either way.
        const bool in_outer_band = next == 1 || next + 1 == across.size();
        if (!is_edge && !IsStretchDrawn(bitmap, axis, own[line], {across[next - 1], across[next]},
                                        !is_uniform || !in_outer_band)) {
          continue;
        }
        const int along = static_cast<int>(next) - 1, index = static_cast<int>(line);
        segments.SetDrawn(axis, axis == Axis::X ? index : along, axis == Axis::X ? along : index);
      }
    }
  }
  return segments;
}

void RebuildSegments(TableRegion& region) {
  region.segments = BuildSegmentGrid(region.picture(), region.rulings.positions);
  // Links go first, because a line may lose its last segment through this and has to be noticed by
  // the pruning of lines that follows.
  PruneCellGridLinks(region.segments.rows(), region.segments.columns(), region.segments.links());
  PruneUnusedGridLines(region.rulings.positions, region.segments);
}

void DropUnconnectedLines(TableRegion& region) {
  constexpr int kReach = 3;  // pixels
  const KeyBitmap bitmap = region.picture();
  BitmapLineSet& lines = region.rulings.positions;
  // Columns go first, so the rows are then checked only against columns that are still there.
  for (const Axis axis : {Axis::Y, Axis::X}) {
    const std::vector<int>& across = lines[Other(axis)];
    const auto is_connected = [&](int line) {
      const auto is_ruled = [&](int begin, int end) {
        return begin < end && bitmap.Any<IsRulePixel>(
                                  PixelRect::FromRanges(axis, {begin, end}, CJXQDFLR_IntRange::At(line)));
      };
      for (size_t i = 1; i < across.size(); ++i) {
        // The crossings themselves are left out, since the line across is ruled there anyway.
        // Between crossings at 10 and 50, pixels 11 to 13 and 47 to 49 are tested.
        const int begin = across[i - 1] + 1, end = across[i];
        if (is_ruled(begin, std::min(begin + kReach, end)) || is_ruled(std::max(end - kReach, begin), end)) {
          return true;
        }
      }
      return false;
    };
    // All flags are set before anything is removed, as segments and positions are cut by the same
    // indices. With fewer than two lines across, no line is kept.
    std::vector<bool> keep;
    for (const int line : lines[axis]) keep.push_back(is_connected(line));
    region.segments.KeepLines(axis, keep);
    std::erase_if(lines[axis], [&, i = size_t{0}](int) mutable { return !keep[i++]; });
  }
}

void MarkRulingLinesInBitmap(TableRegion& region) {
  const KeyBitmap bitmap = region.picture();
  for (const Axis axis : base::kAxes) {
    for (const RulingRecord& record : region.rulings.records[axis]) {
      for (const CJXQDFLR_IntRange& segment : record.segments) {
        // A segment without length stands for the whole line, from edge to edge.
        const CJXQDFLR_IntRange drawn = segment.HasLength() ? segment : Along(bitmap.Bounds(), axis);
        MarkRectRuling(bitmap, PixelRect::FromRanges(axis, drawn, CJXQDFLR_IntRange::At(record.position)));
      }
    }
  }
}

PerAxis<int> CountSolidLines(const TableRegion& region) {
  constexpr float kLong = 0.3f;
  const KeyBitmap pristine = region.pristine();
  PerAxis<int> solid;
  for (const Axis axis : base::kAxes) {
    // A line of 200 pixels must be ruled for 60 of them, unless the shortest ruling is longer
    // still.
    const float least = std::max<float>(kShortestRuling, kLong * LineLength(region.picture(), axis));
    const RunMap& lengths = region.rulings.lengths[axis];
    solid[axis] = static_cast<int>(std::ranges::count_if(region.rulings.positions[axis], [&](int line) {
      const auto length = lengths.find(line);
      // A line without a measured length does not count, whatever the first picture shows.
      if (length == lengths.end()) return false;
      return length->second >= least ||
             CollectLightPixelRanges(pristine, axis, line, /*drop_short=*/true).TotalLength() >= least;
    }));
  }
  return solid;
}

}  // namespace layout
