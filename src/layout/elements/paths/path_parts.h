#pragma once

// A path as the sequence of the straight and curved pieces that it draws, and the boxes of such pieces. All
// is in the path's own space.

#include <span>
#include <vector>

#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "layout/basics/geometry.h"
#include "pdf/page/fwd.h"

namespace layout {

using PathPoints = std::span<const CJXQ_PathPoint>;

// Returns whether it is painted that way, and with a colour of its own.
bool PathIsFilled(const CJXQPDF_PathObject& path);
bool PathIsStroked(const CJXQPDF_PathObject& path);
float LineWidthOf(const CJXQPDF_PathObject& path);  // 0 without a stroke style

inline CJXQDFLR_Point PositionOf(const CJXQ_PathPoint& point) { return {point.x, point.y}; }
inline float PointDistance(CJXQDFLR_Point a, CJXQDFLR_Point b) { return CJXQDFLR_Segment{a, b}.Length(); }

// One operator of a path: a move, a line, or a curve with its control points.
struct PathStep {
  pdf::PointKind kind;
  CJXQDFLR_IntRange points;
  CJXQDFLR_Point end;  // the origin for a curve that lacks points
  bool closes;
  bool ends_subpath;
};
PathStep PathStepAt(PathPoints points, int index);

struct PathPart : CJXQDFLR_Segment {
  enum class Kind : uint8_t {
    kLine,
    kCurve,
    kDot,      // stands for a subpath that goes nowhere
    kClosing,  // the way back to the start of a closed subpath
  };

  bool IsCurve() const { return kind == Kind::kCurve; }

  Kind kind = Kind::kLine;
  CJXQDFLR_IntRange points;  // those of its step; for a closing part, the one point that closes
};
using PathParts = std::span<const PathPart>;

// Lists the parts in drawing order. Lines without length are no parts.
std::vector<PathPart> ListPathParts(PathPoints points);

struct SegmentCounts {
  int straight = 0, curved = 0;
};
SegmentCounts CountPathParts(PathParts parts);

// A path that draws only `parts`, which are consecutive ones of `points`.
CJXQ_PathData ExtractPathParts(PathPoints points, PathParts parts);
CJXQDFLR_Rect GetPathPartRangeRect(const CJXQPDF_PathObject& path, PathParts parts);

// Returns, with a line of some width, the box of the outline, widened by it. Otherwise it is the box of all
// points, control points included. Null when there is nothing to measure.
CJXQDFLR_Rect GetPathStrokedBox(PathPoints points, const CJXQ_StrokeStyleData* style);

}  // namespace layout
