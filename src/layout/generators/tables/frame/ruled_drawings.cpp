/*
 * Four detectors, each with its own evidence that a ruled region is a drawing: separate boxes,
 * framed text, slanted paths, or bars and column lines. They read the region without changing it,
 * share no state and can be called in any order. Cheap limits on counts come first, and geometry
 * is measured only for what passes them. Where paths are counted as shapes, the page object index
 * keeps an object that is spread over several elements from counting more than once.
 */
#include "layout/generators/tables/frame/ruled_drawings.h"

#include <set>
#include <unordered_set>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/row_lines.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Strictly more, so that nothing out of nothing is not a majority.
bool IsMoreThan(size_t count, float share, size_t of) {
  return static_cast<float>(count) > share * static_cast<float>(of);
}

// ---- Curves

using PathPoints = std::span<const CJXQ_PathPoint>;

// A closed outline that turns back, as a circle does.
bool IsRoundOutline(const CJXQDFLR_Rect& box, PathPoints points) {
  constexpr float kNearlySquare = 0.9f;
  // Negated so that a box without extent, whose ratio is 0 / 0 and thus not a number, is turned
  // down as well.
  if (!(box.ShortSide() / box.LongSide() > kNearlySquare)) return false;
  bool is_closed = false, turns_back = false;
  for (size_t i = 1; i < points.size(); ++i) {
    is_closed |= points[i - 1].close || points[i].close;
    // One step to the left is enough; a curve that only runs from left to right has none.
    turns_back |= points[i].x < points[i - 1].x;
  }
  return is_closed && turns_back;
}

// Counts the steps that change both x and y. There must be at least one point, or size() - 1 would
// wrap; the caller passes six or more. Six points make five steps, and as four are not more than
// 0.8 * 5, all five must slant.
bool IsMostlySlanted(PathPoints points) {
  constexpr float kMost = 0.8f;
  size_t slanted = 0;
  for (size_t i = 1; i < points.size(); ++i)
    slanted += points[i].x != points[i - 1].x && points[i].y != points[i - 1].y;
  return IsMoreThan(slanted, kMost, points.size() - 1);
}

// ---- Bars

struct BarHeights {
  size_t count = 0, lower = 0, changes = 0;

  bool Vary() const {
    constexpr size_t kFew = 5;
    constexpr float kLower = 0.3f, kChanges = 0.5f;
    // Six bars, the fewest that can vary, need two that stay below nearly full height and four
    // changes from one bar to the next.
    return count > kFew && IsMoreThan(lower, kLower, count) && IsMoreThan(changes, kChanges, count);
  }
};

// Of the areas that stand on the bottom. Nothing when too many others do not.
std::optional<BarHeights> MeasureBars(const TableRegion& region) {
  constexpr int kNearBottom = 3;  // pixels
  constexpr size_t kManyOthers = 10;
  constexpr float kNearlyFull = 0.95f, kMost = 0.75f;
  const std::vector<GridPlace> areas = GroupAreaElements(region, /*only_boxes=*/false);
  BarHeights bars;
  int last_height = 0;
  for (const GridPlace& area : areas) {
    if (area.box.Rows().end < region.height() - kNearBottom) continue;
    bars.lower += static_cast<float>(area.box.height) < kNearlyFull * static_cast<float>(region.height());
    // The first bar has none before it to differ from. Areas off the bottom are skipped above, so
    // each bar is compared with the last bar and not with the last area.
    bars.changes += bars.count > 0 && area.box.height != last_height;
    last_height = area.box.height;
    ++bars.count;
  }
  // Nine bars bear three others, as 9 >= 0.75 * 12, but eight do not. No areas at all give an
  // empty result rather than none, so that the caller can still go on to the column lines.
  const size_t others = areas.size() - bars.count;
  if (others > kManyOthers ||
      (others > 0 && !(static_cast<float>(bars.count) >= kMost * static_cast<float>(areas.size())))) {
    return std::nullopt;
  }
  return bars;
}

// Looks for many different lengths among the columns while most rows are mere stubs. Lines on the
// border are left out, as they would be the frame. Of ten inner columns, five lengths must differ;
// without inner columns the answer is no.
bool ColumnLinesEndAnywhere(const TableRegion& region) {
  constexpr float kShort = 0.05f, kMostRows = 0.75f, kManyLengths = 0.4f;
  const RunMaps& lines = region.rulings.lengths;
  size_t rows = 0, short_rows = 0, columns = 0;
  for (const auto& [row, length] : lines.x) {
    if (row == 0 || row == region.height() - 1) continue;
    ++rows;
    short_rows += static_cast<float>(length) < kShort * static_cast<float>(region.width());
  }
  std::set<int> lengths;
  for (const auto& [column, length] : lines.y) {
    if (column == 0 || column == region.width() - 1) continue;
    ++columns;
    lengths.insert(length);
  }
  return IsMoreThan(lengths.size(), kManyLengths, columns) && IsMoreThan(short_rows, kMostRows, rows);
}

