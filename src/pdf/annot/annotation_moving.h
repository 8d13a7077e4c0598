#pragma once

#include <memory>

#include "base/geometry.h"
#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"

// Moves the annotation with all places that it marks on the page, and its popup.
void AnnotMoveBy(CJXQPDF_Annot& annot, CJXQ_PointF by);

// Returns a copy of "Rect" or "QuadPoints", moved.
std::unique_ptr<CJXQPDF_Array> MovedPlaces(const CJXQPDF_Array& places, CJXQ_PointF by);
