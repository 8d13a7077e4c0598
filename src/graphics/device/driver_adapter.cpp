/*
 * Draws through a driver that the application supplies, and uses a bitmap for what that driver
 * can't do. A drawing call typically goes through Draw, which offers it to the driver if the
 * capabilities and the clip allow; otherwise the base class paints it into the picture and the
 * finished pixels are handed over. If the device can't be read, the picture, or a CoarseCopy in
 * its stead, repeats what the driver draws, so that later operations find their backdrop. The
 * clips of picture, copy and driver must change together.
 */
#include "graphics/device/driver_adapter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "graphics/bitmap/image_draw_job.h"
#include "graphics/bitmap/image_transformer.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"

namespace pdf {
namespace {

CJXQ_PathData PathOfRect(const CJXQ_IntRect& rect) {
  CJXQ_PathData path;
  path.AppendRect(static_cast<float>(rect.left), static_cast<float>(rect.top), static_cast<float>(rect.right),
                  static_cast<float>(rect.bottom));
  return path;
}

// Smoothed edges reach a little beyond the path.
CJXQ_IntRect BoxOfFill(const CJXQ_PathData& path, const CJXQ_Matrix* matrix) {
  CJXQ_FloatRect box = path.GetBoundingBox();
  if (matrix) box = matrix->TransformRect(box);
  // The margin is meant in device pixels, so it is added after the transform. An edge from 10.2 to
  // 20.7 becomes 9.2 to 21.7 and, rounded outwards, 9 to 22.
  box.Inflate(1, 1);
  return box.GetOuterRect();
}

// A negative width or height means a mirrored bitmap that extends to the left of `left` or above
// `top`. With left 30 and width -20 the box runs from 10 to 30.
CJXQ_IntRect BoxOfBitmap(int left, int top, int width, int height) {
  CJXQ_IntRect box{0, 0, width, height};
  box.Normalize();
  box.Offset(left, top);
  return box;
}

// The matrix maps the unit square to the device, so b and c are the pixels by which the far edges
// are displaced over the whole image. Below half a pixel that counts as no rotation or skew. A
// zero a or d would leave an image without extent.
bool IsUprightImage(const CJXQ_Matrix& matrix) {
  constexpr float kTolerance = 0.5f;  // pixels
  return std::abs(matrix.b) < kTolerance && std::abs(matrix.c) < kTolerance && matrix.a != 0 && matrix.d != 0;
}

// The unit square as which a bitmap of this size stands upright.
CJXQ_Matrix MatrixOfBitmap(int left, int top, int width, int height) {
  // The unit square has its origin at the bottom left while device rows count downwards, hence the
  // negative height. For 20 by 10 pixels at (5, 7), the point (0, 1) goes to (5, 7) and (1, 0)
  // goes to (25, 17).
  return {static_cast<float>(width),
          0,
          0,
          static_cast<float>(-height),
          static_cast<float>(left),
          static_cast<float>(top) + static_cast<float>(height)};
}

// The share of a device's pixels that 300 to the inch are; 1 if it has no more, or does not tell its size.
float ShareOfPixels(int pixels, int millimetres) {
  constexpr float kMostPerInch = 300, kMillimetresPerInch = 25.4f;
  // For 6000 pixels on 254 mm this is 300 * 254 / (25.4 * 6000) = 0.5, so half of the pixels are
  // enough.
  const float share =
      kMostPerInch * static_cast<float>(millimetres) / (kMillimetresPerInch * static_cast<float>(pixels));
  // A size of 0 mm gives 0, and 0 mm on 0 pixels gives NaN. Both fail the comparison and yield 1.
  return share > 0 ? std::min(share, 1.0f) : 1;
}

}  // namespace

// What shows on a device that can't be read, with fewer pixels. Its operations take the device's own places.
class DriverAdapter::CoarseCopy {
 public:
  // Returns null if the device's own pixels are no finer, or there is no memory.
  static std::unique_ptr<CoarseCopy> Make(const IJXQ_RenderDeviceDriver& device) {
    // A device that reads back supplies its own backdrop, so no copy has to be kept for it.
    if (device.GetDeviceCaps(DeviceCap::Rendering) & render_cap::kReadsBack) return nullptr;
    const int width = device.GetDeviceCaps(DeviceCap::Width);
    const int height = device.GetDeviceCaps(DeviceCap::Height);
    const float x_share = ShareOfPixels(width, device.GetDeviceCaps(DeviceCap::PhysicalWidth));
    const float y_share = ShareOfPixels(height, device.GetDeviceCaps(DeviceCap::PhysicalHeight));
    if (x_share == 1 && y_share == 1) return nullptr;
    auto bitmap = CJXQ_DIBitmap::Make(base::CeilToInt(static_cast<float>(width) * x_share),
                                      base::CeilToInt(static_cast<float>(height) * y_share), DIB_Rgb32);
    if (!bitmap) return nullptr;
    bitmap->Clear(kOpaqueWhite);
    // The scale comes from the rounded size and not from the shares, so that the whole device maps
    // onto the whole bitmap. With 1001 pixels and a share of 0.5 the bitmap is 501 wide and the
    // scale is 501 / 1001.
    const CJXQ_Matrix scale = {static_cast<float>(bitmap->width()) / static_cast<float>(width),   0, 0,
                               static_cast<float>(bitmap->height()) / static_cast<float>(height), 0, 0};
    return std::unique_ptr<CoarseCopy>(new CoarseCopy(std::move(bitmap), scale, width, height));
  }

