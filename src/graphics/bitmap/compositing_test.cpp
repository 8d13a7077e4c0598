/*
 * Checks blending and compositing against values worked out apart from the row code. Two tests
 * compare blend results with constants. The fixture composites random bitmaps, recomputes the
 * pixels in Over with plain integer arithmetic and demands an exact match. Over borrows its blend
 * functions from the library, so the constants are what tests the blending itself. A last test
 * covers CMYK targets.
 */
#include <gtest/gtest.h>

#include <random>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/device_clip.h"

namespace pdf {
namespace {

// Worked out by hand from the formulas of PDF.
TEST(BlendModes, GiveTheColorsThatPdfDefines) {
  constexpr Argb kBackdrop = 0xFF3399CC, kSource = 0xFFCC6633;  // .2 .6 .8 under .8 .4 .2
  const std::pair<BlendType, Argb> cases[] = {
      {BlendType::Multiply, 0x293D29},   {BlendType::Screen, 0xD6C2D6},    {BlendType::Overlay, 0x5285AD},
      {BlendType::Darken, 0x336633},     {BlendType::Lighten, 0xCC99CC},   {BlendType::ColorDodge, 0xFFFFFF},
      {BlendType::ColorBurn, 0x000000},  {BlendType::HardLight, 0xAD7A52}, {BlendType::SoftLight, 0x598DB4},
      {BlendType::Difference, 0x993399}, {BlendType::Exclusion, 0xAD85AD}, {BlendType::Hue, 0xCD6734},
      {BlendType::Saturation, 0x3399CC}, {BlendType::Color, 0xCD6734},     {BlendType::Luminosity, 0x3298CB},
  };
  for (const auto& [blend, expected] : cases) {
    const auto bitmap = CJXQ_DIBitmap::Make(1, 1, DIB_Rgb24);
    bitmap->Clear(kBackdrop);
    ASSERT_TRUE(bitmap->CompositeRect(0, 0, 1, 1, kSource, {.blend = blend}));
    for (const auto channel : {RedOf, GreenOf, BlueOf}) {
      EXPECT_NEAR(channel(bitmap->GetPixel(0, 0)), channel(expected), 1) << static_cast<int>(blend);
    }
  }
}

TEST(BlendModes, NonSeparableOnesKeepLuminosityWithinTheGamut) {
  // Red has a luminosity of 76 and the backdrop 128, so adding 52 gives 307, 52, 52. Pulling 307
  // back to 255 around 128 moves the others to 75 (0x4B).
  EXPECT_EQ(BlendNonSeparable(BlendType::Color, 0xFF0000, 0x808080), 0xFF4BU << 8 | 0x4B);
  // Here the shift is from 76 to 32, giving 211, -44, -44; scaling towards 32 until the lowest is
  // 0 leaves 107 (0x6B) for red.
  EXPECT_EQ(BlendNonSeparable(BlendType::Luminosity, 0x202020, 0xFF0000), 0x6B0000U);
  EXPECT_EQ(BlendNonSeparable(BlendType::Saturation, 0x404040, 0xFF0000), 0x4C4C4CU);
  EXPECT_EQ(BlendNonSeparable(BlendType::Hue, 0x00FF00, 0x804040), 0x2E6E2EU);
}

class Compositing : public testing::Test {
 protected:
  // Rich in 0 and 255, also in runs, because these take the shortcuts.
  std::unique_ptr<CJXQ_DIBitmap> Noise(int width, DIBFormat format) {
    auto bitmap = CJXQ_DIBitmap::Make(width, 3, format);
    for (CJXQ_DIBitmap* plane : {bitmap.get(), bitmap->alpha_mask()}) {
      for (int y = 0; plane && y < 3; ++y) {
        for (uint8_t& byte : plane->GetWritableScanline(y)) {
          byte = random_() % 3 == 0 ? 0 : random_() % 2 == 0 ? 255 : random_();
        }
        if (plane->format() == DIB_Argb32 && y == 1) {
          for (int x = 0; x < width; ++x) plane->RowAt(y)[4 * x + 3] = 255;
        }
      }
    }
    return bitmap;
  }

  static Argb ColorAt(const CJXQ_DIBitmap& bitmap, int x, int y) {
    const Argb color = bitmap.GetPixel(x, y);
    return bitmap.alpha_mask() ? WithAlpha(color, AlphaOf(bitmap.alpha_mask()->GetPixel(x, y))) : color;
  }

  static Argb Over(Argb source, int alpha, Argb backdrop, BlendType blend) {
    // Two alphas of 128 unite to 192, and the source then weighs 128 * 255 / 192 = 170. Returning
    // at alpha 0 keeps that division from meeting a united alpha of 0.
    const int below = AlphaOf(backdrop), united = alpha + below - alpha * below / 255;
    if (alpha == 0) return backdrop;
    const int weight = alpha * 255 / united;
    Argb result = WithAlpha(0, united);
    for (int shift = 0; shift < 24; shift += 8) {
      const int s = source >> shift & 255, d = backdrop >> shift & 255;
      const int blended = IsSeparable(blend) ? BlendChannel(blend, d, s)
                                             : BlendNonSeparable(blend, source, backdrop) >> shift & 255;
      // Blending counts only as far as the backdrop is opaque; over nothing, the plain source
      // shows. The divisions truncate, so their order is part of the expected result.
      result |= (d * (255 - weight) + (blended * below + s * (255 - below)) / 255 * weight) / 255 << shift;
    }
    return result;
  }

