#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/fwd.h"

// Cuts polylines into dashes.
class CJXQ_Dasher {
 public:
  // Outside `visible` the pattern moves on without making dashes.
  explicit CJXQ_Dasher(const CJXQ_FloatRect& visible) : visible_(visible) {}

  // Pairs after the sixteenth are ignored.
  void AddDash(double dash, double gap);
  void SetDashStart(double distance) { start_ = distance; }
  double period() const { return period_; }

  // The period must be positive and finite.
  void Dash(std::span<const CJXQ_PointF> points, bool closed, CJXQ_VertexStore& dashes);

 private:
  bool InDash() const { return index_ % 2 == 0; }
  void NextLength();
  void Skip(double distance);
  void DashSegment(CJXQ_PointF from, CJXQ_PointF to, CJXQ_VertexStore& dashes);

  CJXQ_FloatRect visible_;
  std::vector<double> lengths_;
  double period_ = 0;
  double start_ = 0;

  size_t index_ = 0;
  double rest_ = 0;       // of the length at index_
  bool drawing_ = false;  // the last polyline of the output is the current dash
};
