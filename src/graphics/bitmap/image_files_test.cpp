/*
 * Runs small pictures through DecodeImage and compares the format and pixels with values worked
 * out by hand. The files are put together in memory from hex digits and helpers, except for TIFF,
 * for which the ppm2tiff command has to be installed. Further tests cover turned photos, colour
 * profiles and loading by path. One goes the other way: it puts the output of BuildBitmapInfo
 * before a bitmap's own rows and expects to read the same picture back.
 */
#include "graphics/bitmap/image_files.h"

#include <gtest/gtest.h>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/bitmap_info.h"
#include "services/host_module.h"
#include "testing/files.h"
#include "testing/picture_files.h"

namespace {

using test::FromHex;
using test::TinyPng;

// Keeps the low four bytes, so a negative height passed on as size_t still comes out right: -2
// gives FE FF FF FF.
std::string LittleEndian(size_t value) {
  return {static_cast<char>(value), static_cast<char>(value >> 8), static_cast<char>(value >> 16),
          static_cast<char>(value >> 24)};
}

// Two pixels wide. `tables` are the palette or the channel masks.
std::string Bmp(int height, size_t bits, size_t compression, const char* tables, const char* pixels) {
  // The pixels start after 14 + 40 bytes of headers and the tables: at 62 with a palette of two
  // colours. The eight zeros cover the file size and the reserved fields.
  const std::string front = "BM" + std::string(8, 0) + LittleEndian(54 + FromHex(tables).size());
  // The planes and the depth are two 16-bit fields written as one number: 24 bits give 01 00 18
  // 00.
  const std::string info = LittleEndian(40) + LittleEndian(2) + LittleEndian(height) +
                           LittleEndian(1 | bits << 16) + LittleEndian(compression) + std::string(20, 0);
  return front + info + FromHex(tables) + FromHex(pixels);
}

// The command works on files, so the picture goes through a folder and is read back before the
// folder leaves scope.
std::string TiffOf(const std::string& portable_map) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in"), portable_map);
  test::RunCommand("ppm2tiff " + folder.Path("in") + " " + folder.Path("out"));
  return test::ReadFile(folder.Path("out"));
}

