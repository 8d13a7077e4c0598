#pragma once

// Pictures as rows of pixels: CJXQ_DIBSource hands rows out, CJXQ_DIBitmap holds them in memory.
// Wherever a clip is passed by pointer, null means everything.

#include <cassert>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "graphics/bitmap/blend_modes.h"
#include "graphics/bitmap/fwd.h"
#include "graphics/bitmap/pixel_format.h"

class IJXQ_Pause;

namespace pdf {

// Without any of these, pictures shrink by averaging and grow bilinearly, but by plain repetition
// from eight times their area on.
struct ScaleOptions {
  bool quick = false;  // picks pixels through DownSampleScanline
  bool bilinear = false;
  bool bicubic = false;
  bool no_smoothing = false;  // the nearest pixel, even when shrinking
  bool is_photo = false;      // it came as JPEG or JPEG 2000; for drivers that compress what they are given
};

// Columns [first, first + count) of a row that is scaled to `dest_width` by picking pixels.
struct RowSampling {
  int dest_bits_per_pixel = 0;
  int dest_width = 0;
  bool flip = false;
  int first = 0;
  int count = 0;
};

struct CompositeOptions {
  BlendType blend = BlendType::Normal;
  const CJXQ_DeviceClip* clip = nullptr;
  bool rgb_order = false;  // the target stores red first
  const ColorTransform* transform = nullptr;
};

// A rectangle that is carried from a source to a target.
struct Transfer {
  int dest_left = 0;
  int dest_top = 0;
  int width = 0;
  int height = 0;
  int source_left = 0;
  int source_top = 0;
};

// A bitmap and where it lies on the device.
struct PlacedBitmap {
  std::unique_ptr<CJXQ_DIBitmap> bitmap;
  int left = 0;
  int top = 0;
};

}  // namespace pdf

// Anything that hands out rows: a bitmap, an image that is being decoded, a filter over another source.
class CJXQ_DIBSource {
 public:
  virtual ~CJXQ_DIBSource();

  int width() const { return width_; }
  int height() const { return height_; }
  DIBFormat format() const { return format_; }
  size_t pitch() const { return pitch_; }
  int bits_per_pixel() const { return pdf::BitsPerPixel(format_); }
  int bytes_per_pixel() const { return pdf::BytesPerPixel(format_); }
  bool IsMask() const { return pdf::IsMask(format_); }
  bool HasAlpha() const { return pdf::HasAlpha(format_); }
  bool IsCmyk() const { return pdf::IsCmyk(format_); }
  CJXQ_IntRect bounds() const { return {0, 0, width_, height_}; }

  // All rows, if they lie in one buffer.
  virtual base::ByteSpan GetBuffer() const { return {}; }
  // Returns at least pdf::RowBytes(format, width) bytes, or none if the row cannot be had. They may be valid
  // only until the next call. Decoders are quickest when asked from top to bottom.
  virtual base::ByteSpan GetScanline(int row) const = 0;
  // Lets a decoder work its way to the row; true if it stopped to pause.
  virtual bool SkipToScanline(int /*row*/, IJXQ_Pause* /*pause*/) const { return false; }
  // Tells, once SkipToScanline has stopped, whether asking again can get any further.
  virtual bool CanResumeDecoding() const { return true; }
  // Writes 1-bit pixels as bytes of 0 or 255, palette entries as their 3 (CMYK: 4) bytes, others as they are.
  virtual void DownSampleScanline(int row, base::MutableByteSpan out, const pdf::RowSampling& sampling) const;
  // Tells a decoder that so many pixels will do. The source's size may shrink.
  virtual void SetDecodeSize(int /*width*/, int /*height*/) {}

  // Returns 0 for CMYK, and outside the row.
  pdf::Argb GetPixelInScanline(base::ByteSpan row, int x) const;

  // The palette is empty, or has 1 << bits_per_pixel entries. Without one, indices run from black to white.
  std::span<const uint32_t> palette() const { return palette_; }
  void BuildPalette();
  void SetPalette(std::span<const uint32_t> entries);
  void SetPaletteEntry(int index, uint32_t color);
  uint32_t GetPaletteArgb(int index) const;
  std::optional<int> FindPalette(uint32_t color) const;

  // The DIB_Mask8 that goes with formats that have an alpha plane.
  const CJXQ_DIBitmap* alpha_mask() const { return alpha_mask_.get(); }
  CJXQ_DIBitmap* alpha_mask() { return alpha_mask_.get(); }
  bool BuildAlphaMask();
  // Copies `clip` of the mask, which must have this source's size. Null makes it opaque.
  bool SetAlphaMask(const CJXQ_DIBSource* mask, const CJXQ_IntRect* clip = nullptr);

  // All of these return null when the result would be empty or too large, or a row is missing.
  std::unique_ptr<CJXQ_DIBitmap> Clone(const CJXQ_IntRect* clip = nullptr) const;
  std::unique_ptr<CJXQ_DIBitmap> CloneAlphaMask(const CJXQ_IntRect* clip = nullptr) const;
  std::unique_ptr<CJXQ_DIBitmap> CloneAsFormat(DIBFormat format, const CJXQ_IntRect* clip = nullptr,
                                               const pdf::ColorTransform* transform = nullptr) const;
  // A negative size mirrors. The clip counts in pixels of the result.
  std::unique_ptr<CJXQ_DIBitmap> StretchTo(int width, int height, pdf::ScaleOptions options = {},
                                           const CJXQ_IntRect* clip = nullptr) const;
  // Rows become columns; the flips and the clip apply to the result.
  std::unique_ptr<CJXQ_DIBitmap> SwapXY(bool flip_x, bool flip_y, const CJXQ_IntRect* clip = nullptr) const;
  // The picture as the unit square under the matrix; its first row lies at y = 1.
  pdf::PlacedBitmap TransformTo(const CJXQ_Matrix& matrix, pdf::ScaleOptions options = {},
                                const CJXQ_IntRect* clip = nullptr) const;
  // The same, with white corners that are as opaque as the picture's border.
  pdf::PlacedBitmap TransformToWithEdgeAlpha(const CJXQ_Matrix& matrix, pdf::ScaleOptions options = {},
                                             const CJXQ_IntRect* clip = nullptr) const;

