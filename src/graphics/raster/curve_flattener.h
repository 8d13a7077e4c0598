#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "base/geometry.h"

// Cuts a cubic Bezier curve into lines, by equal steps of its parameter.
class CJXQ_CurveFlattener {
 public:
  // Calls `add` with the end of each line. The points must be finite.
  template <class Add>
  static void Flatten(const std::array<CJXQ_PointF, 4>& curve, Add add) {
    const auto& [start, control1, control2, end] = curve;
    const CJXQ_PointF slope = control1 - start;
    const CJXQ_PointF first_bend = control2 - control1 - slope;
    const CJXQ_PointF second_bend = end - control2 - (control2 - control1);
    // With n lines the curve strays from them by at most 3/4 of its greater bend over n squared.
    const float bend = std::sqrt(std::max(SquaredLength(first_bend), SquaredLength(second_bend)));
    const int lines = std::clamp(base::CeilToInt(std::sqrt(0.75f * bend / kTolerance)), 1, kMaxLines);
    const float step = 1.0f / static_cast<float>(lines);
    for (int i = 1; i < lines; ++i) {
      const float t = static_cast<float>(i) * step;
      add(start + (slope * 3 + (first_bend * 3 + (second_bend - first_bend) * t) * t) * t);
    }
    add(end);
  }

 private:
  static constexpr float kTolerance = 0.1f;  // pixels
  static constexpr int kMaxLines = 512;

  static float SquaredLength(CJXQ_PointF vector) { return vector.x * vector.x + vector.y * vector.y; }
};
