// Decodes BMP files; see image_files.h.

#include <algorithm>
#include <array>
#include <optional>

#include "base/limits.h"
#include "base/sample_bits.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"

namespace pdf {
namespace {

// Offsets in the file.
constexpr size_t kPixelsStart = 10;
constexpr size_t kInfoHeader = 14;  // starts with its own size
constexpr size_t kWidth = 18;
constexpr size_t kHeight = 22;
constexpr size_t kBitCount = 28;
constexpr size_t kCompression = 30;
constexpr size_t kColorsUsed = 46;
// A plain 40-byte header ends here, so masks behind it and masks inside a longer header sit at the
// same offset.
constexpr size_t kChannelMasks = 54;

constexpr size_t kPlainInfoSize = 40;
constexpr size_t kInfoSizeWithAlpha = 56;

enum class Compression : uint32_t { None = 0, RunLength8 = 1, RunLength4 = 2, BitFields = 3 };

// ReadHeader fills this and refuses what does not fit, so the readers below rely on `bits` suiting
// `compression` and, without runs, on `pixels` holding all rows.
struct BmpHeader {
  int width = 0;
  int height = 0;
  bool is_top_down = false;
  int bits = 0;
  Compression compression = Compression::None;
  std::array<uint32_t, 4> masks{};  // blue, green, red, alpha
  size_t palette_start = 0;
  base::ByteSpan pixels;

