#pragma once

// One path often draws many unrelated things: all borders of a table, a row of icons. Its shapes are the
// groups of subpaths that cross, touch or contain each other. A path that is an intricate drawing, a bar code
// or a pattern of dots is not taken apart: it has no parts, and is one shape.

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "base/work_limits.h"
#include "layout/elements/paths/path_parts.h"
#include "pdf/page/path.h"

namespace layout {

// The points of each of its subpaths.
using PathShape = std::vector<CJXQDFLR_IntRange>;

// The parts and shapes of one path object, in its own space. Indices outside give nothing.
class PathAnatomy {
 public:
  PathAnatomy(const CJXQPDF_PathObject& path, bool splittable, base::WorkBudget& budget);

  bool Describes(const CJXQPDF_PathObject& path) const;
  bool IsSplittablePath() const { return splittable_; }

  PathParts parts() const { return parts_; }
  PathParts PartsIn(CJXQDFLR_IntRange range) const;
  SegmentCounts GetPathPartCounts() const { return CountPathParts(parts_); }
  CJXQ_PathData ExtractPathParts(CJXQDFLR_IntRange range) const;
  CJXQDFLR_Rect GetPathPartRangeRect(CJXQDFLR_IntRange range) const;

  const std::vector<PathShape>& GetPathShapes() const;
  int GetPathShapeCount() const { return static_cast<int>(GetPathShapes().size()); }
  CJXQ_PathData ExtractPathShape(int index) const;
  CJXQDFLR_Rect GetPathShapeRect(int index) const;

 private:
  const CJXQPDF_PathObject& object_;
  const CJXQPDF_Path points_;
  const bool splittable_;
  base::WorkBudget& budget_;
  std::vector<PathPart> parts_;
  mutable std::optional<std::vector<PathShape>> shapes_;  // strokes never ask for them
};

// The job's one is `context.PerJob<PathShapeCache>()`.
class PathShapeCache {
 public:
  PathShapeCache();

  // The number of points in the page's larger paths. The more there are, the fewer paths are taken apart.
  void SetPageTotal(int points);

  std::shared_ptr<const PathAnatomy> AnatomyOf(const CJXQPDF_PathObject& path);

 private:
  int page_total_ = 0;
  base::WorkBudget budget_;
  std::unordered_map<const CJXQPDF_PathObject*, std::shared_ptr<const PathAnatomy>> large_;
  std::shared_ptr<const PathAnatomy> latest_small_;
};

}  // namespace layout
