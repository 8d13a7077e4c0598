#pragma once

// What a link asks of those who know fonts, paths and shadings: the box of a whole page object in object
// space, without regard to any clip. Null when there is nothing to measure.

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "layout/framework/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

CJXQDFLR_Rect MeasureTextObject(CJXQDFLR_RecognizeContext& context, const CJXQPDF_TextObject& text,
                                Measure measure);
// Widened by the line if the path is stroked.
CJXQDFLR_Rect MeasurePathObject(const CJXQPDF_PathObject& path);
CJXQDFLR_Rect MeasureShadingObject(const CJXQPDF_ShadingObject& shading);

}  // namespace layout
