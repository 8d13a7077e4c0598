// Pictures are added to a document, which is saved; poppler's pdfimages must find them whole.

#include "pdf/page/images/picture_streams.h"

#include <gmock/gmock.h>

#include "base/memory_stream.h"
#include "graphics/bitmap/image_files.h"
#include "host/file_writer.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/images/pdf_image_source.h"
#include "services/host_module.h"
#include "testing/files.h"
#include "testing/pauses.h"
#include "testing/pdf_builder.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"

namespace {

using pdf::ImageCompression;
using test::TinyPng;
using Pixels = std::vector<pdf::Argb>;

// A document of one page whose content paints the resource I. A test fills image() first; Extract
// then enters it under that name, saves the document and runs pdfimages on it.
class PictureOnPage {
 public:
  CJXQPDF_Image& image() { return image_; }

  // Saves the document, and lets pdfimages write the files that Path names.
  void Extract(const std::string& option) {
    document_->GetPage(0)
        ->GetOrCreateDictFor("Resources")
        ->GetOrCreateDictFor("XObject")
        ->SetReferenceFor("I", document_.get(), image_.object_number());
    // A failed ASSERT leaves this helper but not the test that called it.
    ASSERT_TRUE(host::SaveDocument(*document_, Path("saved.pdf")));
    // Error messages are sent to the same output, so a complaint about a damaged stream fails the
    // check below.
    const test::CommandResult result =
        test::RunCommand("pdfimages " + option + " " + Path("saved.pdf") + " " + Path("i") + " 2>&1");
    EXPECT_EQ(result.output, "");
  }

  // With the soft mask as alpha.
  Pixels ExtractPixels() {
    Extract("-png");
    // pdfimages numbers the colours first and their soft mask second. A picture without a mask
    // yields no second file, and its pixels stay as they were read.
    const auto colors = LoadBitmapFromFile(Path("i-000.png"));
    const auto mask = LoadBitmapFromFile(Path("i-001.png"));
    Pixels pixels = colors ? test::PixelsOf(*colors) : Pixels();
    for (size_t i = 0; mask && i < pixels.size(); ++i) {
      pixels[i] = pdf::WithAlpha(pixels[i], pdf::BlueOf(test::PixelsOf(*mask)[i]));
    }
    return pixels;
  }

  std::string Path(std::string_view name) const { return folder_.Path(name); }

 private:
  static std::string OnePage() {
    test::PdfBuilder pdf;
    pdf.AddPage("/I Do");
    return pdf.Build();
  }

