#pragma once

#include <memory>
#include <vector>

#include "graphics/device/bitmap_device_driver.h"
#include "graphics/device/render_device_driver.h"

namespace pdf {

// The base of DriverAdapter that must exist before its other one.
struct DevicePicture {
  std::unique_ptr<CJXQ_DIBitmap> picture;
};

// Draws with a driver of the application as far as that can and will, and the rest in a picture of the
// device.
//
// The driver gets each part of the picture that has changed, as an opaque bitmap. One that can be read is
// asked first for what it shows there. For one that can't, the picture follows all that is drawn; it begins
// white, like paper. That of a fine printer would be huge: there a coarser copy follows, and the picture
// takes memory only while a part of it is drawn. The picture is in RGB; only for a press that can be read,
// inks are mixed as inks.
class DriverAdapter final : private DevicePicture, public CJXQ_BitmapDeviceDriver {
 public:
  // Returns null if the device has no size, or there is no memory for its picture.
  static std::unique_ptr<DriverAdapter> Make(std::unique_ptr<IJXQ_RenderDeviceDriver> driver);
  ~DriverAdapter() override;

  int GetDeviceCaps(DeviceCap cap) const override { return driver_->GetDeviceCaps(cap); }
  CJXQ_Matrix GetDeviceMatrix() const override { return driver_->GetDeviceMatrix(); }
  void* GetPlatformData() const override { return driver_->GetPlatformData(); }
  int GetDrawCount() const override { return driver_->GetDrawCount(); }
  void ResetDrawCount() override { driver_->ResetDrawCount(); }

  void SaveState() override;
  void RestoreState(bool keep_saved) override;
  void ClipToRect(const CJXQ_IntRect& rect) override;
  bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, FillMode mode) override;
  bool ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                         const CJXQ_StrokeStyleData& style) override;

  bool FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, PaintColor color, FillMode mode,
                BlendType blend) override;
  bool StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData& style,
                  PaintColor color, FillMode mode, BlendType blend) override;
  bool FillAndStroke(const CJXQ_PathData& path, const CJXQ_Matrix& matrix, const CJXQ_StrokeStyleData& style,
                     PaintColor fill_color, PaintColor stroke_color, FillMode mode, BlendType blend) override;
  bool DrawHairline(CJXQ_PointF from, CJXQ_PointF to, PaintColor color, FillMode mode,
                    BlendType blend) override;
  bool FillRect(const CJXQ_IntRect& rect, PaintColor color, BlendType blend) override;
  bool GetZeroAreaAdjust() const override { return driver_->GetZeroAreaAdjust(); }

  bool ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const override;
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, PaintColor mask_color,
                  BlendType blend) override;
  bool DrawMasks(std::span<const PlacedMask> masks, PaintColor color, BlendType blend) override;
  bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                           PaintColor mask_color, ScaleOptions scaling, BlendType blend) override;
  std::shared_ptr<CJXQ_DIBDrawJob> StartTransformedBitmap(const CJXQ_DIBSource& bitmap, uint8_t alpha,
                                                          PaintColor mask_color, const CJXQ_Matrix& matrix,
                                                          ScaleOptions scaling, BlendType blend) override;

  bool DrawDeviceText(std::span<const PositionedGlyph> glyphs, float font_size,
                      const CJXQ_Matrix& text_to_device, PaintColor color) override;
  bool LacksDeviceText() const override { return is_text_drawn_; }
  void EndDeviceText() override { is_text_drawn_ = false; }

 private:
  class ImageJob;
  class CoarseCopy;

  explicit DriverAdapter(std::unique_ptr<IJXQ_RenderDeviceDriver> driver,
                         std::unique_ptr<CJXQ_DIBitmap> picture, std::unique_ptr<CoarseCopy> copy);

  bool Can(int render_caps) const { return (render_caps_ & render_caps) == render_caps; }
  bool CanPaint(PaintColor color, BlendType blend) const;
  bool CanDraw(const CJXQ_DIBSource& bitmap, PaintColor mask_color, BlendType blend) const;

  // The format that the picture needs for it.
  DIBFormat FormatFor(bool in_inks) const;
  DIBFormat FormatFor(const CJXQ_DIBSource& bitmap, PaintColor mask_color) const;

  // `by_driver()` draws with the application's driver, `in_picture()` the same in memory; both say whether
  // they have. `in_copy(copy)` does it in the coarse copy, if there is one. The box holds all that changes.
  template <class ByDriver, class InPicture, class InCopy>
  bool Draw(CJXQ_IntRect box, DIBFormat format, bool is_simple, ByDriver by_driver, InPicture in_picture,
            InCopy in_copy);
  // `in_own_way()` is what the driver is asked for first.
  template <class InOwnWay>
  bool Stroke(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData& style,
              PaintColor color, FillMode mode, BlendType blend, InOwnWay in_own_way);
  // Draws in the picture, a band at a time, and gives the memory back.
  template <class InPicture>
  bool DrawInBands(const CJXQ_IntRect& box, InPicture in_picture);
  bool EmptyPicture(DIBFormat format);
  bool UpdatePicture(const CJXQ_IntRect& box);
  bool HandOver(const CJXQ_IntRect& box);
  bool DrawUprightByDriver(const CJXQ_DIBSource& bitmap, PaintColor mask_color, const CJXQ_Matrix& matrix,
                           ScaleOptions scaling, BlendType blend);
  bool PutBitmap(const CJXQ_DIBSource& bitmap, int left, int top, PaintColor mask_color, BlendType blend);

  const std::unique_ptr<IJXQ_RenderDeviceDriver> driver_;
  const int render_caps_;
  const CJXQ_IntRect drawable_;
  const std::unique_ptr<CoarseCopy> copy_;  // null for devices that can be read, or are coarse enough
  bool is_clip_wider_ = false;  // the driver's, than the one in force: then it must not draw by itself
  std::vector<bool> saved_is_clip_wider_;
  bool is_text_drawn_ = false;  // by the driver: only the picture lacks it
};

}  // namespace pdf