// Thick lines rise from the bottom, and few of them reach the top.
bool ColumnLinesRiseFromBottom(const TableRegion& region) {
  constexpr float kNear = 4, kNearOfLow = 0.2f, kMost = 0.75f, kFew = 0.4f;
  const KeyBitmap picture = region.picture();
  const std::vector<int>& columns = region.rulings.columns();
  const auto height = static_cast<float>(picture.height());
  // Below a height of 20 pixels the share is the smaller one: at 10 pixels, near is 2 and not 4.
  const float near = std::min(kNear, kNearOfLow * height);
  size_t at_top = 0, at_bottom = 0;
  for (const int column : columns) {
    const CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(Axis::Y, column);
    const CJXQDFLR_IntRange longest = runs.At(runs.ExtremeIntLengthIndex(Extreme::kLargest));
    // A column without a run is passed over here but still counts in columns.size(), which makes
    // both shares below smaller.
    if (longest.IsNull()) continue;
    at_top += static_cast<float>(longest.begin) < near;
    at_bottom += static_cast<float>(longest.end) >= height - near;
  }
  return IsMoreThan(at_bottom, kMost, columns.size()) &&
         static_cast<float>(at_top) < kFew * static_cast<float>(columns.size());
}

}  // namespace

bool DetectScatteredBoxes(const TableRegion& region) {
  constexpr size_t kMaxElements = 100;
  constexpr int kFewestBoxes = 5, kMaxOthersPerPath = 10;
  constexpr float kMostCovered = 0.6f, kThickness = 0.25f;
  if (region.elements.size() > kMaxElements) return false;
  int paths = 0, others = 0, boxes = 0;
  float covered = 0;
  CJXQDFLR_Rect around;
  ElementList rest;
  std::unordered_set<int> seen;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (!region.marks.ElementHasLineRecord(*element)) continue;
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    ++(path ? paths : others);
    // Rules and dots go to rest piece by piece; the page object index is used for larger paths
    // alone.
    if (!path || IsRuleOrDot(BoxOf(*path))) {
      rest.push_back(element);
    } else if (seen.insert(path->GetPageObjectIndex()).second) {
      if (!path->GetPathObject().path.AsRect()) {
        rest.push_back(element);
        continue;
      }
      const CJXQDFLR_Rect box = GetPageObjectCalcBox(*path->link());
      around.Union(box);
      covered += box.Area();
      ++boxes;
    }
  }
  // Boxes that cover more than 0.6 of the area around them are packed like cells. The areas are
  // summed, so overlapping boxes count twice.
  if (boxes < kFewestBoxes || others > kMaxOthersPerPath * paths || covered > kMostCovered * around.Area())
    return false;
  const float thickness = std::max(1.0f, kThickness * region.section_pixel_size());
  const auto rules = std::ranges::count_if(rest, [thickness](const CJXQDFLR_ContentElement* element) {
    return IsRuleOrDot(BoxOf(*element), thickness);
  });
  // Thicker strokes pass as rules here than in the loop above. With five boxes, nine rules are
  // still few, while ten are not, unless the remaining marks outnumber them.
  return std::ssize(rest) - rules > rules || rules < 2 * boxes;
}

bool DetectFramedNotices(const TableRegion& region) {
  constexpr size_t kFewestNotices = 3, kMostPaths = 200;
  constexpr size_t kFewestLines = 3;
  constexpr float kSameFrame = 2;  // points; a frame may be painted after its ground
  std::vector<CJXQDFLR_Rect> frames;
  std::unordered_set<int> seen;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path || !seen.insert(path->GetPageObjectIndex()).second) continue;
    const CJXQDFLR_Rect box = GetPageObjectCalcBox(*path->link());
    if (IsRuleOrDot(box)) continue;
    // The set also holds the rules met so far, so they count towards the limit. One larger path
    // that is no rectangle settles the matter for the whole region.
    if (seen.size() > kMostPaths || !path->GetPathObject().path.AsRect()) return false;
    // Each must contain the other once inflated; one way alone would also merge a small box into a
    // large frame around it.
    const auto same = std::ranges::find_if(frames, [&](const CJXQDFLR_Rect& frame) {
      return frame.Inflated(kSameFrame, kSameFrame).Contains(box) &&
             box.Inflated(kSameFrame, kSameFrame).Contains(frame);
    });
    if (same != frames.end()) {
      same->Union(box);
    } else {
      frames.push_back(box);
    }
  }
  size_t notices = 0;
  for (const CJXQDFLR_Rect& frame : frames) {
    if (std::ranges::any_of(frames, [&](const CJXQDFLR_Rect& other) {
          // Compared by address, since every frame intersects itself. Frames that meet another are
          // taken for cells with common borders.
          return &other != &frame && other.Intersects(frame);
        })) {
      return false;
    }
    ElementList texts;
    std::ranges::copy_if(region.elements, std::back_inserter(texts), [&](const auto* element) {
      return element->IsText() && frame.Contains(BoxOf(*element));
    });
    notices += ReadRowLines(std::move(texts)).size() >= kFewestLines;
  }
  // Three notices among five frames are enough, as 6 > 5; among six they are not.
  return notices >= kFewestNotices && 2 * notices > frames.size();
}

