/*
 * Runs whole images through a document, from a dictionary and a few bytes of data to finished
 * pixels. The fixture adds an image to a test document and decodes it through LoadImage and
 * LoadDIBSource. The tests cover the reading of samples, images that must be refused, masks, the
 * size and scaling of JPEG data, and the cache kept with a page. Expected pixels are ARGB words,
 * or single coverage values for stencils.
 */
#include "pdf/page/images/pdf_image_source.h"

#include <gmock/gmock.h>

#include "base/scope_exit.h"
#include "pdf/page/cache/page_image_cache.h"
#include "pdf/page/images/image_loader.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "services/engine_context.h"
#include "services/host_module.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"

namespace {

using test::PixelsOf;
using testing::ElementsAre;
using Pixels = std::vector<pdf::Argb>;

class ImageTest : public testing::Test {
 protected:
  CJXQPDF_Stream* AddImage(const std::string& entries, std::string_view data) {
    return document_.Add(test::ParseStream("<<" + entries + ">>", data, document_.get()));
  }

  pdf::DecodedImage Decode(const std::string& entries, std::string_view data,
                           const pdf::ImageRequest& request = {}) {
    return document_->LoadImage(AddImage(entries, data))->LoadDIBSource(request);
  }

  // 64 by 32 pixels of level 0x40.
  static std::string GreyJpeg() {
    const auto bitmap = CJXQ_DIBitmap::Make(64, 32, DIB_Pal8);
    // One flat level comes through lossy coding and scaling unchanged, so tests can demand exact
    // pixels.
    std::ranges::fill(bitmap->GetWritableBuffer(), 0x40);
    return std::string(base::AsText(*host::Codecs().dct.Encode(*bitmap, 90)));
  }

