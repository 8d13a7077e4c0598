/*
 * Takes an image object from loading to the device. Start works out the visible part and begins to
 * load; Continue carries on until nothing is left, and both hand a finished load to PrepareSource.
 * That charges the work budget, applies transfer tables and colour scheme, and picks one of three
 * ways to draw. A plain image or stencil becomes a device job that may pause, while masked images
 * and pattern-filled stencils are put together in buffers and finished in one go.
 */
#include "pdf/render/page/image_renderer.h"

#include <algorithm>

#include "graphics/bitmap/image_transformer.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/cache/page_image_cache.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/images/decoding_work.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_status.h"
#include "pdf/render/page/transfer_functions.h"

namespace {

constexpr int kWorkPerPixel = 2;
constexpr int kSlantedWorkPerPixel = 24;
constexpr int kSamplesPerWorkUnit = 2;
constexpr int kDecodingWorkPerByte = 3;

int64_t BytesOf(const CJXQ_DIBSource* source) {
  return source ? static_cast<int64_t>(source->pitch()) * source->height() : 0;
}

// A level image of 40,000 bytes drawn on 100 by 100 pixels costs 100 * 100 * 2 + 40,000 / 2 =
// 40,000 units. Slanted, the same one costs 240,000 + 20,000 = 260,000.
int64_t EstimateWork(const CJXQ_DIBSource& source, const CJXQ_Matrix& to_device, const CJXQ_IntRect& rect) {
  const bool is_level = to_device.IsDiagonalDominant() || to_device.IsOffDiagonalDominant();
  return int64_t{rect.Width()} * rect.Height() * (is_level ? kWorkPerPixel : kSlantedWorkPerPixel) +
         BytesOf(&source) / kSamplesPerWorkUnit;
}

// The colours of `image` (DIB_Rgb32) were mixed with the matte as far as `mask` is transparent.
void RemoveMatte(CJXQ_DIBitmap& image, const CJXQ_DIBitmap& mask, pdf::Rgb8 matte) {
  const std::array<int, 3> channels = {matte.blue, matte.green, matte.red};
  for (int y = 0; y < image.height(); ++y) {
    uint8_t* pixel = image.RowAt(y);
    const uint8_t* alphas = mask.RowAt(y);
    for (int x = 0; x < image.width(); ++x, pixel += image.bytes_per_pixel()) {
      // Nothing can be recovered where the mask is fully transparent, and the division below needs
      // a divisor other than zero.
      if (alphas[x] == 0) continue;
      for (size_t i = 0; i < channels.size(); ++i) {
        // Undoes the mixing: with a matte of 255, an alpha of 128 and a stored value of 200, this
        // gives 255 - 55 * 255 / 128 = 146. Rounding in the stored values can lead outside the
        // byte range, hence the clamp.
        pixel[i] = std::clamp(channels[i] + (pixel[i] - channels[i]) * 255 / alphas[x], 0, 255);
      }
    }
  }
}

// The filter may be a single name or an array of them; in an array one photo codec at any place is
// enough. Without a filter the answer is no.
bool IsPhoto(const CJXQPDF_Image& image) {
  const CJXQPDF_Object* filter = image.GetDict() ? image.GetDict()->GetDirectObjectFor("Filter") : nullptr;
  const auto is_one = [](const CJXQPDF_Object* name) {
    return name && (name->GetConstString() == "DCTDecode" || name->GetConstString() == "JPXDecode");
  };
  const CJXQPDF_Array* const chain = filter ? filter->AsArray() : nullptr;
  if (!chain) return is_one(filter);
  for (size_t i = 0; i < chain->size(); ++i) {
    if (is_one(chain->GetDirectObjectAt(i))) return true;
  }
  return false;
}

bool RecolorsImages(CJXQPDF_ColorScheme scheme) {
  return scheme == CJXQPDF_ColorScheme::Gray || scheme == CJXQPDF_ColorScheme::Inverted;
}

}  // namespace

bool pdf::IsMadeOfInks(const CJXQPDF_ImageObject& object, const CJXQPDF_RenderContext& context) {
  const CJXQPDF_Dictionary* dictionary = object.image ? object.image->GetDict() : nullptr;
  if (!dictionary) return false;
  const ColorSpacePtr space = object.image->document().GetDocPageData().GetColorSpace(
      dictionary->GetDirectObjectFor("ColorSpace"), context.page_resources());
  using enum ColorSpaceFamily;
  return space &&
         (space->family() == DeviceCMYK || space->family() == Separation || space->family() == DeviceN);
}

CJXQPDF_ImageRenderer::CJXQPDF_ImageRenderer(CJXQPDF_RenderStatus& status, const CJXQPDF_ImageObject& object,
                                             const CJXQ_Matrix& matrix)
    : status_(status),
      object_(object),
      object_to_device_(matrix),
      image_to_device_(object.matrix * matrix),
      paint_(status.GetPaint(object, pdf::PaintUse::Fill, matrix)) {}

