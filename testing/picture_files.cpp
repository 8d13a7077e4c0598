/*
 * Makes small image files in memory with libpng, the host's JPEG codec and Little CMS, and turns
 * decoded pictures into values that a test can compare. Binary data travels as std::string, often
 * written in hexadecimal and converted by FromHex. CornerPhoto::Build encodes a picture first and
 * then adds its orientation through WithJpegSegment, while CornersOf reads the grey corners back
 * as digits.
 */
#include "testing/picture_files.h"

#include <lcms2.h>
#include <png.h>

#include "graphics/bitmap/bitmap.h"
#include "pdf/core/filters/decode_stream.h"
#include "services/host_module.h"

namespace test {

std::string TinyPng::Build() const {
  std::string file;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  const auto append = [](png_structp writer, png_bytep bytes, size_t size) {
    // libpng hands over its output piece by piece; the io pointer is the address of `file`, set
    // just below.
    static_cast<std::string*>(png_get_io_ptr(writer))->append(base::AsText({bytes, size}));
  };
  png_set_write_fn(png, &file, append, [](png_structp) {});
  png_set_IHDR(png, info, 2, 1, bits, color_type, interlaced, PNG_COMPRESSION_TYPE_BASE,
               PNG_FILTER_TYPE_BASE);

  const std::string colors = FromHex(palette);
  const std::string alphas = FromHex(palette_alpha);
  // Optional chunks are left out when their text is empty. Three bytes make one palette entry, so
  // "FF000000FF00" gives two.
  if (!colors.empty())
    png_set_PLTE(png, info, reinterpret_cast<png_const_colorp>(colors.data()), colors.size() / 3);
  if (!alphas.empty()) png_set_tRNS(png, info, base::AsBytes(alphas).data(), alphas.size(), nullptr);

  if (!color_profile.empty())
    png_set_iCCP(png, info, "ICC", PNG_COMPRESSION_TYPE_BASE, base::AsBytes(color_profile).data(),
                 color_profile.size());

  // libpng takes rows through pointers to writable bytes, hence the copy. It must live until
  // png_write_png has returned.
  base::Bytes samples = base::ToBytes(base::AsBytes(FromHex(row)));
  png_bytep rows[] = {samples.data()};
  png_set_rows(png, info, rows);
  png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
  png_destroy_write_struct(&png, &info);
  return file;
}

std::string CornerPhoto::Build() const {
  const auto bitmap = CJXQ_DIBitmap::Make(32, 16, DIB_Pal8);
  for (int y = 0; y < 16; ++y) {
    // The quarters get 63, 127, 191 and 255. For x = 20 and y = 10 this is 64 * (1 + 1 + 2) - 1 =
    // 255.
    for (int x = 0; x < 32; ++x) bitmap->RowAt(y)[x] = 64 * (1 + x / 16 + y / 8 * 2) - 1;
  }
  const std::string jpeg(base::AsText(host::Codecs().dct.Encode(*bitmap, 100).value()));
  const char turn = static_cast<char>(orientation);
  // Both byte orders get used: odd orientations are written big-endian, even ones little-endian.
  // The 16-bit value is therefore a zero and `turn`, or `turn` and a zero; the two zero bytes
  // added below fill up its four-byte field.
  const std::string big = FromHex("4D4D002A 00000008 0001 0112 0003 00000001 00") + turn;
  const std::string little = FromHex("49492A00 08000000 0100 1201 0300 01000000") + turn + '\0';
  return WithJpegSegment(jpeg, '\xE1',
                         FromHex("457869660000") + (orientation % 2 ? big : little) + FromHex("0000"));
}

std::string CornerPhoto::CornersOf(const CJXQ_DIBSource& picture, CJXQ_IntRect area) {
  std::string corners;
  // Takes the middle of each quarter, away from the blurred borders: in an area of 32 by 16 at the
  // origin, x is 8 or 24 and y is 4 or 12.
  for (const int y : {area.top + area.Height() / 4, area.top + area.Height() * 3 / 4}) {
    for (const int x : {area.left + area.Width() / 4, area.left + area.Width() * 3 / 4}) {
      const pdf::Argb pixel = picture.GetPixelInScanline(picture.GetScanline(y), x);
      // Rounds to the nearest step, so that JPEG losses do no harm: 32 to 95 all give '1', and 255
      // gives (255 + 32) / 64 = 4.
      corners += static_cast<char>('0' + (pdf::BlueOf(pixel) + 32) / 64);
    }
  }
  return corners;
}

std::string WithJpegSegment(std::string jpeg, char marker, std::string_view content) {
  // The length includes its own two bytes and is stored high byte first: 300 bytes of content give
  // 302, or 01 2E. It has 16 bits, so content may have at most 65533 bytes.
  const size_t size = content.size() + 2;
  return jpeg.insert(
      2, std::string{'\xFF', marker, static_cast<char>(size >> 8), static_cast<char>(size)}.append(content));
}

std::string RgbProfile(std::optional<double> gamma) {
  cmsHPROFILE profile = cmsCreate_sRGBProfile();
  if (gamma) {
    cmsToneCurve* curve = cmsBuildGamma(nullptr, *gamma);
    cmsWriteTag(profile, cmsSigRedTRCTag, curve);  // the other two are linked to it
    cmsFreeToneCurve(curve);
  }
  cmsUInt32Number size = 0;
  // Without a buffer this call only tells the size; the second one fills the string.
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::string data(size, 0);
  cmsSaveProfileToMem(profile, data.data(), &size);
  cmsCloseProfile(profile);
  return data;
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
