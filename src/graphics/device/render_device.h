#pragma once

// The surface that pages, annotations and editors draw on. Coordinates are pixels, y runs downwards.
// Wherever a matrix is passed by pointer, null stands for the identity. Drawing returns false if it failed.

#include <memory>
#include <span>

#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/device/fill_mode.h"
#include "graphics/device/fwd.h"
#include "graphics/raster/fwd.h"
#include "pdf/render/text/fwd.h"

struct CJXQPDF_RenderOptions;

namespace base {
class WorkBudget;
}

namespace pdf {

struct DeviceOptions {
  bool rgb_order = false;  // the bitmap stores red first
  // What lies under the transparency group that the device holds; of the device's size. Borrowed.
  const CJXQ_DIBitmap* backdrop = nullptr;
  bool strokes_replace = false;  // strokes are composed with the backdrop, not with what was drawn
  const ColorTransform* transform = nullptr;  // all colours and bitmaps that are drawn go through it
  int driver_specific = 0;                    // what the device tells of DeviceCap::DriverSpecific
  // With it thin lines are widened and, while the render switch is on, text is drawn in plain black.
  // Borrowed.
  void* platform_data = nullptr;
};

// A mask and the pixel where its top left corner goes.
struct PlacedMask {
  const CJXQ_DIBitmap* mask;
  int left;
  int top;
};

}  // namespace pdf

// Adds to its driver what needs no pixels: shortcuts for rectangles, hairlines for fills without area,
// a group for transparent strokes over their fills. Every device reads back, blends and clips softly: what a
// driver of the application can't do is done in memory.
class CJXQ_RenderDevice {
 public:
  CJXQ_RenderDevice();
  virtual ~CJXQ_RenderDevice();

  // Nothing below may be called before the device has its driver.
  void SetDeviceDriver(std::unique_ptr<CJXQ_BitmapDeviceDriver> driver);
  // Draws on the application's own device. Returns false, and changes nothing, if that has no size or is too
  // large to be pictured in memory.
  bool SetDeviceDriver(std::unique_ptr<IJXQ_RenderDeviceDriver> driver);

  int GetDeviceCaps(pdf::DeviceCap cap) const;
  CJXQ_Matrix GetDeviceMatrix() const;
  // What the application has given its driver, or its bitmap's device, as long as the engine context's render
  // switch is on.
  void* GetPlatformData() const;

  // With a driver of the application this is only a help in drawing: ReadBitmap tells what shows.
  CJXQ_DIBitmap& GetBitmap() const { return *bitmap_; }
  const CJXQ_DIBitmap* GetBackdrop() const;
  int width() const { return bitmap_->width(); }
  int height() const { return bitmap_->height(); }
  int bits_per_pixel() const;
  bool HasAlpha() const;
  bool IsMask() const { return bitmap_->IsMask(); }
  bool IsCmyk() const;
  bool CreateCompatibleBitmap(CJXQ_DIBitmap& bitmap, int width, int height) const;

  // Returns how many operations have reached the bitmap.
  int GetDrawCount() const;
  void ResetDrawCount();

  // Paths, clips, glyphs and blending are charged to the budget at about a unit for each nanosecond, and once
  // it is spent paths and glyphs are not drawn. Borrowed, may be null. Returns the one that it replaces.
  base::WorkBudget* ExchangeBudget(base::WorkBudget* budget);
  // Returns false once that is so: then what was to be drawn is lost, and the budget notes it.
  bool MayDraw();

  // The options of whoever draws; borrowed, may be null.
  const CJXQPDF_RenderOptions* render_options() const { return render_options_; }
  void set_render_options(const CJXQPDF_RenderOptions* options) { render_options_ = options; }

  // The state is the clip. With `keep_saved` it can be restored again.
  void SaveState();
  void RestoreState(bool keep_saved = false);
  const CJXQ_IntRect& GetClipBox() const;
  const CJXQ_DeviceClip& GetClip() const;
  void SetClipRect(const CJXQ_IntRect& rect);  // like the next two, it only ever narrows the clip
  bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::FillMode mode);
  bool ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                         const CJXQ_StrokeStyleData& style);

  // Fills if the mode has a rule, and strokes if there is a style.
  bool DrawPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData* style,
                pdf::PaintColor fill_color, pdf::PaintColor stroke_color, pdf::FillMode mode,
                BlendType blend = BlendType::Normal);
  bool DrawHairline(CJXQ_PointF from, CJXQ_PointF to, pdf::PaintColor color, pdf::FillMode mode = {},
                    BlendType blend = BlendType::Normal);
  bool FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend = BlendType::Normal);
  bool SetPixel(int x, int y, pdf::PaintColor color);

  // Fills `bitmap` with what shows at (left, top): the device over its backdrop.
  bool ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top) const;

  // Masks are painted in `mask_color`; other bitmaps ignore it. Negative sizes mirror.
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color = {},
                  BlendType blend = BlendType::Normal);
  bool DrawBitmapWithBlend(const CJXQ_DIBSource& bitmap, int left, int top,
                           BlendType blend = BlendType::Normal);
  bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                           pdf::PaintColor mask_color = {}, pdf::ScaleOptions options = {},
                           BlendType blend = BlendType::Normal);
  // Draws many small masks in one colour, such as the glyphs of a text: the quickest way to draw them.
  bool DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color,
                 BlendType blend = BlendType::Normal);

  // Draws text from cached images where it is small, and else as outlines. Both are defined in
  // pdf/render/text.
  bool DrawNormalText(std::span<const pdf::PositionedGlyph> glyphs, float font_size,
                      const CJXQ_Matrix& text_to_device, pdf::PaintColor color,
                      const pdf::TextSmoothing& smoothing);
  bool DrawTextPath(std::span<const pdf::PositionedGlyph> glyphs, float font_size,
                    const CJXQ_Matrix& text_to_user, const CJXQ_Matrix& user_to_device,
                    const pdf::GlyphPaint& paint);

  // Draws a bitmap as the unit square under the matrix. Returns the job if work remains: continue it
  // until that returns false, or cancel it. The bitmap must live as long.
  std::shared_ptr<CJXQ_DIBDrawJob> StartTransformedBitmap(const CJXQ_DIBSource& bitmap, uint8_t alpha,
                                                          pdf::PaintColor mask_color,
                                                          const CJXQ_Matrix& matrix,
                                                          pdf::ScaleOptions options = {},
                                                          BlendType blend = BlendType::Normal);
  bool ContinueTransformedBitmap(CJXQ_DIBDrawJob& job, IJXQ_Pause* pause);

 private:
  std::unique_ptr<CJXQ_BitmapDeviceDriver> driver_;
  CJXQ_DIBitmap* bitmap_ = nullptr;
  const CJXQPDF_RenderOptions* render_options_ = nullptr;
};

// A device over a bitmap in memory.
class CJXQ_GeDevice final : public CJXQ_RenderDevice {
 public:
  // The bitmap must outlive the device. False if it is null.
  bool Attach(CJXQ_DIBitmap* bitmap, const pdf::DeviceOptions& options = {});
  // Gives the device a bitmap of its own, all zeros.
  bool Create(int width, int height, DIBFormat format, const pdf::DeviceOptions& options = {});

 private:
  std::unique_ptr<CJXQ_DIBitmap> owned_bitmap_;
};