TEST(ImageFiles, DecodesEveryKindAndSurvivesItsBeginnings) {
  // BMP palettes store blue, green, red and an unused byte, so 33221100 is the colour 0xFF112233.
  const char* const palette = "33221100 66554400";
  const pdf::Argb first = 0xFF112233;
  const pdf::Argb second = 0xFF445566;
  std::string without_place = Bmp(1, 1, 0, palette, "40000000");
  // Clears the field at byte 10, so that the decoder has to find the pixels behind the palette by
  // itself.
  without_place.replace(10, 4, 4, '\0');
  // The hex digits can be followed by hand. In the 8-bit runs, 0901 asks for nine pixels in a row
  // of two, 0000 ends that row, and 0003 gives three pixels 0, 1, 1, of which two fit. In the
  // 4-bit runs, 0210 gives the pixels 1, 0, then 0002 09FF jumps out of the picture, where the
  // last run must leave no trace. The GIF's codes of nine bits are clear, 0, 1, 1, 0, end, with
  // colour 1 transparent.
  const struct {
    const char* what;
    std::string file;
    DIBFormat format;
    std::vector<pdf::Argb> pixels;
  } cases[] = {
      {"PNG, 1 bit", TinyPng{0, 1, "40"}.Build(), DIB_Pal1, {0xFF000000, 0xFFFFFFFF}},
      {"PNG, 2 bits", TinyPng{0, 2, "60"}.Build(), DIB_Pal8, {0xFF555555, 0xFFAAAAAA}},
      {"PNG, palette", TinyPng{3, 4, "10", "112233 445566"}.Build(), DIB_Pal8, {second, first}},
      {"PNG, 16 bits", TinyPng{2, 16, "111122223333 444455556666"}.Build(), DIB_Rgb24, {first, second}},
      {"PNG, alpha", TinyPng{4, 8, "1080 20FF"}.Build(), DIB_Argb32, {0x80101010, 0xFF202020}},
      {"BMP, bottom up",
       Bmp(2, 1, 0, palette, "40000000 C0000000"),
       DIB_Pal1,
       {second, second, first, second}},
      {"BMP, top down",
       Bmp(-2, 4, 0, palette, "01000000 11000000"),
       DIB_Pal8,
       {first, second, second, second}},
      {"BMP that does not say where its pixels are", without_place, DIB_Pal1, {first, second}},
      {"BMP, 24 bits", Bmp(1, 24, 0, "", "332211 665544 0000"), DIB_Rgb24, {first, second}},
      {"BMP, masks",
       Bmp(1, 16, 3, "00F80000 E0070000 1F000000", "00F8 FF07"),
       DIB_Rgb24,
       {0xFFFF0000, 0xFF00FFFF}},
      {"BMP, runs beyond the row",
       Bmp(2, 8, 1, palette, "0901 0000 0003 00010100 0001"),
       DIB_Pal8,
       {first, second, second, second}},
      {"BMP, runs of half bytes", Bmp(1, 4, 2, palette, "0210 0002 09FF 0211"), DIB_Pal8, {second, first}},
      {"GIF, one colour transparent",
       FromHex(
           "474946383961 0200 0200 810000 112233 445566 000000000000 21F90401000001002C 00000000 0200 0200"
           "00 08 07 00010408002020 00 3B"),
       DIB_Argb32,
       {first, 0, 0, first}},
      {"TIFF, colour", TiffOf("P6 1 2 255\n\x11\x22\x33\x44\x55\x66"), DIB_Rgb24, {first, second}},
      {"TIFF, 1 bit", TiffOf("P4 2 1\n\x80"), DIB_Pal1, {0xFF000000, 0xFFFFFFFF}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto bitmap = DecodeImage(base::AsBytes(c.file));
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(bitmap->format(), c.format);
    EXPECT_EQ(test::PixelsOf(*bitmap), c.pixels);
    // Less than half of a file must give no bitmap at all. The loop cannot go on to the full
    // length, since a GIF without its last byte still decodes completely.
    for (size_t size = 0; size < c.file.size() / 2; ++size)
      EXPECT_FALSE(DecodeImage(base::AsBytes(c.file).first(size)));
  }
}

TEST(ImageFiles, PhotosStandUprightHoweverTheCameraWasHeld) {
  for (const test::CornerPhoto& photo : test::kPhotosOfAllTurns) {
    SCOPED_TRACE(photo.orientation);
    const auto bitmap = DecodeImage(base::AsBytes(photo.Build()));
    ASSERT_TRUE(bitmap);
    // The orientations from 5 on swap the sides, so the photo then stands taller than wide.
    EXPECT_EQ(bitmap->width() > bitmap->height(), photo.orientation <= 4);
    EXPECT_EQ(test::CornerPhoto::CornersOf(*bitmap, bitmap->bounds()), photo.corners);
  }
}

TEST(ImageFiles, ColorsAreSrgbWhateverTheProfile) {
  // The first profile makes levels proportional to light. The level 0x33 is 0.2 of full light, and
  // 1.055 * 0.2^(1/2.4) - 0.055 = 0.4845 in sRGB, thus 124 or 0x7C. With the second profile the
  // level must stay as it is.
  const std::string linear = test::RgbProfile(1), usual = test::RgbProfile({});
  const char* const rgb = "333333 333333";
  const auto grey = CJXQ_DIBitmap::Make(2, 1, DIB_Rgb24);
  grey->Clear(0xFF333333);
  // One flat grey at the highest quality, so that the compression does not shift the level under
  // test.
  const std::string jpeg(base::AsText(*host::Codecs().dct.Encode(*grey, 100)));
  // The JPEG segment's name is given with its length of 14, because it holds a zero byte that
  // would end a plain C string. In the case with alpha the colours change but the alpha of 0x80
  // must not.
  const struct {
    const char* what;
    std::string file;
    pdf::Argb color;
  } cases[] = {
      {"JPEG", test::WithJpegSegment(jpeg, '\xE2', std::string("ICC_PROFILE\0\1\1", 14) + linear),
       0xFF7C7C7C},
      {"PNG", TinyPng{.color_type = 2, .row = rgb, .color_profile = linear}.Build(), 0xFF7C7C7C},
      {"PNG, alpha", TinyPng{.color_type = 6, .row = "33333380 33333380", .color_profile = linear}.Build(),
       0x807C7C7C},
      {"PNG, sRGB", TinyPng{.color_type = 2, .row = rgb, .color_profile = usual}.Build(), 0xFF333333},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto bitmap = DecodeImage(base::AsBytes(c.file));
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(test::PixelsOf(*bitmap), std::vector(2, c.color));
  }
}

TEST(ImageFiles, BitmapInfoDescribesRowsAsBmpFilesDo) {
  const pdf::Argb dark = 0xFF112233, light = 0xFFDDEEFF;
  // One format for each depth that the rows can have here: 1, 8 and 24 bits.
  for (const DIBFormat format : {DIB_Pal1, DIB_Pal8, DIB_Rgb24}) {
    SCOPED_TRACE(format);
    const auto bitmap = CJXQ_DIBitmap::Make(3, 2, format);
    bitmap->SetPalette(std::array<uint32_t, 2>{dark, light});
    bitmap->Clear(dark);
    // A single light pixel at the top right shows up any mirroring, in either direction.
    bitmap->SetPixel(2, 0, light);
    const base::Bytes info = BuildBitmapInfo(*bitmap);
    // The pixels follow the 14 bytes of the file header and whatever BuildBitmapInfo gave, palette
    // included.
    std::string file = "BM" + std::string(8, 0) + LittleEndian(14 + info.size());
    file += base::AsText(info);
    // The rows go out from the top down and are expected back that way, so the info has to say
    // that they are not stored bottom up.
    for (int y = 0; y < 2; ++y) {
      std::string row(base::AsText(bitmap->GetScanline(y)));
      // BMP rows fill whole groups of four bytes: three pixels take 4 bytes at 1 bit, and 12 at 24
      // bits.
      row.resize((3 * bitmap->bits_per_pixel() + 31) / 32 * 4);
      file += row;
    }
    const auto read = DecodeImage(base::AsBytes(file));
    ASSERT_TRUE(read);
    EXPECT_EQ(test::PixelsOf(*read), (std::vector<pdf::Argb>{dark, dark, light, dark, dark, dark}));
  }
}

TEST(ImageFiles, ReadsRegularFilesOnly) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("picture"), TinyPng{0, 1, "40"}.Build());
  EXPECT_TRUE(LoadBitmapFromFile(folder.Path("picture")));
  EXPECT_FALSE(LoadBitmapFromFile(folder.Path("missing")));
  // This device never ends, so a loader that simply read on would not come back.
  EXPECT_FALSE(LoadBitmapFromFile("/dev/zero"));
}

}  // namespace
