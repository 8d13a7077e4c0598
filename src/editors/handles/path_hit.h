#pragma once

#include "base/geometry.h"
#include "pdf/page/path.h"

// Whether a click at the point means the path: it lies in the filled area, or on the outline, which counts as
// this wide. The matrix leads from the path to the page. Thin lines get a width that a hand can hit.
bool HostPathHitTest(const CJXQPDF_Path& path, const CJXQ_Matrix& to_page, CJXQ_PointF point, float width,
                     pdf::FillRule rule);
