/*
 * Draws a parsed page into a bitmap for the classifier and lends that bitmap's pixels out as a
 * model image, so the bitmap must outlive the model image. It can also measure how much of the
 * area under a page's images has no data that decodes, which tells a blank picture from one that
 * could not be read. That measurement goes through nested forms, decodes each image stream at most
 * once, and lives on half of the work budget still left.
 */
#include "orientation/page_image.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "base/numbers.h"
#include "base/work_limits.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/device/render_device.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/decoding_work.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/images/pdf_image_source.h"
#include "pdf/page/page.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"

namespace orientation {
namespace {

constexpr float kMostOblong = 15;  // the longer side by the shorter one
constexpr float kLongestSide = 33'264;
constexpr double kMostPixels = 128e6;
constexpr uint32_t kImageCacheBytes = 2 << 20;  // the page is drawn once

// Rounds up and gives at least one pixel: 99.1 becomes 100, and 0.2 becomes 1.
int PixelsFor(float length) { return std::clamp(base::CeilToInt(length), 1, static_cast<int>(kLongestSide)); }

struct ImageCover {
  // Sums over all images, so overlapping ones count in full each. Only the ratio of the two sums
  // is used.
  double area = 0;
  double missing = 0;
  std::unordered_map<const CJXQPDF_Stream*, double> missing_shares;  // a page may show one image many times
};

double MissingShareOf(const CJXQPDF_ImageObject& image) {
  // The smallest size tells as much, and JPEG 2000 images are decoded whole.
  const pdf::ImageRequest smallest{.target_width = 1, .target_height = 1, .with_mask = false};
  CJXQPDF_DIBSource source;
  // An image that does not even load counts as missing altogether.
  if (!source.Load(image.image->document(), image.GetSourceStream(), smallest)) return 1;
  const pdf::DecodingWork work;
  return 1 - source.MeasureDataShare();
}

// Leaves out what the thread's budget doesn't pay for.
void AddImages(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix, ImageCover& cover) {
  for (const auto& object : objects.GetObjects()) {
    if (const CJXQPDF_FormObject* form = object->AsForm(); form && form->form) {
      // The form's matrix applies first and the outer one after it, so areas inside nested forms
      // come out in the same units as those outside.
      AddImages(*form->form, form->matrix * matrix, cover);
    }
    const CJXQPDF_ImageObject* image = object->AsImage();
    if (!image || !image->image) continue;
    auto share = cover.missing_shares.find(image->GetSourceStream());
    if (share == cover.missing_shares.end()) {
      // Spending nothing only asks whether the budget still holds. An image skipped here adds to
      // neither sum, while repeats of one already measured still count.
      if (!base::BudgetScope::Spend(0)) continue;
      share = cover.missing_shares.emplace(image->GetSourceStream(), MissingShareOf(*image)).first;
    }
    const CJXQ_FloatRect box = matrix.TransformRect(image->GetPaintedBox());
    const double area = std::fabs(double{box.Width()} * box.Height());
    cover.area += area;
    // An image with an area of 200 that lacks a quarter of its data adds 50.
    cover.missing += area * share->second;
  }
}

std::optional<ModelImage::Format> ModelFormatOf(const CJXQ_DIBitmap& bitmap) {
  switch (bitmap.bits_per_pixel()) {
    case 1:
      return ModelImage::Format::OneBit;
    case 8:
      return ModelImage::Format::Grey;
    case 32:
      return bitmap.HasAlpha() ? ModelImage::Format::Argb32 : ModelImage::Format::Rgb32;
    default:
      // Other depths, such as 24 bits, leave the model image empty.
      return std::nullopt;
  }
}

}  // namespace

std::unique_ptr<CJXQ_DIBitmap> RenderPageForModel(CJXQPDF_Page& page, float scale) {
  const float width = page.GetPageWidth(), height = page.GetPageHeight();
  const float longer = std::max(width, height);
  // Written as a negation so that a size that is not a number fails too. A page of 1500 by 100
  // just passes.
  if (!(width >= 1 && height >= 1 && longer / std::min(width, height) <= kMostOblong)) return nullptr;
  // The smallest of the three wins. A page of 100,000 by 100,000 could have a scale of 0.33 for
  // its side but only about 0.11 for its pixels.
  scale =
      std::min({scale, kLongestSide / longer, static_cast<float>(std::sqrt(kMostPixels / width / height))});

  auto picture = CJXQ_DIBitmap::Make(PixelsFor(width * scale), PixelsFor(height * scale), DIB_Argb32);
  CJXQ_GeDevice device;
  // Must come before the height is read below, as there may be no picture.
  if (!device.Attach(picture.get())) return nullptr;

  CJXQPDF_RenderOptions options;
  options.flags |= pdf::render_flag::kLimitImageCache | pdf::render_flag::kNoTextRepair;
  options.CacheByteLimit = kImageCacheBytes;
  // Page space runs upwards and bitmap rows run downwards, so y is negated and shifted by the
  // height: the page's bottom edge lands on the last row.
  const CJXQ_Matrix to_pixels{scale, 0, 0, -scale, 0, static_cast<float>(picture->height())};
  CJXQPDF_RenderContext context;
  context.Init(page);
  context.AppendLayerAndRender(device, page, page.GetPageMatrix() * to_pixels, &options);
  return picture;
}

bool LacksMostOfItsImages(const CJXQPDF_Page& page) {
  // The page has been drawn already. A few images of tiny files could take as long again, each.
  base::PartialBudget budget(base::BudgetScope::Left() / 2);
  const base::BudgetScope scope(budget);
  ImageCover cover;
  AddImages(page, {}, cover);
  // A page without measured images gives 0 > 0, so it lacks nothing; exactly half missing is not
  // enough either.
  return cover.missing > cover.area / 2;
}

ModelImage BitmapToModelImage(const CJXQ_DIBitmap& bitmap) {
  ModelImage image;
  if (const std::optional<ModelImage::Format> format = ModelFormatOf(bitmap)) {
    image.Set(bitmap.width(), bitmap.height(), *format, bitmap.GetBuffer(), bitmap.pitch());
  }
  return image;
}

}  // namespace orientation
