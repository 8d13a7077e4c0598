/*
 * Draws paths, rectangles and bitmaps into a bitmap in memory, within a clip and an optional
 * budget of work. Paths go through the one rasterizer_ and ConvertInBands, which hands finished
 * cells to a callback: Render paints them, ClipTo gathers them in a mask for the clip. Drawing
 * calls take their compositing options from BeginDrawing, so they all see the current clip.
 * Running out of budget skips work but is not reported as failure by the return value.
 */
#include "graphics/device/bitmap_device_driver.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "graphics/bitmap/image_draw_job.h"
#include "graphics/device/solid_span_renderer.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "services/engine_context.h"

namespace {

// What drawing roughly costs, in units of the budget.
constexpr int kVertexWork = 20;
constexpr int kEdgeWork = 20;
constexpr int kCellWork = 10;
// A flat cost for each mask in DrawMasks, on top of its pixels.
constexpr int kMaskWork = 50;
constexpr int kBlendWorkPerPixel = 25;
// These two are divisors, unlike the costs above: several pixels make one unit.
constexpr int kOpaquePixelsPerUnit = 4;
constexpr int kMaskedPixelsPerUnit = 3;

// Widened before multiplying, so that a large area does not overflow an int.
int64_t PixelsOf(const CJXQ_IntRect& rect) { return int64_t{rect.Width()} * rect.Height(); }

int64_t WorkOf(const CJXQ_ScanConverter& converter) {
  return converter.edge_count() * kEdgeWork + converter.cell_count() * kCellWork;
}

int64_t WorkToPaint(int64_t pixels, pdf::PaintColor color, const CJXQ_DeviceClip& clip) {
  // A clip mask decides before the colour does: 1200 pixels cost 400 units under a mask, otherwise
  // 300 if opaque and 1200 if translucent.
  if (clip.HasMask()) return pixels / kMaskedPixelsPerUnit;
  return color.alpha == 255 ? pixels / kOpaquePixelsPerUnit : pixels;
}

pdf::EdgeMode EdgesOf(pdf::FillMode mode) {
  // `aliased` wins if both flags are set.
  return mode.aliased      ? pdf::EdgeMode::Aliased
         : mode.full_cover ? pdf::EdgeMode::FullCover
                           : pdf::EdgeMode::Smooth;
}

pdf::ThinLines UsualThinLines(const pdf::DeviceOptions& options) {
  const CJXQ_EngineContext* context = GetThreadEngineContext();
  // Without an engine context on this thread, lines are widened.
  const bool keeps = context && context->HasFeature(host::kThinLinesAndSmallText) && !options.platform_data;
  return keeps ? pdf::ThinLines::KeepVisible : pdf::ThinLines::Widen;
}

void SwapRedAndBlue(CJXQ_DIBitmap& bitmap) {
  const int bytes = bitmap.bytes_per_pixel();
  // Formats below three bytes per pixel end the loop at once and stay unchanged.
  for (int y = 0; bytes >= 3 && y < bitmap.height(); ++y) {
    uint8_t* pixel = bitmap.RowAt(y);
    for (int x = 0; x < bitmap.width(); ++x, pixel += bytes) std::swap(pixel[0], pixel[2]);
  }
}

}  // namespace

CJXQ_BitmapDeviceDriver::CJXQ_BitmapDeviceDriver(CJXQ_DIBitmap& target, const pdf::DeviceOptions& options)
    : target_(target), options_(options), thin_lines_(UsualThinLines(options)), clip_(target.bounds()) {}

int CJXQ_BitmapDeviceDriver::GetDeviceCaps(pdf::DeviceCap cap) const {
  using enum pdf::DeviceCap;
  using namespace pdf::render_cap;
  switch (cap) {
    case Class:
      return pdf::kDisplayDevice;
    case Width:
      return target_.width();
    case Height:
      return target_.height();
    case BitsPerPixel:
      return target_.bits_per_pixel();
    case Rendering: {
      // Counts only for mask targets, as the last term below drops it for others.
      const int for_masks = target_.bits_per_pixel() == 1 ? kOneBitTarget : kMaskTarget;
      return kReadsBack | kAlphaPaths | kAlphaBitmaps | kBlendModes | kSoftClips |
             (target_.HasAlpha() ? kAlphaTarget : 0) | (target_.IsCmyk() ? kCmykTarget : 0) |
             (target_.IsMask() ? for_masks : 0);
    }
    case DriverSpecific:
      return options_.driver_specific;
    // Physical sizes are not known for a bitmap and are answered with 0.
    case PhysicalWidth:
    case PhysicalHeight:
      break;
  }
  return 0;
}