  CJXQ_BitmapDeviceDriver& driver() { return driver_; }
  // The product applies `matrix` first and the scale second: from the object to the device, then
  // to the copy.
  CJXQ_Matrix Place(const CJXQ_Matrix* matrix) const { return matrix ? *matrix * scale_ : scale_; }

  void ClipToRect(const CJXQ_IntRect& rect) {
    // Rounded outwards, so that a pixel of the copy which the clip covers only in part can still
    // be drawn.
    driver_.ClipToRect(scale_.TransformRect(CJXQ_FloatRect::FromIntRect(rect)).GetOuterRect());
  }
  void FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, PaintColor color, FillMode mode,
                BlendType blend) {
    const CJXQ_Matrix placed = Place(matrix);
    driver_.FillPath(path, &placed, color, mode, blend);
  }
  void DrawImage(const CJXQ_DIBSource& bitmap, uint8_t alpha, PaintColor mask_color,
                 const CJXQ_Matrix& matrix, ScaleOptions scaling, BlendType blend) {
    const auto job =
        driver_.StartTransformedBitmap(bitmap, alpha, mask_color, Place(&matrix), scaling, blend);
    // The job is run to its end without a pause, as nobody keeps it to continue it later. A null
    // job leaves nothing to do.
    while (job && job->Continue(nullptr)) {
    }
  }

  // Fills `box` of the bitmap, whose corner lies at (left, top), with what shows there.
  void Show(CJXQ_DIBitmap& bitmap, const CJXQ_IntRect& box, int left, int top) const {
    // A temporary driver on the receiving bitmap does the scaling. The copy is stretched to the
    // full size of the device and shifted by (-left, -top), so the device's pixel (left, top)
    // lands on (0, 0); the clip confines the work to `box`.
    CJXQ_BitmapDeviceDriver target(bitmap, {});
    target.ClipToRect(box);
    target.DrawStretchedBitmap(*bitmap_, -left, -top, width_, height_, {}, {.bilinear = true},
                               BlendType::Normal);
  }

 private:
  CoarseCopy(std::unique_ptr<CJXQ_DIBitmap> bitmap, const CJXQ_Matrix& scale, int width, int height)
      : bitmap_(std::move(bitmap)), driver_(*bitmap_, {}), scale_(scale), width_(width), height_(height) {}

  // Must be declared before driver_, which is constructed with a reference to this bitmap.
  const std::unique_ptr<CJXQ_DIBitmap> bitmap_;
  CJXQ_BitmapDeviceDriver driver_;
  const CJXQ_Matrix scale_;
  const int width_, height_;  // of the device
};

