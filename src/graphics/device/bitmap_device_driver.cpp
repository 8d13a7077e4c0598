#include "graphics/device/bitmap_device_driver.h"

#include <algorithm>
#include <utility>

#include "graphics/bitmap/image_draw_job.h"
#include "graphics/device/solid_span_renderer.h"
#include "graphics/raster/path_data.h"
#include "services/engine_context.h"

namespace {

// What drawing roughly costs, in units of the budget.
constexpr int kEdgeWork = 20;
constexpr int kCellWork = 10;
constexpr int kMaskWork = 50;
constexpr int kBlendWorkPerPixel = 25;
constexpr int kOpaquePixelsPerUnit = 4;

int64_t PixelsOf(const CJXQ_IntRect& rect) { return int64_t{rect.Width()} * rect.Height(); }

int64_t WorkOf(const CJXQ_ScanConverter& converter) {
  return converter.edge_count() * kEdgeWork + converter.cell_count() * kCellWork;
}

int64_t WorkToPaint(int64_t pixels, pdf::PaintColor color, const CJXQ_DeviceClip& clip) {
  return color.alpha == 255 && !clip.HasMask() ? pixels / kOpaquePixelsPerUnit : pixels;
}

pdf::EdgeMode EdgesOf(pdf::FillMode mode) {
  return mode.aliased      ? pdf::EdgeMode::Aliased
         : mode.full_cover ? pdf::EdgeMode::FullCover
                           : pdf::EdgeMode::Smooth;
}

pdf::ThinLines UsualThinLines() {
  const CJXQ_EngineContext* context = GetThreadEngineContext();
  return context && context->HasFeature(host::kThinLinesAndSmallText) ? pdf::ThinLines::KeepVisible
                                                                      : pdf::ThinLines::Widen;
}

void SwapRedAndBlue(CJXQ_DIBitmap& bitmap) {
  const int bytes = bitmap.bytes_per_pixel();
  for (int y = 0; bytes >= 3 && y < bitmap.height(); ++y) {
    uint8_t* pixel = bitmap.RowAt(y);
    for (int x = 0; x < bitmap.width(); ++x, pixel += bytes) std::swap(pixel[0], pixel[2]);
  }
}

}  // namespace

CJXQ_BitmapDeviceDriver::CJXQ_BitmapDeviceDriver(CJXQ_DIBitmap& target, const pdf::DeviceOptions& options)
    : target_(target), options_(options), thin_lines_(UsualThinLines()), clip_(target.bounds()) {}

void CJXQ_BitmapDeviceDriver::RestoreState(bool keep_saved) {
  if (saved_clips_.empty()) {
    clip_ = CJXQ_DeviceClip(target_.bounds());
    return;
  }
  clip_ = saved_clips_.back();
  if (!keep_saved) saved_clips_.pop_back();
}

bool CJXQ_BitmapDeviceDriver::ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                               pdf::FillMode mode) {
  if (const std::optional<CJXQ_FloatRect> rect = path.IsRectTransformed(matrix)) {
    ClipToRect(rect->GetOuterRect());
    return true;
  }
  mode.full_cover = false;
  return BuildClipMask(rasterizer_.RasterizeFill(path, matrix, clip_.box()), mode);
}

bool CJXQ_BitmapDeviceDriver::ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                                const CJXQ_StrokeStyleData& style) {
  return BuildClipMask(rasterizer_.RasterizeStroke(path, matrix, style, clip_.box(), thin_lines_),
                       {.rule = pdf::FillRule::Winding});
}

bool CJXQ_BitmapDeviceDriver::BuildClipMask(CJXQ_ScanConverter& converter, pdf::FillMode mode) {
  const bool covers = converter.RewindScanlines(mode.rule, EdgesOf(mode));
  if (!Spend(WorkOf(converter) + 2 * PixelsOf(converter.bounds())) || !covers) {
    ClipToRect({});
    return true;
  }
  const CJXQ_IntRect box = converter.bounds();
  auto mask = CJXQ_DIBitmap::Make(box.Width(), box.Height(), DIB_Mask8);
  if (!mask) return false;
  for (CJXQ_Scanline scanline; converter.SweepScanline(scanline);) {
    for (const pdf::Span& span : scanline.spans) {
      uint8_t* out = mask->RowAt(scanline.y - box.top) + (span.x - box.left);
      const int length = std::min(span.length, box.right - span.x);
      span.covers ? std::copy_n(span.covers, length, out) : std::fill_n(out, length, span.cover);
    }
  }
  clip_.IntersectMask(box.left, box.top, std::move(mask));
  return true;
}

pdf::CompositeOptions CJXQ_BitmapDeviceDriver::BeginDrawing(BlendType blend) {
  ++draw_count_;
  return {blend, &clip_, options_.rgb_order, options_.transform};
}

bool CJXQ_BitmapDeviceDriver::FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                       pdf::PaintColor color, pdf::FillMode mode, BlendType blend) {
  return RenderRasterizer(rasterizer_.RasterizeFill(path, matrix, clip_.box()), mode, color, false, blend);
}

