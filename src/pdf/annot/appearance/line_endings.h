#pragma once

// Arrows and other figures at the ends of lines, named as in "LE" (ISO 32000-1, table 176). An ending sits at
// `tip`, where a line that comes from `from` ends. A name that is not known draws nothing.

#include <string_view>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/writing/content_text.h"

namespace pdf {

struct LineEndings {
  std::string_view start = "None", end = "None";
};
LineEndings LineEndingsOf(const CJXQPDF_Dictionary& annotation);

}  // namespace pdf

// `filled`: the annotation has an interior colour, which closed figures take.
void AnnotWriteLineEnding(pdf::ContentText& content, std::string_view name, CJXQ_PointF tip, CJXQ_PointF from,
                          float line_width, bool filled);
// Where a dimension line is shorter than its text, arrows point inwards from outside, each on a stub of its
// own.
void AnnotWriteReversedLineEnding(pdf::ContentText& content, std::string_view name, CJXQ_PointF tip,
                                  CJXQ_PointF from, float line_width);

// The line from a callout's box over its knee to its tip, which has the ending.
void AnnotWriteCalloutLine(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation, float line_width);

// The boxes around line and ending, with the width of their strokes.
CJXQ_FloatRect AnnotLineEndingBox(std::string_view name, CJXQ_PointF tip, CJXQ_PointF from, float line_width);
CJXQ_FloatRect AnnotReversedLineEndingBox(std::string_view name, CJXQ_PointF tip, CJXQ_PointF from,
                                          float line_width);