// `driver` must not be null. It is destroyed if the picture can't be made, as its ownership was
// passed in.
std::unique_ptr<DriverAdapter> DriverAdapter::Make(std::unique_ptr<IJXQ_RenderDeviceDriver> driver) {
  auto picture = CJXQ_DIBitmap::Make(driver->GetDeviceCaps(DeviceCap::Width),
                                     driver->GetDeviceCaps(DeviceCap::Height), DIB_Rgb32);
  if (!picture) return nullptr;
  auto copy = CoarseCopy::Make(*driver);
  // Without a copy the picture itself stands for what the device shows, and starts as a white
  // page. With a copy it is left empty, since DrawInBands fills each band from the copy before
  // painting on it.
  if (!copy) picture->Clear(kOpaqueWhite);
  return std::unique_ptr<DriverAdapter>(
      new DriverAdapter(std::move(driver), std::move(picture), std::move(copy)));
}

// DevicePicture comes first among the bases because CJXQ_BitmapDeviceDriver takes a reference to
// the picture. The capabilities are read through driver_, as the parameter of that name has been
// moved from by then.
DriverAdapter::DriverAdapter(std::unique_ptr<IJXQ_RenderDeviceDriver> driver,
                             std::unique_ptr<CJXQ_DIBitmap> bitmap, std::unique_ptr<CoarseCopy> copy)
    : DevicePicture{std::move(bitmap)},
      CJXQ_BitmapDeviceDriver(*picture, {}),
      driver_(std::move(driver)),
      render_caps_(driver_->GetDeviceCaps(DeviceCap::Rendering)),
      drawable_(driver_->GetClipBox().value_or(picture->bounds())),
      copy_(std::move(copy)) {
  // The base's method is named explicitly: the driver already has this clip and needn't be told.
  CJXQ_BitmapDeviceDriver::ClipToRect(drawable_);
}

// Defined here because destroying copy_ needs the complete CoarseCopy.
DriverAdapter::~DriverAdapter() = default;

// ---- The clip ----

void DriverAdapter::SaveState() {
  // Four stacks are pushed here and popped in RestoreState. Were one left out, the clips would
  // drift apart at the next restore.
  CJXQ_BitmapDeviceDriver::SaveState();
  if (copy_) copy_->driver().SaveState();
  saved_is_clip_wider_.push_back(is_clip_wider_);
  driver_->SaveState();
}

void DriverAdapter::RestoreState(bool keep_saved) {
  CJXQ_BitmapDeviceDriver::RestoreState(keep_saved);
  // Intersected once more, so that the clip stays within the area the driver allows whatever the
  // base has restored.
  CJXQ_BitmapDeviceDriver::ClipToRect(drawable_);
  if (copy_) copy_->driver().RestoreState(keep_saved);
  // This is the one place that can clear the flag, as the clipping methods only add to it. With
  // nothing saved it becomes false. If `keep_saved` is set the entry stays, for a further restore.
  is_clip_wider_ = !saved_is_clip_wider_.empty() && saved_is_clip_wider_.back();
  if (!saved_is_clip_wider_.empty() && !keep_saved) saved_is_clip_wider_.pop_back();
  driver_->RestoreState(keep_saved);
}

void DriverAdapter::ClipToRect(const CJXQ_IntRect& rect) {
  CJXQ_BitmapDeviceDriver::ClipToRect(rect);
  if (copy_) copy_->ClipToRect(rect);
  // The driver gets the box of the narrowed clip and not `rect`. If it refuses, its own clip lets
  // through more than ours, and Draw stops using its operations until a restore. A bitmap handed
  // over is still right, because its pixels outside the clip hold the backdrop.
  is_clip_wider_ |=
      !driver_->ClipToFilledPath(PathOfRect(clip().box()), nullptr, {.rule = FillRule::Winding});
}

bool DriverAdapter::ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, FillMode mode) {
  // The picture's clip is tried first, so that a failure returns before the copy's or the driver's
  // has changed.
  if (!CJXQ_BitmapDeviceDriver::ClipToFilledPath(path, matrix, mode)) return false;
  if (copy_) {
    const CJXQ_Matrix placed = copy_->Place(matrix);
    copy_->driver().ClipToFilledPath(path, &placed, mode);
  }
  const bool is_too_fine = mode.text && !Can(render_cap::kSoftClips);
  // For a clip made of text on a device without soft clips, the || skips the driver altogether.
  // Its clip then stays wider, and the picture does the clipping.
  is_clip_wider_ |= is_too_fine || !driver_->ClipToFilledPath(path, matrix, mode);
  return true;
}