void CJXQ_BitmapDeviceDriver::RestoreState(bool keep_saved) {
  // With nothing saved, restoring opens the clip to the whole target.
  if (saved_clips_.empty()) {
    clip_ = CJXQ_DeviceClip(target_.bounds());
    return;
  }
  clip_ = saved_clips_.back();
  // With keep_saved the copy stays on the stack, so the same state can be restored again.
  if (!keep_saved) saved_clips_.pop_back();
}

// Rasterizes `box` and passes the result to `use`; if the converter filled up, the box is split by
// height and each half is rasterized afresh. Callers must therefore accept several calls of `use`,
// or none, from top to bottom.
template <class Rasterize, class Use>
void CJXQ_BitmapDeviceDriver::ConvertInBands(const CJXQ_IntRect& box, Rasterize rasterize, Use use) {
  CJXQ_ScanConverter& converter = rasterize(box);
  // Charged for every pass, including one that came out full and is thrown away for its halves.
  Charge(WorkOf(converter) + static_cast<int64_t>(rasterizer_.vertex_count()) * kVertexWork);
  // A single row cannot be split further, so if it is still full, something will be missing from
  // the drawing; the budget is told, as it is about lost points.
  const bool lacks_part = rasterizer_.HasLostPoints() || (converter.IsFull() && box.Height() == 1);
  if (lacks_part && budget) budget->NoteRefusal();
  // Bands without a budget could go on for ever: then the first pass must do.
  if (!converter.IsFull() || box.Height() <= 1 || !budget) return use(converter, box);
  // Five rows from 10 split at 12 into two and three. The height is at least 2 here, so neither
  // half is empty and the recursion ends.
  const int middle = box.top + box.Height() / 2;
  for (const CJXQ_IntRect& half : {CJXQ_IntRect{box.left, box.top, box.right, middle},
                                   CJXQ_IntRect{box.left, middle, box.right, box.bottom}}) {
    // Asks for nothing but leave to go on, so that an exhausted budget also stops the bands still
    // to come.
    if (Spend(0)) ConvertInBands(half, rasterize, use);
  }
}

bool CJXQ_BitmapDeviceDriver::ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                               pdf::FillMode mode) {
  // A path that is a rectangle after the matrix needs no mask: the clip takes its outer whole
  // pixels.
  if (const std::optional<CJXQ_FloatRect> rect = path.IsRectTransformed(matrix)) {
    CJXQ_BitmapDeviceDriver::ClipToRect(rect->GetOuterRect());
    return true;
  }
  mode.full_cover = false;
  return ClipTo(
      [&](const CJXQ_IntRect& box) -> auto& { return rasterizer_.RasterizeFill(path, matrix, box); }, mode);
}

bool CJXQ_BitmapDeviceDriver::ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                                const CJXQ_StrokeStyleData& style) {
  const auto rasterize = [&](const CJXQ_IntRect& box) -> auto& {
    return rasterizer_.RasterizeStroke(path, matrix, style, box, thin_lines_);
  };
  // The winding rule keeps a stroke solid where its outline overlaps itself.
  return ClipTo(rasterize, {.rule = pdf::FillRule::Winding});
}

