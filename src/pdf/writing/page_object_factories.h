#pragma once

// New page objects from an editor's data. They are in no list yet; null tells of a failure. Nothing here
// wraps an image in a watermark's form of its own: no editor takes a single image out of a watermark that
// pages share.

#include <cstdint>
#include <memory>
#include <span>

#include "base/bytes.h"
#include "base/geometry.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/images/bitmap_to_xobject.h"

class IJXQ_FileRead;

namespace pdf {

enum class PictureFile : uint8_t { Jpeg = 1, Png = 2 };

}  // namespace pdf

// See CJXQPDF_Image for how the files are read, and for `decoded_pixels`.
std::unique_ptr<CJXQPDF_ImageObject> CreateImageObject(CJXQPDF_Document& document, pdf::PictureFile kind,
                                                       std::shared_ptr<IJXQ_FileRead> file,
                                                       const CJXQ_FloatRect& rect, float degrees,
                                                       base::ByteSpan decoded_pixels = {});
std::unique_ptr<CJXQPDF_ImageObject> CreateImageObjectFromBitmap(CJXQPDF_Document& document,
                                                                 const CJXQ_DIBSource& bitmap,
                                                                 const CJXQ_FloatRect& rect, float degrees,
                                                                 const pdf::ImageWriteOptions& options = {});
// Lays a new image on `rect`, turned counter-clockwise. Any angle but 0, 90, 180 and 360 counts as 270.
void SetImageObjectRect(CJXQPDF_ImageObject& image, const CJXQ_FloatRect& rect, float degrees);

// The path is filled in `rgb` (0xRRGGBB) by the even-odd rule, and not stroked.
std::unique_ptr<CJXQPDF_PathObject> CreatePathObject(std::span<const CJXQ_PathPoint> points, float line_width,
                                                     pdf::LineCap cap, pdf::LineJoin join, uint32_t rgb);
