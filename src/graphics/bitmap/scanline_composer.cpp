/*
 * Stores scanlines in a bitmap that BeginImage has to create first, with colour and alpha rows
 * copied separately.
 */
#include "graphics/bitmap/scanline_composer.h"

#include <algorithm>

namespace {

void CopyRow(CJXQ_DIBitmap& bitmap, int row, base::ByteSpan bytes) {
  // A short row leaves the remaining bytes untouched, and a long one is cut at the pitch.
  std::copy_n(bytes.begin(), std::min(bytes.size(), bitmap.pitch()), bitmap.RowAt(row));
}

}  // namespace

bool CJXQ_BitmapStorer::BeginImage(int width, int height, DIBFormat format,
                                   std::span<const uint32_t> palette) {
  bitmap_ = CJXQ_DIBitmap::Make(width, height, format);
  if (bitmap_) bitmap_->SetPalette(palette);
  return bitmap_ != nullptr;
}

void CJXQ_BitmapStorer::PutScanline(int row, base::ByteSpan pixels, base::ByteSpan alpha) {
  if (!bitmap_ || row < 0 || row >= bitmap_->height()) return;
  CopyRow(*bitmap_, row, pixels);
  if (bitmap_->alpha_mask()) CopyRow(*bitmap_->alpha_mask(), row, alpha);
}
