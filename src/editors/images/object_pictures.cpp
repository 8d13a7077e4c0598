#include "editors/images/object_pictures.h"

#include <algorithm>
#include <cmath>

#include "editors/images/image_editor.h"
#include "graphics/device/render_device.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/page_view.h"

namespace {

constexpr float kMostPicturePixels = 64e6f;

bool IsPictureTooLarge(float width, float height) {
  return !(width >= 0 && height >= 0 && std::max(width, 1.0f) * std::max(height, 1.0f) <= kMostPicturePixels);
}

// Blends the colours with the background according to the mask.
std::unique_ptr<CJXQ_DIBitmap> FlattenPicture(const pdf::DecodedImage& image, uint32_t background) {
  const CJXQ_DIBSource& source = *image.bitmap;
  const bool has_alpha = image.mask || source.HasAlpha();  // of its own if one colour is transparent
  if (!has_alpha && !source.IsMask()) return source.CloneAsFormat(DIB_Rgb24);
  std::unique_ptr<CJXQ_DIBitmap> result = CJXQ_DIBitmap::Make(source.width(), source.height(), DIB_Argb32);
  if (!result) return nullptr;
  result->Clear(background);
  if (source.IsMask()) {
    result->Clear(0xFFFFFFFF);
    result->CompositeMask(0, 0, source.width(), source.height(), source, 0xFF000000, 0, 0);
    return result;
  }
  std::unique_ptr<CJXQ_DIBitmap> colors = source.CloneAsFormat(DIB_Argb32);
  if (!colors) return nullptr;
  if (image.mask && !colors->LoadChannelFrom(DIBChannel::Alpha, *image.mask,
                                             image.mask->IsMask() ? DIBChannel::Alpha : DIBChannel::Red)) {
    return nullptr;
  }
  result->CompositeBitmap(0, 0, source.width(), source.height(), *colors, 0, 0);
  return result;
}

CJXQ_Matrix ShownPageMatrix(const CJXQPDF_Page& page) {
  return page.GetDisplayMatrix(0, 0, static_cast<int>(page.GetPageWidth()),
                               static_cast<int>(page.GetPageHeight()));
}

std::shared_ptr<CJXQ_DIBitmap> TransformPicture(const CJXQ_DIBSource& picture, const CJXQ_Matrix& matrix) {
  if (IsPictureTooLarge(matrix.GetUnitRect().Width(), matrix.GetUnitRect().Height())) return nullptr;
  return picture.TransformTo(matrix).bitmap;
}

uint32_t PaintOf(const CJXQPDF_Color& color, float alpha) {
  const std::optional<pdf::Rgb8> rgb = color.GetRGB();
  return static_cast<uint32_t>(std::clamp(alpha, 0.0f, 1.0f) * 255) << 24 | (rgb ? rgb->AsRgbWord() : 0);
}

}  // namespace

ImageExportOptions& SharedImageExportSettings() {
  static ImageExportOptions settings;
  return settings;
}

std::shared_ptr<CJXQ_DIBitmap> CJXQPDF_ImageEditor::ExportImageBitmap(
    Handle* handle, const std::optional<ImageExportOptions>& options) {
  const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  const CJXQPDF_ImageObject* const image = object ? object->AsImage() : nullptr;
  const CJXQPDF_Page* const page = image ? handle->GetPDFPage() : nullptr;
  if (!page || !image->image) return nullptr;
  const pdf::DecodedImage decoded = image->image->LoadDIBSource({.page_resources = page->GetResources()});
  if (!decoded.bitmap) return nullptr;
  std::shared_ptr<CJXQ_DIBitmap> picture =
      FlattenPicture(decoded, options ? options->background : ImageExportOptions().background);
  if (!picture) return nullptr;
  const auto width = static_cast<float>(picture->width()), height = static_cast<float>(picture->height());

  if (!options) {
    if (page->GetRotation() == 0) return picture;
    CJXQ_Matrix turn = ShownPageMatrix(*page);
    turn.e = turn.f = 0;
    // Device coordinates and rows of bitmaps go downwards.
    return TransformPicture(*picture, CJXQ_Matrix{width, 0, 0, height, 0, 0} * turn);
  }
  if (!options->ResamplesToPage()) return picture;

  const CJXQ_Matrix placed = image->matrix * handle->GetFormMatrix();
  CJXQ_Matrix matrix{placed.GetXUnit(), 0, 0, -placed.GetYUnit(), 0, placed.GetYUnit()};
  if (options->as_shown) matrix = placed * ShownPageMatrix(*page);
  if (matrix.GetXUnit() <= 0 || matrix.GetYUnit() <= 0) return nullptr;
  float x_density = width / matrix.GetXUnit(), y_density = height / matrix.GetYUnit();
  const float wanted = options->Density();
  if (options->resolution == ImageExportOptions::Resolution::Exact ||
      (options->resolution == ImageExportOptions::Resolution::AtLeast &&
       wanted * wanted > x_density * y_density)) {
    x_density = y_density = wanted;
  }
  matrix.Scale(x_density, y_density);
  picture = TransformPicture(*picture, matrix);
  if (!picture || !options->with_opacity) return picture;
  const auto alpha = static_cast<uint8_t>(std::clamp(GetOpacity(handle).value_or(1.0f), 0.0f, 1.0f) * 255);
  if (alpha < 255 && !picture->MultiplyAlphaConst(alpha)) return nullptr;
  return picture;
}

