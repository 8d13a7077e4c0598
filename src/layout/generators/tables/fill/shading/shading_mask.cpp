/*
 * Paints the filled paths of a region into a bitmap of their own and measures how they cover its
 * lines. CollectFillPathColors lists the fills, FillMask paints them in that order, and the other
 * functions count pixels in such a picture or in the region's own. For work by rows,
 * BuildFillMaskRowMap turns the mask into shaded runs for each row of pixels, SmoothRowRunMap
 * evens these out in place, and AreFilledRowBandsContiguous compares them with the positions of
 * lines.
 */
#include "layout/generators/tables/fill/shading/shading_mask.h"

#include "layout/basics/range_algebra.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/bitmap_lines.h"

namespace layout {

std::vector<ShadedFill> CollectFillPathColors(const TableRegion& region) {
  std::vector<ShadedFill> fills;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    // A path without a link has no colour to read, so it is passed over before the link is
    // dereferenced.
    if (!path || !path->IsFilledPath() || !path->link()) continue;
    const std::optional<Argb> color = GetPathFillColor(*path->link());
    for (const ElementMark& mark : entry.marks) {
      if (color) fills.push_back({*color, mark.place.box, mark.IsRule()});
    }
  }
  return fills;
}

FillMask::FillMask(const TableRegion& region, std::span<const ShadedFill> fills) {
  constexpr Argb kWhite = 0x00FFFFFF;
  // Without fills, or if no bitmap can be made, `bitmap_` stays empty, and IsEmpty() tells callers
  // so.
  if (!fills.empty()) bitmap_ = CreateBitmapLike(region.picture());
  if (!bitmap_) return;
  picture().Set(picture().Bounds(), kKeyBlank);
  for (const ShadedFill& fill : fills) {
    // A colour of 0 paints nothing and leaves what lies beneath. The comparison with white ignores
    // alpha, and only exact white matches: 0xFFFEFEFE still counts as shading. White gets the rule
    // key because IsShadedPixel leaves out rule pixels.
    if (fill.color != 0) picture().Set(fill.box, (fill.color & kWhite) == kWhite ? kKeyRule : kKeyGraphic);
  }
}

CJXQDFLR_IntRangeSet CollectMarkedRows(const KeyBitmap& picture, const PixelRect& box, float share) {
  CJXQDFLR_IntRangeSet rows;
  // The limit is rounded down and has to be exceeded: at a share of 0.95, a box 10 pixels wide has
  // a limit of 9, so all 10 must be shaded.
  const int limit = static_cast<int>(share * static_cast<float>(box.width));
  for (int y = box.y; y < box.Rows().end; ++y) {
    if (picture.Count<IsShadedPixel>({box.x, y, box.width, 1}) > limit) rows.Insert(CJXQDFLR_IntRange::At(y));
  }
  return rows;
}

bool IsRectMostlyLight(const KeyBitmap& picture, const PixelRect& box, Axis axis) {
  constexpr float kNearlyAll = 0.9f, kFew = 0.1f;
  const CJXQDFLR_IntRange along = Along(box, axis), across = Along(box, Other(axis));
  const int least = static_cast<int>(kNearlyAll * static_cast<float>(along.Length()));
  // So many lines may fall short, and at least one: of 40 lines four may, and the fifth ends the
  // test. A box without lines passes.
  int spare = std::max(static_cast<int>(kFew * static_cast<float>(across.Length())), 1);
  for (int line = across.begin; line < across.end; ++line) {
    const PixelRect pixels = PixelRect::FromRanges(axis, along, CJXQDFLR_IntRange::At(line));
    if (picture.Count<IsGraphicOrRulePixel>(pixels) < least && --spare < 0) return false;
  }
  return true;
}

LineSample CountPixelsOnThreeLines(const KeyBitmap& picture, Axis axis) {
  constexpr float kPlaces[] = {0.2f, 0.5f, 0.8f};
  const auto count = static_cast<float>(LineCount(picture, axis));
  int painted = 0;
  for (const float place : kPlaces)
    painted += picture.Count<IsGraphicPixel>(picture.Line(axis, static_cast<int>(place * count)));
  // Both means are rounded down, so they may add up to less than the line. With 181 painted pixels
  // on three lines of 100, they are 60 and 39.
  return {painted / 3, (3 * LineLength(picture, axis) - painted) / 3};
}