bool DriverAdapter::ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                      const CJXQ_StrokeStyleData& style) {
  if (!CJXQ_BitmapDeviceDriver::ClipToStrokedPath(path, matrix, style)) return false;
  if (copy_) {
    const CJXQ_Matrix placed = copy_->Place(matrix);
    copy_->driver().ClipToStrokedPath(path, &placed, style);
  }
  is_clip_wider_ |= !driver_->ClipToStrokedPath(path, matrix, style);
  return true;
}

// ---- Who draws ----

bool DriverAdapter::CanPaint(PaintColor color, BlendType blend) const {
  return (color.alpha == 255 || Can(render_cap::kAlphaPaths)) &&
         (blend == BlendType::Normal || Can(render_cap::kBlendModes));
}

bool DriverAdapter::CanDraw(const CJXQ_DIBSource& bitmap, PaintColor mask_color, BlendType blend) const {
  // A mask of more than one bit per pixel has partial coverage and so needs alpha even with an
  // opaque colour. A 1-bit mask needs it only if the colour is transparent.
  const bool is_opaque =
      bitmap.IsMask() ? bitmap.bits_per_pixel() == 1 && mask_color.alpha == 255 : !bitmap.HasAlpha();
  return (is_opaque || Can(render_cap::kAlphaBitmaps)) &&
         (blend == BlendType::Normal || Can(render_cap::kBlendModes));
}

DIBFormat DriverAdapter::FormatFor(bool in_inks) const {
  // Draw empties the picture to change its format, and only a device that reads back can fill it
  // again. Hence ink is tied to that capability too.
  return in_inks && Can(render_cap::kCmykTarget | render_cap::kReadsBack) ? DIB_Cmyk32 : DIB_Rgb32;
}

DIBFormat DriverAdapter::FormatFor(const CJXQ_DIBSource& bitmap, PaintColor mask_color) const {
  // A mask has no colours of its own, so the paint colour decides.
  return FormatFor(bitmap.IsMask() ? mask_color.is_cmyk : bitmap.IsCmyk());
}

template <class ByDriver, class InPicture, class InCopy>
bool DriverAdapter::Draw(CJXQ_IntRect box, DIBFormat format, bool is_simple, ByDriver by_driver,
                         InPicture in_picture, InCopy in_copy) {
  // Nothing inside the clip counts as success, without a call to the driver or a count of the
  // drawing.
  box.Intersect(clip().box());
  if (box.IsEmpty()) return true;
  // While is_text_drawn_ is set the device already shows this text, so the driver is passed over
  // and only the picture or the copy receives it. Otherwise a false from by_driver() leads to the
  // picture.
  const bool is_drawn = is_text_drawn_ || (is_simple && !is_clip_wider_ && by_driver());
  if (copy_) {
    const bool is_shown = is_drawn || DrawInBands(box, in_picture);
    // The copy is drawn on last, and also when the driver did the work. DrawInBands takes its
    // backdrop from the copy; had the copy been painted before, a half-transparent colour would be
    // applied twice.
    in_copy(*copy_);
    return is_shown;
  }
  if (!is_drawn && format != picture->format()) {
    // The steps depend on their order: the new format leaves an empty picture, the device's pixels
    // fill the box, the drawing goes on top, and the result is handed over. The first failure ends
    // the chain.
    const bool is_shown = EmptyPicture(format) && UpdatePicture(box) && in_picture() && HandOver(box);
    // The usual format is restored first, so that this happens after a failure as well.
    return EmptyPicture(DIB_Rgb32) && is_shown;
  }
  if (!is_drawn) return UpdatePicture(box) && in_picture() && HandOver(box);
  // The device can't be asked later what it shows, so the picture repeats the drawing. A device
  // that reads back needs no repeat, as UpdatePicture fetches its pixels when they are wanted.
  if (!Can(render_cap::kReadsBack)) in_picture();
  return true;
}