  test::TestDocument document_;
};

TEST_F(ImageTest, InterpretsSamples) {
  const std::string grey = "/ColorSpace/DeviceGray/BitsPerComponent ";
  const std::string rgb = "/ColorSpace/DeviceRGB/BitsPerComponent ";
  const std::string indexed = "/ColorSpace[/Indexed/DeviceRGB 2<112233 445566 778899>]/BitsPerComponent ";
  // In grey with two bits, 70 is 01 11 00 00: levels 1 and 3 of 3 give 0x55 and 0xFF. The indexed
  // space has three colours, so index 3 in B0 shows the last one, and /Decode[3 0] turns 2 and 3
  // into 1 and 0. Five bytes for two RGB pixels are a cut-off row and come out white.
  const struct {
    std::string entries;
    const char* hex;  // two pixels
    DIBFormat format;
    Pixels pixels;
  } cases[] = {
      {"/ImageMask true", "40", DIB_Mask1, {255, 0}},
      {"/ImageMask true/Decode[1 0]", "40", DIB_Mask1, {0, 255}},
      {grey + "1", "40", DIB_Pal1, {0xFF000000, 0xFFFFFFFF}},
      {grey + "1/Decode[1 0]", "40", DIB_Pal1, {0xFFFFFFFF, 0xFF000000}},
      {grey + "2", "70", DIB_Pal8, {0xFF555555, 0xFFFFFFFF}},
      {grey + "4", "1E", DIB_Pal8, {0xFF111111, 0xFFEEEEEE}},
      {grey + "8/Decode[1 0]", "01F0", DIB_Pal8, {0xFFFEFEFE, 0xFF0F0F0F}},
      {grey + "16", "1234 5678", DIB_Pal8, {0xFF121212, 0xFF565656}},
      {rgb + "1", "8C", DIB_Pal8, {0xFFFF0000, 0xFF00FFFF}},
      {rgb + "4", "123456", DIB_Rgb24, {0xFF112233, 0xFF445566}},
      {rgb + "8", "102030 405060", DIB_Rgb24, {0xFF102030, 0xFF405060}},
      {rgb + "8/Decode[1 0 0 1 0 0]", "102030 405060", DIB_Rgb24, {0xFFEF2000, 0xFFBF5000}},
      {rgb + "16", "10FF20FF30FF 400050006000", DIB_Rgb24, {0xFF102030, 0xFF405060}},
      {rgb + "8", "102030 4050", DIB_Rgb24, {0xFFFFFFFF, 0xFFFFFFFF}},
      {indexed + "1", "40", DIB_Pal1, {0xFF112233, 0xFF445566}},
      {indexed + "2", "B0", DIB_Pal8, {0xFF778899, 0xFF778899}},
      {indexed + "2/Decode[3 0]", "B0", DIB_Pal8, {0xFF445566, 0xFF112233}},
      {"/ColorSpace[/Lab<</Range[0 50 -50 0]>>]", "FF00FF 0000FF", DIB_Rgb24, {0xFFFFFFFF, 0xFF000000}},
      {"/ColorSpace[/DeviceN[/A/B/C]/RGB<</FunctionType 2/Domain[0 1 0 1 0 1]/N 1/C0[1]/C1[0]>>]",
       "102030 102031",
       DIB_Rgb24,
       {0xFFEFDFCF, 0xFFEFDFCE}},
      {rgb + "8/Mask[16 16 0 99 48 48]", "102030 102031", DIB_Argb32, {0x00102030, 0xFF102031}},
      {rgb + "4/Mask[4 4 5 5 6 6]", "123456", DIB_Argb32, {0xFF112233, 0x00445566}},
      {grey + "16/Mask[0 4660]", "1234 1235", DIB_Argb32, {0x00121212, 0xFF121212}},
      {grey + "1/Mask[1 1]", "40", DIB_Argb32, {0xFF000000, 0x00FFFFFF}},
      {indexed + "8/Mask[2 2]", "0102", DIB_Argb32, {0xFF445566, 0x00778899}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    // The hex filter is undone on loading, so these cases take the path without a decoder.
    const pdf::DecodedImage image = Decode("/Width 2/Height 1/Filter/ASCIIHexDecode" + c.entries, c.hex);
    ASSERT_TRUE(image.bitmap);
    EXPECT_EQ(image.bitmap->format(), c.format);
    EXPECT_EQ(PixelsOf(*image.bitmap), c.pixels);
  }
}

TEST_F(ImageTest, RefusesWhatCannotBeShown) {
  // Entries such as /Width 0 follow valid ones of the same name and have to override them for the
  // case to mean anything.
  for (const char* entries :
       {"/Width 0", "/Height 131072", "/Width 99999/Height 99999", "/ColorSpace/Pattern",
        "/ColorSpace/Unknown", "/Filter/Unknown", "/Filter/DCTDecode", "/Filter/JPXDecode"}) {
    EXPECT_FALSE(Decode(std::string("/Width 1/Height 1/ColorSpace/G") + entries, "data").bitmap) << entries;
  }
}

TEST_F(ImageTest, TakesInkAmountsForLuminosityMasksInCmyk) {
  // Each channel is 255 less its ink and the black, but not below 0: 255 - 255 - 1 gives 0, 255 -
  // 1 - 1 gives 0xFD and 255 - 128 - 1 gives 0x7E. No byte is zero, since a string_view made from
  // a literal would end there.
  const pdf::DecodedImage image =
      Decode("/Width 1/Height 1/ColorSpace/CMYK", "\xFF\x01\x80\x01",
             {.group_family = ColorSpaceFamily::DeviceCMYK, .in_luminosity_mask = true});
  EXPECT_THAT(PixelsOf(*image.bitmap), ElementsAre(0xFF00FD7E));
}

TEST_F(ImageTest, LoadsMasksAndSurvivesBrokenOnes) {
  // The three streams become objects 3, 4 and 5 in the order they are added: a soft mask, a
  // stencil, and one that cannot be loaded for want of a width.
  AddImage("/Width 2/Height 1/ColorSpace/G/Matte[1 0 0]/SMask 3 0 R", "\x10\x20");
  AddImage("/Width 1/Height 1/ImageMask true", "\x7F");
  AddImage("/Width 0", "x");
  const std::string image = "/Width 1/Height 1/ColorSpace/RGB";

  // With both entries the soft mask must win, as its two pixels show. Its matte is read as RGB
  // like the image, though the mask is grey.
  const pdf::DecodedImage soft = Decode(image + "/SMask 3 0 R/Mask 4 0 R", "abc");
  EXPECT_THAT(PixelsOf(*soft.mask), ElementsAre(0xFF101010, 0xFF202020));
  EXPECT_EQ(soft.matte, (pdf::Rgb8{255, 0, 0}));
  EXPECT_THAT(PixelsOf(*Decode(image + "/Mask 4 0 R", "abc").mask), ElementsAre(255));

  const pdf::DecodedImage broken = Decode(image + "/SMask 5 0 R", "abc");
  EXPECT_TRUE(broken.bitmap && !broken.mask);
}

TEST_F(ImageTest, FollowsTheJpegHeaderAndTheTargetSize) {
  // The data is 64 by 32 and grey. A wrong space or a width of 99 gives way to it, while 48
  // columns are kept. A target of 8 by 32 needs the full height, and a colour key rules out
  // averaging, so both stay at 64.
  const struct {
    const char* entries;
    int target_width, target_height;
    int width;
  } cases[] = {
      {"/ColorSpace/RGB", 0, 0, 64},        {"/ColorSpace/G/Width 99", 0, 0, 64},
      {"/ColorSpace/G/Width 48", 0, 0, 48}, {"/ColorSpace/G", 16, -8, 16},
      {"/ColorSpace/G", 8, 32, 64},         {"/ColorSpace/G/Mask[0 1]", 16, 8, 64},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    const pdf::DecodedImage image =
        Decode(std::string("/Width 64/Height 32/Filter/DCTDecode") + c.entries, GreyJpeg(),
               {.target_width = c.target_width, .target_height = c.target_height});
    ASSERT_TRUE(image.bitmap);
    EXPECT_EQ(image.bitmap->width(), c.width);
    EXPECT_THAT(PixelsOf(*image.bitmap), testing::Each(0xFF404040));
  }
}

TEST_F(ImageTest, KeepsPixelsWithThePageUntilFinerOnesAreWanted) {
  CJXQPDF_ImageObject object;
  object.image =
      document_->LoadImage(AddImage("/Width 64/Height 32/ColorSpace/G/Filter/DCTDecode", GreyJpeg()));
  CJXQPDF_Page page;
  CJXQPDF_PageImageCache cache(page);
  // Start must return false, and the result is taken at once, without a further step. Half the
  // width fits the 2:1 image, and 0 asks for full size.
  const auto load = [&](int width) {
    CJXQPDF_ImageLoader loader;
    EXPECT_FALSE(loader.Start(object, &cache, {.target_width = width, .target_height = width / 2}));
    return loader.result().bitmap;
  };

  const auto small = load(16);
  // Pixels finer than needed serve as they are, so the same bitmap comes back.
  EXPECT_EQ(load(10), small);
  const auto whole = load(0);
  EXPECT_EQ(whole->width(), 64);
  EXPECT_EQ(load(200), whole);
  // One byte a pixel for the full image alone: if the 16 by 8 bitmap still counted, the sum would
  // be 2048 + 128.
  EXPECT_EQ(cache.total_size(), 64 * 32);

  cache.Clear();
  // With no room the image must still load but not be kept.
  const base::ScopedValue no_room(host::Context().Options().image_cache_limit, 0);
  EXPECT_TRUE(load(0));
  EXPECT_EQ(cache.total_size(), 0);
}

}  // namespace