std::shared_ptr<CJXQ_DIBitmap> RenderPathsToBitmap(const std::vector<CJXQPDF_EditHandle*>& paths) {
  CJXQ_FloatRect area;
  float widest = 1;
  for (const CJXQPDF_EditHandle* const handle : paths) {
    const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
    if (!object || !object->IsPath()) return nullptr;
    area.UnionNonEmpty(handle->GetObjectRect(/*expand=*/false));
    if (object->stroke_style) widest = std::max(widest, object->stroke_style->line_width);
  }
  const float width = area.Width() + widest, height = area.Height() + widest;
  if (paths.empty() || IsPictureTooLarge(width, height)) return nullptr;

  const std::shared_ptr<CJXQ_DIBitmap> picture = CJXQ_DIBitmap::Make(
      std::max(static_cast<int>(width), 1), std::max(static_cast<int>(height), 1), DIB_Argb32);
  if (!picture) return nullptr;
  picture->Clear(0xFFFFFFFF);
  CJXQ_GeDevice device;
  device.Attach(picture.get());
  const CJXQ_Matrix to_picture{1, 0, 0, -1, widest / 2 - area.left, area.top + widest / 2};
  for (const CJXQPDF_EditHandle* const handle : paths) {
    const CJXQPDF_PathObject& path = *handle->GetPageObject()->AsPath();
    if (!path.path || !path.color_state) continue;
    const CJXQ_Matrix matrix = path.matrix * handle->GetFormMatrix() * to_picture;
    const CJXQ_StrokeStyleData style = path.stroke_style ? *path.stroke_style : CJXQ_StrokeStyleData();
    device.DrawPath(*path.path, &matrix, path.stroke ? &style : nullptr,
                    PaintOf(path.color_state->fill_color, path.general_state.GetFillAlpha()),
                    PaintOf(path.color_state->stroke_color, path.general_state.GetStrokeAlpha()),
                    {.rule = path.fill_rule, .group = path.stroke});
  }
  return picture;
}

// The upper left corner of the shown page is a different corner of the page for each rotation, and the
// picture extends in other directions from there.
CJXQ_FloatRect editors::PictureRectAt(const CJXQ_FloatRect& page_box, int rotation, CJXQ_PointF point,
                                      float width, float height) {
  const bool lies = rotation == 90 || rotation == 270;
  const bool grows_right = rotation != 180 && rotation != 270, grows_up = rotation != 0 && rotation != 270;
  const float room_x = std::abs(grows_right ? page_box.right - point.x : point.x - page_box.left);
  const float room_y = std::abs(grows_up ? page_box.top - point.y : point.y - page_box.bottom);
  const float room_for_width = lies ? room_y : room_x, room_for_height = lies ? room_x : room_y;
  const float scale = std::min({1.0f, room_for_width / width, room_for_height / height});
  const float x = scale * (lies ? height : width), y = scale * (lies ? width : height);
  return {grows_right ? point.x : point.x - x, grows_right ? point.x + x : point.x,
          grows_up ? point.y : point.y - y, grows_up ? point.y + y : point.y};
}