template <class InPicture>
bool DriverAdapter::DrawInBands(const CJXQ_IntRect& box, InPicture in_picture) {
  constexpr int kPixelsOfBand = 4 << 20;
  // A band holds about 4 million pixels: for a box 5000 wide that is 4194304 / 5000 = 838 rows. At
  // least one row is taken, or the loop would not advance. Draw has ruled out an empty box, so the
  // width isn't 0.
  const int rows = std::max(kPixelsOfBand / box.Width(), 1);
  bool is_drawn = true;
  for (int top = box.top; top < box.bottom && is_drawn; top += rows) {
    const CJXQ_IntRect band = {box.left, top, box.right, std::min(top + rows, box.bottom)};
    copy_->Show(*picture, band, 0, 0);
    // Named explicitly, the base's methods narrow only the picture's clip to the band. The virtual
    // ones would also change the clips of the driver and the copy.
    CJXQ_BitmapDeviceDriver::SaveState();
    CJXQ_BitmapDeviceDriver::ClipToRect(band);
    is_drawn = in_picture();
    CJXQ_BitmapDeviceDriver::RestoreState(/*keep_saved=*/false);
    // Emptying the picture after each band releases its pixels, which keeps the memory in use to
    // about one band.
    is_drawn = is_drawn && HandOver(band) && EmptyPicture(DIB_Rgb32);
  }
  return is_drawn;
}

// A new bitmap takes no memory yet.
bool DriverAdapter::EmptyPicture(DIBFormat format) {
  return picture->Create(picture->width(), picture->height(), format);
}

bool DriverAdapter::UpdatePicture(const CJXQ_IntRect& box) {
  // Here the picture is already current: Draw has repeated each operation in it, or DrawInBands
  // has just filled the band from the copy.
  if (!Can(render_cap::kReadsBack)) return true;
  CJXQ_DIBitmap shown;
  return shown.Create(box.Width(), box.Height(), picture->format()) &&
         driver_->ReadBitmap(shown, box.left, box.top) &&
         picture->CopyRectFrom(box.left, box.top, box.Width(), box.Height(), shown, 0, 0);
}

bool DriverAdapter::HandOver(const CJXQ_IntRect& box) {
  // The part already contains its backdrop, so it is put down with the normal blend mode. That is
  // how a blend mode or transparency the driver lacks still shows.
  const std::unique_ptr<CJXQ_DIBitmap> part = picture->Clone(&box);
  return part && PutBitmap(*part, box.left, box.top, {}, BlendType::Normal);
}

bool DriverAdapter::PutBitmap(const CJXQ_DIBSource& bitmap, int left, int top, PaintColor mask_color,
                              BlendType blend) {
  const CJXQ_Matrix scale = driver_->GetDeviceMatrix();
  // A scale of -1 only flips an axis and counts as unscaled. With any other scale, such as 2, the
  // stretching call states the size that the bitmap is to take.
  if (std::abs(scale.a) == 1 && std::abs(scale.d) == 1)
    return driver_->DrawBitmap(bitmap, left, top, mask_color, blend);
  return driver_->DrawStretchedBitmap(bitmap, left, top, bitmap.width(), bitmap.height(), mask_color, {},
                                      blend);
}

// ---- Drawing ----

bool DriverAdapter::FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, PaintColor color,
                             FillMode mode, BlendType blend) {
  return Draw(
      BoxOfFill(path, matrix), FormatFor(color.is_cmyk), CanPaint(color, blend),
      [&] { return driver_->DrawPath(path, matrix, nullptr, color, {}, mode, blend); },
      [&] { return CJXQ_BitmapDeviceDriver::FillPath(path, matrix, color, mode, blend); },
      [&](CoarseCopy& copy) { copy.FillPath(path, matrix, color, mode, blend); });
}

template <class InOwnWay>
bool DriverAdapter::Stroke(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                           const CJXQ_StrokeStyleData& style, PaintColor color, FillMode mode,
                           BlendType blend, InOwnWay in_own_way) {
  FillMode stroke_only = mode;
  // Without a fill rule the driver's DrawPath has only the stroke to draw. The picture and the
  // copy get the mode unchanged, since their StrokePath is a call for strokes alone.
  stroke_only.rule = FillRule::None;
  return Draw(
      StrokeReach(path, matrix ? *matrix : CJXQ_Matrix{}, style), FormatFor(color.is_cmyk),
      CanPaint(color, blend),
      [&] { return in_own_way() || driver_->DrawPath(path, matrix, &style, {}, color, stroke_only, blend); },
      [&] { return CJXQ_BitmapDeviceDriver::StrokePath(path, matrix, style, color, mode, blend); },
      [&](CoarseCopy& copy) {
        const CJXQ_Matrix placed = copy.Place(matrix);
        copy.driver().StrokePath(path, &placed, style, color, mode, blend);
      });
}