  void Check(DIBFormat target_format, DIBFormat source_format, BlendType blend, bool clipped,
             bool rgb_order) {
    const int width = 4 + random_() % 20;
    const auto before = Noise(width, target_format), source = Noise(width + 9, source_format);
    if (source->bits_per_pixel() <= 8 && !source->IsMask() && clipped) source->SetPaletteEntry(0, 0xFF2080F0);
    const Argb color = WithAlpha(random_(), random_() % 2 == 0 ? 255 : 130);
    // The box begins at column 1, so column 0 has to come out unchanged.
    CJXQ_DeviceClip clip({1, 0, width, 3});
    if (clipped) clip.IntersectMask(-2, 0, Noise(width + 2, DIB_Mask8));

    const auto after = before->Clone();
    const CompositeOptions options = {blend, &clip, rgb_order};
    // Target column -2 takes source column 3, so target column x shows source column x + 5. The 99
    // by 9 size reaches past both bitmaps and has to be cut.
    ASSERT_TRUE(source->IsMask() ? after->CompositeMask(-2, 0, 99, 9, *source, color, 3, 0, options)
                                 : after->CompositeBitmap(-2, 0, 99, 9, *source, 3, 0, options));
    for (int i = 0; i < 3 * width; ++i) {
      const int x = i % width, y = i / width;
      Argb paint = ColorAt(*source, x + 5, y);
      int alpha = x == 0 ? 0 : clipped ? AlphaOf(paint) * *clip.CoverageAt(x, y) / 255 : AlphaOf(paint);
      if (source->IsMask()) {
        paint = color;
        // Coverage 200 under a clip of 100 gives 78, and a colour alpha of 130 then gives 39;
        // another order of multiplying could truncate differently.
        alpha = alpha * AlphaOf(color) / 255;
      }
      if (before->bits_per_pixel() == 8) paint = GrayOf(paint) * 0x010101;
      // Red-first targets are swapped into normal order for the blend and back afterwards, since
      // Color weighs red and blue differently.
      const auto stored = [&](Argb pixel) { return rgb_order ? SwapRedAndBlue(pixel) : pixel; };
      Argb expected = stored(Over(paint, alpha, stored(ColorAt(*before, x, y)), blend));
      if (before->IsMask()) expected &= kOpaqueBlack;
      ASSERT_EQ(ColorAt(*after, x, y), expected)
          << std::hex << source_format << " onto " << target_format << ", blend " << static_cast<int>(blend)
          << ", clipped " << clipped << ", red first " << rgb_order << ", column " << x;
    }
  }

  // The fixed seed repeats the same data in each run; adding or removing a case shifts what later
  // ones draw.
  std::mt19937 random_{3};
};

TEST_F(Compositing, EveryPairOfFormatsFollowsTheOneRule) {
  for (const DIBFormat target :
       {DIB_Mask8, DIB_Pal8, DIB_Pal8A, DIB_Rgb24, DIB_Rgb24A, DIB_Rgb32, DIB_Argb32}) {
    for (const DIBFormat source : {DIB_Mask1, DIB_Mask8, DIB_Pal1, DIB_Pal8, DIB_Pal8A, DIB_Rgb24, DIB_Rgb24A,
                                   DIB_Rgb32, DIB_Argb32}) {
      for (const BlendType blend : {BlendType::Normal, BlendType::Overlay, BlendType::Color}) {
        // Bit 0 turns the clip on and bit 1 asks for red first; variants 4 to 7 repeat 0 to 3 with
        // fresh noise and widths.
        for (int variant = 0; variant < 8; ++variant) {
          const bool rgb_order = variant % 4 >= 2 && BitsPerPixel(target) > 8;
          // A failed ASSERT leaves just Check, so this macro is what stops the loops.
          ASSERT_NO_FATAL_FAILURE(Check(target, source, blend, variant % 2 == 1, rgb_order));
        }
      }
    }
  }
}

TEST(CompositingInks, CmykTargetsTakeOnlyInks) {
  const auto inks = CJXQ_DIBitmap::Make(1, 1, DIB_Cmyk32), screen = CJXQ_DIBitmap::Make(1, 1, DIB_Rgb32);
  EXPECT_FALSE(inks->CompositeRect(0, 0, 1, 1, kOpaqueBlack));
  EXPECT_FALSE(inks->CompositeBitmap(0, 0, 1, 1, *screen, 0, 0));
  ASSERT_TRUE(inks->CompositeRect(0, 0, 1, 1, PaintColor::FromCmyk(0xFF000000, 255)));
  ASSERT_TRUE(screen->CompositeBitmap(0, 0, 1, 1, *inks, 0, 0));
  EXPECT_EQ(screen->GetPixel(0, 0), 0xFF00AEEF);
  // Multiplying overprints.
  ASSERT_TRUE(
      inks->CompositeRect(0, 0, 1, 1, PaintColor::FromCmyk(0x000000FF, 51), {.blend = BlendType::Multiply}));
  // Cyan stays at 255, while full black at alpha 51 puts 51 into an empty channel.
  EXPECT_EQ(base::ToBytes(inks->GetBuffer()), (base::Bytes{255, 0, 0, 51}));
}

}  // namespace
}  // namespace pdf
