// Decodes PNG files; see image_files.h.

#include <png.h>

#include <algorithm>

#include "base/scope_exit.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"

namespace pdf {
namespace {

// The io pointer is the span in DecodePng, which is shortened here and so serves as the reading
// position.
void ReadBytes(png_structp png, png_bytep out, size_t size) {
  auto& rest = *static_cast<base::ByteSpan*>(png_get_io_ptr(png));
  // Does not return: the error handler jumps to the setjmp in ReadPicture, so the copy below never
  // passes the end.
  if (size > rest.size()) png_error(png, "the file is cut short");
  std::copy_n(rest.begin(), size, out);
  rest = rest.subspan(size);
}

// Asks the library for rows in the format that this returns.
DIBFormat ChooseFormat(png_structp png, png_infop info) {
  // The type is that of the file. The requests below change nothing until png_read_update_info.
  const int type = png_get_color_type(png, info);
  png_set_scale_16(png);
  png_set_bgr(png);
  // Expanding turns palettes into colours and a tRNS chunk into an alpha channel, so all these
  // kinds end up with four bytes a pixel.
  if ((type & PNG_COLOR_MASK_ALPHA) != 0 || png_get_valid(png, info, PNG_INFO_tRNS) != 0) {
    png_set_expand(png);
    png_set_gray_to_rgb(png);
    return DIB_Argb32;
  }
  if (type == PNG_COLOR_TYPE_RGB) return DIB_Rgb24;
  // Grey and palette pictures of 1 bit both stay packed.
  if (png_get_bit_depth(png, info) == 1) return DIB_Pal1;
  // Grey levels are stretched to the full range, 2 bits of 01 becoming 0x55. Palette indices must
  // keep their value, so packing only gives them a byte each.
  if (type == PNG_COLOR_TYPE_GRAY) png_set_expand_gray_1_2_4_to_8(png);
  png_set_packing(png);
  return DIB_Pal8;
}

void CopyPalette(png_structp png, png_infop info, CJXQ_DIBitmap& bitmap) {
  png_colorp entries = nullptr;
  int count = 0;
  // An RGB picture may carry a palette as a mere suggestion, which the depth rules out.
  if (bitmap.bits_per_pixel() > 8 || png_get_PLTE(png, info, &entries, &count) == 0) return;
  for (int i = 0; i < std::min(count, 1 << bitmap.bits_per_pixel()); ++i) {
    bitmap.SetPaletteEntry(i, MakeArgb(255, entries[i].red, entries[i].green, entries[i].blue));
  }
}

// The library leaves by longjmp on errors, so nothing in here may need a destructor.
bool ReadPicture(png_structp png, png_infop info, CJXQ_DIBitmap& bitmap) {
  // Errors in the calls below come back here. The bitmap belongs to the caller, whose frame the
  // jump does not skip.
  if (setjmp(png_jmpbuf(png))) return false;
  png_read_info(png, info);
  const DIBFormat format = ChooseFormat(png, info);
  // An interlaced file takes seven passes, each filling in more pixels of the same rows, so the
  // rows have to stay in the bitmap between passes.
  const int passes = png_set_interlace_handling(png);
  png_read_update_info(png, info);

  const auto width = static_cast<int>(png_get_image_width(png, info));
  const auto height = static_cast<int>(png_get_image_height(png, info));
  // The library writes as many bytes as it says, so a row of another length would overrun the
  // bitmap's.
  if (png_get_rowbytes(png, info) != RowBytes(format, width) || !bitmap.Create(width, height, format))
    return false;
  CopyPalette(png, info, bitmap);
  for (int pass = 0; pass < passes; ++pass) {
    for (int y = 0; y < height; ++y) png_read_row(png, bitmap.RowAt(y), nullptr);
  }
  return true;
}

}  // namespace

std::unique_ptr<CJXQ_DIBitmap> DecodePng(base::ByteSpan file, base::Bytes* color_profile) {
  png_structp png = png_create_read_struct(
      PNG_LIBPNG_VER_STRING, nullptr, [](png_structp failed, png_const_charp) { png_longjmp(failed, 1); },
      [](png_structp, png_const_charp) {});
  // Given a null png this returns null, so the one check of info covers both failures.
  png_infop info = png_create_info_struct(png);
  const base::ScopeExit release([&] { png_destroy_read_struct(&png, &info, nullptr); });
  if (!info) return nullptr;

  png_set_read_fn(png, &file, ReadBytes);
  auto bitmap = std::make_unique<CJXQ_DIBitmap>();
  if (!ReadPicture(png, info, *bitmap)) return nullptr;
  png_charp name = nullptr;
  png_bytep profile = nullptr;
  png_uint_32 size = 0;
  int compression = 0;
  // The profile's memory belongs to the library and goes when release runs, hence the copy.
  // Without a profile the caller's bytes stay untouched.
  if (color_profile && png_get_iCCP(png, info, &name, &compression, &profile, &size) != 0)
    color_profile->assign(profile, profile + size);
  return bitmap;
}

}  // namespace pdf