LineRuns BuildFillMaskRowMap(const TableRegion& region, std::span<const ShadedFill> fills, int first_row) {
  const FillMask mask(region, fills);
  const KeyBitmap picture = mask.picture();
  // For 90 rows and a width of 200, a column needs 30 shaded pixels, and 100 such columns are
  // needed for any rows to be returned.
  const int least = (picture.height() - first_row) / 3;
  int shaded_columns = 0;
  for (int x = 0; x < picture.width(); ++x)
    shaded_columns += picture.Count<IsShadedPixel>({x, first_row, 1, picture.height() - first_row}) >= least;
  LineRuns rows;
  if (2 * shaded_columns < picture.width()) return rows;
  for (int y = first_row; y < picture.height(); ++y) {
    CJXQDFLR_IntRangeSet runs = picture.Runs<IsShadedPixel>(Axis::X, y);
    // Rows without shading get no entry, so a row missing from the map is a blank one.
    if (!runs.IsEmpty()) rows.emplace(y, std::move(runs));
  }
  return rows;
}

void SmoothRowRunMap(LineRuns& rows) {
  constexpr int kSlit = 3,
                kSmallGap = 5;  // a gap is small when both runs beside it are so many times as long
  SpanTable<CJXQDFLR_IntRangeSet> rows_of_run;
  for (auto& [row, runs] : rows) {
    MergeCloseIndexRanges(runs, kSlit);
    for (int i = 0; i < runs.GapCount();) {
      const int gap = runs.GapAt(i).Length();
      // Both runs must be more than five times as long as the gap: runs of 30 and 40 close a gap
      // of 5 but not one of 6. After merging, `i` stays, as the longer run now has a new gap
      // behind it.
      if (runs.At(i).Length() > kSmallGap * gap && runs.At(i + 1).Length() > kSmallGap * gap) {
        runs.MergeWithNext(i);
      } else {
        ++i;
      }
    }
    for (const CJXQDFLR_IntRange& run : runs) rows_of_run[run].Insert(CJXQDFLR_IntRange::At(row));
  }
  // With a single run throughout, no row can differ from its neighbours.
  if (rows_of_run.size() <= 1) return;

  LineRuns lone;  // runs that neither neighbour has
  for (const auto& [run, where] : rows_of_run) {
    for (const CJXQDFLR_IntRange& stretch : where) {
      if (stretch.Length() < 2) lone[stretch.begin].Insert(run);
    }
  }
  for (const auto& [row, runs] : lone) {
    CJXQDFLR_IntRangeSet corrected;
    for (const int neighbour : {row - 1, row + 1}) {
      const auto beside = rows.find(neighbour);
      if (beside == rows.end()) continue;
      CJXQDFLR_IntRangeSet both = beside->second;
      both.AppendAll(runs);
      // Adding the lone runs must not change the neighbour, which means that it already covers
      // them. If row 10 has 0–50 and row 9 has 0–100, row 10 takes over 0–100.
      if (!both.Equals(beside->second)) continue;
      corrected = std::move(both);
      break;
    }
    // The whole row is replaced, not just its lone runs, and it becomes empty if neither neighbour
    // covers them. Later rows are compared with the corrected one.
    rows[row] = corrected;
  }
}

bool AreFilledRowBandsContiguous(int picture_width, const LineRuns& rows, std::span<const int> positions) {
  constexpr float kWide = 0.33f;
  constexpr int kHigh = 2;  // pixels
  if (positions.size() < 2) return false;
  const auto is_filled = [&](int top, int bottom) {
    SpanTable<CJXQDFLR_IntRangeSet> rows_of_run;
    for (auto row = rows.lower_bound(top); row != rows.end() && row->first < bottom; ++row) {
      for (const CJXQDFLR_IntRange& run : row->second)
        rows_of_run[run].Insert(CJXQDFLR_IntRange::At(row->first));
    }
    // Rows count together only if a run has the same two ends in each. One such run, a third of
    // the picture wide and unbroken for at least three rows, is enough.
    return std::ranges::any_of(rows_of_run, [&](const auto& entry) {
      return static_cast<float>(entry.first.Length()) >= kWide * static_cast<float>(picture_width) &&
             entry.second.ExtremeIntLength(Extreme::kLargest) > kHigh;
    });
  };
  int series = 0;
  bool was_filled = false;
  for (size_t i = 1; i < positions.size(); ++i) {
    const bool filled = is_filled(positions[i - 1], positions[i]);
    // Counts only the change from unfilled to filled: filled, filled, unfilled is one series,
    // while filled, unfilled, filled is two and fails. No filled row at all passes too.
    series += filled && !was_filled;
    was_filled = filled;
  }
  return series <= 1;
}

}  // namespace layout
