#include "testing/picture_files.h"

#include <png.h>

#include "graphics/bitmap/bitmap.h"
#include "pdf/core/filters/decode_stream.h"

namespace test {

std::string TinyPng::Build() const {
  std::string file;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  const auto append = [](png_structp writer, png_bytep bytes, size_t size) {
    static_cast<std::string*>(png_get_io_ptr(writer))->append(base::AsText({bytes, size}));
  };
  png_set_write_fn(png, &file, append, [](png_structp) {});
  png_set_IHDR(png, info, 2, 1, bits, color_type, interlaced, PNG_COMPRESSION_TYPE_BASE,
               PNG_FILTER_TYPE_BASE);

  const std::string colors = FromHex(palette);
  const std::string alphas = FromHex(palette_alpha);
  if (!colors.empty())
    png_set_PLTE(png, info, reinterpret_cast<png_const_colorp>(colors.data()), colors.size() / 3);
  if (!alphas.empty()) png_set_tRNS(png, info, base::AsBytes(alphas).data(), alphas.size(), nullptr);

  base::Bytes samples = base::ToBytes(base::AsBytes(FromHex(row)));
  png_bytep rows[] = {samples.data()};
  png_set_rows(png, info, rows);
  png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
  png_destroy_write_struct(&png, &info);
  return file;
}

std::string FromHex(std::string_view hex) {
  return std::string(base::AsText(HexDecode(base::AsBytes(hex))->data));
}

std::vector<pdf::Argb> PixelsOf(const CJXQ_DIBSource& source) {
  std::vector<pdf::Argb> pixels;
  for (int y = 0; y < source.height(); ++y) {
    const base::ByteSpan row = source.GetScanline(y);
    for (int x = 0; x < source.width(); ++x) {
      const pdf::Argb pixel = source.GetPixelInScanline(row, x);
      pixels.push_back(source.IsMask() ? pdf::AlphaOf(pixel) : pixel);
    }
  }
  return pixels;
}

}  // namespace test