// Builds one coverage mask from however many bands come, and intersects the clip with it at the
// end. The clip must not change before that, because the mask's box and cost are taken from it.
template <class Rasterize>
bool CJXQ_BitmapDeviceDriver::ClipTo(Rasterize rasterize, pdf::FillMode mode) {
  const CJXQ_IntRect whole = clip_.box();
  CJXQ_IntRect mask_box;
  std::unique_ptr<CJXQ_DIBitmap> mask;
  bool has_failed = false;
  ConvertInBands(whole, rasterize, [&](CJXQ_ScanConverter& converter, const CJXQ_IntRect& box) {
    // A band without coverage adds nothing; if none has any, no mask is made at all.
    if (!converter.RewindScanlines(mode.rule, EdgesOf(mode))) return;
    if (!mask) {
      // A single pass knows the full extent of the path, so its bounds make a smaller mask. With
      // bands, the first cannot know how far later ones reach, so the mask takes the whole clip
      // box.
      mask_box = box == whole ? converter.bounds() : whole;
      // The mask's memory is clean as it comes, and mostly stays untouched.
      if (!Spend(PixelsOf(mask_box) / (clip_.HasMask() ? kMaskedPixelsPerUnit : kOpaquePixelsPerUnit)))
        return;
      mask = CJXQ_DIBitmap::Make(mask_box.Width(), mask_box.Height(), DIB_Mask8);
      // Keeps a failed allocation apart from a path that covers nothing, as both leave `mask`
      // null.
      has_failed |= !mask;
    }
    for (CJXQ_Scanline scanline; mask && converter.SweepScanline(scanline);) {
      for (const pdf::Span& span : scanline.spans) {
        uint8_t* out = mask->RowAt(scanline.y - mask_box.top) + (span.x - mask_box.left);
        // Cut at the mask's right edge, so that a span cannot run on into the next row.
        const int length = std::min(span.length, mask_box.right - span.x);
        // A span has either one cover for each pixel or a single one for its whole length.
        span.covers ? std::copy_n(span.covers, length, out) : std::fill_n(out, length, span.cover);
      }
    }
  });
  // The clip is still as it was before the call.
  if (has_failed) return false;
  if (mask) {
    clip_.IntersectMask(mask_box.left, mask_box.top, std::move(mask));
  } else {
    // Nothing was covered, or the budget refused the mask: the clip becomes empty, so later
    // drawing shows nothing.
    CJXQ_BitmapDeviceDriver::ClipToRect({});
  }
  return true;
}

pdf::CompositeOptions CJXQ_BitmapDeviceDriver::BeginDrawing(BlendType blend) {
  // Counts attempts: the number goes up even if the drawing then fails or turns out invisible.
  ++draw_count_;
  // The options point to clip_ itself, so they are meant for the drawing at hand and must not
  // outlive the driver.
  return {blend, &clip_, options_.rgb_order, options_.transform};
}

bool CJXQ_BitmapDeviceDriver::FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                       pdf::PaintColor color, pdf::FillMode mode, BlendType blend) {
  const auto rasterize = [&](const CJXQ_IntRect& box) -> auto& {
    return rasterizer_.RasterizeFill(path, matrix, box);
  };
  return Render(rasterize, mode, color, blend);
}

bool CJXQ_BitmapDeviceDriver::StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                         const CJXQ_StrokeStyleData& style, pdf::PaintColor color,
                                         pdf::FillMode mode, BlendType blend) {
  // Either flag of this call overrides the driver's usual treatment of thin lines.
  const pdf::ThinLines thin_lines = mode.thin_lines || mode.text ? pdf::ThinLines::Keep : thin_lines_;
  // Replaces the caller's rule, which is about fills; a stroke's overlapping outline would get
  // holes under even-odd.
  mode.rule = pdf::FillRule::Winding;
  const auto rasterize = [&](const CJXQ_IntRect& box) -> auto& {
    return rasterizer_.RasterizeStroke(path, matrix, style, box, thin_lines, mode.device_space_stroke);
  };
  // The renderer is given a backdrop only if the driver was set up for it, as PaintGroup does.
  return Render(rasterize, mode, color, blend, options_.strokes_replace ? options_.backdrop : nullptr);
}

