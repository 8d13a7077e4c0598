// What every source can do with nothing but its rows: palettes, alpha planes, copies.

#include <algorithm>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/row_kernels.h"
#include "graphics/bitmap/vectors.h"

namespace {

// A null clip means the whole source. The result may be empty, so callers rely on
// CJXQ_DIBitmap::Make to refuse it.
CJXQ_IntRect Clipped(const CJXQ_DIBSource& source, const CJXQ_IntRect* clip) {
  return clip ? source.bounds().Intersected(*clip) : source.bounds();
}

}  // namespace

// These are defined here because alpha_mask_ owns a CJXQ_DIBitmap, which must be a complete type
// wherever it can be destroyed.
CJXQ_DIBSource::CJXQ_DIBSource() = default;
CJXQ_DIBSource::CJXQ_DIBSource(CJXQ_DIBSource&&) noexcept = default;
CJXQ_DIBSource& CJXQ_DIBSource::operator=(CJXQ_DIBSource&&) noexcept = default;
CJXQ_DIBSource::~CJXQ_DIBSource() = default;

void CJXQ_DIBSource::SetLayout(int width, int height, DIBFormat format) {
  width_ = width;
  height_ = height;
  format_ = format;
  pitch_ = pdf::RowPitch(format, width);
}

// Picks the nearest source pixel for each wanted column, without averaging. Single bits come out
// as bytes of 0 or 255, and palette indices as three colour bytes or four inks. `out` may be too
// short, in which case fewer pixels are written; a missing row leaves it untouched.
void CJXQ_DIBSource::DownSampleScanline(int row, base::MutableByteSpan out,
                                        const pdf::RowSampling& sampling) const {
  const base::ByteSpan pixels = GetScanline(row);
  if (pixels.empty() || sampling.dest_width <= 0 || sampling.first < 0 || sampling.count <= 0) return;
  const bool looks_up = bits_per_pixel() == 8 && !palette_.empty();
  const size_t bytes = looks_up ? (IsCmyk() ? 4 : 3) : std::max(bytes_per_pixel(), 1);
  const size_t count = std::min<size_t>(sampling.count, out.size() / bytes);
  for (size_t i = 0; i < count; ++i) {
    // With 10 source columns and a dest_width of 5, column 1 reads source column 2, or column 7
    // when flipped. The remainder wraps columns at or beyond dest_width back into the row.
    size_t x = (sampling.first + i) * width_ / sampling.dest_width % width_;
    if (sampling.flip) x = width_ - 1 - x;
    if (bits_per_pixel() == 1) {
      out[i] = pdf::BitAt(pixels.data(), x) ? 255 : 0;
    } else if (looks_up) {
      // Ink words have their first ink in the top byte, but it comes first in memory, hence the
      // swap. Other entries lie as blue, green, red, and copying three bytes drops their alpha.
      const uint32_t entry = IsCmyk() ? __builtin_bswap32(palette_[pixels[x]]) : palette_[pixels[x]];
      std::memcpy(&out[i * bytes], &entry, bytes);
    } else {
      for (size_t c = 0; c < bytes; ++c) out[i * bytes + c] = pixels[x * bytes + c];
    }
  }
}

pdf::Argb CJXQ_DIBSource::GetPixelInScanline(base::ByteSpan row, int x) const {
  // Pixels outside the bitmap, or beyond the end of a short or empty row, read as transparent
  // black.
  if (x < 0 || x >= width_ || row.size() < pdf::RowBytes(format_, x + 1)) return 0;
  const uint8_t* pixel = row.data() + static_cast<size_t>(x) * bytes_per_pixel();
  switch (format_) {
    case DIB_Pal1:
      return GetPaletteArgb(pdf::BitAt(row.data(), x));
    case DIB_Pal8:
    case DIB_Pal8A:
      return GetPaletteArgb(*pixel);
    case DIB_Mask1:
      return pdf::BitAt(row.data(), x) ? pdf::kOpaqueBlack : 0;
    case DIB_Mask8:
      // A mask has coverage but no colour, so it reads as black with that alpha.
      return pdf::WithAlpha(0, *pixel);
    case DIB_Rgb24:
    case DIB_Rgb24A:
    case DIB_Rgb32:
      return pdf::MakeArgb(255, pixel[2], pixel[1], pixel[0]);
    case DIB_Argb32:
      return pdf::Load(pixel);
    default:
      return 0;
  }
}

// Turns the implied palette into a real one. The entries are gathered in a separate vector because
// GetPaletteArgb reads palette_ once it has entries, and would return zeros from one that was
// sized but not yet filled.
void CJXQ_DIBSource::BuildPalette() {
  if (!palette_.empty() || bits_per_pixel() > 8) return;
  std::vector<uint32_t> entries(size_t{1} << bits_per_pixel());
  for (size_t i = 0; i < entries.size(); ++i) entries[i] = GetPaletteArgb(static_cast<int>(i));
  palette_ = std::move(entries);
}