bool DetectSlantedPathFigure(const TableRegion& region) {
  constexpr float kMostlyDoubled = 0.7f;
  constexpr int kTiny = 9;                              // pixels
  constexpr float kLeastWidth = 20, kLeastHeight = 10;  // in pixels
  constexpr size_t kFewestPoints = 6, kManyPoints = 101;
  if (region.elements.empty()) return false;
  const auto doubled = AdjacentLineOverlapRatios(region.picture(), region.rulings.positions);
  if (!doubled) return false;
  // A region under nine pixels both ways whose lines are mostly doubled in both directions counts
  // as a figure without a look at its paths.
  if (std::min(doubled->x, doubled->y) > kMostlyDoubled && std::max(region.width(), region.height()) < kTiny)
    return true;

  int count = 0;
  CJXQDFLR_Rect around;
  std::unordered_set<int> seen;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path) continue;
    const CJXQDFLR_Rect box = GetPageObjectCalcBox(*path->link());
    const bool is_small =
        box.Width() < kLeastWidth * region.pixel_size() && box.Height() < kLeastHeight * region.pixel_size();
    // A path is small only if it is both narrow and low, so a long flat curve stays in. The
    // insertion comes last and records just the paths that are examined.
    if (is_small || IsRuleOrDot(box) || !seen.insert(path->GetPageObjectIndex()).second) continue;
    const PathPoints points = path->GetPathObject().path.GetPoints();
    if (points.size() < kFewestPoints) continue;
    bool counts = false;
    // Only an outline with this many points may be closed and still count, provided that it is
    // round. A path with fill and no stroke is passed over if GetElementColor() tests true.
    if (points.size() >= kManyPoints) {
      if (path->IsFilledPath() && !path->IsStrokedPath() && GetElementColor(*path)) continue;
      counts = IsRoundOutline(box, points);
    }
    if (!counts) {
      // A closed path that is not round ends the search for the whole region, whatever was counted
      // before.
      if (std::ranges::any_of(points, &CJXQ_PathPoint::close)) return false;
      counts = IsMostlySlanted(points);
    }
    if (!counts) continue;
    ++count;
    around.Union(box);
  }
  const bool is_half_ruled = region.kind == TableKind::kHalfRuled;
  const int most = is_half_ruled ? 4 : 6;
  const float least_share = is_half_ruled ? 0.6f : 0.9f;
  const CJXQDFLR_Rect& whole = region.grid().rect;
  // The paths need to span the region together, not one by one, which is why their boxes are
  // united.
  return count > 0 && count <= most && around.Width() > least_share * whole.Width() &&
         around.Height() > least_share * whole.Height();
}

bool DetectBarChartGrid(const TableRegion& region) {
  constexpr size_t kFewestLines = 10, kMaxElements = 10000;
  constexpr int kTextPerColumn = 5;  // in pixels of the section's own picture
  const BitmapLineSet& lines = region.rulings.positions;
  if (std::min(lines.x.size(), lines.y.size()) < kFewestLines || region.elements.size() > kMaxElements)
    return false;
  const std::optional<BarHeights> bars = MeasureBars(region);
  // Too many areas off the bottom rule out a chart, even if the column lines would speak for one.
  if (!bars) return false;
  if (bars->Vary() || ColumnLinesEndAnywhere(region)) return true;
  // From here on the evidence is weaker, so a region with much text is turned down first: at a
  // picture width of 200, 1000 text pixels are enough.
  if (region.attempt.histogram().CountWhere(IsTextPixel) >= kTextPerColumn * region.attempt.picture().width())
    return false;
  const auto adjacent = AdjacentIndexRatios(lines);
  return adjacent && adjacent->x + adjacent->y > 1 && ColumnLinesRiseFromBottom(region);
}

}  // namespace layout
