#pragma once

// Subpaths as polygons, to find out which of them belong together.

#include <array>
#include <vector>

#include "layout/elements/paths/path_parts.h"

namespace layout {

using BezierCurve = std::array<CJXQDFLR_Point, 4>;

// Returns how far the curve strays from the line through its ends.
float BezierMaxDeviation(const BezierCurve& curve);

class PathOutline {
 public:
  // A piece of a flattened curve; the curve runs within `tolerance` of it.
  struct Chord : CJXQDFLR_Segment {
    float tolerance = 0;
  };

  PathOutline(PathPoints points, PathParts parts);

  // Returns whether the two cross or touch, or one lies in the other.
  bool Meets(const PathOutline& other) const;
  // Estimates how many pairs of edges that may compare.
  int64_t CostOfMeeting(const PathOutline& other) const;

 private:
  void Flatten(const BezierCurve& curve, int depth);

  std::vector<CJXQDFLR_Point> corners_;
  std::vector<Chord> chords_;
};

}  // namespace layout