bool CJXQ_BitmapDeviceDriver::StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                         const CJXQ_StrokeStyleData& style, pdf::PaintColor color,
                                         pdf::FillMode mode, BlendType blend) {
  const pdf::ThinLines thin_lines = mode.thin_lines || mode.text ? pdf::ThinLines::Keep : thin_lines_;
  mode.rule = pdf::FillRule::Winding;
  return RenderRasterizer(
      rasterizer_.RasterizeStroke(path, matrix, style, clip_.box(), thin_lines, mode.device_space_stroke),
      mode, color, options_.knockout, blend);
}

bool CJXQ_BitmapDeviceDriver::RenderRasterizer(CJXQ_ScanConverter& converter, pdf::FillMode mode,
                                               pdf::PaintColor color, bool knockout, BlendType blend) {
  const pdf::CompositeOptions options = BeginDrawing(blend);
  Spend(WorkOf(converter));
  if (!converter.RewindScanlines(mode.rule, EdgesOf(mode))) return true;
  CJXQ_SolidSpanRenderer renderer;
  if (!renderer.Init(target_, knockout ? options_.backdrop : nullptr, color, options)) return false;
  int64_t pixels = 0;
  for (CJXQ_Scanline scanline; converter.SweepScanline(scanline);) {
    renderer.RenderScanline(scanline);
    for (const pdf::Span& span : scanline.spans) pixels += span.length;
  }
  Spend(WorkToPaint(pixels, color, clip_));
  return true;
}

bool CJXQ_BitmapDeviceDriver::FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend) {
  const CJXQ_IntRect box = rect.Intersected(clip_.box());
  return box.IsEmpty() || !Spend(WorkToPaint(PixelsOf(box), color, clip_)) ||
         target_.CompositeRect(box.left, box.top, box.Width(), box.Height(), color, BeginDrawing(blend));
}

bool CJXQ_BitmapDeviceDriver::ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const {
  const int width = bitmap.width(), height = bitmap.height();
  const CJXQ_DIBitmap* backdrop = with_backdrop && !target_.IsMask() ? options_.backdrop : nullptr;
  const bool read = bitmap.CopyRectFrom(0, 0, width, height, backdrop ? *backdrop : target_, left, top) &&
                    (!backdrop || bitmap.CompositeBitmap(0, 0, width, height, target_, left, top));
  if (read && options_.rgb_order) SwapRedAndBlue(bitmap);
  return read;
}

bool CJXQ_BitmapDeviceDriver::DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top,
                                         pdf::PaintColor mask_color, BlendType blend) {
  const int width = bitmap.width(), height = bitmap.height();
  Spend(PixelsOf(bitmap.bounds()) * (blend == BlendType::Normal ? 1 : kBlendWorkPerPixel));
  if (bitmap.IsMask()) {
    return target_.CompositeMask(left, top, width, height, bitmap, mask_color, 0, 0, BeginDrawing(blend));
  }
  return target_.CompositeBitmap(left, top, width, height, bitmap, 0, 0, BeginDrawing(blend));
}

bool CJXQ_BitmapDeviceDriver::DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color,
                                        BlendType blend) {
  CJXQ_RowCompositor compositor;
  if (!compositor.InitMaskColor(target_.format(), color, BeginDrawing(blend))) return false;
  for (const auto& [mask, left, top] : masks) {
    if (!mask->IsMask()) return false;
    if (!Spend(kMaskWork + PixelsOf(mask->bounds()))) break;
    const auto area = target_.GetOverlapRect({left, top, mask->width(), mask->height()}, mask->width(),
                                             mask->height(), &clip_);
    if (area) compositor.CompositeMaskArea(target_, *area, *mask, &clip_);
  }
  return true;
}

bool CJXQ_BitmapDeviceDriver::DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width,
                                                  int height, pdf::PaintColor mask_color,
                                                  pdf::ScaleOptions scaling, BlendType blend) {
  if (width == bitmap.width() && height == bitmap.height())
    return DrawBitmap(bitmap, left, top, mask_color, blend);
  CJXQ_IntRect whole = {0, 0, width, height};
  whole.Normalize();
  whole.Offset(left, top);
  CJXQ_IntRect visible = whole.Intersected(clip_.box());
  if (visible.IsEmpty()) return true;

  CJXQ_BitmapComposer composer;
  composer.Setup(target_, visible, 255, mask_color, BeginDrawing(blend));
  visible.Offset(-int64_t{whole.left}, -int64_t{whole.top});
  CJXQ_DIBScaler scaler;
  if (scaler.Start(composer, bitmap, width, height, visible, scaling)) scaler.Continue(nullptr);
  return true;
}

std::shared_ptr<CJXQ_DIBDrawJob> CJXQ_BitmapDeviceDriver::StartTransformedBitmap(
    const CJXQ_DIBSource& bitmap, uint8_t alpha, pdf::PaintColor mask_color, const CJXQ_Matrix& matrix,
    pdf::ScaleOptions scaling, BlendType blend) {
  auto job = std::make_shared<CJXQ_DIBDrawJob>();
  return job->Start(target_, bitmap, alpha, mask_color, matrix, scaling, BeginDrawing(blend)) ? job : nullptr;
}
