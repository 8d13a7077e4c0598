/*
 * Recognises paths that run from corner to corner of a cell and turns them into diagonals with a
 * direction, width and colour. A path must first pass tests of its box and segments; then its two
 * ends are found, from its only line or from the points of a thin filled shape, and compared with
 * the corners. Paths that pass leave the caller's list, so that they are not treated as content as
 * well. The diagonals found are later written as attributes, one for each direction.
 */
#include "layout/generators/tables/cells/diagonals.h"

#include <cmath>
#include <map>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/element_checks.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr int kMaxSegmentsOfDiagonal = 30;

bool FillsCell(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& cell) {
  constexpr float kTolerance = 0.1f, kOverlap = 0.9f;
  // For a cell with an area of 200 the box may have 180 to 220. The area alone would also admit a
  // box of the same size elsewhere, hence the test of containment.
  return std::fabs(cell.Area() - box.Area()) <= kTolerance * cell.Area() &&
         (cell.NearlyContains(box, kOverlap) || box.NearlyContains(cell, kOverlap));
}

// Two groups of at most two pixels each.
bool AreTwoSpots(const CJXQDFLR_IntRangeSet& pixels) {
  // Pixels 4, 5 and 90 pass, while 4, 5, 6 and 90 do not, since the first group is then three
  // long.
  return pixels.Count() == 2 && pixels.ExtremeLength(Extreme::kLargest) <= 2;
}

// A thin sliver that is filled: its points lie in two corners, and between them one sees the paper.
std::optional<CJXQDFLR_Segment> EndsOfSliver(const CJXQDFLR_PathElement& path, int shape,
                                             const CJXQDFLR_Rect& cell, const TableRegion& region) {
  const std::vector<CJXQDFLR_IntRange> subpaths = path.GetShapeGroup(shape);
  if (subpaths.size() != 1) return std::nullopt;
  const std::span<const CJXQ_PathPoint> points = path.GetPathObject().path.GetPoints();
  const CJXQ_Matrix matrix = path.GetMatrix();

  // Sorted by column and then by row, so the first entry is at the left end and the last at the
  // right end once the spots have been checked.
  std::map<std::pair<int, int>, CJXQDFLR_Point> corners;  // by pixel, the first point there
  PerAxis<CJXQDFLR_IntRangeSet> pixels;
  for (int i = subpaths[0].begin; i < subpaths[0].end; ++i) {
    const CJXQ_PointF place = matrix.Transform(points[i].position());
    const CJXQDFLR_Point point{place.x, place.y};
    const std::optional<PixelPoint> pixel = PixelGridPointToPixel(region.grid(), point);
    // A point that has no pixel is passed over and does not rule the shape out.
    if (!pixel) continue;
    corners.try_emplace({pixel->x, pixel->y}, point);
    pixels.x.Insert(CJXQDFLR_IntRange::At(pixel->x));
    pixels.y.Insert(CJXQDFLR_IntRange::At(pixel->y));
  }
  if (!AreTwoSpots(pixels.x) || !AreTwoSpots(pixels.y)) return std::nullopt;

  constexpr float kMargin = 0.1f;
  const CJXQDFLR_Rect middle = cell.Inflated(-kMargin * cell.Width(), -kMargin * cell.Height());
  if (GetElementColorInRect(path, middle)) return std::nullopt;
  return CJXQDFLR_Segment{corners.begin()->second, corners.rbegin()->second};
}

std::optional<CJXQDFLR_Segment> EndsOfOnlyStroke(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& cell,
                                                 const TableRegion& region) {
  const int segments = path.GetSegmentRange().Length(), shapes = path.GetShapeRange().Length();
  if (segments == 1 && shapes == 0) return path.GetSegmentLine(path.GetSegmentRange().begin);
  // The shape is the only part of the path here, so the range of parts begins with its index.
  return segments == 0 && shapes == 1 ? EndsOfSliver(path, path.GetCharIntRange().begin, cell, region)
                                      : std::nullopt;
}

