/*
 * Passes drawing calls on to a bitmap driver and checks them on the way with gtest expectations.
 * The capability bits given to the constructor are both what GetDeviceCaps answers and what Can
 * tests, so caller and checks go by the same value. A failed expectation does not stop the call:
 * it is still drawn, and the result of the bitmap driver is returned.
 */
#pragma once

// A driver as an application would write it, over a bitmap. It can do no more than its capabilities say, and
// fails the test that asks for more.

#include <gtest/gtest.h>

#include "graphics/device/bitmap_device_driver.h"
#include "graphics/raster/path_data.h"

namespace test {

class PlainDriver : public IJXQ_RenderDeviceDriver {
 public:
  // Counts what has reached the driver as it was, and what it got as a part of a picture.
  struct Calls {
    // Counted before the checks and the drawing, so calls that fail are included.
    int paths = 0, bitmaps = 0, texts = 0, hairlines = 0;
  };

  PlainDriver(CJXQ_DIBitmap& surface, int render_caps, Calls& calls, int device_class = pdf::kDisplayDevice)
      : surface_(surface, {}), render_caps_(render_caps), calls_(calls), class_(device_class) {}

  int GetDeviceCaps(pdf::DeviceCap cap) const override {
    // Only the class and the rendering capabilities are replaced; all else is answered by the
    // bitmap driver.
    if (cap == pdf::DeviceCap::Class) return class_;
    return cap == pdf::DeviceCap::Rendering ? render_caps_ : surface_.GetDeviceCaps(cap);
  }

  void SaveState() override { surface_.SaveState(); }
  void RestoreState(bool keep_saved) override { surface_.RestoreState(keep_saved); }
  bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::FillMode mode) override {
    // Without soft clips, only a path that is still a rectangle after the matrix gets through. Any
    // other returns false and leaves the clip as it was, without failing the test, so the caller
    // has to clip in another way.
    return (Can(pdf::render_cap::kSoftClips) || path.IsRectTransformed(matrix)) &&
           surface_.ClipToFilledPath(path, matrix, mode);
  }

  bool DrawPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData* style,
                pdf::PaintColor fill_color, pdf::PaintColor stroke_color, pdf::FillMode mode,
                BlendType blend) override {
    ++calls_.paths;
    // A style together with a fill rule asks for fill and stroke in one step, which takes the
    // group capability. A null matrix stands for the identity here.
    if (style && mode.rule != pdf::FillRule::None) {
      EXPECT_TRUE(Can(pdf::render_cap::kGroups));
      return surface_.FillAndStroke(path, matrix ? *matrix : CJXQ_Matrix(), *style, fill_color, stroke_color,
                                    mode, blend);
    }
    // From here on only one of the two colors is painted, so only its alpha counts: a faint fill
    // color does not matter to a mere stroke.
    const pdf::PaintColor color = style ? stroke_color : fill_color;
    EXPECT_TRUE(color.alpha == 255 || Can(pdf::render_cap::kAlphaPaths));
    EXPECT_TRUE(blend == BlendType::Normal || Can(pdf::render_cap::kBlendModes));
    return style ? surface_.StrokePath(path, matrix, *style, color, mode, blend)
                 : surface_.FillPath(path, matrix, color, mode, blend);
  }
  bool GetZeroAreaAdjust() const override { return true; }

  bool ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top) override {
    EXPECT_TRUE(Can(pdf::render_cap::kReadsBack));
    return surface_.ReadBitmap(bitmap, left, top, false);
  }
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color,
                  BlendType blend) override {
    Expect(bitmap, blend);
    return surface_.DrawBitmap(bitmap, left, top, mask_color, blend);
  }
  bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                           pdf::PaintColor mask_color, pdf::ScaleOptions options, BlendType blend) override {
    Expect(bitmap, blend);
    return surface_.DrawStretchedBitmap(bitmap, left, top, width, height, mask_color, options, blend);
  }

 protected:
  // True only if all bits of `caps` are present, so a combination of two needs both.
  bool Can(int caps) const { return (render_caps_ & caps) == caps; }
  void Expect(const CJXQ_DIBSource& bitmap, BlendType blend) {
    ++calls_.bitmaps;
    // A mask with one bit per pixel either paints or does not, and needs no alpha. One with more
    // bits has partial coverage and counts as transparent.
    const bool is_opaque = bitmap.IsMask() ? bitmap.bits_per_pixel() == 1 : !bitmap.HasAlpha();
    EXPECT_TRUE(is_opaque || Can(pdf::render_cap::kAlphaBitmaps));
    EXPECT_TRUE(blend == BlendType::Normal || Can(pdf::render_cap::kBlendModes));
  }

  CJXQ_BitmapDeviceDriver surface_;
  const int render_caps_;
  // Belongs to the creator of the driver and must outlive it; the counts can still be read once
  // the driver is gone.
  Calls& calls_;
  const int class_;
};

}  // namespace test
