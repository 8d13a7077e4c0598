/*
 * Checks bitmap operations mainly on pictures of a single row. RowOf builds a bitmap from literal
 * bytes, an operation runs on it, and BytesOf reads the row back without its padding. Expected
 * bytes therefore stand in memory order: blue, green, red, then alpha. The sweep over the inks at
 * the end needs no bitmap and calls the colour conversion directly.
 */
#include "graphics/bitmap/bitmap.h"

#include <gtest/gtest.h>

#include "base/scope_exit.h"
#include "graphics/bitmap/cmyk_to_rgb.h"
#include "services/engine_context.h"

namespace pdf {
namespace {

// `bytes` must fit into the row. If there are fewer, the rest of the row stays as Make left it.
std::unique_ptr<CJXQ_DIBitmap> RowOf(DIBFormat format, int width, const base::Bytes& bytes,
                                     const std::vector<uint32_t>& palette = {}) {
  auto bitmap = CJXQ_DIBitmap::Make(width, 1, format);
  std::ranges::copy(bytes, bitmap->RowAt(0));
  bitmap->SetPalette(palette);
  return bitmap;
}

base::Bytes BytesOf(const CJXQ_DIBitmap& bitmap) {
  return base::ToBytes(bitmap.GetScanline(0).first(RowBytes(bitmap.format(), bitmap.width())));
}

TEST(Bitmap, RefusesImpossibleSizes) {
  CJXQ_DIBitmap bitmap;
  // Rows of 3 pixels take 9 bytes, or 12 when padded to four, so two padded rows need 24 and 23
  // are too few. A pitch of 9 fits, while 8 is shorter than a row.
  base::Bytes buffer(23);
  EXPECT_FALSE(bitmap.Create(0, 1, DIB_Pal8));
  EXPECT_FALSE(bitmap.Create(1, -1, DIB_Pal8));
  // 3,600,000,000 bytes are more than a signed 32-bit number can hold.
  EXPECT_FALSE(bitmap.Create(60000, 60000, DIB_Pal8));
  EXPECT_FALSE(bitmap.Create(INT32_MAX, INT32_MAX, DIB_Argb32));
  EXPECT_FALSE(bitmap.Create(3, 2, DIB_Rgb24, buffer));
  EXPECT_FALSE(bitmap.Create(3, 2, DIB_Rgb24, buffer, 8));
  EXPECT_EQ(bitmap.GetPixel(0, 0), 0U);
  ASSERT_TRUE(bitmap.Create(3, 2, DIB_Rgb24A, buffer, 9));
  bitmap.SetPixel(0, 1, 0x80010203);
  // With a pitch of 9, byte 9 is the first of the second row: the blue of the pixel just set.
  EXPECT_EQ(buffer[9], 3);
  EXPECT_EQ(bitmap.alpha_mask()->GetPixel(2, 1), kOpaqueBlack);
}

TEST(Bitmap, ClonesBitsFromAnyColumn) {
  // `clip` keeps columns 3 to 13 and is cut to the only row; `beside` starts right where the row
  // ends.
  const CJXQ_IntRect clip = {3, -5, 14, 5}, beside = {16, 0, 20, 1};
  const auto bits = RowOf(DIB_Pal1, 16, {0b00010110, 0b01110111}, {1, 2});
  const auto clone = bits->Clone(&clip);
  // The eleven bits from column 3 on move to the front, and the five left over in the last byte
  // are 0.
  EXPECT_EQ(BytesOf(*clone), (base::Bytes{0b10110011, 0b10100000}));
  EXPECT_EQ(clone->GetPixel(0, 0), 2U);
  EXPECT_FALSE(bits->Clone(&beside));
}

TEST(Bitmap, ChangesFormat) {
  struct Case {
    DIBFormat from;
    base::Bytes bytes;
    std::vector<uint32_t> palette;
    DIBFormat to;
    base::Bytes expected;
  };
  // Palette cases name their entries in reverse, so mixed-up indices would show: green gives 150,
  // then red 76. For DIB_Mono1 a single channel at 195 leaves the bit clear even with the others
  // at 255, while 196 in all three sets it.
  const Case cases[] = {
      {DIB_Mask1, {0x40}, {}, DIB_Mask8, {0, 255}},
      {DIB_Pal1, {0x80}, {0xFF010203, 0xFF040506}, DIB_Rgb24, {6, 5, 4, 3, 2, 1}},
      {DIB_Pal8, {1, 0}, {0xFFFF0000, 0xFF00FF00}, DIB_Mask8, {150, 76}},
      {DIB_Pal8, {7, 9}, {}, DIB_Argb32, {7, 7, 7, 255, 9, 9, 9, 255}},
      {DIB_Mask8, {5, 6}, {}, DIB_Mask1, {0x40}},
      {DIB_Rgb24, {196, 196, 196, 195, 255, 255}, {}, DIB_Mono1, {0x80}},
      {DIB_Rgb32, {1, 2, 3, 0, 4, 5, 6, 0}, {}, DIB_Argb32, {1, 2, 3, 255, 4, 5, 6, 255}},
      {DIB_Argb32, {1, 2, 3, 9, 4, 5, 6, 9}, {}, DIB_Rgb24, {1, 2, 3, 4, 5, 6}},
      {DIB_Cmyk32, {255, 0, 0, 0, 0, 0, 0, 0}, {}, DIB_Rgb24, {239, 174, 0, 255, 255, 255}},
      {DIB_CmykPal8, {0, 1}, {0xFFFFFFFF, 0}, DIB_Mask8, {0, 255}},
  };
  for (const Case& c : cases) {
    const auto bitmap = RowOf(c.from, 2, c.bytes, c.palette);
    ASSERT_TRUE(bitmap->ChangeFormat(c.to));
    EXPECT_EQ(BytesOf(*bitmap), c.expected) << std::hex << c.from << " to " << c.to;
  }
}

TEST(Bitmap, TheHostChoosesWhatOneBitHoldsOfAColor) {
  for (const bool by_luminance : {false, true}) {
    const base::ScopedValue choice(host::Context().Options().render_switch, by_luminance);
    // Yellow tells the two rules apart: it is bright, but its blue is 0.
    const auto yellow = RowOf(DIB_Rgb24, 1, {0, 255, 255});
    ASSERT_TRUE(yellow->ChangeFormat(DIB_Mono1));
    EXPECT_EQ(BytesOf(*yellow)[0], by_luminance ? 0x80 : 0);
  }
}

TEST(Bitmap, AlphaAndColorsSurviveAPaletteAndAPlane) {
  const auto original = RowOf(DIB_Argb32, 2, {0x10, 0x20, 0x30, 77, 0xF0, 0, 0x80, 200});
  auto bitmap = original->CloneAsFormat(DIB_Pal8A);
  // The refusal must leave the bitmap usable, since the conversions that follow start from it.
  EXPECT_FALSE(bitmap->ChangeFormat(DIB_Cmyk32));
  ASSERT_TRUE(bitmap->ChangeFormat(DIB_Rgb24A) && bitmap->ChangeFormat(DIB_Argb32));
  EXPECT_EQ(BytesOf(*bitmap), BytesOf(*original));
  // DIB_Argb32 has its alpha within the pixels, so the plane must be gone.
  EXPECT_FALSE(bitmap->alpha_mask());
}

TEST(Bitmap, ColorTransformsSeePackedPixels) {
  struct Inverter : ColorTransform {
    void TransformPixels(uint8_t* out, const uint8_t* in, int count) const override {
      for (int i = 0; i < 3 * count; ++i) out[i] = ~in[i];
    }
  } inverter;
  // The transform sees six bytes for two pixels, without the alphas, which must come back as 50
  // and 60.
  const auto bitmap = RowOf(DIB_Argb32, 2, {0, 1, 2, 50, 3, 4, 5, 60});
  ASSERT_TRUE(bitmap->ChangeFormat(DIB_Argb32, &inverter));
  EXPECT_EQ(BytesOf(*bitmap), (base::Bytes{255, 254, 253, 50, 252, 251, 250, 60}));
}

TEST(Bitmap, ChannelOperationsWidenTheFormat) {
  const auto bitmap = RowOf(DIB_Pal8, 2, {10, 20});
  ASSERT_TRUE(bitmap->LoadChannelConst(DIBChannel::Red, 99));
  ASSERT_TRUE(
      bitmap->LoadChannelFrom(DIBChannel::Blue, *RowOf(DIB_Rgb24, 2, {1, 2, 3, 4, 5, 6}), DIBChannel::Green));
  ASSERT_TRUE(bitmap->MultiplyAlphaMask(*RowOf(DIB_Mask8, 4, {100, 200, 255, 255})));
  ASSERT_TRUE(bitmap->MultiplyAlphaConst(51));
  // Grey 10 and 20 get red 99, then blue 2 and 5 from the other picture's green. The mask of four
  // pixels shrinks to 150 and 255, and multiplying by 51, a fifth of 255, leaves alphas of 30 and
  // 51.
  EXPECT_EQ(BytesOf(*bitmap), (base::Bytes{2, 10, 99, 30, 5, 20, 99, 51}));
  EXPECT_FALSE(bitmap->MultiplyAlphaMask(*RowOf(DIB_Pal8, 2, {})));
  // Pixels of three bytes have no room for black ink.
  EXPECT_FALSE(RowOf(DIB_Rgb24, 2, {})->LoadChannelConst(DIBChannel::Black, 1));
}

TEST(Bitmap, MapsGrayLevelsToAColorRange) {
  const auto tinted = RowOf(DIB_Rgb24, 2, {255, 255, 255, 0, 0, 0}), gray = RowOf(DIB_Rgb24, 1, {0, 0, 255});
  // The colours have red in their low byte, so white turns red in the first picture. The second
  // pair asks for plain grey, and pure red becomes 76.
  ASSERT_TRUE(tinted->MapToColorRange(0x0000FF, 0xFFFFFF) && gray->MapToColorRange(0, 0xFFFFFF));
  EXPECT_EQ(BytesOf(*tinted), (base::Bytes{0, 0, 255, 255, 255, 255}));
  EXPECT_EQ(BytesOf(*gray), (base::Bytes{76, 76, 76}));
}

TEST(Bitmap, LooksTheSameWhereNobodyCouldTell) {
  const auto bitmap = RowOf(DIB_Argb32, 2, {9, 9, 9, 255, 1, 2, 3, 0});
  // A green difference of 2 weighs 4 * 2 * 2 = 16, just within the limit, while 3 weighs 36. The
  // second pixels are fully transparent, so their colours do not matter.
  EXPECT_TRUE(bitmap->LooksSameAs(*RowOf(DIB_Argb32, 2, {9, 11, 9, 255, 200, 0, 0, 0}), 10));
  EXPECT_FALSE(bitmap->LooksSameAs(*RowOf(DIB_Argb32, 2, {9, 12, 9, 255, 1, 2, 3, 0}), 10));
}

TEST(CmykToRgb, MoreInkDarkensSmoothly) {
  for (int ink = 0; ink < 4; ++ink) {
    int last = 255;
    for (uint32_t amount = 0; amount < 256; ++amount) {
      const int gray = GrayOf(CmykWordToRgb(amount << 8 * ink));
      // One more step of an ink may never brighten the grey, nor darken it by more than 2.
      ASSERT_TRUE(gray <= last && gray >= last - 2) << "ink " << ink << " at " << amount;
      last = gray;
    }
  }
}

}  // namespace
}  // namespace pdf
