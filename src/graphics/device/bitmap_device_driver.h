#pragma once

#include <memory>
#include <span>
#include <vector>

#include "base/work_limits.h"
#include "graphics/bitmap/device_clip.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_rasterizer.h"

// Does a device's work on the pixels of a bitmap, and keeps its clip. CJXQ_RenderDevice describes the
// operations.
class CJXQ_BitmapDeviceDriver {
 public:
  CJXQ_BitmapDeviceDriver(CJXQ_DIBitmap& target, const pdf::DeviceOptions& options);

  CJXQ_DIBitmap& GetBitmap() const { return target_; }
  const pdf::DeviceOptions& options() const { return options_; }
  int GetDrawCount() const { return draw_count_; }
  void ResetDrawCount() { draw_count_ = 0; }

  void SaveState() { saved_clips_.push_back(clip_); }
  void RestoreState(bool keep_saved);
  const CJXQ_DeviceClip& clip() const { return clip_; }
  void ClipToRect(const CJXQ_IntRect& rect) { clip_.IntersectRect(rect); }
  bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::FillMode mode);
  bool ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                         const CJXQ_StrokeStyleData& style);

  bool FillPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::PaintColor color,
                pdf::FillMode mode, BlendType blend);
  bool StrokePath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData& style,
                  pdf::PaintColor color, pdf::FillMode mode, BlendType blend);
  bool FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend);

  bool ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top, bool with_backdrop) const;
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color,
                  BlendType blend);
  bool DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color, BlendType blend);
  bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                           pdf::PaintColor mask_color, pdf::ScaleOptions scaling, BlendType blend);
  std::shared_ptr<CJXQ_DIBDrawJob> StartTransformedBitmap(const CJXQ_DIBSource& bitmap, uint8_t alpha,
                                                          pdf::PaintColor mask_color,
                                                          const CJXQ_Matrix& matrix,
                                                          pdf::ScaleOptions scaling, BlendType blend);

  base::WorkBudget* budget = nullptr;

 private:
  bool Spend(int64_t work) { return !budget || budget->Spend(work); }
  void Charge(int64_t work) {
    if (budget) budget->Charge(work);
  }
  // Counts a drawing operation and says how it is composed.
  pdf::CompositeOptions BeginDrawing(BlendType blend);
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
