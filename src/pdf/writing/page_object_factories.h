#pragma once

// New page objects from an editor's data. They are in no list yet; null tells of a failure.

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/images/bitmap_to_xobject.h"

class CJXQPDF_Font;
class IJXQ_FileRead;

namespace pdf {

enum class PictureFile : uint8_t { Jpeg = 1, Png = 2 };

}  // namespace pdf

// One run of laid-out text.
struct CJXQPDF_TextObjectSpec {
  std::u16string text;
  std::vector<uint32_t> codes;       // in place of `text` for symbolic, Type 3 and embedded fonts
  std::vector<CJXQ_PointF> origins;  // only the first counts; without one the text stands in `box`
  CJXQ_FloatRect box;
  float font_size = 0;
  uint32_t color = 0xFF000000;  // 0xAARRGGBB
  bool vertical = false;
  float char_spacing = 0;
  float horizontal_scale = 1;
  float size_factor = 1;
  bool bold = false;
  bool italic = false;
  bool superscript = false;
  bool subscript = false;
};

// See CJXQPDF_Image for how the files are read, and for `decoded_pixels`. `rect` is for the upright photo.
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

// Characters for which the font has no code are left out.
std::unique_ptr<CJXQPDF_TextObject> CreateTextObject(const CJXQPDF_TextObjectSpec& spec,
                                                     std::shared_ptr<CJXQPDF_Font> font);
