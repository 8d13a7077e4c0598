#pragma once

// Whether boxes stand along a line, as the letters of a stamp do.

#include <optional>
#include <span>
#include <vector>

#include "layout/basics/geometry.h"

namespace layout {

struct FittedLine {
  float At(float x) const { return intercept + slope * x; }

  float slope = 0, intercept = 0;
};

// Fits by least squares. Returns nothing for fewer than 2 points, more than 120, or points above each other.
std::optional<FittedLine> FitLineToPoints(std::span<const CJXQDFLR_Point> points);
// The mean vertical distance of the points, of which there is one at least.
float MeanLineDeviation(std::span<const CJXQDFLR_Point> points, const FittedLine& line);

std::vector<CJXQDFLR_Point> CentresOf(std::span<const CJXQDFLR_Rect> boxes);

// Returns whether they run evenly up or down a slope of some 10 to 75 degrees. Small boxes, such as dots,
// need only be near the line of the others.
bool RectsLieOnTiltedLine(std::span<const CJXQDFLR_Rect> boxes);

// Returns whether it is neither a rule nor a dot, nor smaller than any letter.
bool IsBoxShapedRect(const CJXQDFLR_Rect& rect);

}  // namespace layout