  // BMP stores the bottom row first unless the height is negative: with height 3, stored row 0 is
  // row 2.
  int RowOf(int stored_row) const { return is_top_down ? stored_row : height - 1 - stored_row; }
  bool HasRuns() const {
    return compression == Compression::RunLength8 || compression == Compression::RunLength4;
  }
  // Rows are padded to four bytes: 5 pixels of 24 bits take 15 bytes, and (120 + 31) / 32 * 4
  // gives 16.
  size_t Pitch() const { return (static_cast<size_t>(width) * bits + 31) / 32 * 4; }
};

// 0 beyond the end.
uint32_t NumberAt(base::ByteSpan data, size_t offset, size_t size = 4) {
  return offset + size <= data.size() ? static_cast<uint32_t>(base::LittleEndian(data.subspan(offset, size)))
                                      : 0;
}

std::array<uint32_t, 4> ReadMasks(base::ByteSpan file, const BmpHeader& header) {
  if (header.compression != Compression::BitFields) {
    if (header.bits == 16) return {0x1F, 0x3E0, 0x7C00, 0};
    return {0xFF, 0xFF00, 0xFF0000, 0};
  }
  const bool has_alpha = NumberAt(file, kInfoHeader) >= kInfoSizeWithAlpha;
  // The file lists red, green, blue; reading them backwards matches the byte order of the bitmap.
  return {NumberAt(file, kChannelMasks + 8), NumberAt(file, kChannelMasks + 4), NumberAt(file, kChannelMasks),
          has_alpha ? NumberAt(file, kChannelMasks + 12) : 0};
}

bool FitsCompression(int bits, Compression compression) {
  switch (compression) {
    case Compression::None:
      return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
    case Compression::RunLength8:
      return bits == 8;
    case Compression::RunLength4:
      return bits == 4;
    case Compression::BitFields:
      return bits == 16 || bits == 32;
  }
  // The compression is cast straight from the file, so numbers without an enumerator end up here.
  return false;
}

// Some programs leave it out.
size_t FindPixels(base::ByteSpan file, const BmpHeader& header) {
  if (const uint32_t stated = NumberAt(file, kPixelsStart)) return stated;
  const uint32_t colors = NumberAt(file, kColorsUsed);
  // With 8 bits, a 40-byte header and no colour count, the palette has 256 entries and the pixels
  // start at 54 + 1024 = 1078.
  const size_t palette_size = header.bits > 8 ? 0 : colors > 0 && colors <= 256 ? colors : 1u << header.bits;
  const bool has_masks_behind =
      header.compression == Compression::BitFields && NumberAt(file, kInfoHeader) == kPlainInfoSize;
  return header.palette_start + 4 * palette_size + (has_masks_behind ? 12 : 0);
}

std::optional<BmpHeader> ReadHeader(base::ByteSpan file) {
  // Both sides are held in 64 bits, so a width beyond the int range still meets the limit check,
  // and even the lowest 32-bit height can be negated.
  const int64_t width = NumberAt(file, kWidth);
  const int64_t height = static_cast<int32_t>(NumberAt(file, kHeight));
  if (NumberAt(file, kInfoHeader) < kPlainInfoSize || NumberAt(file, kPixelsStart) >= file.size() ||
      std::max(width, std::abs(height)) > base::limits::kMaxImageSide) {
    return std::nullopt;
  }
  BmpHeader header;
  header.width = static_cast<int>(width);
  header.height = static_cast<int>(std::abs(height));
  header.is_top_down = height < 0;
  header.bits = static_cast<int>(NumberAt(file, kBitCount, 2));
  header.compression = Compression{NumberAt(file, kCompression)};
  header.masks = ReadMasks(file, header);
  header.palette_start = kInfoHeader + NumberAt(file, kInfoHeader);
  if (!FitsCompression(header.bits, header.compression)) return std::nullopt;
  // A reckoned start may lie past the end of the file, where a subspan must not begin.
  header.pixels = file.subspan(std::min(FindPixels(file, header), file.size()));
  // The size of runs cannot be told beforehand, so ReadRuns copes with short data itself.
  if (!header.HasRuns() && header.pixels.size() < header.Pitch() * header.height) return std::nullopt;
  return header;
}

uint8_t ExtractChannel(uint32_t pixel, uint32_t mask) {
  // Mask and masked bits carry the same shift, so it cancels: 0x4000 under 0x7C00 is 16 of 31 and
  // gives 132. The product needs 64 bits for masks in the top byte.
  return mask == 0 ? 0 : static_cast<uint8_t>((uint64_t{pixel & mask} * 255 + mask / 2) / mask);
}

void ReadRow(base::ByteSpan stored, const BmpHeader& header, uint8_t* out) {
  if (header.bits == 1 || header.bits == 8 || header.bits == 24) {
    // This copies the padding too, so a row of the bitmap must be at least Pitch() bytes long.
    std::ranges::copy(stored, out);
  } else if (header.bits == 4) {
    for (int x = 0; x < header.width; ++x) out[x] = static_cast<uint8_t>(ReadSampleBits(stored, 4 * x, 4));
  } else {
    const size_t size = header.bits / 8;
    // Four channels must be picked exactly when ChooseFormat picks DIB_Argb32, or `out` falls out
    // of step with the bitmap's pixels.
    const auto masks = std::span(header.masks).first(header.masks[3] != 0 ? 4 : 3);
    for (int x = 0; x < header.width; ++x) {
      for (const uint32_t mask : masks) *out++ = ExtractChannel(NumberAt(stored, x * size, size), mask);
    }
  }
}

// Pairs of count and value. A count of 0 escapes: to the next row, the end, a jump, or literal pixels.
void ReadRuns(const BmpHeader& header, CJXQ_DIBitmap& bitmap) {
  enum Escape { kEndOfRow, kEndOfPicture, kJump };
  int64_t x = 0;
  int y = 0;
  const auto put = [&](uint32_t byte, uint32_t nth) {
    // x runs on past the width without writing. y needs no test here, as it changes in the escapes
    // alone and the loop checks it before the next pair. Four-bit pixels take the high half first:
    // 0x12 with a count of 3 gives 1, 2, 1.
    if (x < header.width)
      bitmap.RowAt(header.RowOf(y))[x] = header.bits == 8 ? byte : nth % 2 ? byte & 0xF : byte >> 4;
    ++x;
  };
  const auto byte_at = [&](size_t offset) { return NumberAt(header.pixels, offset, 1); };

  for (size_t at = 0; at < header.pixels.size() && y < header.height;) {
    const uint32_t count = byte_at(at++);
    const uint32_t value = byte_at(at++);
    if (count > 0) {
      for (uint32_t i = 0; i < count; ++i) put(value, i);
    } else if (value == kEndOfRow) {
      x = 0;
      ++y;
    } else if (value == kEndOfPicture) {
      return;
    } else if (value == kJump) {
      x += byte_at(at++);
      y += static_cast<int>(byte_at(at++));
    } else {
      for (uint32_t i = 0; i < value; ++i) put(byte_at(at + i * header.bits / 8), i);
      // Literals are padded to 16 bits: five 4-bit pixels fill 3 bytes and skip 4.
      at += (value * header.bits + 15) / 16 * 2;
    }
  }
}

DIBFormat ChooseFormat(const BmpHeader& header) {
  if (header.bits <= 8) return header.bits == 1 ? DIB_Pal1 : DIB_Pal8;
  return header.masks[3] != 0 ? DIB_Argb32 : DIB_Rgb24;
}

}  // namespace

std::unique_ptr<CJXQ_DIBitmap> DecodeBmp(base::ByteSpan file) {
  const std::optional<BmpHeader> header = ReadHeader(file);
  auto bitmap = header ? CJXQ_DIBitmap::Make(header->width, header->height, ChooseFormat(*header)) : nullptr;
  if (!bitmap) return nullptr;

  for (int i = 0; header->bits <= 8 && i < 1 << header->bits; ++i) {
    // The fourth byte of a palette entry is not an opacity, so alpha is set here.
    bitmap->SetPaletteEntry(i, WithAlpha(NumberAt(file, header->palette_start + 4 * i), 255));
  }
  if (header->HasRuns()) {
    ReadRuns(*header, *bitmap);
    return bitmap;
  }
  for (int y = 0; y < header->height; ++y) {
    ReadRow(header->pixels.subspan(y * header->Pitch(), header->Pitch()), *header,
            bitmap->RowAt(header->RowOf(y)));
  }
  return bitmap;
}

}  // namespace pdf
