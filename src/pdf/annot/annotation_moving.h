#pragma once

#include "base/geometry.h"
#include "pdf/annot/fwd.h"

// Moves the annotation with all places that it marks on the page, and its popup.
void AnnotMoveBy(CJXQPDF_Annot& annot, CJXQ_PointF by);
