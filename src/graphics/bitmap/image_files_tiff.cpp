// Decodes TIFF files; see image_files.h.

#include <tiffio.h>

#include <algorithm>
#include <cstdio>

#include "base/limits.h"
#include "base/scope_exit.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"

namespace pdf {
namespace {

using TiffPtr = std::unique_ptr<TIFF, base::FreeWith<TIFFClose>>;

// Stands behind the library's file callbacks as their handle. The library keeps the pointer, so it
// must outlive the TIFF: DecodeTiff declares it first and thus destroys it last.
struct MemoryFile {
  static MemoryFile& Of(thandle_t handle) { return *static_cast<MemoryFile*>(handle); }

  static tmsize_t Read(thandle_t handle, void* out, tmsize_t size) {
    MemoryFile& file = Of(handle);
    // Seek accepts places beyond the end, where subspan would be out of range. Reading there gives
    // 0 bytes.
    const base::ByteSpan rest = file.data.subspan(std::min<toff_t>(file.position, file.data.size()));
    const tmsize_t count = std::min<tmsize_t>(size, std::ssize(rest));
    std::copy_n(rest.begin(), count, static_cast<uint8_t*>(out));
    file.position += count;
    return count;
  }

  static toff_t Seek(thandle_t handle, toff_t offset, int origin) {
    MemoryFile& file = Of(handle);
    // An offset from the start adds 0. The unsigned sum also serves negative offsets, which wrap
    // around to the right place.
    return file.position = offset + (origin == SEEK_CUR   ? file.position
                                     : origin == SEEK_END ? file.data.size()
                                                          : 0);
  }

  base::ByteSpan data;
  toff_t position = 0;
};

TiffPtr Open(MemoryFile& file) {
  // Returning 1 says that the message is dealt with, so the library does not pass it on to its
  // global handlers.
  const auto stay_silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
  const std::unique_ptr<TIFFOpenOptions, base::FreeWith<TIFFOpenOptionsFree>> options(TIFFOpenOptionsAlloc());
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), stay_silent, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), stay_silent, nullptr);
  // Keeps a damaged file from asking for huge blocks by a few false numbers.
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), base::limits::kMaxPictureFileBytes);
  // The "m" turns memory mapping off, which is why the two mapping callbacks may be null. Writing
  // yields 0 bytes, and closing does nothing, as the bytes belong to the caller.
  return TiffPtr(TIFFClientOpenExt(
      "picture", "rm", &file, MemoryFile::Read, [](thandle_t, void*, tmsize_t) { return tmsize_t{0}; },
      MemoryFile::Seek, [](thandle_t) { return 0; },
      [](thandle_t handle) { return toff_t{MemoryFile::Of(handle).data.size()}; }, nullptr, nullptr,
      options.get()));
}

template <class T>
T GetField(TIFF* tiff, uint32_t tag) {
  // The library writes through an untyped pointer, so T must be exactly the tag's type: uint32_t
  // for the sides, uint16_t for the others read here. A tag without value or default gives 0.
  T value = 0;
  TIFFGetFieldDefaulted(tiff, tag, &value);
  return value;
}

// The library puts red first, and multiplies the colours by alpha. True if any pixel is transparent.
bool ConvertToBgra(base::MutableByteSpan pixels) {
  bool is_transparent = false;
  for (size_t i = 0; i < pixels.size(); i += 4) {
    std::swap(pixels[i], pixels[i + 2]);
    const int alpha = pixels[i + 3];
    is_transparent |= alpha != 255;
    if (alpha == 0 || alpha == 255) continue;
    // Divides with rounding: 64 under an alpha of 128 becomes (64 * 255 + 64) / 128 = 128. The
    // bound catches channels greater than their alpha.
    for (uint8_t& channel : pixels.subspan(i, 3))
      channel = std::min(255, (channel * 255 + alpha / 2) / alpha);
  }
  return is_transparent;
}

std::unique_ptr<CJXQ_DIBitmap> ReduceToGrey(const CJXQ_DIBitmap& bgra, DIBFormat format) {
  auto grey = CJXQ_DIBitmap::Make(bgra.width(), bgra.height(), format);
  for (int y = 0; grey && y < bgra.height(); ++y) {
    for (int x = 0; x < bgra.width(); ++x) {
      // Reading blue alone is enough, as the caller passes grey pictures, whose three channels are
      // equal.
      const uint8_t level = bgra.RowAt(y)[4 * x];
      if (format == DIB_Pal1) {
        SetBitAt(grey->RowAt(y), x, level != 0);
      } else {
        grey->RowAt(y)[x] = level;
      }
    }
  }
  return grey;
}

}  // namespace

std::unique_ptr<CJXQ_DIBitmap> DecodeTiff(base::ByteSpan file) {
  MemoryFile memory{file};
  const TiffPtr tiff = Open(memory);
  if (!tiff) return nullptr;
  const auto width = GetField<uint32_t>(tiff.get(), TIFFTAG_IMAGEWIDTH);
  const auto height = GetField<uint32_t>(tiff.get(), TIFFTAG_IMAGELENGTH);
  // Checked while the sides are still unsigned, before they are cast to int and memory is taken.
  if (std::max(width, height) > base::limits::kMaxImageSide) return nullptr;
  auto bitmap = CJXQ_DIBitmap::Make(static_cast<int>(width), static_cast<int>(height), DIB_Argb32);
  if (!bitmap) return nullptr;

  // The library fills one unbroken run of width * height words. Rows of 32-bit pixels need no
  // padding, so the bitmap can take it directly.
  auto* const raster = reinterpret_cast<uint32_t*>(bitmap->GetWritableBuffer().data());
  // The final 1 stops at the first error, so a damaged picture gives nothing rather than a part.
  if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, raster, ORIENTATION_TOPLEFT, 1)) return nullptr;
  // The bytes are put in order here in any case. Only a picture that is opaque throughout goes on
  // to a smaller format.
  if (ConvertToBgra(bitmap->GetWritableBuffer())) return bitmap;

  // Pictures that store white as 0 were already turned round by the library, so both kinds of grey
  // are treated alike below.
  const auto photometric = GetField<uint16_t>(tiff.get(), TIFFTAG_PHOTOMETRIC);
  if (photometric != PHOTOMETRIC_MINISBLACK && photometric != PHOTOMETRIC_MINISWHITE) {
    return bitmap->CloneAsFormat(DIB_Rgb24);
  }
  // Grey of 1 bit stays so, and other depths become 8 bits, the precision that the library
  // delivered.
  return ReduceToGrey(*bitmap,
                      GetField<uint16_t>(tiff.get(), TIFFTAG_BITSPERSAMPLE) == 1 ? DIB_Pal1 : DIB_Pal8);
}

}  // namespace pdf