bool DriverAdapter::StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                               const CJXQ_StrokeStyleData& style, PaintColor color, FillMode mode,
                               BlendType blend) {
  return Stroke(path, matrix, style, color, mode, blend, [] { return false; });
}

bool DriverAdapter::FillAndStroke(const CJXQ_PathData& path, const CJXQ_Matrix& matrix,
                                  const CJXQ_StrokeStyleData& style, PaintColor fill_color,
                                  PaintColor stroke_color, FillMode mode, BlendType blend) {
  // The base's version is named because a virtual call on *this would come back to this method
  // without end.
  const auto in_memory = [&](CJXQ_BitmapDeviceDriver& driver, const CJXQ_Matrix& placed) {
    return driver.CJXQ_BitmapDeviceDriver::FillAndStroke(path, placed, style, fill_color, stroke_color, mode,
                                                         blend);
  };
  if (!Can(render_cap::kGroups)) return in_memory(*this, matrix);  // the driver gets that as a bitmap
  const CJXQ_IntRect box = StrokeReach(path, matrix, style);
  return Draw(
      box, FormatFor(fill_color.is_cmyk && stroke_color.is_cmyk),
      CanPaint(fill_color, blend) && CanPaint(stroke_color, blend),
      [&] { return driver_->DrawPath(path, &matrix, &style, fill_color, stroke_color, mode, blend); },
      [&] {
        // clip() is read when the lambda runs. Within DrawInBands it is the clip of the band, so
        // the group is made no larger than the part being painted.
        const CJXQ_IntRect shown = box.Intersected(clip().box());
        const auto group = PaintGroup(shown, path, matrix, style, fill_color, stroke_color, mode);
        // The base's DrawBitmap puts the group into the picture only; Draw hands it over
        // afterwards.
        return group && CJXQ_BitmapDeviceDriver::DrawBitmap(*group, shown.left, shown.top, {}, blend);
      },
      [&](CoarseCopy& copy) { in_memory(copy.driver(), copy.Place(&matrix)); });
}

bool DriverAdapter::DrawHairline(CJXQ_PointF from, CJXQ_PointF to, PaintColor color, FillMode mode,
                                 BlendType blend) {
  if (color.alpha != 255) return CJXQ_BitmapDeviceDriver::DrawHairline(from, to, color, mode, blend);
  // The driver's hairline is tried first. If it declines, the same line goes to its DrawPath as a
  // path with the default style, and then to the picture.
  return Stroke(PathOfLine(from, to), nullptr, {}, color, mode, blend,
                [&] { return driver_->DrawHairline(from, to, color, blend); });
}

bool DriverAdapter::FillRect(const CJXQ_IntRect& rect, PaintColor color, BlendType blend) {
  return Draw(
      rect, FormatFor(color.is_cmyk), CanPaint(color, blend),
      [&] {
        return driver_->FillRect(rect, color, blend) ||
               driver_->DrawPath(PathOfRect(rect), nullptr, nullptr, color, {}, {.rule = FillRule::Winding},
                                 blend);
      },
      [&] { return CJXQ_BitmapDeviceDriver::FillRect(rect, color, blend); },
      [&](CoarseCopy& copy) {
        // The scaled edges may fall between pixels, which a path can express and a CJXQ_IntRect
        // can't: at a scale of 0.5 an edge at 3 lies at 1.5.
        copy.FillPath(PathOfRect(rect), nullptr, color, {.rule = FillRule::Winding}, blend);
      });
}

bool DriverAdapter::ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const {
  if (Can(render_cap::kReadsBack)) return driver_->ReadBitmap(bitmap, left, top);
  if (!copy_) return CJXQ_BitmapDeviceDriver::ReadBitmap(bitmap, left, top, with_backdrop);
  // The result is an enlargement of the copy, so it may be softer than what the device shows.
  copy_->Show(bitmap, bitmap.bounds(), left, top);
  return true;
}

