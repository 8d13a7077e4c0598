#pragma once

#include <memory>
#include <span>
#include <vector>

#include "base/work_limits.h"
#include "graphics/bitmap/device_clip.h"
#include "graphics/device/render_device.h"
#include "graphics/device/render_device_driver.h"
#include "graphics/raster/path_rasterizer.h"

namespace pdf {

// No pixel outside is touched by the stroke.
CJXQ_IntRect StrokeReach(const CJXQ_PathData& path, const CJXQ_Matrix& matrix,
                         const CJXQ_StrokeStyleData& style);
CJXQ_PathData PathOfLine(CJXQ_PointF from, CJXQ_PointF to);

}  // namespace pdf

// Does a device's work on the pixels of a bitmap, and keeps its clip. CJXQ_RenderDevice describes the
// operations. They are virtual for pdf::DriverAdapter, which lets a driver of the application draw.
class CJXQ_BitmapDeviceDriver {
 public:
  CJXQ_BitmapDeviceDriver(CJXQ_DIBitmap& target, const pdf::DeviceOptions& options);
  virtual ~CJXQ_BitmapDeviceDriver() = default;

  CJXQ_DIBitmap& GetBitmap() const { return target_; }
  const pdf::DeviceOptions& options() const { return options_; }
  virtual int GetDeviceCaps(pdf::DeviceCap cap) const;
  virtual CJXQ_Matrix GetDeviceMatrix() const { return {}; }
  virtual void* GetPlatformData() const { return options_.platform_data; }
  virtual int GetDrawCount() const { return draw_count_; }
  virtual void ResetDrawCount() { draw_count_ = 0; }

  virtual void SaveState() { saved_clips_.push_back(clip_); }
  virtual void RestoreState(bool keep_saved);
  const CJXQ_DeviceClip& clip() const { return clip_; }
  virtual void ClipToRect(const CJXQ_IntRect& rect) { clip_.IntersectRect(rect); }
  virtual bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::FillMode mode);
  virtual bool ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                 const CJXQ_StrokeStyleData& style);

  virtual bool FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::PaintColor color,
                        pdf::FillMode mode, BlendType blend);
  virtual bool StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                          const CJXQ_StrokeStyleData& style, pdf::PaintColor color, pdf::FillMode mode,
                          BlendType blend);
  // Fills and strokes as a group, in which a transparent stroke replaces the fill beneath it.
  virtual bool FillAndStroke(const CJXQ_PathData& path, const CJXQ_Matrix& matrix,
                             const CJXQ_StrokeStyleData& style, pdf::PaintColor fill_color,
                             pdf::PaintColor stroke_color, pdf::FillMode mode, BlendType blend);
  virtual bool DrawHairline(CJXQ_PointF from, CJXQ_PointF to, pdf::PaintColor color, pdf::FillMode mode,
                            BlendType blend);
  virtual bool FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend);

  virtual bool ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const;
  virtual bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color,
                          BlendType blend);
  virtual bool DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color, BlendType blend);
  virtual bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                                   pdf::PaintColor mask_color, pdf::ScaleOptions scaling, BlendType blend);
  virtual std::shared_ptr<CJXQ_DIBDrawJob> StartTransformedBitmap(const CJXQ_DIBSource& bitmap, uint8_t alpha,
                                                                  pdf::PaintColor mask_color,
                                                                  const CJXQ_Matrix& matrix,
                                                                  pdf::ScaleOptions scaling, BlendType blend);

  virtual bool GetZeroAreaAdjust() const { return true; }

  // Returns whether the device has drawn the text by means of its own. If it LacksDeviceText all the same,
  // the text must be drawn once more, in the usual way, before EndDeviceText: only the bitmap gets that.
  virtual bool DrawDeviceText(std::span<const pdf::PositionedGlyph> /*glyphs*/, float /*font_size*/,
                              const CJXQ_Matrix& /*text_to_device*/, pdf::PaintColor /*color*/) {
    return false;
  }
  virtual bool LacksDeviceText() const { return false; }
  virtual void EndDeviceText() {}

  base::WorkBudget* budget = nullptr;

 protected:
  // Counts a drawing operation and says how it is composed.
  pdf::CompositeOptions BeginDrawing(BlendType blend);
  // The part of such a group that lies in `box`. Null for lack of memory.
  std::unique_ptr<CJXQ_DIBitmap> PaintGroup(const CJXQ_IntRect& box, const CJXQ_PathData& path,
                                            CJXQ_Matrix matrix, const CJXQ_StrokeStyleData& style,
                                            pdf::PaintColor fill_color, pdf::PaintColor stroke_color,
                                            pdf::FillMode mode) const;

 private:
  bool Spend(int64_t work) { return !budget || budget->Spend(work); }
  void Charge(int64_t work) {
    if (budget) budget->Charge(work);
  }
  // `rasterize(box)` returns the converter with what the path covers in the box. It is asked for the clip's
  // box, and for bands of it if that is too much at once; `use` gets each.
  template <class Rasterize, class Use>
  void ConvertInBands(const CJXQ_IntRect& box, Rasterize rasterize, Use use);
  // With a backdrop, replaces what was drawn on top of it.
  template <class Rasterize>
  bool Render(Rasterize rasterize, pdf::FillMode mode, pdf::PaintColor color, BlendType blend,
              const CJXQ_DIBitmap* backdrop = nullptr);
  template <class Rasterize>
  bool ClipTo(Rasterize rasterize, pdf::FillMode mode);

  CJXQ_DIBitmap& target_;
  const pdf::DeviceOptions options_;
  const pdf::ThinLines thin_lines_;
  CJXQ_DeviceClip clip_;
  std::vector<CJXQ_DeviceClip> saved_clips_;
  pdf::PathRasterizer rasterizer_;
  int draw_count_ = 0;
};
