#pragma once

#include "base/geometry.h"
#include "pdf/page/path.h"

// Returns whether the point lies in the filled area of a path, or on its outline. `width` is the line width;
// thin lines count as wide enough to be clicked on.
bool HostPathHitTest(const CJXQPDF_Path& path, const CJXQ_Matrix& to_page, CJXQ_PointF point, float width,
                     pdf::FillRule rule);