template <class Rasterize>
bool CJXQ_BitmapDeviceDriver::Render(Rasterize rasterize, pdf::FillMode mode, pdf::PaintColor color,
                                     BlendType blend, const CJXQ_DIBitmap* backdrop) {
  const pdf::CompositeOptions options = BeginDrawing(blend);
  bool drawn = true;
  ConvertInBands(clip_.box(), rasterize, [&](CJXQ_ScanConverter& converter, const CJXQ_IntRect&) {
    // Nothing in this band is covered, which is no failure.
    if (!converter.RewindScanlines(mode.rule, EdgesOf(mode))) return;
    CJXQ_SolidSpanRenderer renderer;
    // The renderer is set up anew for each band. A failure sticks through the &=, so no later band
    // paints and the call returns false.
    drawn &= renderer.Init(target_, backdrop, color, options);
    if (!drawn) return;
    int64_t pixels = 0;
    for (CJXQ_Scanline scanline; converter.SweepScanline(scanline);) {
      renderer.RenderScanline(scanline);
      for (const pdf::Span& span : scanline.spans) pixels += span.length;
    }
    // The number of pixels is known only after the sweep, so the cost is charged afterwards; it
    // can stop later work, not this band.
    Charge(WorkToPaint(pixels, color, clip_));
  });
  return drawn;
}

// Paints fill and stroke into a transparent bitmap the size of `box`, with a second driver, and
// returns null if any step fails. `matrix` is a copy, because it is shifted below.
std::unique_ptr<CJXQ_DIBitmap> CJXQ_BitmapDeviceDriver::PaintGroup(
    const CJXQ_IntRect& box, const CJXQ_PathData& path, CJXQ_Matrix matrix, const CJXQ_StrokeStyleData& style,
    pdf::PaintColor fill_color, pdf::PaintColor stroke_color, pdf::FillMode mode) const {
  // Inks are kept only if both colours and the target are CMYK; otherwise the group is ARGB.
  const bool in_inks = fill_color.is_cmyk && stroke_color.is_cmyk &&
                       (GetDeviceCaps(pdf::DeviceCap::Rendering) & pdf::render_cap::kCmykTarget) != 0;
  auto group = CJXQ_DIBitmap::Make(box.Width(), box.Height(), in_inks ? DIB_Cmyk32A : DIB_Argb32);
  if (!group || !group->LoadChannelConst(DIBChannel::Alpha, 0)) return nullptr;
  // The group starts empty, so it can stand in for its own backdrop.
  CJXQ_BitmapDeviceDriver aside(*group, {.backdrop = group.get(), .strokes_replace = true});
  // Work on the group counts against the same budget as direct drawing.
  aside.budget = budget;
  // Moves the box's corner to the group's 0, 0; FillAndStroke adds it again when it places the
  // group.
  matrix.Translate(static_cast<float>(-box.left), static_cast<float>(-box.top));
  const bool is_painted = aside.FillPath(path, &matrix, fill_color, mode, BlendType::Normal) &&
                          aside.StrokePath(path, &matrix, style, stroke_color, mode, BlendType::Normal);
  return is_painted ? std::move(group) : nullptr;
}

bool CJXQ_BitmapDeviceDriver::FillAndStroke(const CJXQ_PathData& path, const CJXQ_Matrix& matrix,
                                            const CJXQ_StrokeStyleData& style, pdf::PaintColor fill_color,
                                            pdf::PaintColor stroke_color, pdf::FillMode mode,
                                            BlendType blend) {
  // Limited to the clip, so the group is never larger than what can show.
  const CJXQ_IntRect box = pdf::StrokeReach(path, matrix, style).Intersected(clip_.box());
  if (box.IsEmpty()) return true;
  const auto group = PaintGroup(box, path, matrix, style, fill_color, stroke_color, mode);
  // The blend mode applies once, to the finished group, since both parts were painted into it with
  // Normal.
  return group && DrawBitmap(*group, box.left, box.top, {}, blend);
}

bool CJXQ_BitmapDeviceDriver::DrawHairline(CJXQ_PointF from, CJXQ_PointF to, pdf::PaintColor color,
                                           pdf::FillMode mode, BlendType blend) {
  // The points are in device coordinates already, hence no matrix.
  return StrokePath(pdf::PathOfLine(from, to), nullptr, {}, color, mode, blend);
}

bool CJXQ_BitmapDeviceDriver::FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend) {
  const CJXQ_IntRect box = rect.Intersected(clip_.box());
  // An empty box or a refused budget ends the expression with true, before BeginDrawing runs, so
  // draw_count_ does not change.
  return box.IsEmpty() || !Spend(WorkToPaint(PixelsOf(box), color, clip_)) ||
         target_.CompositeRect(box.left, box.top, box.Width(), box.Height(), color, BeginDrawing(blend));
}

