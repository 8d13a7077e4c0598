/*
 * Creates, moves and fills bitmaps in memory, and clips transfers to them. pixels_ is what drawing
 * goes through, whether the block is owned or borrowed; owned_pixels_ only decides who frees it.
 * Create starts by emptying the bitmap and empties it again on a late failure, so a failed call
 * leaves no pixels. Moves and Copy both end in TakeOver, which leaves the other bitmap empty.
 */
#include "graphics/bitmap/bitmap.h"

#include <algorithm>
#include <utility>

#include "base/huge_pages.h"
#include "base/limits.h"
#include "graphics/bitmap/device_clip.h"
#include "graphics/bitmap/row_kernels.h"
#include "graphics/bitmap/vectors.h"

namespace {

// Keeps the bytes of a row countable by an int even when its pixels are widened to four each.
constexpr int kMaxWidth = 1 << 28;

// Narrows one axis of a transfer to the source's length and to the target's range.
bool OverlapAxis(int& dest, int& source, int& length, int source_length, int dest_begin, int dest_end) {
  // Offsets are counted from the start of the transfer, in 64 bits so that extreme coordinates
  // cannot overflow. With dest -5, source 2, length 20, a source of 10 and a target from 0 to 100,
  // skipped is 5 and end is 8, which leaves dest 0, source 7 and length 3.
  const int64_t skipped = std::max({int64_t{0}, -int64_t{source}, int64_t{dest_begin} - dest});
  const int64_t end = std::min({int64_t{length}, int64_t{source_length} - source, int64_t{dest_end} - dest});
  // This also catches a zero or negative length, and leaves the arguments as they were.
  if (skipped >= end) return false;
  dest = static_cast<int>(dest + skipped);
  source = static_cast<int>(source + skipped);
  length = static_cast<int>(end - skipped);
  return true;
}

}  // namespace