  test::ScratchFolder folder_;
  test::TestDocument document_{OnePage()};
  // Must stay below document_, from which it is constructed.
  CJXQPDF_Image image_{*document_};
};

// Two pixels wide and one high.
std::unique_ptr<CJXQ_DIBitmap> Bitmap(DIBFormat format, const char* hex, const Pixels& palette = {}) {
  auto bitmap = CJXQ_DIBitmap::Make(2, 1, format);
  std::ranges::copy(test::FromHex(hex), bitmap->RowAt(0));
  for (size_t i = 0; i < palette.size(); ++i) bitmap->SetPaletteEntry(static_cast<int>(i), palette[i]);
  return bitmap;
}

constexpr pdf::Argb kFirst = 0xFF112233;
constexpr pdf::Argb kSecond = 0xFF445566;

TEST(PictureStreams, PngFilesComeBackWhole) {
  // Rows are written as PNG samples. In "grey", the 4-bit samples 1 and E widen to 11 and EE. In
  // "short palette", 40 starts with the 2-bit indices 1 and 0, so the colours come out swapped,
  // and two of the four possible entries are left out. In "transparent palette", the single
  // opacity 80 belongs to index 0, and index 1 stays opaque.
  const struct {
    const char* what;
    TinyPng png;
    Pixels pixels;
  } cases[] = {
      {"grey", {0, 4, "1E"}, {0xFF111111, 0xFFEEEEEE}},
      {"RGB with a suggested palette", {2, 8, "112233 445566", "FFFFFF"}, {kFirst, kSecond}},
      {"16 bits", {2, 16, "111122223333 444455556666"}, {kFirst, kSecond}},
      {"short palette", {3, 2, "40", "112233 445566"}, {kSecond, kFirst}},
      {"transparent palette", {3, 8, "0001", "112233 445566", "80"}, {0x80112233, kSecond}},
      {"interlaced", {2, 8, "112233 445566", "", "", true}, {kFirst, kSecond}},
      {"grey with alpha", {4, 8, "1080 20FF"}, {0x80101010, 0xFF202020}},
      {"RGB with alpha", {6, 8, "11223300 445566FE"}, {0x00112233, 0xFE445566}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PictureOnPage picture;
    const std::string file = c.png.Build();
    // Cutting 13 bytes takes away the closing IEND chunk of 12 bytes and one byte of the chunk
    // before it. The failed call must leave the image empty, or the second call on the same image
    // would be refused.
    EXPECT_FALSE(
        picture.image().SetPngFile(CJXQ_MemoryStream(std::string_view(file).substr(0, file.size() - 13))));
    ASSERT_TRUE(picture.image().SetPngFile(CJXQ_MemoryStream(file)));
    EXPECT_EQ(picture.ExtractPixels(), c.pixels);
  }
}

TEST(PictureStreams, JpegFilesComeBackByteForByte) {
  std::string file(base::AsText(*host::Codecs().dct.Encode(*Bitmap(DIB_Rgb24, "332211 332211"), 100)));
  // The segment goes in after the two bytes that open a JPEG. Its size, 0x4002, counts its own two
  // bytes and the 0x4000 letters.
  file.insert(2, "\xFF\xFE\x40\x02" + std::string(0x4000, 'c'));  // a comment pushes the header far back

  PictureOnPage picture;
  EXPECT_FALSE(picture.image().SetJpegFile(CJXQ_MemoryStream("no picture")));
  ASSERT_TRUE(picture.image().SetJpegFile(CJXQ_MemoryStream(file)));
  // This option writes JPEG streams out as they are stored, so equal files show that nothing was
  // encoded again.
  picture.Extract("-j");
  EXPECT_EQ(test::ReadFile(picture.Path("i-000.jpg")), file);
  EXPECT_EQ(picture.ExtractPixels(), test::PixelsOf(*DecodeImage(base::AsBytes(file))));
}

TEST(PictureStreams, ColorProfilesOfFilesTellTheColors) {
  const auto jpeg = [](DIBFormat format, const char* hex, const std::string& profile) {
    const std::string file(base::AsText(*host::Codecs().dct.Encode(*Bitmap(format, hex), 100)));
    // An APP2 segment holds the profile behind a 14-byte prefix: the name with its closing 0, then
    // part 1 of 1. The length is given because the string would otherwise end at the 0.
    return test::WithJpegSegment(file, '\xE2', std::string("ICC_PROFILE\0\1\1", 14) + profile);
  };
  // The linear profile makes a visible difference: 0x33 is 0.2 of full light, which sRGB writes as
  // about 0.485, or 0x7C. With the usual profile 0x33 stays 0x33.
  const std::string linear = test::RgbProfile(1), usual = test::RgbProfile({});
  const char* const rgb = "333333 333333";
  const struct {
    const char* what;
    std::string file;
    pdf::Argb color;
    // Whether the profile is gone from the image data. It stays in a JPEG if the dictionary does
    // not take it, as with an RGB profile on a grey picture; for a PNG it is not part of the rows
    // in the first place.
    bool moves_profile = true;
  } cases[] = {
      {"JPEG", jpeg(DIB_Rgb24, rgb, linear), 0xFF7C7C7C},
      {"JPEG, sRGB", jpeg(DIB_Rgb24, rgb, usual), 0xFF333333, false},
      {"JPEG, grey with a profile for RGB", jpeg(DIB_Pal8, "3333", linear), 0xFF333333, false},
      {"PNG", TinyPng{.color_type = 2, .row = rgb, .color_profile = linear}.Build(), 0xFF7C7C7C},
      {"PNG, sRGB", TinyPng{.color_type = 2, .row = rgb, .color_profile = usual}.Build(), 0xFF333333},
      {"PNG, palette",
       TinyPng{.color_type = 3, .row = "0000", .palette = "333333", .color_profile = linear}.Build(),
       0xFF7C7C7C},
      {"PNG, alpha", TinyPng{.color_type = 6, .row = "333333FF 333333FF", .color_profile = linear}.Build(),
       0xFF7C7C7C},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PictureOnPage picture;
    const CJXQ_MemoryStream file(c.file);
    CJXQPDF_Image& image = picture.image();
    ASSERT_TRUE(c.file.starts_with("\x89PNG") ? image.SetPngFile(file) : image.SetJpegFile(file));
    EXPECT_EQ(test::PixelsOf(*image.LoadDIBSource().bitmap), Pixels(2, c.color));
    // A JPEG that keeps its profile is stored at the size of the file. Half a profile is the
    // margin that tells the two outcomes apart.
    EXPECT_EQ(image.GetStream()->GetRawSize() < c.file.size() - linear.size() / 2, c.moves_profile);
  }
}

TEST(PictureStreams, BitmapsComeBackWhole) {
  // The bits 0 and 1: the first pixel is masked out and the second is painted. The cases keep a
  // bare pointer to this bitmap, so it has to outlive them.
  const auto stencil = Bitmap(DIB_Mask1, "40");
  struct Case {
    const char* what;
    // Shared, because building the vector from a braced list copies the cases.
    std::shared_ptr<CJXQ_DIBitmap> bitmap;
    pdf::ImageWriteOptions options;
    Pixels pixels;
  };
  // In "matte", FE at opacity 80 over black gives 254 * 128 / 255, or 7F. In "palette as JPEG",
  // both pixels are the same middle grey, which survives lossy coding unchanged.
  const std::vector<Case> cases = {
      {"1 bit", Bitmap(DIB_Pal1, "40"), {.compression = ImageCompression::Lossy}, {0xFF000000, 0xFFFFFFFF}},
      {"palette", Bitmap(DIB_Pal8, "0100", {kFirst, kSecond}), {}, {kSecond, kFirst}},
      {"palette as JPEG",
       Bitmap(DIB_Pal8, "0101", {kFirst, 0xFF808080}),
       {.compression = ImageCompression::Lossy},
       {0xFF808080, 0xFF808080}},
      {"lossless, in a store",
       Bitmap(DIB_Rgb32, "33221100 66554400"),
       {.compression = ImageCompression::Lossless, .store = std::make_shared<CJXQ_MemoryStream>()},
       {kFirst, kSecond}},
      {"alpha", Bitmap(DIB_Argb32, "33221180 665544FF"), {}, {0x80112233, kSecond}},
      {"matte", Bitmap(DIB_Argb32, "FEFEFE80 665544FF"), {.matte = 0xFF000000}, {0x807F7F7F, kSecond}},
      {"1-bit mask", Bitmap(DIB_Rgb24, "332211 665544"), {.mask = stencil.get()}, {0x00112233, kSecond}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PictureOnPage picture;
    ASSERT_TRUE(BuildImageXObject(picture.image(), *c.bitmap, c.options));
    EXPECT_EQ(picture.ExtractPixels(), c.pixels);
  }
}

TEST(PictureStreams, PicturesWithAlphaAreCompressed) {
  constexpr int kSide = 64;
  const auto fill = [](auto pixel) {
    auto bitmap = CJXQ_DIBitmap::Make(kSide, kSide, DIB_Argb32);
    for (int i = 0; i < kSide * kSide; ++i)
      bitmap->SetPixel(i % kSide, i / kSide, pixel(i % kSide, i / kSide));
    return bitmap;
  };
  const std::pair<const char*, std::unique_ptr<CJXQ_DIBitmap>> cases[] = {
      {"photo",
       fill([](int x, int y) { return pdf::MakeArgb(3 * x + y, 2 * x + y, x * y / 16, 255 - 3 * y); })},
      {"drawing", fill([](int x, int y) { return x / 8 == y / 8 ? kFirst : 0x80445566; })},
  };
  for (const auto& [what, bitmap] : cases) {
    // The same picture goes in through SplitBgraPixels and through BuildImageXObject; both ways
    // must compress it and lose nothing.
    for (const bool is_split : {false, true}) {
      SCOPED_TRACE(std::string(what) + (is_split ? ", from pixels" : ", from a bitmap"));
      PictureOnPage picture;
      CJXQPDF_Image& image = picture.image();
      ASSERT_TRUE(is_split ? SplitBgraPixels(kSide, kSide, bitmap->GetBuffer(), image)
                           : BuildImageXObject(image, *bitmap));
      const size_t size =
          image.GetStream()->GetRawSize() + image.GetDict()->GetStreamFor("SMask")->GetRawSize();
      // The bitmap takes 64 * 64 * 4 = 16384 bytes, so colours and mask together must stay below
      // 2048.
      EXPECT_LT(size, bitmap->GetBuffer().size() / 8);
      EXPECT_EQ(picture.ExtractPixels(), test::PixelsOf(*bitmap));
    }
  }
}

TEST(PictureStreams, SamplesStayPlainOnRequest) {
  PictureOnPage picture;
  CJXQPDF_Image& image = picture.image();
  ASSERT_TRUE(BuildImageXObject(image, *Bitmap(DIB_Argb32, "33221180 665544FF"),
                                {.compression = ImageCompression::None}));
  // The soft mask is a stream with a dictionary of its own, so the request has to reach both.
  EXPECT_FALSE(image.GetDict()->KeyExist("Filter"));
  EXPECT_FALSE(image.GetDict()->GetStreamFor("SMask")->GetDict()->KeyExist("Filter"));
  EXPECT_EQ(picture.ExtractPixels(), (Pixels{0x80112233, kSecond}));
}

TEST(PictureStreams, BilevelBitmapsWithAClearColorBecomeStencils) {
  // The row 40 holds the indices 0 and 1. Once the clear colour is entry 0 and once entry 1, so
  // the stencil has to paint either sample value, and the expected alphas swap.
  const std::pair<Pixels, Pixels> cases[] = {{{0, kFirst}, {0, 255}}, {{kFirst, 0}, {255, 0}}};
  for (const auto& [palette, alphas] : cases) {
    PictureOnPage picture;
    CJXQPDF_Image& image = picture.image();
    ASSERT_TRUE(BuildImageXObject(image, *Bitmap(DIB_Pal1, "40", palette),
                                  {.compression = ImageCompression::Lossless}));

    CJXQPDF_DIBSource source;
    // Asks for a break at each chance, so the stencil is loaded in slices and not in one go.
    test::AlwaysPause pause;
    ASSERT_EQ(source.StartLoad(image.document(), image.GetStream()), pdf::LoadProgress::ToBeContinued);
    while (source.ContinueLoad(&pause) == pdf::LoadProgress::ToBeContinued) continue;
    EXPECT_EQ(test::PixelsOf(source), alphas);
  }
}

}  // namespace