// Each end may lie one unit outside the cell's corner, or a tenth of the cell inside.
bool EndsAtCorners(CJXQDFLR_Segment line, bool rises, const CJXQDFLR_Rect& cell) {
  // For a cell from 100 to 150, the left end may lie from 99 to 105 and the right end from 145 to
  // 151.
  constexpr float kOutside = 1, kInside = 0.1f;
  // Puts the left end first, as the checks below expect. The line is a copy, so the caller's stays
  // as it was.
  if (line.start.x > line.end.x) std::swap(line.start, line.end);
  const auto lies_at = [&](CJXQDFLR_Point end, Side column, Side row) {
    const auto near_edge = [&](Side side) {
      const CJXQDFLR_FloatRange extent = Along(cell, AxisOf(side));
      const float inside = kInside * extent.Length(), place = end[AxisOf(side)];
      return side == base::LowSide(AxisOf(side))
                 ? extent.lo - kOutside <= place && place <= extent.lo + inside
                 : extent.hi - inside <= place && place <= extent.hi + kOutside;
    };
    return near_edge(column) && near_edge(row);
  };
  return lies_at(line.start, Side::Left, rises ? Side::Bottom : Side::Top) &&
         lies_at(line.end, Side::Right, rises ? Side::Top : Side::Bottom);
}

bool HasCurvedSegments(const CJXQDFLR_PathElement& path) {
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  for (int i = segments.begin; i < segments.end; ++i) {
    if (path.PartIsCurve(i)) return true;
  }
  return false;
}

}  // namespace

std::optional<CellDiagonal> MeasureCellDiagonal(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& cell,
                                                const TableRegion& region) {
  const CJXQDFLR_Rect box = path.GetClippedBBox();
  // These tests are cheap and spare most paths the search for their ends, which looks at points
  // and colours.
  if (!box.HasArea() || IsRuleOrDot(box) || !FillsCell(box, cell) ||
      path.GetSegmentRange().Length() > kMaxSegmentsOfDiagonal || HasCurvedSegments(path)) {
    return std::nullopt;
  }
  const std::optional<CJXQDFLR_Segment> line = EndsOfOnlyStroke(path, cell, region);
  if (!line) return std::nullopt;
  // Positive if y grows with x, whichever end comes first: (0, 0) to (5, 3) gives 15, and so does
  // the way back. A level or upright line gives 0 and counts as falling, so the corners still have
  // to be checked.
  const bool rises = (line->start.y - line->end.y) * (line->start.x - line->end.x) > 0;
  if (!EndsAtCorners(*line, rises, cell)) return std::nullopt;
  return CellDiagonal{rises, LineWidthOf(path.GetPathObject()), GetPathLineColor(path).value_or(0)};
}

CellDiagonals ExtractCellDiagonals(const CJXQDFLR_Rect& cell, const TableRegion& region,
                                   ElementList& elements) {
  CellDiagonals found;
  found.paths = TakeElementsIf(elements, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_PathElement* path = AsPathElement(&element);
    // An element that is recorded as part of a line stays in the list.
    if (!path || region.marks.ElementHasLineRecord(element)) return false;
    const std::optional<CellDiagonal> diagonal = MeasureCellDiagonal(*path, cell, region);
    // The test also stores what it measured, so it has to run just once for each element to keep
    // paths and diagonals in step.
    if (diagonal) found.diagonals.push_back(*diagonal);
    return diagonal.has_value();
  });
  return found;
}

void WriteDiagonals(std::span<const CellDiagonal> diagonals, AttributeMap& attributes) {
  const auto write = [&](bool rises, AttrKey<float> width, AttrKey<Argb> color) {
    // If several run the same way, the first one counts. Without any, the attributes for that
    // direction are left untouched.
    const auto first = std::ranges::find(diagonals, rises, &CellDiagonal::rises);
    if (first == diagonals.end()) return;
    attributes.SetAttr(width, first->width);
    attributes.SetAttr(color, first->color);
  };
  // A line that rises to the right joins the bottom left and top right corners.
  write(true, attr::kTR2BL, attr::kTR2BLColor);
  write(false, attr::kTL2BR, attr::kTL2BRColor);
}

}  // namespace layout