bool CJXQ_BitmapDeviceDriver::ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const {
  const int width = bitmap.width(), height = bitmap.height();
  const CJXQ_DIBitmap* backdrop = with_backdrop && !target_.IsMask() ? options_.backdrop : nullptr;
  // With a backdrop, that is copied first and the target composited over it, so the order of the
  // two calls matters. Without one, the target's own pixels are copied.
  const bool read = bitmap.CopyRectFrom(0, 0, width, height, backdrop ? *backdrop : target_, left, top) &&
                    (!backdrop || bitmap.CompositeBitmap(0, 0, width, height, target_, left, top));
  // The target holds red and blue the other way round, so the copy is swapped for the caller.
  if (read && options_.rgb_order) SwapRedAndBlue(bitmap);
  return read;
}

bool CJXQ_BitmapDeviceDriver::DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top,
                                         pdf::PaintColor mask_color, BlendType blend) {
  const int width = bitmap.width(), height = bitmap.height();
  const CJXQ_IntRect visible =
      clip_.box().Intersected({left, top, base::ToIntClamped(static_cast<double>(left) + width),
                               base::ToIntClamped(static_cast<double>(top) + height)});
  // Only the visible part is charged: 100 by 100 pixels cost 10000 units, or 250000 with a blend
  // mode.
  Charge(PixelsOf(visible) * (blend == BlendType::Normal ? 1 : kBlendWorkPerPixel));
  if (bitmap.IsMask()) {
    return target_.CompositeMask(left, top, width, height, bitmap, mask_color, 0, 0, BeginDrawing(blend));
  }
  return target_.CompositeBitmap(left, top, width, height, bitmap, 0, 0, BeginDrawing(blend));
}

bool CJXQ_BitmapDeviceDriver::DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color,
                                        BlendType blend) {
  CJXQ_RowCompositor compositor;
  // Set up once for all masks, so the whole run counts as one drawing.
  if (!compositor.InitMaskColor(target_.format(), color, BeginDrawing(blend))) return false;
  for (const auto& [mask, left, top] : masks) {
    // Masks before this one are already painted when the call fails.
    if (!mask->IsMask()) return false;
    // A mask of 10 by 12 pixels costs 50 + 120 = 170 units, visible or not. Once refused, the rest
    // are skipped and the call still succeeds.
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
  // Mirrored pictures have a negative width or height, so they never match here and go through the
  // scaler.
  if (width == bitmap.width() && height == bitmap.height())
    return CJXQ_BitmapDeviceDriver::DrawBitmap(bitmap, left, top, mask_color, blend);
  CJXQ_IntRect whole = {0, 0, width, height};
  // Puts the edges in order for negative sizes, so that the intersection below works.
  whole.Normalize();
  whole.Offset(left, top);
  CJXQ_IntRect visible = whole.Intersected(clip_.box());
  if (visible.IsEmpty()) return true;

  CJXQ_BitmapComposer composer;
  // The composer takes the area in device coordinates, so this has to come before `visible` is
  // shifted.
  composer.Setup(target_, visible, 255, mask_color, BeginDrawing(blend));
  // The scaler counts from the corner of the scaled picture instead. Negating as 64 bits keeps the
  // lowest int from overflowing.
  visible.Offset(-int64_t{whole.left}, -int64_t{whole.top});
  CJXQ_DIBScaler scaler;
  if (scaler.Start(composer, bitmap, width, height, visible, scaling)) scaler.Continue(nullptr);
  return true;
}

std::shared_ptr<CJXQ_DIBDrawJob> CJXQ_BitmapDeviceDriver::StartTransformedBitmap(
    const CJXQ_DIBSource& bitmap, uint8_t alpha, pdf::PaintColor mask_color, const CJXQ_Matrix& matrix,
    pdf::ScaleOptions scaling, BlendType blend) {
  auto job = std::make_shared<CJXQ_DIBDrawJob>();
  // If the job cannot start, it is dropped and the caller gets null.
  return job->Start(target_, bitmap, alpha, mask_color, matrix, scaling, BeginDrawing(blend)) ? job : nullptr;
}
