#pragma once

// Borders that are chains of scallops: circles of one radius, their centres on the outline, each drawn up to
// where it crosses the next. None of these paints its path.

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/writing/content_text.h"

// The cloud goes around the rectangle, less the annotation's margins. `radius` is that of the clouds without
// margins.
void AnnotWriteRectangleCloud(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation,
                              float border_width, float radius);
void AnnotWriteEllipseCloud(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation,
                            float border_width);
void AnnotWriteEllipse(pdf::ContentText& content, const CJXQ_FloatRect& box);

// The scallops lie outside the polygon, whichever way round its corners are given.
void AnnotWritePolygonCloud(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation,
                            float border_width);
float AnnotPolygonCloudRadius(const CJXQPDF_Dictionary& annotation, float border_width);
