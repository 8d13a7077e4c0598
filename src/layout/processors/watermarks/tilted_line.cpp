/*
 * Tests whether boxes form an evenly spaced, slanted row. RectsLieOnTiltedLine first separates
 * small marks from letters by area, then fits a line through the centres of the letters and checks
 * its slope and their spacing. A second line, fitted through the corners, must confirm the
 * direction, and the marks are measured against the first line. The cheaper tests come first and
 * any failure ends the work. Nothing is kept between calls.
 */
#include "layout/processors/watermarks/tilted_line.h"

namespace layout {
namespace {

using Boxes = std::vector<CJXQDFLR_Rect>;

// Ascending by area, and cut where it jumps.
std::vector<Boxes> SplitRectsByAreaJumps(std::span<const CJXQDFLR_Rect> boxes) {
  // The ratio that opens a new run falls with each cut: above 5 for the first, above 3 for the
  // second, above 2.5 from then on. Areas 2, 4, 30, 40, 200 give the runs {2, 4}, {30, 40} and
  // {200}, as 30 / 4 is 7.5 and 200 / 40 is 5.
  constexpr float kJumps[] = {5, 3, 2.5f};
  Boxes sorted(boxes.begin(), boxes.end());
  std::ranges::stable_sort(sorted, {}, &CJXQDFLR_Rect::Area);
  std::vector<Boxes> runs;
  size_t jump = 0;
  std::optional<float> previous;
  for (const CJXQDFLR_Rect& box : sorted) {
    const float area = box.Area();
    // Boxes below an area of 1 never open a run, and the previous area is raised to at least 1, so
    // nothing is divided by 0 and specks do not cause a jump: after 0.2, an area of 4 counts as a
    // ratio of 4, not 20.
    const bool jumps = area >= 1 && previous && area / *previous > kJumps[jump];
    if (jumps && jump < 2) ++jump;
    if (runs.empty() || jumps) runs.emplace_back();
    runs.back().push_back(box);
    previous = std::max(area, 1.0f);
  }
  return runs;
}

bool ValuesEvenlySpread(std::vector<float> values) {
  constexpr float kWidestGap = 0.3f, kAllowance = 0.2f;  // of the whole
  if (values.size() < 3) return true;
  std::ranges::sort(values);
  // The allowed gap is the even share plus 0.2, but at least 0.3 of the range. Three values may be
  // 0.7 apart, five 0.45, and from eleven on it stays at 0.3. So 0, 10, 100 fails, because 90 is
  // more than 70. If all values are equal, gap and limit are both 0 and the test passes.
  const float share = std::max(1 / static_cast<float>(values.size() - 1) + kAllowance, kWidestGap);
  const float widest = share * (values.back() - values.front());
  return std::ranges::adjacent_find(values, [=](float a, float b) { return b - a > widest; }) == values.end();
}

// Each axis is sorted on its own, so the order of the points does not matter.
bool PointsEvenlySpread(std::span<const CJXQDFLR_Point> points) {
  std::vector<float> x, y;
  for (const CJXQDFLR_Point& point : points) {
    x.push_back(point.x);
    y.push_back(point.y);
  }
  return ValuesEvenlySpread(std::move(x)) && ValuesEvenlySpread(std::move(y));
}

// The ends of a box's diagonal that runs like the line.
CJXQDFLR_Point StartOf(const CJXQDFLR_Rect& box, bool rising) {
  return {box.left, rising ? box.bottom : box.top};
}
CJXQDFLR_Point EndOf(const CJXQDFLR_Rect& box, bool rising) {
  return {box.right, rising ? box.top : box.bottom};
}

// As angles, these slopes are about 10 and 75 degrees.
constexpr float kFlattest = 0.17f, kSteepest = 3.73f;

bool CornersFitTiltedLine(std::span<const CJXQDFLR_Rect> boxes, bool rising) {
  constexpr float kFurthest = 20;  // points
  // Each box adds two corners, and FitLineToPoints takes at most 120 points, so more than 60 boxes
  // always fail here.
  std::vector<CJXQDFLR_Point> corners;
  for (const CJXQDFLR_Rect& box : boxes) {
    corners.push_back(StartOf(box, rising));
    corners.push_back(EndOf(box, rising));
  }
  const std::optional<FittedLine> line = FitLineToPoints(corners);
  if (!line) return false;
  // The sign is turned so that a line running against the expected direction becomes negative and
  // fails the lower limit.
  const float steepness = rising ? line->slope : -line->slope;
  return steepness > kFlattest && steepness < kSteepest &&
         MeanLineDeviation(CentresOf(boxes), *line) < kFurthest;
}

}  // namespace

std::optional<FittedLine> FitLineToPoints(std::span<const CJXQDFLR_Point> points) {
  constexpr size_t kMaxPoints = 120;
  if (points.size() < 2 || points.size() > kMaxPoints) return std::nullopt;
  // The size check above must come first, since minmax needs at least one point. Points less than
  // 1 apart in x are refused, as a slope through them would be close to vertical.
  const auto [first, last] = std::ranges::minmax(points, {}, &CJXQDFLR_Point::x);
  if (!(last.x - first.x >= 1)) return std::nullopt;

  const auto count = static_cast<float>(points.size());
  float sum_x = 0, sum_y = 0, sum_xx = 0, sum_xy = 0;
  for (const CJXQDFLR_Point& point : points) {
    sum_x += point.x;
    sum_y += point.y;
    sum_xx += point.x * point.x;
    sum_xy += point.x * point.y;
  }
  const float mean_x = sum_x / count, mean_y = sum_y / count;
  // For (0, 0), (10, 5), (20, 10) the means are 10 and 5, the spread is 500 - 300 = 200 and the
  // slope (250 - 150) / 200 = 0.5, with an intercept of 0. Rounding can bring the spread to 0 even
  // though the x values differ, hence the check before the division.
  const float spread = sum_xx - count * mean_x * mean_x;
  if (spread == 0) return std::nullopt;
  const float slope = (sum_xy - count * mean_x * mean_y) / spread;
  return FittedLine{slope, mean_y - slope * mean_x};
}

float MeanLineDeviation(std::span<const CJXQDFLR_Point> points, const FittedLine& line) {
  float sum = 0;
  for (const CJXQDFLR_Point& point : points) sum += std::fabs(point.y - line.At(point.x));
  return sum / static_cast<float>(points.size());
}

std::vector<CJXQDFLR_Point> CentresOf(std::span<const CJXQDFLR_Rect> boxes) {
  std::vector<CJXQDFLR_Point> centres;
  for (const CJXQDFLR_Rect& box : boxes) centres.push_back(box.Center());
  return centres;
}

bool RectsLieOnTiltedLine(std::span<const CJXQDFLR_Rect> boxes) {
  constexpr float kSteepestFall = 3.3f;
  constexpr float kLargestMark = 169, kFurthestMark = 50;
  if (boxes.size() < 3) return false;
  const std::vector<Boxes> runs = SplitRectsByAreaJumps(boxes);
  if (runs.size() > 2) return false;
  // Runs ascend by area, so the last one holds the largest boxes. With three boxes or more there
  // is at least one run.
  const Boxes& letters = runs.back();
  // The last box of the smaller run is its largest; if it is below the limit, all of that run are.
  if (runs.size() == 2 && runs[0].back().Area() >= kLargestMark) return false;

  const std::vector<CJXQDFLR_Point> centres = CentresOf(letters);
  const std::optional<FittedLine> line = FitLineToPoints(centres);
  if (!line || !PointsEvenlySpread(centres)) return false;
  const bool rising = line->slope > 0;
  const float steepness = std::fabs(line->slope);
  // A falling line has the tighter limit: a slope of 3.5 passes, one of -3.5 does not.
  if (!(steepness > kFlattest && steepness < (rising ? kSteepest : kSteepestFall))) return false;
  if (!CornersFitTiltedLine(letters, rising)) return false;

  const auto is_near = [&](CJXQDFLR_Point point) {
    // The distance is taken vertically, and both ends of a mark have to keep to it.
    return std::fabs(line->At(point.x) - point.y) <= kFurthestMark;
  };
  return runs.size() == 1 || std::ranges::all_of(runs[0], [&](const CJXQDFLR_Rect& mark) {
           return is_near(StartOf(mark, rising)) && is_near(EndOf(mark, rising));
         });
}

bool IsBoxShapedRect(const CJXQDFLR_Rect& rect) {
  constexpr float kSmallest = 3.5f;  // points
  return rect.HasArea() && !rect.IsDotLike() && !rect.IsRuleLike() && rect.ShortSide() >= kSmallest;
}

}  // namespace layout
