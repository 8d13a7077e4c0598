#pragma once

// What an application implements to have pages, notes and fields drawn on a device of its own: a printer, a
// recorder, a graphics card. It may refuse whatever it likes: CJXQ_RenderDevice then draws that in memory,
// and hands over the part that has changed as an opaque bitmap.
//
// Coordinates are pixels, y runs downwards. Wherever a matrix is passed by pointer, null stands for the
// identity. Drawing returns false if the driver does not do it, and has drawn nothing then.

#include <memory>
#include <optional>
#include <span>

#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/device/fill_mode.h"
#include "graphics/raster/fwd.h"
#include "pdf/render/text/fwd.h"

namespace pdf {

// The numbers are part of the interface, as are those of the bits below.
enum class DeviceCap : int {
  Class = 1,  // kDisplayDevice, kPrinterDevice or any other number
  Width = 2,
  Height = 3,
  BitsPerPixel = 4,
  // In millimetres. With them, a fine device that can't be read takes much less memory: what shows is then
  // remembered at 300 dots per inch, and used where something must shine through.
  PhysicalWidth = 5,
  PhysicalHeight = 6,
  Rendering = 7,  // the bits of render_cap
  DriverSpecific = 8,
};

constexpr int kDisplayDevice = 1;
constexpr int kPrinterDevice = 2;

namespace render_cap {

constexpr int kReadsBack = 0x1;      // ReadBitmap gives what the device shows
constexpr int kAlphaPaths = 0x10;    // colours of paths may be transparent
constexpr int kAlphaBitmaps = 0x20;  // bitmaps may be transparent, and masks have 256 levels
constexpr int kAlphaTarget = 0x40;   // the device itself can stay transparent
constexpr int kBlendModes = 0x80;    // all of BlendType
constexpr int kSoftClips = 0x100;    // clips are smooth, those to the outlines of text too
constexpr int kCmykTarget = 0x200;
constexpr int kOneBitTarget = 0x400;
constexpr int kMaskTarget = 0x800;
constexpr int kGroups = 0x2000;  // a transparent stroke can replace the fill beneath it: see DrawPath

}  // namespace render_cap

}  // namespace pdf

class IJXQ_RenderDeviceDriver {
 public:
  virtual ~IJXQ_RenderDeviceDriver() = default;

  virtual int GetDeviceCaps(pdf::DeviceCap cap) const = 0;  // 0 for one that is not known
  // How many pixels of a bitmap the device has for each of its units. Only the scale is read.
  virtual CJXQ_Matrix GetDeviceMatrix() const { return {}; }
  // Something of the application's own. A device that has it gets small text in black and without grey
  // levels.
  virtual void* GetPlatformData() const { return nullptr; }
  virtual int GetDrawCount() const { return 0; }
  virtual void ResetDrawCount() {}

  // The state is the clip. With `keep_saved` it can be restored again.
  virtual void SaveState() = 0;
  virtual void RestoreState(bool keep_saved) = 0;
  // Returns nothing if the whole device can be drawn on.
  virtual std::optional<CJXQ_IntRect> GetClipBox() const { return std::nullopt; }
  // Both only ever narrow the clip. Edges may be hard.
  virtual bool ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, pdf::FillMode mode) = 0;
  virtual bool ClipToStrokedPath(const CJXQ_PathData& /*path*/, const CJXQ_Matrix* /*matrix*/,
                                 const CJXQ_StrokeStyleData& /*style*/) {
    return false;
  }

  // Fills if the mode has a rule, or else strokes in the style. With kGroups it may be asked for both at
  // once.
  virtual bool DrawPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                        const CJXQ_StrokeStyleData* style, pdf::PaintColor fill_color,
                        pdf::PaintColor stroke_color, pdf::FillMode mode, BlendType blend) = 0;
  // Draws the thinnest line that can be seen, always opaque. Without it, that is drawn as a path.
  virtual bool DrawHairline(CJXQ_PointF /*from*/, CJXQ_PointF /*to*/, pdf::PaintColor /*color*/,
                            BlendType /*blend*/) {
    return false;
  }
  // Without it, rectangles are drawn as paths.
  virtual bool FillRect(const CJXQ_IntRect& /*rect*/, pdf::PaintColor /*color*/, BlendType /*blend*/) {
    return false;
  }
  // Whether lines that stand in for fills without area are to be put on the centres of pixels.
  virtual bool GetZeroAreaAdjust() const { return false; }

  // Fills `bitmap` with what shows at (left, top).
  virtual bool ReadBitmap(CJXQ_DIBitmap& /*bitmap*/, int /*left*/, int /*top*/) { return false; }

  // Masks are painted in `mask_color`; other bitmaps ignore it.
  virtual bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor mask_color,
                          BlendType blend) = 0;
  // Negative sizes mirror: the bitmap then reaches to the left of `left`, or above `top`.
  virtual bool DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width, int height,
                                   pdf::PaintColor mask_color, pdf::ScaleOptions options,
                                   BlendType blend) = 0;
  // Draws a bitmap as the unit square under the matrix. If work remains, `job` gets what Continue and Cancel
  // are to be called with; the bitmap lives as long.
  virtual bool StartTransformedBitmap(const CJXQ_DIBSource& /*bitmap*/, uint8_t /*alpha*/,
                                      pdf::PaintColor /*mask_color*/, const CJXQ_Matrix& /*matrix*/,
                                      pdf::ScaleOptions /*options*/, BlendType /*blend*/, void*& /*job*/) {
    return false;
  }
  virtual bool ContinueTransformedBitmap(void* /*job*/, IJXQ_Pause* /*pause*/) { return false; }
  virtual void CancelTransformedBitmap(void* /*job*/) {}

  // For drivers that have a way of their own for text. See pdf/render/text/device_text.h.
  virtual bool DrawDeviceText(std::span<const pdf::PositionedGlyph> /*glyphs*/, float /*font_size*/,
                              const CJXQ_Matrix& /*text_to_device*/, pdf::PaintColor /*color*/) {
    return false;
  }
};