// An empty list brings back the implied palette. Surplus entries are ignored; after a short list
// the remaining entries keep their values, or are 0 if they are new.
void CJXQ_DIBSource::SetPalette(std::span<const uint32_t> entries) {
  if (entries.empty() || bits_per_pixel() > 8) return palette_.clear();
  palette_.resize(size_t{1} << bits_per_pixel());
  std::memmove(palette_.data(), entries.data(), std::min(entries.size(), palette_.size()) * sizeof(uint32_t));
}

void CJXQ_DIBSource::SetPaletteEntry(int index, uint32_t color) {
  // Without this the other entries would lose their implied colours. A negative index becomes a
  // huge number in the comparison below and is ignored.
  BuildPalette();
  if (static_cast<size_t>(index) < palette_.size()) palette_[index] = color;
}

uint32_t CJXQ_DIBSource::GetPaletteArgb(int index) const {
  if (static_cast<size_t>(index) < palette_.size()) return palette_[index];
  // Implied palettes run from black to white: index 7 of 8 bits is 0xFF070707, and index 1 of a
  // single bit is white. With inks only the low byte, black, is used, so index 7 becomes 248.
  const uint32_t level = bits_per_pixel() == 1 && index != 0 ? 255 : index & 0xFF;
  return IsCmyk() ? 255 - level : pdf::MakeArgb(255, level, level, level);
}

std::optional<int> CJXQ_DIBSource::FindPalette(uint32_t color) const {
  // Inverts the implied palette by the low byte alone: for 8 bits, 0xFF070707 gives 7, and black
  // ink of 248 gives 7 as well. A real palette needs an exact match, alpha included, and the first
  // of equal entries wins.
  if (palette_.empty()) {
    const int low_byte = color & 0xFF;
    if (bits_per_pixel() == 1) return (low_byte == 255) != IsCmyk();
    return IsCmyk() ? 255 - low_byte : low_byte;
  }
  const auto entry = std::ranges::find(palette_, color);
  if (entry == palette_.end()) return std::nullopt;
  return static_cast<int>(entry - palette_.begin());
}

bool CJXQ_DIBSource::BuildAlphaMask() {
  if (alpha_mask_) return true;
  alpha_mask_ = CJXQ_DIBitmap::Make(width_, height_, DIB_Mask8);
  // A new plane starts opaque, so adding one does not change how the pixels look.
  if (alpha_mask_) alpha_mask_->Clear(pdf::kOpaqueBlack);
  return alpha_mask_ != nullptr;
}

// Copies the clipped part of the mask into the alpha plane, or makes the plane opaque if `mask` is
// null. Sizes must match, as nothing is stretched; on a mismatch the call fails, but a plane built
// for it stays.
bool CJXQ_DIBSource::SetAlphaMask(const CJXQ_DIBSource* mask, const CJXQ_IntRect* clip) {
  if (!pdf::HasAlphaPlane(format_) || !BuildAlphaMask()) return false;
  if (!mask) {
    alpha_mask_->Clear(pdf::kOpaqueBlack);
    return true;
  }
  const CJXQ_IntRect box = Clipped(*mask, clip);
  return box.Width() == width_ && box.Height() == height_ &&
         alpha_mask_->CopyRectFrom(0, 0, width_, height_, *mask, box.left, box.top);
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBSource::Clone(const CJXQ_IntRect* clip) const {
  const CJXQ_IntRect box = Clipped(*this, clip);
  auto clone = CJXQ_DIBitmap::Make(box.Width(), box.Height(), format_);
  if (!clone || !clone->CopyRectFrom(0, 0, box.Width(), box.Height(), *this, box.left, box.top))
    return nullptr;
  clone->SetPalette(palette_);
  if (alpha_mask_) clone->SetAlphaMask(alpha_mask_.get(), &box);
  return clone;
}

// Gives an 8-bit mask of the clipped area: from the alpha plane if there is one, from the pixels
// of a mask or of DIB_Argb32, and otherwise fully opaque.
std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBSource::CloneAlphaMask(const CJXQ_IntRect* clip) const {
  if (alpha_mask_) return alpha_mask_->Clone(clip);
  if (IsMask()) return CloneAsFormat(DIB_Mask8, clip);
  const CJXQ_IntRect box = Clipped(*this, clip);
  auto mask = CJXQ_DIBitmap::Make(box.Width(), box.Height(), DIB_Mask8);
  if (!mask) return nullptr;
  if (format_ != DIB_Argb32) {
    mask->Clear(pdf::kOpaqueBlack);
    return mask;
  }
  for (int y = box.top; y < box.bottom; ++y) {
    const base::ByteSpan row = GetScanline(y);
    if (row.empty()) return nullptr;
    pdf::ExtractAlpha(mask->RowAt(y - box.top), row.data() + size_t{4} * box.left, box.Width());
  }
  return mask;
}