void CJXQPDF_ImageRenderer::Start() {
  rect_ = pdf::ImageBox(image_to_device_).Intersected(status_.device().GetClipBox());
  // Leaving here or below keeps the state at Done, so Continue returns false at once.
  if (!object_.image || rect_.IsEmpty()) return;
  IJXQPDF_OCContext* optional_content = status_.options().OptionalContent;
  if (optional_content && !optional_content->IsGroupVisible(object_.image->optional_content())) return;

  const pdf::RenderSetup& setup = status_.setup();
  const CJXQPDF_RenderContext& context = status_.run().context;
  const pdf::ImageRequest request{.form_resources = setup.form_resources,
                                  .page_resources = context.page_resources(),
                                  .group_family = setup.group_family,
                                  .in_luminosity_mask = setup.in_luminosity_mask,
                                  .target_width = std::max(base::CeilToInt(image_to_device_.GetXUnit()), 1),
                                  .target_height = std::max(base::CeilToInt(image_to_device_.GetYUnit()), 1)};
  // Has to be asked before loading, after which the cache may hold what this very drawing decoded.
  was_decoded_ = context.image_cache() && context.image_cache()->Find(object_.image->GetStream(), request);
  std::optional<size_t> cache_limit;
  if (setup.options.Has(pdf::render_flag::kLimitImageCache)) cache_limit = setup.options.CacheByteLimit;
  // Set before Load, which may finish at once and let PrepareSource move the state on to Done or
  // Drawing; set afterwards, it would undo that.
  state_ = State::Loading;
  Load([&] { return loader_.Start(object_, context.image_cache(), request, cache_limit); });
}

// `load` says whether there is more to load.
void CJXQPDF_ImageRenderer::Load(base::FunctionRef<bool()> load) {
  // The total keeps running across images, so the difference is what this one step has cost.
  const int64_t work_before = pdf::DecodingWork::Total();
  const bool goes_on = load();
  // Further in, the same budget has borne it already.
  if (status_.setup().level == 0)
    status_.run().top_level_budget.Charge(pdf::DecodingWork::Total() - work_before);
  if (!goes_on) PrepareSource();
}

bool CJXQPDF_ImageRenderer::Continue(IJXQ_Pause* pause) {
  if (state_ == State::Loading) {
    Load([&] { return loader_.Continue(pause); });
    // Load changes the state when it finishes. An image that is ready now goes straight on to
    // drawing within the same call.
    if (state_ == State::Loading) return true;
  }
  if (state_ == State::Drawing && status_.device().ContinueTransformedBitmap(*job_, pause)) return true;
  state_ = State::Done;
  return false;
}

void CJXQPDF_ImageRenderer::PrepareSource() {
  // The early returns and the two buffered ways of drawing end here; StartDrawingSource alone
  // raises the state again, to Drawing.
  state_ = State::Done;
  source_ = loader_.result().bitmap;
  if (!source_) {
    if (loader_.result().too_large) status_.run().NoteLostContent();
    return;
  }
  base::WorkBudget& budget = status_.run().BudgetAt(status_.setup().level);
  budget.Charge(EstimateWork(*source_, image_to_device_, rect_));
  // An image found in the cache is charged for drawing alone. Otherwise 10,000 bytes of image and
  // mask together add 30,000 units.
  if (!was_decoded_)
    budget.Charge((BytesOf(source_.get()) + BytesOf(loader_.result().mask.get())) * kDecodingWorkPerByte);

  // A stencil's colour has been through the tables already.
  if (auto tables = source_->IsMask() ? nullptr : status_.GetTransferTables(object_)) {
    auto filtered = std::make_shared<CJXQPDF_DIBTransferFunc>(std::move(tables));
    // The filter takes over the source and then stands in for it, so the steps below see the
    // filtered colours.
    filtered->AttachSource(std::move(source_));
    source_ = std::move(filtered);
  }
  if (!source_->IsMask() && RecolorsImages(status_.options().ColorScheme)) {
    // The scheme is applied to the pixels in place, which a source held as const does not allow,
    // so it works on a copy. If no copy can be made, the image is not drawn.
    std::shared_ptr<CJXQ_DIBitmap> recolored = source_->Clone();
    if (!recolored) return;
    status_.ApplyColorScheme(*recolored);
    source_ = std::move(recolored);
  }

  // A stencil has no colours of its own and takes them from the pattern. For an image with colours
  // the pattern plays no part.
  if (source_->IsMask() && paint_.pattern) {
    DrawPatternMask();
  } else if (loader_.result().mask && !source_->IsMask()) {
    DrawMaskedImage();
  } else {
    StartDrawingSource();
  }
}

