#include "pdf/writing/page_object_factories.h"

#include <array>
#include <cmath>

#include "pdf/page/color/color_space.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/path_object.h"

namespace {

float Channel(uint32_t color, int shift) { return static_cast<float>((color >> shift) & 0xFF) / 255; }

std::array<float, 3> RgbOf(uint32_t color) {
  return {Channel(color, 16), Channel(color, 8), Channel(color, 0)};
}

std::unique_ptr<CJXQPDF_ImageObject> Place(std::shared_ptr<CJXQPDF_Image> image, const CJXQ_FloatRect& rect,
                                           float degrees) {
  auto object = std::make_unique<CJXQPDF_ImageObject>();
  object->image = std::move(image);
  SetImageObjectRect(*object, rect, degrees);
  return object;
}

CJXQ_Matrix UnitSquareOnto(const CJXQ_FloatRect& rect, float degrees) {
  const auto is = [&](float angle) { return std::abs(degrees - angle) < 0.0001f; };
  const float width = rect.Width();
  const float height = rect.Height();
  if (is(0) || is(360)) return {width, 0, 0, height, rect.left, rect.bottom};
  if (is(90)) return {0, height, -width, 0, rect.right, rect.bottom};
  if (is(180)) return {-width, 0, 0, -height, rect.right, rect.top};
  return {0, -height, width, 0, rect.left, rect.top};
}

}  // namespace

std::unique_ptr<CJXQPDF_ImageObject> CreateImageObject(CJXQPDF_Document& document, pdf::PictureFile kind,
                                                       std::shared_ptr<IJXQ_FileRead> file,
                                                       const CJXQ_FloatRect& rect, float degrees,
                                                       base::ByteSpan decoded_pixels) {
  if (!file) return nullptr;
  auto image = std::make_shared<CJXQPDF_Image>(document);
  const bool loaded =
      kind == pdf::PictureFile::Jpeg ? image->SetJpegFile(file) : image->SetPngFile(*file, decoded_pixels);
  return loaded ? Place(std::move(image), rect, degrees) : nullptr;
}

std::unique_ptr<CJXQPDF_ImageObject> CreateImageObjectFromBitmap(CJXQPDF_Document& document,
                                                                 const CJXQ_DIBSource& bitmap,
                                                                 const CJXQ_FloatRect& rect, float degrees,
                                                                 const pdf::ImageWriteOptions& options) {
  auto image = std::make_shared<CJXQPDF_Image>(document);
  return BuildImageXObject(*image, bitmap, options) ? Place(std::move(image), rect, degrees) : nullptr;
}

void SetImageObjectRect(CJXQPDF_ImageObject& image, const CJXQ_FloatRect& rect, float degrees) {
  image.Transform(UnitSquareOnto(rect, degrees));
}

std::unique_ptr<CJXQPDF_PathObject> CreatePathObject(std::span<const CJXQ_PathPoint> points, float line_width,
                                                     pdf::LineCap cap, pdf::LineJoin join, uint32_t rgb) {
  if (points.empty()) return nullptr;
  auto object = std::make_unique<CJXQPDF_PathObject>();
  object->color_state.SetFillColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB), RgbOf(rgb));
  CJXQ_StrokeStyleData& style = object->stroke_style.Emplace();
  style.line_width = line_width;
  style.line_cap = cap;
  style.line_join = join;
  object->general_state.Emplace();
  object->fill_rule = pdf::FillRule::EvenOdd;
  object->path.Emplace(std::vector(points.begin(), points.end()));
  object->RecalcBBox();
  return object;
}
