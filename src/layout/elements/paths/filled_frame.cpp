// Finds a box whose four sides are one filled path: four bars, or a rectangle with another cut out of it.
// Its points lie along all four edges of its box, and its picture is inked only there.

#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/elements/paths/path_picture.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// In page units: a frame must be large in one direction or fair in both.
constexpr float kLargeSide = 300, kFairSide = 50;
constexpr float kThickestSide = 3;  // pixels
constexpr float kLeastSideCoverage = 0.7f;
constexpr float kMostAreaClipped = 0.05f;

// In the picture.
constexpr int kRim = 3;  // pixels
constexpr int kSideAlpha = 25;
constexpr float kLeastInnerArea = 0.8f;  // what a rim of one pixel leaves
constexpr float kMostBlankRim = 0.67f, kLeastBlankInside = 0.98f, kLeastBlankInAll = 0.8f;

// How far from an edge the points of that side may lie.
float ReachOfSide(const CJXQDFLR_Rect& box, Axis axis) {
  constexpr float kLeastReach = 0.5f, kShareOfBox = 0.05f;
  constexpr struct { float longer_than, reach; } kBySize[] = {{800, 3}, {600, 2}, {300, 1}, {200, 0.8f}};
  for (const auto& row : kBySize) {
    if (box.LongSide() > row.longer_than) {
      return std::min(row.reach, std::max(kLeastReach, kShareOfBox * Along(box, axis).Length()));
    }
  }
  return kLeastReach;
}

// A corner counts for both of its sides: a plain frame has no other points.
bool PointsLineSide(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box, Side side) {
  const Axis across = AxisOf(side);
  const float edge = box.Edge(side), reach = ReachOfSide(box, across);
  const auto band = CJXQDFLR_Rect::FromRanges(across, {edge - reach, edge + reach}, Across(box, across));
  const CJXQ_Matrix matrix = path.GetMatrix();
  CJXQDFLR_Rect found;
  for (const CJXQ_PathPoint& point : path.GetPathObject().path.GetPoints()) {
    const CJXQ_PointF at = matrix.Transform(point.position());
    if (band.ContainsPoint({at.x, at.y})) found.AddPoint(at.x, at.y);
  }
  return Across(found, across).Length() >= kLeastSideCoverage * Across(box, across).Length() &&
         Along(found, across).Length() <= kThickestSide;
}

bool OutlineCouldBeFrame(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  if (box.ShortSide() < kFairSide && box.LongSide() < kLargeSide) return false;
  return std::ranges::all_of(base::kSides, [&](Side side) { return PointsLineSide(path, box, side); });
}

// The two sides that `axis` runs into.
bool ShowsBothSides(const PathPicture& picture, Axis axis) {
  const CJXQDFLR_IntRange along = Along(picture.bounds(), axis), across = Across(picture.bounds(), axis);
  const CJXQDFLR_IntRange rims[] = {{0, kRim}, {along.end - kRim, along.end}};
  const PixelRect middle_third = PixelRect::FromRanges(axis, along, {across.end / 3, 2 * across.end / 3});
  const CJXQDFLR_IntRangeSet sides = picture.InkedStretches(middle_third, axis, kSideAlpha);
  if (sides.Count() != 2 || !rims[0].Contains(sides.Front()) || !rims[1].Contains(sides.Back())) return false;
  if (picture.scale() < 1 && sides.ExtremeLength(Extreme::kLargest) > 1) return false;
  return std::ranges::all_of(rims, [&](CJXQDFLR_IntRange rim) {
    return picture.TransparentShare(PixelRect::FromRanges(axis, rim, across)) <= kMostBlankRim;
  });
}

bool ShowsFrame(const PathPicture& picture) {
  const PixelRect& all = picture.bounds();
  if (PixelRect{1, 1, all.width - 2, all.height - 2}.Area() < kLeastInnerArea * all.Area()) return false;
  const PixelRect inside{kRim, kRim, all.width - 2 * kRim, all.height - 2 * kRim};
  return picture.TransparentShare(inside) >= kLeastBlankInside &&
         picture.TransparentShare(all) >= kLeastBlankInAll && ShowsBothSides(picture, Axis::X) &&
         ShowsBothSides(picture, Axis::Y);
}

}  // namespace

bool PathElementIsCellBorder(const CJXQDFLR_PathElement& path) {
  constexpr int kSidesOfBoth = 8;
  constexpr float kLowestCell = 12, kLeastLength = 0.5f;  // what is lower is a box to tick
  if (path.GetPathObject().fill_rule != pdf::FillRule::EvenOdd || path.GetPartCounts().curved > 0 ||
      path.GetSegmentRange().Length() != kSidesOfBoth || path.IsStrokedPath())
    return false;
  const CJXQDFLR_Rect box = path.GetBBox(), inside = box.Inflated(-kThickestSide, -kThickestSide);
  if (box.ShortSide() < kLowestCell || box.ShortSide() >= kFairSide || box.LongSide() >= kLargeSide)
    return false;
  const CJXQDFLR_IntRange sides = path.GetSegmentRange();
  for (int i = sides.begin; i < sides.end; ++i) {
    const CJXQDFLR_Rect side = path.GetSegmentRect(i);
    if (side.LongSide() < kLeastLength * Along(box, LongAxis(side)).Length() || side.Intersects(inside))
      return false;
  }
  return true;
}

bool PathElementIsFilledFrame(const CJXQDFLR_PathElement& path) {
  if (path.CarriesText() || !path.GetShapeRange().HasLength()) return false;
  if (!path.Shows(Paint::kFill) || path.Shows(Paint::kStroke)) return false;
  const CJXQDFLR_Rect box = path.GetBBox();
  if (path.GetSegmentRange().HasLength() && !OutlineCouldBeFrame(path, box)) return false;
  const float whole_area = path.link()->GetBBox(Space::kPage).Area();
  if (std::fabs(whole_area - box.Area()) > kMostAreaClipped * whole_area) return false;

  const std::optional<PathPicture> picture = PathPicture::RenderThumbnail(path, box);
  if (!picture || !ShowsFrame(*picture)) return false;
  path.SetPieceKind(PieceKind::kFrame);
  return true;
}

}  // namespace layout