 protected:
  CJXQ_DIBSource();
  CJXQ_DIBSource(CJXQ_DIBSource&&) noexcept;
  CJXQ_DIBSource& operator=(CJXQ_DIBSource&&) noexcept;

  // Sets size, format and the usual pitch.
  void SetLayout(int width, int height, DIBFormat format);

  int width_ = 0;
  int height_ = 0;
  DIBFormat format_ = DIB_Invalid;
  size_t pitch_ = 0;
  std::vector<uint32_t> palette_;
  std::unique_ptr<CJXQ_DIBitmap> alpha_mask_;
};

class CJXQ_DIBitmap final : public CJXQ_DIBSource {
 public:
  CJXQ_DIBitmap() = default;
  CJXQ_DIBitmap(CJXQ_DIBitmap&& other) noexcept { TakeOver(other); }
  CJXQ_DIBitmap& operator=(CJXQ_DIBitmap&& other) noexcept;

  // A created bitmap, or null.
  static std::unique_ptr<CJXQ_DIBitmap> Make(int width, int height, DIBFormat format);

  // Drops what the bitmap held. New pixels are zero and a new alpha plane is opaque; a given buffer is
  // borrowed as it is. Pitch 0 means pdf::RowPitch. Fails for empty sizes and beyond the size limit.
  bool Create(int width, int height, DIBFormat format, base::MutableByteSpan buffer = {}, size_t pitch = 0);
  // Copies the source into a bitmap that has no pixels yet.
  bool Copy(const CJXQ_DIBSource& source);
  void TakeOver(CJXQ_DIBitmap& other);

  bool HasBuffer() const { return pixels_ != nullptr; }
  base::ByteSpan GetBuffer() const override { return {pixels_, pitch_ * height_}; }
  base::MutableByteSpan GetWritableBuffer() { return {pixels_, pitch_ * height_}; }
  base::ByteSpan GetScanline(int row) const override {
    return row >= 0 && row < height_ ? base::ByteSpan(RowAt(row), pitch_) : base::ByteSpan();
  }
  base::MutableByteSpan GetWritableScanline(int row) { return {RowAt(row), pitch_}; }
  // These are for inner loops that have checked their bounds.
  const uint8_t* RowAt(int row) const {
    assert(row >= 0 && row < height_);
    return pixels_ + row * pitch_;
  }
  uint8_t* RowAt(int row) {
    assert(row >= 0 && row < height_);
    return pixels_ + row * pitch_;
  }

  // Leaves an alpha plane and CMYK pixels as they are.
  void Clear(pdf::Argb color);
  pdf::Argb GetPixel(int x, int y) const { return GetPixelInScanline(GetScanline(y), x); }
  // Blends by the colour's alpha on DIB_Rgb24 and DIB_Rgb32, and stores on the others.
  void SetPixel(int x, int y, pdf::Argb color);

  // Returns what is left of a transfer within the source, this bitmap and the clip's box.
  std::optional<pdf::Transfer> GetOverlapRect(const pdf::Transfer& transfer, int source_width,
                                              int source_height, const CJXQ_DeviceClip* clip = nullptr) const;

  // A failure changes nothing. `by_luminance` chooses the threshold for 1-bit targets, as the host's switch
  // does.
  bool ChangeFormat(DIBFormat format, const pdf::ColorTransform* transform = nullptr,
                    bool by_luminance = false);

  // These first change the format to one that has the channel, and scale sources of another size.
  bool LoadChannelConst(DIBChannel channel, uint8_t value);
  bool LoadChannelFrom(DIBChannel channel, const CJXQ_DIBSource& source, DIBChannel source_channel);
  bool MultiplyAlphaConst(uint8_t alpha);
  bool MultiplyAlphaMask(const CJXQ_DIBSource& mask);

  // Recolours by grey level; black for white with white for black means plain grey. The colours are
  // 0x00BBGGRR, or CMYK words for a CMYK bitmap.
  bool MapToColorRange(uint32_t for_white, uint32_t for_black);
  // Compares up to `samples` pixels along each axis, forgiving what the eye would.
  bool LooksSameAs(const CJXQ_DIBitmap& other, int samples) const;

  // These clip their rectangles; nothing left to do is a success.
  bool CopyRectFrom(int dest_left, int dest_top, int width, int height, const CJXQ_DIBSource& source,
                    int source_left, int source_top, const pdf::ColorTransform* transform = nullptr);
  bool CompositeBitmap(int dest_left, int dest_top, int width, int height, const CJXQ_DIBSource& source,
                       int source_left, int source_top, const pdf::CompositeOptions& options = {});
  bool CompositeMask(int dest_left, int dest_top, int width, int height, const CJXQ_DIBSource& mask,
                     pdf::PaintColor color, int source_left, int source_top,
                     const pdf::CompositeOptions& options = {});
  bool CompositeRect(int left, int top, int width, int height, pdf::PaintColor color,
                     const pdf::CompositeOptions& options = {});

 private:
  struct Free {
    void operator()(uint8_t* block) const { std::free(block); }
  };

  uint8_t* pixels_ = nullptr;
  std::unique_ptr<uint8_t, Free> owned_pixels_;  // null while the pixels are borrowed
};
