/*
 * Checks the JPEG, JPEG 2000, ICC and run-length codecs through the interfaces that the host
 * offers. Most input is made in memory by an encoder or by Little CMS and then cut or altered, so
 * the expected pixels are known beforehand. The JPEG 2000 image comes from a corpus file, and
 * Poppler's pdfimages supplies the pixels to compare with. Several tests ask for a later row
 * before an earlier one, which makes the decoder start again.
 */
#include <gmock/gmock.h>
#include <lcms2.h>

#include "graphics/bitmap/bitmap.h"
#include "host/codecs/own_codecs.h"
#include "pdf/core/objects/stream_reader.h"
#include "testing/files.h"
#include "testing/test_document.h"

namespace host {
namespace {

base::Bytes AllRows(IJXQ_HostScanlineDecoder& decoder) {
  base::Bytes rows;
  for (int y = 0; y < decoder.GetHeight(); ++y) base::Append(rows, decoder.GetScanline(y));
  return rows;
}

// Red on the left, blue on the right.
base::Bytes TwoColorJpeg() {
  const auto bitmap = CJXQ_DIBitmap::Make(100, 60, DIB_Rgb24);
  for (int y = 0; y < bitmap->height(); ++y) {
    // The bitmap stores blue first, so offset 2 is red. The colours meet at 48, a multiple of both
    // 8 and 16, so no JPEG block holds both, even with halved chroma, and the edge does not blur
    // into its neighbours.
    for (int x = 0; x < bitmap->width(); ++x) bitmap->GetWritableScanline(y)[3 * x + (x < 48 ? 2 : 0)] = 200;
  }
  return kJpegCodec.Encode(*bitmap, 95).value();
}

void ExpectTwoColors(IJXQ_HostScanlineDecoder& decoder, int y) {
  // JPEG is lossy, so each sample may be off by 3.
  const auto near = [](int value) { return testing::AllOf(testing::Ge(value - 3), testing::Le(value + 3)); };
  const base::ByteSpan row = decoder.GetScanline(y);
  ASSERT_EQ(row.size(), 3u * decoder.GetWidth());
  EXPECT_THAT(base::ToBytes(row.first(3)), testing::ElementsAre(near(200), near(0), near(0)));
  EXPECT_THAT(base::ToBytes(row.last(3)), testing::ElementsAre(near(0), near(0), near(200)));
}

TEST(Jpeg, ShrinksButNeverBelowTheWantedSize) {
  const base::Bytes data = TwoColorJpeg();
  const auto decoder = kJpegCodec.CreateDecoder(data, 100, 60, 3, true);
  // JPEG can shrink by 2, 4 or 8, rounding up. An eighth of 100 x 60 is 13 x 8, which just meets
  // the first case; a width of 14 needs a quarter. In the third case a quarter is only 15 high, so
  // a half is taken, and a width of 51 rules out even that.
  const std::array<int, 3> cases[] = {{13, 8, 13}, {14, 8, 25}, {10, 16, 50}, {51, 1, 100}};
  for (const auto& [width, height, expected_width] : cases) {
    decoder->DownScale(width, height);
    EXPECT_EQ(decoder->GetWidth(), expected_width);
    ExpectTwoColors(*decoder, decoder->GetHeight() - 1);
    ExpectTwoColors(*decoder, 0);
  }
}

TEST(Jpeg, ReadsUntidyData) {
  const base::Bytes sound = TwoColorJpeg();
  base::Bytes framed = base::ToBytes(base::AsBytes("\r\n"));
  base::Append(framed, sound);
  base::Append(framed, base::AsBytes(" EI \xFF\xD9"));
  // The two bytes before the image count as consumed, but the second end marker behind it does
  // not.
  EXPECT_EQ(kJpegCodec.CreateDecoder(framed, 100, 60, 0, true)->GetConsumedSize(), sound.size() + 2);

  base::Bytes without_height = sound;
  // In a baseline frame header the height follows the marker, a length of two bytes and one byte
  // of precision. Its high byte is already 0 for 60 rows, so clearing the low one makes the height
  // 0.
  without_height[base::AsText(sound).find("\xFF\xC0") + 6] = 0;
  const base::Bytes cut(sound.begin(), sound.end() - 60);
  for (const base::Bytes& data : {framed, without_height, cut}) {
    const auto decoder = kJpegCodec.CreateDecoder(data, 100, 60, 3, true);
    ASSERT_TRUE(decoder);
    ExpectTwoColors(*decoder, 2);
    EXPECT_EQ(AllRows(*decoder).size(), 100u * 60 * 3);
  }
  // Half of what follows the first 600 bytes is cut off: of 1000 bytes, 800 would remain.
  const base::Bytes half(sound.begin(), sound.end() - (sound.end() - sound.begin() - 600) / 2);
  for (const auto& [data, least, most] : {std::tuple(sound, 60, 60), {half, 8, 48}}) {
    const auto decoder = kJpegCodec.CreateDecoder(data, 100, 60, 3, true);
    AllRows(*decoder);
    EXPECT_GE(decoder->CountRowsInData(), least);
    EXPECT_LE(decoder->CountRowsInData(), most);
  }
  // Three components are in the data, so a request for one is refused.
  EXPECT_FALSE(kJpegCodec.CreateDecoder(sound, 100, 60, 1, true));
  EXPECT_FALSE(kJpegCodec.ReadHeader(std::span(sound).first(100)));
}

base::Bytes FirstImageData(const char* file, std::string_view filter) {
  const auto document = test::TestDocument::FromCorpus(file);
  for (uint32_t number = 1; number <= document->GetLastObjNum(); ++number) {
    CJXQPDF_StreamReader reader(pdf::As<CJXQPDF_Stream>(document->GetIndirectObject(number)));
    // The data are still encoded by this filter, as the codec under test needs them.
    if (reader.GetImageFilter() == filter) return reader.DetachData();
  }
  return {};
}

base::Bytes RgbOf(const JpxImage& image) {
  const size_t pitch = 3 * image.GetInfo().width;
  base::Bytes pixels(pitch * image.GetInfo().height);
  EXPECT_TRUE(image.Decode(pixels, pitch, base::Bytes{0, 1, 2}));
  return pixels;
}

TEST(Jpeg2000, DecodesAsPopplerDoesAndShrinks) {
  SKIP_WITHOUT_SHARED_FILES();
  const char* file = "verapdf--veraPDF_test_suite_6-2-8-3-t01-pass-a-f515bb.pdf";
  const base::Bytes data = FirstImageData(file, "JPXDecode");
  const auto full = kJpeg2000Codec.Open(data, {});
  const base::Bytes pixels = RgbOf(*full);
  const test::ScratchFolder folder;
  test::RunCommand("pdfimages " + test::CorpusFile(file).string() + " " + folder.Path("out"));
  // A PPM file is a short header followed by bare RGB rows, so comparing the end skips the header.
  EXPECT_TRUE(test::ReadFile(folder.Path("out-000.ppm")).ends_with(base::AsText(pixels)));
  const uint64_t some_rows = uint64_t{7} * full->GetInfo().width * full->GetInfo().components;
  // Decoding about seven rows at a time must give the same pixels as decoding all at once.
  EXPECT_EQ(RgbOf(*kJpeg2000Codec.Open(data, {.samples_at_once = some_rows})), pixels);

  const int width = full->GetInfo().width;
  // An eighth of the width would be one pixel too narrow, so a quarter is the smallest size
  // allowed.
  const auto small = kJpeg2000Codec.Open(data, {.least_width = width / 8 + 1, .least_height = 1});
  ASSERT_EQ(small->GetInfo().width, width / 4);
  EXPECT_EQ(small->GetInfo().full_width, width);
  const base::Bytes small_pixels = RgbOf(*small);
  double difference = 0;
  for (size_t i = 0; i < small_pixels.size(); ++i) {
    const size_t x = i / 3 % (width / 4), y = i / 3 / (width / 4);
    // Each small pixel is compared with the top left one of its 4 x 4 block. The two differ in
    // detail, hence only the mean difference is bounded.
    difference += std::abs(small_pixels[i] - pixels[(y * width + x) * 4 * 3 + i % 3]);
  }
  EXPECT_LT(difference / small_pixels.size(), 12);
}

TEST(Icc, LinearGreyBecomesSrgb) {
  cmsToneCurve* curve = cmsBuildGamma(nullptr, 1.0);
  cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
  base::Bytes data(4096);
  cmsUInt32Number size = data.size();
  // The call replaces the size of the buffer by that of the profile, and only that many bytes are
  // used below.
  ASSERT_TRUE(cmsSaveProfileToMem(profile, data.data(), &size));
  cmsCloseProfile(profile);
  cmsFreeToneCurve(curve);

  const auto transform = kIccCodec.CreateTransform(std::span(data).first(size));
  ASSERT_EQ(transform->CountComponents(), 1);
  // The sRGB curve takes linear 0.5 to 1.055 * 0.5^(1 / 2.4) - 0.055 = 0.735. The grey samples of
  // 128 below become 188 in the same way.
  EXPECT_THAT(transform->TranslateColor(std::array{0.5f}), testing::Each(testing::FloatNear(0.735f, 0.003f)));
  base::Bytes samples, expected;
  for (const int run : {1, 40, 3, 17, 50}) {  // long runs are copied, not transformed
    // Runs alternate, starting with white: 1 white, 40 grey, 3 white, 17 grey, 50 white.
    const bool is_white = samples.empty() || samples.back() != 255;
    samples.insert(samples.end(), run, is_white ? 255 : 128);
    expected.insert(expected.end(), 3 * run, is_white ? 255 : 188);
  }
  base::Bytes pixels(expected.size());
  transform->TransformPixels(pixels, samples, samples.size());
  EXPECT_EQ(pixels, expected);
  // An ICC header alone has 128 bytes.
  EXPECT_FALSE(kIccCodec.CreateTransform(std::span(data).first(100)));
}

TEST(RunLength, RunsCrossRows) {
  // 0xFC repeats the next byte 257 - 252 = 5 times, 0x01 copies two bytes and 0x80 ends the data,
  // 6 bytes in all. Rows of three are then "xxx", "xxy" and "z" filled up with 0xFF; the fourth is
  // empty and adds nothing.
  const auto decoder = kRunLengthCodec.CreateDecoder(base::AsBytes("\xFCx\x01yz\x80 EI"), {3, 4, 1, 8});
  EXPECT_EQ(base::AsText(decoder->GetScanline(1)), "xxy");
  EXPECT_EQ(base::AsText(AllRows(*decoder)), "xxxxxyz\xFF\xFF");
  EXPECT_EQ(decoder->GetConsumedSize(), 6u);
}

}  // namespace
}  // namespace host