CJXQ_DIBitmap& CJXQ_DIBitmap::operator=(CJXQ_DIBitmap&& other) noexcept {
  TakeOver(other);
  return *this;
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBitmap::Make(int width, int height, DIBFormat format) {
  auto bitmap = std::make_unique<CJXQ_DIBitmap>();
  if (!bitmap->Create(width, height, format)) return nullptr;
  return bitmap;
}

bool CJXQ_DIBitmap::Create(int width, int height, DIBFormat format, base::MutableByteSpan buffer,
                           size_t pitch) {
  *this = {};
  if (width <= 0 || width > kMaxWidth || height <= 0 || pdf::BitsPerPixel(format) == 0) return false;
  if (pitch == 0) pitch = pdf::RowPitch(format, width);
  const size_t room = buffer.empty() ? base::limits::kMaxBitmapBytes : buffer.size();
  // Dividing avoids an overflow of pitch * height: 100 bytes for 3 rows allow a pitch of up to 33.
  if (pitch < pdf::RowBytes(format, width) || pitch > room / height) return false;

  // Large blocks from calloc cost nothing until they are touched.
  if (buffer.empty()) owned_pixels_.reset(static_cast<uint8_t*>(std::calloc(height, pitch)));
  if (owned_pixels_) base::AdviseHugePages({owned_pixels_.get(), height * pitch});
  pixels_ = buffer.empty() ? owned_pixels_.get() : buffer.data();
  // SetLayout sets the usual pitch, so the chosen one has to be stored after it.
  SetLayout(width, height, format);
  pitch_ = pitch;
  if (!pixels_ || (pdf::HasAlphaPlane(format) && !BuildAlphaMask())) *this = {};
  return HasBuffer();
}

bool CJXQ_DIBitmap::Copy(const CJXQ_DIBSource& source) {
  if (HasBuffer()) return false;
  if (const auto clone = source.Clone()) TakeOver(*clone);
  return HasBuffer();
}

void CJXQ_DIBitmap::TakeOver(CJXQ_DIBitmap& other) {
  // Without this check, a bitmap moved onto itself would lose its pixels and its size.
  if (&other == this) return;
  CJXQ_DIBSource::operator=(std::move(other));
  // Only the base has been moved. NOLINTNEXTLINE(bugprone-use-after-move)
  pixels_ = std::exchange(other.pixels_, nullptr);
  owned_pixels_ = std::move(other.owned_pixels_);
  // The other bitmap must report no rows now that its pixels_ is null.
  other.SetLayout(0, 0, DIB_Invalid);
}

void CJXQ_DIBitmap::Clear(pdf::Argb color) {
  const auto fill = [&](int byte) { std::memset(pixels_, byte, pitch_ * height_); };
  switch (format_) {
    case DIB_Pal1:
      // A colour missing from the palette gives an empty optional, which also differs from 0, so
      // it sets every bit just as entry 1 does.
      return fill(FindPalette(color) != 0 ? 0xFF : 0);
    case DIB_Pal8:
    case DIB_Pal8A:
      return fill(FindPalette(color).value_or(0xFF));
    case DIB_Mask1:
      return fill(pdf::AlphaOf(color) != 0 ? 0xFF : 0);
    case DIB_Mask8:
      return fill(pdf::AlphaOf(color));
    case DIB_Rgb24:
    case DIB_Rgb24A:
      for (int x = 0; x < width_; ++x) std::memcpy(pixels_ + 3 * x, &color, 3);
      // The first row serves as the pattern for the rest, padding included.
      for (int y = 1; y < height_; ++y) std::memcpy(RowAt(y), pixels_, pitch_);
      return;
    case DIB_Rgb32:
    case DIB_Argb32:
      // Four equal bytes, as in 0xFFFFFFFF, can be filled bytewise; opaque black, 0xFF000000,
      // cannot.
      if (color == pdf::BlueOf(color) * 0x01010101U) return fill(pdf::BlueOf(color));
      for (int y = 0; y < height_; ++y) pdf::FillWords(RowAt(y), color, width_);
      return;
    default:
      return;
  }
}

void CJXQ_DIBitmap::SetPixel(int x, int y, pdf::Argb color) {
  if (!bounds().Contains(x, y)) return;
  uint8_t* pixel = RowAt(y) + x * bytes_per_pixel();
  switch (format_) {
    case DIB_Pal1:
      // Any colour other than entry 1 clears the bit and so selects entry 0.
      return pdf::SetBitAt(RowAt(y), x, color == GetPaletteArgb(1));
    case DIB_Mask1:
      return pdf::SetBitAt(RowAt(y), x, pdf::AlphaOf(color) != 0);
    // Without a palette the index is the grey level; with one, a colour that it lacks becomes
    // index 0.
    case DIB_Pal8:
    case DIB_Pal8A:
      *pixel = palette_.empty() ? pdf::GrayOf(color) : FindPalette(color).value_or(0);
      return;
    case DIB_Mask8:
      *pixel = pdf::AlphaOf(color);
      return;
    case DIB_Rgb24:
    case DIB_Rgb32:
      // Byte c of the pixel is mixed with bits 8 * c and up of the colour, so c = 2 takes 0xFF
      // from 0x80FF0000, at alpha 0x80. The fourth byte of DIB_Rgb32 stays as it is.
      for (int c = 0; c < 3; ++c)
        pixel[c] = pdf::Mix<int>(pixel[c], color >> 8 * c & 0xFF, pdf::AlphaOf(color));
      return;
    case DIB_Rgb24A:
    case DIB_Argb32:
      // On DIB_Rgb24A this copies just the three colour bytes; the alpha plane is not touched.
      std::memcpy(pixel, &color, bytes_per_pixel());
      return;
    default:
      return;
  }
}

std::optional<pdf::Transfer> CJXQ_DIBitmap::GetOverlapRect(const pdf::Transfer& transfer, int source_width,
                                                           int source_height,
                                                           const CJXQ_DeviceClip* clip) const {
  const CJXQ_IntRect box = clip ? bounds().Intersected(clip->box()) : bounds();
  pdf::Transfer rest = transfer;
  // The horizontal axis may already be narrowed when the vertical one turns out empty, which is
  // why this works on a copy.
  if (!OverlapAxis(rest.dest_left, rest.source_left, rest.width, source_width, box.left, box.right) ||
      !OverlapAxis(rest.dest_top, rest.source_top, rest.height, source_height, box.top, box.bottom)) {
    return std::nullopt;
  }
  return rest;
}