bool DriverAdapter::DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, PaintColor mask_color,
                               BlendType blend) {
  return Draw(
      BoxOfBitmap(left, top, bitmap.width(), bitmap.height()), FormatFor(bitmap, mask_color),
      CanDraw(bitmap, mask_color, blend), [&] { return PutBitmap(bitmap, left, top, mask_color, blend); },
      [&] { return CJXQ_BitmapDeviceDriver::DrawBitmap(bitmap, left, top, mask_color, blend); },
      [&](CoarseCopy& copy) {
        copy.DrawImage(bitmap, 255, mask_color, MatrixOfBitmap(left, top, bitmap.width(), bitmap.height()),
                       {}, blend);
      });
}

bool DriverAdapter::DrawMasks(std::span<const PlacedMask> masks, PaintColor color, BlendType blend) {
  CJXQ_IntRect box;
  bool is_simple = true;
  for (const auto& [mask, left, top] : masks) {
    const CJXQ_IntRect own = BoxOfBitmap(left, top, mask->width(), mask->height());
    // The first box is taken as it is, so that the union doesn't start from an empty box at the
    // origin. Without masks the box stays empty and Draw returns true.
    box.IsEmpty() ? box = own : (box.Union(own), box);
    // A single mask that the driver can't draw sends the whole group to the picture.
    is_simple &= CanDraw(*mask, color, blend);
  }
  return Draw(
      box, FormatFor(color.is_cmyk), is_simple,
      [&] {
        return std::ranges::all_of(masks, [&](const PlacedMask& placed) {
          return PutBitmap(*placed.mask, placed.left, placed.top, color, blend);
        });
      },
      [&] { return CJXQ_BitmapDeviceDriver::DrawMasks(masks, color, blend); },
      [&](CoarseCopy& copy) {
        for (const auto& [mask, left, top] : masks)
          copy.DrawImage(*mask, 255, color, MatrixOfBitmap(left, top, mask->width(), mask->height()), {},
                         blend);
      });
}

bool DriverAdapter::DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width,
                                        int height, PaintColor mask_color, ScaleOptions scaling,
                                        BlendType blend) {
  return Draw(
      BoxOfBitmap(left, top, width, height), FormatFor(bitmap, mask_color),
      CanDraw(bitmap, mask_color, blend),
      [&] {
        return driver_->DrawStretchedBitmap(bitmap, left, top, width, height, mask_color, scaling, blend);
      },
      [&] {
        return CJXQ_BitmapDeviceDriver::DrawStretchedBitmap(bitmap, left, top, width, height, mask_color,
                                                            scaling, blend);
      },
      [&](CoarseCopy& copy) {
        // A negative width or height passes into the matrix, so the copy mirrors the image too.
        copy.DrawImage(bitmap, 255, mask_color, MatrixOfBitmap(left, top, width, height), scaling, blend);
      });
}

// ---- Images ----

// Continues the driver's job, then the one in the picture, and hands that over if the driver had none.
class DriverAdapter::ImageJob final : public CJXQ_DIBDrawJob {
 public:
  // The job keeps a reference to the adapter, which must therefore outlive it.
  ImageJob(DriverAdapter& adapter, const CJXQ_IntRect& box) : adapter_(adapter), box_(box) {}
  ~ImageJob() override {
    // Reached with a driver job only if that is unfinished, since Continue clears the pointer at
    // its end.
    if (driver_job) adapter_.driver_->CancelTransformedBitmap(driver_job);
  }

  // Returns true while work remains. The caller must go on until it returns false, because the
  // picture is handed over only in that last call.
  bool Continue(IJXQ_Pause* pause) override {
    if (driver_job) {
      if (adapter_.driver_->ContinueTransformedBitmap(driver_job, pause)) return true;
      driver_job = nullptr;
    }
    if (goes_on_in_picture && CJXQ_DIBDrawJob::Continue(pause)) return true;
    goes_on_in_picture = false;
    // The exchange clears the flag, so a further call doesn't hand the box over again.
    if (std::exchange(is_for_driver, false)) adapter_.HandOver(box_);
    return false;
  }

  void* driver_job = nullptr;
  bool goes_on_in_picture = false;
  bool is_for_driver = false;

 private:
  DriverAdapter& adapter_;
  const CJXQ_IntRect box_;
};

