#pragma once

// The picture of a page that the classifier looks at.

#include <memory>

#include "graphics/bitmap/fwd.h"
#include "orientation/classifier/model_image.h"
#include "pdf/page/fwd.h"

namespace orientation {

// The parsed page as it is shown, on a transparent ground; a huge one at a smaller scale. Null for a shape
// that makes no sense as a page, and for lack of memory.
std::unique_ptr<CJXQ_DIBitmap> RenderPageForModel(CJXQPDF_Page& page, float scale);

// Returns whether most of what the page's images cover is missing, since their data cannot be decoded.
// Decodes them anew.
bool LacksMostOfItsImages(const CJXQPDF_Page& page);

// Borrows the pixels. Empty for a format that models do not read.
ModelImage BitmapToModelImage(const CJXQ_DIBitmap& bitmap);

}  // namespace orientation
