/*
 * Converts between the flat point list of a path and the parts that it draws, and measures either.
 * PathStepAt groups points into operators, and ListPathParts walks those, giving each part its
 * geometry and the index range of its points. PointsThatDraw goes the other way, so that a run of
 * parts can be extracted or measured like a path. The ranges hold only for the point list that
 * they were made from.
 */
#include "layout/elements/paths/path_parts.h"

#include "base/inline_vector.h"
#include "layout/elements/page_object_boxes.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using pdf::PointKind;

constexpr int kPointsPerCurve = 3;

// Mostly a single part is measured, which needs no allocation.
using FewPoints = base::InlineVector<CJXQ_PathPoint, 8>;

// A part's points hold its end but not its start, hence the move in front. Of the triangle (1,1),
// (5,1), (5,5) closed, the second part alone becomes a move to (5,1) and an unclosed line to
// (5,5).
FewPoints PointsThatDraw(PathPoints points, PathParts parts) {
  FewPoints drawn;
  if (parts.empty()) return drawn;
  const auto add = [&](CJXQDFLR_Point at, PointKind kind) { drawn.push_back({at.x, at.y, kind}); };

  const PathPart &first = parts.front(), &last = parts.back();
  int next = first.points.begin;
  add(first.start, PointKind::Move);
  // The one point of a closing part is where the way back begins, which the first move has
  // covered. So the line back is written out, a second move lets the next part start there, and
  // the point is skipped.
  if (first.kind == PathPart::Kind::kClosing) {
    add(first.end, PointKind::Line);
    add(first.end, PointKind::Move);
    ++next;
  }
  for (; next < last.points.end; ++next) drawn.push_back(points[next]);
  // Closed, the extract would gain a line back to its own start.
  drawn[drawn.size() - 1].close = false;
  if (last.kind == PathPart::Kind::kClosing) add(last.end, PointKind::Line);
  return drawn;
}

// A line with butt caps ends exactly at its points.
CJXQDFLR_Rect TwoPointStrokeRect(const CJXQDFLR_Segment& line, float half_width) {
  const float dx = line.end.x - line.start.x, dy = line.end.y - line.start.y;
  float reach_x = dy == 0 ? 0 : half_width, reach_y = dx == 0 ? 0 : half_width;
  if (dx != 0 && dy != 0) {
    reach_x = half_width * dy / line.Length();
    reach_y = half_width * dx / line.Length();
  }
  CJXQDFLR_Rect box;
  for (const CJXQDFLR_Point& end : {line.start, line.end}) {
    box.AddPoint(end.x - reach_x, end.y + reach_y);
    box.AddPoint(end.x + reach_x, end.y - reach_y);
  }
  return box;
}

// Control points stay out of the box: from (10,10) over (10,50) and (30,50) to (30,10) the highest
// sample, at t = 0.5, has y = 40.
void AddCurveSamples(CJXQDFLR_Rect& box, CJXQ_PointF start, PathPoints curve) {
  constexpr int kSteps = 10;
  float t = 0;
  for (int step = 1; step < kSteps; ++step) {
    t += 1.0f / kSteps;
    const float u = 1 - t;
    const CJXQ_PointF at = start * (u * u * u) + curve[0].position() * (3 * t * u * u) +
                           curve[1].position() * (3 * t * t * u) + curve[2].position() * (t * t * t);
    box.AddPoint(at.x, at.y);
  }
  box.AddPoint(curve[2].x, curve[2].y);
}

CJXQDFLR_Rect SampledPathBox(PathPoints points) {
  CJXQDFLR_Rect box;
  for (int index = 0; index < std::ssize(points);) {
    const PathStep step = PathStepAt(points, index);
    if (step.kind == PointKind::Bezier) {
      if (step.points.Length() == kPointsPerCurve) {
        // A curve at the very beginning has no point before it and starts at its own first control
        // point.
        const CJXQ_PointF start = points[std::max(index - 1, 0)].position();
        box.AddPoint(start.x, start.y);
        AddCurveSamples(box, start, points.subspan(index));
      }
    } else if (step.kind == PointKind::Line || !step.ends_subpath) {
      box.AddPoint(step.end.x, step.end.y);
    }
    index = step.points.end;
  }
  return box;
}

bool IsLoneLine(PathPoints points) {
  return points.size() == 2 && points[0].kind == PointKind::Move && points[1].kind == PointKind::Line &&
         !points[0].close && !points[1].close;
}

}  // namespace

bool PathIsFilled(const CJXQPDF_PathObject& path) {
  return path.IsFilled() && path.color_state && path.color_state->fill_color.space();
}