std::shared_ptr<CJXQ_DIBDrawJob> DriverAdapter::StartTransformedBitmap(const CJXQ_DIBSource& bitmap,
                                                                       uint8_t alpha, PaintColor mask_color,
                                                                       const CJXQ_Matrix& matrix,
                                                                       ScaleOptions scaling,
                                                                       BlendType blend) {
  const CJXQ_IntRect box = ImageBox(matrix).Intersected(clip().box());
  if (box.IsEmpty()) return nullptr;
  const auto job = std::make_shared<ImageJob>(*this, box);
  const auto draw_by_driver = [&] {
    if (driver_->StartTransformedBitmap(bitmap, alpha, mask_color, matrix, scaling, blend, job->driver_job))
      return true;
    // The stretching call takes no alpha, so it can replace a refused transform only for an
    // opaque, upright image.
    return alpha == 255 && IsUprightImage(matrix) &&
           DrawUprightByDriver(bitmap, mask_color, matrix, scaling, blend);
  };
  const bool is_simple =
      CanDraw(bitmap, mask_color, blend) && (alpha == 255 || Can(render_cap::kAlphaBitmaps));
  const DIBFormat format = FormatFor(bitmap, mask_color);
  // In these cases the picture serves just for the duration of Draw, which empties it afterwards.
  // A paused job could not go on in it, so the image is finished here; the returned job continues
  // at most what the driver has started.
  if (copy_ || format != picture->format()) {
    Draw(
        box, format, is_simple, draw_by_driver,
        [&] {
          const auto whole = CJXQ_BitmapDeviceDriver::StartTransformedBitmap(bitmap, alpha, mask_color,
                                                                             matrix, scaling, blend);
          while (whole && whole->Continue(nullptr)) {
          }
          return true;
        },
        [&](CoarseCopy& copy) { copy.DrawImage(bitmap, alpha, mask_color, matrix, scaling, blend); });
    return job;
  }
  const bool is_drawn = is_text_drawn_ || (is_simple && !is_clip_wider_ && draw_by_driver());
  if (!is_drawn || !Can(render_cap::kReadsBack)) {
    // The backdrop must be in the picture before the job starts to compose on it.
    if (!is_drawn && !UpdatePicture(box)) return nullptr;
    // If the driver draws the image itself, the job in the picture is just the repeat for later
    // backdrops and isn't handed over.
    job->is_for_driver = !is_drawn;
    job->goes_on_in_picture =
        job->Start(*picture, bitmap, alpha, mask_color, matrix, scaling, BeginDrawing(blend));
  }
  return job;
}

bool DriverAdapter::DrawUprightByDriver(const CJXQ_DIBSource& bitmap, PaintColor mask_color,
                                        const CJXQ_Matrix& matrix, ScaleOptions scaling, BlendType blend) {
  // The whole box is used, not its part inside the clip, as the image would otherwise be squeezed
  // into that part.
  const CJXQ_IntRect box = ImageBox(matrix);
  // Rows count downwards on the device, so an upright image has a negative d. Mirroring is
  // expressed by starting at the opposite edge with a negative size: a box from 10 to 30 is passed
  // as left 30 and width -20.
  const bool mirrors = matrix.a<0, is_upside_down = matrix.d> 0;
  return driver_->DrawStretchedBitmap(
      bitmap, mirrors ? box.right : box.left, is_upside_down ? box.bottom : box.top,
      mirrors ? -box.Width() : box.Width(), is_upside_down ? -box.Height() : box.Height(), mask_color,
      scaling, blend);
}

// ---- Text ----

bool DriverAdapter::DrawDeviceText(std::span<const PositionedGlyph> glyphs, float font_size,
                                   const CJXQ_Matrix& text_to_device, PaintColor color) {
  if (is_clip_wider_ || !CanPaint(color, BlendType::Normal)) return false;
  const bool is_drawn = driver_->DrawDeviceText(glyphs, font_size, text_to_device, color);
  // On a device that can't be read, the text has to be drawn again for the picture or the copy.
  // The flag makes Draw and StartTransformedBitmap leave the driver out meanwhile, so the device
  // doesn't get the text twice.
  is_text_drawn_ = is_drawn && !Can(render_cap::kReadsBack);
  return is_drawn;
}

}  // namespace pdf