pdf::ScaleOptions CJXQPDF_ImageRenderer::ChooseScaling() const {
  const CJXQPDF_RenderOptions& options = status_.options();
  const bool unsmoothed = options.Has(pdf::render_flag::kUnsmoothedImages);
  // Turning smoothing off overrides the image's own wish to be interpolated.
  return {.quick = options.Has(pdf::render_flag::kCoarseImages),
          .bilinear = !unsmoothed && object_.image->interpolate(),
          .no_smoothing = unsmoothed,
          .is_photo = IsPhoto(*object_.image)};
}

// Overprinting is imitated by darkening, which keeps the lower value of each channel: 180 drawn
// over 100 stays 100. The conditions restrict this to opaque, normally blended images in inks.
bool CJXQPDF_ImageRenderer::Overprints() const {
  const CJXQPDF_ExtGStateData* state = object_.general_state.Get();
  return state && state->fill_overprint && state->overprint_mode == 0 &&
         state->blend_mode == BlendType::Normal && state->stroke_alpha == 1 && paint_.opacity == 1 &&
         pdf::IsMadeOfInks(object_, status_.run().context);
}

void CJXQPDF_ImageRenderer::StartDrawingSource() {
  const bool is_stencil = source_->IsMask();
  const uint8_t alpha =
      is_stencil ? 255 : pdf::ChannelToByte(paint_.opacity);  // a stencil's is in its colour
  job_ = status_.device().StartTransformedBitmap(
      *source_, alpha, is_stencil ? status_.GetFillColor(paint_, object_.GetType()) : 0, image_to_device_,
      ChooseScaling(), Overprints() ? BlendType::Darken : BlendType::Normal);
  // Without a job there is nothing to continue and the state stays at Done.
  if (job_) state_ = State::Drawing;
}

// Runs the job to its end, as no pause is passed. The opaque white is the colour for a stencil,
// whose painted parts thereby get full coverage in a mask buffer.
void CJXQPDF_ImageRenderer::DrawInto(CJXQPDF_ScaledRenderBuffer& buffer, const CJXQ_DIBSource& source) const {
  CJXQ_RenderDevice& device = buffer.device();
  const auto job = device.StartTransformedBitmap(source, 255, pdf::kOpaqueWhite,
                                                 image_to_device_ * buffer.matrix(), ChooseScaling());
  while (job && device.ContinueTransformedBitmap(*job, nullptr)) {
  }
}

// Image and mask have sizes of their own, so they meet at the size of the device.
void CJXQPDF_ImageRenderer::DrawMaskedImage() {
  CJXQPDF_ScaledRenderBuffer colors(status_.run());
  CJXQPDF_ScaledRenderBuffer mask(status_.run());
  if (!colors.Setup(rect_, source_->HasAlpha() ? DIB_Argb32 : DIB_Rgb32) || !mask.Setup(rect_, DIB_Pal8))
    return;
  DrawInto(colors, *source_);
  DrawInto(mask, *loader_.result().mask);
  // Must come before the mask is multiplied in, while the colours are still as stored and the mask
  // has one byte per pixel to divide by.
  if (const std::optional<pdf::Rgb8>& matte = loader_.result().matte)
    RemoveMatte(colors.bitmap(), mask.bitmap(), *matte);

  // The mask is drawn as a grey picture, then its values are taken as alpha.
  if (!mask.bitmap().ChangeFormat(DIB_Mask8) || !colors.bitmap().MultiplyAlphaMask(mask.bitmap())) return;
  if (paint_.opacity < 1) colors.bitmap().MultiplyAlphaConst(pdf::ChannelToByte(paint_.opacity));
  colors.PutToDevice(status_.device());
}

void CJXQPDF_ImageRenderer::DrawPatternMask() {
  CJXQPDF_ScaledRenderBuffer colors(status_.run());
  CJXQPDF_ScaledRenderBuffer mask(status_.run());
  if (!colors.Setup(rect_) || !mask.Setup(rect_, DIB_Mask8)) return;
  // Works on a copy, since the pattern has to be shifted into the buffer's coordinates while
  // paint_ keeps those of the device.
  pdf::Paint paint = paint_;
  paint.pattern_owner_to_device.Concat(colors.matrix());
  CJXQPDF_RenderStatus(status_.run(), colors.device(), status_.setup().ChildMovedBy(colors.matrix()))
      .DrawPatternColorObject(paint, colors.bitmap().bounds());
  // The pattern has covered the whole buffer; the stencil now decides how much of it remains.
  DrawInto(mask, *source_);
  if (colors.bitmap().MultiplyAlphaMask(mask.bitmap())) colors.PutToDevice(status_.device());
}