bool PathIsStroked(const CJXQPDF_PathObject& path) {
  return path.stroke && path.color_state && path.color_state->stroke_color.space();
}

float LineWidthOf(const CJXQPDF_PathObject& path) {
  return path.stroke_style ? path.stroke_style->line_width : 0;
}

// `index` must be the first point of an operator. A curve takes up to three points, fewer if the
// list ends or another kind follows.
PathStep PathStepAt(PathPoints points, int index) {
  const int count = static_cast<int>(points.size());
  const PointKind kind = points[index].kind;
  int end = index + 1;
  if (kind == PointKind::Bezier) {
    while (end < std::min(count, index + kPointsPerCurve) && points[end].kind == PointKind::Bezier) {
      if (points[end++].close) break;
    }
  }
  const bool cut_short = kind == PointKind::Bezier && end - index < kPointsPerCurve;
  return {.kind = kind,
          .points = {index, end},
          .end = cut_short ? CJXQDFLR_Point{0, 0} : PositionOf(points[end - 1]),
          .closes = points[end - 1].close,
          .ends_subpath = end == count || points[end].kind == PointKind::Move};
}

// `progress` tells what the subpath has come to. A line without length adds no part but turns
// nothing into a point, and a subpath that ends or closes as such becomes one dot: two lines from
// (1,1) to (1,1) give a single one.
std::vector<PathPart> ListPathParts(PathPoints points) {
  using enum PathPart::Kind;
  enum { kNothingYet, kOnlyAPoint, kDrawn } progress = kNothingYet;
  std::vector<PathPart> parts;
  parts.reserve(points.size());
  // Without a move at the beginning, the first line starts at the origin.
  CJXQDFLR_Point previous{0, 0}, subpath_start{0, 0};

  for (int index = 0; index < std::ssize(points);) {
    const PathStep step = PathStepAt(points, index);
    index = step.points.end;
    if (step.kind == PointKind::Move) {
      subpath_start = step.end;
      progress = step.closes ? kOnlyAPoint : kNothingYet;
    } else if (step.kind == PointKind::Bezier || step.end != previous) {
      parts.push_back({{previous, step.end}, step.kind == PointKind::Bezier ? kCurve : kLine, step.points});
      progress = kDrawn;
    } else if (progress == kNothingYet) {
      progress = kOnlyAPoint;
    }
    previous = step.end;

    if (progress == kNothingYet || !(step.closes || step.ends_subpath)) continue;
    if (progress == kOnlyAPoint) parts.push_back({{step.end, step.end}, kDot, step.points});
    if (step.closes && step.end != subpath_start) {
      // `index` is already past this step, so this is the point that closes.
      parts.push_back({{step.end, subpath_start}, kClosing, {index - 1, index}});
    }
    progress = step.ends_subpath ? kNothingYet : kOnlyAPoint;
  }
  return parts;
}

SegmentCounts CountPathParts(PathParts parts) {
  SegmentCounts counts;
  for (const PathPart& part : parts) ++(part.IsCurve() ? counts.curved : counts.straight);
  return counts;
}

CJXQ_PathData ExtractPathParts(PathPoints points, PathParts parts) {
  const FewPoints drawn = PointsThatDraw(points, parts);
  return CJXQ_PathData({drawn.begin(), drawn.end()});
}

CJXQDFLR_Rect GetPathPartRangeRect(const CJXQPDF_PathObject& path, PathParts parts) {
  const FewPoints drawn = PointsThatDraw(path.path.GetPoints(), parts);
  return GetPathStrokedBox({drawn.begin(), drawn.size()}, path.stroke_style.Get());
}

CJXQDFLR_Rect GetPathStrokedBox(PathPoints points, const CJXQ_StrokeStyleData* style) {
  if (!style || style->line_width == 0) {
    CJXQDFLR_Rect box;
    for (const CJXQ_PathPoint& point : points) box.AddPoint(point.x, point.y);
    return box.NullIfZero();
  }
  const float half_width = std::fabs(style->line_width) / 2;
  if (style->line_cap == pdf::LineCap::Butt && IsLoneLine(points)) {
    return TwoPointStrokeRect({PositionOf(points[0]), PositionOf(points[1])}, half_width);
  }
  return SampledPathBox(points).Inflated(half_width, half_width).NullIfZero();
}

// Without a stroke the width is ignored: `10 w 10 10 30 5 re f` measures 10 to 40 by 10 to 15.
CJXQDFLR_Rect MeasurePathObject(const CJXQPDF_PathObject& path) {
  return GetPathStrokedBox(path.path.GetPoints(), path.stroke ? path.stroke_style.Get() : nullptr);
}

}  // namespace layout
